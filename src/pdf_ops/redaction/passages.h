#pragma once

#include <cstddef>
#include <vector>

#include "pdf_ops/redaction/searched_page.h"

namespace lumora::pdf_ops {

// Lines that a sentence or a value runs over, or a single line, as one text.
struct Passage {
    struct Part {
        SearchedLine* line;
        std::size_t start;  // of its text

        // What the network says of all its words in a part of the whole text.
        [[nodiscard]] bool is_surely_nobodys(TextRange range) const;
    };
    DetectionItem item;  // without parts and bounds
    std::vector<Part> lines;

    [[nodiscard]] static Passage of(SearchedLine& line);
    void append(SearchedLine& line);

    // What a part of the text covers of each line, unless that is covered already or surely nobody's.
    void take(SearchedPage& page, SensitiveCategory category, TextRange range) const;

    // The same for what was found elsewhere, of which no word is a label.
    void take_again(SearchedPage& page, SensitiveCategory category, TextRange range) const;

  private:
    void cover(SearchedPage& page, SensitiveCategory category, TextRange range) const;
    [[nodiscard]] TextRange without_labels_around(SensitiveCategory category, TextRange value) const;
    [[nodiscard]] bool heads_page(const SearchedPage& page, TextRange name) const;
    [[nodiscard]] TextRange with_family_name_before(TextRange name) const;
    [[nodiscard]] TextRange without_others(SensitiveCategory category, TextRange range) const;
};

// Where the value that begins at `from` ends at the latest: before the next label on the line.
[[nodiscard]] std::size_t find_field_end(const Passage& passage, std::size_t from);

// Where an address in it is complete: at the end of a line with its province.
[[nodiscard]] std::size_t find_end_at_province(const Passage& passage, TextRange address);

// Every line of the page is in one of them; in two, where it may go on with either of two cells. They hold as
// long as `page` does.
[[nodiscard]] std::vector<Passage> join_wrapped_lines(SearchedPage& page);

}  // namespace lumora::pdf_ops
