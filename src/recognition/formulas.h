#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/image.h"
#include "preprocess/blobs.h"
#include "store/records.h"

namespace lumora::recognition {

struct Fraction {
    struct Part {
        preprocess::Blob ink;
        int baseline = 0;
    };
    Part above;
    preprocess::Blob bar;
    Part below;
};

// A formula with fractions on lines of its own, in pixels of the page.
struct Formula {
    Box box;
    int letter = 0;  // usual height of the page's small ones
    std::vector<Fraction> fractions;
};

[[nodiscard]] std::vector<Formula> find_formulas(const GrayImage& page, std::span<const Line> lines);

// Its print in one row, with "6/5" for a fraction: as it stands its figures would be read in any order.
struct FormulaRow {
    struct Part {  // what stands above or below a bar, or below a root
        int left = 0, right = 0;
    };
    GrayImage picture;
    std::vector<Part> parts;
};

[[nodiscard]] FormulaRow lay_in_one_row(const GrayImage& page, const Formula& formula);

// Sets the parts with several terms in brackets, in a line read from the row: "(x+1)/2". Drawn into the row,
// brackets would hide the letters beside them from the reader.
void set_brackets(Line& line, std::vector<FormulaRow::Part> parts);

// A formula in one row, with blanks around "=" and its like only: paper has thin ones at any place.
[[nodiscard]] std::string with_typed_blanks(std::string_view formula);

}  // namespace lumora::recognition
