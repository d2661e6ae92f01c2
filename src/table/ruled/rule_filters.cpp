#include "table/ruled/rule_filters.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::table {
namespace {

float box_height(const Box& box) {
    return std::max(box.height(), 1.0f);
}

bool is_broken(const RuleSegment& rule) {
    return rule.kind == RuleKind::Dashed || rule.kind == RuleKind::Dotted;
}

// So many dashes so close together are no text, even where they were read as such.
bool is_surely_drawn(const RuleSegment& rule) {
    constexpr int min_dashes = 24, longest_period = 26;
    return is_broken(rule) && rule.dashes >= min_dashes && rule.length() <= rule.dashes * longest_period;
}

bool runs_through_text(const RuleSegment& rule, std::span<const Box> boxes, float page_width) {
    const auto length = static_cast<float>(rule.length());
    const auto y = static_cast<float>(rule.pos);
    const bool broken = is_broken(rule);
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

// Figures of one size below each other look like broken rules too, but each row of them stands between
// two drawn rules; the rows of a dotted grid follow each other.
bool stands_in_drawn_rows(const RuleSegment& v, std::span<const RuleSegment> horizontal) {
    constexpr int reach = 8, same_track = 15, letter_edges = 2;  // the top and the bottom of the figures
    std::vector<std::pair<int, bool>> tracks;
    for (const RuleSegment& h : horizontal)
        if (h.kind != RuleKind::ShadeEdge && rules_cross(h, v) && h.start - reach <= v.pos &&
            v.pos <= h.end + reach)
            tracks.emplace_back(h.pos, is_broken(h));
    std::ranges::sort(tracks);
    int drawn = 0, broken = 0, last = 0;
    for (const auto& [pos, is_broken_track] : tracks) {
        if (!is_broken_track) {
            ++drawn;
            broken = 0;
        } else if (broken == 0 || pos - last > same_track) {
            last = pos;
            if (++broken > letter_edges) return false;
        }
    }
    return drawn >= 3;
}

// Crosses three rows' rules and stays between the first and the last rule of its table. In a dotted
// grid both are broken.
bool is_column_side(const RuleSegment& v, std::span<const RuleSegment> horizontal) {
    constexpr int reach = 12;
    bool begins_below = false, ends_above = false;
    for (const RuleSegment& h : horizontal) {
        if (is_broken(h) != is_broken(v) || h.kind == RuleKind::ShadeEdge || v.pos < h.start - reach ||
            v.pos > h.end + reach)
            continue;
        begins_below |= h.pos <= v.start + reach;
        ends_above |= h.pos >= v.end - reach;
    }
    return begins_below && ends_above && count_crossing_tracks(v, horizontal, false) >= 3;
}

// Reaches from the first to the last broken rule of a grid: text read across it doesn't disprove it.
// Stems of figures below each other end at rules too, but the grid goes on beyond them.
bool spans_broken_grid(const RuleSegment& v, std::span<const RuleSegment> horizontal) {
    constexpr int reach = 8, letter_height = 60, same_track = 15, min_tracks = 4;
    if (stands_in_drawn_rows(v, horizontal)) return false;
    std::vector<int> tracks;
    for (const RuleSegment& h : horizontal)
        if (is_broken(h) && h.start - reach <= v.pos && v.pos <= h.end + reach) tracks.push_back(h.pos);
    std::ranges::sort(tracks);
    const auto first = std::ranges::lower_bound(tracks, v.start - reach);
    const auto end = std::ranges::upper_bound(tracks, v.end + reach);
    if (end - first < min_tracks || *first > v.start + letter_height || end[-1] < v.end - letter_height)
        return false;
    int count = 1, tallest_row = 0;
    for (auto track = first + 1; track != end; ++track) {
        count += *track - track[-1] > same_track;
        tallest_row = std::max(tallest_row, *track - track[-1]);
    }
    return count >= min_tracks && (first == tracks.begin() || *first - first[-1] > 2 * tallest_row) &&
           (end == tracks.end() || *end - end[-1] > 2 * tallest_row);
}

// A bar as high as one line of text and inside it, such as a letter l.
bool is_bar_in_line(const RuleSegment& v, const Box& box) {
    const auto x = static_cast<float>(v.pos), y0 = static_cast<float>(v.start),
               y1 = static_cast<float>(v.end);
    return box.x0 + 8 < x && x < box.x1 - 8 && y0 <= box.y0 + 4 && y1 >= box.y1 - 4 && box.height() < 42;
}

// Near one of the two edges of the page and `share` as long as the page.
bool lies_at_border(const RuleSegment& rule, int across, int along, float share) {
    const auto pos = static_cast<float>(rule.pos), size = static_cast<float>(across);
    return (pos < 0.08f * size || pos > 0.92f * size) &&
           static_cast<float>(rule.length()) >= share * static_cast<float>(along);
}

// Broken, with the side of a grid at each end: it belongs to the grid, whatever was read along it.
bool is_row_side(const RuleSegment& h, std::span<const RuleSegment> horizontal,
                 std::span<const RuleSegment> vertical) {
    constexpr int reach = 8;
    const auto side_at = [&](int x) {
        return std::ranges::any_of(vertical, [&](const RuleSegment& v) {
            return is_broken(v) && std::abs(v.pos - x) <= reach && rules_cross(h, v) &&
                   spans_broken_grid(v, horizontal);
        });
    };
    return is_broken(h) && side_at(h.start) && side_at(h.end);
}

}  // namespace

std::vector<Box> collect_text_boxes(std::span<const Line> lines) {
    std::vector<Box> boxes;
    for (const Line& line : lines)
        if (count_letters_and_digits(line.text) > 0) boxes.push_back(polygon_box(line.polygon));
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
        if (!is_text || is_surely_drawn(rule) || is_row_side(rule, horizontal, vertical))
            kept.push_back(rule);
    }
    horizontal = std::move(kept);
}

bool is_real_vertical_rule(const RuleSegment& v, std::span<const RuleSegment> horizontal,
                           std::span<const Box> boxes, int long_solid_count) {
    const auto touched_twice = [&] {
        return std::ranges::count_if(horizontal, [&](const auto& h) { return rules_cross(h, v); }) >= 2;
    };
    if (is_broken(v)) {
        constexpr int sure_dashes = 12;  // of one size, from the first to the last rule of a table
        if (v.dashes >= sure_dashes && is_column_side(v, horizontal) && !stands_in_drawn_rows(v, horizontal))
            return true;
        if (spans_broken_grid(v, horizontal)) return true;
        if (count_cut_boxes(v, boxes, 4, 0.4f) > 0) return false;
        // Stems that stand below each other where justified text begins or ends.
        if (count_cut_boxes(v, boxes, -4, 0.4f) >= (v.dashes > 0 ? 3 : 2)) return false;
        if (v.length() < 240 && long_solid_count > 2) return false;
    } else {
        const auto cut = count_cut_boxes(v, boxes, 14, 0.65f);
        // Lines that were read across a rule don't disprove it when it ends where rows end.
        if (cut >= 2 && !is_column_side(v, horizontal)) return false;
        if (cut == 1 && !touched_twice()) return false;
    }
    if (v.length() >= 120 || touched_twice()) return true;
    return std::ranges::none_of(boxes, [&](const Box& box) { return is_bar_in_line(v, box); });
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

int count_crossing_tracks(const RuleSegment& rule, std::span<const RuleSegment> others, bool horizontal) {
    constexpr int same_track = 15;
    std::vector<int> positions;
    for (const RuleSegment& other : others)
        if (horizontal ? rules_cross(rule, other) : rules_cross(other, rule)) positions.push_back(other.pos);
    std::ranges::sort(positions);
    int count = 0, last = 0;
    for (const int position : positions) {
        if (count > 0 && position - last <= same_track) continue;
        last = position;
        ++count;
    }
    return count;
}

bool rules_cross(const RuleSegment& h, const RuleSegment& v) {
    constexpr int tolerance = 12;
    return h.start <= v.pos + tolerance && v.pos <= h.end + tolerance && v.start <= h.pos + tolerance &&
           h.pos <= v.end + tolerance;
}

}  // namespace lumora::table
