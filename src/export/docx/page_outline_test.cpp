// Recognised pages of every kind (tests/pages) and beside each the Word document that comes out
// of it, as text. A changed threshold shows here as a changed text. When the change is wanted, run
//
//     tests/pages/renew
//
// and review and commit the difference along with it.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>

#include "base/test_folder.h"
#include "export/docx/builder.h"
#include "store/record_json.h"

namespace lumora::docx {
namespace {

using namespace document;

namespace fs = std::filesystem;

std::string centimetres(std::int32_t twips) {
    const double value = std::round(twips / 56.7) / 10;
    return fmt::format("{:.1f}", value == 0 ? 0 : value);
}

// "*bold*", "_italic_"; "→" a tab, "⏎" a line break.
std::string text_of(const Paragraph& paragraph) {
    std::string text;
    bool bold = false, italic = false;
    const auto turn_to = [&](const RunStyle& style) {
        if (italic && !style.italic) text += '_';
        if (bold != style.bold) text += '*';
        if (!italic && style.italic) text += '_';
        bold = style.bold;
        italic = style.italic;
    };
    for (const Run& run : paragraph.runs) {
        turn_to(run.style);
        if (const auto* part = std::get_if<std::string>(&run.content)) text += *part;
        if (std::holds_alternative<LineBreak>(run.content)) text += "⏎";
        if (std::holds_alternative<TabCharacter>(run.content)) text += "→";
        if (std::holds_alternative<PageNumber>(run.content)) text += "{số trang}";
        if (const auto* reference = std::get_if<NoteReference>(&run.content))
            text += fmt::format("[note {}]", reference->note + 1);
        if (const auto* picture = std::get_if<Picture>(&run.content))
            text += fmt::format("[picture {} x {} cm]",
                                centimetres(static_cast<std::int32_t>(picture->width / 635)),
                                centimetres(static_cast<std::int32_t>(picture->height / 635)));
    }
    turn_to({});
    return text;
}

std::string list_text(const Document& document, const ListPlace& place) {
    const auto instance = std::ranges::find(document.lists, place.num_id, &ListInstance::num_id);
    if (instance == document.lists.end()) return "?";
    const auto kind = std::ranges::find(document.list_kinds, instance->kind, &ListKind::id);
    if (kind == document.list_kinds.end() || place.level >= kind->levels.size()) return "?";
    return kind->levels[place.level].text;
}

// Size in points, alignment, indents in centimetres, gaps in points; what is usual stays unsaid.
std::string measures_of(const Document& document, const Paragraph& paragraph) {
    constexpr const char* alignments[] = {"left", "center", "right", "justified"};
    std::string text = alignments[static_cast<int>(paragraph.align)];
    if (!paragraph.runs.empty()) text += fmt::format(" {}pt", paragraph.runs.front().style.size / 2.0);
    if (!paragraph.runs.empty() && paragraph.runs.front().style.underline) text += " underlined";
    if (paragraph.list)
        text += fmt::format(" list {}:{}", paragraph.list->level, list_text(document, *paragraph.list));
    if (const auto& indent = paragraph.indent) {
        if (indent->left) text += " left " + centimetres(indent->left);
        if (indent->first_line) text += " first " + centimetres(indent->first_line);
        if (indent->right) text += " right " + centimetres(indent->right);
    }
    for (const TabStop& tab : paragraph.tabs) {
        constexpr const char* leaders[] = {"", "...", "___"};
        text += fmt::format(" tab{} {}", leaders[static_cast<int>(tab.leader)], centimetres(tab.position));
    }
    if (const auto& spacing = paragraph.spacing) {
        if (spacing->before) text += fmt::format(" above {:.0f}", spacing->before / 20.0);
        if (spacing->after) text += fmt::format(" below {:.0f}", spacing->after / 20.0);
        if (spacing->exact)
            text += fmt::format(" lines {:.0f}pt", spacing->line / 20.0);
        else if (spacing->line != 240)
            text += fmt::format(" lines {:.1f}", spacing->line / 240.0);
    }
    return text;
}

std::string outline(const Document& document, const Paragraph& paragraph) {
    const std::string kind = paragraph.outline_level ? fmt::format("H{}", *paragraph.outline_level + 1) : "P";
    std::string text =
        fmt::format("{} {} | {}\n", kind, measures_of(document, paragraph), text_of(paragraph));
    if (paragraph.rule_above) text = "RULE\n" + text;
    if (paragraph.section) text += fmt::format("SECTION ENDS, columns: {}\n", paragraph.section->columns);
    return text;
}

// The sides of a cell that have a rule: "tlbr".
std::string ruled_sides(const Table& table, const Cell& cell) {
    const auto drawn = [&](const std::optional<Border>& side) {
        if (side) return side->style != "nil";
        return table.borders ? table.borders->style != "nil" : table.grid_style;
    };
    std::string sides;
    if (drawn(cell.borders.top)) sides += 't';
    if (drawn(cell.borders.left)) sides += 'l';
    if (drawn(cell.borders.bottom)) sides += 'b';
    if (drawn(cell.borders.right)) sides += 'r';
    return sides;
}

std::string outline(const Document& document, const Table& table) {
    std::string widths;
    for (const std::uint32_t width : table.grid)
        widths += ' ' + centimetres(static_cast<std::int32_t>(width));
    std::string text = fmt::format("TABLE columns{}\n", widths);
    for (const Row& row : table.rows) {
        text += row.header ? "  HEAD ROW\n" : "  ROW\n";
        for (const Cell& cell : row.cells) {
            text += fmt::format("    [{}]", ruled_sides(table, cell));
            if (cell.span > 1) text += fmt::format(" {} columns", cell.span);
            if (cell.merge == Cell::Merge::Continue) text += " goes on from above";
            if (cell.turn != TextTurn::None) text += cell.turn == TextTurn::Up ? " upwards" : " downwards";
            const auto empty = [](const Paragraph& paragraph) { return paragraph.runs.empty(); };
            if (std::ranges::all_of(cell.paragraphs, empty)) text += '\n';
            bool first = true;
            for (const Paragraph& paragraph : cell.paragraphs)
                if (!empty(paragraph))
                    text += (std::exchange(first, false) ? " " : "      ") + outline(document, paragraph);
        }
    }
    return text;
}

std::string outline(const Document& document, const Frame& frame) {
    std::string text = "FRAME\n";
    for (const auto& part : frame.body)
        text += std::visit([&](const auto& p) { return outline(document, p); }, part);
    return text + "END OF FRAME\n";
}

std::string outline(const Document& document) {
    const Section& paper = document.section;
    std::string text = fmt::format(
        "PAPER {} x {}, margins: top {}, right {}, bottom {}, left {}, columns: {}\n",
        centimetres(static_cast<std::int32_t>(paper.width)),
        centimetres(static_cast<std::int32_t>(paper.height)), centimetres(paper.top),
        centimetres(paper.right), centimetres(paper.bottom), centimetres(paper.left), paper.columns);
    for (const auto& element : document.body)
        text += std::visit([&](const auto& e) { return outline(document, e); }, element);
    for (const Note& note : document.notes)
        text += fmt::format("NOTE {}: {}", note.mark, outline(document, note.text));
    return text;
}

// The pages were read at 200 dots an inch. A white picture stands for the scan.
std::string outline_of_page(const Page& page) {
    const PageGeometry paper{
        .width = page.width * 1440 / 200, .height = page.height * 1440 / 200, .scanned = true};
    const PageImages images{.stored =
                                [&](std::size_t) {
                                    auto image = RgbImage::create(page.width, page.height);
                                    if (!image) return std::optional<RgbImage>();
                                    std::ranges::fill(image->bytes(), std::uint8_t{255});
                                    return std::optional(std::move(*image));
                                },
                            .has_stored = [](std::size_t) { return true; },
                            .rendered = {}};
    const auto document = build_docx_document({page}, {&paper, 1}, images);
    return document ? outline(*document) : document.error().message;
}

// The first line in which they differ, with the one before.
std::string first_difference(const std::string& expected, const std::string& actual) {
    const auto [e, a] = std::ranges::mismatch(expected, actual);
    const auto line_at = [](const std::string& text, std::size_t at) {
        const std::size_t begin = at == 0 ? 0 : text.rfind('\n', at - 1) + 1;
        return text.substr(begin, text.find('\n', at) - begin);
    };
    return "was: " + line_at(expected, static_cast<std::size_t>(e - expected.begin())) +
           "\nnow: " + line_at(actual, static_cast<std::size_t>(a - actual.begin()));
}

TEST(PageOutlines, StayAsReviewed) {
    const bool renew = std::getenv("RENEW_OUTLINES") != nullptr;
    std::size_t pages = 0;
    for (const auto& entry : fs::directory_iterator(TEST_PAGES)) {
        if (entry.path().extension() != ".json") continue;
        SCOPED_TRACE(entry.path().stem());
        ++pages;
        const auto page = page_from_json(content_of(entry.path()));
        ASSERT_TRUE(page) << page.error().message;
        const std::string now = outline_of_page(*page);
        const fs::path file = fs::path(entry.path()).replace_extension(".txt");
        if (renew) {
            std::ofstream(file, std::ios::binary) << now;
        } else if (const std::string reviewed = content_of(file); now != reviewed) {
            ADD_FAILURE() << first_difference(reviewed, now)
                          << "\nWhen this is wanted: tests/pages/renew, then review `git diff tests/pages`.";
        }
    }
    EXPECT_GE(pages, 30u);
}

}  // namespace
}  // namespace lumora::docx
