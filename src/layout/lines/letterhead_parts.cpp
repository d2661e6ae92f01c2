#include "layout/lines/letterhead_parts.h"

#include <algorithm>
#include <numeric>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/model/page_zones.h"
#include "wording/official_text.h"
#include "words/word_selection.h"

namespace lumora::layout {
namespace {

// `text` of the line, from its word `first` on, between two edges.
Line part_of(const Line& whole, std::string_view text, std::size_t first, float left, float right) {
    Line part = whole;
    part.is_part = true;
    part.text = part.auto_text = text;
    const Box box = polygon_box(whole.polygon);
    part.polygon = box_polygon({left, box.y0, right, box.y1});
    std::vector<std::uint64_t> words(count_words(text));
    std::iota(words.begin(), words.end(), first);
    keep_words(part, words);
    return part;
}

}  // namespace

void part_letterheads(std::vector<Line>& lines, float page_width, float page_height) {
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Line whole = lines[i];
        const Box box = polygon_box(whole.polygon);
        const auto motto =
            in_letterhead(box.y0, page_height) ? wording::find_motto_after_text(whole.text) : std::nullopt;
        if (!motto) continue;
        const std::string_view text = whole.text;
        const std::string_view left = trim(text.substr(0, *motto)), right = trim(text.substr(*motto));
        const float share = static_cast<float>(count_characters(left)) /
                            static_cast<float>(count_characters(left) + count_characters(right));
        const float split =
            clamp_to(box.x0 + 0.92f * share * box.width(), 0.42f * page_width, 0.55f * page_width);
        const float half_gap = 0.055f * page_width;
        lines[i] = part_of(whole, left, 0, box.x0, std::max(split - half_gap, box.x0 + 20));
        ++i;
        lines.insert(
            lines.begin() + static_cast<std::ptrdiff_t>(i),
            part_of(whole, right, count_words(left), std::min(split + half_gap, box.x1 - 20), box.x1));
    }
}

}  // namespace lumora::layout
