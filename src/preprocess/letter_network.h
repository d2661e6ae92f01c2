#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace lumora::preprocess {

// A small network that judges a cut-out of a page: one layer of units that answer above zero,
// then a weighted sum for each score. models/letters trains and writes them.
template <std::size_t Pixels, std::size_t Units, std::size_t Scores>
class LetterNetwork {
  public:
    using Cutout = std::array<float, Pixels>;  // 0 paper, 1 ink

    constexpr LetterNetwork(const std::int8_t (&weights)[Pixels * Units], const float (&offsets)[Units],
                            const float (&shares)[Units * Scores], const float (&base)[Scores])
        : offsets_(offsets), shares_(shares), base_(base) {
        for (std::size_t i = 0; i < Pixels * Units; ++i) weights_[i] = weights[i];
    }

    [[nodiscard]] std::array<float, Scores> judge(const Cutout& cutout) const {
        std::array<float, Units> answers;
        for (std::size_t unit = 0; unit < Units; ++unit) answers[unit] = offsets_[unit];
        for (std::size_t pixel = 0; pixel < Pixels; ++pixel)
            for (std::size_t unit = 0; unit < Units; ++unit)
                answers[unit] += cutout[pixel] * weights_[pixel * Units + unit];
        std::array<float, Scores> scores;
        for (std::size_t score = 0; score < Scores; ++score) {
            scores[score] = base_[score];
            for (std::size_t unit = 0; unit < Units; ++unit)
                if (answers[unit] > 0) scores[score] += answers[unit] * shares_[unit * Scores + score];
        }
        return scores;
    }

  private:
    std::array<float, Pixels * Units> weights_;  // pixel by pixel, as floats: faster to multiply
    std::span<const float, Units> offsets_;
    std::span<const float, Units * Scores> shares_;
    std::span<const float, Scores> base_;
};

}  // namespace lumora::preprocess
