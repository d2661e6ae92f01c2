#include "words/text_cleaner.h"

#include <gtest/gtest.h>

#include "store/line_flags.h"
#include "store/word_flags.h"

namespace lumora {
namespace {

Line line_of(std::string text, std::vector<std::string> flags = {}) {
    Line line;
    line.text = line.auto_text = std::move(text);
    line.score = 0.95f;
    line.flags = std::move(flags);
    read_word_flags(line);
    return line;
}

TEST(TextCleaner, RepairsWhatFitsAPattern) {
    const auto patterns = build_cleaner_patterns();
    const std::pair<const char*, const char*> cases[] = {
        {"Hà Nội, ngày 15tháng8 năm2O23", "Hà Nội, ngày 15 tháng 8 năm 2023"},
        {"QĐ-UBND ngày20 tháng", "QĐ-UBND ngày 20 tháng"},
        {"từ 15 / 08/ 2023 đến l6/8/2023", "từ 15/08/2023 đến 16/8/2023"},
        {"Số: l2 /QD - UBND", "Số: 12/QĐ-UBND"},
        {"Nghị định số 15 / 2020 / ND-CP", "Nghị định số 15/2020/NĐ-CP"},
        {"diện tích 120,5 m2, giá 5.000 đồng/m°", "diện tích 120,5 m², giá 5.000 đồng/m²"},
        {"1.25O.000 .000 đồng", "1.250.000.000 đồng"},
        {"1.250. 000 VNÐ", "1.250.000 VNĐ"},
        {"chair /'tfeə/ ghế", "chair /ˈtʃeə/ ghế"},
        {"judge [d3ʌd3], bird /b3:d/", "judge [dʒʌdʒ], bird /bɜːd/"},
    };
    for (const auto& [text, expected] : cases) {
        Line line = line_of(text);
        clean_ocr_lines(patterns, line, 0.6f);
        EXPECT_EQ(line.text, expected);
        EXPECT_EQ(line.auto_text, text);
        Line again = line;
        clean_ocr_lines(patterns, again, 0.6f);
        EXPECT_EQ(again.text, line.text);
    }
}

TEST(TextCleaner, LeavesRightTextAlone) {
    const auto patterns = build_cleaner_patterns();
    for (const auto text : {
             "1. 250.000 đồng đối với hộ nghèo",  // a point of a list, not 1.250.000
             "Mục 1, 2. 430.000 đồng",
             "ngày 45 tháng 13 năm 2023",
             "12/HD-BTC",
             "số 5/QĐ-SNV - UBND tỉnh",
             "Số 12 / 5 đường Lê Lợi",
             "A. Ill  B. lol  C. 1.Ill",
             "vật m1 = 2 kg và vật 4m2",
             "V.01, mã 010 203 004, a/b/c, và/hoặc/nếu",
             "https://example.vn/d3/a:b don't /home/d3/x",
             "tỷ lệ 1/2/3, khổ A4",
         }) {
        Line line = line_of(text);
        clean_ocr_lines(patterns, line, 0.6f);
        EXPECT_EQ(line.text, text);
        EXPECT_TRUE(line.flags.empty());
    }
    Line edited = line_of("ngày20 tháng 2");
    edited.status = TextStatus::Edited;
    clean_ocr_lines(patterns, edited, 1);
    EXPECT_EQ(edited.text, "ngày20 tháng 2");
}

TEST(TextCleaner, WordRecordsFollowTheText) {
    const auto patterns = build_cleaner_patterns();
    Line line =
        line_of("Số: 12 /QĐ ngày20 tháng 2",
                {"word-span:0:9900:0.0,0.0,20.0,10.0:Số:", "word-span:1:8000:30.0,0.0,50.0,10.0:12",
                 "word-span:2:9000:55.0,1.0,85.0,12.0:/QĐ", "word-span:3:9700:90.0,0.0,150.0,10.0:ngày20",
                 "word-span:4:9800:160.0,0.0,200.0,10.0:tháng", "word-span:5:9900:210.0,0.0,220.0,10.0:2",
                 "word-bold:3:ngày20", "word-bold:1:12", "word-count:6"});
    clean_ocr_lines(patterns, line, 0.6f);
    EXPECT_EQ(line.text, "Số: 12/QĐ ngày 20 tháng 2");
    EXPECT_EQ(stored_flags(line),
              (std::vector<std::string>{
                  "word-span:0:9900:0.0,0.0,20.0,10.0:Số:", "word-span:1:8000:30.0,0.0,85.0,12.0:12/QĐ",
                  "word-span:2:9700:90.0,0.0,130.0,10.0:ngày", "word-span:3:9700:130.0,0.0,150.0,10.0:20",
                  "word-span:4:9800:160.0,0.0,200.0,10.0:tháng", "word-span:5:9900:210.0,0.0,220.0,10.0:2",
                  "word-count:6", "word-bold:2:ngày", "word-bold:3:20"}));

    Line partial = line_of("ngày20 tháng 2", {"word-span:0:9900:0.0,0.0,20.0,10.0:khác"});
    clean_ocr_lines(patterns, partial, 0.99f);
    EXPECT_TRUE(has_flag(partial, flag::word_spans_stale));
    EXPECT_TRUE(has_flag(partial, flag::low_confidence));
    clean_ocr_lines(patterns, partial, 0.5f);
    EXPECT_FALSE(has_flag(partial, flag::low_confidence));
}

TEST(TextCleaner, PhoneticRepairSparesEditedLines) {
    std::vector<Page> pages(1);
    pages[0].lines = {line_of("see /si:/"), line_of("see /si:/")};
    pages[0].lines[1].status = TextStatus::Edited;
    const auto repaired = repair_ipa_in_lines(std::move(pages));
    EXPECT_EQ(repaired[0].lines[0].text, "see /siː/");
    EXPECT_EQ(repaired[0].lines[1].text, "see /si:/");
}

}  // namespace
}  // namespace lumora
