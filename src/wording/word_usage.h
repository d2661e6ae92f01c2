#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

namespace lumora::wording {

constexpr const char* any_number = "0";  // stands for every number beside a word

// Which word follows which, in the usual spelling of folding.h, counted in the wording of offices
// (word_pairs.txt).
class WordUsage {
  public:
    [[nodiscard]] static const WordUsage& shared();

    [[nodiscard]] bool knows(const std::string& word) const;
    [[nodiscard]] bool knows(const std::string& first, const std::string& second) const {
        return count(first, second) > 0;
    }
    [[nodiscard]] int count(const std::string& first, const std::string& second) const;

    // The logarithm of the chance that `second` follows `first`, which may be empty.
    [[nodiscard]] double follows(const std::string& first, const std::string& second) const;

  private:
    struct Count {
        int before = 0, after = 0;  // in pairs that it begins and ends
    };
    WordUsage();
    std::unordered_map<std::string_view, int> pairs_;
    std::unordered_map<std::string_view, Count> words_;
    double all_ = 0;
};

}  // namespace lumora::wording
