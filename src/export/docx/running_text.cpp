/*
 * Finds the lines that come back in the margin of page after page and turns them into one header
 * and one footer. Each margin line is split into words and numbers, and lines with the same words
 * in the same band are gathered over the pages. A group is kept if it is on enough pages and its
 * numbers either stand still or count the pages. Its first occurrence then gives the text, style
 * and place of the paragraph. The lines are erased from the pages only at the end, because the
 * groups refer to them by page and line index.
 */
#include "export/docx/running_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "base/numbers.h"
#include "base/text.h"
#include "export/docx/page_numbers.h"
#include "export/docx/print_size.h"
#include "store/line_flags.h"

namespace lumora::docx {
namespace {

// A text with its numbers apart: texts[0] numbers[0] texts[1] ... texts.back().
struct Pattern {
    // Starts with one empty text, so that there is always one text more than there are numbers,
    // also for a line that begins or ends with a number.
    std::vector<std::string> texts{""};
    std::vector<std::int64_t> numbers;
};

// "Page 3 of 12" gives the texts "Page ", " of ", "" and the numbers 3, 12. A minus sign stays in
// the text, as an unsigned number is read.
Pattern read_pattern(std::string_view text) {
    Pattern pattern;
    for (std::size_t i = 0; i < text.size();) {
        std::uint32_t number = 0;
        const auto [end, error] = std::from_chars(text.data() + i, text.data() + text.size(), number);
        if (error == std::errc()) {
            pattern.numbers.push_back(number);
            pattern.texts.emplace_back();
            i = static_cast<std::size_t>(end - text.data());
        } else {
            // Digits too many for 32 bits also end up here: the first one goes to the text and
            // reading starts again at the next. Eleven nines become the text "99" and the number
            // 999999999.
            pattern.texts.back() += text[i++];
        }
    }
    return pattern;
}

// Indices into the pages and their lines, good only until lines are erased.
struct Occurrence {
    std::size_t page = 0;
    std::size_t line = 0;
    std::vector<std::int64_t> numbers;
};

// The same text in the same margin of several pages, but for its numbers.
struct Repeated {
    // `places` is in page order, since the pages are read in order. Its entries have equally many
    // numbers, because their texts agree.
    Band band = Band::Top;
    std::vector<std::string> texts;
    std::vector<Occurrence> places;
    std::optional<std::size_t> page_number;  // which of the numbers counts the pages
    std::int64_t first_number = 1;
};

// Whether the numbers stay as they are but for one that rises with the pages.
bool settle_numbers(Repeated& repeated) {
    const Occurrence& first = repeated.places.front();
    const auto holds = [&](std::size_t i, bool rises) {
        return std::ranges::all_of(repeated.places, [&](const Occurrence& place) {
            // Steps are counted in pages and not in places, so a page where the line was missed
            // does not break the count: 2, 3, 5 on pages 1, 2, 4 still rises.
            const auto steps = static_cast<std::int64_t>(place.page - first.page);
            return place.numbers[i] == first.numbers[i] + (rises ? steps : 0);
        });
    };
    for (std::size_t i = 0; i < first.numbers.size(); ++i) {
        // With a single place a number stands still and rises alike; it is then taken as the page
        // number.
        if (holds(i, false) && repeated.places.size() > 1) continue;
        if (repeated.page_number || !holds(i, true)) return false;
        repeated.page_number = i;
        // What the very first page would show, even if the line is not there: a 2 on page index 1
        // gives 1. Below zero the count cannot be one of these pages.
        repeated.first_number = first.numbers[i] - static_cast<std::int64_t>(first.page);
    }
    return repeated.first_number >= 0;
}

// A page or another may have been misread. On a letter of two pages the second one alone may have
// its number.
bool runs_through(const Repeated& repeated, std::size_t pages) {
    // The line must begin on one of the first two pages, be there once a page, and be on three
    // quarters of the pages from there on. Of 8 pages, beginning at index 1, that is 6 of 7, since
    // 4 * 5 = 20 is less than 21.
    const std::size_t count = repeated.places.size(), first = repeated.places.front().page;
    const auto same_page = [](const Occurrence& a, const Occurrence& b) { return a.page == b.page; };
    // Comparing neighbours is enough, as the places are in page order.
    const bool doubled = std::ranges::adjacent_find(repeated.places, same_page) != repeated.places.end();
    if (first > 1 || doubled || 4 * count < 3 * (pages - first)) return false;
    const bool lone_number = repeated.texts == std::vector<std::string>{"", ""};
    return count >= 2 || (pages == 2 && lone_number && repeated.places.front().numbers.front() == 2);
}

// Returns the groups from top to bottom, all beginning on the same page. That page is index 0 or
// 1, as runs_through lets no other pass.
std::vector<Repeated> find_repeated(std::span<const Page> pages) {
    constexpr float widest = 0.9f;
    std::map<std::pair<Band, std::vector<std::string>>, Repeated> found;
    for (std::size_t p = 0; p < pages.size(); ++p)
        for (std::size_t i = 0; i < pages[p].lines.size(); ++i) {
            const Line& line = pages[p].lines[i];
            const auto band = margin_band(pages[p], line, widest);
            if (!band || is_blank(line.text)) continue;
            Pattern pattern = read_pattern(trim(line.text));
            std::vector<std::string> key;  // blanks are read one way or the other
            for (const std::string& text : pattern.texts) key.push_back(without_spaces(text));
            Repeated& repeated = found[{*band, std::move(key)}];
            // The wording of the first page is kept; later ones may differ from it in their
            // blanks.
            if (!repeated.places.empty()) pattern.texts = std::move(repeated.texts);
            repeated.band = *band;
            repeated.texts = std::move(pattern.texts);
            repeated.places.push_back({p, i, std::move(pattern.numbers)});
        }
    std::vector<Repeated> result;
    for (auto& [key, repeated] : found)
        if (runs_through(repeated, pages.size()) && settle_numbers(repeated))
            result.push_back(std::move(repeated));
    // The first page either has all of it or nothing.
    const auto begins_first = [](const Repeated& r) { return r.places.front().page == 0; };
    if (std::ranges::any_of(result, begins_first)) std::erase_if(result, std::not_fn(begins_first));
    const auto box_of = [&](const Repeated& r) {
        return polygon_box(pages[r.places.front().page].lines[r.places.front().line].polygon);
    };
    std::ranges::stable_sort(result, {}, [&](const Repeated& r) { return box_of(r).y0; });
    return result;
}

Align place_of(const Box& box, float page_width) {
    const float center = box.center().x / page_width;
    return center < 0.4f ? Align::Left : center > 0.6f ? Align::Right : Align::Center;
}

// Uses the first occurrence alone. Its size is measured on the line, or else on the whole page, or
// else is 12 points; a run counts in half points, hence the doubling.
Paragraph make_paragraph(const Repeated& repeated, const Page& page, std::uint32_t paper_width) {
    const Line& line = page.lines[repeated.places.front().line];
    const Box box = polygon_box(line.polygon);
    const PrintSizes print(page, paper_width);
    const auto all = Box{0, 0, static_cast<float>(page.width), static_cast<float>(page.height)};
    const float points = print.size_in(box).value_or(print.size_in(all).value_or(12));
    const RunStyle style{.size = 2 * to_integer<std::uint32_t>(std::round(points)),
                         .bold = has_flag(line, flag::bold),
                         .italic = has_flag(line, flag::italic)};
    Paragraph paragraph;
    paragraph.align = place_of(box, static_cast<float>(page.width));
    paragraph.spacing = Spacing{};
    for (std::size_t i = 0; i < repeated.texts.size(); ++i) {
        std::string text = repeated.texts[i];
        // Number i - 1 stands before text i. With the first number as the page number, "Page 3 of
        // 12" becomes the runs "Page ", the page number, " of " and "12". Testing i > 0 first
        // keeps i - 1 from wrapping around.
        if (i > 0 && repeated.page_number == i - 1)
            paragraph.runs.push_back({style, PageNumber{}});
        else if (i > 0)
            text.insert(0, std::to_string(repeated.places.front().numbers[i - 1]));
        if (!text.empty()) paragraph.runs.push_back({style, std::move(text)});
    }
    return paragraph;
}

// Expects to be called from top to bottom, since it compares with the last paragraph only.
void add_paragraph(const Repeated& repeated, const Page& page, std::uint32_t paper_width,
                   RunningText& running) {
    const Box box = polygon_box(page.lines[repeated.places.front().line].polygon);
    const float twips = static_cast<float>(paper_width) / static_cast<float>(page.width);
    const bool at_top = repeated.band == Band::Top;
    auto& paragraphs = at_top ? running.header : running.footer;
    auto& distance = at_top ? running.header_distance : running.footer_distance;
    // A header is measured from the top of the page to the top of the line, a footer from the
    // bottom of the line to the bottom of the page.
    const float edge = at_top ? box.y0 : static_cast<float>(page.height) - box.y1;
    const auto own = to_integer<std::uint32_t>(std::max(edge, 0.0f) * twips);

    Paragraph paragraph = make_paragraph(repeated, page, paper_width);
    constexpr std::uint32_t same_row = 60;
    // The larger less the smaller, because unsigned numbers would wrap below zero.
    const std::uint32_t apart = std::max(own, distance) - std::min(own, distance);
    // A left and a right text at nearly the same distance share one paragraph, with a tab between
    // them. A row that has its tab takes no third text.
    if (!paragraphs.empty() && paragraphs.back().tabs.empty() && apart < same_row &&
        paragraphs.back().align == Align::Left && paragraph.align == Align::Right) {
        Paragraph& row = paragraphs.back();
        row.tabs.push_back({TabStop::Kind::Right, 0});
        row.runs.push_back({paragraph.runs.front().style, TabCharacter{}});
        std::ranges::move(paragraph.runs, std::back_inserter(row.runs));
        return;
    }
    // The first paragraph sets the distance; after that the line nearest to the edge of the paper
    // decides.
    distance = paragraphs.empty() ? own : std::min(own, distance);
    paragraphs.push_back(std::move(paragraph));
}

}  // namespace

RunningText take_running_text(std::span<Page> pages, std::span<const PageGeometry> geometry) {
    RunningText running;
    if (pages.size() < 2 || std::ranges::any_of(geometry, &PageGeometry::image_page)) return running;
    const std::vector<Repeated> found = find_repeated(pages);
    if (found.empty()) return running;

    std::vector<std::vector<std::size_t>> taken(pages.size());
    // One group can speak for all, since find_repeated leaves only groups that begin on the same
    // page.
    running.on_first_page = found.front().places.front().page == 0;
    for (const Repeated& repeated : found) {
        const std::size_t first = repeated.places.front().page;
        // There may be fewer geometries than pages; the default paper width stands in then.
        const std::uint32_t paper = first < geometry.size() ? geometry[first].width : PageGeometry{}.width;
        add_paragraph(repeated, pages[first], paper, running);
        if (repeated.page_number) running.first_number = static_cast<std::uint32_t>(repeated.first_number);
        for (const Occurrence& place : repeated.places) taken[place.page].push_back(place.line);
    }
    for (std::size_t p = 0; p < pages.size(); ++p) {
        // Erased from the last line to the first, because each erasure moves the lines behind it
        // and would spoil the larger indices.
        std::ranges::sort(taken[p], std::greater{});
        for (const std::size_t line : taken[p])
            pages[p].lines.erase(pages[p].lines.begin() + static_cast<std::ptrdiff_t>(line));
    }
    return running;
}

}  // namespace lumora::docx
