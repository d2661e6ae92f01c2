/*
 * Finds the places in a read line where a number is expected, behind "ngày", "tháng" and "số", and
 * reads the ink there again with a small digit network. The letters tell where a field lies and
 * how well it was read. The printed letters beside it then bound the ink, which is split into
 * pieces, grouped into digits and checked against the field's range. Letters are replaced only
 * when all of this succeeds. Fields are handled from the last to the first, because they are
 * indexes into the list that is being changed.
 */
#include "ocr/reading/handwriting.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <opencv2/imgproc.hpp>

#include "base/text.h"
#include "ocr/reading/sense.h"
#include "preprocess/letter_network.h"
#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

#include "ocr/reading/handwritten_digits.inc"

constexpr int side = 20;  // pixels of a cut-out
// Class behind the digits 0 to 9, so the network gives eleven scores. It takes part in the chance
// but is not returned as a digit.
constexpr std::size_t no_digit = 10;
const preprocess::LetterNetwork<std::size_t{side} * side, std::size(digits_offsets), no_digit + 1> network(
    digits_weights, digits_offsets, digits_shares, digits_base);

constexpr float sure_print = 0.985f;
constexpr float least_mean_chance = 0.5f;  // of the digits on average
constexpr float surest = 0.95f;            // below it a word is shown for review

// Half-open range of indexes into the letters. It holds only as long as nothing before its end is
// inserted or erased, and it may be empty.
struct Field {
    std::size_t begin = 0, end = 0;  // the letters that were made of it
    int least = 0, most = 0;         // what may stand there
};

// The letters in small ones without marks, one character for each.
std::u32string plain_text(const std::vector<Letter>& letters) {
    // One character for each letter keeps indexes into this text equal to indexes into the
    // letters, which find_fields relies on.
    std::u32string text;
    for (Letter letter : letters) {
        make_small(letter);
        text += base_letter(letter.character);
    }
    return text;
}

// For "ngày 20 tháng 02 năm" this gives the letters 4 to 8 with values from 1 to 31, and the
// letters 13 to 17 with values from 1 to 12. Spaces belong to the field. Fields come in the order
// of their beginnings and may overlap.
std::vector<Field> find_fields(const std::vector<Letter>& letters) {
    constexpr std::size_t longest = 8;
    const std::u32string text = plain_text(letters);
    std::vector<Field> fields;
    const auto add = [&](std::size_t begin, std::size_t end, int least, int most) {
        // Drops a field whose closing word was not found, and one too long to be a single number.
        if (end != text.npos && end >= begin && end - begin <= longest)
            fields.push_back({begin, end, least, most});
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::u32string_view rest = std::u32string_view(text).substr(i);
        // A keyword counts at the start or behind something that is not a letter, so the end of a
        // longer word does not open a field.
        const bool begins = i == 0 || !is_alphabetic(text[i - 1]);
        if (!begins) continue;
        if (rest.starts_with(U"ngay")) {
            const std::size_t month = text.find(U"thang", i);
            add(i + 4, month == text.npos ? text.size() : month, 1, 31);  // it may stand behind a wide gap
        }
        if (rest.starts_with(U"thang")) add(i + 5, text.find(U"nam", i), 1, 12);
        // A letter right behind "so" means a longer word, such as "song".
        if (!rest.starts_with(U"so") || (rest.size() > 2 && is_alphabetic(rest[2]))) continue;
        // In "Số: 440/QĐ" the field begins at 3, behind the colon, and ends at 7, where the stroke
        // stands. The stroke itself stays outside and is not replaced.
        const std::size_t begin = i + (rest.substr(2).starts_with(U":") ? 3 : 2);
        // The code behind the stroke is printed: "/QĐ-UBND".
        for (std::size_t k = begin; k + 2 < letters.size() && k <= begin + longest; ++k)
            if (letters[k].character == U'/' && is_uppercase(letters[k + 1].character) &&
                is_uppercase(letters[k + 2].character)) {
                add(begin, k, 1, 99'999);
                break;
            }
    }
    return fields;
}

// The number and year of another paper: "63/2010/NĐ-CP".
bool names_year(std::span<const Letter> letters) {
    const auto stroke = std::ranges::find(letters, U'/', &Letter::character);
    // "63/2010" has four digits from the stroke on and is left as it was read. Without a stroke
    // the count runs over nothing and gives 0.
    return std::count_if(stroke, letters.end(),
                         [](const Letter& letter) { return is_ascii_digit(letter.character); }) >= 3;
}

// How surely the letters of a field were read.
struct Reading {
    // Spaces are not counted. `sure_digits` is part of `sure`, and `sure` is part of `all`.
    std::size_t all = 0, sure = 0, sure_digits = 0;
};

Reading judge_letters(std::span<const Letter> letters) {
    Reading reading;
    for (const Letter& letter : letters) {
        if (letter.character == U' ') continue;
        ++reading.all;
        // Such a letter counts in `all` but not in `sure`, so a field that holds one is never
        // taken as surely read throughout.
        const bool stroke = std::u32string_view(U"/\\|").contains(letter.character);  // or a 1
        if (stroke || letter.confidence < sure_print) continue;
        ++reading.sure;
        reading.sure_digits += is_ascii_digit(letter.character);
    }
    return reading;
}

// "ngày đầu tháng", "trong ngày./."
bool is_printed_text(const Reading& reading) {
    const std::size_t others = reading.sure - reading.sure_digits;
    // One sure letter that is no digit is enough if the whole field is sure. Otherwise there must
    // be at least two, and more than half of all: 3 of 5 are print, 2 of 4 are not.
    return others > 0 && (reading.sure == reading.all || (others > 1 && 2 * others > reading.all));
}

// Where the ink of a printed letter ends, towards the field.
int edge_of(const Page& page, const Row& row, double x, bool right) {
    for (const int i : row.blobs) {
        const Blob& b = page.blobs[i];
        // Flat pieces such as marks do not count, nor do wide ones, which may hold the printed
        // letter and the writing together.
        if (b.left <= x && b.right > x && b.width() < 1.2 * row.height && b.height() > 0.4 * row.height)
            return right ? b.right : b.left;
    }
    return static_cast<int>(x + (right ? 0.3 : -0.3) * row.height);  // it touches what is written
}

// A piece of writing, in pixels of the field: a digit or a part of one.
struct PenPiece {
    cv::Rect box;
    // Every piece keeps a mask of the same size, so pieces can be united with a plain OR and need
    // no shifting.
    cv::Mat ink;  // of the whole field
};

// Parts a piece that is too wide for a digit where it is thinnest.
void add_parted(std::vector<PenPiece>& pieces, PenPiece piece, int tallest) {
    // Ends the recursion: a digit is taken to be narrower than the tallest piece is high.
    if (piece.box.width < tallest || piece.box.width < 8) {
        pieces.push_back(std::move(piece));
        return;
    }
    cv::Mat sums;
    // Adds up each column, so `sums` holds the amount of ink at every x of the box.
    cv::reduce(piece.ink(piece.box), sums, 0, cv::REDUCE_SUM, CV_32S);
    int thinnest = piece.box.width / 2;
    // Looks in the middle half only, so that no sliver is cut off at an end. A piece 50 wide is
    // searched from column 12 to 36.
    for (int x = piece.box.width / 4; x < piece.box.width * 3 / 4; ++x)
        if (sums.at<int>(x) < sums.at<int>(thinnest)) thinnest = x;
    for (const bool right : {false, true}) {
        // Copies of a cv::Mat share their pixels, so each half needs its own clone before the
        // other side is wiped.
        PenPiece part{{}, piece.ink.clone()};
        const int cut = piece.box.x + thinnest;
        part.ink.colRange(right ? 0 : cut, right ? cut : part.ink.cols).setTo(0);
        part.box = cv::boundingRect(part.ink);
        // Goes on only with a part narrower than the whole, without which the recursion might not
        // end.
        if (part.box.width < piece.box.width) add_parted(pieces, std::move(part), tallest);
    }
}

// The writing between two columns, from left to right. Parts above each other are one piece.
std::vector<PenPiece> find_pieces(const Page& page, const Row& row, int left, int right) {
    const cv::Mat whole = preprocess::mat_view(page.ink);
    // Leaves room for writing that is larger than print. With a row height of 40 and its bottom at
    // 100, the band runs from 28 to 132, cut off at the borders of the page.
    const cv::Rect area = cv::Rect(left, static_cast<int>(row.bottom - 1.8 * row.height), right - left,
                                   static_cast<int>(2.6 * row.height)) &
                          cv::Rect(0, 0, whole.cols, whole.rows);
    // Also catches a field whose right edge lies before its left one, since the cut with the page
    // is then empty.
    if (area.width < row.height / 4 || area.height < row.height) return {};
    cv::Mat labels, stats, centers;
    const int count = cv::connectedComponentsWithStats(whole(area), labels, stats, centers, 8, CV_32S);
    std::vector<PenPiece> found;
    // Label 0 is the background.
    for (int i = 1; i < count; ++i) {
        const cv::Rect box(stats.at<int>(i, cv::CC_STAT_LEFT), stats.at<int>(i, cv::CC_STAT_TOP),
                           stats.at<int>(i, cv::CC_STAT_WIDTH), stats.at<int>(i, cv::CC_STAT_HEIGHT));
        const double middle = area.y + centers.at<double>(i, 1);
        // The band reaches into the neighbouring rows, so the centre of a piece decides whether it
        // belongs to this one.
        const bool inside = middle > row.bottom - 1.4 * row.height && middle < row.bottom + 0.4 * row.height;
        if (inside && box.height * 4 > row.height) found.push_back({box, labels == i});
    }
    // The order by left edge lets the next loop compare each piece with the last joined one alone.
    std::ranges::sort(found, {}, [](const PenPiece& piece) { return piece.box.x; });
    std::vector<PenPiece> joined;
    for (PenPiece& piece : found) {
        const cv::Rect last = joined.empty() ? cv::Rect() : joined.back().box, own = piece.box;
        // The widths less their union give the overlap, which must exceed half of the narrower
        // piece. Columns 0 to 20 and 12 to 24 share 8, more than 6, and are joined. With nothing
        // joined yet the test fails and the piece starts the list.
        if (2 * (last.width + own.width - (last | own).width) > std::min(last.width, own.width)) {
            joined.back().ink |= piece.ink;
            joined.back().box |= piece.box;
        } else {
            joined.push_back(std::move(piece));
        }
    }
    int tallest = 0;
    for (const PenPiece& piece : joined) tallest = std::max(tallest, piece.box.height);
    if (tallest * 10 < row.height * 6) return {};  // a comma
    std::erase_if(joined,
                  [&](const PenPiece& piece) { return 5 * piece.box.height < 2 * tallest; });  // specks
    std::vector<PenPiece> pieces;
    for (PenPiece& piece : joined) add_parted(pieces, std::move(piece), tallest);
    return pieces;
}

struct DigitGuess {
    int digit = 0;
    float chance = 0;
    cv::Rect box;
};

// What pieces are together. The cut-out follows models/letters/hand.py: keep them alike.
DigitGuess judge(std::span<const PenPiece> pieces) {
    // The clone keeps the OR below from writing into the caller's piece, which is judged again in
    // other groups.
    cv::Mat ink = pieces.front().ink.clone();
    for (const PenPiece& piece : pieces.subspan(1)) ink |= piece.ink;
    const cv::Rect box = cv::boundingRect(ink);
    // The longer side of the box fills 18 of the 20 pixels, which leaves a margin of one on each
    // side.
    const float scale = static_cast<float>(std::max(box.width, box.height)) / (side - 2);
    // Puts the centre of the cut-out on the centre of the box. For start 10, length 36 and scale 3
    // it gives -1, and the cut-out's middle, 9.5, falls on 27.5, the middle of the pixels 10 to
    // 45.
    const auto first = [&](int start, int length) {
        return static_cast<float>(start) + static_cast<float>(length) / 2 - scale * (side - 1) / 2 - 0.5f;
    };
    const cv::Matx23f place(scale, 0, first(box.x, box.width), 0, scale, first(box.y, box.height));
    // Linear sampling looks at four neighbours only and would miss thin strokes when it shrinks
    // much, so the ink is spread first.
    if (scale > 1.5f) cv::blur(ink, ink, {cvRound(scale), cvRound(scale)}, {-1, -1}, cv::BORDER_CONSTANT);
    cv::Mat cutout;
    cv::warpAffine(ink, cutout, place, {side, side}, cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    std::array<float, std::size_t{side} * side> pixels;
    std::ranges::transform(std::span(cutout.data, pixels.size()), pixels.begin(),
                           [](uchar level) { return static_cast<float>(level) / 255; });
    const auto scores = network.judge(pixels);
    // The search leaves out the last class, but the sum below includes it: ink that looks like no
    // digit gets a low chance.
    const auto best = std::max_element(scores.begin(), scores.begin() + no_digit);
    float sum = 0;
    for (const float score : scores) sum += std::exp(score - *best);
    return {static_cast<int>(best - scores.begin()), 1 / sum, box};
}

// The digits that explain all pieces best; none when some piece is no digit.
std::vector<DigitGuess> read_digits(std::span<const PenPiece> pieces) {
    constexpr std::size_t most_parts = 3;
    struct Choice {
        float sum = -1e9f;
        std::size_t parts = 0;
        DigitGuess guess;
    };
    std::vector<Choice> choices(pieces.size() + 1);
    choices[0].sum = 0;
    for (std::size_t end = 1; end <= pieces.size(); ++end)
        for (std::size_t parts = 1; parts <= std::min(most_parts, end); ++parts) {
            const DigitGuess guess = judge(pieces.subspan(end - parts, parts));
            // A single piece is always tried, so every choice gets at least one part and the walk
            // back below ends.
            if (parts > 1 && guess.box.width > guess.box.height) break;  // two digits
            // The small addend keeps the logarithm finite.
            const float sum = choices[end - parts].sum + std::log(guess.chance + 1e-6f);
            if (sum > choices[end].sum) choices[end] = {sum, parts, guess};
        }
    std::vector<DigitGuess> digits;
    // Follows the choices from the end, which gives the digits in reverse.
    for (std::size_t end = pieces.size(); end > 0; end -= choices[end].parts)
        digits.push_back(choices[end].guess);
    std::ranges::reverse(digits);
    float sum = 0;
    for (const DigitGuess& guess : digits) sum += guess.chance;
    // Chances of 0.7 and 0.2 average 0.45, and nothing is returned.
    if (sum < least_mean_chance * static_cast<float>(digits.size())) return {};
    return digits;
}

bool fits(std::span<const int> digits, const Field& field) {
    int value = 0;
    // The cap at one above the limit prevents overflow and stays too large whatever follows: 47 in
    // a day field becomes 32. No digits give 0, which is below the least value of the fields.
    for (const int digit : digits) value = std::min(10 * value + digit, field.most + 1);
    return value >= field.least && value <= field.most;
}

// The digits among the letters.
std::vector<int> values_of(std::span<const Letter> letters) {
    std::vector<int> values;
    for (const Letter& letter : letters)
        if (is_ascii_digit(letter.character)) values.push_back(static_cast<int>(letter.character - U'0'));
    return values;
}

}  // namespace

void read_handwritten_numbers(std::vector<Letter>& letters, const Page& page, const Row& row, int left) {
    std::vector<Field> fields = find_fields(letters);
    // Working backwards keeps the indexes of the earlier fields right.
    std::ranges::reverse(fields);  // what lies behind a field moves
    std::size_t free = letters.size();
    for (const Field& field : fields) {
        if (field.end > free) continue;  // "ngày số 5/QĐ" holds one in the other
        free = field.begin;
        const auto begin = letters.begin() + static_cast<std::ptrdiff_t>(field.begin);
        const auto end = letters.begin() + static_cast<std::ptrdiff_t>(field.end);
        // The letter before the field is needed below to find where the ink begins.
        if (begin == letters.begin() || names_year({begin, end})) continue;
        const Reading reading = judge_letters({begin, end});
        if (is_printed_text(reading)) continue;
        const int from = edge_of(page, row, left + begin[-1].x, true);
        const int to = end == letters.end() ? row.right : edge_of(page, row, left + end->x, false);
        // The model passes over strange digits and may be sure of the others, even of day 47.
        const bool is_sure = reading.sure_digits == reading.all && fits(values_of({begin, end}), field);
        // Letters that were surely read are replaced only if the ink shows more digits than they
        // have. Otherwise a single digit is enough.
        const std::size_t sure = is_sure ? reading.all : 0;
        const std::vector<PenPiece> pieces = find_pieces(page, row, from, to);
        if (pieces.size() <= sure) continue;
        const std::vector<DigitGuess> digits = read_digits(pieces);
        std::vector<int> values;
        std::ranges::transform(digits, std::back_inserter(values), &DigitGuess::digit);
        // Also ends the work on a field without digits, before the first and last are used below.
        if (digits.size() <= sure || !fits(values, field)) continue;

        std::vector<Letter> written;
        // Turns columns of the field into the coordinates of the letters, which count from `left`.
        const auto add = [&](char32_t character, int start, int stop, float chance) {
            const float middle = static_cast<float>(start + stop) / 2;
            written.push_back({character, static_cast<float>(from - left) + middle, chance, {}, true});
        };
        const cv::Rect &first = digits.front().box, &last = digits.back().box;
        add(U' ', 0, first.x, 1);
        for (const auto& [digit, chance, box] : digits)
            add(U'0' + static_cast<char32_t>(digit), box.x, box.x + box.width, std::min(chance, surest));
        // A space parts the number from a following word, but "440/QĐ" has none before the stroke.
        if (end != letters.end() && end->character != U'/') add(U' ', last.x + last.width, to - from, 1);
        // The iterators are void after this. The next round takes new ones from the indexes.
        letters.insert(letters.erase(begin, end), written.begin(), written.end());
    }
}

}  // namespace lumora::ocr
