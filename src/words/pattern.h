#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// A compiled regular expression over UTF-8 text (PCRE2): \w, \d, \b and (?i) know all
// letters, Vietnamese ones included. Make it once, e.g. as a static const; any number of
// threads may use it. The pattern is part of the program: a wrong one stops it at once.
class Pattern {
  public:
    explicit Pattern(std::string_view expression);

    // The whole match and its groups; a group that took no part is empty. Views into the text.
    using Match = std::vector<std::string_view>;

    // The first match that begins at byte `start` or later.
    [[nodiscard]] std::optional<Match> find(std::string_view text, std::size_t start = 0) const;
    [[nodiscard]] bool matches(std::string_view text) const { return find(text).has_value(); }

    // Replaces every match for which `change` gives a text.
    [[nodiscard]] std::string replace(
        std::string_view text, const std::function<std::optional<std::string>(const Match&)>& change) const;

  private:
    std::shared_ptr<const void> code_;
};

}  // namespace lumora
