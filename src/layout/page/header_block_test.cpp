#include "layout/page/header_block.h"

#include <gtest/gtest.h>

#include "layout/page/test_blocks.h"

namespace lumora::layout {
namespace {

TEST(HeaderBlock, StylesHeaderLines) {
    const std::pair<const char*, HeaderLineStyle> cases[] = {
        {"Cộng hòa xã hội chủ nghĩa Việt Nam", {true, false}},
        {"Độc lập - Tự do - Hạnh phúc", {true, false}},
        {"Độc lập", {false, false}},
        {"Hà Nội, ngày 05 tháng 3 năm 2024", {false, true}},
        {"ngày 5 tháng 3", {false, false}},
        {"V/v: góp ý dự thảo", {false, true}},
        {"UỶ BAN NHÂN DÂN", {true, false}},
        {"Số: 12/QĐ-UBND", {false, false}},
    };
    for (const auto& [text, style] : cases)
        EXPECT_EQ(header_line_style(make_text_facts(text)), style) << text;
}

TEST(Letterheads, NumbersBesideTheMottoAreAColumnOfTheirOwn) {
    const Page source = page_of({
        text_line("SỞ Y TẾ HÀ TĨNH", 350, 208, 759),
        text_line("CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 890, 208, 1800),
        text_line("MS: 01/BV-01", 1930, 210, 2160),
        text_line("BỆNH VIỆN ĐA KHOA", 331, 268, 777),
        text_line("Độc lập - Tự do - Hạnh phúc", 1050, 268, 1650),
        text_line("Số lưu trữ: 6129", 1900, 270, 2180),
        text_line("GIẤY RA VIỆN", 1045, 420, 1561),
    });
    const SynthesizedPage page = synthesize_page_blocks(source);
    const auto& head = block_at<TwoColumnBlock>(page, 0);
    ASSERT_EQ(head.columns.size(), 3u);
    EXPECT_EQ(head.columns[1].paragraphs.at(0).text, "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM");
    EXPECT_EQ(head.columns[2].paragraphs.at(1).text, "Số lưu trữ: 6129");
}

TEST(Letterheads, ParticularsBelowALetterheadAreNoPartOfIt) {
    std::vector<Line> lines{text_line("CÔNG TY ĐIỆN LỰC", 264, 197, 1054, bold),
                            text_line("THÔNG BÁO TIỀN ĐIỆN", 1727, 197, 2295, bold),
                            text_line("Điện lực Nông Cống", 263, 271, 927),
                            text_line("Kỳ 1 – Tháng 6/2026", 1603, 271, 2298)};
    float y = 392;
    for (const auto& [label, text] : {std::pair("Khách hàng", "Đỗ Nguyên Viên"),
                                      {"Địa chỉ", "Tổ dân phố số 14, phường Nam Hoa Lư"},
                                      {"Điện thoại", "0885-810-714"},
                                      {"Mã khách hàng", "PA07NC0096540"}}) {
        lines.push_back(text_line(label, 264, y, 600));
        lines.push_back(text_line(text, 903, y, 1299));
        y += 76;
    }
    const SynthesizedPage page = synthesize_page_blocks(page_of(std::move(lines)));
    ASSERT_EQ(page.blocks.size(), 5u);
    EXPECT_EQ(block_at<ParagraphEntry>(page, 1).paragraph.text, "Khách hàng Đỗ Nguyên Viên");
}

// Of a receipt: a head, the title beside the numbers, then the text, above which nothing stands at the right.
TEST(Letterheads, TheHeadOfAReceiptEndsAboveItsText) {
    const Page source = page_of({
        text_line("CÔNG TY TNHH XÂY LẮP AN KHÁNH", 200, 200, 1150),
        text_line("Mẫu số 01 - TT", 1750, 200, 2050),
        text_line("Số 15 Trần Phú, phường 3", 200, 270, 900),
        text_line("(Ban hành theo Thông tư số 200/2014/TT-BTC)", 1500, 270, 2300),
        text_line("PHIẾU THU", {900, 400, 1300, 475}),
        text_line("Số: PT0231", 1600, 400, 1850),
        text_line("Ngày 14 tháng 5 năm 2025", 800, 490, 1400),
        text_line("Nợ: 1111", 1600, 470, 1800),
        text_line("Họ và tên người nộp tiền: Đinh Thị Thanh Nhàn", 200, 650, 1200),
        text_line("Địa chỉ: Tổ 7, phường 5, thành phố Tân Lập", 200, 750, 1100),
        text_line("Lý do nộp: Thu tiền thi công đợt 2 theo hợp đồng", 200, 850, 1350),
        text_line("Ngày 14 tháng 5 năm 2025", 1700, 950, 2300),
    });
    const SynthesizedPage page = synthesize_page_blocks(source);
    ASSERT_EQ(page.blocks.size(), 6u);
    EXPECT_EQ(block_at<TwoColumnBlock>(page, 0).columns.at(0).paragraphs.size(), 2u);
    EXPECT_EQ(block_at<TwoColumnBlock>(page, 1).columns.at(0).paragraphs.at(0).text, "PHIẾU THU");
    EXPECT_EQ(block_at<ParagraphEntry>(page, 2).paragraph.line_count, 1u);
}

// Of a company: the sides stand close, and their lines at different heights.
TEST(Letterheads, PartTheSidesOfALetterhead) {
    const Page source = page_of({
        text_line("CÔNG TY CỔ PHẦN THỦY SẢN CÀ MAU", 280, 210, 1330, bold),
        text_line("Mẫu số B 01 – DN", 1870, 225, 2250, bold),
        text_line("XANH", 280, 280, 430, bold),
        text_line("(Ban hành theo Thông tư số 200/2014/TT-", 1415, 288, 2250),
        text_line("Ấp Tân Lộc, xã Tắc Vân, thành phố Cà Mau", 280, 340, 1170),
        text_line("BTC)", 2150, 350, 2250),
        text_line("BẢNG CÂN ĐỐI KẾ TOÁN", 910, 500, 1620, bold),
    });
    const SynthesizedPage page = synthesize_page_blocks(source);
    EXPECT_EQ(describe(page),
              (Texts{"<CÔNG TY CỔ PHẦN THỦY SẢN CÀ MAU", "<XANH", "<Ấp Tân Lộc, xã Tắc Vân, thành phố Cà Mau",
                     ">Mẫu số B 01 – DN", ">(Ban hành theo Thông tư số 200/2014/TT-", ">BTC)",
                     "BẢNG CÂN ĐỐI KẾ TOÁN"}));
    const auto& head = block_at<TwoColumnBlock>(page, 0);
    EXPECT_EQ(head.columns[0].paragraphs[1].alignment, Alignment::Left);
    EXPECT_EQ(head.columns[1].paragraphs[1].alignment, Alignment::Right);
}

TEST(Letterheads, SplitAJoinedLetterhead) {
    const Page source = joined_letterhead();
    const SynthesizedPage page = synthesize_page_blocks(source);
    EXPECT_EQ(describe(page),
              (Texts{"<UBND TỈNH HÀ NAM", "<Số: 15/QĐ-UBND", "<V/v: kế hoạch tuyển sinh năm 2024",
                     ">CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", ">Độc lập - Tự do - Hạnh phúc",
                     "Kính gửi: Các trường"}));
    const ParagraphBlock& motto = block_at<TwoColumnBlock>(page, 0).columns[1].paragraphs[0];
    EXPECT_TRUE(motto.bold);
    ASSERT_FALSE(motto.runs.empty());
    EXPECT_EQ(motto.runs.front(), (TextRun{6, false, true}));  // the mark of word 4 went along as word 0
}

}  // namespace
}  // namespace lumora::layout
