/*
 * Moves running heads and feet out of the pages into a RunningText. take_running_text gets them
 * from find_repeated or, for one page, from find_on_one_page. If these find nothing, it tries
 * find_parts for annexes that count on their own, and then the leading pages that lie the same
 * way. add_line turns each result into a line of the header or footer, measured on the page where
 * it first stands. The lines are erased from the pages last, because the places point to them by
 * index.
 */
#include "document/running_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "document/print/print_size.h"
#include "document/repeated_text.h"
#include "store/line_flags.h"

namespace lumora::document {
namespace {

std::uint32_t paper_width(std::span<const PageGeometry> geometry, std::size_t page) {
    // geometry may have fewer entries than there are pages, or none at all; such pages get the
    // default width.
    return page < geometry.size() ? geometry[page].width : PageGeometry{}.width;
}

// How many pages lie like the first: a letter before its annex.
std::size_t count_first_pages(std::span<const Page> pages) {
    const auto lies = [](const Page& page) { return page.width > page.height; };
    // Stops at the first page that lies the other way. If there is none, the result is the number
    // of pages.
    const auto other =
        std::ranges::find_if(pages, [&](const Page& page) { return lies(page) != lies(pages.front()); });
    return static_cast<std::size_t>(other - pages.begin());
}

// The number alone in the margin: "2", "- 2 -".
std::optional<Occurrence> find_lone_number(const Page& page, std::size_t p, Band band) {
    constexpr float widest = 0.1f;
    std::optional<Occurrence> found;
    for (std::size_t i = 0; i < page.lines.size(); ++i) {
        const Line& line = page.lines[i];
        if (margin_band(page, line, widest) != band || is_blank(line.text)) continue;
        Pattern pattern = read_pattern(trim(line.text));
        const bool bare = std::ranges::all_of(pattern.texts, [](const std::string& text) {
            return text.find_first_not_of(" -–") == text.npos;
        });
        // A second narrow line in this margin, number or not, means the page has no lone number,
        // whichever of the two comes first.
        if (found || pattern.numbers.size() != 1 || !bare) return std::nullopt;
        found = Occurrence{p, i, std::move(pattern.numbers)};
    }
    return found;
}

// A letter and its annexes in one file: each counts its pages from 1, which bears no number, and a new one
// begins where the paper is turned.
struct Parts {
    Repeated numbers;
    std::vector<std::size_t> begins;  // but for the first page
};

std::optional<Parts> find_parts(std::span<const Page> pages, Band band) {
    const auto lies = [&](std::size_t p) { return pages[p].width > pages[p].height; };
    Parts parts{{.band = band, .texts = {"", ""}, .page_number = 0}, {}};
    std::size_t start = 0, missing = 0;
    // Take pages with no number, 2, none, 2, 3 and the paper turned from index 2 on: index 1
    // expects 1 - 0 + 1 = 2, index 2 begins a part, and index 4 expects 4 - 2 + 1 = 3. A page with
    // a number begins no part, even if the paper turns there.
    for (std::size_t p = 1; p < pages.size(); ++p) {
        std::optional<Occurrence> place = find_lone_number(pages[p], p, band);
        if (!place && lies(p) != lies(p - 1)) {
            parts.begins.push_back(start = p);
        } else if (!place) {
            ++missing;
        } else {
            // One number out of step refuses this band for the whole file.
            if (parse_unsigned(place->numbers[0]) != p - start + 1) return std::nullopt;
            parts.numbers.places.push_back(std::move(*place));
        }
    }
    const std::vector<Occurrence>& places = parts.numbers.places;
    // The last number must come after the start of the first annex; otherwise the letter alone is
    // counted. One page may lack its number for every three that have it, not counting those that
    // begin a part.
    const bool annex_counts =
        !parts.begins.empty() && !places.empty() && places.back().page > parts.begins[0];
    if (!annex_counts || 3 * missing > places.size() || find_lone_number(pages[0], 0, band))
        return std::nullopt;
    return parts;
}

layout::Alignment place_of(const Box& box, float page_width) {
    using enum layout::Alignment;
    const float center = box.center().x / page_width;
    return center < 0.4f ? Left : center > 0.6f ? Right : Center;
}

RunningLine make_line(const Repeated& repeated, const Page& page, std::uint32_t paper_width) {
    const Line& line = page.lines[repeated.places.front().line];
    const Box box = polygon_box(line.polygon);
    const PrintSizes print(page, paper_width);
    const auto all = Box{0, 0, static_cast<float>(page.width), static_cast<float>(page.height)};
    // The size of the line, else that of the page, else 12 points. It is rounded to whole points
    // before it is doubled to half-points.
    const float points = print.size_in(box).value_or(print.size_in(all).value_or(12));
    RunningLine running{.text = repeated.texts[0],
                        .number_at = {},
                        .font_size = 2 * to_integer<std::uint32_t>(std::round(points)),
                        .bold = has_flag(line, flag::bold),
                        .italic = has_flag(line, flag::italic),
                        .place = place_of(box, static_cast<float>(page.width))};
    // For "Trang 7/9– Đề 132" the 7 is left out and number_at becomes 6, the length of "Trang ",
    // so the text is "Trang /9– Đề 132". The other numbers are put back as the first place has
    // them.
    for (std::size_t i = 1; i < repeated.texts.size(); ++i) {
        if (repeated.page_number == i - 1)
            running.number_at = running.text.size();
        else
            running.text += repeated.places.front().numbers[i - 1];
        running.text += repeated.texts[i];
    }
    return running;
}

void add_line(const Repeated& repeated, const Page& page, std::uint32_t paper_width, RunningText& running) {
    const Box box = polygon_box(page.lines[repeated.places.front().line].polygon);
    const float twips = static_cast<float>(paper_width) / static_cast<float>(page.width);
    const bool at_top = repeated.band == Band::Top;
    auto& rows = at_top ? running.header : running.footer;
    auto& distance = at_top ? running.header_distance : running.footer_distance;
    const float edge = at_top ? box.y0 : static_cast<float>(page.height) - box.y1;
    // A page 2000 wide on paper of 12000 twips has 6 twips to the unit, so an edge of 100 gives
    // 600. A box that reaches past the edge counts as 0.
    const auto own = to_integer<std::uint32_t>(std::max(edge, 0.0f) * twips);

    RunningLine line = make_line(repeated, page, paper_width);
    constexpr std::uint32_t same_row = 60;
    const std::uint32_t apart = std::max(own, distance) - std::min(own, distance);
    // Compares the enum's values, so it depends on their order. Two centered lines at one height
    // get a row each, and lines must arrive from left to right to share one.
    if (!rows.empty() && apart < same_row && rows.back().back().place < line.place) {
        rows.back().push_back(std::move(line));
        return;
    }
    distance = rows.empty() ? own : std::min(own, distance);
    rows.push_back({std::move(line)});
}

}  // namespace

RunningText take_running_text(std::span<Page> pages, std::span<const PageGeometry> geometry) {
    RunningText running;
    if (pages.empty() || std::ranges::any_of(geometry, &PageGeometry::image_page)) return running;
    std::vector<Repeated> found =
        pages.size() == 1 ? find_on_one_page(pages.front(), paper_width(geometry, 0)) : find_repeated(pages);
    running.page_count = pages.size();
    // found is looked at again for each band, so once the head has given parts the foot is not
    // tried.
    for (const Band band : {Band::Top, Band::Bottom})
        if (auto parts = found.empty() ? find_parts(pages, band) : std::nullopt) {
            found.push_back(std::move(parts->numbers));
            running.parts = std::move(parts->begins);
        }
    // These pages start at index 0 as well, so places found among them hold for the whole file.
    if (const std::size_t first = count_first_pages(pages); found.empty() && first > 1) {
        found = find_repeated(pages.first(first));
        running.page_count = first;
    }
    if (found.empty()) return running;

    std::vector<std::vector<std::size_t>> taken(pages.size());
    running.on_first_page = found.front().places.front().page == 0;
    for (const Repeated& repeated : found) {
        const std::size_t first = repeated.places.front().page;
        add_line(repeated, pages[first], paper_width(geometry, first), running);
        if (repeated.page_number) running.first_number = static_cast<std::uint32_t>(repeated.first_number);
        for (const Occurrence& place : repeated.places) taken[place.page].push_back(place.line);
    }
    for (std::size_t p = 0; p < pages.size(); ++p) {
        // From the highest index down, so that erasing a line doesn't shift those still to go.
        std::ranges::sort(taken[p], std::greater{});
        for (const std::size_t line : taken[p])
            pages[p].lines.erase(pages[p].lines.begin() + static_cast<std::ptrdiff_t>(line));
    }
    return running;
}

}  // namespace lumora::document
