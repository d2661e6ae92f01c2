#include "store/record_json.h"

#include <gtest/gtest.h>

#include <limits>

namespace lumora {
namespace {

TEST(RecordJson, GivesBackWhatWasWritten) {
    Page page;
    page.index = 3;
    page.width = 2480;
    page.auto_skew_angle = -0.7f;
    page.status = PageStatus::Done;
    page.error = "cảnh báo";
    page.lines.push_back({"p3-l0",
                          {{{1, 2}, {30.5f, 2}, {30, 9}, {1, 9}}},
                          "Số: 12/QĐ",
                          "Số: l2/QĐ",
                          0.93f,
                          TextStatus::Edited,
                          {"bold"},
                          LineKind::CellPrint,
                          {{WordSpan{0, 0.9f, 1, 2, 3.5f, 4, "Số:"}, WordConfidenceSample{0, 0.9f, 0.8f}},
                           {{}, {}, "12/QĐ", "12/QĐ"}},
                          2,
                          Box{1, 9, 8, 9.5f}});
    page.tables.push_back(
        {"p3-t01", {}, 1, 1, "<table></table>", {{"p3-t01-r0c0", 0, 0, 1, 1, {}, "a", "a", 1}}});
    page.table_rule_edits.push_back({"p3-t01", {true, 4, 5, 6}, true});
    page.layout_regions.push_back({"r", "seal", LayoutRole::Seal, {}, 0.5f});
    const Document document{"id", "/a/b.pdf", "00", 9, {}, {page}};
    EXPECT_EQ(document_from_json(to_json(document, JsonStyle::Indented)).value(), document);
}

TEST(RecordJson, ReadsForgivingly) {
    struct Case {
        const char* json;
        bool accepted;
    };
    const Case cases[] = {
        {R"({"index": 2, "unknown": {"a": 1}})", true},
        {R"({"layout_regions": [{"role": "Poster"}]})", true},
        {R"({"auto_skew_angle": null})", true},
        {R"({"index": "2"})", false},
        {R"({"index": -1})", false},
        {R"({"width": 4294967296})", false},
        {R"({"lines": [{"polygon": [{"x": 1, "y": 1}]}]})", false},
        {R"([])", false},
        {R"({"index": 2)", false},
    };
    for (const auto& c : cases) EXPECT_EQ(page_from_json(c.json).has_value(), c.accepted) << c.json;
}

TEST(RecordJson, WritesShortFloatsAndNoInfinity) {
    Page page;
    page.auto_skew_angle = 0.6f;
    page.user_skew_angle = std::numeric_limits<float>::infinity();
    const std::string json = to_json(page, JsonStyle::Compact);
    EXPECT_NE(json.find(R"("auto_skew_angle":0.6,"user_skew_angle":0.0,)"), std::string::npos) << json;
}

}  // namespace
}  // namespace lumora
