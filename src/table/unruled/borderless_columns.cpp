#include "table/unruled/borderless_columns.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace lumora::table {
namespace {

constexpr float bin_width = 2;

// A stretch of the block's width that holds text.
struct Band {
    float x0 = 0;
    float x1 = 0;
};

// A run of bins and the largest number of rows that one of them has text in.
struct Run {
    std::size_t first = 0;
    std::size_t end = 0;
    std::size_t support = 0;
};

using Rows = std::vector<const TokenRow*>;

// How many rows have text in each bin of two pixels.
std::vector<std::size_t> count_occupied(const Rows& rows, float left, float right) {
    const auto last =
        std::max<std::size_t>(to_integer<std::size_t>(std::ceil((right - left) / bin_width)), 4);
    std::vector<std::size_t> counts(last + 1);
    for (const TokenRow* row : rows) {
        std::size_t next = 0;  // a row counts once in a bin
        for (const Token& token : *row) {
            const float inset = token.box.width() >= 16 ? 4.0f : 0.0f;
            const float start = std::max(0.0f, token.box.x0 + inset - left);
            const float end = std::max(token.box.x1 - inset - left, start + bin_width);
            const auto first = to_integer<std::size_t>(std::floor(start / bin_width));
            const auto to = std::min(to_integer<std::size_t>(std::ceil(end / bin_width)), last);
            for (std::size_t bin = std::max(first, next); bin <= to; ++bin) ++counts[bin];
            next = std::max(next, to + 1);
        }
    }
    return counts;
}

// The runs within `part` whose bins all hold at least `least` rows.
std::vector<Run> find_runs(const std::vector<std::size_t>& counts, const Run& part, std::size_t least) {
    constexpr std::size_t min_bins = 6;
    std::vector<Run> runs;
    for (std::size_t bin = part.first; bin < part.end;) {
        Run run{.first = bin, .end = bin};
        for (; run.end < part.end && counts[run.end] >= least; ++run.end)
            run.support = std::max(run.support, counts[run.end]);
        if (run.end - run.first >= min_bins) runs.push_back(run);
        bin = run.end + 1;
    }
    return runs;
}

// Whether a quarter of the rows have separate text on both sides of the gap between two bands.
bool is_parted_by_rows(const Rows& rows, const Band& left, const Band& right) {
    const float middle = (left.x1 + right.x0) / 2;
    const auto within = [](float x, float from, float to) { return x >= from && x <= to; };
    const auto parted = std::ranges::count_if(rows, [&](const TokenRow* row) {
        return std::ranges::any_of(
                   *row, [&](const Token& t) { return within(t.box.x1, left.x0 - 8, middle + 8); }) &&
               std::ranges::any_of(
                   *row, [&](const Token& t) { return within(t.box.x0, middle - 8, right.x1 + 24); });
    });
    return parted > 0 && 4 * parted >= std::ssize(rows);
}

std::vector<Band> find_bands(std::span<const TokenRow> block, const Rows& rows, float left, float right) {
    const std::size_t least = rows.size() <= 4 ? 1 : std::max<std::size_t>(1, rows.size() / 10) + 1;
    const std::size_t support = std::max<std::size_t>(2, rows.size() * 8 / 100);
    const auto counts = count_occupied(rows, left, right);
    const auto band_of = [&](const Run& run) {
        return Band{left + bin_width * static_cast<float>(run.first),
                    left + bin_width * static_cast<float>(run.end)};
    };
    // A long text may bridge two columns, or be read as one line with the code behind it.
    const std::size_t bridged = std::max<std::size_t>(1, rows.size() / 6);
    const auto parts_of = [&](const Run& run) {
        std::vector<Band> parts;
        for (const Run& part : find_runs(counts, run, bridged + 1)) {
            const Band band = band_of(part);
            if (!parts.empty() && !is_parted_by_rows(rows, parts.back(), band))
                parts.back().x1 = band.x1;
            else
                parts.push_back(band);
        }
        return parts.size() > 1 ? parts : std::vector{band_of(run)};
    };
    // The only data row with text here may have company in rows of a single piece.
    const auto is_used_by_others = [&](const Band& band) {
        const auto here = [&](const Token& t) {
            return t.box.x1 >= band.x0 - 6 && t.box.x0 <= band.x1 + 6 &&
                   t.box.width() <= 0.65f * (right - left);
        };
        return std::ranges::count_if(
                   block, [&](const TokenRow& row) { return std::ranges::any_of(row, here); }) >= 2;
    };

    std::vector<Band> bands;
    for (const Run& run : find_runs(counts, {.first = 0, .end = counts.size()}, least)) {
        if (run.support >= support) {
            const auto parts = parts_of(run);
            bands.insert(bands.end(), parts.begin(), parts.end());
        } else if (run.support == 1 && is_used_by_others(band_of(run))) {
            bands.push_back(band_of(run));
        }
    }
    return bands;
}

// Where the fewest texts are cut between two columns: the middle of the longest free
// stretch, the one nearest to the middle of the gap when several are as long.
float find_separator(std::span<const TokenRow> block, const Band& a, const Band& b) {
    const float middle = (a.x1 + b.x0) / 2;
    const float low = std::max(a.x1 - 36, a.x0 + 10);
    const float high = std::min(b.x0 + 36, b.x1 - 10);
    if (low + 2 >= high) return middle;

    std::vector<std::size_t> cuts(to_integer<std::size_t>((high - low) / 2) + 1);
    const auto place = [&](std::size_t k) { return low + 2 * static_cast<float>(k); };
    for (const TokenRow& row : block)
        for (const Token& token : row) {
            if (token.box.x0 < a.x1 && token.box.x1 > b.x0) continue;  // cut anyway
            for (std::size_t k = 0; k < cuts.size(); ++k)
                cuts[k] += place(k) > token.box.x0 - 1.5f && place(k) < token.box.x1 + 1.5f;
        }

    const std::size_t fewest = std::ranges::min(cuts);
    float best = middle;
    std::size_t best_length = 0;
    for (std::size_t k = 0; k < cuts.size(); ++k) {
        if (cuts[k] != fewest) continue;
        const std::size_t first = k;
        while (k + 1 < cuts.size() && cuts[k + 1] == fewest) ++k;
        const std::size_t length = k - first + 1;
        const float center = (place(first) + place(k)) / 2;
        if (length > best_length ||
            (length == best_length && std::abs(center - middle) < std::abs(best - middle))) {
            best = center;
            best_length = length;
        }
    }
    return best;
}

}  // namespace

std::size_t ColumnGrid::column_at(float x) const {
    for (std::size_t c = 0; c < count(); ++c)
        if (x >= bounds[c] && x <= bounds[c + 1]) return c;
    const auto nearest =
        std::ranges::min_element(centers, {}, [x](float center) { return std::abs(center - x); });
    return static_cast<std::size_t>(nearest - centers.begin());
}

ColumnGrid find_columns(std::span<const TokenRow> block, float page_width) {
    Rows rows;  // that can show columns
    Box box = row_box(block.front());
    for (const TokenRow& row : block) {
        if (row.size() >= 2) rows.push_back(&row);
        box = united(box, row_box(row));
    }
    if (rows.size() < 2) return {};
    const float left = std::max(0.0f, box.x0 - 6);
    const float right = std::max(std::min(page_width, box.x1 + 6), left + 1);

    std::vector<Band> columns;
    for (const Band& band : find_bands(block, rows, left, right)) {
        if (!columns.empty() && band.x0 - columns.back().x1 < 6)
            columns.back().x1 = band.x1;
        else
            columns.push_back(band);
    }
    if (columns.size() < 2) return {};

    ColumnGrid grid;
    grid.bounds.push_back(left);
    for (std::size_t c = 0; c < columns.size(); ++c) {
        grid.centers.push_back((columns[c].x0 + columns[c].x1) / 2);
        grid.bounds.push_back(c + 1 < columns.size() ? find_separator(block, columns[c], columns[c + 1])
                                                     : right);
    }
    return grid;
}

}  // namespace lumora::table
