/*
 * Tests the package writer from outside, on whole archives and on single XML strings. For the
 * order of elements, a document that uses much of the model is packed, read back with libzip and
 * scanned against a table of permitted children. The other tests cover page counts, tab stops at
 * the margin and text that XML cannot hold.
 */
#include "export/docx/format/package.h"

#include <gtest/gtest.h>
#include <zip.h>

#include <map>

namespace lumora::docx {
namespace {

// What the format allows inside each set of properties, in its order.
const std::map<std::string, std::string> element_orders = {
    {"w:pPr",
     "pStyle keepNext keepLines pageBreakBefore widowControl numPr pBdr shd tabs spacing ind "
     "contextualSpacing jc textAlignment outlineLvl rPr sectPr"},
    {"w:rPr",
     "rStyle rFonts b bCs i iCs caps smallCaps strike color spacing w kern position sz szCs "
     "highlight u bdr shd vertAlign lang"},
    {"w:sectPr",
     "headerReference footerReference type pgSz pgMar pgBorders pgNumType cols vAlign titlePg docGrid"},
    {"w:tblPr", "tblStyle tblpPr tblW jc tblCellSpacing tblInd tblBorders shd tblLayout tblCellMar tblLook"},
    {"w:tcPr", "tcW gridSpan vMerge tcBorders shd noWrap tcMar textDirection vAlign"},
    {"w:pBdr", "top left bottom right between bar"},
    {"w:tblBorders", "top left bottom right insideH insideV"},
    {"w:tcBorders", "top left bottom right insideH insideV"},
    {"w:tblCellMar", "top left bottom right"},
    {"w:tbl", "tblPr tblGrid tr"},
    {"w:tr", "trPr tc"},
    {"w:tc", "tcPr tbl p"},
    {"w:p", "pPr r fldSimple"},
    {"w:numbering", "abstractNum num"},
    {"w:abstractNum", "nsid multiLevelType lvl"},
    {"w:lvl", "start numFmt suff lvlText lvlJc pPr rPr"},
    {"w:num", "abstractNumId lvlOverride"},
    {"w:styles", "docDefaults latentStyles style"},
    {"w:style", "name basedOn next link uiPriority qFormat pPr rPr tblPr"},
};

// Scans tag by tag with a stack of the open elements, which is enough for XML whose text and
// attributes hold no bare angle brackets. Parents missing from the table are not checked, but
// their children still go on the stack.
void check_order(const std::string& xml) {
    struct Open {
        std::string name;
        std::size_t reached = 0;  // in its order
    };
    std::vector<Open> open;
    for (std::size_t at = xml.find("?>"); (at = xml.find('<', at)) != xml.npos; ++at) {
        if (xml[at + 1] == '/') {
            open.pop_back();
            continue;
        }
        // The name ends at a space, a slash or the closing bracket, so "<w:b/>" gives "w:b".
        const std::string name = xml.substr(at + 1, xml.find_first_of(" />", at + 1) - at - 1);
        if (const auto order = open.empty() ? element_orders.end() : element_orders.find(open.back().name);
            order != element_orders.end()) {
            // The position in the list serves as the rank: in w:rPr, rFonts is found at 7 and b at
            // 14, so b may follow rFonts but not the other way round. The spaces on both sides
            // keep "b" from matching within "bCs". substr(2) drops the prefix "w:".
            const std::size_t place = (' ' + order->second + ' ').find(' ' + name.substr(2) + ' ');
            ASSERT_NE(place, std::string::npos) << name << " in " << open.back().name;
            // Equal ranks pass, since rows, cells and runs may repeat.
            EXPECT_GE(place, open.back().reached) << name << " in " << open.back().name;
            open.back().reached = place;
        }
        // An element that closes itself has no end tag to take it off the stack again.
        if (xml[xml.find('>', at) - 1] != '/') open.push_back({name});
    }
    EXPECT_TRUE(open.empty());
}

// Reads the parts whose names end in .xml. Relations end in .rels and are left out, as are
// pictures. An archive that does not open gives an empty list.
std::vector<std::string> xml_parts(const std::filesystem::path& path) {
    std::vector<std::string> parts;
    zip_t* package = zip_open(path.c_str(), ZIP_RDONLY, nullptr);
    for (zip_int64_t i = 0; package && i < zip_get_num_entries(package, 0); ++i) {
        zip_stat_t status;
        zip_stat_index(package, static_cast<zip_uint64_t>(i), 0, &status);
        if (!std::string_view(status.name).ends_with(".xml")) continue;
        zip_file_t* file = zip_fopen_index(package, static_cast<zip_uint64_t>(i), 0);
        // The string is made at its full size first, and libzip writes straight into it.
        zip_fread(file, parts.emplace_back(status.size, ' ').data(), status.size);
        zip_fclose(file);
    }
    if (package) zip_discard(package);
    return parts;
}

// Everything that the model can say, at once.
Document rich_document() {
    Document document;
    // Five bytes that are no real picture will do, because packing copies them without decoding.
    const std::size_t picture = document.media.add("bytes", "png").value();
    Paragraph item;
    item.align = Align::Justified;
    item.mark = RunStyle{.size = 26, .bold = true, .italic = true};
    item.keep_with_next = item.page_break_before = true;
    item.list = ListPlace{10, 1};
    item.tabs = {{TabStop::Kind::Number, 960}, {TabStop::Kind::Right, 9000, TabStop::Leader::Dots}};
    item.spacing = Spacing{0, 60, 264, false};
    item.rule_above = Border{"single", 4};
    item.indent = Indent{960, -360, 300};
    item.outline_level = 2;
    item.section = Section{.columns = 2, .start = Section::Start::Continuous};
    item.runs = {{{.underline = true, .raise = RunStyle::Raise::Superscript}, "a"},
                 {{}, LineBreak{}},
                 {{}, TabCharacter{}},
                 {{}, Picture{picture, 635, 635}}};
    Cell cell{.width = 900, .span = 2, .merge = Cell::Merge::Restart, .fill = "D9D9D9"};
    cell.borders = {Border{}, Border{}, Border{}, Border{}};
    cell.center_vertically = true;
    // The same paragraph stands in the body, in the table and in the table within the frame, so
    // its properties are checked in all three places.
    cell.paragraphs = {item};
    Table table{.width = 900, .grid = {450, 450}, .grid_style = true, .borders = Border{}};
    // The second row has a cell without paragraphs, the case in which the writer has to supply an
    // empty one.
    table.rows = {{.header = true, .can_split = false, .height = 300, .cells = {cell}}, {.cells = {Cell{}}}};
    document.body.emplace_back(item);
    document.body.emplace_back(table);
    document.body.emplace_back(Frame{900, 140, {table}});
    document.list_kinds = {{10, {{.text = "%1."}, {.text = "%2)"}}}};
    // List 10 uses kind 10 and begins level 1 at 3; the paragraph above refers to it by the number
    // 10.
    document.lists = {{10, 10, 1, 3}};
    Paragraph number;
    number.runs = {{{}, "Trang "}, {{}, PageNumber{}}};
    document.running = {.header = {number}, .footer = {number}, .on_first_page = false, .first_number = 5};
    return document;
}

TEST(DocxPackage, KeepsTheOrderThatTheFormatAsksFor) {
    const std::filesystem::path path = testing::TempDir() + "lumora_order.docx";
    ASSERT_TRUE(write_package(rich_document(), path));
    const std::vector<std::string> parts = xml_parts(path);
    // Removed before the checks, so that a failing one does not leave the file behind.
    std::filesystem::remove(path);
    // The content types, document, styles, numbering, settings, one header and one footer. There
    // are no notes, and so no footnotes part.
    ASSERT_EQ(parts.size(), 7u);
    for (const std::string& part : parts) check_order(part);
}

TEST(DocxPackage, CountsThePagesOfAnotherPartAnew) {
    Document document;
    Paragraph number, end;
    number.runs = {{{}, PageNumber{}}};
    document.running = {.header = {number}, .on_first_page = false};
    for (const std::size_t part : {0, 1}) {  // the letter, then its annex in two sections
        end.section = Section{.part = part};
        document.body.emplace_back(end);
    }
    // The last section continues part 1. That makes three sections in two parts: 0, 1, 1.
    document.section.part = 1;
    const std::filesystem::path path = testing::TempDir() + "lumora_parts.docx";
    ASSERT_TRUE(write_package(document, path));
    std::string all;
    for (const std::string& part : xml_parts(path)) all += part;
    std::filesystem::remove(path);
    // Counts over all XML parts joined together; the texts sought are beginnings of tags, so
    // further attributes do not matter.
    const auto count = [&](std::string_view text) {
        std::size_t found = 0;
        for (std::size_t at = all.find(text); at != all.npos; at = all.find(text, at + 1)) ++found;
        return found;
    };
    // Only the step from part 0 to part 1 restarts the count; the third section goes on counting.
    EXPECT_EQ(count("<w:pgNumType w:start=\"1\""), 1u);
    // One for the first section of each part, as the running text is to be missing from its first
    // page.
    EXPECT_EQ(count("<w:titlePg"), 2u);
}

TEST(DocxPackage, EndsRunningTextAtTheMarginOfEachPaper) {
    Document document;
    Paragraph head, end;
    // A stop at 0 stands for the right margin, so its real position depends on the width of the
    // text.
    head.tabs = {{TabStop::Kind::Right, 0}};
    head.runs = {{{}, "Báo cáo"}, {{}, TabCharacter{}}, {{}, "2024"}};
    end.section = Section{.left = 1000, .right = 906};
    document.body = {end, end};
    document.section = {.width = 16838, .height = 11906, .left = 1000, .right = 838};
    document.running.header = {head};
    const std::vector<RunningPart> parts = running_parts(document);
    // Three sections but two widths: 11906 - 1000 - 906 = 10000 for the first two, and 16838 -
    // 1000 - 838 = 15000 for the last. Sections of one width share a header.
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_TRUE(running_xml(parts[0]).contains("w:pos=\"10000\""));
    EXPECT_TRUE(running_xml(parts[1]).contains("w:pos=\"15000\""));
    const std::string xml = document_xml(document);
    const std::size_t first = xml.find("r:id=\"header\""), second = xml.find("r:id=\"header2\"");
    EXPECT_LT(first, second);
    // Together with the check above, this also proves that both were found, since npos is larger
    // than any size.
    EXPECT_LT(second, xml.size());
    // The second section needs no reference of its own: without one, a section takes over the
    // header of the section before.
    EXPECT_EQ(xml.find("r:id=\"header\"", first + 1), xml.npos);
}

TEST(DocxPackage, WritesAnyTextAsReadableXml) {
    Document document;
    Paragraph paragraph;
    // Markup characters are escaped, the control characters 1 and 11 dropped, the stray byte 0xFF
    // replaced by U+FFFD, and U+FFFF, which XML forbids, dropped as well.
    paragraph.runs.push_back({{}, std::string("A&B <\x01\x0b> \xff ệ\uFFFF")});
    document.body.emplace_back(paragraph);
    EXPECT_NE(document_xml(document).find(">A&amp;B &lt;&gt; \uFFFD ệ</w:t>"), std::string::npos);
}

}  // namespace
}  // namespace lumora::docx
