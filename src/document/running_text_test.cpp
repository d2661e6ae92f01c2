/*
 * Checks which margin lines become header and footer and which must stay on the pages. Each test
 * builds pages from texts and boxes, then compares the joined header and footer, or counts the
 * lines left behind. strip_running_page_numbers and turn_papers are tested here as well. Except
 * for turn_papers, the geometry is left empty, so the paper has its default width.
 */
#include "document/running_text.h"

#include <gtest/gtest.h>

#include "document/page_entries.h"
#include "document/page_numbers.h"
#include "layout/model/test_lines.h"

namespace lumora::document {
namespace {

using Rows = std::vector<std::vector<RunningLine>>;

Line line_at(std::string text, const Box& box) {
    return layout::text_line(std::move(text), box);
}

Page page_with(std::uint64_t index, std::vector<Line> lines) {
    Page page = layout::page_of(std::move(lines));
    page.index = index;
    return page;
}

// With "#" for the number of the page.
std::string text_of(const Rows& rows) {
    std::string text;
    for (const auto& row : rows)
        for (RunningLine line : row) {
            // number_at is an offset into the text without its number. The loop copies each line,
            // so the insertion leaves the rows as they are.
            if (line.number_at) line.text.insert(*line.number_at, "#");
            text += line.text;
        }
    return text;
}

TEST(PageNumbers, GoOnlyWhenTheyRiseWithThePages) {
    struct Case {
        std::vector<const char*> bottom;
        bool removed;
    };
    // The same 7 on three pages doesn't rise, and a single 2024 is not taken for a page number, so
    // both stay. "x" stands for a page without a number: gaps are allowed, and in the last case
    // the count goes back to 2 on the fourth page and the numbers still go.
    const Case cases[] = {
        {{"1", "2", "3"}, true}, {{"5", "6", "7"}, true}, {{"7", "7", "7"}, false},
        {{"- 1 -"}, true},       {{"2024"}, false},       {{"Trang 1/3", "x", "y"}, true},
        {{"x", "2", "3"}, true}, {{"x", "2", "x"}, true}, {{"x", "2", "x", "2", "3", "4"}, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bottom.front());
        std::vector<Page> pages;
        for (std::size_t i = 0; i < c.bottom.size(); ++i)
            pages.push_back(page_with(i, {line_at(c.bottom[i], {1220, 3300, 1270, 3340})}));
        strip_running_page_numbers(pages, {});
        std::size_t numbers = 0;
        // Counts the lines that still have a digit, so one number left over is enough for a case
        // to count as not removed.
        for (const Page& page : pages)
            for (const Line& line : page.lines)
                numbers += line.text.find_first_of("0123456789") != std::string::npos;
        EXPECT_EQ(numbers == 0, c.removed);
    }

    // The last number of an entry in an index.
    std::vector<Page> index{page_with(0, {line_at("trong chất lỏng, 115, 163,", {900, 3250, 1400, 3290}),
                                          line_at("238", {900, 3300, 960, 3340})})};
    // "238" is 40 high and starts just 10 below a line that ends in a comma. It continues that
    // entry, so both lines must be left.
    strip_running_page_numbers(index, {});
    EXPECT_EQ(index[0].lines.size(), 2u);
}

TEST(RunningHeads, BecomesHeaderAndFooter) {
    const auto head = [](std::string text) { return line_at(std::move(text), {800, 100, 1700, 140}); };
    const auto foot = [](std::string text) { return line_at(std::move(text), {1900, 3380, 2300, 3420}); };
    const auto body = [](std::string text) { return line_at(std::move(text), {300, 900, 2200, 950}); };
    std::vector<Page> pages;
    // The pages count 7, 8, 9, with 9 as the total too, so the last page reads "9/9". The first
    // page has no blank before its dash: the three match only if blanks are ignored, and the
    // footer must have the first page's spelling.
    for (int i = 0; i < 3; ++i)
        pages.push_back(
            page_with(i, {head("Tạp chí Khoa học 2025, 23(2)"), body("Đoạn " + std::to_string(i)),
                          foot("Trang " + std::to_string(i + 7) + (i ? "/9 – Đề 132" : "/9– Đề 132"))}));
    const RunningText running = take_running_text(pages, {});
    ASSERT_EQ(running.header.size(), 1u);
    ASSERT_EQ(running.footer.size(), 1u);
    EXPECT_EQ(text_of(running.header), "Tạp chí Khoa học 2025, 23(2)");
    EXPECT_EQ(text_of(running.footer), "Trang #/9– Đề 132");
    EXPECT_EQ(running.footer[0][0].place, layout::Alignment::Right);
    // 7 stands on page index 0, so the count begins with it.
    EXPECT_EQ(running.first_number, 7u);
    EXPECT_TRUE(running.on_first_page);
    // The head and foot are gone from each page and the body line is left.
    for (const Page& page : pages) EXPECT_EQ(page.lines.size(), 1u);

    // From the second page on, as in letters; and what does not run through stays.
    pages = {page_with(0, {body("Kính gửi")}), page_with(1, {head("2"), body("Đoạn")}),
             page_with(2, {head("3"), foot("Bảng 5"), body("Đoạn")})};
    const RunningText letter = take_running_text(pages, {});
    ASSERT_EQ(letter.header.size(), 1u);
    EXPECT_FALSE(letter.on_first_page);
    // 2 on page index 1 gives 2 - 1 = 1 for the first page, although that page bears no number.
    EXPECT_EQ(letter.first_number, 1u);
    // "Bảng 5" first stands on page index 2, too late for a text that runs through, so it stays
    // beside the body.
    EXPECT_EQ(pages[2].lines.size(), 2u);
}

TEST(RunningHeads, OfASinglePageStandApartFromItsText) {
    struct Case {
        const char* text;
        Box box;
        const char *header, *footer;
    };
    // "57" is alone at the top and above 1. "Trang 1/4" may have other words after it because it
    // is at the foot. "1 Theo Niên giám thống kê" has letters after its number, so it counts no
    // pages, and it doesn't begin with a letter as an address must. The company's name is at the
    // top, where small print doesn't count, and has no number.
    const Case cases[] = {{"57", {1200, 120, 1250, 160}, "#", ""},
                          {"Trang 1/4 – Mã đề 132", {900, 3350, 1500, 3390}, "", "Trang #/4 – Mã đề 132"},
                          {"1 Theo Niên giám thống kê", {1000, 3350, 1300, 3390}, "", ""},
                          {"CÔNG TY MINH PHÁT", {300, 120, 900, 170}, "", ""}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        // The two lines further in give the margin line a text to stand apart from.
        std::vector<Page> pages = {page_with(
            0, {line_at("Kính gửi: Ban quản lý chợ", {300, 900, 1000, 950}),
                line_at("Kính mong được giúp đỡ.", {300, 1000, 950, 1050}), line_at(c.text, c.box)})};
        const RunningText running = take_running_text(pages, {});
        EXPECT_EQ(text_of(running.header), c.header);
        EXPECT_EQ(text_of(running.footer), c.footer);
    }
}

TEST(RunningHeads, OfALetterLeaveItsAnnexAlone) {
    const auto body = [](std::string text) { return line_at(std::move(text), {300, 900, 2200, 950}); };
    std::vector<Page> pages = {page_with(0, {body("Điều 1")}),
                               page_with(1, {line_at("2", {1200, 120, 1230, 160}), body("Điều 2")}),
                               page_with(2, {body("Phụ lục")})};
    // Lays the third page on its side, which marks it as the annex.
    std::swap(pages[2].width, pages[2].height);
    // A "2" on one page of three is not enough for find_repeated, and find_parts sees no number in
    // the annex. The two upright pages are then tried alone, where a bare "2" on the second
    // passes. That is why page_count is 2.
    const RunningText running = take_running_text(pages, {});
    EXPECT_EQ(text_of(running.header), "#");
    EXPECT_FALSE(running.on_first_page);
    EXPECT_EQ(running.page_count, 2u);
}

// Receipts, letters and the papers of one file look alike in their margins too.
TEST(PageEntries, TurnThePaperWithThePage) {
    struct Case {
        std::int32_t turned;  // by the recognition
        bool scanned, image_page, expected;
    };
    // expected tells whether the paper ends up upright. It starts on its side, 16838 by 11906,
    // under an upright page. A turn by the recognition or a scan is enough to swap its sides; with
    // neither it stays, and so does an image page even with both.
    for (const auto& [turned, scanned, image_page, expected] :
         {Case{90, false, false, true}, Case{0, true, false, true}, Case{0, false, false, false},
          Case{90, true, true, false}}) {
        Page page = page_with(0, {});  // upright
        page.orientation = turned;
        PageGeometry paper{.width = 16838, .height = 11906, .image_page = image_page, .scanned = scanned};
        turn_papers({&page, 1}, {&paper, 1});
        EXPECT_EQ(paper.width < paper.height, expected) << turned << scanned << image_page;
    }
}

TEST(RunningHeads, CountAnnexesOnTheirOwn) {
    struct Case {
        std::vector<const char*> numbers;  // none: ""
        std::size_t turned;                // the pages from here on lie on their side
        std::vector<std::size_t> parts;
    };
    // In the first case index 2 begins a part, after which 2 and 3 count from there. In the second
    // no number follows the turn. In the third 3 stands where 2 is due, and in the last 5 does.
    const Case cases[] = {{{"", "2", "", "2", "3"}, 2, {2}},
                          {{"", "2", "", ""}, 2, {}},         // only the letter counts
                          {{"", "2", "", "3", "4"}, 2, {}},   // no page of the annex
                          {{"", "5", "", "2", "3"}, 2, {}}};  // of something else
    for (const Case& c : cases) {
        std::vector<Page> pages;
        for (std::size_t i = 0; i < c.numbers.size(); ++i) {
            pages.push_back(page_with(i, {line_at("Một dòng chữ", {300, 900, 2200, 950})}));
            if (i >= c.turned) std::swap(pages[i].width, pages[i].height);
            // The first character of an empty string is the terminator, so such a page gets no
            // line for a number.
            if (*c.numbers[i]) pages[i].lines.push_back(line_at(c.numbers[i], {1220, 100, 1250, 140}));
        }
        const RunningText running = take_running_text(pages, {});
        EXPECT_EQ(running.parts, c.parts);
        // Without parts the header may still have the number of the letter alone, as in the second
        // case, so it isn't checked.
        if (c.parts.empty()) continue;
        EXPECT_EQ(text_of(running.header), "#");
        EXPECT_FALSE(running.on_first_page);
    }
}

TEST(RunningHeads, TakesNothingThatBelongsToThePages) {
    struct Row {
        // There is no bottom, as the boxes are built 40 high.
        float left, top, right;
        std::vector<const char*> texts;  // by page
    };
    struct Case {
        const char* name;
        std::vector<Row> rows;
        std::string header, footer;  // what they hold, "" for none
    };
    // Its text differs from page to page, so it can't be taken for a repeated one.
    const Row body{300, 900, 2200, {"Điều thứ nhất", "Quyền của bên thuê", "Nghĩa vụ của bên thuê"}};
    // "Số phiếu: 124" rises, but the words before it don't name a page, and "00124" has more than
    // three digits. "Hợp đồng số 45" is missing from one of four written pages. The letterhead
    // ends at 190 and the line below it, which differs, starts at 205: a gap of 15 against a least
    // one of 24. "1.250.000" has no letters. The signer's name starts 310 below its office, both
    // with their middle at 1700.
    const Case cases[] = {
        {"digits stay as printed",
         {{300,
           100,
           1100,
           {"Đề 007 - 0243.825.0061 - 19035678901", "Đề 007 - 0243.825.0061 - 19035678901",
            "Đề 007 - 0243.825.0061 - 19035678901"}},
          body},
         "Đề 007 - 0243.825.0061 - 19035678901",
         ""},
        {"one letter misread",
         {{300, 100, 1100, {"Tạp chí Khoa học 2025", "Tạp chí Khoa hoc 2025", "Tạp chí Khoa học 2025"}},
          body},
         "Tạp chí Khoa học 2025",
         ""},
        {"numbers of receipts",
         {{300, 100, 800, {"Số phiếu: 124", "Số phiếu: 125", "Số phiếu: 126"}}, body},
         "",
         ""},
        {"numbers that no counter prints", {{300, 100, 400, {"00124", "00125", "00126"}}, body}, "", ""},
        {"a page without it",
         {{300, 100, 900, {"Hợp đồng số 45", "Hợp đồng số 45", "Hợp đồng số 45", nullptr}},
          {300, 900, 2200, {"Điều thứ nhất", "Quyền của bên thuê", "Nghĩa vụ của bên thuê", "Căn cước"}}},
         "",
         ""},
        {"a letterhead",
         {{300, 150, 900, {"SỞ TÀI NGUYÊN", "SỞ TÀI NGUYÊN"}}, {300, 205, 900, {"Số: 12/VP", "Số: 15/VP"}}},
         "",
         ""},
        {"an amount on both sheets",
         {{300, 900, 2200, {"Phí giữ xe tháng tư", "Tiền điện của văn phòng"}},
          {1800, 3300, 2000, {"1.250.000", "1.250.000"}}},
         "",
         ""},
        {"a form filled in again",
         {{300, 100, 900, {"CÔNG TY MINH PHÁT", "CÔNG TY MINH PHÁT"}},
          {1900, 100, 2000, {"124", "125"}},
          {900, 600, 1500, {"PHIẾU THU", "PHIẾU THU"}},
          {300, 900, 900, {"Người nộp: An", "Người nộp: Bình"}},
          {300, 1200, 900, {"Thủ quỹ", "Thủ quỹ"}}},
         "",
         ""},
        {"names of signers",
         {{300, 900, 2200, {"Biên bản bàn giao", "Phụ lục"}},
          {1500, 2950, 1900, {"BÊN NHẬN", "BÊN NHẬN"}},
          {1500, 3300, 1900, {"Trần Thị Bình", "Trần Thị Bình"}}},
         "",
         ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<Page> pages;
        // The last row decides how many pages there are, so it needs a text for each of them. A
        // nullptr in another row leaves its line off that page.
        for (std::size_t p = 0; p < c.rows.back().texts.size(); ++p) {
            std::vector<Line> lines;
            for (const Row& row : c.rows)
                if (row.texts[p])
                    lines.push_back(line_at(row.texts[p], {row.left, row.top, row.right, row.top + 40}));
            pages.push_back(page_with(p, std::move(lines)));
        }
        const std::vector<Page> source = pages;
        const RunningText running = take_running_text(pages, {});
        // Runs on what take_running_text has left, so the count below fails if either of the two
        // takes a line.
        strip_running_page_numbers(pages, {});
        EXPECT_EQ(text_of(running.header), c.header);
        EXPECT_EQ(text_of(running.footer), c.footer);
        // Where a header is expected, lines do leave the pages, so the counts are compared in the
        // other cases. These expect no footer either.
        if (!c.header.empty()) continue;
        for (std::size_t p = 0; p < pages.size(); ++p)
            EXPECT_EQ(pages[p].lines.size(), source[p].lines.size());
    }
}

}  // namespace
}  // namespace lumora::document
