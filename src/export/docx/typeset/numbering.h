#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "export/docx/format/model.h"
#include "layout/paragraphs/paragraph.h"

namespace lumora::docx {

// Turns printed list markers into numbering of the word processor, where that shows the very
// same marker; neighbouring items then count on by themselves. Asked for every list item
// and told of every heading, in the order of the document.
class DocxNumberingState {
  public:
    // None: the marker has to be written as text.
    [[nodiscard]] std::optional<ListPlace> place_item(const layout::ParagraphBlock& item);

    // A heading ends the running lists.
    void begin_heading();

    // Everything that place_item gave out so far.
    void write_definitions(Document& document) const;

  private:
    struct RunningList {
        std::uint32_t kind = 0;
        std::uint32_t level = 0;
        std::uint32_t num_id = 0;
        std::uint64_t number = 0;
    };

    ListPlace place_dotted(const std::vector<std::uint64_t>& numbers);
    ListPlace place_in_running_list(std::uint32_t kind, std::uint32_t level,
                                    std::optional<std::uint64_t> number);
    ListPlace start_list(std::uint32_t kind, std::uint32_t level, std::uint64_t start);
    std::uint32_t next_kind() const;

    std::optional<RunningList> running_;
    std::vector<ListInstance> instances_;
    std::vector<std::uint64_t> dotted_;  // numbers of the last item such as "2.3."; empty: none
    std::uint32_t dotted_num_id_ = 0;
    bool dotted_by_levels_ = false;  // its list has a level for each number
    std::map<std::vector<std::uint64_t>, std::uint32_t> prefix_kinds_;  // "2.3." with a fixed "2."
    std::map<std::string, std::uint32_t> marker_kinds_;
    std::uint32_t next_num_id_ = 10;
};

}  // namespace lumora::docx
