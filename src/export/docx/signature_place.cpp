/*
 * Works out where the ink of a signature goes on a page. For a signature block, place_signatures
 * cuts the page into one strip a column, looks for the room between office and name in each, and
 * gives each picture to the column it shares the most width with.
 * put_signatures_behind_their_block uses those places to reorder the blocks. room_below_closing
 * does the like for a letter, where one paragraph closes and the next may be the name. Much of
 * this rests on is_print, which keeps misread ink from passing for text.
 */
#include "export/docx/signature_place.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/model/page_zones.h"
#include "wording/official_text.h"
#include "words/word_records.h"

namespace lumora::docx {
namespace {

using layout::BlockColumn;
using layout::ImageBlock;
using layout::ParagraphBlock;

// One line in type is enough, if its centre lies in the box of the paragraph.
bool is_print(const ParagraphBlock& paragraph, const Page& page) {
    return std::ranges::any_of(page.lines, [&](const Line& line) {
        return docx::is_print(line) && paragraph.box.contains(polygon_center(line.polygon));
    });
}

bool lists_recipients(const BlockColumn& column) {
    return std::ranges::any_of(column.paragraphs, [](const ParagraphBlock& paragraph) {
        return wording::opens_recipients(wording::make_text_facts(paragraph.text));
    });
}

Box text_box(const BlockColumn& column, const Page& page) {
    Box box{};
    // A width of zero means that nothing was taken yet. Starting the union from the empty box
    // would pull it to the corner of the page.
    for (const ParagraphBlock& paragraph : column.paragraphs)
        if (is_print(paragraph, page)) box = box.width() > 0 ? united(box, paragraph.box) : paragraph.box;
    return box;
}

// The edges of the columns on the page, one more than there are columns.
std::vector<float> column_edges(const layout::TwoColumnBlock& block, const Page& page) {
    const auto width = static_cast<float>(page.width);
    float print_left = width, print_right = 0;
    // The qualifier is needed: the overload for paragraphs in the unnamed namespace would hide the
    // one for lines.
    for (const Line& line : page.lines)
        if (docx::is_print(line)) {
            const Box text = polygon_box(line.polygon);
            print_left = std::min(print_left, text.x0), print_right = std::max(print_right, text.x1);
        }
    // Further out are the holes of a binder or of a printer.
    std::vector<float> edges{std::max(0.03f * width, print_left - 0.03f * width)};
    for (std::size_t i = 1; i < block.columns.size(); ++i) {
        const float left = text_box(block.columns[i - 1], page).x1;
        const float right = text_box(block.columns[i], page).x0;
        // Nobody signs beside the list of recipients but the signer.
        const bool list = lists_recipients(block.columns[i - 1]);
        // Otherwise the edge is halfway between the print of both columns. Beside a list that ends
        // at 500 on a page 1000 wide it is 450, which leaves the signer the wider strip.
        const float edge = list ? std::min(left, 0.45f * width) : (left + right) / 2;
        edges.push_back(std::max(edge, edges.back()));
    }
    edges.push_back(std::max(edges.back(), std::min(0.97f * width, print_right + 0.03f * width)));
    return edges;
}

// The widest room between two paragraphs in type. None where there is hardly any.
std::optional<SignaturePlace> widest_room(const BlockColumn& column, const Page& page) {
    // Room of 30 pixels or less is taken for ordinary spacing.
    float widest = 30;  // pixels
    const auto& paragraphs = column.paragraphs;
    SignaturePlace place;
    for (std::size_t i = 1, above = 0; i < paragraphs.size(); ++i) {
        // A misread signature between office and name must not split their room in two. The last
        // paragraph counts even if it is not in type, as it may be the name.
        if (i + 1 < paragraphs.size() && !is_print(paragraphs[i], page)) continue;
        if (const float room = paragraphs[i].box.y0 - paragraphs[above].box.y1; room > widest) {
            place.office = above;
            place.name = i;
            widest = room;
        }
        above = i;
    }
    // A name that was found has index 1 or more, so 0 can stand for none.
    return place.name == 0 ? std::nullopt : std::optional(place);
}

// "Sincerely yours,", "(Ký, ghi rõ họ tên)"
bool closes_letter(const ParagraphBlock& words) {
    constexpr std::size_t most_words = 4;
    return words.line_count == 1 &&
           ((trim(words.text).ends_with(',') && count_words(words.text) <= most_words) ||
            wording::asks_to_sign(wording::make_text_facts(words.text)));
}

}  // namespace

bool is_print(const Line& line) {
    // A seal may cover one word of several.
    std::vector<WordSpan> words = collect_word_spans(line);
    // Without words of its own the line counts as one word with the score of the line.
    if (words.empty()) words.push_back({.confidence = line.score, .text = line.text});
    // Letters and digits are weighed and not words, so a stray sign has no say. `sure` is also
    // part of `fair`.
    std::size_t all = 0, fair = 0, sure = 0;
    for (const WordSpan& word : words) {
        const auto digits = static_cast<std::size_t>(std::ranges::count_if(word.text, is_ascii_digit));
        const std::size_t characters = count_letters(word.text) + digits;
        all += characters;
        if (word.confidence >= 0.7f) fair += characters;
        if (word.confidence >= 0.9f) sure += characters;
    }
    // Short text needs a higher confidence. Four letters at 0.8 are not print, as fair is 4 and
    // sure is 0; at 0.9 they are. In both cases the confident part must be more than half of the
    // line.
    return (fair >= 5 && 2 * fair > all) || (sure >= 3 && 2 * sure > all);
}

// Returns the places from left to right. Their `parts` point into `blocks`, so they hold only
// until the blocks are moved or changed.
std::vector<SignaturePlace> place_signatures(const layout::TwoColumnBlock& block,
                                             std::span<const layout::PageBlock> blocks, const Page& page) {
    const std::vector<float> edges = column_edges(block, page);
    const auto column_of = [&](const ImageBlock& picture) {
        // A picture that shares no width with a strip goes to the first column; on a tie the
        // column further left keeps it.
        std::size_t best = 0;
        float most = 0;
        for (std::size_t i = 0; i < block.columns.size(); ++i)
            if (const float shared = shared_length(picture.bbox.x0, picture.bbox.x1, edges[i], edges[i + 1]);
                shared > most) {
                most = shared;
                best = i;
            }
        return best;
    };
    float bottom = 0;
    for (const BlockColumn& column : block.columns)
        for (const ParagraphBlock& paragraph : column.paragraphs) bottom = std::max(bottom, paragraph.box.y1);

    std::vector<SignaturePlace> places;
    for (std::size_t i = 0; i < block.columns.size(); ++i) {
        const BlockColumn& column = block.columns[i];
        // A column with the list of recipients has no signer, but its strip still counts when
        // pictures are given out.
        if (column.paragraphs.empty() || lists_recipients(column)) continue;
        auto place = widest_room(column, page);
        const bool named = place.has_value();
        // Without a room in between, the signer is taken to sign below the last paragraph.
        if (!named) place = {.office = column.paragraphs.size() - 1, .name = column.paragraphs.size()};
        place->column = i;
        // Seals reach over the lines around them.
        const Box& office = column.paragraphs[place->office].box;
        // An office from 1700 to 1750 is 50 high and lets the band begin 30 higher, at 1670.
        const float reach = 0.6f * office.height();
        const float end = named ? column.paragraphs[place->name].box.y1 + reach
                                : std::max(bottom, office.y1 + layout::signature_room * office.height());
        Box band{edges[i], office.y0 - reach, edges[i + 1], end};
        Box found{};
        // Only the sides of the band change in this loop. Its height, which decides whether a
        // picture counts, stays the same, so the order of the pictures does not matter.
        for (const layout::PageBlock& other : blocks) {
            const auto* part = std::get_if<ImageBlock>(&other);
            if (!part ||
                shared_length(part->bbox.y0, part->bbox.y1, band.y0, band.y1) < 0.4f * part->bbox.height())
                continue;
            const std::size_t owner = column_of(*part);
            // Ink of a neighbour that reaches into this strip narrows the band up to where it
            // begins or ends.
            if (owner < i) band.x0 = std::max(band.x0, part->bbox.x1);
            if (owner > i) band.x1 = std::min(band.x1, part->bbox.x0);
            if (owner != i) continue;
            found = place->parts.empty() ? part->bbox : united(found, part->bbox);
            place->parts.push_back(part);
        }
        if (!named)  // down to what stands below
            for (const layout::PageBlock& other : blocks)
                if (const float top = layout::block_top(other);
                    top > bottom && !std::holds_alternative<ImageBlock>(other))
                    band.y1 = std::min(band.y1, top);
        // Neighbouring ink can use up the whole strip. Then there is a place only if the signer
        // has ink too, and the region is that ink alone.
        const bool squeezed = band.width() <= 0;
        if (squeezed && place->parts.empty()) continue;
        place->region = place->parts.empty() ? band : !named || squeezed ? found : united(band, found);
        places.push_back(std::move(*place));
    }
    return places;
}

// `closing` must be a valid index. The room is returned in page pixels.
std::optional<Box> room_below_closing(std::span<const layout::PageBlock> blocks, std::size_t closing) {
    constexpr std::size_t most_words_of_name = 8;
    constexpr float least_room = 1.8f;  // in lines
    const auto* above = std::get_if<layout::ParagraphEntry>(&blocks[closing]);
    if (!above || !closes_letter(above->paragraph)) return std::nullopt;
    const Box& words = above->paragraph.box;
    const float height = std::max(words.height(), 1.0f);
    float end = words.y1 + layout::signature_room * height;
    Box both = words;
    if (closing + 1 < blocks.size()) {
        const auto* below = std::get_if<layout::ParagraphEntry>(&blocks[closing + 1]);
        if (!below || count_words(below->paragraph.text) > most_words_of_name) return std::nullopt;
        const Box& name = below->paragraph.box;
        // With a closing 50 high the name has to begin at least 90 below it. A name beyond the
        // usual room for a signature belongs to something else.
        if (name.y0 < words.y1 + least_room * height || name.y0 > end) return std::nullopt;
        end = name.y0;
        both = united(words, name);
    }
    // Wider than the words, by one line height on the left and four on the right, as ink seldom
    // keeps to the width of the text.
    const Box room{both.x0 - height, words.y1, both.x1 + 4 * height, end};
    const bool has_picture = std::ranges::any_of(blocks, [&](const layout::PageBlock& other) {
        const auto* picture = std::get_if<ImageBlock>(&other);
        return picture && shared_area(picture->bbox, room) > 0;
    });
    return has_picture ? std::nullopt : std::optional(room);
}

// Works from the back, and the step for i moves only places 0 to i, so what lies behind stays put.
// A block that moved forward may come up again, but its pictures are behind it by then.
void put_signatures_behind_their_block(std::vector<layout::PageBlock>& blocks, const Page& page) {
    for (std::size_t i = blocks.size(); i-- > 0;) {
        const auto* block = std::get_if<layout::TwoColumnBlock>(&blocks[i]);
        if (!block || block->kind != layout::TwoColumnKind::Signature) continue;
        std::vector<const ImageBlock*> parts;
        // Asked anew at each step, since the pointers of an earlier one no longer fit after blocks
        // have moved.
        for (const SignaturePlace& place : place_signatures(*block, blocks, page))
            parts.insert(parts.end(), place.parts.begin(), place.parts.end());
        // The range ends with the signature block itself, so its pictures land right behind it.
        // Pictures already further back are left there.
        const auto first = blocks.begin(), end = first + static_cast<std::ptrdiff_t>(i) + 1;
        std::stable_partition(first, end, [&](const layout::PageBlock& other) {
            return std::ranges::find(parts, std::get_if<ImageBlock>(&other)) == parts.end();
        });
    }
}

}  // namespace lumora::docx
