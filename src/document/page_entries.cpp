#include "document/page_entries.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "base/numbers.h"
#include "base/text.h"
#include "document/print/type_width.h"

namespace lumora::document {
namespace {

constexpr Margins usual_margins{1701, 1134, 850, 1134};
constexpr std::size_t samples_needed = 8;

// Wide margins would leave small paper without room.
std::int32_t capped(std::uint32_t side, std::int32_t margin) {
    return std::min(static_cast<std::int32_t>(side / 5), margin);
}

bool is_landscape(std::uint32_t width, std::uint32_t height) {
    return height < width;
}

// A run of scans of one orientation lies on one paper, however unevenly it was cut.
void join_papers(std::span<PageGeometry> geometry) {
    const PageGeometry* previous = nullptr;
    for (PageGeometry& paper : geometry) {
        if (paper.image_page || !paper.scanned) {
            previous = nullptr;
            continue;
        }
        if (previous &&
            is_landscape(previous->width, previous->height) == is_landscape(paper.width, paper.height)) {
            paper.margins = previous->margins;
            paper.width = previous->width;
            paper.height = previous->height;
        }
        previous = &paper;
    }
}

// Scanners cut each sheet a little differently. Papers next to a usual size have that, and a
// page on nearly the paper of the page before has the same.
void settle_paper_sizes(std::span<PageGeometry> geometry) {
    constexpr std::pair<std::uint32_t, std::uint32_t> usual[] = {
        {11906, 16838}, {16838, 23811}, {8391, 11906}, {12240, 15840}, {12240, 20160}};  // A4, A3, A5, US
    const auto fits = [](const PageGeometry& paper, std::uint32_t width, std::uint32_t height) {
        const auto near = [](std::uint32_t a, std::uint32_t b) {
            return std::abs(static_cast<float>(a) - static_cast<float>(b)) <= 0.02f * static_cast<float>(b);
        };
        return near(paper.width, width) && near(paper.height, height);
    };
    const PageGeometry* previous = nullptr;
    for (PageGeometry& paper : geometry) {
        if (paper.image_page) {
            previous = nullptr;
            continue;
        }
        if (previous && fits(paper, previous->width, previous->height)) {
            paper.width = previous->width;
            paper.height = previous->height;
        }
        for (const auto& [short_side, long_side] : usual) {
            const auto [width, height] = is_landscape(paper.width, paper.height)
                                             ? std::pair(long_side, short_side)
                                             : std::pair(short_side, long_side);
            if (!fits(paper, width, height)) continue;
            paper.width = width;
            paper.height = height;
        }
        previous = &paper;
    }
}

struct MarginSamples {
    std::vector<float> left, top, right, bottom;  // shares of the page's side; `bottom`: of full pages
    std::vector<float> ends_left, ends_right;     // of all print
    bool any_full = false;                        // the text goes on on another page
    bool ends_in_table = false;                   // a full page did
    float last_bottom = 1;                        // the least of pages that nothing goes on from
};

bool is_print(const Line& line) {
    return line.score >= 0.7f && count_letters(line.text) >= 5;
}

// Pixels an em, from how wide the line is.
float print_size(const Line& line) {
    return polygon_box(line.polygon).width() / line_width_in_ems(line);
}

float usual_print_size(const Page& page) {
    std::vector<float> sizes;
    for (const Line& line : page.lines)
        if (is_print(line)) sizes.push_back(print_size(line));
    return percentile(std::move(sizes), 0.5);
}

// Where the lines of newspaper columns begin and end: as many as there are full lines on a usual page
// share the outer edges. In pixels.
std::optional<Box> outer_column_edges(const Page& page) {
    constexpr std::size_t fewest = 12;
    const auto width = static_cast<float>(page.width);
    std::vector<float> left, right;
    for (const Line& line : page.lines) {
        if (!is_print(line)) continue;
        const Box box = polygon_box(line.polygon);
        if (box.x0 < 0.25f * width) left.push_back(box.x0);
        if (box.x1 > 0.75f * width) right.push_back(box.x1);
    }
    const auto at_edge = [&](const std::vector<float>& places, float edge) {
        return std::ranges::count_if(places, [&](float x) { return std::abs(x - edge) < 0.008f * width; });
    };
    if (left.size() < fewest || right.size() < fewest) return std::nullopt;
    const Box edges{percentile(left, 0.3), 0, percentile(right, 0.7), 0};
    const bool shared =
        2 * at_edge(left, edges.x0) >= std::ssize(left) && 2 * at_edge(right, edges.x1) >= std::ssize(right);
    return shared ? std::optional(edges) : std::nullopt;
}

// Gives the room below the text, as a share of the paper. Its height counts, not that of the scan, which may
// be cut a little differently.
float sample_margins(const Page& page, const PageGeometry& paper, MarginSamples& samples) {
    const auto width = static_cast<float>(page.width);
    const float height = width * static_cast<float>(paper.height) / static_cast<float>(paper.width);
    float top = 1, bottom = 0;
    const auto add = [&](const Box& box, std::size_t weight) {
        const float left = box.x0 / width, right = 1 - box.x1 / width;
        if (left >= 0.01f && left <= 0.25f && right >= 0.01f && right <= 0.25f) {
            samples.left.insert(samples.left.end(), weight, left);
            samples.right.insert(samples.right.end(), weight, right);
        }
        top = std::min(top, box.y0 / height);
        bottom = std::max(bottom, box.y1 / height);
    };
    const float usual_size = usual_print_size(page);
    Box print{width, 0, 0, 0};
    for (const Line& line : page.lines) {
        const Box box = polygon_box(line.polygon);
        if (box.width() >= 0.46f * width && count_characters(line.text) >= 18) add(box, 1);
        if (!is_print(line)) continue;
        print = {std::min(print.x0, box.x0), 0, std::max(print.x1, box.x1), 0};
        bottom = std::max(bottom, box.y1 / height);
        // Above the text there can be a stamp in small print.
        if (print_size(line) >= 0.8f * usual_size) top = std::min(top, box.y0 / height);
    }
    if (const auto edges = outer_column_edges(page); edges && samples.left.size() < samples_needed)
        add({edges->x0, top * height, edges->x1, bottom * height}, samples_needed);
    // A wide table says as much as a page of full lines.
    for (const lumora::Table& table : page.tables)
        if (const Box box = polygon_box(table.polygon); box.width() >= 0.7f * width) {
            add(box, samples_needed);
            samples.ends_in_table |= box.y1 / height > 0.8f;
        }
    if (print.x0 < print.x1) {
        samples.ends_left.push_back(print.x0 / width);
        samples.ends_right.push_back(1 - print.x1 / width);
    }
    if (top > 0.01f && top < 1) samples.top.push_back(top);
    if (bottom < 0.99f && top > 0.01f && bottom - top > 0.68f) samples.bottom.push_back(1 - bottom);
    return 1 - bottom;
}

std::int32_t to_margin(float share, std::uint32_t side) {
    const float limited = clamp_to(share, 0.025f, 0.17f);
    return std::max(360, to_integer<std::int32_t>(std::round(limited * static_cast<float>(side) / 60)) * 60);
}

// A fifth of the pages may have text further out.
std::int32_t learnt_margin(const std::vector<float>& samples, std::uint32_t side) {
    return to_margin(percentile(samples, 0.2), side);
}

// The fullest page shows how far down text may go. With less than a line more no page ends later
// than on paper, and slight differences do not push a line over, nor two of a paragraph.
std::int32_t bottom_of_full_pages(const MarginSamples& samples, std::uint32_t height) {
    constexpr float table_slack = 60, text_slack = 200, some_lines = 900;
    const float fullest = std::ranges::min(samples.bottom) * static_cast<float>(height);
    // What does not fit on a last page would get one of its own.
    const bool last_is_full = samples.last_bottom * static_cast<float>(height) < fullest + some_lines;
    const float slack = samples.ends_in_table && !last_is_full ? table_slack : text_slack;
    return to_integer<std::int32_t>(std::round(fullest - slack));
}

Margins learn_margins(const MarginSamples& samples, const PageGeometry& paper) {
    constexpr std::int32_t least = 360;
    Margins margins = paper.margins.value_or(usual_margins);
    if (samples.left.size() >= samples_needed) {
        margins.left = learnt_margin(samples.left, paper.width);
        margins.right = learnt_margin(samples.right, paper.width);
    } else if (!samples.ends_left.empty()) {  // short lines only show how much room there is at least
        margins.left = std::min(margins.left, learnt_margin(samples.ends_left, paper.width));
        margins.right = std::min(margins.right, learnt_margin(samples.ends_right, paper.width));
    }
    if (!samples.top.empty()) margins.top = learnt_margin(samples.top, paper.height);
    if (samples.bottom.size() >= 2 || (samples.any_full && !samples.bottom.empty())) {
        margins.bottom = bottom_of_full_pages(samples, paper.height);
    } else if (!samples.bottom.empty()) {
        // One page alone only shows that there is room; that much there must be here too, and
        // some more, since its last line must not run over.
        margins.bottom = std::min(learnt_margin(samples.bottom, paper.height), margins.bottom) - 420;
    }
    margins.bottom = std::max(margins.bottom, least);
    return margins;
}

}  // namespace

void turn_papers(std::span<const Page> pages, std::span<PageGeometry> geometry) {
    for (std::size_t i = 0; i < std::min(pages.size(), geometry.size()); ++i) {
        const Page& page = pages[i];
        PageGeometry& paper = geometry[i];
        const bool known = page.width != 0 && page.height != 0 && page.width != page.height;
        const bool may_turn = !paper.image_page && (paper.scanned || page.orientation % 180 != 0);
        if (known && may_turn &&
            is_landscape(page.width, page.height) != is_landscape(paper.width, paper.height))
            std::swap(paper.width, paper.height);
    }
}

void derive_page_margins(std::span<const Page> pages, std::span<PageGeometry> geometry) {
    join_papers(geometry);
    settle_paper_sizes(geometry);
    using Paper =
        std::tuple<std::uint32_t, std::uint32_t, std::int32_t, std::int32_t, std::int32_t, std::int32_t>;
    const auto key_of = [](const PageGeometry& paper) {
        const Margins m = paper.margins.value_or(Margins{-1, -1, -1, -1});
        return Paper(paper.width, paper.height, m.left, m.top, m.right, m.bottom);
    };
    std::map<Paper, MarginSamples> samples;
    for (std::size_t i = 0; i < std::min(pages.size(), geometry.size()); ++i) {
        const Page& page = pages[i];
        const PageGeometry& paper = geometry[i];
        if (paper.image_page || page.width == 0 || page.height == 0) continue;
        if (is_landscape(page.width, page.height) != is_landscape(paper.width, paper.height)) continue;
        MarginSamples& own = samples[key_of(paper)];
        const float bottom = sample_margins(page, paper, own);
        const bool is_last = i + 1 >= geometry.size() || key_of(geometry[i + 1]) != key_of(paper);
        if (is_last) own.last_bottom = std::min(own.last_bottom, bottom);
        own.any_full |= !is_last;
    }
    for (PageGeometry& paper : geometry)
        if (const auto found = samples.find(key_of(paper)); found != samples.end())
            paper.margins = learn_margins(found->second, paper);
        else
            paper.margins.reset();
}

Margins usable_margins(const PageGeometry& paper) {
    const Margins& m = paper.margins ? *paper.margins : usual_margins;
    return {capped(paper.width, m.left), capped(paper.height, m.top), capped(paper.width, m.right),
            capped(paper.height, m.bottom)};
}

std::uint32_t text_width(std::uint32_t page_width, const std::optional<Margins>& margins) {
    const Margins& m = margins ? *margins : usual_margins;
    return page_width - static_cast<std::uint32_t>(capped(page_width, m.left) + capped(page_width, m.right));
}

std::vector<PageEntry> make_page_entries(std::span<const Page> pages, std::span<const PageGeometry> geometry,
                                         std::vector<layout::SynthesizedPage> synthesized) {
    std::vector<PageEntry> entries;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        PageEntry entry;
        entry.blocks = std::move(synthesized[i].blocks);
        entry.frames = std::move(synthesized[i].frames);
        entry.page = &pages[i];
        entry.position = i;
        entry.paper = geometry[i];
        if (entry.blocks.empty() && pages[i].status != PageStatus::Done && !entry.paper.image_page) continue;
        if (!entries.empty()) {
            const PageEntry& previous = entries.back();
            entry.continues = entry.paper.follows_previous && previous.position + 1 == i;
            entry.page_break = !entry.continues && entry.same_paper(previous) && !entry.paper.image_page &&
                               !previous.paper.image_page;
        }
        entries.push_back(std::move(entry));
    }
    return entries;
}

bool ends_section(std::span<const PageEntry> entries, std::size_t i) {
    if (i + 1 >= entries.size()) return false;
    const PageEntry& next = entries[i + 1];
    return !next.same_paper(entries[i]) || entries[i].paper.image_page || next.paper.image_page;
}

}  // namespace lumora::document
