#include "ocr/rows/columns.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "ocr/rows/row_grouping.h"

namespace lumora::ocr {
namespace {

// Lengths of text are in heights of a capital letter of the row they concern.
constexpr double column_gap = 1.5;     // a wider blank parts columns
constexpr double justified_gap = 1.8;  // but only when it also is this many times the row's usual blank
constexpr double aligned_gap = 0.8;    // enough where the rows above and below leave it free
constexpr double wider_gap = 1.5;      // and this many times the page's usual blank, which a till prints wide
constexpr double leader_gap = 3;       // between a leader and the page number it leads to

// Dust, or the stop of a sentence.
bool is_speck(const Blob& blob, const Row& row) {
    return 6 * std::max(blob.width(), blob.height()) < row.height;
}

// The gaps in a row, whatever dust lies in them. The stop of "1." stands low and close behind its number.
std::vector<Gap> find_blanks(Row row, const std::vector<Blob>& blobs, double least) {
    int right = row.left - row.height;
    std::erase_if(row.blobs, [&](int i) {
        const Blob& b = blobs[i];
        const bool is_stop = 4 * (b.left - right) < row.height && 6 * (row.bottom - b.bottom) < row.height;
        if (is_speck(b, row) && !is_stop) return true;
        right = std::max(right, b.right);
        return false;
    });
    return row.blobs.empty() ? std::vector<Gap>{} : find_gaps(row, blobs, least);
}

bool behind_bullet(const Row& row, const std::vector<Blob>& blobs, const Gap& gap) {
    const Blob& first = blobs[row.blobs.front()];
    return first.right == gap.start && is_bullet(first, row, gap.end);
}

// Cuts rows at the gaps for which `parts` says so.
template <typename Parts>
std::vector<Row> cut_rows(const std::vector<Row>& rows, const std::vector<Blob>& blobs, const Parts& parts) {
    std::vector<Row> pieces;
    for (const Row& row : rows) {
        const auto gaps = find_blanks(row, blobs, 0.25 * row.height);
        const int usual = gaps.size() > 3 ? percentile_of(gaps, 0.5, &Gap::width) : 0;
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
    return std::ranges::any_of(pieces_between(row, blobs, gap.start, gap.end + 1), [&](int i) {
        return blobs[i].dots && (blobs[i].right == gap.start || blobs[i].left == gap.end);
    });
}

// The rows of a page by their baselines. A page full of dots has as many as pieces of ink, and each of their
// gaps is compared with the rows around.
class OrderedRows {
  public:
    explicit OrderedRows(const std::vector<Row>& rows) {
        for (const Row& row : rows) by_bottom_.push_back(&row);
        std::ranges::sort(by_bottom_, {}, &Row::bottom);
    }

    // Those whose baselines lie between two heights, in either order.
    [[nodiscard]] std::span<const Row* const> between(int one, int other) const {
        const auto [top, bottom] = std::minmax(one, other);
        const auto first = std::ranges::lower_bound(by_bottom_, top, {}, &Row::bottom);
        return {first, std::ranges::upper_bound(first, by_bottom_.end(), bottom, {}, &Row::bottom)};
    }

  private:
    std::vector<const Row*> by_bottom_;
};

// How many of the rows right above and below leave this gap free as well. One that is cut there tells more
// than one whose words merely stand so.
int count_aligned(const Row& row, const Gap& gap, const OrderedRows& rows, const std::vector<Blob>& blobs) {
    constexpr int most_rows = 3, cut = 3;  // each way; what a cut row counts for
    const int reach = static_cast<int>(3.5 * row.height);
    const int same_line = static_cast<int>(1.1 * row.height);  // columns can stand half a line apart
    const int middle = (gap.start + gap.end) / 2;
    const int foot = measure_near(row, blobs, middle).bottom;
    int aligned = 0;
    for (const int way : {-1, 1})
        for (int i = 0, last = 0; i < most_rows; ++i) {
            int next = last + reach;
            for (const Row* other : rows.between(foot + way * last, foot + way * next))
                if (const int away = way * (other->bottom - foot); away > last + row.height && away < next &&
                                                                   other->right > row.left &&
                                                                   other->left < row.right)
                    next = away;
            int left = 0, right = std::numeric_limits<int>::max();
            bool goes_on = false;
            for (const Row* other :
                 rows.between(foot + way * (next - same_line), foot + way * (next + same_line))) {
                if (other->left >= row.right) continue;
                goes_on = goes_on || (other->left < middle && other->right > middle);
                for (const int blob : other->blobs) {
                    if (is_speck(blobs[blob], row)) continue;
                    if (blobs[blob].left < middle) left = std::max(left, blobs[blob].right);
                    if (blobs[blob].right > middle) right = std::min(right, blobs[blob].left);
                }
            }
            const int overlap = std::min(right, gap.end) - std::max(left, gap.start);
            if (left == 0 || right == std::numeric_limits<int>::max() || overlap <= 0.7 * gap.width()) break;
            aligned += goes_on ? 1 : cut;
            last = next;
        }
    return aligned;
}

// The blank between two words, in heights of their row.
double find_usual_blank(const Page& page) {
    constexpr double typed_blank = 1.25;  // as wide as a letter with the room at its sides
    std::vector<double> blanks, steps;    // from the middle of a letter to the next
    for (const Row& row : page.rows) {
        std::vector<Gap> gaps = find_blanks(row, page.blobs, 0.25 * row.height);
        if (row.blobs.size() <= 2 * (gaps.size() + 1)) continue;  // "+ + +" in an attendance sheet
        for (const Gap& gap : gaps) blanks.push_back(static_cast<double>(gap.width()) / row.height);
        gaps = find_blanks(row, page.blobs, 0);
        for (std::size_t i = 2; i < gaps.size(); ++i)
            steps.push_back((gaps[i].start + gaps[i - 1].width() - gaps[i - 2].end) / 2.0 / row.height);
    }
    // Typewriters and tills give each letter the same room, so there are wide gaps beside "i" and "l", too.
    const double step = percentile(steps, 0.5);
    const auto fits = std::ranges::count_if(
        steps, [&](double other) { return std::abs(other / step - std::round(other / step)) < 0.125; });
    if (4 * fits <= 3 * std::ssize(steps)) return percentile(std::move(blanks), 0.5);
    return typed_blank * step;
}

}  // namespace

void cut_columns(Page& page) {
    const std::vector<Blob>& blobs = page.blobs;
    page.rows = cut_rows(page.rows, page.blobs, [&](const Row& row, const Gap& gap, int usual) {
        const double least = std::max(column_gap * row.height, justified_gap * usual);
        return gap.width() > (beside_leader(row, blobs, gap) ? leader_gap * row.height : least);
    });
    const double least_aligned = std::max(aligned_gap, wider_gap * find_usual_blank(page));
    const std::vector<Row> before = std::move(page.rows);
    const OrderedRows ordered(before);
    page.rows = cut_rows(before, blobs, [&](const Row& row, const Gap& gap, int usual) {
        return gap.width() > least_aligned * row.height && !beside_leader(row, blobs, gap) &&
               count_aligned(row, gap, ordered, blobs) >= (gap.width() < 1.15 * usual ? 4 : 3);
    });
}

}  // namespace lumora::ocr
