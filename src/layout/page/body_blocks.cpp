#include "layout/page/body_blocks.h"

#include <algorithm>

#include "base/text.h"
#include "layout/lines/row_geometry.h"
#include "layout/model/page_zones.h"
#include "layout/page/addressees.h"
#include "layout/page/centered_rows.h"
#include "layout/page/column_block.h"
#include "layout/page/column_gathering.h"
#include "layout/page/exam_layout.h"
#include "layout/page/header_block.h"
#include "layout/page/labelled_rows.h"
#include "layout/page/signature_block.h"
#include "wording/leader_line.h"

namespace lumora::layout {
namespace {

// "(Kèm theo Quyết định số      /QĐ-UBND ngày      tháng 02 năm 2025)": one remark with room
// for what is written in by hand.
bool is_remark_with_blanks(const Row& row) {
    const std::string_view first = row.lines.front()->text;
    return row.lines.size() > 1 && first.starts_with('(') && !first.contains(')') &&
           row.lines.back()->text.ends_with(')');
}

// "........    ........": a line to write on that came in pieces.
bool is_blank_row(const Row& row) {
    return std::ranges::all_of(row.lines,
                               [](const LineView* line) { return wording::is_mostly_blank(line->text); });
}

// "Điện thoại: 0912 345 678      Fax: ..." from the left margin on, or "Số: 12      Nợ: 111" up to the right
// one, but not the title of a book beside the number of the page. In a column only a gap tells that is wider
// than those of a justified line.
bool in_pieces(const Row& row, const SynthesisContext& area) {
    const auto far_apart = [&](const LineView* a, const LineView* b) {
        return b->box.x0 - a->box.x1 > 3 * area.line_height && count_letters_and_digits(b->text) > 0;
    };
    if (area.in_column) return std::ranges::adjacent_find(row.lines, far_apart) != row.lines.end();
    const auto on_each_other = [](const LineView* a, const LineView* b) { return b->box.x0 < a->box.x1; };
    const auto has_letters = [](const LineView* line) { return count_letters(line->text) > 0; };
    const bool at_right_margin =
        area.right_x - row.box().x1 < area.line_height && std::ranges::all_of(row.lines, has_letters);
    return row.lines.size() > 1 && (row.box().x0 - area.left_x < 4 * area.line_height || at_right_margin) &&
           std::ranges::adjacent_find(row.lines, on_each_other) == row.lines.end();
}

void add_remark(const Row& row, const BodyContext& body) {
    ParagraphBlock paragraph = line_paragraph(row.lines);
    if (is_centered(paragraph.box.center().x, body.page.width)) paragraph.alignment = Alignment::Center;
    body.add_paragraph(std::move(paragraph));
}

// A row that belongs to nothing larger. Running text waits for the lines that go on with it.
void add_row(const Row& row, LineList& pending, const BodyContext& body) {
    const bool is_remark = is_remark_with_blanks(row);
    if (!row.is_exam && !is_remark && !in_pieces(row, body.text_area)) {
        pending.insert(pending.end(), row.lines.begin(), row.lines.end());
        return;
    }
    body.flush(pending);
    if (row.is_exam)
        add_exam_row(row, body);
    else if (is_remark)
        add_remark(row, body);
    else
        body.add_row(row);
}

}  // namespace

void build_body_blocks(LineList lines, const BodyContext& body) {
    sort_by_top(lines);
    const bool in_column = body.text_area.in_column;
    if (!in_column) take_official_head(lines, body);

    std::vector<Row> rows = is_exam(lines) ? build_exam_rows(lines, body) : build_rows(lines);
    const float usual_gap = std::max(0.03f * body.page.width, 1.4f * body.text_area.line_height);
    mark_centered_rows(rows, body);
    mark_framed_notices(rows, body);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        Row& row = rows[i];
        if (in_column || row.is_exam || row.is_centered || is_remark_with_blanks(row) || is_blank_row(row))
            continue;
        // Long titles of those who sign come close to each other, and so do the columns of a letterhead.
        float least = usual_gap;
        if (stands_above_names(rows, i, body))
            least = 0.5f * body.text_area.line_height;
        else if (row.lines.back()->center_x() > body.page.width / 2)
            least = least_column_gap(row.box().y0, body, usual_gap);
        row.column_split = find_column_gap(row.lines, least, body.page.width);
    }

    LineList pending;
    for (std::size_t i = 0; i < rows.size();) {
        // Each takes the rows that it knows, and gives the first one that it leaves.
        std::size_t next = i;
        for (const auto take :
             {take_addressees, take_centered_rows, take_lone_signer, take_labelled_rows, take_column_block})
            if (next == i) next = take(rows, i, pending, body);
        if (next == i) add_row(rows[next++], pending, body);
        i = next;
    }
    body.flush(pending);
}

}  // namespace lumora::layout
