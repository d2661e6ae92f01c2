#include "gui/state/page_words.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "base/text.h"
#include "pdf_ops/pages/recognized_places.h"
#include "pdf_ops/pages/slot_image.h"
#include "words/word_records.h"

namespace lumora::gui {
namespace {

using Words = CurrentPageWords::Words;

// A line of text in one column.
struct TextLine {
    std::vector<NormRect> words;
    std::uint64_t block = 0;
    [[nodiscard]] NormRect rect() const {
        NormRect all = words.front();
        for (const NormRect& word : words)
            all = {std::min(all.x0, word.x0), std::min(all.y0, word.y0), std::max(all.x1, word.x1),
                   std::max(all.y1, word.y1)};
        return all;
    }
};

Point middle(const NormRect& rect) {
    return {(rect.x0 + rect.x1) / 2, (rect.y0 + rect.y1) / 2};
}

// Turns them as most of them run. Gives the turns that bring them back; `usual`: when nothing tells.
std::uint8_t stand_upright(std::vector<TextLine>& lines, std::uint8_t usual) {
    std::array<std::size_t, 4> votes{};
    for (const TextLine& line : lines)
        if (line.words.size() > 1)
            ++votes[turns_of_text(middle(line.words.front()), middle(line.words.back()))];
    const auto most = std::ranges::max_element(votes);
    const auto turns = *most == 0 ? usual : static_cast<std::uint8_t>(most - votes.begin());
    for (TextLine& line : lines)
        for (NormRect& word : line.words) word = turned_clockwise(word, -turns);
    return turns;
}

Words collect(const std::vector<TextLine>& lines, std::uint8_t turns) {
    Words words{.turns = turns};
    for (std::size_t i = 0; i < lines.size(); ++i)
        for (const NormRect& word : lines[i].words) {
            words.boxes.push_back({word, i});
            words.blocks.push_back(lines[i].block);
        }
    return words;
}

// Lines right below one another are one block: a paragraph, or the cells of a column. From 1.
void find_blocks(std::vector<TextLine>& lines) {
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const NormRect line = lines[i].rect();
        const auto is_below = [&](const TextLine& before) {
            const NormRect above = before.rect();
            const float shared = std::min(line.x1, above.x1) - std::max(line.x0, above.x0);
            const float narrower = std::min(line.x1 - line.x0, above.x1 - above.x0);
            const float gap = line.y0 - above.y1, height = above.y1 - above.y0;
            return shared > narrower / 2 && gap > -height / 2 && gap < height;
        };
        const auto before = std::span(lines).first(i);
        const auto above = std::ranges::find_if(before, is_below);
        lines[i].block = above == before.end() ? i + 1 : above->block;
    }
}

Words words_of_pdf_text(PdfReader& pdf, const PageSlot& slot) {
    const auto spans =
        pdf.extract_pdf_page_words(slot.source.path, static_cast<std::uint32_t>(slot.source.page_index));
    std::vector<TextLine> lines;
    for (const auto& span : spans.value_or(std::vector<std::vector<PdfTextSpan>>())) {
        TextLine line;
        for (const PdfTextSpan& word : span) {
            const auto& [x0, y0, x1, y1] = word.bounds_norm;
            const auto shown = rotate_normalized_rect({x0, y0, x1, y1}, slot.rotation, slot.crop);
            if (shown && !is_blank(word.text)) line.words.push_back(*shown);
        }
        if (!line.words.empty()) lines.push_back(std::move(line));
    }
    const std::uint8_t turns = stand_upright(lines, slot.rotation);
    std::ranges::stable_sort(lines, {}, [](const TextLine& line) { return middle(line.rect()).y; });
    find_blocks(lines);
    return collect(lines, turns);
}

// The number of the cell that a line stands in, counted over all tables from 1; 0: none.
std::uint64_t cell_at(const Page& page, Point place) {
    std::uint64_t number = 0;
    for (const Table& table : page.tables)
        for (const TableCell& cell : table.cells) {
            ++number;
            if (polygon_box(cell.polygon).contains(place)) return number;
        }
    return 0;
}

Words words_of_record(const Page& page, const PageSlot& slot) {
    const pdf_ops::RecognizedPlaces places(page, slot);
    std::vector<TextLine> lines;
    for (const Line& line : page.lines) {
        TextLine& found = lines.emplace_back();
        found.block = cell_at(page, polygon_center(line.polygon));
        const auto add = [&](const Box& box) {
            if (const auto shown = places.on_page(box)) found.words.push_back(*shown);
        };
        const bool corrected = line.status == TextStatus::Edited || line.text != line.auto_text;
        const auto spans = corrected ? std::vector<WordSpan>() : collect_word_spans(line);
        for (const WordSpan& span : spans) add(span.box());
        if (spans.empty()) add(polygon_box(line.polygon));
    }
    const std::uint8_t turns = stand_upright(lines, slot.rotation);
    return collect(lines, turns);
}

Words words_in_picture(PdfReader& pdf, const PageSlot& slot) {
    auto picture = pdf_ops::load_page_slot_image_scaled(pdf, slot.source, 120, 1'100);
    if (!picture) return {};
    Words words{pdf_ops::detect_text_boxes_in_image(pdf_ops::apply_slot_geometry(std::move(*picture), slot)),
                {}};
    pdf_ops::cut_lines_at_gaps(words.boxes);
    return words;
}

Words find_words(PdfReader& pdf, const PageSlot& slot, const Page* record) {
    if (slot.source.is_pdf_page)
        if (Words words = words_of_pdf_text(pdf, slot); !words.boxes.empty()) return words;
    if (record && record->status == PageStatus::Done)
        if (Words words = words_of_record(*record, slot); !words.boxes.empty()) return words;
    return words_in_picture(pdf, slot);
}

}  // namespace

std::uint8_t turns_of_text(Point from, Point to) {
    const float x = to.x - from.x, y = to.y - from.y;
    return std::abs(x) >= std::abs(y) ? (x >= 0 ? 0 : 2) : (y >= 0 ? 1 : 3);
}

std::shared_ptr<const Words> CurrentPageWords::get() {
    if (documents_.current_page() >= documents_.page_count()) return nullptr;
    const SlotPointer& now = documents_.tab()->pages()[documents_.current_page()];
    const auto record = shown_.record();
    const bool same_place = page_ && page_->source == now->source && page_->rotation == now->rotation &&
                            page_->crop == now->crop && record_ == record;
    if (same_place) return words_;
    page_ = now;
    record_ = record;
    words_.reset();
    task_.start<Words>([&pdf = services_.context.pdf, page = page_, record](
                           TaskProgress&) -> Result<Words> { return find_words(pdf, *page, record.get()); },
                       [this](Result<Words> words) {
                           words_ = std::make_shared<const Words>(std::move(words).value_or(Words{}));
                           on_changed();
                       });
    return nullptr;
}

}  // namespace lumora::gui
