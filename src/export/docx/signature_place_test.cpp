/*
 * Checks how ink, offices and names are brought together. The first two tests run a whole page
 * through synthesize_page_blocks, so they also rest on the layout finding the signature block. The
 * letter test builds its blocks by hand, and the last one builds lines from words with a
 * confidence each. Coordinates are page pixels, given as left, top, right, bottom.
 */
#include "export/docx/signature_place.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "layout/model/test_lines.h"
#include "layout/page/page_blocks.h"
#include "words/word_records.h"

namespace lumora::docx {
namespace {

using layout::text_line;
using layout::TwoColumnBlock;

// A region as layout detection would give it, with only the role and the box varying.
LayoutRegion ink(LayoutRole role, const Box& box) {
    return {"", "ink", role, box_polygon(box), 0.9f};
}

// Nothing in the words says that people sign here.
TEST(SignaturePlace, GivesEachSignerTheirOwnInk) {
    Page page = layout::page_of({
        text_line("Bài học được tổng kết và gửi về cho từng bộ phận trước khi bắt đầu quý sau.", 300, 1500,
                  2250),
        text_line("HÒA GIẢI VIÊN", 500, 1700, 900),
        text_line("CHỦ TRÌ", 1600, 1700, 1850),
        text_line("Nguyễn Văn An", 500, 2050, 900),
        text_line("Trần Thị Bình", 1550, 2050, 1900),
    });
    // Print ends at 900 on the left and begins at 1550 on the right, so the edge between the
    // columns is about 1225. The seal has 75 pixels on the left of it and 275 on the right, and
    // goes to the right signer.
    page.layout_regions = {ink(LayoutRole::Figure, {480, 1740, 860, 2000}),
                           ink(LayoutRole::Seal, {1150, 1690, 1500, 2040}),
                           ink(LayoutRole::Figure, {1550, 1800, 1900, 2000})};
    layout::SynthesizedPage laid_out = layout::synthesize_page_blocks(page, {.has_page_image = true});
    put_signatures_behind_their_block(laid_out.blocks, page);
    const TwoColumnBlock* block = nullptr;
    for (const layout::PageBlock& b : laid_out.blocks) {
        // No picture may come before the signature block, although the seal begins above the
        // offices.
        EXPECT_TRUE(block || !std::holds_alternative<layout::ImageBlock>(b));
        if (const auto* columns = std::get_if<TwoColumnBlock>(&b)) block = columns;
    }
    ASSERT_TRUE(block);
    EXPECT_EQ(block->kind, layout::TwoColumnKind::Signature);
    const auto places = place_signatures(*block, laid_out.blocks, page);
    ASSERT_EQ(places.size(), 2u);
    EXPECT_EQ(places[0].parts.size(), 1u);
    EXPECT_EQ(places[1].parts.size(), 2u);
    // The seal begins at 1150. It cuts the strip of the left signer there and widens the region of
    // the right one to the same point.
    EXPECT_LE(places[0].region.x1, 1150);  // without the rim of the seal
    EXPECT_LE(places[1].region.x0, 1150);
    // Paragraph 0 is the office and paragraph 1 the name.
    EXPECT_EQ(places[1].name, 1u);
}

TEST(SignaturePlace, SignatureStandsAboveItsNameWhereTheOfficeIsHidden) {
    // There is no office line above the left name, yet the ink must still be placed above that
    // name and not below it.
    Page page = layout::page_of({
        text_line("Biên bản được lập thành hai bản, mỗi bên giữ một bản và cùng ký tên dưới đây.", 300, 1500,
                  2250),
        text_line("CHỦ TRÌ", 1600, 1700, 1850),
        text_line("Nguyễn Văn An", 500, 2050, 900),
        text_line("Trần Thị Bình", 1550, 2050, 1900),
    });
    page.layout_regions = {ink(LayoutRole::Figure, {480, 1850, 860, 2040}),
                           ink(LayoutRole::Figure, {1550, 1850, 1900, 2040})};
    const layout::SynthesizedPage laid_out = layout::synthesize_page_blocks(page, {.has_page_image = true});
    const auto block = std::ranges::find_if(laid_out.blocks, [](const layout::PageBlock& b) {
        return std::holds_alternative<TwoColumnBlock>(b);
    });
    ASSERT_NE(block, laid_out.blocks.end());
    const auto places = place_signatures(std::get<TwoColumnBlock>(*block), laid_out.blocks, page);
    ASSERT_EQ(places.size(), 2u);
    for (const SignaturePlace& place : places) {
        EXPECT_EQ(place.parts.size(), 1u);
        // An index of 1 in both columns means that the left one has a paragraph above its name
        // too, in spite of the missing line.
        EXPECT_EQ(place.name, 1u);
    }
}

TEST(SignaturePlace, LetterIsSignedBelowItsClosing) {
    const auto paragraph = [](const char* text, const Box& box) {
        layout::ParagraphEntry entry;
        entry.paragraph.text = text;
        entry.paragraph.box = box;
        return entry;
    };
    // Every line is 50 high. The first two gaps are 30 pixels, the one after the closing is 190,
    // and 1.8 * 50 = 90 are needed.
    std::vector<layout::PageBlock> blocks{paragraph("Dear Ms. Berg,", {300, 500, 700, 550}),
                                          paragraph("Please let us know.", {300, 580, 800, 630}),
                                          paragraph("Sincerely yours,", {300, 700, 640, 750}),
                                          paragraph("Tran Thi Van", {300, 940, 780, 990})};
    EXPECT_FALSE(room_below_closing(blocks, 0));  // no room
    // It ends with a full stop and does not ask to sign, so it is no closing.
    EXPECT_FALSE(room_below_closing(blocks, 1));
    const auto room = room_below_closing(blocks, 2);
    ASSERT_TRUE(room);
    // The room reaches from the bottom of the closing to the top of the name.
    EXPECT_EQ(room->y0, 750);
    EXPECT_EQ(room->y1, 940);
    // The last block could have room below it, but a bare name closes nothing.
    EXPECT_FALSE(room_below_closing(blocks, 3));
    // Lies inside the room, which is 250 to 980 wide here: 300 less one line height, and 780 plus
    // four.
    blocks.emplace_back(layout::ImageBlock{0, {350, 760, 700, 930}, 760, false});
    EXPECT_FALSE(room_below_closing(blocks, 2));  // the signature was found

    // Here nothing follows the request to sign. The room then depends on the height of that line
    // alone.
    const std::vector<layout::PageBlock> unnamed{paragraph("NGƯỜI CAM KẾT", {900, 700, 1300, 750}),
                                                 paragraph("(Ký và ghi rõ họ tên)", {880, 760, 1320, 810})};
    // The office has no comma, and the next line begins only 10 pixels below it.
    EXPECT_FALSE(room_below_closing(unnamed, 0));
    EXPECT_TRUE(room_below_closing(unnamed, 1));
}

TEST(SignaturePlace, PrintIsKnownByTheWordsBesideASeal) {
    const auto line_of = [](std::initializer_list<std::pair<const char*, float>> words) {
        Line line;
        std::vector<WordRecord> records;
        for (const auto& [text, confidence] : words) {
            line.text += line.text.empty() ? text : std::string(" ") + text;
            const std::uint64_t place = records.size();
            records.push_back({WordSpan{place, confidence, 0, 0, 9, 9, text},
                               WordConfidenceSample{place, confidence, confidence}});
            // The line scores as its worst word, 0.2 and 0.3 below. is_print must therefore go by
            // the words and not by this score.
            line.score = place == 0 ? confidence : std::min(line.score, confidence);
        }
        put_word_records(line, std::move(records));
        return line;
    };
    // 10 of the 12 letters are at 0.9, so the misread first word does not matter.
    EXPECT_TRUE(
        is_print(line_of({{"(Ký,", 0.2f}, {"ghi", 0.9f}, {"rõ", 0.9f}, {"họ", 0.9f}, {"tên)", 0.9f}})));
    // Only 2 of the 5 letters are sure. That is too few for either limit, whatever their
    // confidence.
    EXPECT_FALSE(is_print(line_of({{"ƠHò", 0.3f}, {"GM", 0.9f}})));
}

}  // namespace
}  // namespace lumora::docx
