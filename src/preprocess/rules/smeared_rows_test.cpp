#include "preprocess/rules/smeared_rows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace lumora::preprocess {
namespace {

// What a row becomes, pixel by pixel.
std::vector<std::uint8_t> smeared(std::span<const std::uint8_t> row, int length) {
    const int width = static_cast<int>(row.size());
    std::vector<int> levels(width);
    for (int x = 0; x < width; ++x) {
        const int from = std::max(x - length / 2, 0), to = std::min(x - length / 2 + length, width);
        levels[x] = std::max<int>(row[x], *std::max_element(row.begin() + from, row.begin() + to) - 50);
    }
    std::vector<std::uint8_t> means;
    for (int x = 0; x < width; ++x) {
        int sum = length / 2;
        for (int i = 0; i < length; ++i) sum += levels[std::clamp(x - length / 2 + i, 0, width - 1)];
        means.push_back(static_cast<std::uint8_t>(sum / length));
    }
    return means;
}

TEST(SmearedRows, AreMeansWhateverTheirLength) {
    constexpr int width = 200, height = 7, kept = 3;
    std::mt19937 random(1);
    std::vector<std::uint8_t> grey(width * height);
    std::ranges::generate(grey, [&] { return static_cast<std::uint8_t>(random() % 256); });
    for (const int length : {17, 35, 64, 100, 163}) {
        SmearedRows rows(grey, width, length, kept);
        for (int y = 0; y < height; ++y) {
            rows.go_on_to(y);
            for (int last = std::max(y - kept + 1, 0); last <= y; ++last) {
                const auto expected = smeared(std::span(grey).subspan(last * width, width), length);
                EXPECT_TRUE(std::equal(expected.begin(), expected.end(), rows.row(last)))
                    << "length " << length << ", row " << last;
            }
        }
    }
}

}  // namespace
}  // namespace lumora::preprocess
