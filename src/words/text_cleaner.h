#pragma once

#include <memory>
#include <vector>

#include "store/records.h"

// Repairs what recognition typically gets wrong in dates, document numbers, areas, amounts
// and phonetic notation. Right text is never touched: every repair demands that the whole
// pattern fits. Repairs move blanks and replace characters one for one.
namespace lumora {

// The compiled patterns. Copies share them; any number of threads may use them at once.
class CleanerPatterns {
  public:
    struct Impl;
    explicit CleanerPatterns(std::shared_ptr<const Impl> impl) : impl_(std::move(impl)) {}
    [[nodiscard]] const Impl& operator*() const { return *impl_; }

  private:
    std::shared_ptr<const Impl> impl_;
};

[[nodiscard]] CleanerPatterns build_cleaner_patterns();

// Cleans one line, in spite of its name: changes `text` and `flags`, keeps `auto_text`. The word
// records follow the text. A line whose score lies below `threshold` is flagged "low_confidence".
// Edited lines stay as they are.
void clean_ocr_lines(const CleanerPatterns& patterns, Line& line, float threshold);

// The phonetic repair alone, on all lines that nobody edited.
[[nodiscard]] std::vector<Page> repair_ipa_in_lines(std::vector<Page> pages);

}  // namespace lumora
