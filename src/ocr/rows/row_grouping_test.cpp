#include "ocr/rows/row_grouping.h"

#include <gtest/gtest.h>

namespace lumora::ocr {
namespace {

// Commas as high as a third of a letter.
TEST(RowGrouping, ManyCommasAreNoRowOfTheirOwn) {
    std::vector<Blob> pieces;
    for (int x = 0; x < 6 * 40; x += 40) {
        pieces.push_back({.left = x, .top = 10, .right = x + 20, .bottom = 43, .area = 300});
        pieces.push_back({.left = x + 25, .top = 38, .right = x + 31, .bottom = 49, .area = 50});
    }
    const std::vector<Row> rows = group_rows(pieces, {}, 33);
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows.front().blobs.size(), pieces.size());
}

}  // namespace
}  // namespace lumora::ocr
