#include "table/ruled/rule_filters.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "words/word_records.h"

namespace lumora::table {
namespace {

float box_height(const Box& box) {
    return std::max(box.height(), 1.0f);
}

bool runs_through_text(const RuleSegment& rule, std::span<const Box> boxes, float page_width) {
    const auto length = static_cast<float>(rule.length());
    const auto y = static_cast<float>(rule.pos);
    const bool broken = rule.kind == RuleKind::Broken;
    const float bottom = broken ? 0.06f : 0.24f;                                     // underlines lie low
    const float top = broken ? 0.03f : length < 0.25f * page_width ? 0.08f : 0.22f;  // digits reach high
    int count = 0;
    float overlap = 0;
    for (const Box& box : boxes) {
        const float height = box_height(box);
        const float shared =
            shared_length(static_cast<float>(rule.start), static_cast<float>(rule.end), box.x0, box.x1);
        if (height < 10 || shared < 0.8f * height) continue;
        if (y < box.y0 + top * height || y > box.y1 - bottom * height) continue;
        ++count;
        overlap += shared;
    }
    if (count == 0) return false;
    // A solid run this long is no letter; dots and dashes on a line of text often are.
    return count >= 2 || (length < 0.14f * page_width && overlap >= 0.35f * length) ||
           (broken && overlap >= 0.5f * length);
}

// Dense text looks darker than the paper above it, but only as far as it goes: the edge of a
// shaded band reaches on between the texts.
bool is_edge_of_text(const RuleSegment& edge, std::span<const Box> boxes) {
    const auto y = static_cast<float>(edge.pos);
    float covered = 0;
    for (const Box& box : boxes) {
        const float reach = 0.3f * box_height(box);
        if (y >= box.y0 - reach && y <= box.y1 + reach)
            covered +=
                shared_length(static_cast<float>(edge.start), static_cast<float>(edge.end), box.x0, box.x1);
    }
    return covered >= 0.8f * static_cast<float>(edge.length());
}

// Boxes that hold the rule at least `margin` inside their sides, over a share of their height.
auto count_cut_boxes(const RuleSegment& v, std::span<const Box> boxes, float margin, float share) {
    const auto x = static_cast<float>(v.pos);
    return std::ranges::count_if(boxes, [&](const Box& box) {
        return box.x0 + margin <= x && x <= box.x1 - margin &&
               shared_length(static_cast<float>(v.start), static_cast<float>(v.end), box.y0, box.y1) >=
                   share * box_height(box);
    });
}

// Crosses three rows' rules and stays between the first and the last rule of its table.
bool is_column_side(const RuleSegment& v, std::span<const RuleSegment> horizontal) {
    constexpr int reach = 12;
    bool begins_below = false, ends_above = false;
    for (const RuleSegment& h : horizontal) {
        if (!h.is_drawn() || v.pos < h.start - reach || v.pos > h.end + reach) continue;
        begins_below |= h.pos <= v.start + reach;
        ends_above |= h.pos >= v.end - reach;
    }
    return begins_below && ends_above && count_crossing_tracks(v, horizontal, false) >= 3;
}

// A bar as high as a word and inside it, such as a letter l. In a low row it reaches from rule to rule.
bool is_letter_of(const RuleSegment& v, const Box& word) {
    const auto x = static_cast<float>(v.pos), top = static_cast<float>(v.start),
               bottom = static_cast<float>(v.end);
    return word.x0 + 2 < x && x < word.x1 && bottom - top < 1.3f * word.height() &&
           shared_length(top, bottom, word.y0, word.y1) > 0.75f * word.height();
}

// Near one of the two edges of the page and `share` as long as the page.
bool lies_at_border(const RuleSegment& rule, int across, int along, float share) {
    const auto pos = static_cast<float>(rule.pos), size = static_cast<float>(across);
    return (pos < 0.08f * size || pos > 0.92f * size) &&
           static_cast<float>(rule.length()) >= share * static_cast<float>(along);
}

// Goes on past the sides of a column, as no dots to write on do.
bool parts_columns(const RuleSegment& h, std::span<const RuleSegment> vertical) {
    std::vector<RuleSegment> sure;
    std::ranges::copy_if(vertical, std::back_inserter(sure), &RuleSegment::is_drawn);
    return h.kind == RuleKind::Broken && count_crossing_tracks(h, sure, true) >= 3;
}

// Whether there is ink at each pixel along the rule, give or take one across it.
std::vector<bool> ink_along(const WiredRules& page, const RuleSegment& rule, bool horizontal) {
    const std::ptrdiff_t along = horizontal ? 1 : page.width, across = horizontal ? page.width : 1;
    std::vector<bool> inked;
    for (int i = rule.start; i < rule.end; ++i) {
        const std::uint8_t* pixel = page.ink.data() + i * along + rule.pos * across;
        inked.push_back(pixel[-across] || pixel[0] || pixel[across]);
    }
    return inked;
}

// Whether a rule has its ink in texts only. `ink` is the page's along the rule and `texts` are boxes that
// have x along it; `crossing` rules tell nothing.
bool lies_in_texts(const RuleSegment& rule, const std::vector<bool>& ink, std::span<const Box> texts,
                   std::span<const RuleSegment> crossing) {
    constexpr int reach = 3, rule_width = 6;  // also of a blurred one
    enum Place : std::uint8_t { between, in_text, on_rule };
    std::vector<Place> places(rule.length(), between);
    const auto mark = [&](int from, int to, Place place) {
        for (int i = std::max(from, rule.start); i < std::min(to, rule.end); ++i)
            places[i - rule.start] = place;
    };
    const auto across = static_cast<float>(rule.pos);
    for (const Box& text : texts)
        if (text.y0 - reach <= across && across <= text.y1 + reach)
            mark(static_cast<int>(text.x0) - 1, static_cast<int>(text.x1) + 2, in_text);
    for (const RuleSegment& other : crossing)
        if (other.is_drawn() && other.start <= rule.pos && rule.pos <= other.end)
            mark(other.pos - rule_width, other.pos + rule_width + 1, on_rule);
    int length[3] = {}, inked[3] = {}, gaps = 0, inked_gaps = 0;
    for (std::size_t i = 0, end = 0; i < places.size(); i = end) {
        const Place place = places[i];
        int ink_here = 0;
        for (end = i; end < places.size() && places[end] == place; ++end) ink_here += ink[end];
        length[place] += static_cast<int>(end - i);
        inked[place] += ink_here;
        gaps += place == between;
        inked_gaps += place == between && ink_here > 0;
    }
    // A figure that was not read fills one gap with ink; a rule goes on through most of them.
    return 24 * length[between] < length[in_text] ||
           2 * inked[between] * length[in_text] < inked[in_text] * length[between] ||
           (inked[in_text] > 0 && 2 * inked_gaps < gaps);
}

}  // namespace

std::vector<Box> collect_text_boxes(std::span<const Line> lines) {
    std::vector<Box> boxes;
    for (const Line& line : lines)  // attendance sheets are full of "+"
        if (count_letters_and_digits(line.text) > 0 || line.text.contains('+'))
            boxes.push_back(polygon_box(line.polygon));
    return boxes;
}

std::vector<Box> collect_piece_boxes(std::span<const Line> lines) {
    constexpr float widest_blank = 0.6f;  // of the height
    std::vector<Box> pieces;
    for (const Line& line : lines) {
        const std::vector<Box> whole = collect_text_boxes({&line, 1});
        if (whole.empty()) continue;
        const Box& box = whole.front();
        pieces.push_back(box);
        float last = box.x1;
        for (const WordSpan& word : collect_word_spans(line)) {
            if (word.x0 - last > widest_blank * box.height()) {
                pieces.back().x1 = last;
                pieces.push_back({word.x0, box.y0, box.x1, box.y1});
            }
            last = word.x1;
        }
    }
    return pieces;
}

std::vector<Box> collect_word_boxes(std::span<const Line> lines) {
    std::vector<Box> boxes;
    for (const Line& line : lines) {
        const std::vector<WordSpan> words = collect_word_spans(line);
        for (const WordSpan& word : words) boxes.push_back(word.box());
        if (words.empty()) boxes.push_back(polygon_box(line.polygon));
    }
    return boxes;
}

void drop_horizontals_through_text(std::vector<RuleSegment>& horizontal,
                                   std::span<const RuleSegment> vertical, std::span<const Box> boxes,
                                   int page_width) {
    std::vector<RuleSegment> kept;
    for (const RuleSegment& rule : horizontal) {
        const bool is_text = rule.kind == RuleKind::ShadeEdge
                                 ? is_edge_of_text(rule, boxes)
                                 : runs_through_text(rule, boxes, static_cast<float>(page_width));
        if (!is_text || parts_columns(rule, vertical)) kept.push_back(rule);
    }
    horizontal = std::move(kept);
}

void drop_rows_of_letters(WiredRules& rules, std::span<const Box> texts) {
    std::erase_if(rules.horizontal, [&](const RuleSegment& h) {
        return h.kind == RuleKind::Broken &&
               lies_in_texts(h, ink_along(rules, h, true), texts, rules.vertical);
    });
    std::vector<Box> turned;
    for (const Box& text : texts) turned.push_back({text.y0, text.x0, text.y1, text.x1});
    std::erase_if(rules.vertical, [&](const RuleSegment& v) {
        return v.kind == RuleKind::Broken &&
               lies_in_texts(v, ink_along(rules, v, false), turned, rules.horizontal);
    });
}

void cut_letters_off(std::vector<RuleSegment>& vertical, std::span<const RuleSegment> horizontal,
                     std::span<const Box> texts) {
    constexpr int reach = 12;
    for (RuleSegment& v : vertical) {
        if (!v.is_drawn()) continue;
        int first = v.end, last = v.start;
        for (const RuleSegment& h : horizontal)
            if (h.is_drawn() && rules_cross(h, v)) {
                first = std::min(first, h.pos);
                last = std::max(last, h.pos);
            }
        const auto is_text = [&](int from, int to) {
            const auto x = static_cast<float>(v.pos);
            return to - from > reach && std::ranges::any_of(texts, [&](const Box& text) {
                       const float shared =
                           shared_length(text.y0, text.y1, static_cast<float>(from), static_cast<float>(to));
                       return text.x0 <= x && x <= text.x1 && 2 * shared > text.height();
                   });
        };
        if (first >= last) continue;
        if (is_text(v.start, first)) v.start = first;
        if (is_text(last, v.end)) v.end = last;
    }
}

bool is_real_vertical_rule(const RuleSegment& v, std::span<const RuleSegment> horizontal,
                           std::span<const Box> boxes, std::span<const Box> words) {
    const auto touched_twice = [&] {
        return std::ranges::count_if(horizontal, [&](const auto& h) { return rules_cross(h, v); }) >= 2;
    };
    if (v.kind == RuleKind::Broken) return true;
    const auto cut = count_cut_boxes(v, boxes, 14, 0.65f);
    // Lines that were read across a rule don't disprove it when it ends where rows end.
    if (cut >= 2 && !is_column_side(v, horizontal)) return false;
    if (cut == 1 && !touched_twice()) return false;
    return v.length() >= 120 ||
           std::ranges::none_of(words, [&](const Box& word) { return is_letter_of(v, word); });
}

void drop_page_borders(std::vector<RuleSegment>& horizontal, std::vector<RuleSegment>& vertical, int width,
                       int height) {
    constexpr int min_touching = 3;
    const auto verticals_at = [&](const RuleSegment& h) {
        return std::ranges::count_if(vertical, [&](const RuleSegment& v) { return rules_cross(h, v); });
    };
    const auto horizontals_at = [&](const RuleSegment& v) {
        return std::ranges::count_if(horizontal, [&](const RuleSegment& h) { return rules_cross(h, v); });
    };
    // A table may fill the page, with a merged cell along its side: two rules that themselves
    // belong to a grid hold its frame as well as three.
    const auto closes_grid_across = [&](const RuleSegment& h) {
        return std::ranges::count_if(vertical, [&](const RuleSegment& v) {
                   return rules_cross(h, v) && horizontals_at(v) >= min_touching;
               }) >= 2;
    };
    const auto closes_grid_down = [&](const RuleSegment& v) {
        return std::ranges::count_if(horizontal, [&](const RuleSegment& h) {
                   return rules_cross(h, v) && verticals_at(h) >= min_touching;
               }) >= 2;
    };
    std::vector<RuleSegment> kept_horizontal, kept_vertical;  // both judged before either shrinks
    for (const RuleSegment& h : horizontal)
        if (!lies_at_border(h, height, width, 0.82f) || verticals_at(h) >= min_touching ||
            closes_grid_across(h))
            kept_horizontal.push_back(h);
    for (const RuleSegment& v : vertical)
        if (!lies_at_border(v, width, height, 0.78f) || horizontals_at(v) >= min_touching ||
            closes_grid_down(v))
            kept_vertical.push_back(v);
    horizontal = std::move(kept_horizontal);
    vertical = std::move(kept_vertical);
}

}  // namespace lumora::table
