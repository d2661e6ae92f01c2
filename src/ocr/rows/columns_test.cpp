#include "ocr/rows/columns.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <string_view>
#include <utility>

#include "ocr/rows/row_grouping.h"

namespace lumora::ocr {
namespace {

// Cuts lines whose letters all are equally wide, and gives the number of pieces.
std::size_t count_pieces(std::initializer_list<std::string_view> lines, int blank) {
    constexpr int height = 21, letter = 14, between = 2, pitch = 40;
    Page page;
    int bottom = 100;
    for (const std::string_view line : lines) {
        Row row{.top = bottom - height, .bottom = bottom, .height = height};
        int x = 50;
        for (const char c : line) {
            if (c == ' ') {
                x += blank;
                continue;
            }
            row.blobs.push_back(static_cast<int>(page.blobs.size()));
            const int size = c == '.' ? 2 : letter;  // a speck
            const int side = c == 'i' ? 5 : 0;       // thin, but it takes as much room as the others
            page.blobs.push_back({x + side, c == '.' ? bottom - size : row.top, x + size - side, bottom});
            x += size + between;
        }
        row.left = page.blobs[row.blobs.front()].left, row.right = page.blobs.back().right;
        page.rows.push_back(std::move(row));
        bottom += pitch;
    }
    cut_columns(page);
    return page.rows.size();
}

TEST(Columns, PartAtWiderBlanksThanThoseBetweenWords) {
    EXPECT_EQ(count_pieces({"mot                   12", "mot hai ba   1234"}, 6), 4u);
    // None of the gaps between two texts is wide, but they stand below each other.
    EXPECT_EQ(count_pieces({"mot hai bay  . one two", "bon nam sau .  six ten", "tam hai mot  . red new",
                            "sau bay nam    old day"},
                           6),
              8u);
    // The stop of a number belongs to it, however small.
    EXPECT_EQ(count_pieces({"1.  thu ban hang", "2.  gia von", "3.  chi phi", "4.  lai gop"}, 6), 4u);
    // On a till receipt each blank is as wide as a letter, and stands above others.
    EXPECT_EQ(
        count_pieces({"ga hap la chanh", "5 x      283000", "goi cuon tom thit", "2 x      349000"}, 16), 6u);
    // So it is on a delivery note, whose sum stands below the gap between two columns.
    EXPECT_EQ(count_pieces({"nghieng khuyien     15", "khuyien nghieng     12", "nghieng thuyien     26",
                            "thuyien nghieng     98", "thuyien nghieng hai truong"},
                           16),
              9u);
}

// Letters of three columns, each of which stands a little lower than the one before, are one row.
TEST(Columns, PartWhereTheirLinesStandApart) {
    constexpr int height = 21;
    Page page;
    const auto add_line = [&](Row& row, int column, int line) {
        const int bottom = 100 + 40 * line + 10 * column;
        int x = 50 + 152 * column;
        for (const int width : {9, 14, 19, 9, 9, 14, 9, 19}) {  // two words
            row.blobs.push_back(static_cast<int>(page.blobs.size()));
            page.blobs.push_back({x, bottom - height, x + width, bottom});
            x += width + (row.blobs.size() % 8 == 4 ? 9 : 3);
        }
        measure(row, page.blobs);
    };
    Row joined;
    for (int column = 0; column < 3; ++column) {
        add_line(page.rows.emplace_back(), column, 0);
        add_line(joined, column, 1);
    }
    page.rows.push_back(joined);
    cut_columns(page);
    EXPECT_EQ(page.rows.size(), 6u);
}

}  // namespace
}  // namespace lumora::ocr
