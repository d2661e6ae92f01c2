#include "table/ruled/wired_cells.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/text.h"
#include "table/ruled/lone_dots.h"
#include "table/ruled/rule_filters.h"

namespace lumora::table {
namespace {

// Finds a stroke of ink along a scan line; gaps of up to 2 pixels don't end it.
class InkScan {
  public:
    explicit InkScan(int needed) : needed_(needed) {}

    // True once the run is long enough.
    bool add(int position, std::uint8_t ink) {
        constexpr int reach = 4;
        if (!ink) return false;
        if (last_ < 0 || position - last_ >= reach) start_ = position;
        last_ = position;
        return position - start_ + 1 >= needed_;
    }

  private:
    int needed_;
    int start_ = 0;
    int last_ = -1;
};

// Whether dots go from end to end. Words have wider gaps between them.
template <typename Ink>
bool has_dots(int from, int to, int widest_gap, Ink ink) {
    constexpr int fewest = 6;
    int dots = 0, last = from;
    for (int i = from; i <= to; ++i) {
        if (!ink(i)) {
            if (i - last > widest_gap) return false;
            continue;
        }
        dots += last < i - 1 || dots == 0;
        last = i;
    }
    return dots >= fewest;
}

class CellBuilder {
  public:
    CellBuilder(const WiredGrid& grid, const WiredRules& page, std::span<const Line> lines)
        : grid_(grid),
          page_(page),
          text_(collect_piece_boxes(lines)),
          vertical_(grid.vertical),
          worn_rows_(grid.head_ends),
          rows_(static_cast<int>(grid.rows.size()) - 1),
          cols_(static_cast<int>(grid.columns.size()) - 1),
          taken_(std::size_t(rows_) * cols_) {
        const auto is_long_solid = [](const RuleSegment& v) { return v.is_drawn() && v.length() >= 120; };
        only_solid_ = std::ranges::count_if(vertical_, is_long_solid) >= 2;
        if (only_solid_) std::erase_if(vertical_, [](const RuleSegment& v) { return !v.is_drawn(); });
        std::ranges::copy_if(grid.rows_apart, std::back_inserter(worn_rows_),
                             [&](int y) { return is_worn_row(y); });
        for (int c = 0; c < cols_; ++c) worn_columns_.push_back(c > 0 && is_worn_column(c));
    }

    WiredCells build(const std::string& table_id) {
        WiredCells result;
        result.html = "<table>";
        for (int r = 0; r < rows_; ++r) {
            result.html += "<tr>";
            for (int c = 0; c < cols_; ++c) {
                if (taken(r, c)) continue;
                const int last_row = find_last_row(r, c);
                const int last_col = find_last_column(r, last_row, c);
                take(r, last_row, c, last_col);
                result.cells.push_back(make_cell(table_id, r, last_row, c, last_col));
                const TableCell& cell = result.cells.back();
                result.html += cell.row_span == 1 && cell.col_span == 1
                                   ? "<td></td>"
                                   : fmt::format("<td rowspan=\"{}\" colspan=\"{}\"></td>", cell.row_span,
                                                 cell.col_span);
            }
            result.html += "</tr>";
        }
        result.html += "</table>";
        return result;
    }

  private:
    [[nodiscard]] bool taken(int r, int c) const { return taken_[std::size_t(r) * cols_ + c]; }

    void take(int r0, int r1, int c0, int c1) {
        for (int r = r0; r <= r1; ++r)
            for (int c = c0; c <= c1; ++c) taken_[std::size_t(r) * cols_ + c] = true;
    }

    [[nodiscard]] TableCell make_cell(const std::string& table_id, int r0, int r1, int c0, int c1) const {
        const Box box{static_cast<float>(grid_.columns[c0]), static_cast<float>(grid_.rows[r0]),
                      static_cast<float>(grid_.columns[c1 + 1]), static_cast<float>(grid_.rows[r1 + 1])};
        return {.id = fmt::format("{}-r{}c{}", table_id, r0, c0),
                .row_idx = static_cast<std::uint64_t>(r0),
                .col_idx = static_cast<std::uint64_t>(c0),
                .row_span = static_cast<std::uint64_t>(r1 - r0 + 1),
                .col_span = static_cast<std::uint64_t>(c1 - c0 + 1),
                .polygon = box_polygon(box),
                .score = 0.95f};
    }

    [[nodiscard]] int find_last_row(int r, int c) const {
        int last = r;
        while (last + 1 < rows_ && !taken(last + 1, c) && !row_rule_drawn(grid_.rows[last + 1], c)) ++last;
        return last;
    }

    [[nodiscard]] bool row_rule_drawn(int y, int c) const {
        if (row_rule_shows(y, c)) return true;
        const auto has = [](const auto& list, const auto& value) {
            return std::ranges::find(list, value) != list.end();
        };
        // No cell holds two figures one below the other.
        return (has(worn_rows_, y) || has(grid_.figures_apart, std::pair(y, c))) && parts_lines(y, c);
    }

    [[nodiscard]] bool row_rule_shows(int y, int c) const {
        const int left = grid_.columns[c], right = grid_.columns[c + 1], width = right - left;
        const int inset = std::min(width / 4, 10);
        const int x0 = left + inset, x1 = right - inset;
        if (x1 <= x0 + 5 || width < 12) return true;  // too narrow to tell
        if (std::ranges::find(grid_.sure_rows, y) != grid_.sure_rows.end()) return true;
        std::vector<RuleSegment> rules = grid_.horizontal;
        if (text_runs_along(y, left, right))
            std::erase_if(rules, [](const RuleSegment& rule) { return rule.kind == RuleKind::Broken; });
        if (covered(rules, y, 14, left, right) * 100 >= width * 55) return true;
        if (is_dotted_across(y, x0, x1)) return true;
        if (text_stands_on(y, left, right)) return false;  // its letters are the only ink there
        for (int v = std::max(y - rule_reach, 0); v <= std::min(y + rule_reach, page_.height - 1); ++v) {
            InkScan scan((x1 - x0 + 2) / 2);
            for (int x = x0; x <= x1; ++x)
                if (scan.add(x, ink(x, v))) return true;
        }
        return false;
    }

    // Whether a column has one line of text above the rule and one below it: the rule parts two texts there,
    // or runs through a short one in a merged cell.
    [[nodiscard]] bool parts_lines(int y, int c) const {
        const auto line = std::ranges::find(grid_.rows, y);
        return has_one_line(c, line[-1], y) && has_one_line(c, y, line[1]);
    }

    // Whether a bad copy lost much of a rule between two rows: it is missing in several columns, or ends
    // within one.
    [[nodiscard]] bool is_worn_row(int y) const {
        constexpr int fewest = 2;
        int parted = 0, missing = 0;
        for (int c = 0; c < cols_; ++c) {
            const int left = grid_.columns[c], right = grid_.columns[c + 1];
            const int percent = covered(grid_.horizontal, y, 14, left, right) * 100 / (right - left);
            if (percent > 15 && percent < 55 && !text_stands_on(y, left, right)) return true;
            if (!parts_lines(y, c)) continue;
            ++parted;
            missing += !row_rule_shows(y, c);
        }
        return missing >= fewest && 6 * missing >= parted;
    }

    [[nodiscard]] bool is_dotted_across(int y, int x0, int x1) const {
        for (int v = std::max(y - rule_reach, 0); v <= std::min(y + rule_reach, page_.height - 1); ++v)
            if (has_dots(x0, x1, widest_dot_gap(), [&](int x) { return ink(x, v); }) ||
                has_lone_dots(page_, v, x0, x1))
                return true;
        return false;
    }

    [[nodiscard]] bool is_dotted_down(int x, int top, int bottom) const {
        for (int u = std::max(x - 5, 0); u <= std::min(x + 5, page_.width - 1); ++u)
            if (has_dots(top + 4, bottom - 4, widest_dot_gap(), [&](int y) { return ink(u, y); }))
                return true;
        return false;
    }

    // Less than the blank between two words.
    [[nodiscard]] int widest_dot_gap() const { return std::max(page_.width, page_.height) / 350; }

    // Whether there is text where the rule would be: in a merged cell its letters look like a broken one.
    [[nodiscard]] bool text_runs_along(int y, int left, int right) const {
        return std::ranges::any_of(text_, [&](const Box& box) {
            const float inset = 0.1f * box.height(), x = box.center().x, at = static_cast<float>(y);
            return x > static_cast<float>(left) && x < static_cast<float>(right) && at > box.y0 + inset &&
                   at < box.y1 - inset;
        });
    }

    // Whether a line of text inside these columns touches the rows where the rule would be.
    [[nodiscard]] bool text_stands_on(int y, int left, int right) const {
        return std::ranges::any_of(text_, [&](const Box& box) {
            const float x = (box.x0 + box.x1) / 2;
            return x > static_cast<float>(left) && x < static_cast<float>(right) &&
                   static_cast<float>(y + rule_reach) > box.y0 && static_cast<float>(y - rule_reach) < box.y1;
        });
    }

    [[nodiscard]] int find_last_column(int r0, int r1, int c) const {
        int last = c;
        while (last + 1 < cols_ && column_free(r0, r1, last + 1) && !column_rule_drawn(r0, r1, last + 1))
            ++last;
        return last;
    }

    [[nodiscard]] std::vector<Box> texts_in(int column, int top, int bottom) const {
        const auto lies_in = [](float at, int from, int to) {
            return at > static_cast<float>(from) && at < static_cast<float>(to);
        };
        std::vector<Box> texts;
        std::ranges::copy_if(text_, std::back_inserter(texts), [&](const Box& box) {
            return lies_in(box.center().x, grid_.columns[column], grid_.columns[column + 1]) &&
                   lies_in(box.center().y, top, bottom);
        });
        return texts;
    }

    [[nodiscard]] bool has_text(int column, int top, int bottom) const {
        return !texts_in(column, top, bottom).empty();
    }

    [[nodiscard]] bool has_one_line(int column, int top, int bottom) const {
        const std::vector<Box> texts = texts_in(column, top, bottom);
        return !texts.empty() && std::ranges::all_of(texts, [&](const Box& box) {
            return std::abs(box.center().y - texts.front().center().y) < box.height() / 2;
        });
    }

    [[nodiscard]] bool column_free(int r0, int r1, int c) const {
        for (int r = r0; r <= r1; ++r)
            if (taken(r, c)) return false;
        return true;
    }

    [[nodiscard]] bool column_rule_drawn(int r0, int r1, int c) const {
        const int x = grid_.columns[c], top = grid_.rows[r0], bottom = grid_.rows[r1 + 1];
        if (bottom - top < 10) return true;
        if (column_rule_shows(x, top, bottom)) return true;
        if (!text_runs_across(x, top, bottom)) return worn_columns_[c] || parts_texts(c, top, bottom);
        // Texts that stood close to each other were read as one.
        return worn_columns_[c] && r0 == r1 && is_full(r0);
    }

    [[nodiscard]] bool column_rule_shows(int x, int top, int bottom) const {
        const bool found = covered(vertical_, x, 7, top, bottom) * 100 >= (bottom - top) * 72;
        // A letter on the line can close the gap that a merged cell leaves in it.
        if (is_dotted_down(x, top, bottom)) return true;
        if (text_runs_across(x, top, bottom))
            return found &&
                   (!only_solid_ || has_stroke(x, top, bottom, 0.9f) || goes_on_beside_text(x, top, bottom));
        return found || has_stroke(x, top, bottom, 0.78f);
    }

    // Whether texts stand on both sides of a column's rule.
    [[nodiscard]] bool parts_texts(int c, int top, int bottom) const {
        return has_text(c - 1, top, bottom) && has_text(c, top, bottom);
    }

    // Whether a row has text in all columns but the one that it may have lost to its neighbour, and one more.
    [[nodiscard]] bool is_full(int r) const {
        constexpr int fewest = 3;
        int filled = 0;
        for (int c = 0; c < cols_; ++c) filled += has_text(c, grid_.rows[r], grid_.rows[r + 1]);
        return filled >= std::max(fewest, cols_ - 2);
    }

    // Whether a bad copy lost much of the rule on the left of a column: it is missing between texts that
    // stand beside each other. Where it is missing elsewhere tells nothing then.
    [[nodiscard]] bool is_worn_column(int c) const {
        constexpr int fewest = 2;
        const int x = grid_.columns[c];
        int parted = 0, missing = 0;
        for (int r = 0; r < rows_; ++r) {
            const int top = grid_.rows[r], bottom = grid_.rows[r + 1];
            if (!parts_texts(c, top, bottom) || text_runs_across(x, top, bottom)) continue;
            ++parted;
            missing += !column_rule_shows(x, top, bottom);
        }
        return missing >= fewest && 4 * missing >= parted;
    }

    // Whether a dashed rule between two columns shows above and below the text that was read across it.
    [[nodiscard]] bool goes_on_beside_text(int x, int top, int bottom) const {
        constexpr int row_rule = 3, reach = 2, fewest = 4;
        int blank = 0, inked = 0;
        for (int y = top + row_rule; y <= bottom - row_rule; ++y) {
            const auto at = static_cast<float>(y), column = static_cast<float>(x);
            if (std::ranges::any_of(text_, [&](const Box& box) {
                    return box.y0 <= at && at <= box.y1 && box.x0 <= column && column <= box.x1;
                }))
                continue;
            bool any = false;
            for (int u = std::max(x - reach, 0); u <= std::min(x + reach, page_.width - 1); ++u)
                any |= ink(u, y) != 0;
            ++(any ? inked : blank);
        }
        return inked >= fewest && inked >= blank;
    }

    // Whether ink runs down over this share of the height.
    [[nodiscard]] bool has_stroke(int x, int top, int bottom, float share) const {
        const int inset = std::min((bottom - top) / 8, 3);
        const int y0 = top + inset, y1 = bottom - inset;
        if (y1 <= y0 + 5) return true;
        const int needed = static_cast<int>(std::ceil(share * static_cast<float>(y1 - y0 + 1)));
        for (int u = std::max(x - 5, 0); u <= std::min(x + 5, page_.width - 1); ++u) {
            InkScan scan(needed);
            for (int y = y0; y <= y1; ++y)
                if (scan.add(y, ink(u, y))) return true;
        }
        return false;
    }

    [[nodiscard]] bool text_runs_across(int x, int top, int bottom) const {
        constexpr float outside = 10, overhang = 14;
        const auto left = static_cast<float>(grid_.columns.front()) - outside;
        const auto right = static_cast<float>(grid_.columns.back()) + outside;
        const auto edge = static_cast<float>(x);
        return std::ranges::any_of(text_, [&](const Box& box) {
            const float y = (box.y0 + box.y1) / 2;
            return box.x0 >= left && box.x1 <= right && y >= static_cast<float>(top) &&
                   y <= static_cast<float>(bottom) && box.x0 + overhang < edge && edge < box.x1 - overhang;
        });
    }

    // How much of start..end the rules near `pos` cover. Where any is drawn, shades are of text.
    static int covered(const std::vector<RuleSegment>& rules, int pos, int tolerance, int start, int end) {
        int solid = 0, broken = 0, shade = 0;  // a solid rule may have been found in pieces too
        bool any_drawn = false;
        for (const RuleSegment& rule : rules) {
            if (std::abs(rule.pos - pos) > tolerance) continue;
            any_drawn |= rule.is_drawn();
            int& length = rule.kind == RuleKind::Solid ? solid : rule.is_drawn() ? broken : shade;
            length += std::max(std::min(rule.end, end) - std::max(rule.start, start), 0);
        }
        return any_drawn ? std::max(solid, broken) : shade;
    }

    [[nodiscard]] std::uint8_t ink(int x, int y) const { return page_.ink[std::size_t(y) * page_.width + x]; }

    static constexpr int rule_reach = 6;  // how far from its line a row's rule may lie

    const WiredGrid& grid_;
    const WiredRules& page_;
    std::vector<Box> text_;
    std::vector<RuleSegment> vertical_;  // those that can part two columns
    std::vector<int> worn_rows_;         // rules that part two lines of text, though not drawn there
    bool only_solid_ = false;
    int rows_, cols_;
    std::vector<bool> worn_columns_;  // whose left rule is worn
    std::vector<bool> taken_;
};

}  // namespace

WiredCells build_wired_cells(const WiredGrid& grid, const WiredRules& page, std::span<const Line> lines,
                             const std::string& table_id) {
    return CellBuilder(grid, page, lines).build(table_id);
}

}  // namespace lumora::table
