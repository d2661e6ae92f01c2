#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "document/print/line_room.h"
#include "export/docx/format/model.h"
#include "store/records.h"

namespace lumora::docx {

// How the text of a table cell stands on the page. What is said of turned text holds for a reader who turns
// the page until it is level.
class CellLayout {
  public:
    CellLayout() = default;
    // `lines`: of the cell, in any order.
    CellLayout(const Box& cell, std::vector<Line> lines);

    // In reading order.
    [[nodiscard]] const std::vector<Line>& lines() const { return lines_; }

    // The text of the cell with a line break where a new paragraph begins: an item of a list,
    // or a line that the one before it had left room for. A text that is not that of the lines
    // stays as it is.
    [[nodiscard]] std::string part_text(std::string text) const;

    [[nodiscard]] TextTurn turn() const { return turn_; }
    [[nodiscard]] std::size_t line_count() const { return rows_.size(); }

    // In ems, for each line.
    [[nodiscard]] std::vector<document::LineRoom> rooms() const;

    // Between the middles of lines that follow each other, in pixels.
    struct Step {
        float pixels = 0;
        bool to_paragraph = false;  // the lower line begins one
    };
    [[nodiscard]] std::vector<Step> steps() const;

    struct Place {
        float top = 0;               // on the page, in pixels
        std::optional<Align> align;  // of a short text
    };
    // Of each of its paragraphs.
    [[nodiscard]] std::vector<Place> paragraph_places() const;

    // What the cell has above the middle of its first line and below that of its last one. None
    // for an empty cell.
    [[nodiscard]] std::optional<float> free_height() const;

    // None when the text fills the cell, so that nothing can be told.
    [[nodiscard]] std::optional<Align> align() const;
    [[nodiscard]] std::optional<bool> at_top() const;

    // Where lines stand that are shorter than the widest one; none when all are as wide.
    [[nodiscard]] std::optional<Align> told_by_short_lines() const;

    // How far the text's left or right edge or its middle lies right of that of the cell, in heights of a
    // line. Only for a cell with text.
    [[nodiscard]] float place(Align align) const;

    // Where the pieces of a row begin and end, in pixels from the cell's left edge, and how many letters the
    // row has before each. Only for cells in which texts stand side by side, as in the head of an
    // invoice; each of their rows is a paragraph.
    struct Piece {
        std::size_t letters_before = 0;
        float x = 0, end = 0;
    };
    [[nodiscard]] std::vector<std::vector<Piece>> spaced_rows() const;

    // In ems.
    [[nodiscard]] float longest_line() const;

    // Pixels that the widest line leaves on each side; none for an empty cell.
    [[nodiscard]] std::optional<float> side_room() const;

  private:
    struct Row {
        Box box;
        std::string text;
        float width = 0, first_word = 0;  // as Times New Roman sets them, in ems
        std::vector<Piece> pieces;        // that stand far from each other

        Row(const Line& first, float cell_left);
        void add(const Line& line, float cell_left);  // the next one to the right
    };
    [[nodiscard]] bool begins_paragraph(std::size_t row) const;
    [[nodiscard]] bool fills_width() const;
    [[nodiscard]] float usual_step() const;  // between two rows

    Box cell_;
    TextTurn turn_ = TextTurn::None;
    std::vector<Line> lines_;
    std::vector<Row> rows_;  // never with an empty text
    float height_ = 0;       // of a usual row
    bool is_spaced_ = false;
};

[[nodiscard]] CellLayout lay_out_cell(const Page& page, const lumora::Table& table, const TableCell& cell);

}  // namespace lumora::docx
