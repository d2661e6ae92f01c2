#include "command/covered_text.h"

#include <gtest/gtest.h>

#include "store/page_list.h"
#include "store/record_json.h"
#include "words/word_records.h"

namespace lumora::command {
namespace {

// One line of three words and a cell that says the same, on a page as it was recognised.
Page page_with_words() {
    Page page{.width = 1000, .height = 500, .status = PageStatus::Done};
    Line line{.id = "p0-l0", .polygon = box_polygon({100, 100, 700, 150}), .text = "So 012345678901 het"};
    line.auto_text = line.text;
    for (const WordSpan& word :
         {WordSpan{0, 0.9f, 100, 100, 200, 150, "So"}, WordSpan{1, 0.9f, 250, 100, 500, 150, "012345678901"},
          WordSpan{2, 0.9f, 600, 100, 700, 150, "het"}})
        line.words.push_back({.span = word, .score = {}, .bold = word.text, .italic = {}});
    line.flags.push_back(format_reread_flag({{"So 012345678901", 0.5f, {}}, "worse"}));
    page.lines = {line};
    TableCell cell{.id = "c", .polygon = box_polygon({50, 50, 800, 200}), .text = line.text};
    cell.auto_text = cell.text;
    page.tables = {{.id = "t", .polygon = cell.polygon, .rows = 1, .cols = 1, .html = {}, .cells = {cell}}};
    return page;
}

TEST(CoveredText, IsLeftOutWhereverThePageSaysIt) {
    const NormRect number{0.26f, 0.21f, 0.49f, 0.29f};
    struct Case {
        const char* name;
        void (*change)(Page&);
        NormRect area;
        std::uint8_t turns;
        std::string line, cell;  // an empty line is left out
    };
    const std::string all = "So 012345678901 het";
    const Case cases[] = {
        {"the word alone", [](Page&) {}, number, 0, "So het", "So het"},
        {"a page that was turned with its areas", [](Page&) {}, number, 1, "So het", "So het"},
        {"elsewhere", [](Page&) {}, {0.9f, 0.9f, 1, 1}, 0, all, all},
        {"a corrected line has no places of words",
         [](Page& page) { page.lines[0].status = TextStatus::Edited; }, number, 0, "", ""},
        {"a corrected cell", [](Page& page) { page.tables[0].cells[0].status = TextStatus::Edited; }, number,
         0, "So het", ""},
        {"no places of words", [](Page& page) { page.lines[0].words.clear(); }, number, 0, "", ""},
        {"a page of unknown size", [](Page& page) { page.width = 0; }, {0.9f, 0.9f, 1, 1}, 0, "", ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Page page = page_with_words();
        c.change(page);
        PageSlot slot;
        slot.redactions = {{.id = 1, .rect = c.area}};
        slot = turn_page_slot(slot, c.turns);
        leave_out_covered_text(page, pdf_ops::covered_areas(page, slot));
        EXPECT_EQ(page.lines.empty() ? "" : page.lines[0].text, c.line);
        EXPECT_EQ(page.tables[0].cells[0].text, c.cell);
        if (c.line != all) {
            EXPECT_EQ(to_json(page, JsonStyle::Compact).find("012345678901"), std::string::npos);
        }
    }
}

// What the crop hides is no more to be read than what was painted over.
TEST(CoveredText, PartsOutsideTheCropGoToo) {
    Page page = page_with_words();
    PageSlot slot;
    slot.crop = SourceRect{0, 0, 0.55f, 1};
    leave_out_covered_text(page, pdf_ops::covered_areas(page, slot));
    EXPECT_EQ(page.lines[0].text, "So 012345678901 het");
    slot.redactions = {{.id = 1, .rect = {0, 0.9f, 0.1f, 1}}};
    leave_out_covered_text(page, pdf_ops::covered_areas(page, slot));
    EXPECT_EQ(page.lines[0].text, "So 012345678901");
}

}  // namespace
}  // namespace lumora::command
