#pragma once

#include <algorithm>
#include <string>
#include <variant>
#include <vector>

#include "layout/model/test_lines.h"
#include "layout/page/page_blocks.h"

// Pages for tests, and what becomes of them as texts that can be compared.
namespace lumora::layout {

using Flags = std::vector<std::string>;
inline const Flags bold{"bold"}, italic{"italic"}, bold_italic{"bold", "italic"};

inline Page newspaper_columns(const std::string& last_left, const std::string& first_right) {
    std::vector<Line> lines{text_line("Một dòng dài chạy hết chiều ngang của trang giấy", 300, 900, 2200)};
    for (int i = 0; i < 8; ++i) {
        const std::string text = std::to_string(i) + " mười hai dòng chữ thường nối tiếp nhau qua";
        const float y = 1100 + 70.0f * static_cast<float>(i);
        lines.push_back(text_line("trái " + text + (i == 7 ? last_left : ""), 300, y, 1150));
        lines.push_back(text_line((i == 0 ? first_right : "phải ") + text, 1330, y, 2200));
    }
    return page_of(std::move(lines));
}

// Lines of the columns lie at different heights, and a picture stands in one of them.
inline Page article() {
    std::vector<Line> lines{
        text_line("Tóm tắt: thí nghiệm được bố trí trong hai vụ mùa tại bốn huyện của tỉnh.", 300, 560, 2200),
        text_line("Từ khóa: lúa nếp, mật độ cấy", 300, 670, 900)};
    const auto add = [&](float x, float y, int count, const char* side) {
        for (int i = 0; i < count; ++i)
            lines.push_back(text_line(side + std::to_string(i) + " dòng chữ chạy hết cột báo, không dừng", x,
                                      y + 70 * static_cast<float>(i), x + 900));
    };
    add(300, 840, 20, "trái");
    lines.push_back(text_line("4,21", 1500, 900, 1570));
    lines.push_back(text_line("4,86", 1700, 950, 1770));
    lines.push_back(text_line("2022", 1500, 1300, 1570));
    add(1300, 1457, 11, "phải");
    lines.push_back(
        text_line("1. Ghi chú chạy dưới cả hai cột của trang báo này, ở cuối trang", 300, 2400, 1700));
    Page page = page_of(std::move(lines));
    page.layout_regions = {{"", "picture", LayoutRole::Figure, box_polygon({1310, 850, 2190, 1400}), 0.9f}};
    return page;
}

// Paragraphs of a contract, each beside its translation, and who signs below.
inline Page translated_contract() {
    std::vector<Line> lines{text_line("HỢP ĐỒNG MUA BÁN HÀNG HÓA", 800, 500, 1700, bold)};
    float y = 700;
    for (int i = 1; i <= 3; ++i) {
        const std::string number = std::to_string(i);
        lines.push_back(text_line("ĐIỀU " + number, 300, y, 500, bold));
        lines.push_back(text_line("ARTICLE " + number, 1260, y, 1500, bold));
        for (int k = 0; k < 2; ++k) {
            y += 70;
            lines.push_back(text_line("Bên bán đồng ý giao hàng tại cảng Cát Lái trước ngày", 300, y, 1200));
            lines.push_back(
                text_line("The seller agrees to deliver the goods at the port of", 1260, y, 2200));
        }
        y += 70;
        lines.push_back(text_line("hai mươi.", 300, y, 500));
        lines.push_back(text_line("Cat Lai.", 1260, y, 1420));
        y += 100;
    }
    lines.push_back(text_line("ĐẠI DIỆN BÊN BÁN", 500, y, 950, bold));
    lines.push_back(text_line("ĐẠI DIỆN BÊN MUA", 1500, y, 1950, bold));
    return page_of(std::move(lines));
}

inline Page exam_in_columns() {
    std::vector<Line> lines;
    for (int i = 0; i < 6; ++i) {
        const float x = i < 3 ? 300.0f : 1300.0f, y = 500 + 220 * static_cast<float>(i % 3);
        lines.push_back(
            text_line("Câu " + std::to_string(i + 1) + ". Tỉnh nào không giáp biển?", x, y, x + 880));
        lines.push_back(text_line("A. Cà Mau", x, y + 70, x + 200));
        lines.push_back(text_line("B. Lào Cai", x + 450, y + 70, x + 650));
        lines.push_back(text_line("C. Bến Tre", x, y + 140, x + 200));
        lines.push_back(text_line("D. Nghệ An", x + 450, y + 140, x + 650));
    }
    return page_of(std::move(lines));
}

// Both parts of the head in one line, as some engines read it.
inline Page joined_letterhead() {
    return page_of({
        text_line("UBND TỈNH HÀ NAM CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 300, 250, 2250,
                  {"word-italic:4:CỘNG", "word-count:12"}),
        text_line("Số: 15/QĐ-UBND", 450, 320, 850),
        text_line("Độc lập - Tự do - Hạnh phúc", 1450, 320, 2050),
        text_line("V/v: kế hoạch", 450, 390, 850),
        text_line("tuyển sinh năm 2024", 450, 450, 900),
        text_line("Kính gửi: Các trường", 800, 800, 1500),
    });
}

inline Page exam() {
    std::vector<Line> lines{text_line("ĐỀ KIỂM TRA", 1000, 250, 1480)};
    for (int i = 0; i < 3; ++i) {
        const float y = 500 + 300.0f * static_cast<float>(i);
        lines.push_back(
            text_line("Câu " + std::to_string(i + 1) + ": Thủ đô của nước nào nằm bên sông?", 300, y, 1900));
        lines.push_back(text_line("A. Pháp", 350, y + 70, 600));
        lines.push_back(text_line("B. Áo", 850, y + 72, 1000));
        lines.push_back(text_line("C. Ý", 1350, y + 68, 1450));
        lines.push_back(text_line("D. Anh", 1850, y + 70, 2050));
    }
    return page_of(std::move(lines));
}

inline std::string describe(const ParagraphBlock& p) {
    std::string text = p.list_marker ? *p.list_marker + "|" + p.text : p.text;
    std::ranges::replace(text, '\n', '/');
    return text;
}

// One line a paragraph; columns are marked with < and >.
inline std::vector<std::string> describe(const SynthesizedPage& page) {
    std::vector<std::string> result;
    const auto add = [&](const char* mark, const std::vector<ParagraphBlock>& paragraphs) {
        for (const ParagraphBlock& p : paragraphs) result.push_back(mark + describe(p));
    };
    for (const PageBlock& block : page.blocks) {
        if (const auto* entry = std::get_if<ParagraphEntry>(&block)) {
            result.push_back(describe(entry->paragraph));
        } else if (const auto* columns = std::get_if<TwoColumnBlock>(&block)) {
            add("<", columns->columns[0].paragraphs);
            add(">", columns->columns[1].paragraphs);
        } else if (const auto* section = std::get_if<ColumnSection>(&block)) {
            for (const PageBlock& inner : section->blocks) {
                const auto* entry = std::get_if<ParagraphEntry>(&inner);
                result.push_back(entry ? "|" + describe(entry->paragraph) : "[image]");
            }
        } else {
            result.push_back(std::holds_alternative<TableBlock>(block) ? "[table]" : "[image]");
        }
    }
    return result;
}

using Texts = std::vector<std::string>;

template <typename Block>
const Block& block_at(const SynthesizedPage& page, std::size_t i) {
    return std::get<Block>(page.blocks.at(i));
}

}  // namespace lumora::layout
