#include "layout/page/newspaper_columns.h"

#include <algorithm>
#include <vector>

#include "base/rows.h"
#include "base/text.h"
#include "wording/exam_text.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

struct Item {
    Box box;
    bool is_prose = false;  // may fill a column
    bool is_question = false;
    bool is_signature = false;
    bool is_line = false;  // of text, not of dots
};

Item make_item(const LineView& line) {
    constexpr std::uint32_t fewest_characters = 20;
    return {line.box, line.has_lower && line.characters >= fewest_characters,
            wording::parse_question_prefix(line.text).has_value(),
            (line.all_capitals && has_signer_cue(line)) || opens_recipients(line),
            count_letters_and_digits(line.text) > 0};
}

using Items = std::vector<Item>;

struct Column {
    Box box;
    std::size_t lines = 0;
    std::size_t full_lines = 0;
    std::size_t questions = 0;
    std::vector<Box> all;  // lines

    // Running text fills the column, the questions of an exam begin it. A long text can end with two lines.
    [[nodiscard]] bool is_text(const Column& beside) const {
        constexpr std::size_t long_text = 10, fewest_questions = 2;
        const std::size_t fewest_full = beside.full_lines >= long_text ? 2 : 3;
        return questions >= fewest_questions ||
               (full_lines >= fewest_full && lines > 2 * fewest_full - 3 && 5 * full_lines >= 2 * lines);
    }
};

Column measure_column(std::span<const Item> items, float split, bool left) {
    Column column;
    std::vector<const Item*> own;
    for (const Item& item : items) {
        if ((item.box.center().x < split) != left) continue;
        column.box = own.empty() ? item.box : united(column.box, item.box);
        own.push_back(&item);
    }
    for (const Item* item : own) {
        column.lines += item->is_prose;
        column.questions += item->is_question;
        if (item->is_line) column.all.push_back(item->box);
        column.full_lines += item->is_prose && item->box.width() >= 0.8f * column.box.width();
    }
    return column;
}

// Columns begin side by side: what stands above one of them ends the text before.
std::span<const Item> from_common_top(std::span<const Item> items, float split, float line_height) {
    const auto top_of = [&](bool left) {
        const auto first = std::ranges::find_if(
            items, [&](const Item& item) { return (item.box.center().x < split) == left; });
        return first == items.end() ? 0 : first->box.y0;
    };
    const float top = std::max(top_of(true), top_of(false)) - line_height;
    return {std::ranges::find_if(items, [&](const Item& item) { return item.box.y0 >= top; }), items.end()};
}

// Whoever signs below a text in columns does so side by side as well.
std::span<const Item> without_signatures(std::span<const Item> items) {
    const auto last =
        std::find_if(items.rbegin(), items.rend(), [](const Item& item) { return item.is_prose; });
    return {items.begin(),
            std::find_if(last.base(), items.end(), [](const Item& item) { return item.is_signature; })};
}

// The heading of the text below.
std::span<const Item> without_heading(std::span<const Item> items, float line_height) {
    const bool is_heading = !items.empty() && !items.back().is_prose && !items.back().is_question &&
                            items.back().box.height() > 1.2f * line_height &&
                            items.back().box.height() < 3 * line_height;
    return items.first(items.size() - is_heading);
}

std::optional<NewspaperColumns> as_columns(std::span<const Item> items, float split, float page_width,
                                           float line_height) {
    items = without_heading(without_signatures(from_common_top(items, split, line_height)), line_height);
    const Column left = measure_column(items, split, true), right = measure_column(items, split, false);
    // Lists, an index and what stands beside a text have short lines, but no common rows.
    const bool apart = std::ranges::none_of(items, &Item::is_signature) && stand_apart({left.all, right.all});
    if (!apart && !(left.is_text(right) && right.is_text(left))) return std::nullopt;
    if (std::min(left.box.width(), right.box.width()) < (apart ? 0.12f : 0.25f) * page_width)
        return std::nullopt;
    const NewspaperColumns columns{left.box, right.box, apart};
    if ((!apart && !columns.are_alike()) || right.box.x0 - left.box.x1 < 0.3f * line_height)
        return std::nullopt;
    return columns;
}

bool crosses(const Item& item, float split) {
    return item.box.x0 <= split && item.box.x1 >= split;
}

// Nothing on a wide sheet crosses its middle, not even a title.
std::optional<NewspaperColumns> as_two_pages(std::span<const Item> items, const PageFrame& page,
                                             float line_height) {
    constexpr std::size_t fewest_lines = 5;
    if (page.width <= page.height) return std::nullopt;
    for (int permille = 450; permille <= 550; permille += 4) {
        const float split = static_cast<float>(permille) / 1000 * page.width;
        if (std::ranges::any_of(items, [&](const Item& item) { return crosses(item, split); })) continue;
        const Column left = measure_column(items, split, true), right = measure_column(items, split, false);
        if (std::min(left.all.size(), right.all.size()) >= fewest_lines &&
            right.box.x0 - left.box.x1 > line_height)
            return NewspaperColumns{.left = left.box, .right = right.box, .apart = true, .pages = true};
    }
    return std::nullopt;
}

}  // namespace

std::optional<NewspaperColumns> find_newspaper_columns(std::span<const LineView> lines,
                                                       std::span<const Box> others, const PageFrame& page,
                                                       float line_height) {
    Items items;
    for (const LineView& line : lines) items.push_back(make_item(line));
    for (const Box& box : others) items.push_back({box});
    std::ranges::stable_sort(items, {}, [](const Item& item) { return item.box.y0; });
    if (auto pages = as_two_pages(items, page, line_height)) return pages;

    std::optional<NewspaperColumns> best;
    const auto take = [&](std::span<const Item> stretch, float split) {
        const auto columns = as_columns(stretch, split, page.width, line_height);
        if (columns && (!best || columns->box().height() > best->box().height())) best = columns;
    };
    for (int permille = 200; permille <= 800; permille += 4) {
        const float split = static_cast<float>(permille) / 1000 * page.width;
        auto first = items.begin();
        float bottom = items.empty() ? 0 : first->box.y1;
        for (auto item = items.begin(); item != items.end(); ++item) {
            const bool ends = crosses(*item, split);
            // Running heads, page numbers and notes stand further from the text than its lines do.
            const bool stands_off = item->box.y0 - bottom > 2.2f * line_height;
            bottom = std::max(bottom, item->box.y1);
            if (!ends && !stands_off) continue;
            take({first, item}, split);
            first = ends ? item + 1 : item;
        }
        take({first, items.end()}, split);
    }
    return best;
}

}  // namespace lumora::layout
