#pragma once

#include <cstddef>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_ops/redaction/sensitive_category.h"

namespace lumora::pdf_ops {

struct Passage;
struct SearchedLine;
struct SearchedPage;
struct TextRange;

// Names, addresses and numbers that were found somewhere in a document. What a label gives away on one
// page stands below a signature or in a sentence of another without any.
class KnownData {
  public:
    void remember(SensitiveCategory category, std::string_view text);

    // From the label of a redaction area, see describe_finding().
    void remember_description(std::string_view label);

    // Covers them wherever they stand in the passage.
    void find_again(SearchedPage& page, const Passage& passage) const;

  private:
    struct Phrase {
        SensitiveCategory category;
        std::vector<std::string> words;  // in small letters without marks
        bool is_given_name = false;      // "Bảy Em" of "Lâm Văn Bảy Em"
    };
    void remember(Phrase phrase);
    [[nodiscard]] bool knows_person(std::string_view text) const;
    [[nodiscard]] bool holds_given_names(const SearchedPage& page, const SearchedLine& column) const;
    [[nodiscard]] bool ends_in_name_of_row(const SearchedPage& page, const Passage& passage,
                                           std::string_view given_name) const;
    void find_given_names(SearchedPage& page, const Passage& passage) const;
    void find_numbers_again(SearchedPage& page, const Passage& passage, TextRange run) const;

    std::multimap<std::string, Phrase> phrases_;  // by their first two words
    std::map<std::string, SensitiveCategory> numbers_;
    std::set<std::string> given_names_;
};

}  // namespace lumora::pdf_ops
