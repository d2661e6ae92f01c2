#include "ocr/rows/text_rows.h"

#include <algorithm>
#include <limits>

#include "base/numbers.h"
#include "base/reading_steps.h"
#include "ocr/rows/ink.h"

namespace lumora::ocr {
namespace {

constexpr double edge_share = 0.008;  // of the page's width, left and right
constexpr double least_letter = 6.5;  // pixels; lower ones cannot be read, and dust reaches 6

// Leaves rows that can be text, and dashes that stand for nothing in a column of amounts.
void drop_dirt(Page& page, std::uint32_t width, bool cell, int zoom) {
    const int letter = page.letter;
    const auto is_text = [&](const Row& r) {
        const Blob& first = page.blobs[r.blobs[0]];
        // No letters fit between dots and the upper edge of the paper where these are that edge.
        if (first.dots) return cell || 5 * first.bottom > 7 * letter;
        // Joins two boxes of a chart. No lone "I" is as long and thin.
        const bool connector = first.height() > 6 * first.width() && first.height() * 10 > 17 * letter;
        if (!cell && connector && r.blobs.size() == 1) return false;
        // The deep shade at an edge is never even, but nothing is written there.
        const float from = page.back.apply(r.left, r.bottom).x, to = page.back.apply(r.right, r.bottom).x;
        const bool at_edge = to < edge_share * width || from > (1 - edge_share) * width;
        const double least = std::min(least_letter * zoom, 0.6 * letter);  // "con" in print of 9 points
        return r.height >= 0.45 * letter && (cell || (r.height > least && !at_edge));
    };
    std::vector<Row> text;
    std::ranges::copy_if(page.rows, std::back_inserter(text), is_text);
    const auto is_dash = [&](const Row& r) {
        const int length = r.right - r.left, middle = (r.top + r.bottom) / 2;
        return r.blobs.size() == 1 && length > 0.25 * letter && length < 2.2 * letter &&
               r.height * 1.5 < length && r.height > 0.08 * letter &&
               (cell || std::ranges::any_of(text, [&](const Row& other) {
                    return other.height > 2 * r.height && length > 0.25 * other.height &&
                           middle < other.bottom - 0.1 * other.height &&
                           middle > other.bottom - 0.6 * other.height;
                }));
    };
    // Where nothing looks like a word, only large letters are to be trusted.
    const bool blank = !cell && std::ranges::none_of(text, [](const Row& r) { return r.blobs.size() > 3; });
    std::erase_if(page.rows, [&](const Row& row) {
        return blank ? !is_text(row) || row.height <= 2 * least_letter * zoom
                     : !is_text(row) && !is_dash(row);
    });
    std::vector<char> used(page.blobs.size());
    for (const Row& row : page.rows)
        for (const int i : row.blobs) used[i] = 1;
    for (std::size_t i = 0; i < page.blobs.size(); ++i)
        if (const Blob& b = page.blobs[i]; !used[i] && std::max(b.width(), b.height()) < 0.35 * letter)
            erase(page.grey, page.ink, b, page.paper);
}

// "cm" has no tall letter to measure: where a row is as low as small letters are, the page's
// usual height is true.
void settle_heights(std::vector<Row>& rows) {
    std::vector<int> heights;
    for (const Row& row : rows) heights.insert(heights.end(), row.blobs.size(), row.height);
    const int usual = percentile(std::move(heights), 0.5);
    for (Row& row : rows)
        if (row.blobs.size() < 8 && row.height > 0.55 * usual && row.height < 0.88 * usual)
            row.height = usual;
}

// A lone dash and a line of dots don't show how high their row is: the nearest row beside them
// does, or else the page's usual row.
void raise_low_rows(Page& page) {
    const std::vector<Row> all = page.rows;
    std::vector<int> heights;
    for (const Row& row : all)
        if (row.height * 2 > page.letter) heights.push_back(row.height);
    const int usual = heights.empty() ? page.letter * 7 / 5 : percentile(std::move(heights), 0.5);
    for (Row& row : page.rows) {
        const Blob& first = page.blobs[row.blobs[0]];
        const bool stars = first.dots > 0 && first.sign == '*';
        if (row.height * 2 > page.letter && !stars) continue;
        const int middle = (row.top + row.bottom) / 2;
        const bool dots = first.dots > 0 && !parts_texts(first);
        row.height = usual;
        row.bottom = stars ? row.top + usual : dots ? row.bottom : middle + row.height * 2 / 5;
        int nearest = std::numeric_limits<int>::max();
        for (const Row& other : all) {
            const int away = std::max(other.left - row.right, row.left - other.right);
            if (other.height * 2 <= page.letter || away >= nearest ||
                middle > other.bottom + other.height / 5 || middle < other.bottom - other.height)
                continue;
            nearest = away;
            row.height = other.height;
            if (!dots) row.bottom = other.bottom;
        }
        row.top = row.bottom - row.height;
    }
}

// Top to bottom, and left to right among rows on one baseline.
void sort_rows(std::vector<Row>& rows) {
    std::ranges::stable_sort(rows, {}, &Row::bottom);
    for (auto first = rows.begin(); first != rows.end();) {
        const auto next = std::find_if(
            first, rows.end(), [&](const Row& r) { return r.bottom - first->bottom > 0.5 * first->height; });
        std::ranges::stable_sort(first, next, {}, &Row::left);
        first = next;
    }
}

}  // namespace

void keep_text_rows(Page& page, std::uint32_t width, bool cell, int zoom) {
    if (takes_step("dirty-rows")) drop_dirt(page, width, cell, zoom);
    settle_rows(page);
}

void settle_rows(Page& page) {
    settle_heights(page.rows);
    raise_low_rows(page);
    sort_rows(page.rows);
}

}  // namespace lumora::ocr
