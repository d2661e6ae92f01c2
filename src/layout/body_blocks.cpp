#include "layout/body_blocks.h"

#include <algorithm>

#include "layout/column_block.h"
#include "layout/exam_layout.h"
#include "layout/official_head.h"
#include "layout/row_geometry.h"

namespace lumora::layout {

void build_body_blocks(LineList lines, const BodyContext& body) {
    std::ranges::stable_sort(lines, {}, [](const LineView* line) { return line->box.y0; });
    take_official_head(lines, body);

    std::vector<Row> rows = is_exam(lines) ? build_exam_rows(lines, body) : build_rows(lines);
    const float min_gap = std::max(0.03f * body.page.width, 1.4f * body.text_area.line_height);
    for (Row& row : rows)
        if (!row.is_exam) row.column_split = find_column_gap(row.lines, min_gap, body.page.width);

    LineList pending;
    for (std::size_t i = 0; i < rows.size();) {
        if (rows[i].column_split) {
            i = take_column_block(rows, i, pending, body);
            continue;
        }
        if (rows[i].is_exam) {
            body.flush(pending);
            add_exam_row(rows[i], body);
        } else {
            pending.insert(pending.end(), rows[i].lines.begin(), rows[i].lines.end());
        }
        ++i;
    }
    body.flush(pending);
}

}  // namespace lumora::layout
