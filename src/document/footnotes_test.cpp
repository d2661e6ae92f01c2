#include "document/footnotes.h"

#include <gtest/gtest.h>

#include "layout/model/test_lines.h"

namespace lumora::document {
namespace {

using layout::page_of;
using layout::text_line;

constexpr std::uint32_t a4 = 11906;

// The note stands below the left column and beside the end of the right one.
TEST(Footnotes, StandBelowTheColumnThatRefersToThem) {
    Page page = page_of({
        text_line("Giống lúa này được trồng từ lâu.¹", 300, 900, 1200),
        text_line("Diện tích là 300 m² và sản lượng tăng", 1300, 900, 2200),
        text_line("1 Theo số liệu của hợp tác xã", 300, 3000, 1200),
        text_line("công bố năm 2023.", 300, 3060, 800),
        text_line("2 Bài sau kể về làng bên", 1300, 3000, 2200),
        text_line("TRẦN MINH", 1900, 3080, 2200),
    });
    const std::vector<Footnote> notes = take_footnotes(page, a4);
    ASSERT_EQ(notes.size(), 1u);  // "m²" is no mark
    EXPECT_EQ(notes[0].mark, "1");
    EXPECT_EQ(notes[0].text.text, "Theo số liệu của hợp tác xã công bố năm 2023.");
    EXPECT_EQ(page.lines.size(), 4u);
}

TEST(Footnotes, EndTheirColumn) {
    struct Case {
        const char* name;
        std::vector<Line> below;  // the mark
        std::vector<std::string> notes;
    };
    const Case cases[] = {
        {"two notes",
         {text_line("1 Luật Đất đai.", 300, 3000, 900), text_line("2 Luật Nhà ở.", 300, 3060, 900)},
         {"Luật Đất đai.", "Luật Nhà ở."}},
        {"raised number", {text_line("¹ Luật Đất đai.", 300, 3000, 900)}, {"Luật Đất đai."}},
        {"text goes on below",
         {text_line("1 Luật Đất đai.", 300, 2000, 900), text_line("Điều 2. Hiệu lực", 300, 2200, 900)},
         {}},
        {"no such mark", {text_line("7 Luật Đất đai.", 300, 3000, 900)}, {}},
        {"a lone number", {text_line("1", 300, 3000, 330)}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Page page = page_of(c.below);
        page.lines.push_back(text_line("Theo luật¹ và quy định²", 300, 600, 1200));
        std::vector<std::string> texts;
        for (const Footnote& note : take_footnotes(page, a4)) texts.push_back(note.text.text);
        EXPECT_EQ(texts, c.notes);
        EXPECT_EQ(page.lines.size(), c.below.size() + 1 - c.notes.size());
    }
}

}  // namespace
}  // namespace lumora::document
