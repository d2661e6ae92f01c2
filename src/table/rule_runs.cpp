#include "table/rule_runs.h"

#include <algorithm>
#include <cstring>
#include <tuple>

namespace lumora::table {
namespace {

struct Run {
    int start;
    int end;
    [[nodiscard]] int length() const { return end - start; }
};

// A chain of dashes whose lengths and gaps are alike; grows run by run.
class DashChain {
  public:
    explicit DashChain(const Run& first)
        : start_(first.start),
          end_(first.end),
          shortest_(first.length()),
          longest_(first.length()),
          inked_(first.length()) {}

    // Whether the run can follow at all; uneven chains go on but are refused in the end.
    bool extend(const Run& run) {
        constexpr int min_gap = 2, max_gap = 26, max_dash = 32;
        const int gap = run.start - end_;
        if (gap < min_gap || gap > max_gap || run.length() > max_dash) return false;
        narrowest_gap_ = gaps_ == 0 ? gap : std::min(narrowest_gap_, gap);
        widest_gap_ = std::max(widest_gap_, gap);
        ++gaps_;
        shortest_ = std::min(shortest_, run.length());
        longest_ = std::max(longest_, run.length());
        inked_ += run.length();
        end_ = run.end;
        return true;
    }

    [[nodiscard]] bool even() const {
        return widest_gap_ <= 2 * narrowest_gap_ + 5 && longest_ <= 2 * shortest_ + 4;
    }

    [[nodiscard]] bool is_rule(int min_length) const {
        const float coverage = static_cast<float>(inked_) / static_cast<float>(end_ - start_);
        return gaps_ >= 4 && end_ - start_ >= min_length && even() && coverage >= 0.14f && coverage <= 0.88f;
    }

    [[nodiscard]] RuleSegment rule(int pos) const {
        const float mean = static_cast<float>(inked_) / static_cast<float>(gaps_ + 1);
        return {pos, start_, end_, mean <= 4.0f ? RuleKind::Dotted : RuleKind::Dashed};
    }

    [[nodiscard]] int dashes() const { return gaps_ + 1; }

  private:
    int start_, end_;
    int shortest_, longest_, inked_;
    int gaps_ = 0, narrowest_gap_ = 0, widest_gap_ = 0;
};

struct InkPlane {
    const std::vector<std::uint8_t>& ink;
    int width;
    int height;

    // How far the ink reaches above and below a pixel, at most a little more than a rule's width.
    [[nodiscard]] int thickness(int x, int y) const {
        constexpr int enough = 9;
        const auto reach = [&](int step) {
            int count = 0;
            for (int v = y + step; v >= 0 && v < height && count < enough; v += step, ++count)
                if (!ink[std::size_t(v) * width + x]) break;
            return count;
        };
        return reach(-1) + 1 + reach(1);
    }
};

// Strokes of letters in a row look like dashes, but go on above or below the row.
bool is_row_of_letters(const InkPlane& plane, std::span<const Run> dashes, int y) {
    constexpr int thickest_rule = 7;
    const auto is_thick = [&](const Run& dash) {
        return plane.thickness((dash.start + dash.end) / 2, y) > thickest_rule;
    };
    return std::ranges::count_if(dashes, is_thick) * 4 > std::ssize(dashes);
}

void find_dash_chains(const InkPlane& plane, const std::vector<Run>& runs, int y, int min_length,
                      std::vector<RuleSegment>& found) {
    for (std::size_t i = 0; i + 4 < runs.size();) {
        DashChain chain(runs[i]);
        // An uneven chain stays uneven: no need to follow it to its end.
        for (std::size_t k = i + 1; k < runs.size() && chain.even() && chain.extend(runs[k]);) ++k;
        if (chain.is_rule(min_length)) {
            const std::span<const Run> dashes = std::span(runs).subspan(i, chain.dashes());
            if (!is_row_of_letters(plane, dashes, y)) found.push_back(chain.rule(y));
            i += dashes.size();
        } else {
            ++i;
        }
    }
}

bool joins_rules(const Run& run, int pos, std::span<const RuleSegment> crossing) {
    constexpr int shortest = 24, reach = 5;
    if (run.length() < shortest) return false;
    const auto ends_at = [&](int place) {
        return std::ranges::any_of(crossing, [&](const RuleSegment& rule) {
            return rule.kind == RuleKind::Solid && std::abs(rule.pos - place) <= reach &&
                   rule.start <= pos + reach && pos <= rule.end + reach;
        });
    };
    return ends_at(run.start) && ends_at(run.end);
}

int priority(RuleKind kind) {
    switch (kind) {
        case RuleKind::Solid:
            return 3;
        case RuleKind::Dashed:
        case RuleKind::Dotted:
            return 2;
        case RuleKind::ShadeEdge:
            return 1;
    }
    return 0;
}

void merge_into(RuleSegment& line, const RuleSegment& piece, bool weigh_by_length) {
    const std::int64_t line_weight = weigh_by_length ? std::max(line.length(), 1) : 1;
    const std::int64_t piece_weight = weigh_by_length ? std::max(piece.length(), 1) : 1;
    line.start = std::min(line.start, piece.start);
    line.end = std::max(line.end, piece.end);
    if (priority(piece.kind) > priority(line.kind)) {
        line.kind = piece.kind;
        line.pos = piece.pos;
    } else if (piece.kind == line.kind) {
        line.pos = static_cast<int>((line.pos * line_weight + piece.pos * piece_weight) /
                                    (line_weight + piece_weight));
    }
}

constexpr int block_width = 16;

// Mean grey of the paper in blocks of 16 pixels of each row; white where little paper shows.
std::vector<std::uint16_t> paper_blocks(const std::vector<std::uint8_t>& grey, int width, int height) {
    constexpr int darkest_paper = 115, min_pixels = 5;
    const int blocks = width / block_width;
    std::vector<std::uint16_t> values(std::size_t(blocks) * height);
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* p = grey.data() + std::size_t(y) * width;
        std::uint16_t* out = values.data() + std::size_t(y) * blocks;
        for (int b = 0; b < blocks; ++b, p += block_width) {
            int sum = 0, count = 0;
            for (int i = 0; i < block_width; ++i) {
                const bool light = p[i] >= darkest_paper;
                sum += light ? p[i] : 0;
                count += light;
            }
            out[b] = static_cast<std::uint16_t>(count > min_pixels ? sum / count : 255);
        }
    }
    return values;
}

}  // namespace

std::vector<RuleSegment> find_rules_in_rows(const std::vector<std::uint8_t>& ink, int width, int height,
                                            int min_length, std::span<const RuleSegment> crossing) {
    constexpr int margin = 4;
    std::vector<RuleSegment> found;
    std::vector<Run> dashes;
    for (int y = margin; y < height - margin; ++y) {
        const std::uint8_t* row = ink.data() + std::size_t(y) * width;
        const std::uint8_t* const end = row + width;
        dashes.clear();
        for (const std::uint8_t* p = row; p < end;) {
            p = static_cast<const std::uint8_t*>(std::memchr(p, 1, end - p));
            if (!p) break;
            const auto* stop = static_cast<const std::uint8_t*>(std::memchr(p, 0, end - p));
            // One missing pixel is noise.
            while (stop && stop + 1 < end && stop[1])
                stop = static_cast<const std::uint8_t*>(std::memchr(stop + 1, 0, end - stop - 1));
            if (!stop) stop = end;
            const Run run{static_cast<int>(p - row), static_cast<int>(stop - row)};
            if (run.length() >= min_length || joins_rules(run, y, crossing))
                found.push_back({y, run.start, run.end, RuleKind::Solid});
            else if (run.length() >= 2)
                dashes.push_back(run);
            p = stop;
        }
        find_dash_chains({ink, width, height}, dashes, y, min_length, found);
    }
    return found;
}

std::vector<RuleSegment> find_shade_edges(const std::vector<std::uint8_t>& grey, int width, int height) {
    constexpr int skip = 2, rows = 8, reach = skip + rows;  // rows y +- 1 are the edge itself
    constexpr int min_difference = 144, lightest_band = 238;
    if (height < 40 || width < 120) return {};
    const int blocks = width / block_width;
    const int min_blocks = std::max(6, std::max(90, width / 25) / block_width);
    const std::vector<std::uint16_t> values = paper_blocks(grey, width, height);
    const auto row_at = [&](int y) { return values.data() + std::size_t(y) * blocks; };

    std::vector<RuleSegment> found;
    std::vector<int> above(blocks), below(blocks);  // sums of the rows y-9..y-2 and y+2..y+9
    const int first = reach + 1;
    for (int b = 0; b < blocks; ++b) {
        for (int i = 0; i < rows; ++i) {
            above[b] += row_at(first - reach + 1 + i)[b];
            below[b] += row_at(first + skip + i)[b];
        }
    }
    for (int y = first; y <= height - reach - 2; ++y) {
        int run = 0;
        for (int b = 0; b <= blocks; ++b) {
            const bool edge = b < blocks && std::abs(above[b] - below[b]) >= min_difference &&
                              std::min(above[b], below[b]) / rows <= lightest_band;
            if (edge) {
                ++run;
                continue;
            }
            if (run >= min_blocks)
                found.push_back({y, (b - run) * block_width, b * block_width, RuleKind::ShadeEdge});
            run = 0;
        }
        if (y == height - reach - 2) break;
        for (int b = 0; b < blocks; ++b) {
            above[b] += row_at(y - skip + 1)[b] - row_at(y - reach + 1)[b];
            below[b] += row_at(y + reach)[b] - row_at(y + skip)[b];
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
            if (std::abs(piece.pos - line->pos) <= tolerance && gap <= max_gap) {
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

}  // namespace lumora::table
