#include "ocr/rows/dust.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/numbers.h"
#include "ocr/rows/row_grouping.h"
#include "ocr/rows/rows_by_height.h"

namespace lumora::ocr {
namespace {

constexpr double dot_size = 0.28;  // anything smaller is a stop, part of a sign, or dust

enum class Place { None, Foot, Part };

bool alike(int one, int other) {
    return 2 * std::min(one, other) >= std::max(one, other);
}

// Two alike strokes side by side, high above the baseline: a quotation mark, even far from its "1".
bool make_quote(const Blob& a, const Blob& b, double height, int baseline) {
    const int gap = std::max(a.left, b.left) - std::min(a.right, b.right);
    return std::abs(a.top - b.top) < 0.08 * height && std::abs(a.bottom - b.bottom) < 0.08 * height &&
           alike(a.area, b.area) && gap >= 0 && gap < 0.2 * height && a.height() > 0.18 * height &&
           a.bottom < baseline - 0.5 * height;
}

// Two alike dots right above each other, the lower one on the baseline: a colon, even where it
// stands alone, as before the entries of a form.
bool make_colon(const Blob& a, const Blob& b, double height, int baseline) {
    const Blob &upper = a.top < b.top ? a : b, &lower = a.top < b.top ? b : a;
    const int gap = lower.top - upper.bottom;
    return std::abs(a.left + a.right - b.left - b.right) < 0.12 * height && alike(a.area, b.area) &&
           gap > 0.1 * height && gap < 0.55 * height && std::abs(lower.bottom - baseline) < 0.12 * height;
}

// Whether a dot belongs to a letter.
bool is_mark_of(const Blob& dot, const Blob& letter, double height, bool at_foot) {
    // A tone may stand above a hat, further from the letter than a dot below it.
    const double reach = (letter.top > dot.bottom ? 0.5 : 0.3) * height;
    const double middle = (dot.left + dot.right) / 2.0;
    const int down = std::max(letter.top - dot.bottom, dot.top - letter.bottom);
    if (middle >= letter.left && middle <= letter.right + 0.15 * height && down < reach) return true;
    // Thin strokes fade, so that the ends of letters and the ball of a horn stand alone. A tone
    // stands beside a hat.
    return std::max({letter.left - dot.right, dot.left - letter.right, down}) < 0.12 * height && !at_foot;
}

// Where a dot stands in a row: at the foot of the letter or stop before it, or as part of a
// sign: above or below a letter, or over a stop.
Place find_place(const Blob& dot, const Row& row, const std::vector<Blob>& blobs) {
    const double height = row.height;
    const auto is_dot = [&](const Blob& b) { return std::max(b.width(), b.height()) < dot_size * height; };
    const int baseline = measure_near(row, blobs, dot.left).bottom;
    const auto at_foot = [&](const Blob& b) {
        return std::min(std::abs(b.bottom - baseline), std::abs(b.bottom - row.bottom)) < 0.15 * height;
    };
    const auto is_quote = [&](const Blob& b) {
        return b.height() > 1.5 * b.width() && b.height() > 0.2 * height &&
               b.bottom < baseline - 0.5 * height;
    };
    const Blob* before = nullptr;  // the nearest letter or stop
    int after = std::numeric_limits<int>::max();
    bool part = false, over_stop = false;
    const auto look_aside = [&](const Blob& b) {
        if (b.right <= dot.left + 1 &&
            (b.height() > 0.4 * height || (is_dot(b) && at_foot(b)) || is_quote(b)) &&
            (!before || b.right > before->right))
            before = &b;
        if (b.left >= dot.right - 1 && b.height() > 0.4 * height) after = std::min(after, b.left);
    };
    // What stands further than a letter away only tells that the dot is not the row's first or last.
    const auto left_of = [&](int i) { return blobs[i].left; };
    const auto near = std::ranges::lower_bound(row.blobs, dot.left - row.height - row.widest, {}, left_of);
    const auto far = std::ranges::upper_bound(row.blobs, dot.right + row.height, {}, left_of);
    for (const int i : std::ranges::subrange(near, far)) {
        const Blob& b = blobs[i];
        if (&b == &dot) continue;
        if (is_dot(b)
                ? make_colon(dot, b, height, baseline) || make_quote(dot, b, height, baseline)
                : is_raised_minus(dot, b, baseline, row.height) || is_mark_of(dot, b, height, at_foot(dot)))
            part = true;
        if (std::max(b.width(), b.height()) < 0.45 * height && dot.width() > 0.6 * b.width() &&
            b.top > dot.bottom && b.top > baseline - 0.4 * height && dot.left < b.right + 0.15 * height &&
            b.left < dot.right)
            over_stop = true;  // as in a colon; in italics it stands further right
        look_aside(b);
    }
    for (auto i = near; !before && i != row.blobs.begin();) look_aside(blobs[*--i]);
    for (auto i = far; after == std::numeric_limits<int>::max() && i != row.blobs.end(); ++i)
        look_aside(blobs[*i]);
    // A "1" has much blank beside it, and so has every stop of a typewriter: more than a blank
    // between words with dust in it.
    const bool ends = after == std::numeric_limits<int>::max();
    const bool typed = before && after - dot.right < 0.52 * height && after - before->right > 0.95 * height;
    const bool follows =
        before &&
        dot.left - before->right < (before->width() < 0.45 * height || typed || ends ? 0.52 : 0.36) * height;
    const bool bullet = !before && !ends && after - dot.right > 0.25 * height && is_bullet(dot, row, after);
    if (part || bullet || (over_stop && follows)) return Place::Part;
    const bool low = at_foot(dot) || (before && std::abs(dot.bottom - before->bottom) < 0.12 * height);
    const bool flat = dot.width() > 1.8 * dot.height() && dot.width() > dot.height() + 2;
    const bool leads = !before && after - dot.right < 0.25 * height;  // ".00" of a code broken over lines
    return (follows || leads) && low && !flat ? Place::Foot : Place::None;
}

}  // namespace

void erase_dust(Page& page) {
    const std::vector<Blob>& blobs = page.blobs;
    std::vector<char> dust(blobs.size());
    std::vector<std::pair<int, double>> stops;  // with their area in squares of the row's height
    struct Move {
        int blob;
        Row *from, *to;
    };
    std::vector<Move> moved;
    const RowsByHeight nearby(page.rows);
    for (Row& row : page.rows) {
        for (const int i : row.blobs) {
            const Blob& b = blobs[i];
            if (b.dots || row.blobs.size() == 1 || std::max(b.width(), b.height()) >= dot_size * row.height)
                continue;
            const Place place = find_place(b, row, blobs);
            if (place == Place::Foot)
                stops.emplace_back(i, b.area / static_cast<double>(row.height * row.height));
            if (place != Place::None) continue;
            // Between two lines it may have been given to the wrong one.
            const auto near = nearby.at(b.bottom);
            const auto home = std::ranges::find_if(near, [&](int index) {
                const Row& other = page.rows[index];
                return &other != &row && b.left > other.left && b.left < other.right + other.height &&
                       b.top > other.bottom - 1.8 * other.height &&
                       b.bottom < other.bottom + 0.5 * other.height &&
                       find_place(b, other, blobs) != Place::None;
            });
            if (home == near.end())
                dust[i] = 1;
            else
                moved.push_back({i, &row, &page.rows[*home]});
        }
    }
    const auto left_of = [&](int i) { return blobs[i].left; };
    for (const auto& [i, from, to] : moved) {
        std::erase(from->blobs, i);
        to->blobs.insert(std::ranges::upper_bound(to->blobs, left_of(i), {}, left_of), i);
    }
    std::vector<double> shares, areas;  // bold stops may be many, those of plain text few
    for (const auto& [i, share] : stops) shares.push_back(share), areas.push_back(blobs[i].area);
    const double share_limit = 0.45 * percentile(shares, 0.2), area_limit = 0.45 * percentile(areas, 0.2);
    for (const auto& [i, share] : stops)
        if (stops.size() >= 10 && share < share_limit && blobs[i].area < area_limit) dust[i] = 1;
    for (std::size_t i = 0; i < blobs.size(); ++i)
        if (dust[i]) erase(page.grey, page.ink, blobs[i], page.paper);
    for (Row& row : page.rows) std::erase_if(row.blobs, [&](int i) { return dust[i] != 0; });
    std::erase_if(page.rows, [](const Row& row) { return row.blobs.empty(); });
}

}  // namespace lumora::ocr
