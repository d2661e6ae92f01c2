/*
 * Takes printed page numbers out of the lines of the pages, in place. The pages are cut into runs
 * that follow one another in the source, and each run is judged on its own. Narrow lines in the
 * top or bottom margin that parse as numbers form groups in which the number rises with the page.
 * The believable groups then compete for the pages, and only the lines of the winners are erased;
 * where the claims are disputed, the lines stay.
 */
#include "document/page_numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <set>

#include "base/text.h"

namespace lumora::document {
namespace {

constexpr std::uint32_t largest_page_number = 5000;
constexpr std::uint32_t largest_lone_number = 999;  // a larger one alone is rather a year

constexpr float widest_number = 0.28f;  // of the page

struct PrintedNumber {
    std::uint32_t value = 0;
    bool prefixed = false;  // "Trang 2"
};

std::optional<std::uint32_t> parse_number(std::string_view text) {
    text = trim(text);
    if (text.starts_with('+')) text.remove_prefix(1);
    if (text.starts_with("00")) return std::nullopt;  // of a receipt, an exam paper
    std::uint32_t value = 0;
    // Parsing stops at the first character that is no digit, so it has to reach the end of the
    // text: "12a" is refused. A value too large for 32 bits comes back as an error.
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

// Takes off one pair of marks around the number.
std::string_view unwrap(std::string_view text) {
    constexpr std::pair<std::string_view, std::string_view> marks[] = {
        {"-", "-"}, {"–", "–"}, {"—", "—"}, {"[", "]"}, {"(", ")"}};
    // Without the test of the length, a lone "-" would match as both marks, and the length of what
    // is left would wrap below zero.
    for (const auto& [open, close] : marks)
        if (text.size() >= open.size() + close.size() && text.starts_with(open) && text.ends_with(close))
            return trim(text.substr(open.size(), text.size() - open.size() - close.size()));
    return text;
}

std::optional<PrintedNumber> parse_page_number(std::string_view line) {
    // `text` only views into this string, which therefore has to live until the end of the
    // function.
    const std::string lower = to_lower(trim(line));
    std::string_view text = lower;
    PrintedNumber number;
    for (const std::string_view word : {"trang", "page"}) {
        if (!text.starts_with(word)) continue;
        number.prefixed = true;
        text = trim(text.substr(word.size()));
        while (text.starts_with(':')) text.remove_prefix(1);
        text = trim(text);
        break;
    }
    text = unwrap(text);
    for (const std::string_view separator : {"/", " of ", " trên "}) {
        const std::size_t at = text.find(separator);
        if (at == text.npos) continue;
        const auto value = parse_number(text.substr(0, at)),
                   total = parse_number(text.substr(at + separator.size()));
        // What stands behind the first separator must be a plain number too, and no smaller than
        // the value: "3/10" gives 3, while "12/5" and "3/12/2020" are refused.
        if (!value || !total || *total < *value) return std::nullopt;
        number.value = *value;
        return number;
    }
    const auto value = parse_number(text);
    if (!value) return std::nullopt;
    number.value = *value;
    return number;
}

// A number in a table, a figure or a seal belongs to that content, even where it stands in the
// margin of the page.
bool inside_other_content(const Page& page, Point center) {
    for (const lumora::Table& table : page.tables)
        if (polygon_contains(table.polygon, center)) return true;
    for (const LayoutRegion& region : page.layout_regions) {
        const bool other = region.role == LayoutRole::Table || region.role == LayoutRole::Figure ||
                           region.role == LayoutRole::Seal;
        if (other && polygon_contains(region.polygon, center)) return true;
    }
    return false;
}

struct Candidate {
    std::size_t page = 0;  // in the run
    std::size_t line = 0;
    PrintedNumber number;
    bool own_place = false;  // the page's place in the source file
};

using Group = std::vector<Candidate>;  // numbers that rise by one a page, in one margin

std::set<std::size_t> pages_of(const Group& group) {
    std::set<std::size_t> pages;
    for (const Candidate& candidate : group) pages.insert(candidate.page);
    return pages;
}

// Counts pages, not candidates: the same number printed twice in one margin of a page must not
// pass for a series over two pages.
std::size_t count_pages(const Group& group) {
    return pages_of(group).size();
}

std::size_t count_prefixes(const Group& group) {
    return static_cast<std::size_t>(
        std::ranges::count_if(group, [](const Candidate& c) { return c.number.prefixed; }));
}

// "189, 259," above "309" in the last column of an index.
bool ends_a_line(const Page& page, const Candidate& candidate) {
    const Line& number = page.lines[candidate.line];
    const Line* above = find_neighbour(page, number, Band::Bottom);
    const Box own = polygon_box(number.polygon);
    return above && above->text.ends_with(',') && own.y0 - polygon_box(above->polygon).y1 < own.height();
}

// One prefix anywhere in the group is enough, or a first number that equals the page's place in
// the source. Otherwise two pages or more must carry the series without being copies of one form,
// and a number on a single page has to meet the stricter tests at the end. The group must not be
// empty; strip_run makes each one together with its first candidate.
bool is_believable(const Group& group, std::span<const Page> run) {
    const std::size_t run_length = run.size();
    if (count_prefixes(group) >= 1 || group.front().own_place) return true;
    if (count_pages(group) >= 2) {  // the numbers of receipts rise as well
        std::vector<const Page*> pages;
        for (const std::size_t page : pages_of(group)) pages.push_back(&run[page]);
        return !repeat_one_form(pages);
    }
    const Candidate& first = group.front();
    const bool only_page = run_length == 1;
    // In a run of two pages the first may be a title without a number: a lone "7" on the second
    // page can count, a lone "1" there cannot.
    const bool all_but_the_first =
        first.page == 1 && run_length == count_pages(group) + 1 && first.number.value > 1;
    return (only_page || all_but_the_first) && first.number.value <= largest_lone_number &&
           !ends_a_line(run[first.page], first);
}

void strip_run(std::span<Page> run) {
    std::map<std::pair<std::int64_t, Band>, Group> groups;
    for (std::size_t p = 0; p < run.size(); ++p)
        for (std::size_t i = 0; i < run[p].lines.size(); ++i) {
            const auto band = margin_band(run[p], run[p].lines[i], widest_number);
            const auto number = band ? parse_page_number(run[p].lines[i].text) : std::nullopt;
            if (!number || number->value == 0 || number->value > largest_page_number) continue;
            // The number less the page's position stays the same while both rise by one: 5, 6, 7
            // on pages 0, 1, 2 all fall under 5. It is signed since "3" on page 5 gives -2.
            groups[{std::int64_t{number->value} - static_cast<std::int64_t>(p), *band}].push_back(
                {p, i, *number, number->value == run[p].index + 1});
        }
    std::vector<const Group*> believable;
    for (const auto& [key, group] : groups)
        if (is_believable(group, run)) believable.push_back(&group);
    // The number of pages decides first, prefixes only between groups with as many pages.
    const auto rank = [](const Group* group) {
        return std::pair(count_pages(*group), count_prefixes(*group));
    };
    // Best first, which also puts groups of equal rank next to each other; the loop below takes
    // them one rank at a time.
    std::ranges::stable_sort(believable, std::greater{}, rank);

    // An annex begins to count anew, so several groups may be right; but a page has one
    // number, and where two groups are as good neither counts.
    std::set<std::size_t> settled;
    std::vector<Candidate> found;
    for (auto group = believable.begin(); group != believable.end();) {
        const auto end = std::find_if(group, believable.end(),
                                      [&](const Group* other) { return rank(other) != rank(*group); });
        std::map<std::size_t, std::size_t> claims;
        for (auto g = group; g != end; ++g)
            for (const std::size_t page : pages_of(**g)) ++claims[page];
        for (auto g = group; g != end; ++g) {
            // A group is taken whole or not at all: one page that is also claimed at the same
            // rank, or was claimed at a better one, rules out all its lines.
            const bool alone = std::ranges::all_of(pages_of(**g), [&](std::size_t page) {
                return claims[page] == 1 && !settled.contains(page);
            });
            if (alone) found.insert(found.end(), (*g)->begin(), (*g)->end());
        }
        // Pages of groups that were turned down are settled as well, or a weaker group could win a
        // page that two better ones dispute.
        for (const auto& [page, count] : claims) settled.insert(page);
        group = end;
    }
    // From the back, so that the places of the others stay right.
    std::ranges::sort(found, std::greater{}, &Candidate::line);
    for (const Candidate& c : found)
        run[c.page].lines.erase(run[c.page].lines.begin() + static_cast<std::ptrdiff_t>(c.line));
}

}  // namespace

std::optional<Band> margin_band(const Page& page, const Line& line, float widest) {
    if (page.width == 0 || page.height == 0) return std::nullopt;
    const auto width = static_cast<float>(page.width), height = static_cast<float>(page.height);
    const Point center = polygon_center(line.polygon);
    if (!Box{0, 0, width, height}.contains(center)) return std::nullopt;
    // Margins are as high on a page that lies on its side.
    const float upright = std::max(width, height);
    // On a page of 1000 by 1400 the centre must lie above 105 or below 1260; on one of 1400 by
    // 1000, above 105 or below 860.
    const bool top = center.y < 0.075f * upright;
    if (!top && height - center.y >= 0.1f * upright) return std::nullopt;
    const Box box = polygon_box(line.polygon);
    // Put as a negation so that a width that is not a number is refused too.
    if (!(box.width() > 0 && box.width() <= widest * width)) return std::nullopt;
    if (!(box.height() > 0 && box.height() <= 0.035f * height)) return std::nullopt;
    if (inside_other_content(page, center)) return std::nullopt;
    return top ? Band::Top : Band::Bottom;
}

// The next text towards the middle of the page, above or below the line.
const Line* find_neighbour(const Page& page, const Line& line, Band band) {
    const Box own = polygon_box(line.polygon);
    const Line* nearest = nullptr;
    float least = 0;
    for (const Line& other : page.lines) {
        const Box box = polygon_box(other.polygon);
        const float way =
            band == Band::Top ? box.center().y - own.center().y : own.center().y - box.center().y;
        // The line itself is passed over here, being no way off from itself, and so is text in the
        // same row or in another column. If nothing is left the result is null.
        const bool beside = way < 0.5f * own.height() || !(shared_length(own.x0, own.x1, box.x0, box.x1) > 0);
        if (beside || (nearest && way >= least)) continue;
        nearest = &other;
        least = way;
    }
    return nearest;
}

bool repeat_one_form(std::span<const Page* const> pages) {
    constexpr std::size_t fewest_lines = 2, fewest_letters = 6, least_share = 8;  // one line in eight
    constexpr float near = 0.05f;                                                 // of the page's height
    const auto height_of = [](const Page& page, const Line& line) {
        return polygon_center(line.polygon).y / static_cast<float>(std::max<std::uint64_t>(page.height, 1));
    };
    if (pages.size() < 2) return false;
    std::vector<const Line*> shared;
    // Lines in the margins are left out, since running heads repeat on pages that are no forms.
    for (const Line& line : pages[0]->lines)
        if (count_letters(line.text) >= fewest_letters && !margin_band(*pages[0], line, 1))
            shared.push_back(&line);
    // Fixed before lines drop out: 40 lines on the first page ask for 5 in common, 10 lines for 2.
    const std::size_t least = std::max(fewest_lines, shared.size() / least_share);
    for (const Page* page : pages.subspan(1)) {
        // Keeps the lines of the first page that each page so far repeats, with exactly the same
        // text at nearly the same height.
        std::erase_if(shared, [&](const Line* line) {
            return std::ranges::none_of(page->lines, [&](const Line& other) {
                return other.text == line->text &&
                       std::fabs(height_of(*page, other) - height_of(*pages[0], *line)) < near;
            });
        });
        if (shared.size() < least) return false;
    }
    return true;
}

void strip_running_page_numbers(std::span<Page> pages, std::span<const PageGeometry> geometry) {
    const auto is_picture = [&](std::size_t p) { return p < geometry.size() && geometry[p].image_page; };
    const auto goes_on = [&](std::size_t p) {
        if (p < geometry.size()) return !geometry[p].image_page && geometry[p].follows_previous;
        // Without geometry the places in the source decide. The loop below asks from the second
        // page of a run on, so there is a page before.
        return pages[p].index == pages[p - 1].index + 1;
    };
    for (std::size_t start = 0; start < pages.size();) {
        std::size_t end = start + 1;
        // A page written as a picture keeps its lines and stands alone; a run also ends before it.
        if (!is_picture(start)) {
            while (end < pages.size() && goes_on(end)) ++end;
            strip_run(pages.subspan(start, end - start));
        }
        start = end;
    }
}

}  // namespace lumora::document
