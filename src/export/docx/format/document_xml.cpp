/*
 * Writes the XML of the main text, of headers and footers, and of footnotes. One visitor,
 * BodyWriter, serves all three: it takes paragraphs, tables and frames in document order and
 * carries what one section leaves for the next, such as the text width and the page count.
 * running_parts decides which headers and footers exist and names them; sections refer to those
 * names and running_xml writes the content. Note references and notes meet through ids that both
 * derive from the position of the note.
 */
#include <fmt/format.h>

#include <algorithm>
#include <span>
#include <utility>

#include "export/docx/format/package.h"
#include "export/docx/format/picture_xml.h"
#include "export/docx/format/xml.h"

// The format fixes the order of elements within each set of properties; a word processor
// may refuse a file that has them otherwise. The functions below write them in that order.
namespace lumora::docx {
namespace {

// The names follow the order of the Align values, which serve as the index; a new value needs its
// name in the same place. The format calls justified text "both".
constexpr std::string_view align_name(Align align) {
    constexpr std::string_view names[] = {"left", "center", "right", "both"};
    return names[static_cast<int>(align)];
}

void write_run_style(XmlWriter& xml, const RunStyle& style) {
    xml.open("w:rPr");
    if (style.bold) xml.flag("w:b").flag("w:bCs");
    if (style.italic) xml.flag("w:i").flag("w:iCs");
    if (style.white) xml.value("w:color", "FFFFFF");
    if (style.spacing != 0) xml.value("w:spacing", style.spacing);
    // In half-points, so 24 is 12 points. The second element, like w:bCs and w:iCs, covers complex
    // scripts, which ignore the first.
    xml.value("w:sz", style.size).value("w:szCs", style.size);
    if (style.underline) xml.value("w:u", "single");
    if (style.raise == RunStyle::Raise::Superscript) xml.value("w:vertAlign", "superscript");
    if (style.raise == RunStyle::Raise::Subscript) xml.value("w:vertAlign", "subscript");
    xml.close();
}

// In twips: a page 11906 wide with margins of 1701 and 1134 leaves 9071. The width is made signed
// before the margins are taken off.
std::int32_t text_width(const Section& section) {
    return static_cast<std::int32_t>(section.width) - section.left - section.right;
}

// `running` is given where pages are counted anew, from `first_number`; other sections go on. `parts` are the
// headers and footers that begin with this section.
void write_section(XmlWriter& xml, const Section& section, const RunningText* running,
                   std::optional<std::uint32_t> first_number, std::span<const RunningPart> parts) {
    xml.open("w:sectPr");
    // The name of a part doubles as its relationship id, so the package has to use the same name.
    for (const RunningPart& part : parts)
        xml.open(fmt::format("w:{}Reference", part.kind))
            .attribute("w:type", "default")
            .attribute("r:id", part.name)
            .close();
    if (section.start == Section::Start::NextPage) xml.value("w:type", "nextPage");
    if (section.start == Section::Start::Continuous) xml.value("w:type", "continuous");
    xml.open("w:pgSz").attribute("w:w", section.width).attribute("w:h", section.height);
    // Only states the orientation; the width and height above are already those of the turned
    // page.
    if (section.width > section.height) xml.attribute("w:orient", "landscape");
    xml.close();
    xml.open("w:pgMar")
        .attribute("w:top", section.top)
        .attribute("w:right", section.right)
        .attribute("w:bottom", section.bottom)
        .attribute("w:left", section.left)
        .attribute("w:header", section.header)
        .attribute("w:footer", section.footer)
        .attribute("w:gutter", 0)
        .close();
    if (first_number) xml.open("w:pgNumType").attribute("w:start", *first_number).close();
    xml.open("w:cols").attribute("w:space", section.column_spacing);
    if (section.columns > 1) xml.attribute("w:num", section.columns);
    xml.close();
    // Gives the first page its own header and footer. As only "default" ones are ever referred to,
    // that page shows none.
    if (running && !running->on_first_page) xml.flag("w:titlePg");
    xml.close();
}

// Kept apart from 0, which marks a part that does not depend on the width.
constexpr std::int32_t no_text = -1;   // the width of text that sections without running text have
// Used both for references and for the notes themselves; the two must agree, or a reference points
// to the wrong note.
constexpr std::size_t first_note = 2;  // after the two rules that part notes from the text

// A visitor with one call operator for each kind of body element. It keeps state between calls, so
// elements must come in document order, and one writer serves one XML part.
class BodyWriter {
  public:
    // For headers, footers and notes. There is no document behind it, so the text must not hold
    // note references, which are looked up there.
    explicit BodyWriter(XmlWriter& xml) : xml_(xml) {}
    BodyWriter(XmlWriter& xml, const Document& document)
        : xml_(xml), document_(&document), running_(&document.running), parts_(running_parts(document)) {}

    // Writes the properties of a section and moves the state on, so it must run once for each
    // section, in order. A section without references keeps the headers of the one before; parts
    // made for a width are therefore written only where the width changes. With widths of 9071,
    // 9071 and 13958, the first and third sections get them.
    void write(const Section& section) {
        const std::int32_t width = section.has_running_text ? text_width(section) : no_text;
        std::vector<RunningPart> parts;
        for (const RunningPart& part : parts_)
            if (part.text_width == 0 ? running_ != nullptr
                                     : part.text_width == width && part.text_width != width_)
                parts.push_back(part);
        width_ = width;
        // Only the first section finds the running text here; the exchange leaves null for those
        // after it.
        const RunningText* running = std::exchange(running_, nullptr);
        std::optional<std::uint32_t> first_number;
        // Counting starts at 1 anyway, so that number is left out.
        if (running && running->first_number != 1) first_number = running->first_number;
        // A new part of the document counts from 1 again and may hide the running text on its
        // first page once more. With parts 0, 0 and 1, this happens at the third section. The
        // exchange records the part in either case, and the comma keeps both assignments under the
        // condition.
        if (document_ && std::exchange(part_, section.part) != section.part)
            running = &document_->running, first_number = 1;
        write_section(xml_, section, running, first_number, parts);
    }

    // Begins the note with its mark, raised and in the style of the first run. A counted note
    // leaves the number to the word processor; others carry their own mark. The space after it has
    // the same size but is not raised.
    void write_note(const Note& note) {
        xml_.open("w:p");
        write_properties(note.text);
        RunStyle style = note.text.runs.empty() ? RunStyle{} : note.text.runs.front().style;
        style.raise = RunStyle::Raise::Superscript;
        xml_.open("w:r");
        write_run_style(xml_, style);
        if (note.counted)
            xml_.flag("w:footnoteRef");
        else
            xml_.open("w:t").text(note.mark).close();
        xml_.close();
        write_run({{.size = style.size}, std::string(" ")});
        for (const Run& run : note.text.runs) write_run(run);
        xml_.close();
    }

    void operator()(const Paragraph& paragraph) {
        xml_.open("w:p");
        write_properties(paragraph);
        for (const Run& run : paragraph.runs) write_run(run);
        xml_.close();
    }

    void operator()(const Table& table) {
        xml_.open("w:tbl");
        write_properties(table);
        xml_.open("w:tblGrid");
        for (const std::uint32_t width : table.grid) xml_.open("w:gridCol").attribute("w:w", width).close();
        xml_.close();
        for (const Row& row : table.rows) write_row(row);
        xml_.close();
    }

    // A frame is a table with a single bordered cell. Its content goes through this same visitor,
    // so a table inside it works like one in the body.
    void operator()(const Frame& frame) {
        // Carries only the properties; grid and row are written by hand below.
        const Table table{.width = frame.width,
                          .align = Align::Center,
                          .borders = Border{"single", 4, "000000"},
                          .margins = {80, frame.padding, 80, frame.padding}};
        xml_.open("w:tbl");
        write_properties(table);
        xml_.open("w:tblGrid").open("w:gridCol").attribute("w:w", frame.width).close().close();
        xml_.open("w:tr").open("w:tc").open("w:tcPr");
        write_length("w:tcW", frame.width);
        xml_.close();
        for (const auto& part : frame.body) std::visit(*this, part);
        // A cell ends with a paragraph.
        if (frame.body.empty() || std::holds_alternative<Table>(frame.body.back())) (*this)(Paragraph{});
        xml_.close().close().close();
    }

  private:
    void write_properties(const Paragraph& p) {
        xml_.open("w:pPr");
        // Level 0 uses the style Heading1. Levels beyond the available styles get none, but keep
        // their outline level further down.
        if (p.outline_level && *p.outline_level < heading_styles)
            xml_.value("w:pStyle", "Heading" + std::to_string(*p.outline_level + 1));
        if (p.keep_with_next) xml_.flag("w:keepNext");
        if (p.page_break_before) xml_.flag("w:pageBreakBefore");
        if (p.list)
            xml_.open("w:numPr").value("w:ilvl", p.list->level).value("w:numId", p.list->num_id).close();
        if (p.rule_above) {
            xml_.open("w:pBdr");
            write_border("w:top", *p.rule_above);
            xml_.close();
        }
        if (!p.tabs.empty()) {
            xml_.open("w:tabs");
            for (const TabStop& tab : p.tabs) {
                // In the order of the TabStop::Kind values, which serve as the index.
                constexpr std::string_view kinds[] = {"left", "right", "num", "center"};
                xml_.open("w:tab").attribute("w:val", kinds[static_cast<int>(tab.kind)]);
                if (tab.leader != TabStop::Leader::None)
                    xml_.attribute("w:leader", tab.leader == TabStop::Leader::Dots ? "dot" : "underscore");
                xml_.attribute("w:pos", tab.position).close();
            }
            xml_.close();
        }
        if (p.spacing)
            xml_.open("w:spacing")
                .attribute("w:before", p.spacing->before)
                .attribute("w:after", p.spacing->after)
                .attribute("w:line", p.spacing->line)
                .attribute("w:lineRule", p.spacing->exact ? "exact" : "auto")
                .close();
        if (p.indent) {
            xml_.open("w:ind").attribute("w:left", p.indent->left);
            if (p.indent->right != 0) xml_.attribute("w:right", p.indent->right);
            if (p.indent->first_line >= 0) xml_.attribute("w:firstLine", p.indent->first_line);
            // The format wants a hanging indent as a positive number: -360 becomes 360. Widening
            // first lets even the lowest value be negated.
            if (p.indent->first_line < 0) xml_.attribute("w:hanging", -std::int64_t{p.indent->first_line});
            xml_.close();
        }
        xml_.value("w:jc", align_name(p.align));
        if (p.outline_level) xml_.value("w:outlineLvl", *p.outline_level);
        // Styles the paragraph mark itself, not the runs.
        if (p.mark) write_run_style(xml_, *p.mark);
        // A section sits in the properties of its last paragraph, so writing that paragraph also
        // moves the section state on.
        if (p.section) write(*p.section);
        xml_.close();
    }

    // A page number is a field around the whole run, so it is opened before the run and closed
    // after it. Content that matches none of the cases, nor a tab, becomes a line break.
    void write_run(const Run& run) {
        const bool number = std::holds_alternative<PageNumber>(run.content);
        if (number) xml_.open("w:fldSimple").attribute("w:instr", " PAGE ");
        xml_.open("w:r");
        write_run_style(xml_, run.style);
        if (const auto* text = std::get_if<std::string>(&run.content))
            xml_.open("w:t").attribute("xml:space", "preserve").text(*text).close();
        else if (const auto* picture = std::get_if<Picture>(&run.content))
            write_picture(xml_, *picture, ++pictures_);
        else if (const auto* reference = std::get_if<NoteReference>(&run.content))
            write_reference(*reference);
        else if (number)
            xml_.open("w:t").text("1").close();  // until the program counts
        else if (std::holds_alternative<ColumnBreak>(run.content))
            xml_.open("w:br").attribute("w:type", "column").close();
        else
            xml_.flag(std::holds_alternative<TabCharacter>(run.content) ? "w:tab" : "w:br");
        xml_.close();
        if (number) xml_.close();
    }

    // The reference holds a position in the document's notes, which must exist: position 3 gets id
    // 5, as in notes_xml. A note that is not counted brings its own mark, and the attribute tells
    // the word processor to show that instead of a number.
    void write_reference(const NoteReference& reference) {
        const Note& note = document_->notes[reference.note];
        xml_.open("w:footnoteReference");
        if (!note.counted) xml_.attribute("w:customMarkFollows", 1);
        xml_.attribute("w:id", static_cast<std::int64_t>(first_note + reference.note)).close();
        if (!note.counted) xml_.open("w:t").text(note.mark).close();
    }

    // The size is in eighths of a point, so 4 draws a line of half a point.
    void write_border(std::string_view side, const Border& border) {
        xml_.open(side)
            .attribute("w:val", border.style)
            .attribute("w:sz", border.size)
            .attribute("w:space", 0)
            .attribute("w:color", border.color)
            .close();
    }

    void write_length(std::string_view element, std::uint32_t twips) {
        xml_.open(element).attribute("w:w", twips).attribute("w:type", "dxa").close();
    }

    void write_properties(const Table& table) {
        xml_.open("w:tblPr");
        if (table.grid_style) xml_.value("w:tblStyle", "TableGrid");
        write_length("w:tblW", table.width);
        xml_.value("w:jc", align_name(table.align));
        if (table.borders) {
            xml_.open("w:tblBorders");
            for (const char* side : {"w:top", "w:left", "w:bottom", "w:right", "w:insideH", "w:insideV"})
                write_border(side, *table.borders);
            xml_.close();
        }
        // Keeps the given widths; otherwise the word processor may fit columns to their content.
        xml_.open("w:tblLayout").attribute("w:type", "fixed").close();
        xml_.open("w:tblCellMar");
        constexpr const char* sides[] = {"w:top", "w:left", "w:bottom", "w:right"};
        // Margins are stored in the order of `sides`: top, left, bottom, right.
        for (std::size_t i = 0; i < 4; ++i) write_length(sides[i], table.margins[i]);
        xml_.close().close();
    }

    void write_row(const Row& row) {
        xml_.open("w:tr");
        // The properties are left out when none of them would be written.
        if (!row.can_split || row.header || row.height > 0) {
            xml_.open("w:trPr");
            if (!row.can_split) xml_.flag("w:cantSplit");
            // A minimum, so that a row still grows with its text.
            if (row.height > 0)
                xml_.open("w:trHeight")
                    .attribute("w:val", row.height)
                    .attribute("w:hRule", "atLeast")
                    .close();
            if (row.header) xml_.flag("w:tblHeader");
            xml_.close();
        }
        for (const Cell& cell : row.cells) write_cell(cell);
        xml_.close();
    }

    void write_cell(const Cell& cell) {
        xml_.open("w:tc").open("w:tcPr");
        write_length("w:tcW", cell.width);
        if (cell.span > 1) xml_.value("w:gridSpan", cell.span);
        // A cell merged over several rows is written in each of them: the first restarts the
        // merge, the others continue it.
        if (cell.merge != Cell::Merge::None)
            xml_.value("w:vMerge", cell.merge == Cell::Merge::Restart ? "restart" : "continue");
        const Sides& b = cell.borders;
        if (b.top || b.left || b.bottom || b.right) {
            xml_.open("w:tcBorders");
            if (b.top) write_border("w:top", *b.top);
            if (b.left) write_border("w:left", *b.left);
            if (b.bottom) write_border("w:bottom", *b.bottom);
            if (b.right) write_border("w:right", *b.right);
            xml_.close();
        }
        if (!cell.fill.empty())
            xml_.open("w:shd")
                .attribute("w:val", "clear")
                .attribute("w:color", "auto")
                .attribute("w:fill", cell.fill)
                .close();
        if (cell.turn != TextTurn::None)
            xml_.value("w:textDirection", cell.turn == TextTurn::Up ? "btLr" : "tbRl");
        if (cell.center_vertically) xml_.value("w:vAlign", "center");
        xml_.close();
        for (const Paragraph& paragraph : cell.paragraphs) (*this)(paragraph);
        // The format requires a paragraph in each cell, even an empty one.
        if (cell.paragraphs.empty()) (*this)(Paragraph{});
        xml_.close();
    }

    XmlWriter& xml_;
    const Document* document_ = nullptr;
    const RunningText* running_ = nullptr;  // until a section has it
    // They point into the document, which must outlive this writer.
    std::vector<RunningPart> parts_;
    // Starts at 0, which differs from any real width, so the first section counts as a change.
    std::int32_t width_ = 0;  // of the text in the last section
    std::size_t part_ = 0;    // that it belongs to
    // Raised before use, so the first picture gets 1.
    std::size_t pictures_ = 0;
};

}  // namespace

// Lists the headers and footers that the sections need. Widths are kept once each, in order of
// appearance, and that order gives the names: widths of 9071 and 13958 lead to "header" and
// "header2". The parts point into `document` and must not outlive it.
std::vector<RunningPart> running_parts(const Document& document) {
    std::vector<std::int32_t> widths;
    bool some_without = false;
    const auto add_width = [&](const Section& section) {
        some_without |= !section.has_running_text;
        if (section.has_running_text && std::ranges::find(widths, text_width(section)) == widths.end())
            widths.push_back(text_width(section));
    };
    // Earlier sections hang on paragraphs at the top level of the body; the last one stands alone.
    for (const auto& element : document.body)
        if (const auto* paragraph = std::get_if<Paragraph>(&element); paragraph && paragraph->section)
            add_width(*paragraph->section);
    add_width(document.section);

    std::vector<RunningPart> parts;
    // Static because the parts returned point to it. It holds one empty paragraph, not none.
    static const std::vector<Paragraph> nothing(1);
    const auto add = [&](std::string_view kind, const std::vector<Paragraph>& paragraphs) {
        if (paragraphs.empty()) return;
        // Without a blank part of their own, sections with no running text would go on showing the
        // header of the section before.
        if (some_without) parts.push_back({fmt::format("no_{}", kind), kind, &nothing, no_text});
        // Only tab stops depend on the width, so without them one part is enough.
        if (std::ranges::all_of(paragraphs, [](const Paragraph& p) { return p.tabs.empty(); })) {
            parts.push_back({std::string(kind), kind, &paragraphs, 0});
            return;
        }
        for (std::size_t i = 0; i < widths.size(); ++i)
            parts.push_back({i == 0 ? std::string(kind) : fmt::format("{}{}", kind, i + 1), kind, &paragraphs,
                             widths[i]});
    };
    add("header", document.running.header);
    add("footer", document.running.footer);
    return parts;
}

std::string running_xml(const RunningPart& part) {
    XmlWriter xml;
    xml.open(part.kind == "header" ? "w:hdr" : "w:ftr").attribute("xmlns:w", word_namespace);
    BodyWriter body(xml);
    // Copied, because the tab stops are changed to suit this part; other widths start from the
    // same paragraphs.
    for (Paragraph paragraph : *part.paragraphs) {
        // Position 0 stands for a place that depends on the width. With 9071, a centre tab moves
        // to 4535 and others to 9071.
        for (TabStop& tab : paragraph.tabs)
            if (tab.position == 0)
                tab.position = part.text_width / (tab.kind == TabStop::Kind::Center ? 2 : 1);
        body(paragraph);
    }
    return xml.close().take();
}

std::string notes_xml(const Document& document) {
    XmlWriter xml;
    xml.open("w:footnotes").attribute("xmlns:w", word_namespace);
    // Ids 0 and 1 belong to the two rules, which is why notes start at first_note.
    const auto add_line = [&](std::int64_t id, std::string_view type, std::string_view element) {
        xml.open("w:footnote").attribute("w:type", type).attribute("w:id", id);
        xml.open("w:p").open("w:r").flag(element).close().close().close();
    };
    add_line(0, "separator", "w:separator");
    add_line(1, "continuationSeparator", "w:continuationSeparator");
    BodyWriter body(xml);
    // Writes the notes in their stored order, since the position gives the id.
    for (std::size_t i = 0; i < document.notes.size(); ++i) {
        xml.open("w:footnote").attribute("w:id", static_cast<std::int64_t>(first_note + i));
        body.write_note(document.notes[i]);
        xml.close();
    }
    return xml.close().take();
}

std::string document_xml(const Document& document) {
    XmlWriter xml;
    xml.open("w:document")
        .attribute("xmlns:w", word_namespace)
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("xmlns:wp", "http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing")
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:pic", "http://schemas.openxmlformats.org/drawingml/2006/picture");
    xml.open("w:body");
    BodyWriter body(xml, document);
    for (const auto& element : document.body) std::visit([&](const auto& part) { body(part); }, element);
    // The last section belongs to no paragraph and has to be the final element of the body.
    // Written after everything else, it also sees the width and part that the earlier sections
    // left.
    body.write(document.section);
    xml.close().close();
    return xml.take();
}

}  // namespace lumora::docx
