/*
 * Derives the facts of a text in one pass over its characters and joins them with a line's box
 * into a view. Both the trimmed text and the line pointer refer to the caller's data.
 */
#include "layout/wording/line_view.h"

#include "base/text.h"

namespace lumora::layout {

TextFacts make_text_facts(std::string_view text) {
    TextFacts facts{.text = trim(text)};
    facts.upper = to_upper(facts.text);
    std::uint32_t letters = 0, capitals = 0;
    bool in_word = false;
    for (std::size_t i = 0; i < facts.text.size();) {
        // Moves i on by a whole character, so the loop has no step of its own.
        const char32_t c = next_character(facts.text, i);
        const bool space = is_white_space(c);
        facts.words += !space && !in_word;
        in_word = !space;
        // Counting may stop at that letter: in "AB c" there are then 3 letters and 2 capitals,
        // which can no longer become equal.
        if (!facts.has_lower && !space) {  // a small letter settles all questions of case
            const bool capital = is_uppercase(c);
            facts.has_lower = !capital && is_lowercase(c);
            letters += is_alphabetic(c);
            capitals += capital;
            // The text is trimmed, so its first character is never white space and always gets
            // here.
            if (facts.characters == 0) {
                facts.begins_lower = facts.has_lower;
                facts.begins_capital = capital;
            }
        }
        ++facts.characters;
    }
    facts.all_capitals = letters >= 4 && capitals == letters;
    return facts;
}

LineView make_line_view(const Line& line) {
    LineView view{make_text_facts(line.text), &line, polygon_box(line.polygon)};
    // A line of nothing but white space has an empty trimmed text and so does not count as
    // indented.
    view.indented = !line.text.starts_with(view.text);
    return view;
}

std::vector<const Line*> lines_of(std::span<const LineView* const> views) {
    std::vector<const Line*> lines;
    lines.reserve(views.size());
    for (const LineView* view : views) lines.push_back(view->line);
    return lines;
}

}  // namespace lumora::layout
