#include "export/docx/typeset/footnotes.h"

#include <algorithm>

#include "export/docx/typeset/numbering.h"
#include "export/docx/typeset/paragraph.h"

namespace lumora::docx {
namespace {

template <typename Visit>
void for_each_paragraph(Document& document, Visit visit) {
    const auto visit_part = [&](auto& element) {
        if (auto* paragraph = std::get_if<Paragraph>(&element)) visit(*paragraph);
        if (auto* table = std::get_if<Table>(&element))
            for (Row& row : table->rows)
                for (Cell& cell : row.cells) std::ranges::for_each(cell.paragraphs, visit);
    };
    for (auto& element : document.body) {
        visit_part(element);
        if (auto* frame = std::get_if<Frame>(&element)) std::ranges::for_each(frame->body, visit_part);
    }
}

}  // namespace

void set_footnotes(Document& document, std::span<const document::Footnote> footnotes) {
    constexpr std::uint32_t any_width = 20'000;  // notes have no tabs that would need it
    DocxNumberingState numbering;
    std::size_t counted = 0;
    std::vector<const document::Footnote*> open;
    for (const document::Footnote& footnote : footnotes) open.push_back(&footnote);
    for_each_paragraph(document, [&](Paragraph& paragraph) {
        for (Run& run : paragraph.runs) {
            const auto* mark = std::get_if<std::string>(&run.content);
            if (!mark || run.style.raise != RunStyle::Raise::Superscript) continue;
            const auto note = std::ranges::find(open, *mark, &document::Footnote::mark);
            if (note == open.end()) continue;
            const bool follows = *mark == std::to_string(counted + 1);
            counted += follows;
            document.notes.push_back(
                {*mark, follows, build_docx_paragraph((*note)->text, any_width, numbering)});
            run.content = NoteReference{document.notes.size() - 1};
            open.erase(note);
        }
    });
    for (const document::Footnote* footnote : open) {
        layout::ParagraphBlock text = footnote->text;
        text.text = footnote->mark + ' ' + text.text;
        text.runs.clear();
        document.body.emplace_back(build_docx_paragraph(text, any_width, numbering));
    }
}

}  // namespace lumora::docx
