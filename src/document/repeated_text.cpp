/*
 * Finds the lines in the top and bottom margins that run through a document, such as a journal's
 * name, and leaves out those that belong to the text. find_repeated groups margin lines by their
 * words without the numbers. Each group passes runs_through, settle_numbers and belongs_to_text in
 * this order, because the first may add places and the second sets the first_number that the third
 * reads. drop_parts_of_text then judges the rest together. find_on_one_page has no other page to
 * compare with and weighs room, print size and the shape of the number. Places refer to lines by
 * index, so the pages must not change in between.
 */
#include "document/repeated_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "document/print/print_size.h"
#include "wording/official_text.h"

namespace lumora::document {
namespace {

using Pages = std::span<const Page>;

const Line& line_at(Pages pages, const Occurrence& place) {
    return pages[place.page].lines[place.line];
}

bool ends_with_page_word(std::string_view text) {
    std::string lower = to_lower(trim(text));
    // The colon may have a blank before it: "Trang :" becomes "trang " here, which is why the text
    // is trimmed once more below.
    if (lower.ends_with(':')) lower.pop_back();
    return std::ranges::any_of(std::initializer_list<std::string_view>{"trang", "page"},
                               [&](std::string_view word) { return trim(lower).ends_with(word); });
}

// Whether a number may be that of the page by what stands around it: "- 2 -", "Trang 2 - Đề 132",
// "2/15". The numbers of receipts and letters rise from page to page as well.
bool may_count_pages(const Repeated& repeated, std::size_t number) {
    constexpr std::size_t most_digits = 3;  // four are rather a year
    const std::vector<std::string>& texts = repeated.texts;
    if (ends_with_page_word(texts[number])) return true;
    const auto has_letters = [](std::string_view text) { return count_letters(text) > 0; };
    const auto is_long = [](const std::string& digits) { return digits.size() > most_digits; };
    // Places are in page order, so a rising number is longest at the last one. Without the page
    // word, a run from 998 to 1001 is refused.
    const std::vector<std::string>& numbers = repeated.places.back().numbers;
    // Without the page word only the first number qualifies, with no letters before it: "Số phiếu:
    // 124" fails by its letters, "00124" by its length and "007" by its zeros.
    if (number > 0 || has_letters(texts[0]) || is_long(numbers[0]) || numbers[0].starts_with("00"))
        return false;
    if (numbers.size() == 1) return !has_letters(texts[1]);
    // A total may follow the slash, as in "2/15". With a second slash it reads as a date, and with
    // a long second number as a month and year, like "2/2024".
    return trim(texts[1]) == "/" && !trim(texts[2]).starts_with('/') && !is_long(numbers[1]);
}

// Whether the numbers stay as they are but for one that counts the pages.
bool settle_numbers(Repeated& repeated) {
    const Occurrence& first = repeated.places.front();
    const auto stays = [&](std::size_t i) {
        return std::ranges::all_of(
            repeated.places, [&](const Occurrence& place) { return place.numbers[i] == first.numbers[i]; });
    };
    // Goes by the distance between pages, not by the count of places, so pages without the number
    // do no harm: 2 on page index 1 asks for 4 on index 3.
    const auto rises = [&](std::size_t i) {
        const auto start = parse_unsigned(first.numbers[i]);
        return start && std::ranges::all_of(repeated.places, [&](const Occurrence& place) {
                   return parse_unsigned(place.numbers[i]) == *start + (place.page - first.page);
               });
    };
    // With "Trang 7/9– Đề 132" on the first of three pages, 7 goes on to 8 and 9 and becomes the
    // page number, while 9 and 132 stay. A second number that changes is refused. A single place
    // can't show that a number stays, so there its one number must count the pages.
    for (std::size_t i = 0; i < first.numbers.size(); ++i) {
        if (repeated.places.size() > 1 && stays(i)) continue;
        if (repeated.page_number || !may_count_pages(repeated, i) || !rises(i)) return false;
        repeated.page_number = i;
        // The number that page index 0 would have: 2 on index 1 gives 1. It is signed because 2 on
        // index 3 gives -1, which the return refuses. Texts without a page number keep the default
        // 1 and pass.
        repeated.first_number = static_cast<std::int64_t>(*parse_unsigned(first.numbers[i])) -
                                static_cast<std::int64_t>(first.page);
    }
    return repeated.first_number >= 0;
}

// Nothing but the number of the page: "2", "Trang 2", "Trang 2/15".
bool is_page_number(const Repeated& repeated) {
    const std::vector<std::string>& texts = repeated.texts;
    const std::vector<Occurrence>& places = repeated.places;
    // Two texts mean at least one number, which may_count_pages needs before it reads numbers[0].
    if (texts.size() < 2 || !may_count_pages(repeated, 0)) return false;
    // The same 7 on three pages counts nothing. A single place can't show a change and is given
    // the benefit of the doubt.
    const bool changes = places.size() == 1 || places.front().numbers[0] != places.back().numbers[0];
    return changes && count_words(texts[0]) <= 1 &&
           std::all_of(texts.begin() + 1, texts.end(),
                       [](const std::string& text) { return count_letters(text) == 0; });
}

// Whether the texts are the same but for a letter or two next to each other.
bool is_misread(const std::vector<std::string>& a, const std::vector<std::string>& b) {
    constexpr std::ptrdiff_t most_letters = 2, fewest_same = 6;
    const auto letters = [](const std::vector<std::string>& texts) {
        std::string joined;
        // The '0' marks the end of each text. The texts themselves hold no digits, so a number
        // that stands elsewhere among the same words makes a difference too.
        for (const std::string& text : texts) (joined += without_spaces(text)) += '0';
        return to_utf32(joined);
    };
    // As many texts means as many numbers, so settle_numbers can index those of an added place.
    if (a.size() != b.size()) return false;
    std::u32string x = letters(a), y = letters(b);
    // Each round cuts the common start and reverses both, so the second cuts the common end and
    // restores the order. With ọ as one code point, "Khoa học" and "Khoa hoc" keep one letter
    // each, a difference of 1.
    for (int end = 0; end < 2; ++end) {
        const auto [in_x, in_y] = std::ranges::mismatch(x, y);
        x.erase(x.begin(), in_x);
        y.erase(y.begin(), in_y);
        std::ranges::reverse(x);
        std::ranges::reverse(y);
    }
    const std::ptrdiff_t different = std::max(std::ssize(x), std::ssize(y));
    return different <= most_letters && std::ssize(letters(a)) - different >= fewest_same;
}

// Adds the pages where the text was misread.
void add_misread(Pages pages, Repeated& repeated) {
    constexpr float near = 0.02f;  // of the page's size
    const Point place = polygon_center(line_at(pages, repeated.places.front()).polygon);
    // The first place on page p or later. This needs places in page order and one to a page, which
    // runs_through makes sure of before the call.
    auto next = repeated.places.begin();
    for (std::size_t p = 0; p < pages.size(); ++p) {
        if (next != repeated.places.end() && next->page == p) {
            ++next;
            continue;
        }
        const Page& page = pages[p];
        for (std::size_t i = 0; i < page.lines.size(); ++i) {
            const Point center = polygon_center(page.lines[i].polygon);
            if (!(std::fabs(center.x - place.x) < near * static_cast<float>(page.width) &&
                  std::fabs(center.y - place.y) < near * static_cast<float>(page.height)))
                continue;
            // The numbers are kept as read on this page, so settle_numbers can still refuse the
            // text because of them.
            Pattern pattern = read_pattern(trim(page.lines[i].text));
            if (!is_misread(repeated.texts, pattern.texts)) continue;
            // Inserting invalidates next, so it is taken anew from the result, one past the added
            // place. The order by page is kept.
            next = std::next(repeated.places.insert(next, {p, i, std::move(pattern.numbers)}));
            break;
        }
    }
}

bool stands_twice_on_a_page(const Repeated& repeated) {
    const auto same_page = [](const Occurrence& a, const Occurrence& b) { return a.page == b.page; };
    // Neighbours are enough to look at, as find_repeated adds the places page by page.
    return std::ranges::adjacent_find(repeated.places, same_page) != repeated.places.end();
}

// Whether the text stands on all pages, or on all but the first. A page number alone may be missing
// here and there: it says nothing wrong where it is added. On a letter of two pages the second one
// alone may have its number.
bool runs_through(Pages pages, Repeated& repeated) {
    if (stands_twice_on_a_page(repeated)) return false;
    const bool page_number = is_page_number(repeated);
    // More than half of the pages must have the exact text first, such as 2 of 3. A page number
    // does without this, as gaps are allowed for it below.
    if (!page_number && 2 * repeated.places.size() > pages.size()) add_misread(pages, repeated);
    // Read after add_misread, which may put a place in front and raise the count.
    const std::size_t first = repeated.places.front().page, count = repeated.places.size();
    if (first > 1) return false;
    if (count == 1)
        return pages.size() == 2 && repeated.texts == std::vector<std::string>{"", ""} &&
               repeated.places.front().numbers.front() == "2";
    // Three quarters of the pages from the first number on: if 5 pages are numbered from the
    // second, 3 of the other 4 are enough, as 12 >= 12.
    if (page_number) return 4 * count >= 3 * (pages.size() - first);
    const auto has_letters = [](const std::string& text) { return count_letters(text) > 0; };
    if (std::ranges::none_of(repeated.texts, has_letters)) return false;  // an amount
    constexpr std::size_t fewest_letters = 3;                             // less can be read into a speck
    const auto is_written = [](const Page& page) {
        return std::ranges::any_of(
            page.lines, [](const Line& line) { return count_letters(line.text) >= fewest_letters; });
    };
    // Pages without a line of three letters count as blank and need not bear the text. With the
    // text on 3 pages and 4 written ones, it is refused.
    return std::cmp_equal(count, std::ranges::count_if(pages.subspan(first), is_written));
}

// Below an office, with room to sign between them.
bool is_name_of_signer(const Page& page, const Line& line) {
    constexpr float widest_office = 0.4f, off_center = 0.06f;  // of the page's width
    const Line* above = find_neighbour(page, line, Band::Bottom);
    if (!above) return false;
    const Box office = polygon_box(above->polygon), name = polygon_box(line.polygon);
    const auto width = static_cast<float>(page.width);
    // The gap must be taller than the name itself: a name 40 high that starts 310 below the office
    // passes, one that starts 30 below doesn't.
    return office.width() < widest_office * width && name.y0 - office.y1 > name.height() &&
           std::fabs(office.center().x - name.center().x) < off_center * width;
}

// Letterheads and signatures that several documents in one file have in common, and the numbers of
// receipts.
bool belongs_to_text(Pages pages, const Repeated& repeated) {
    const bool number = is_page_number(repeated);
    const bool named = count_letters(repeated.texts.front()) > 0;  // "Trang 2"
    // Needs first_number from settle_numbers. A bare 124, 125 is not settled here and goes on to
    // the comparison of the pages that bear it.
    if (number && (named || repeated.first_number == 1)) return false;
    std::vector<const Page*> own;
    for (const Occurrence& place : repeated.places) own.push_back(&pages[place.page]);
    if (repeat_one_form(own)) return true;
    // One place that is neither a national header at the top nor a signer's name at the foot is
    // enough to keep the text as running.
    return !number && std::ranges::all_of(repeated.places, [&](const Occurrence& place) {
        const Line& line = line_at(pages, place);
        return repeated.band == Band::Top ? detect_national_header(wording::make_text_facts(line.text))
                                          : is_name_of_signer(pages[place.page], line);
    });
}

// Running text stands off from the text of the page. What has text close to it that doesn't repeat
// is a part of that, and so is what stands close to such a line.
void drop_parts_of_text(Pages pages, std::vector<Repeated>& found) {
    constexpr float least_gap = 0.6f;  // of the line's height
    const auto is_running = [&](std::size_t page, const Line& line) {
        return std::ranges::any_of(found, [&](const Repeated& repeated) {
            // The binary search relies on places sorted by page, one to a page. Lines are compared
            // by address, so both must come from the same pages, not from copies.
            const auto place = std::ranges::lower_bound(repeated.places, page, {}, &Occurrence::page);
            return place != repeated.places.end() && place->page == page && &line_at(pages, *place) == &line;
        });
    };
    const auto touches_text = [&](const Repeated& repeated) {
        const auto close = std::ranges::count_if(repeated.places, [&](const Occurrence& place) {
            const Line& line = line_at(pages, place);
            const Line* next = find_neighbour(pages[place.page], line, repeated.band);
            if (!next || is_running(place.page, *next)) return false;
            const Box own = polygon_box(line.polygon), other = polygon_box(next->polygon);
            // The gap, whichever of the two is above; negative if they overlap. A line from 150 to
            // 190 with the next one starting at 205 leaves 15, less than 0.6 * 40 = 24, and so is
            // close.
            return std::max(own.y0, other.y0) - std::min(own.y1, other.y1) < least_gap * own.height();
        });
        return !is_page_number(repeated) && 2 * close > std::ssize(repeated.places);
    };
    // One text goes at a time, since is_running looks at what is left in found: a line next to the
    // erased one may now touch the text. Each round shortens found, so the loop ends.
    while (true) {
        const auto part = std::ranges::find_if(found, touches_text);
        if (part == found.end()) return;
        found.erase(part);
    }
}

// The outermost row of a page's text.
std::vector<std::size_t> outer_row(const Page& page, Band band) {
    const auto way_in = [&](std::size_t i) {
        const float y = polygon_center(page.lines[i].polygon).y;
        return band == Band::Top ? y : static_cast<float>(page.height) - y;
    };
    std::vector<std::size_t> row;
    for (std::size_t i = 0; i < page.lines.size(); ++i)
        if (count_characters(page.lines[i].text) > 0) row.push_back(i);
    // A blank page ends here, as std::ranges::min must not get an empty range.
    if (row.empty()) return row;
    const std::size_t first = std::ranges::min(row, {}, way_in);
    // Half the height of the outermost line is allowed: if its middle is 100 from the edge and it
    // is 40 high, middles up to 120 belong to the row. The indices stay in the order of
    // page.lines, not from left to right.
    const float reach = way_in(first) + polygon_box(page.lines[first].polygon).height() / 2;
    std::erase_if(row, [&](std::size_t i) { return way_in(i) > reach; });
    return row;
}

// A footnote begins with its number.
bool is_address(std::string_view text) {
    std::size_t end = 0;
    text = trim(text);
    // Moves end past the first character, which may take several bytes, as "Đ" does. For an empty
    // text end stays 0 and the answer is no.
    if (!text.empty()) (void)next_character(text, end);
    return count_letters(text.substr(0, end)) > 0;
}

}  // namespace

Pattern read_pattern(std::string_view text) {
    // There is one text more than there are numbers, even where a number comes first or last:
    // "Trang 2/15" gives "Trang ", "/" and "" with 2 and 15. Other code indexes the texts on both
    // sides of a number by this rule.
    Pattern pattern;
    bool in_number = false;
    for (const char c : text) {
        const bool digit = is_ascii_digit(c);
        if (digit && !in_number) pattern.numbers.emplace_back();
        if (!digit && in_number) pattern.texts.emplace_back();
        (digit ? pattern.numbers : pattern.texts).back() += c;
        in_number = digit;
    }
    if (in_number) pattern.texts.emplace_back();
    return pattern;
}

std::vector<Repeated> find_repeated(Pages pages) {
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
            // The band is part of the key, so the same words at the top and at the foot are two
            // groups. The first place gives the printed form: "Trang 8/9 – Đề 132" joins "Trang
            // 7/9– Đề 132" and takes over its spacing.
            Repeated& repeated = found[{*band, std::move(key)}];
            if (repeated.places.empty()) repeated.texts = std::move(pattern.texts);
            repeated.band = *band;
            repeated.places.push_back({p, i, std::move(pattern.numbers)});
        }
    std::vector<Repeated> result;
    for (auto& [key, repeated] : found)
        if (runs_through(pages, repeated) && settle_numbers(repeated) && !belongs_to_text(pages, repeated))
            result.push_back(std::move(repeated));
    drop_parts_of_text(pages, result);
    // The first page either has all of it or nothing.
    const auto begins_first = [](const Repeated& r) { return r.places.front().page == 0; };
    // take_running_text asks just the first result whether the first page has running text, so a
    // mixture must not leave this function.
    if (std::ranges::any_of(result, begins_first)) std::erase_if(result, std::not_fn(begins_first));
    const auto box_of = [&](const Repeated& r) {
        return polygon_box(line_at(pages, r.places.front()).polygon);
    };
    std::ranges::stable_sort(result, {}, [&](const Repeated& r) { return box_of(r).y0; });
    // A row takes in the lines whose top is not below the middle of its first line. That line
    // meets this itself, so each round moves on by at least one.
    for (auto row = result.begin(); row != result.end();) {  // from left to right
        const float middle = box_of(*row).center().y;
        const auto end =
            std::find_if(row, result.end(), [&](const Repeated& r) { return box_of(r).y0 > middle; });
        std::stable_sort(row, end, [&](const Repeated& a, const Repeated& b) {
            return box_of(a).center().x < box_of(b).center().x;
        });
        row = end;
    }
    return result;
}

std::vector<Repeated> find_on_one_page(const Page& page, std::uint32_t paper_width) {
    constexpr float widest = 0.9f, smaller = 0.92f, much_room = 1.5f, some_room = 0.6f;
    const PrintSizes print(page, paper_width);
    const auto usual_size =
        print.size_in({0, 0, static_cast<float>(page.width), static_cast<float>(page.height)});
    std::vector<Repeated> result;
    for (const Band band : {Band::Top, Band::Bottom}) {
        std::vector<Repeated> row;
        // The row is taken or left as a whole: one part within the text keeps it there, one number
        // is enough to take it, and small print must hold for each part. At the top small starts
        // as false, so a number is needed there.
        bool numbered = false, in_text = false, small = band == Band::Bottom;
        for (const std::size_t i : outer_row(page, band)) {
            const Line& line = page.lines[i];
            Pattern pattern = read_pattern(trim(line.text));
            Repeated part{
                .band = band, .texts = std::move(pattern.texts), .places = {{0, i, pattern.numbers}}};
            for (std::size_t n = 0; n < pattern.numbers.size() && !part.page_number; ++n)
                if (may_count_pages(part, n)) {
                    part.page_number = n;
                    part.first_number = static_cast<std::int64_t>(*parse_unsigned(pattern.numbers[n]));
                }
            // At the foot the number may stand among other words. At the top it may have one word
            // before it and no letters after it, and must be above 1, like "57".
            numbered |=
                part.page_number && (band == Band::Bottom || (is_page_number(part) && part.first_number > 1));
            const Box box = polygon_box(line.polygon);
            const auto size = print.size_in(box);
            // A size that can't be measured counts as not small. Against a usual size of 12 the
            // limit is 11.04, so 11 passes and 11.5 doesn't.
            small &= size && usual_size && *size < smaller * *usual_size && is_address(line.text);
            const Line* next = find_neighbour(page, line, band);
            const float room = next ? std::max(box.y0, polygon_box(next->polygon).y0) -
                                          std::min(box.y1, polygon_box(next->polygon).y1)
                                    : box.height() * much_room;
            in_text |= margin_band(page, line, widest) != band || is_name_of_signer(page, line) ||
                       room < (part.page_number ? some_room : much_room) * box.height();
            row.push_back(std::move(part));
        }
        if (in_text || !(numbered || small)) continue;
        std::ranges::stable_sort(row, {}, [&](const Repeated& part) {
            return polygon_center(page.lines[part.places.front().line].polygon).x;
        });
        std::ranges::move(row, std::back_inserter(result));
    }
    return result;
}

}  // namespace lumora::document
