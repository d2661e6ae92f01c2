#include "ocr/rows/sign_runs.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>

#include "base/numbers.h"
#include "ocr/rows/blob_index.h"

namespace lumora::ocr {
namespace {

constexpr std::size_t fewest = 3;
constexpr int longest = 25;  // usual letters: dashes that go on are a rule

struct Sign {
    int left = 0, right = 0;
    [[nodiscard]] int width() const { return right - left; }
    [[nodiscard]] int middle() const { return (left + right) / 2; }
};

bool is_flat(const Blob& b, int letter) {
    return 3 * b.height() < letter && b.width() * 5 > b.height() * 7;
}

// Signs can touch; then the ink between them is paler or lower.
std::vector<Sign> find_signs(const GrayImage& grey, int paper, const Blob& run) {
    const int around = run.height() / 6;  // the arms of a star are no signs of their own
    std::vector<int> darkness(static_cast<std::size_t>(run.width()));
    for (int x = run.left; x < run.right; ++x) {
        int sum = 0;
        for (int y = run.top; y < run.bottom; ++y) sum += std::max(0, paper - grey.row(y)[x]);
        for (int near = std::max(x - around, run.left); near <= std::min(x + around, run.right - 1); ++near)
            darkness[near - run.left] += sum;
    }
    const int half = percentile(darkness, 0.8) * 6 / 10;
    std::vector<Sign> signs;
    for (int x = 0, width = run.width(); x < width; ++x) {
        if (darkness[x] < half) continue;
        if (signs.empty() || signs.back().right < run.left + x) signs.push_back({run.left + x});
        signs.back().right = run.left + x + 1;
    }
    return signs;
}

// The whole of a sign, up to the middle between it and the next ones.
Blob whole_sign(const Blob& run, const std::vector<Sign>& signs, std::size_t i) {
    Blob sign = run;
    if (i > 0) sign.left = (signs[i - 1].right + signs[i].left) / 2;
    if (i + 1 < signs.size()) sign.right = (signs[i].right + signs[i + 1].left) / 2;
    const int side = run.height() * 6 / 10, middle = signs[i].middle();
    sign.left = std::max(sign.left, middle - side), sign.right = std::min(sign.right, middle + side);
    return sign;
}

bool are_even(const std::vector<Sign>& signs) {
    if (signs.size() < fewest) return false;
    int narrowest = signs[0].width(), widest = narrowest, least = signs[1].middle() - signs[0].middle(),
        most = least;
    for (std::size_t i = 1; i < signs.size(); ++i) {
        const int step = signs[i].middle() - signs[i - 1].middle();
        least = std::min(least, step), most = std::max(most, step);
        narrowest = std::min(narrowest, signs[i].width()), widest = std::max(widest, signs[i].width());
    }
    return most * 10 <= least * 13 + 20 && widest * 10 <= narrowest * 15 + 20;
}

// In how many directions strokes go out from the middle. None where there is no ink in it.
int count_arms(const GrayImage& ink, const Blob& sign) {
    constexpr int steps = 48;
    constexpr double way = 0.75;  // to the edge
    const double x = (sign.left + sign.right - 1) / 2.0, y = (sign.top + sign.bottom - 1) / 2.0;
    const auto is_ink = [&](double share, int step) {
        const double angle = 2 * std::numbers::pi * step / steps;
        const auto px = std::lround(x + share * sign.width() / 2 * std::cos(angle));
        const auto py = std::lround(y + share * sign.height() / 2 * std::sin(angle));
        return ink.row(static_cast<std::uint32_t>(py))[px] != 0;
    };
    if (!is_ink(0, 0)) return 0;
    int arms = 0;
    for (int i = 0; i < steps; ++i) arms += is_ink(way, i) && !is_ink(way, i + 1);
    return arms;
}

class RunFinder {
  public:
    RunFinder(const std::vector<Blob>& blobs, const GrayImage& grey, const GrayImage& ink, int paper,
              int letter)
        : blobs_(blobs),
          grey_(grey),
          ink_(ink),
          paper_(paper),
          letter_(letter),
          near_by_(blobs),
          seen_(blobs.size()) {}

    Chains find() {
        std::vector<int> by_left;
        for (std::size_t i = 0; i < blobs_.size(); ++i)
            if (may_be_signs(blobs_[i])) by_left.push_back(static_cast<int>(i));
        std::ranges::stable_sort(by_left, {}, [&](int i) { return blobs_[i].left; });
        const auto goes_on = [&](const Blob& last, const Blob& b) { return this->goes_on(last, b); };
        std::vector<Found> found;
        for (const int first : by_left) {
            if (seen_[first]) continue;
            std::vector<Blob> pieces;
            for (const Blob* b : near_by_.follow(blobs_[first], 1.3 * letter_, goes_on))
                seen_[b - blobs_.data()] = 1, pieces.push_back(*b);
            if (auto one = find_run(std::move(pieces))) found.push_back(std::move(*one));
        }
        Chains runs;
        for (const Found& one : found) {
            const bool is_rule =
                std::ranges::any_of(found, [&](const Found& other) { return are_rules(one.run, other.run); });
            if (is_rule || stands_on_one_side(one, found)) continue;
            runs.leaders.push_back(one.run);
            runs.erased.insert(runs.erased.end(), one.pieces.begin(), one.pieces.end());
        }
        join_doubled(runs.leaders);
        return runs;
    }

  private:
    enum class Neighbour { None, Letter, Other };

    struct Found {
        Blob run;
        std::vector<Blob> pieces;
        Neighbour left = Neighbour::None, right = Neighbour::None;
    };

    // A word has a run on either side, or none: "---- HẾT ----".
    [[nodiscard]] bool stands_on_one_side(const Found& one, std::span<const Found> found) const {
        if (one.left == one.right) return false;
        return std::ranges::none_of(found, [&](const Found& other) {
            const int gap = std::max(one.run.left, other.run.left) - std::min(one.run.right, other.run.right);
            return other.left == one.right && other.right == one.left && other.run.sign == one.run.sign &&
                   std::abs(other.run.dots - one.run.dots) < 2 &&
                   2 * std::abs(other.run.top - one.run.top) < letter_ && gap > 0 && gap < longest * letter_;
        });
    }

    // Dashes that begin at the same place in one row after the other are rules of a table.
    [[nodiscard]] bool are_rules(const Blob& run, const Blob& other) const {
        const int away = std::max(run.top, other.top) - std::min(run.bottom, other.bottom);
        return run.sign == '-' && other.sign == '-' && run.dots == other.dots && away > letter_ &&
               away < 8 * letter_ && 2 * std::abs(run.left - other.left) < letter_;
    }

    // "=====" is a run of dashes above another.
    void join_doubled(std::vector<Blob>& runs) const {
        std::ranges::stable_sort(runs, {}, &Blob::top);
        for (auto upper = runs.begin(); upper != runs.end(); ++upper) {
            const auto lower = std::find_if(upper + 1, runs.end(), [&](const Blob& run) {
                return run.sign == '-' && run.dots == upper->dots && run.top - upper->bottom < letter_ / 2 &&
                       std::abs(run.left - upper->left) * 4 < letter_;
            });
            if (upper->sign != '-' || lower == runs.end()) continue;
            upper->sign = '=';
            upper->bottom = lower->bottom;
            runs.erase(lower);
        }
    }

    [[nodiscard]] bool may_be_signs(const Blob& b) const {
        return is_flat(b, letter_) ||
               (b.height() < letter_ && b.height() * 3 > letter_ && b.width() * 10 > b.height() * 7);
    }

    [[nodiscard]] bool goes_on(const Blob& last, const Blob& b) const {
        const int gap = b.left - last.right;
        return gap >= 0 && gap < 1.3 * letter_ && may_be_signs(b) &&
               is_flat(b, letter_) == is_flat(last, letter_) &&
               5 * std::abs(b.top + b.bottom - last.top - last.bottom) < 2 * letter_ &&
               std::abs(b.height() - last.height()) * 4 < letter_;
    }

    // What stands right or left of a run.
    [[nodiscard]] Neighbour neighbour(const Blob& run, bool right) const {
        const int reach = letter_ * 3 / 2, middle = (run.top + run.bottom) / 2;
        const int from = std::max(right ? run.right : run.left - reach, 0);
        const int to = std::min(right ? run.right + reach : run.left, static_cast<int>(ink_.width()));
        const bool letter = near_by_.any_near(from, run.top, to, run.bottom, [&](const Blob& b) {
            return b.left < to && b.right > from && b.height() * 2 > letter_ && b.height() < 3 * letter_ &&
                   b.top < middle && 5 * (b.bottom - run.bottom) > letter_;
        });
        if (letter) return Neighbour::Letter;
        int inked = 0;
        for (int y = run.top; y < run.bottom; ++y)
            inked += static_cast<int>(std::count_if(ink_.row(y).begin() + from, ink_.row(y).begin() + to,
                                                    [](std::uint8_t pixel) { return pixel != 0; }));
        const bool dust = inked * 10 < run.height() * letter_;
        return dust ? Neighbour::None : Neighbour::Other;
    }

    [[nodiscard]] std::optional<Found> find_run(std::vector<Blob> pieces) const {
        Blob run = joined(pieces);
        if (run.width() < letter_ || run.width() > longest * letter_) return std::nullopt;
        std::vector<Sign> signs = find_signs(grey_, paper_, run);
        if (!are_even(signs)) {  // one is worn through
            signs.clear();
            for (const Blob& b : pieces) signs.push_back({b.left, b.right});
        }
        if (!are_even(signs) || signs[0].width() * 4 < letter_) return std::nullopt;
        const Neighbour left = neighbour(run, false), right = neighbour(run, true);
        // Dashed rules meet others.
        if (left == Neighbour::Other || right == Neighbour::Other ||
            (left != Neighbour::None && left == right))
            return std::nullopt;
        if (!is_flat(pieces.front(), letter_)) {
            std::size_t stars = 0;
            for (std::size_t i = 0; i < signs.size(); ++i) {
                const int arms = count_arms(ink_, whole_sign(run, signs, i));
                if (arms < 4 || arms > 7) return std::nullopt;
                stars += arms > 4;
            }
            // In small print two arms can look like one. Then "+" has less ink, and "x" is as high as
            // letters.
            const auto boxes = static_cast<double>(signs.size()) * run.height() * run.height();
            const bool small_star = run.area > 0.46 * boxes && run.height() * 10 < letter_ * 7;
            if (3 * stars < signs.size() && !small_star) return std::nullopt;
        }
        run.dots = static_cast<int>(signs.size());
        run.sign = is_flat(pieces.front(), letter_) ? '-' : '*';
        std::vector<int> widths;  // without the pale edges of dashes
        for (const Sign& sign : signs) widths.push_back(run.sign == '*' ? run.height() : sign.width() + 1);
        const int steps = signs.back().middle() - signs.front().middle();
        run.spaced = 20 * steps > 33 * percentile(widths, 0.5) * (run.dots - 1);
        return Found{run, std::move(pieces), left, right};
    }

    const std::vector<Blob>& blobs_;
    const GrayImage &grey_, &ink_;
    int paper_, letter_;
    BlobIndex near_by_;
    std::vector<char> seen_;
};

}  // namespace

Chains find_sign_runs(const std::vector<Blob>& blobs, const GrayImage& grey, const GrayImage& ink, int paper,
                      int letter) {
    return RunFinder(blobs, grey, ink, paper, letter).find();
}

}  // namespace lumora::ocr
