#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "document/page_numbers.h"
#include "store/records.h"

// What stands in the margins of pages and does not belong to their text.
namespace lumora::document {

// A text with its numbers apart, all as printed: texts[0] numbers[0] texts[1] ... texts.back().
struct Pattern {
    std::vector<std::string> texts{""};
    std::vector<std::string> numbers;
};

[[nodiscard]] Pattern read_pattern(std::string_view text);

struct Occurrence {
    std::size_t page = 0;
    std::size_t line = 0;
    std::vector<std::string> numbers;
};

// The same text in the same margin of several pages, but for its numbers.
struct Repeated {
    Band band = Band::Top;
    std::vector<std::string> texts;
    std::vector<Occurrence> places;
    std::optional<std::size_t> page_number;  // which of the numbers counts the pages
    std::int64_t first_number = 1;
};

// What all pages have in common, or all but the first: not letterheads, signatures and the numbers of
// receipts, which repeat as well. From the top, each row from the left.
[[nodiscard]] std::vector<Repeated> find_repeated(std::span<const Page> pages);

// A single page repeats nothing. Its head has the number of the page; its foot has that, or smaller print,
// as the address of a company. Both stand apart from the text.
[[nodiscard]] std::vector<Repeated> find_on_one_page(const Page& page, std::uint32_t paper_width);

}  // namespace lumora::document
