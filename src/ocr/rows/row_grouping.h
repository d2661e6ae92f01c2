#pragma once

#include <vector>

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

constexpr int highest_letter = 6;  // in usual letters; higher ink is a picture

// Groups pieces of ink into rows: letters first, then the accents, dots, commas and dashes that belong to
// them. `upright` are the drawn rules that no row crosses, `letter` is the usual height of letters.
[[nodiscard]] std::vector<Row> group_rows(const std::vector<Blob>& blobs, std::vector<Blob> upright,
                                          int letter);

// Puts a row's pieces in order and sets its edges, baseline and height by them.
void measure(Row& row, const std::vector<Blob>& blobs);

// Whether a round or square piece, or a dash, is the bullet of a row whose text begins some way to the right
// of it, at `text`.
[[nodiscard]] bool is_bullet(const Blob& piece, const Row& row, int text);

}  // namespace lumora::ocr
