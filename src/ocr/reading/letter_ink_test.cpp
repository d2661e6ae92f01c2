#include "ocr/reading/letter_ink.h"

#include <gtest/gtest.h>

#include <array>

namespace lumora::ocr {
namespace {

TEST(LetterInk, GivesAddressesTheDashesThatTheModelTookForBlanks) {
    Page page;
    // "n", a dash below the baseline, "v", "a", and an underline
    for (const auto& [left, top, right, bottom] :
         {std::array{0, 20, 18, 40}, {20, 43, 40, 45}, {42, 20, 60, 40}, {80, 20, 98, 40}, {42, 43, 120, 45}})
        page.blobs.push_back({.left = left, .top = top, .right = right, .bottom = bottom});
    const Row row{{0, 1, 2, 3, 4}, 0, 120, 10, 40, 30};
    std::vector<Letter> letters = {
        {U'n', 9, 1, {}}, {U' ', 30, 1, {}}, {U'v', 51, 1, {}}, {U' ', 70, 1, {}}, {U'a', 89, 1, {}}};
    read_low_dashes(letters, page, row, 0);
    EXPECT_EQ(letters[1].character, U'_');
    EXPECT_EQ(letters[3].character, U' ');
}

}  // namespace
}  // namespace lumora::ocr
