#pragma once

#include <string>
#include <vector>

#include "ocr/reading/raw_line.h"
#include "ocr/rows/page_rows.h"

// Tells text from what dirt, pen strokes, pictures and dotted rules read as. A word that vanished after it
// was read was dropped here; what its shape alone tells is taken off the page before, in `ocr/rows`.
namespace lumora::ocr {

// Whether there is a letter or a figure. Raised digits alone are what the specks of a seal read as.
[[nodiscard]] bool has_letter(const std::string& text);

// Numbers are never dirt, however badly they read: one to be checked is better than none. `among_marks`: a
// lone letter or "+" may be one of a table's marks.
[[nodiscard]] bool reads_as_dirt(const RawOcrLine& line, bool among_marks = false);

// Leaves the text of a page or, with more patience, of a picture cut out of one. Lines and rows belong
// together one by one.
void drop_dirt(std::vector<RawOcrLine>& lines, const Page& page, bool is_whole_page, bool among_marks);

// The same for what had been taken for dirt before: it must prove that it is text, or at least look like
// print.
void keep_sure_print(std::vector<RawOcrLine>& lines, const Page& page);

}  // namespace lumora::ocr
