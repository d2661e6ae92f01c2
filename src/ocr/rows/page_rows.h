#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

#include "ocr/rows/ink.h"
#include "ocr/rows/rules.h"
#include "ocr/rows/straight_page.h"

namespace lumora::ocr {

// A run of ink on one baseline.
struct Row {
    std::vector<int> blobs;  // places in Page::blobs, by left edge
    int left = 0, right = 0;
    int top = 0, bottom = 0;  // usual ones of its letters; the bottom is the baseline
    int height = 0;           // of a capital letter
    int widest = 0;           // of its blobs

    // How long reading it takes, in letters. The shortest takes as long as four.
    [[nodiscard]] int letters() const { return 4 + (right - left) / std::max(1, height); }
};

struct Gap {
    int start = 0, end = 0;
    [[nodiscard]] int width() const { return end - start; }
};

// A straightened page on which only text is left.
struct Page {
    GrayImage grey;
    GrayImage ink;
    GrayImage paint;    // see CleanPage; as large as the given picture, like `back` leads to
    GrayImage strokes;  // 255 where a pen or a black seal was taken off; empty where none was
    std::vector<Blob> blobs;
    std::vector<Row> rows;
    Rules rules;               // that were erased
    int letter = 0;            // usual height of its letters: small ones in prose
    int paper = 255;           // grey level of the blank page
    Projection back;           // from its pixels to those of the given picture
    std::vector<Page> apart;   // text that was taken off this page: very large print, and what is turned
    std::vector<Blob> turned;  // where turned lines stood
    bool surely_text = false;  // no row is dirt, however badly it reads
    bool one_height = false;   // doubtful rows are too many to be read at other heights, too
};

// How many letters a row reads as, and of how many of them the reader is sure.
struct Legibility {
    std::size_t letters = 0, sure = 0;
};
using RowTest = std::function<Result<Legibility>(const Page& page, const Row& row)>;

// Finds where text stands: one row for each line of a column or table cell, in reading
// order. The picture must be upright, give or take some 5 degrees. Very large print and turned text are
// sought with `read` only.
[[nodiscard]] Result<Page> find_page_rows(const preprocess::PagePicture& picture, const RowTest& read = {});

// Height of a page's usual letters, small ones for prose, in pixels.
[[nodiscard]] int usual_height(const std::vector<Blob>& blobs);

// The blanks between a row's pieces of ink that are wider than `least`, from left to right.
[[nodiscard]] std::vector<Gap> find_gaps(const Row& row, const std::vector<Blob>& blobs, double least);

// The pieces of a row that may reach into the stretch between two places, from left to right: a page of dots
// can be one row of a hundred thousand.
[[nodiscard]] std::span<const int> pieces_between(const Row& row, const std::vector<Blob>& blobs, double left,
                                                  double right);

struct Extent {
    int top = 0, bottom = 0;
};

// Usual top and bottom of a row's letters around x. Lines of neighbouring columns can be one
// row until it is cut, though their baselines differ.
[[nodiscard]] Extent measure_near(const Row& row, const std::vector<Blob>& blobs, int x);

}  // namespace lumora::ocr
