#pragma once

#include <vector>

#include "pdf_ops/redaction/searched_page.h"

namespace lumora::pdf_ops {

// What the heads of a table say about names, see SearchedLine::head.
constexpr double column_of_names = 1.5;  // whatever stands above: "Bạn đại học"
constexpr double below_remarks = -4, below_things = -5, below_goods = -8, beside_goods = -5, no_name = -20;

// Tells each line how much its surroundings speak for a name: those above and below it, which begin, end or
// lie in the middle at the same place, the head of its column, and prices on its row. In a list of people
// even a rare name is one, and in one of goods not even a usual one.
void weigh_columns(SearchedPage& page);

// "5. Lê An - 0912 345 678": what such a line begins with, when it is a name. Empty: it is none.
[[nodiscard]] TextRange find_leading_name(const SearchedLine& line, double support);

// All names in a line. Its column is weighed in both.
[[nodiscard]] std::vector<TextRange> find_names(const SearchedLine& line, double support);

}  // namespace lumora::pdf_ops
