#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace lumora {

// How often each grey level occurs.
class LevelCounts {
  public:
    LevelCounts() = default;
    explicit LevelCounts(std::span<const std::uint8_t> pixels) { add(pixels); }

    void add(std::uint8_t level, int times = 1) { counts_[level] += times, all_ += times; }
    void add(std::span<const std::uint8_t> pixels, int times = 1) {
        for (const std::uint8_t level : pixels) add(level, times);
    }

    // The level that `share` (0 to 1) of all pixels do not exceed.
    [[nodiscard]] int at(double share) const {
        const auto place = static_cast<std::int64_t>(share * static_cast<double>(all_ - 1) + 0.5);
        int level = 0;
        for (std::int64_t below = counts_[0]; below <= place && level < 255;) below += counts_[++level];
        return level;
    }

  private:
    std::array<std::int64_t, 256> counts_{};
    std::int64_t all_ = 0;
};

}  // namespace lumora
