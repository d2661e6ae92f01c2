#include "ocr/columns.h"

#include <algorithm>
#include <limits>

#include "base/numbers.h"
#include "ocr/row_grouping.h"

namespace lumora::ocr {
namespace {

// Lengths of text are in heights of a capital letter of the row they concern.
constexpr double column_gap = 1.5;     // a wider blank parts columns
constexpr double justified_gap = 1.8;  // but only when it also is this many times the row's usual blank
constexpr double aligned_gap = 0.8;    // enough where a neighbouring row is cut at the same place
constexpr double leader_gap = 3;       // between a leader and the page number it leads to

bool behind_bullet(const Row& row, const std::vector<Blob>& blobs, const Gap& gap) {
    const Blob& first = blobs[row.blobs.front()];
    return first.right == gap.start && is_bullet(first, row, gap.end);
}

// Cuts rows at the gaps for which `parts` says so.
template <typename Parts>
std::vector<Row> cut_rows(const std::vector<Row>& rows, const std::vector<Blob>& blobs, const Parts& parts) {
    std::vector<Row> pieces;
    for (const Row& row : rows) {
        const auto gaps = find_gaps(row, blobs, 0.25 * row.height);
        std::vector<int> widths;
        for (const Gap& gap : gaps) widths.push_back(gap.width());
        const int usual = gaps.size() > 3 ? percentile(std::move(widths), 0.5) : 0;
        std::vector<Row> cut(1);
        auto gap = gaps.begin();
        for (const int i : row.blobs) {
            for (; gap != gaps.end() && gap->end <= blobs[i].left; ++gap)
                if (!behind_bullet(row, blobs, *gap) && parts(row, *gap, usual)) cut.emplace_back();
            cut.back().blobs.push_back(i);
        }
        for (Row& piece : cut) {
            measure(piece, blobs);
            pieces.push_back(std::move(piece));
        }
    }
    return pieces;
}

bool beside_leader(const Row& row, const std::vector<Blob>& blobs, const Gap& gap) {
    return std::ranges::any_of(row.blobs, [&](int i) {
        return blobs[i].dots && (blobs[i].right == gap.start || blobs[i].left == gap.end);
    });
}

// On how many sides, above and below, the next row is cut where this gap stands.
int count_aligned(const Row& row, const Gap& gap, const std::vector<Row>& rows) {
    const int middle = (gap.start + gap.end) / 2;
    int sides = 0;
    for (const int way : {-1, 1}) {
        int next = static_cast<int>(3.5 * row.height);
        for (const Row& other : rows)
            if (const int away = way * (other.bottom - row.bottom);
                away > row.height && away < next && other.right > row.left && other.left < row.right)
                next = away;
        int left = 0, right = std::numeric_limits<int>::max();
        bool crossed = false;
        for (const Row& other : rows) {
            if (std::abs(way * (other.bottom - row.bottom) - next) > 0.9 * row.height) continue;
            crossed = crossed || (other.left < middle && other.right > middle);
            if (other.right <= middle) left = std::max(left, other.right);
            if (other.left >= middle) right = std::min(right, other.left);
        }
        const int overlap = std::min(right, gap.end) - std::max(left, gap.start);
        if (!crossed && left > 0 && right < std::numeric_limits<int>::max() && overlap > 0.7 * gap.width())
            ++sides;
    }
    return sides;
}

}  // namespace

void cut_columns(Page& page) {
    const std::vector<Blob>& blobs = page.blobs;
    page.rows = cut_rows(page.rows, blobs, [&](const Row& row, const Gap& gap, int usual) {
        const double least = std::max(column_gap * row.height, justified_gap * usual);
        return gap.width() > (beside_leader(row, blobs, gap) ? leader_gap * row.height : least);
    });
    const auto cut_aligned = [&](auto may_cut) {
        const std::vector<Row> before = std::move(page.rows);
        page.rows = cut_rows(before, blobs, [&](const Row& row, const Gap& gap, int usual) {
            return gap.width() > aligned_gap * row.height && !beside_leader(row, blobs, gap) &&
                   may_cut(row, gap, before) &&
                   count_aligned(row, gap, before) > (gap.width() < 1.15 * usual);
        });
        return page.rows.size() > before.size();
    };
    cut_aligned([](const Row&, const Gap&, const std::vector<Row>&) { return true; });
    // The rows cut by now show where their neighbours are to be cut, if many begin there: the words
    // of two or three justified lines can stand below each other by chance.
    const auto begins_column = [](const Row& row, const Gap& gap, const std::vector<Row>& rows) {
        constexpr std::ptrdiff_t fewest = 6;
        return std::ranges::count_if(rows, [&](const Row& other) {
                   return std::abs(other.left - gap.end) < 0.3 * row.height;
               }) >= fewest;
    };
    while (cut_aligned(begins_column)) {
    }
}

}  // namespace lumora::ocr
