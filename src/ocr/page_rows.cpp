#include "ocr/page_rows.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "ocr/columns.h"
#include "ocr/dust.h"
#include "ocr/large_print.h"
#include "ocr/leaders.h"
#include "ocr/row_grouping.h"
#include "ocr/rules.h"
#include "ocr/sign_runs.h"
#include "ocr/strokes.h"
#include "ocr/turned_text.h"
#include "ocr/writing_lines.h"

namespace lumora::ocr {
namespace {

constexpr int small_letter = 20;      // pixels; lower letters are enlarged
constexpr double edge_share = 0.008;  // of the page's width, left and right
constexpr double least_letter = 6.5;  // pixels; lower ones cannot be read, and dust reaches 6
constexpr int least_page = 400;       // pixels a side; less is a cell or a cut-out

// Height of the page's usual letters, small ones for prose, in pixels. `page` is the length of its longer
// side.
int usual_height(const std::vector<Blob>& blobs, int page) {
    constexpr int large = 40;  // no more such letters fit one above the other: some 30 points on A4
    std::vector<int> heights, dots;
    for (const Blob& b : blobs) {
        const bool dash = b.height() > 2 * b.width() && b.area * 10 > 9 * b.width() * b.height();
        const bool frame = b.area * 10 < b.width() * b.height();
        if (b.height() < 8 || b.height() >= 150 || b.width() >= 3 * b.height() || dash || frame) continue;
        const bool dot = b.area * 10 > 7 * b.width() * b.height() && 2 * b.width() < 3 * b.height();
        (dot ? dots : heights).push_back(b.height());
    }
    const auto middle_of_ink = [](std::vector<int>& sorted) {
        std::ranges::sort(sorted);
        double all = 0, below = 0;
        for (const int height : sorted) all += height * height;
        for (const int height : sorted)
            if ((below += height * height) * 2 >= all) return height;
        return 0;
    };
    // A poster's title has more ink than the lines below it, but these have more letters.
    for (int title = middle_of_ink(heights); title * large > page; title = middle_of_ink(heights)) {
        const auto end = std::ranges::partition_point(heights, [&](int h) { return h * 5 < title * 2; });
        if (end - heights.begin() < heights.end() - end + 3) break;
        heights.erase(end, heights.end());
        std::erase_if(dots, [&](int height) { return height * 5 >= title * 2; });
    }
    // A form can hold more dots than letters, so the height that half of the ink belongs to
    // tells first what is a dot.
    heights.insert(heights.end(), dots.begin(), dots.end());
    const int middle = middle_of_ink(heights);
    std::erase_if(heights, [&](int height) { return height * 5 < middle * 2; });
    return std::max(10, percentile(std::move(heights), 0.5));
}

// A cell may hold nothing but "-" or "III", which say little of how high its letters are.
int cell_letter_height(const std::vector<Blob>& blobs, int page) {
    int height = usual_height(blobs, page);
    if (height > 10) return height;
    for (const Blob& b : blobs) height = std::max({height, b.height(), b.width() * 8 / 5});
    return height;
}
// A row of nothing but dots is a line to write on when it goes on from one that begins with
// words, or when another follows; otherwise it may be a rule.
void find_dotted_rules(Page& page) {
    constexpr double widest_decoration = 0.4;  // of the page
    const auto has_dots = [&](int i) { return page.blobs[i].dots > 0; };
    const auto is_sure = [&](const Row& row) {
        return page.blobs[row.blobs[0]].sign != '.' ||
               row.right - row.left < widest_decoration * page.grey.width();
    };
    std::vector<const Row*> leading;
    std::vector<Row*> bare;
    for (Row& row : page.rows) {
        if (std::ranges::all_of(row.blobs, has_dots))
            bare.push_back(&row);
        else if (std::ranges::any_of(row.blobs, has_dots))
            leading.push_back(&row);
    }
    std::ranges::stable_sort(bare, {}, &Row::bottom);
    const auto goes_on = [&](const Row& above, const Row& row) {
        const int down = row.bottom - above.bottom;
        return down > 0 && down < 5 * page.letter && row.left < above.right && above.left < row.right;
    };
    const auto stands_between = [&](const Row& above, const Row& row) {
        return std::ranges::any_of(page.rows, [&](const Row& other) {
            return other.bottom > above.bottom + page.letter / 2 &&
                   other.bottom < row.bottom - page.letter / 2 && goes_on(above, other);
        });
    };
    for (Row* row : bare) {
        row->may_be_rule = !is_sure(*row) && std::ranges::none_of(leading, [&](const Row* above) {
            return goes_on(*above, *row);
        });
        if (!row->may_be_rule) leading.push_back(row);
    }
    for (std::size_t i = 0; i < bare.size(); ++i)
        for (std::size_t k = i + 1; k < bare.size(); ++k)
            if (goes_on(*bare[i], *bare[k]) && !stands_between(*bare[i], *bare[k]))
                bare[i]->may_be_rule = bare[k]->may_be_rule = false;
}

// Leaves rows that can be text, and dashes that stand for nothing in a column of amounts.
void drop_dirt(Page& page, std::uint32_t width, bool cell, int zoom) {
    const int letter = page.letter;
    const auto is_text = [&](const Row& r) {
        const Blob& first = page.blobs[r.blobs[0]];
        if (first.dots) return true;
        // Joins two boxes of a chart. No lone "I" is as long and thin.
        const bool connector = first.height() > 6 * first.width() && first.height() * 10 > 17 * letter;
        if (!cell && connector && r.blobs.size() == 1) return false;
        // The deep shade at an edge is never even, but nothing is written there.
        const float from = page.back.apply(r.left, r.bottom).x, to = page.back.apply(r.right, r.bottom).x;
        const bool at_edge = to < edge_share * width || from > (1 - edge_share) * width;
        return r.height >= 0.45 * letter && (cell || (r.height > least_letter * zoom && !at_edge));
    };
    const auto is_dash = [&](const Row& r) {
        const int length = r.right - r.left, middle = (r.top + r.bottom) / 2;
        return r.blobs.size() == 1 && length > 0.25 * letter && length < 2.2 * letter &&
               r.height * 1.5 < length && r.height > 0.08 * letter &&
               (cell || std::ranges::any_of(page.rows, [&](const Row& other) {
                    return is_text(other) && other.height > 2 * r.height && length > 0.25 * other.height &&
                           middle < other.bottom - 0.1 * other.height &&
                           middle > other.bottom - 0.6 * other.height;
                }));
    };
    // Where nothing looks like a word, only large letters are to be trusted.
    const bool blank = !cell && std::ranges::none_of(page.rows, [&](const Row& row) {
        return is_text(row) && row.blobs.size() > 3;
    });
    std::vector<Row> text;
    for (const Row& row : page.rows)
        if (blank ? is_text(row) && row.height > 2 * least_letter * zoom : is_text(row) || is_dash(row))
            text.push_back(row);
    page.rows = std::move(text);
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

int darkest_level(const Page& page, const Blob& blob) {
    int darkest = 255;
    for (int y = blob.top; y < blob.bottom; ++y)
        for (int x = blob.left; x < blob.right; ++x)
            if (page.ink.row(y)[x]) darkest = std::min<int>(darkest, page.grey.row(y)[x]);
    return darkest;
}

// The lightest grey that text can have beside the darker text of the page. What is lighter is a
// watermark, the edge of a marker's stroke, or print showing through from the back.
int faintest_text(const Page& page) {
    constexpr double least_contrast = 0.3;  // of that of the usual text
    std::vector<int> levels;
    for (const Blob& b : page.blobs) levels.push_back(darkest_level(page, b));
    const int usual = percentile(std::move(levels), 0.5);
    return page.paper - static_cast<int>(least_contrast * (page.paper - usual));
}

}  // namespace

void settle_rows(Page& page) {
    settle_heights(page.rows);
    raise_low_rows(page);
    sort_rows(page.rows);
}

Extent measure_near(const Row& row, const std::vector<Blob>& blobs, int x) {
    std::vector<int> tops, bottoms;
    for (const int i : row.blobs) {
        const Blob& b = blobs[i];
        if (b.height() * 2 > row.height && b.left < x + 3 * row.height && b.right > x - 3 * row.height)
            tops.push_back(b.top), bottoms.push_back(b.bottom);
    }
    if (tops.empty()) return {row.top, row.bottom};
    return {percentile(std::move(tops), 0.5), percentile(std::move(bottoms), 0.35)};  // "ngày" reaches low
}

std::vector<Gap> find_gaps(const Row& row, const std::vector<Blob>& blobs, double least) {
    std::vector<Gap> gaps;
    int right = blobs[row.blobs[0]].right;
    for (const int i : row.blobs) {
        if (blobs[i].left - right > least) gaps.push_back({right, blobs[i].left});
        right = std::max(right, blobs[i].right);
    }
    return gaps;
}

Result<Page> find_page_rows(const preprocess::PagePicture& picture, const RowTest& read) {
    Page page;
    const std::uint32_t width = picture.gray.width(), height = picture.gray.height();
    CleanPage clean = clean_page(picture);
    page.grey = std::move(clean.grey), page.paint = std::move(clean.paint);
    page.paper = paper_level(page.grey);
    GrayImage& ink = page.ink;
    ink = find_ink(page.grey);
    // Straightens the text, and doubles letters so small that they touch.
    const bool cell = std::min(width, height) < least_page;  // too little to tell its slant
    const preprocess::Slant slant = cell            ? preprocess::Slant{}
                                    : picture.slant ? *picture.slant
                                                    : find_slant(ink);
    const auto side = static_cast<int>(std::max(width, height));
    std::vector<Blob> pieces = find_blobs(ink);
    int zoom = usual_height(pieces, side) < small_letter ? 2 : 1;
    if (std::uint64_t{width} * height * 5 > max_image_pixels) zoom = 1;
    if (std::abs(slant.skew) > 0.1 || slant.fan != 0 || zoom > 1) {
        StraightPage straight = TRY(straighten(page.grey, slant, zoom, page.paper));
        page.grey = std::move(straight.grey), page.back = straight.back;
        ink = find_ink(page.grey);
        pieces = find_blobs(ink);
    }
    const int letter = page.letter =
        cell ? cell_letter_height(pieces, side) : usual_height(pieces, side * zoom);
    const Chains signs = find_sign_runs(pieces, page.grey, ink, page.paper, letter);
    for (const Blob& b : signs.erased) erase(page.grey, ink, b, page.paper);
    std::vector<PixelRect> solid;
    if (!cell) solid = erase_solid_marks(page.grey, letter, page.paper);
    if (!solid.empty()) ink = find_ink(page.grey);
    // Bold titles would pass for dark areas, but some stand in such areas.
    if (!cell && read) take_large_print(page, read);
    const auto dark_areas = invert_dark_areas(page.grey, letter, page.paper);
    if (!dark_areas.empty()) {
        ink = find_ink(page.grey);
        if (!cell && read) take_large_print(page, read);
    }
    page.strokes = TRY(lift_strokes(page.grey, ink, letter, page.paper));
    const PixelRect all{0, 0, static_cast<int>(ink.width()), static_cast<int>(ink.height())};
    RulePlaces places;
    if (cell)
        places.add(all);
    else
        places = find_rule_places(picture, page.back, letter);
    for (const PixelRect& area : dark_areas) places.add(area);  // rules show only now that it is light
    const Rules rules = erase_rules(page.grey, ink, letter, page.paper, places);
    std::vector<Blob> upright = rules.upright;
    page.blobs = find_blobs(ink);
    const Chains chains = take_chains(page.blobs, upright, letter);
    for (const Blob& b : chains.erased) erase(page.grey, page.ink, b, page.paper);
    upright.insert(upright.end(), chains.upright.begin(), chains.upright.end());
    // Rules vanish in the dark head of a table, but those of its body run on through it.
    for (const PixelRect& area : dark_areas)
        for (Blob& rule : upright)
            if (const int bottom = area.y + area.height; rule.left >= area.x &&
                                                         rule.right <= area.x + area.width &&
                                                         rule.top > area.y && rule.top < bottom + letter)
                rule.top = area.y;
    // What is left of a dark area's side.
    const auto is_rim = [&](const Blob& b) {
        constexpr int reach = 20;
        return b.width() * 4 < b.height() && std::ranges::any_of(dark_areas, [&](const PixelRect& area) {
                   return b.top >= area.y && b.bottom <= area.y + area.height &&
                          b.height() * 10 > area.height * 6 &&
                          (std::abs(b.left - area.x) < reach ||
                           std::abs(b.right - area.x - area.width) < reach);
               });
    };
    const int faint = faintest_text(page);
    std::erase_if(page.blobs, [&](const Blob& b) {  // dust, pictures, bars
        const bool speck = std::max(b.width(), b.height()) < 0.07 * letter || b.width() * 12 < b.height() ||
                           is_rim(b) ||  // or the rest of a rule
                           darkest_level(page, b) > faint;
        if (speck) erase(page.grey, page.ink, b, page.paper);
        return speck || b.height() > 8 * letter ||
               (b.width() > 3 * letter && b.area * 5 > b.width() * b.height() * 4);
    });
    const Leaders leaders = free_leaders(chains, page.blobs, letter);
    for (const Blob& b : leaders.erased) erase(page.grey, page.ink, b, page.paper);
    const Chains dots = take_short_leaders(page.blobs, letter);
    for (const Blob& b : dots.erased) erase(page.grey, page.ink, b, page.paper);
    page.rules = {rules.level, upright};
    if (read) take_turned_text(page, cell, read);
    const std::vector<Blob> lines = find_writing_lines(page.rules, page.blobs, letter);
    page.blobs.insert(page.blobs.end(), signs.leaders.begin(), signs.leaders.end());
    page.blobs.insert(page.blobs.end(), dots.leaders.begin(), dots.leaders.end());
    page.blobs.insert(page.blobs.end(), lines.begin(), lines.end());
    page.blobs.insert(page.blobs.end(), leaders.free.begin(), leaders.free.end());
    // A line goes on behind a word that was made black, but doesn't begin with the hole of a binder.
    for (const PixelRect& mark : solid)
        if (mark.height < 3 * letter && 4 * mark.width > 5 * mark.height)
            page.blobs.push_back({mark.x, mark.y + (mark.height - letter) / 2, mark.x + mark.width,
                                  mark.y + (mark.height + letter) / 2});

    page.rows = group_rows(page.blobs, std::move(upright), letter);
    erase_dust(page);
    cut_columns(page);
    find_dotted_rules(page);
    drop_dirt(page, width, cell, zoom);
    settle_rows(page);
    return page;
}

}  // namespace lumora::ocr
