#include "preprocess/rules/dash_chains.h"

#include <algorithm>
#include <limits>
#include <span>

namespace lumora::preprocess {
namespace {

// Shortest and longest of what was measured.
struct Spread {
    int low = std::numeric_limits<int>::max();
    int high = 0;
    void add(int value) {
        low = std::min(low, value);
        high = std::max(high, value);
    }
    [[nodiscard]] bool fits(int value, int slack) const {
        return high == 0 || std::max(high, value) - slack <= 2 * std::min(low, value);
    }
};

// Dashes in a row; grows run by run.
class DashChain {
  public:
    explicit DashChain(const Run& first) : start_(first.start) { take(first); }

    // False when the run can't follow. An uneven chain still grows.
    bool extend(const Run& run) {
        constexpr int largest_dot = 8, min_gap = 2, max_gap = 26, max_dash = 64;  // at 300 dpi
        const int gap = run.start - end_;
        if (gap < min_gap || gap > max_gap || run.length() > max_dash) return false;
        // Each cell begins its dashes anew: where two meet, one is longer or shorter.
        const bool tells_gap = !run.crossed && !last_crossed_;
        if ((tells_gap && !gaps_.fits(gap, 5)) || (!run.crossed && !lengths_.fits(run.length(), 4))) {
            even_ = dashes_ >= 4 && lengths_.high > largest_dot && 4 * ++odd_ <= dashes_;
            count(run);
            return true;
        }
        if (tells_gap) gaps_.add(gap);
        take(run);
        return true;
    }

    [[nodiscard]] bool even() const { return even_; }
    [[nodiscard]] int dashes() const { return dashes_; }

    [[nodiscard]] bool is_rule(int min_length) const {
        const float coverage = static_cast<float>(inked_) / static_cast<float>(end_ - start_);
        return dashes_ >= 5 && gaps_.high > 0 && end_ - start_ >= min_length && even() && coverage >= 0.14f &&
               coverage <= 0.88f;
    }

    [[nodiscard]] RuleSegment rule(int y) const {
        const float mean = static_cast<float>(inked_) / static_cast<float>(dashes_);
        const bool regular = gaps_.high - gaps_.low <= 3 && lengths_.high - lengths_.low <= 3;
        return {y, start_, end_, mean <= 4.0f ? RuleKind::Dotted : RuleKind::Dashed, regular ? dashes_ : 0};
    }

  private:
    void take(const Run& run) {
        if (!run.crossed) lengths_.add(run.length());
        count(run);
    }

    void count(const Run& run) {
        ++dashes_;
        inked_ += run.length();
        end_ = run.end;
        last_crossed_ = run.crossed;
    }

    int start_ = 0, end_ = 0;
    int dashes_ = 0, inked_ = 0;
    Spread lengths_, gaps_;
    int odd_ = 0;
    bool even_ = true, last_crossed_ = false;
};

// How far the ink reaches above and below a pixel, at most a little more than a rule's width.
int thickness(const InkPlane& plane, int x, int y) {
    constexpr int enough = 9;
    const auto reach = [&](int step) {
        int count = 0;
        for (int v = y + step; v >= 0 && v < plane.height && count < enough; v += step, ++count)
            if (!plane.ink[std::size_t(v) * plane.width + x]) break;
        return count;
    };
    return reach(-1) + 1 + reach(1);
}

// Strokes of letters in a row look like dashes, but go on above or below the row.
bool is_row_of_letters(const InkPlane& plane, std::span<const Run> dashes, int y) {
    constexpr int thickest_rule = 7;
    const auto is_thick = [&](const Run& dash) {
        return !dash.crossed && thickness(plane, (dash.start + dash.end) / 2, y) > thickest_rule;
    };
    return std::ranges::count_if(dashes, is_thick) * 4 > std::ssize(dashes);
}

}  // namespace

void find_fine_dots(const InkPlane& plane, int y, int min_length, std::vector<RuleSegment>& found) {
    constexpr int largest = 4;  // dot or gap
    const std::uint8_t* row = plane.ink.data() + std::size_t(y) * plane.width;
    std::vector<Run> dots;
    const auto close = [&] {
        if (!dots.empty() && dots.back().end - dots.front().start >= min_length &&
            !is_row_of_letters(plane, dots, y))
            found.push_back({y, dots.front().start, dots.back().end, RuleKind::Dotted});
        dots.clear();
    };
    const std::uint8_t* const end = row + plane.width;
    for (const std::uint8_t* p = row; (p = std::find(p, end, 1)) != end;) {
        const std::uint8_t* const stop = std::find(p, end, 0);
        const Run run{static_cast<int>(p - row), static_cast<int>(stop - row)};
        if (!dots.empty() && run.start - dots.back().end > largest) close();
        run.length() <= largest ? dots.push_back(run) : close();
        p = stop;
    }
    close();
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

}  // namespace lumora::preprocess
