/*
 * Measures print by dividing the width of words on the page by the width that the type tables give
 * them at a size of one point. The constructor does this once for each line that is not turned and
 * keeps the results; the queries then pick lines by their centres. Size and line distance are
 * medians, so a single misread line shifts them little. For a page without a width no lines are
 * kept, and the queries come back empty.
 */
#include "document/print/print_size.h"

#include <algorithm>
#include <span>

#include "base/numbers.h"
#include "base/rows.h"
#include "base/text.h"
#include "base/text_turn.h"
#include "document/print/type_width.h"
#include "words/word_records.h"

namespace lumora::document {
namespace {

constexpr float side_bearings = 0.05f;  // the ink of a word is narrower than its letters
constexpr float fewest_ems = 2;         // that tell a size

// Dots of a form are spaced freely, and short words tell little.
bool can_be_measured(std::string_view word) {
    return count_characters(word) >= 3 && count_letters(word) == count_characters(word);
}

// "chú:", "(Ban": a little less sure, for lines with nothing better.
bool has_one_sign(std::string_view word) {
    return count_letters(word) >= 3 && count_letters(word) + 1 == count_characters(word);
}

// "940.000"
bool is_number(std::string_view word) {
    return count_letters(word) == 0 && count_letters_and_digits(word) >= 3;
}

}  // namespace

PrintSizes::PrintSizes(const Page& page, std::uint32_t paper_width) {
    if (page.width == 0) return;
    // Twenty twips make a point: 12000 twips over 2400 pixels give 0.25 points a pixel.
    points_a_pixel_ = static_cast<float>(paper_width) / 20 / static_cast<float>(page.width);
    for (const Line& line : page.lines) {
        if (is_turned(line.polygon)) continue;
        const layout::TextStyle style = line_style(line);
        const layout::Typeface typeface = line_typeface(line);
        const std::vector<WordSpan> words = collect_word_spans(line);
        float ems = 0, pixels = 0;
        // The sums go on from one call to the next, so surer words keep their part when weaker
        // ones are added. No word passes two of the tests, so none is counted twice.
        const auto add_words = [&](auto may_count) {
            for (const WordSpan& word : words) {
                if (!may_count(word.text)) continue;
                ems += text_width_in_ems(word.text, style, typeface) - side_bearings;
                pixels += word.box().width();
            }
            return ems >= fewest_ems;
        };
        const bool sure = add_words(can_be_measured);
        const bool measured = sure || add_words(has_one_sign) || add_words(is_number);
        // Lines without enough words are kept with size 0, since the other queries still use their
        // centres and set widths. Otherwise, 80 pixels at 0.25 points a pixel over 2 ems give 10
        // points.
        lines_.push_back({polygon_box(line.polygon),
                          polygon_center(line.polygon),
                          measured ? pixels * points_a_pixel_ / ems : 0,
                          sure,
                          {line_width_in_ems(line), text_width_in_ems(first_part(line.text), style, typeface),
                           count_characters(trim(line.text))}});
    }
}

std::vector<PrintSizes::MeasuredLine> PrintSizes::lines_in(const Box& box) const {
    std::vector<MeasuredLine> lines;
    std::ranges::copy_if(lines_, std::back_inserter(lines),
                         [&](const MeasuredLine& line) { return box.contains(line.center); });
    return lines;
}

std::optional<float> PrintSizes::size_in(const Box& box) const {
    constexpr float smallest = 5, largest = 72;
    const std::vector<MeasuredLine> lines = lines_in(box);
    // One sure line in the box bars the unsure ones; only where there is none do words with a sign
    // and numbers decide.
    const bool any_sure = std::ranges::any_of(lines, &MeasuredLine::sure);
    std::vector<float> sizes;
    for (const MeasuredLine& line : lines)
        if (line.sure == any_sure && line.size >= smallest && line.size <= largest)
            sizes.push_back(line.size);
    if (sizes.empty()) return std::nullopt;
    return percentile(std::move(sizes), 0.5);
}

std::vector<float> PrintSizes::line_centers_in(const Box& box) const {
    std::vector<float> heights;
    for (const MeasuredLine& line : lines_in(box)) heights.push_back(points(line.center.y));
    std::ranges::stable_sort(heights, TotalOrder{});
    return heights;
}

std::optional<float> PrintSizes::line_distance_in(const Box& box) const {
    const std::vector<float> heights = line_centers_in(box);
    if (heights.size() < 2) return std::nullopt;
    std::vector<float> distances;
    for (std::size_t i = 1; i < heights.size(); ++i) distances.push_back(heights[i] - heights[i - 1]);
    // Centres at 100, 114, 128 and 160 points lie 14, 14 and 32 apart; the median, 14, passes over
    // the one wide gap.
    return percentile(std::move(distances), 0.5);
}

std::vector<PrintSizes::SetLine> PrintSizes::lines_of(const Box& box) const {
    const auto joins = [](const std::vector<MeasuredLine>& row, const MeasuredLine& piece) {
        return piece.center.y <= row.front().center.y + row.front().box.height() / 2;
    };
    std::vector<SetLine> lines;
    for (const auto& row : group_into_rows(
             lines_in(box), [](const MeasuredLine& piece) { return piece.center.y; },
             [](const MeasuredLine& piece) { return piece.box.x0; }, joins)) {
        // The front piece brings the first word; each further one adds a blank and its own width.
        // Pieces of 4 and 6 ems with 10 and 15 characters make 10.25 ems and 26 characters.
        SetLine& line = lines.emplace_back(row.front().set);
        for (const MeasuredLine& piece : std::span(row).subspan(1)) {
            line.width += blank_width_in_ems + piece.set.width;
            line.characters += 1 + piece.set.characters;
        }
    }
    return lines;
}

}  // namespace lumora::document
