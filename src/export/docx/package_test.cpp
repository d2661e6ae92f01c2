#include "export/docx/package.h"

#include <gtest/gtest.h>

namespace lumora::docx {
namespace {

TEST(DocxPackage, KeepsTheOrderThatTheFormatAsksFor) {
    Paragraph item;
    item.align = Align::Justified;
    item.mark = RunStyle{.size = 26, .bold = true};
    item.keep_with_next = true;
    item.list = ListPlace{10, 1};
    item.tabs = {{TabStop::Kind::Number, 960, false}};
    item.spacing = Spacing{0, 60, 264, false};
    item.indent = Indent{960, -360};
    item.outline_level = 2;
    item.section = Section{};
    Document document;
    document.body.emplace_back(item);

    std::size_t position = 0;
    const std::string xml = document_xml(document);
    for (const char* element :
         {"<w:keepNext/>", "<w:numPr>", "<w:tabs>", "<w:spacing ", "<w:ind ", "<w:jc ", "<w:outlineLvl ",
          "<w:rPr><w:b/><w:bCs/><w:sz ", "<w:sectPr><w:pgSz ", "<w:pgMar ", "<w:cols "}) {
        position = xml.find(element, position);
        ASSERT_NE(position, std::string::npos) << element << " in " << xml;
    }
}

TEST(DocxPackage, WritesAnyTextAsReadableXml) {
    Document document;
    Paragraph paragraph;
    paragraph.runs.push_back({{}, std::string("A&B <\x01\x0b> \xff ệ\uFFFF")});
    document.body.emplace_back(paragraph);
    EXPECT_NE(document_xml(document).find(">A&amp;B &lt;&gt; \uFFFD ệ</w:t>"), std::string::npos);
}

}  // namespace
}  // namespace lumora::docx
