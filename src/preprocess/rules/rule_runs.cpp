#include "preprocess/rules/rule_runs.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <tuple>

namespace lumora::preprocess {
namespace {

// A stretch of ink in a row of pixels.
struct Run {
    int start = 0;
    int end = 0;  // one past the last pixel
    [[nodiscard]] int length() const { return end - start; }
};

// Solid rules of the other direction that pass a row.
class Crossings {
  public:
    Crossings(std::span<const RuleSegment> rules, int y) {
        for (const RuleSegment& rule : rules)
            if (rule.kind == RuleKind::Solid && rule.start <= y + reach && y <= rule.end + reach)
                places_.push_back(rule.pos);
    }

    // Whether the run reaches from one rule to another.
    [[nodiscard]] bool hold(const Run& run) const {
        constexpr int shortest = 24;
        const auto any_at = [&](int end) {
            return std::ranges::any_of(places_, [&](int x) { return std::abs(x - end) <= reach; });
        };
        return run.length() >= shortest && any_at(run.start) && any_at(run.end);
    }

  private:
    static constexpr int reach = 5;
    std::vector<int> places_;
};

void merge_into(RuleSegment& line, const RuleSegment& piece, bool weigh_by_length) {
    const std::int64_t line_weight = weigh_by_length ? std::max(line.length(), 1) : 1;
    const std::int64_t piece_weight = weigh_by_length ? std::max(piece.length(), 1) : 1;
    line.start = std::min(line.start, piece.start);
    line.end = std::max(line.end, piece.end);
    line.pos =
        static_cast<int>((line.pos * line_weight + piece.pos * piece_weight) / (line_weight + piece_weight));
}

// Whether most of the run lies in the middle of a dark area, such as the filled head of a table
// between its light letters. The edges of the area still are rules.
bool lies_in_filled_area(const std::vector<std::uint8_t>& ink, int width, int height, int y, int x0, int x1,
                         int edge) {
    constexpr int reach = 14, samples = 16, beside = 9;
    const auto is_inked = [&](int x, int step, int far) {  // but for the grain of a pale colour
        int n = 0;
        for (int i = 1, v = y + step; i <= far && v >= 0 && v < height; ++i, v += step)
            n += ink[std::size_t(v) * width + x];
        return 4 * n >= 3 * far;
    };
    const auto is_dark = [&](int x) {
        return (is_inked(x, -1, reach) && is_inked(x, 1, edge)) ||
               (is_inked(x, -1, edge) && is_inked(x, 1, reach));
    };
    int inside = 0;
    for (int i = 0; i < samples; ++i) {
        const int x = x0 + (x1 - x0) * (2 * i + 1) / (2 * samples);
        // A rule that crosses the run is dark to both sides too, but thin.
        inside += is_dark(x) && is_dark(std::min(x + beside, x1 - 1));
    }
    return inside * 3 > samples;
}

// Whether the run joins small letters that are blurred: strokes begin and end all along it, above and below.
bool lies_in_letters(const std::vector<std::uint8_t>& ink, int width, const Run& run, int y) {
    constexpr int beside = 3, widest_letter = 14;
    const auto strokes = [&](int row) {
        const std::uint8_t* const p = ink.data() + std::size_t(row) * width;
        int count = 0;
        for (int x = run.start + 1; x < run.end; ++x) count += p[x] && !p[x - 1];
        return count * widest_letter > run.length();
    };
    return strokes(y - beside) && strokes(y + beside);
}

}  // namespace

std::vector<RuleSegment> find_rules_in_rows(const std::vector<std::uint8_t>& ink, int width, int height,
                                            int min_length, std::span<const RuleSegment> crossing, int edge) {
    constexpr int margin = 4;
    std::vector<RuleSegment> found;
    for (int y = margin; y < height - margin; ++y) {
        const std::uint8_t* row = ink.data() + std::size_t(y) * width;
        const std::uint8_t* const end = row + width;
        const Crossings crossings(crossing, y);
        for (const std::uint8_t* p = row; p < end;) {
            p = static_cast<const std::uint8_t*>(std::memchr(p, 1, end - p));
            if (!p) break;
            const auto* stop = static_cast<const std::uint8_t*>(std::memchr(p, 0, end - p));
            // One missing pixel is noise.
            while (stop && stop + 1 < end && stop[1])
                stop = static_cast<const std::uint8_t*>(std::memchr(stop + 1, 0, end - stop - 1));
            if (!stop) stop = end;
            const Run run{static_cast<int>(p - row), static_cast<int>(stop - row)};
            if (run.length() >= min_length || crossings.hold(run)) {
                if (!lies_in_filled_area(ink, width, height, y, run.start, run.end, edge) &&
                    !lies_in_letters(ink, width, run, y))
                    found.push_back({y, run.start, run.end, RuleKind::Solid});
            }
            p = stop;
        }
    }
    return found;
}

std::vector<RuleSegment> merge_rule_pieces(std::vector<RuleSegment> pieces, int max_gap,
                                           bool weigh_by_length) {
    constexpr int look_back = 12;
    std::ranges::stable_sort(pieces, {}, [](const RuleSegment& r) { return std::tuple(r.pos, r.start); });
    std::vector<RuleSegment> lines;
    for (const RuleSegment& piece : pieces) {
        RuleSegment* home = nullptr;
        for (auto line = lines.rbegin(); line != lines.rend() && piece.pos - line->pos <= look_back; ++line) {
            const int gap = std::max({piece.start - line->end, line->start - piece.end, 0});
            const int tolerance = gap > 0 ? 5 : 4;
            // A broken piece may go on over letters, to the next part of its rule.
            if (piece.kind == line->kind && std::abs(piece.pos - line->pos) <= tolerance && gap <= max_gap) {
                home = &*line;
                break;
            }
        }
        if (home)
            merge_into(*home, piece, weigh_by_length);
        else
            lines.push_back(piece);
    }
    return lines;
}

std::vector<RuleSegment> join_worn_rules(std::vector<RuleSegment> rules) {
    constexpr int widest_gap = 80;
    const auto broken =
        std::ranges::stable_partition(rules, [](auto& r) { return r.kind == RuleKind::Solid; });
    const auto joined = merge_rule_pieces({broken.begin(), broken.end()}, widest_gap, true);
    rules.erase(broken.begin(), broken.end());
    std::ranges::copy(joined, std::back_inserter(rules));
    std::ranges::stable_sort(rules, {}, &RuleSegment::pos);
    return rules;
}

void drop_doubles(std::vector<RuleSegment>& rules) {
    constexpr int reach = 8;
    const std::vector<RuleSegment> all = rules;
    std::erase_if(rules, [&](const RuleSegment& rule) {
        return rule.kind == RuleKind::Broken && std::ranges::any_of(all, [&](const RuleSegment& other) {
                   return other.kind == RuleKind::Solid && std::abs(rule.pos - other.pos) <= reach &&
                          other.start <= rule.start + reach && rule.end <= other.end + reach;
               });
    });
}

std::vector<RuleSegment> join_leaning_pieces(const std::vector<RuleSegment>& rules) {
    constexpr int reach = 8;
    std::vector<RuleSegment> joined;
    for (const RuleSegment& rule : rules) {
        const auto continues = [&](const RuleSegment& other) {
            return rule.kind == RuleKind::Solid && other.kind == RuleKind::Solid &&
                   std::abs(rule.pos - other.pos) <= reach && rule.start <= other.end + reach &&
                   other.start <= rule.end + reach;
        };
        const auto home = std::ranges::find_if(joined, continues);
        if (home == joined.end())
            joined.push_back(rule);
        else
            merge_into(*home, rule, true);
    }
    return joined;
}

bool is_drawn_to_the_corners(const RuleSegment& rule, std::span<const RuleSegment> crossing,
                             const InkView& ink, int unit) {
    enum Place : std::uint8_t { Far, Before, Behind, Crossing };
    constexpr int corner = 12;  // that letters leave free at the first and the last rule
    constexpr int many = 5;     // crossings, where not all can lie behind a gap between two dashes
    const int thick = unit + 1, reach = thick + 2 * unit + 1;
    RuleSegment whole = rule;
    const auto crosses = [&](const RuleSegment& other) {
        return other.start <= rule.pos && rule.pos <= other.end && rule.start - corner <= other.pos &&
               other.pos < rule.end + corner;
    };
    for (const RuleSegment& other : crossing)
        if (crosses(other))
            whole.start = std::min(whole.start, other.pos), whole.end = std::max(whole.end, other.pos);
    std::vector<Place> places(whole.length(), Far);
    const auto mark = [&](int from, int to, Place place) {
        for (int x = std::max(from, whole.start); x < std::min(to, whole.end); ++x)
            places[x - whole.start] = std::max(places[x - whole.start], place);
    };
    for (const RuleSegment& other : crossing)
        if (crosses(other)) {
            mark(other.pos - reach, other.pos, Before);
            mark(other.pos, other.pos + reach + 1, Behind);
            mark(other.pos - thick + 1, other.pos + thick, Crossing);
        }
    int length[4] = {}, inked[4] = {};
    for (int x = whole.start; x < whole.end; ++x) {
        const Place place = places[x - whole.start];
        const std::uint8_t* const pixel = ink.pixels + x * ink.along + rule.pos * ink.across;
        ++length[place];
        inked[place] += pixel[-ink.across] || pixel[0] || pixel[ink.across];
    }
    const int near = inked[Before] + inked[Behind], all_near = length[Before] + length[Behind];
    // In low rows letters come close to the rule on one side.
    const auto keeps_away = [&](Place side) {
        return length[side] >= many * (reach - thick + 1) &&
               4 * inked[side] * length[Far] < 3 * inked[Far] * length[side];
    };
    return 2 * near * length[Far] >= inked[Far] * all_near && !keeps_away(Before) && !keeps_away(Behind);
}

}  // namespace lumora::preprocess
