#pragma once

#include <cstddef>
#include <numeric>
#include <vector>

namespace lumora {

// Items, told by their numbers, that are joined two by two: what hangs together is one set.
class JoinedSets {
  public:
    explicit JoinedSets(std::size_t count = 0) : parent_(count) {
        std::iota(parent_.begin(), parent_.end(), 0);
    }
    // A new item, a set of its own.
    int add() {
        parent_.push_back(static_cast<int>(parent_.size()));
        return parent_.back();
    }
    // The item that stands for the set of this one.
    int root(int i) {
        while (parent_[i] != i) i = parent_[i] = parent_[parent_[i]];
        return i;
    }
    // The root of `b` stands for both.
    void join(int a, int b) { parent_[root(a)] = root(b); }

  private:
    std::vector<int> parent_;
};

}  // namespace lumora
