/*
 * Finds the words of a page picture from the pattern of its ink alone. The picture is sampled into
 * a grid of grey cells, the cells are turned into ink or paper against the ground of the page, and
 * long thin rules are erased, with the places of the upright ones kept aside. WordFinder then cuts
 * the grid into bands, table cells, columns, lines and words, and adds a box for each word. These
 * steps must run in this order, since each reads what the one before left in the grid. Most limits
 * are shares of the page height, so they hold for pictures of different sizes.
 */
#include "pdf_ops/markup/text_boxes.h"

#include <algorithm>
#include <cmath>

#include "base/levels.h"
#include "base/numbers.h"

namespace lumora::pdf_ops {
namespace {

// From start up to, not including, end.
struct Range {
    std::size_t start = 0;
    std::size_t end = 0;
    [[nodiscard]] std::size_t size() const { return end - start; }
};

// The page in about 720 by 960 cells, each of which is ink or not.
struct InkGrid {
    std::size_t width = 0;
    std::size_t height = 0;
    std::size_t cell_width = 1;  // pixels
    std::size_t cell_height = 1;
    std::uint32_t image_width = 0;
    std::uint32_t image_height = 0;
    // Holds grey levels after sample_grey, and 1 for ink or 0 for paper once sample_ink is done.
    // Counting ink by adding up cells relies on the latter.
    std::vector<std::uint8_t> ink;
    std::vector<std::uint8_t> uprights;  // where upright rules stood; empty when there are none

    [[nodiscard]] const std::uint8_t* row(std::size_t y) const { return ink.data() + y * width; }
};

// The cell side is rounded down and the number of cells up. A picture 1501 pixels wide gets cells
// of 2 pixels and 751 columns, the last of which reaches one pixel past the edge. Its first pixel
// still lies inside, and that is the only one read.
InkGrid sample_grey(const RgbImage& image) {
    const auto step = [](std::size_t side, std::size_t cells) {
        return std::max<std::size_t>(side / cells, 1);
    };
    InkGrid grid{.cell_width = step(image.width(), 720),
                 .cell_height = step(image.height(), 960),
                 .image_width = image.width(),
                 .image_height = image.height()};
    grid.width = (image.width() + grid.cell_width - 1) / grid.cell_width;
    grid.height = (image.height() + grid.cell_height - 1) / grid.cell_height;
    grid.ink.resize(grid.width * grid.height);
    std::uint8_t* out = grid.ink.data();
    for (std::size_t y = 0; y < grid.height; ++y) {
        const std::uint8_t* row = image.row(static_cast<std::uint32_t>(y * grid.cell_height)).data();
        for (std::size_t x = 0; x < grid.width; ++x) {
            // The weights add up to 256, so the shift turns white into exactly 255.
            const std::uint8_t* p = row + x * grid.cell_width * 3;
            *out++ = static_cast<std::uint8_t>((77 * p[0] + 150 * p[1] + 29 * p[2]) >> 8);
        }
    }
    return grid;
}

// The grey level that four fifths of the page do not exceed: its paper, or a dark ground.
int find_ground(const InkGrid& grid) {
    LevelCounts levels;
    for (std::size_t y = 0; y < grid.height; y += 2)
        for (std::size_t x = 0; x < grid.width; x += 2) levels.add(grid.row(y)[x]);
    return levels.at(0.8);
}

InkGrid sample_ink(const RgbImage& image) {
    InkGrid grid = sample_grey(image);
    // This needs the grey levels, so it must come before the loop below overwrites them.
    const int ground = find_ground(grid);
    const bool dark_page = ground < 90;
    // White paper at 255 makes everything below 191 ink; a ground of 20 makes everything above 75
    // ink. A page of one even colour, light or dark, thus has no ink at all.
    const int limit = dark_page ? std::max(75, ground + 45) : std::clamp(3 * ground / 4, 60, 200);
    for (std::uint8_t& cell : grid.ink) cell = dark_page ? cell > limit : cell < limit;
    return grid;
}

// Rules of tables would join all their rows to one picture. `index` gives the cell at a place along the
// rule and across it.
template <typename Index>
void find_rules(const InkGrid& grid, std::size_t length, std::size_t breadth, std::size_t shortest,
                const Index& index, std::vector<std::size_t>& rules) {
    constexpr std::size_t thickest = 3;
    // Measures how thick the ink is across the run at one place, and stops counting as soon as it
    // is more than three cells.
    const auto is_thin = [&](std::size_t along, std::size_t across) {
        std::size_t first = across, last = across;
        while (first > 0 && across - first < thickest && grid.ink[index(along, first - 1)]) --first;
        while (last + 1 < breadth && last - first < thickest && grid.ink[index(along, last + 1)]) ++last;
        return last - first < thickest;
    };
    // The run along the rule is closed by a blank cell or by the end of the grid, which is why
    // `at` goes one step beyond the last cell.
    for (std::size_t across = 0; across < breadth; ++across)
        for (std::size_t at = 0, start = 0; at <= length; ++at) {
            if (at < length && grid.ink[index(at, across)]) continue;
            const std::size_t run = at - start;
            // One thin place of two is enough, so a crossing rule or a letter that touches the run
            // at one of them does not hide it. A run of 100 cells from 20 is probed at 45 and 86.
            if (run >= shortest && (is_thin(start + run / 4, across) || is_thin(start + 2 * run / 3, across)))
                for (std::size_t i = start; i < at; ++i) rules.push_back(index(i, across));
            start = at + 1;
        }
}

void erase_rules(InkGrid& grid) {
    const std::size_t w = grid.width, h = grid.height;
    std::vector<std::size_t> rules;  // no letter is as high, and no stroke of a word as wide
    // Uprights are looked for first, with y running along the rule. On a grid 960 high a run must
    // have at least 60 cells.
    find_rules(
        grid, h, w, std::max<std::size_t>(h / 16, 40), [=](auto y, auto x) { return y * w + x; }, rules);
    if (rules.empty()) return;  // without them lines of text are underlined, which parts no rows
    grid.uprights.resize(w * h);
    for (const std::size_t cell : rules)  // with their blurred edges
        for (const std::size_t near :
             {cell - std::min<std::size_t>(cell, 1), cell, std::min(cell + 1, w * h - 1)})
            grid.uprights[near] = 1;
    // Adds the level rules to the same list. The ink of the uprights is still in place here, so a
    // level rule that crosses them is found in one run; both kinds are erased only afterwards.
    find_rules(
        grid, w, h, std::max<std::size_t>(w / 16, 40), [=](auto x, auto y) { return y * w + x; }, rules);
    for (const std::size_t cell : rules) grid.ink[cell] = 0;
    for (std::size_t cell = 0; cell < grid.ink.size(); ++cell)
        if (grid.uprights[cell]) grid.ink[cell] = 0;
}

// Walks down from the whole grid to single words and collects them in `boxes`. Regions are in
// cells of the grid, while the results of project and of the functions that work on it count from
// the left edge of their region.
class WordFinder {
  public:
    explicit WordFinder(const InkGrid& grid) : grid_(grid) {}

    // Cuts a region into bands of text, tall bands into columns, and those into words.
    void search(Range columns, Range rows, int depth) {
        // Ends the descent at slivers, such as the strip between two rules that stand close
        // together.
        if (rows.size() < 2 || columns.size() < 4) return;
        for (const Range& band : find_bands(columns, rows)) {
            // Each cell is searched afresh for bands, because its lines may overlap in height with
            // those of its neighbours. The depth stays the same: cells are narrower than the
            // region, so this comes to an end by itself.
            if (const auto cells = split_at_rules(columns, band); cells.size() >= 2) {
                for (const Range& cell : cells) search(cell, band, depth);
                continue;
            }
            const std::vector<std::uint8_t> occupied = project(columns, band);
            // Only a tall band is taken for columns, at 960 rows one of 53 or more. In a single
            // line a wide blank may just part two words, and cutting there would give them
            // different line keys.
            if (depth < 2 && columns.size() >= 24 && share_of_page(band) > 0.055f) {
                const auto segments = split_columns(occupied);
                if (segments.size() >= 2) {
                    for (const Range& segment : segments)
                        search({columns.start + segment.start, columns.start + segment.end}, band, depth + 1);
                    continue;
                }
            }
            for (const Range& line : split_lines(columns, band))
                add_words(columns, line, project(columns, line));
        }
    }

    std::vector<TextBox> boxes;

  private:
    // A part that was cut out of a page or screen has letters as large as the whole.
    [[nodiscard]] float share_of_page(const Range& rows) const {
        // A cutting 180 rows high is measured as if it had 900, so a line of 16 rows counts as
        // 0.018 of the page and not as 0.089.
        constexpr std::size_t least_page = 900;
        return static_cast<float>(std::max<std::size_t>(rows.size(), 1)) /
               static_cast<float>(std::max(grid_.height, least_page));
    }

    [[nodiscard]] std::size_t count_ink(Range columns, std::size_t y) const {
        const std::uint8_t* row = grid_.row(y);
        std::size_t ink = 0;
        for (std::size_t x = columns.start; x < columns.end; ++x) ink += row[x];
        return ink;
    }

    // Marks, descenders and dust fill the paper between close lines, though thinly. What stands
    // out from its surroundings is the body of a line; lines part where the least ink is.
    [[nodiscard]] std::vector<Range> split_lines(Range columns, Range band) const {
        constexpr float highest_line = 0.018f, highest_piece = 0.045f;
        // At 960 rows a band of up to 17 is taken for one line and not examined further.
        if (share_of_page(band) <= highest_line) return {band};
        std::vector<std::size_t> ink;
        for (std::size_t y = band.start; y < band.end; ++y) ink.push_back(count_ink(columns, y));
        const std::size_t reach = std::max<std::size_t>(grid_.height / 120, 3);
        std::vector<Range> bodies;
        for (std::size_t i = 0; i < ink.size(); ++i) {
            const auto first = ink.begin() + static_cast<std::ptrdiff_t>(i - std::min(i, reach));
            const auto last = ink.begin() + static_cast<std::ptrdiff_t>(std::min(i + reach + 1, ink.size()));
            // A row belongs to a body if it has at least three tenths of the most ink found within
            // `reach` rows. Between rows of 400 cells, a row of 20 falls out, since 200 is less
            // than 1200.
            if (10 * ink[i] < 3 * *std::max_element(first, last)) continue;
            if (bodies.empty() || bodies.back().end != i) bodies.push_back({i, i});
            bodies.back().end = i + 1;
        }
        // Thin marks that reach further than `reach` below the last line have only themselves to
        // compare with and would pass as a body.
        std::erase_if(bodies, [](const Range& body) { return body.size() < 3; });

        // The pieces cover the band without a gap. Each cut falls on the first row with the least
        // ink between two bodies, and two bodies have at least one row between them, so the search
        // is never empty.
        std::vector<Range> lines = {band};
        for (std::size_t i = 1; i < bodies.size(); ++i) {
            const auto from = ink.begin() + static_cast<std::ptrdiff_t>(bodies[i - 1].end);
            const auto to = ink.begin() + static_cast<std::ptrdiff_t>(bodies[i].start);
            const std::size_t cut =
                band.start + static_cast<std::size_t>(std::min_element(from, to) - ink.begin());
            lines.back().end = cut;
            lines.push_back({cut, band.end});
        }
        // One piece that is too high, above 43 rows of 960, makes the whole band go back uncut.
        const bool text = std::ranges::all_of(
            lines, [&](const Range& line) { return share_of_page(line) <= highest_piece; });
        return text ? lines : std::vector{band};  // else a picture
    }

    // Rows with some ink, but not a rule across the region.
    [[nodiscard]] std::vector<Range> find_bands(Range columns, Range rows) const {
        // A row filled for more than about 88 percent is a rule: on 720 columns, more than 633
        // cells.
        const std::size_t most = std::max<std::size_t>(4, 22 * columns.size() / 25);
        std::vector<Range> bands;
        bool open = false;
        for (std::size_t y = rows.start; y < rows.end; ++y) {
            const std::size_t ink = count_ink(columns, y);
            const bool text = ink >= 2 && ink <= most;
            if (text && !open) bands.push_back({y, y});
            if (text) bands.back().end = y + 1;
            open = text;
        }
        return join_thin_bands(bands);
    }

    // Marks above letters and dotted lines come as bands of their own.
    [[nodiscard]] std::vector<Range> join_thin_bands(const std::vector<Range>& bands) const {
        const std::size_t widest_gap = grid_.height >= 720 ? 3 : 2;
        const std::size_t thin = std::clamp<std::size_t>(grid_.height / 120, 3, 5);
        std::vector<Range> joined;
        for (const Range& band : bands) {
            if (!joined.empty()) {
                Range& last = joined.back();
                const Range both{last.start, band.end};
                // A dot of 3 rows, a gap of 2 and letters of 12 make 17 rows, within the 26
                // allowed, and become one band. The limit on the joint height keeps a thin band
                // from bridging to something far larger than the two together should be, and the
                // thinness keeps two full lines apart.
                if (share_of_page(both) <= 0.14f && band.start - last.end <= widest_gap &&
                    std::min(last.size(), band.size()) <= thin &&
                    both.size() <= 2 * std::max(last.size(), band.size()) + 2) {
                    last = both;
                    continue;
                }
            }
            joined.push_back(band);
        }
        return joined;
    }

    // The cells of a table row, whose texts need not stand level.
    [[nodiscard]] std::vector<Range> split_at_rules(Range columns, Range band) const {
        std::vector<Range> cells;
        // An empty result tells the caller that there is nothing to cut.
        if (grid_.uprights.empty()) return cells;
        bool open = false;
        for (std::size_t x = columns.start; x < columns.end; ++x) {
            std::size_t rule = 0;
            for (std::size_t y = band.start; y < band.end; ++y) rule += grid_.uprights[y * grid_.width + x];
            // Reads the kept places of the rules, as their ink is gone. A rule must cover more
            // than two thirds of the band: 9 rows of 12 part it, 8 do not.
            const bool parts = 3 * rule > 2 * band.size();
            if (!parts && !open) cells.push_back({x, x});
            if (!parts) cells.back().end = x + 1;
            open = !parts;
        }
        return cells;
    }

    // Which columns of the region hold ink in the band.
    [[nodiscard]] std::vector<std::uint8_t> project(Range columns, Range band) const {
        std::vector<std::uint8_t> occupied(columns.size());
        for (std::size_t y = band.start; y < band.end; ++y) {
            const std::uint8_t* row = grid_.row(y) + columns.start;
            for (std::size_t x = 0; x < occupied.size(); ++x) occupied[x] |= row[x];
        }
        return occupied;
    }

    static std::vector<Range> runs_of(const std::vector<std::uint8_t>& occupied) {
        std::vector<Range> runs;
        for (std::size_t x = 0; x < occupied.size(); ++x) {
            if (!occupied[x]) continue;
            if (runs.empty() || runs.back().end != x) runs.push_back({x, x});
            runs.back().end = x + 1;
        }
        return runs;
    }

    // Joins runs whose gap is narrower than `gutter`.
    static std::vector<Range> join_runs(const std::vector<Range>& runs, std::size_t gutter) {
        std::vector<Range> joined;
        for (const Range& run : runs) {
            if (!joined.empty() && run.start - joined.back().end < gutter)
                joined.back().end = run.end;
            else
                joined.push_back(run);
        }
        return joined;
    }

    [[nodiscard]] std::vector<Range> split_columns(const std::vector<std::uint8_t>& occupied) const {
        // On 720 columns a blank of 21 cells parts two columns, and one of 20 does not.
        return join_runs(runs_of(occupied), std::max<std::size_t>(8, 3 * grid_.width / 100));
    }

    void add_words(Range columns, Range band, const std::vector<std::uint8_t>& occupied) {
        const float share = share_of_page(band);
        // At 960 rows this drops bands of fewer than 3 rows, which are dust or rules, and of more
        // than 134, which are pictures.
        if (share < 0.003f || share > 0.14f) return;
        std::vector<Range> runs = runs_of(occupied);
        // Catches rules that fall short of the whole region: 400 cells of 720 in a band of 3 rows
        // give a width of 0.56, far more than 15 times the height.
        std::erase_if(runs, [&](const Range& run) {  // rules
            const float width = static_cast<float>(run.size()) / static_cast<float>(grid_.width);
            return width > 0.45f && width / share > 15;
        });
        // The blank allowed within a word grows with the height of the line: 1 cell at 5 rows, 3
        // at 12. The 1 is added because join_runs takes only gaps below its limit.
        const auto between_letters = static_cast<std::size_t>(
            std::clamp(std::round(0.22f * static_cast<float>(band.size())), 1.0f, 3.0f));
        std::vector<Range> words = join_runs(runs, between_letters + 1);
        std::erase_if(words, [](const Range& word) { return word.size() < 2; });
        if (words.empty()) return;
        for (Range& word : words) word = {columns.start + word.start, columns.start + word.end};

        // Needs the words in columns of the grid, so it follows the shift above. All words of a
        // line get the same top and bottom.
        const Range rows = rows_with_ink(words, band);
        // The last cell may reach past the picture, hence the upper bound of 1.
        const auto place = [](std::size_t cell, std::size_t cell_side, std::uint32_t side) {
            return std::min(1.0f, static_cast<float>(cell * cell_side) / static_cast<float>(side));
        };
        constexpr float smallest = 0.003f;
        const float y0 = place(rows.start, grid_.cell_height, grid_.image_height);
        const float y1 = std::max(y0 + smallest, place(rows.end, grid_.cell_height, grid_.image_height));
        for (const Range& word : words) {
            const float x0 = place(word.start, grid_.cell_width, grid_.image_width);
            const float x1 = std::max(x0 + smallest, place(word.end, grid_.cell_width, grid_.image_width));
            boxes.push_back({{x0, y0, x1, y1}, next_line_});
        }
        ++next_line_;
    }

    // Trims blank rows, and rows whose only ink was in runs that have been dropped. One row is
    // left in any case.
    [[nodiscard]] Range rows_with_ink(const std::vector<Range>& words, Range band) const {
        const auto has_ink = [&](std::size_t y) {
            const std::uint8_t* row = grid_.row(y);
            return std::ranges::any_of(words, [row](const Range& word) {
                return std::any_of(row + word.start, row + word.end, [](std::uint8_t cell) { return cell; });
            });
        };
        while (band.size() > 1 && !has_ink(band.start)) ++band.start;
        while (band.size() > 1 && !has_ink(band.end - 1)) --band.end;
        return band;
    }

    // Only referred to, so the grid must outlive the finder.
    const InkGrid& grid_;
    std::uint64_t next_line_ = 0;
};

}  // namespace

std::vector<TextBox> detect_text_boxes_in_image(const RgbImage& image) {
    if (image.width() < 16 || image.height() < 16) return {};
    InkGrid grid = sample_ink(image);
    erase_rules(grid);
    WordFinder finder(grid);
    finder.search({0, grid.width}, {0, grid.height}, 0);
    // Sorted by the lesser key first: the second sort is stable, so words of one line, whose
    // middles are equal, stay in order from left to right.
    std::ranges::stable_sort(finder.boxes, TotalOrder{}, [](const TextBox& box) { return box.rect.x0; });
    std::ranges::stable_sort(finder.boxes, TotalOrder{},
                             [](const TextBox& box) { return (box.rect.y0 + box.rect.y1) / 2; });
    // A member is not moved out by a plain return, which would copy the list.
    return std::move(finder.boxes);
}

}  // namespace lumora::pdf_ops
