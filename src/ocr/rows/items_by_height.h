#pragma once

#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

namespace lumora::ocr {

// The items, told by their numbers, that reach a height of the page, or nearly so, in the order in which they
// were added.
class ItemsByHeight {
  public:
    void add(int item, int top, int bottom) {
        const std::size_t last = stripe(bottom);
        if (last >= stripes_.size()) stripes_.resize(last + 1);
        for (std::size_t i = stripe(top); i <= last; ++i) stripes_[i].push_back(item);
    }
    [[nodiscard]] std::span<const int> at(int y) const {
        return stripe(y) < stripes_.size() ? std::span(stripes_[stripe(y)]) : std::span<const int>();
    }

  private:
    static std::size_t stripe(int y) { return static_cast<std::size_t>(std::max(y, 0)) / 32; }

    std::vector<std::vector<int>> stripes_;
};

}  // namespace lumora::ocr
