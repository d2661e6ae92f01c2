#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace lumora::preprocess {

// The rows of a grey picture, each smeared along itself: dots and dashes join to streaks, and the grain of
// the paper evens out. Only the last rows are kept, so that they stay at hand in the processor.
class SmearedRows {
  public:
    // A pixel becomes the mean of `length` pixels around it.
    SmearedRows(std::span<const std::uint8_t> grey, int width, int length, int kept);

    // Smears all rows up to this one.
    void go_on_to(int y);

    [[nodiscard]] const std::uint8_t* row(int y) const { return rows_.data() + place_of(y); }
    // The lightest of the same pixels: the paper between dots or letters.
    [[nodiscard]] const std::uint8_t* lightest(int y) const { return lightest_.data() + place_of(y); }

  private:
    [[nodiscard]] std::size_t place_of(int y) const { return static_cast<std::size_t>(y % kept_) * width_; }

    std::span<const std::uint8_t> grey_;
    int width_, length_, kept_;
    int next_ = 0;
    std::vector<std::uint8_t> rows_, lightest_;
    std::vector<std::uint8_t> window_;          // of the row in work, with `length` more pixels in all
    std::vector<std::uint16_t> levels_, sums_;  // the same
};

}  // namespace lumora::preprocess
