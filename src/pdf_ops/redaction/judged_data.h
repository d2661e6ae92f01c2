#pragma once

#include "pdf_ops/redaction/searched_page.h"

// What the network that judges words tells of a page.
namespace lumora::pdf_ops {

// Of a whole column the network is surer than of a single cell: streets, branches, building plots.
void tell_columns_of_others(SearchedPage& page);

// Takes what it finds personal and no rule has found, where anybody is named.
void find_judged_data(SearchedPage& page);

}  // namespace lumora::pdf_ops
