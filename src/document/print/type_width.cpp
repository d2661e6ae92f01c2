/*
 * Adds up the widths of characters from a table for each face, in thousandths of an em, and
 * returns ems. Text is first split into base letters and marks, so an accented letter takes the
 * width of its base, and only the horn can add to it. The flags of a line choose the typeface, its
 * runs the bold and italic, and line_width_in_ems() measures run by run with both. Typewriter text
 * needs no table, for its characters are all equally wide.
 */
#include "document/print/type_width.h"

#include <array>
#include <cstdint>

#include "base/text.h"
#include "store/line_flags.h"

namespace lumora::document {
namespace {

using layout::TextStyle;

// In thousandths of an em.
struct Face {
    // Indexed by the character's code less that of the blank, so the widths have to stay in code
    // order without a gap.
    std::array<std::uint16_t, 95> letters;                  // from ' ' to '~'
    std::uint16_t horn_of_o, horn_of_u, horn_of_capital_u;  // in Vietnamese letters
};

constexpr Face upright = {
    {250, 333, 408, 500, 500, 833, 778, 180, 333, 333, 500, 564, 250, 333, 250, 278, 500, 500, 500,
     500, 500, 500, 500, 500, 500, 500, 278, 278, 564, 564, 564, 444, 921, 722, 667, 667, 722, 611,
     556, 722, 722, 333, 389, 722, 611, 889, 722, 722, 556, 722, 667, 556, 611, 722, 722, 944, 722,
     722, 611, 333, 278, 333, 469, 500, 333, 444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500,
     278, 778, 500, 500, 500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444, 480, 200, 480, 541},
    29,
    42,
    54};
constexpr Face bold = {
    {250, 333, 555, 500, 500, 1000, 833, 278, 333, 333, 500, 570, 250, 333, 250, 278, 500, 500,  500,
     500, 500, 500, 500, 500, 500,  500, 333, 333, 570, 570, 570, 500, 930, 722, 667, 722, 722,  667,
     611, 778, 778, 389, 500, 778,  667, 944, 722, 778, 611, 778, 722, 556, 667, 722, 722, 1000, 722,
     722, 667, 333, 278, 333, 581,  500, 333, 500, 556, 444, 556, 444, 333, 500, 556, 278, 333,  556,
     278, 833, 556, 500, 556, 556,  444, 389, 333, 556, 500, 722, 500, 500, 444, 394, 220, 394,  520},
    54,
    44,
    74};
constexpr Face italic = {
    {250, 333, 420, 500, 500, 833, 778, 214, 333, 333, 500, 675, 250, 333, 250, 278, 500, 500, 500,
     500, 500, 500, 500, 500, 500, 500, 333, 333, 675, 675, 675, 500, 920, 611, 611, 667, 722, 611,
     611, 722, 722, 333, 444, 667, 556, 833, 667, 722, 611, 722, 611, 500, 556, 722, 611, 833, 611,
     556, 556, 389, 278, 389, 422, 500, 333, 500, 500, 444, 500, 444, 278, 500, 500, 278, 278, 444,
     278, 722, 500, 500, 500, 500, 389, 389, 278, 500, 444, 667, 444, 444, 389, 400, 275, 400, 541},
    34,
    45,
    32};
constexpr Face bold_italic = {
    {250, 389, 555, 500, 500, 833, 778, 278, 333, 333, 500, 570, 250, 333, 250, 278, 500, 500, 500,
     500, 500, 500, 500, 500, 500, 500, 333, 333, 570, 570, 570, 500, 832, 667, 667, 667, 722, 667,
     667, 722, 778, 389, 500, 667, 611, 889, 722, 722, 611, 722, 667, 556, 611, 722, 667, 889, 667,
     611, 611, 333, 278, 333, 570, 500, 333, 500, 500, 444, 500, 444, 333, 500, 556, 278, 278, 500,
     278, 778, 556, 500, 500, 500, 389, 389, 278, 556, 444, 667, 500, 444, 389, 348, 220, 348, 570},
    37,
    43,
    53};

// Arial, as wide in italic.
constexpr Face sans = {
    {278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333,  278, 278, 556, 556, 556,
     556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667,
     611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722, 667,  611, 722, 667, 944, 667,
     667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278,  556, 556, 222, 222, 500,
     222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500,  500, 334, 260, 334, 584},
    100,
    113,
    132};
constexpr Face sans_bold = {
    {278, 333, 474, 556, 556, 889, 722, 238, 333, 333, 389, 584, 278, 333, 278, 278, 556, 556, 556,
     556, 556, 556, 556, 556, 556, 556, 333, 333, 584, 584, 584, 611, 975, 722, 722, 722, 722, 667,
     611, 778, 722, 278, 556, 722, 611, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944, 667,
     667, 611, 333, 278, 333, 584, 556, 333, 556, 611, 556, 611, 556, 333, 611, 611, 278, 278, 556,
     278, 889, 611, 611, 611, 611, 389, 556, 333, 611, 556, 778, 556, 556, 500, 389, 280, 389, 584},
    100,
    113,
    108};

const Face& face_of(TextStyle style, layout::Typeface typeface) {
    // Typewriter does not get here, as text_width_in_ems() returns before it asks for a face;
    // whatever is not Sans takes a serif one.
    if (typeface == layout::Typeface::Sans) return style.bold ? sans_bold : sans;
    if (style.bold) return style.italic ? bold_italic : bold;
    return style.italic ? italic : upright;
}

bool is_mark(char32_t c) {
    return c >= U'\u0300' && c <= U'\u036F';
}

std::uint32_t letter_width(const Face& face, char32_t c) {
    // Guards the index: the table has 95 widths and nothing outside this range.
    if (c >= U' ' && c <= U'~') return face.letters[c - U' '];
    switch (c) {
        // The stroke is not a combining mark, so NFD leaves đ and Đ whole, and they need cases of
        // their own.
        case U'đ':
            return face.letters[U'd' - U' '];
        case U'Đ':
            return face.letters[U'D' - U' '];
        case U'…':
        case U'—':
            return 1000;
        default:
            // Any other character counts as half an em, whatever the face.
            return 500;
    }
}

// Zero for a horn on any other letter, capital O among them, which then keeps its plain width.
std::uint32_t horn_width(const Face& face, char32_t letter) {
    if (letter == U'o') return face.horn_of_o;
    if (letter == U'u') return face.horn_of_u;
    return letter == U'U' ? face.horn_of_capital_u : 0;
}

}  // namespace

float text_width_in_ems(std::string_view text, TextStyle style, layout::Typeface typeface) {
    constexpr char32_t horn = U'\u031B';
    constexpr float typewriter_letter = 0.6f;
    if (typeface == layout::Typeface::Typewriter)
        return typewriter_letter * static_cast<float>(count_characters(text));
    const Face& face = face_of(style, typeface);
    const std::string plain = to_nfd(text);
    std::uint32_t thousandths = 0;
    // The last base letter, kept while its marks go by, so that a horn finds the letter it belongs
    // to.
    char32_t letter = 0;
    for (std::size_t i = 0; i < plain.size();) {
        const char32_t c = next_character(plain, i);
        // The horn lies in the range of is_mark() and has to be asked for first, or it would add
        // nothing. For "ờ" in upright type, o gives 500, the horn 29 and the grave accent 0: 0.529
        // em.
        if (c == horn)
            thousandths += horn_width(face, letter);
        else if (!is_mark(c))
            thousandths += letter_width(face, letter = c);
    }
    return static_cast<float>(thousandths) / 1000;
}

std::string_view first_part(std::string_view text) {
    text = trim(text);
    const std::string_view word = text.substr(0, text.find(' '));
    // Searching from the second character leaves a dash at the very start alone: "-A" stays whole,
    // while "12/TT-BTC" gives "12/TT-".
    const std::size_t hyphen = word.find('-', 1);
    return hyphen == word.npos ? word : word.substr(0, hyphen + 1);
}

layout::TextStyle line_style(const Line& line) {
    const Line* const alone[] = {&line};
    return layout::count_bold_lines(alone);
}

layout::Typeface line_typeface(const Line& line) {
    // The typewriter flag goes before the sans one when a line has both.
    if (has_flag(line, flag::typewriter)) return layout::Typeface::Typewriter;
    return has_flag(line, flag::sans) ? layout::Typeface::Sans : layout::Typeface::Serif;
}

float line_width_in_ems(const Line& line) {
    const std::string_view text = trim(line.text);
    const Line* const lines[] = {&line};
    // The ends of the runs serve as byte offsets into the trimmed text and have to rise: runs that
    // end at 5 and 12 take bytes 0 to 4 and 5 to 11.
    const std::vector<layout::TextRun> runs = layout::build_paragraph_runs(lines, text.size());
    const layout::Typeface typeface = line_typeface(line);
    // Without runs the loop below would give a width of 0, so the line is measured whole, in its
    // one style.
    if (runs.empty()) return text_width_in_ems(text, line_style(line), typeface);
    float width = 0;
    std::size_t start = 0;
    for (const layout::TextRun& run : runs) {
        width += text_width_in_ems(text.substr(start, run.end - start), {run.bold, run.italic}, typeface);
        start = run.end;
    }
    return width;
}

}  // namespace lumora::document
