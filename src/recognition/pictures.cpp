#include "recognition/pictures.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "base/resampling.h"
#include "base/text.h"
#include "layout/model/page_zones.h"
#include "layout/page/line_preparation.h"
#include "layout/page/pen_marks.h"
#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"
#include "store/line_flags.h"
#include "store/picture_labels.h"
#include "table/cells/cell_lines.h"
#include "table/cells/matcher.h"
#include "words/word_records.h"
#include "words/word_selection.h"

namespace lumora::recognition {
namespace {

constexpr int shrink = 4;  // of the page in which pictures are sought

constexpr float certain = 0.98f, sure = 0.7f, hopeless = 0.45f;  // scores of words and lines

// What is read into a picture is short and doubtful, "QUỸ" as the last line of a large title only short.
// Among the words of a text some may be doubtful, too.
bool is_surely_text(const Line& line) {
    const std::size_t fewest = line.score >= certain ? 2 : line.score >= review_threshold ? 3 : 4, many = 8;
    const std::size_t all = count_letters_and_digits(line.text);
    std::size_t read = line.score >= sure ? all : 0;
    if (read == 0)
        for (const WordSpan& word : collect_word_spans(line))
            if (word.confidence >= sure) read += count_letters_and_digits(word.text);
    return read >= many || (read >= fewest && 2 * read > all);
}

// Takes words off both ends of a line: a code may be read along with the text beside it, but not within it.
template <typename Test>
void trim_words(std::vector<WordSpan>& words, const Test& is_none) {
    words.erase(std::ranges::find_if_not(words.rbegin(), words.rend(), is_none).base(), words.end());
    words.erase(words.begin(), std::ranges::find_if_not(words, is_none));
}

cv::Rect shrunk(const Box& box, const cv::Mat& page) {
    const auto at = [](float x) { return static_cast<int>(x / shrink); };
    return cv::Rect(cv::Point(at(box.x0), at(box.y0)), cv::Point(at(box.x1) + 1, at(box.y1) + 1)) &
           cv::Rect({}, page.size());
}

// The colour along the sides of a cell, which pictures hardly touch. The edges of a copied page may be black.
cv::Scalar ground_of(const cv::Mat& cell) {
    const int left = cell.cols / 20, top = cell.rows / 20;
    cv::Scalar ground;
    for (int channel = 0; channel < 3; ++channel) {
        std::vector<uchar> levels;
        for (int x = 0; x < cell.cols; ++x)
            for (const int y : {top, cell.rows - 1 - top})
                levels.push_back(cell.at<cv::Vec3b>(y, x)[channel]);
        for (int y = 0; y < cell.rows; ++y)
            for (const int x : {left, cell.cols - 1 - left})
                levels.push_back(cell.at<cv::Vec3b>(y, x)[channel]);
        ground[channel] = percentile(std::move(levels), 0.5);
    }
    return ground;
}

constexpr double contrast = 40;  // between print and its ground

// What differs from the ground of the cell.
cv::Mat find_print(const cv::Mat& cell) {
    cv::Mat difference, channels[3];
    cv::absdiff(cell, ground_of(cell), difference);
    cv::split(difference, channels);
    return cv::max(cv::max(channels[0], channels[1]), channels[2]) > contrast;
}

// The most rows of pixels in a stretch without a blank one.
int highest_stretch(const cv::Mat& print) {
    constexpr double most_blank = 0.1 * 255;
    cv::Mat levels;
    cv::reduce(print, levels, 1, cv::REDUCE_AVG, CV_32F);
    int highest = 0, stretch = 0;
    for (const float level : cv::Mat_<float>(levels))
        highest = std::max(highest, stretch = level > most_blank ? stretch + 1 : 0);
    return highest;
}

// Paper or a field of one colour.
bool is_even(const cv::Mat& field) {
    constexpr int rim = 3;
    constexpr double most = 6;
    if (std::min(field.cols, field.rows) <= 2 * rim) return false;
    cv::Scalar mean, deviation;
    cv::meanStdDev(field(cv::Rect(rim, rim, field.cols - 2 * rim, field.rows - 2 * rim)), mean, deviation);
    return std::max({deviation[0], deviation[1], deviation[2]}) < most;
}

// The bars of a code are of one height, with blanks as wide as several of them. Two `figures` are two
// pictures.
std::vector<cv::Rect> join_bars(const std::vector<preprocess::MaskPart>& parts,
                                const std::vector<cv::Rect>& figures) {
    const auto figure_of = [&](const cv::Rect& part) {
        return std::ranges::find_if(
            figures, [&](const cv::Rect& figure) { return 2 * (figure & part).area() > part.area(); });
    };
    std::vector<cv::Rect> joined;
    for (const preprocess::MaskPart& part : parts) {
        const auto home = std::ranges::find_if(joined, [&](const cv::Rect& other) {
            const cv::Rect& own = part.box;
            const cv::Size both = (own | other).size();
            return both.height < std::min(own.height, other.height) + 3 &&
                   both.width - own.width - other.width < own.height && figure_of(own) == figure_of(other);
        });
        home == joined.end() ? joined.push_back(part.box) : void(*home |= part.box);
    }
    return joined;
}

float area_of(const Box& box) {
    return std::max(box.width() * box.height(), 1.0f);
}

// How much of a box lies in another.
float share_in(const Box& whole, const Box& part) {
    return shared_area(whole, part) / area_of(part);
}

constexpr float dense = 0.35f;  // strokes of a pen print a smaller share of their box

// How much of a region several boxes cover.
float share_of(std::span<const Box> boxes, const Box& region) {
    float share = 0;
    for (const Box& box : boxes) share += share_in(box, region);
    return share;
}

bool is_inside(const Box& box, const Line& line) {
    return box.contains(polygon_center(line.polygon));
}

// "Doanh thu" in a chart, the name of a room in a plan.
bool is_label(const Line& line, const Box& picture) {
    constexpr std::size_t most_words = 4;
    return is_inside(picture, line) && count_letters_and_digits(line.text) > 0 &&
           count_words(line.text) <= most_words;
}

bool has_labels(std::span<const Line> lines, const Box& picture) {
    constexpr std::ptrdiff_t fewest = 3;
    return fewest <= std::ranges::count_if(lines, [&](const Line& line) { return is_label(line, picture); });
}

// Cuts off captions and the text beside a picture.
Box without_text_around(const Box& picture, std::span<const Line> lines) {
    const bool keeps_labels = has_labels(lines, picture);
    Box box = picture;
    for (const Line& line : lines) {
        const Box text = polygon_box(line.polygon);
        if (!(line.score >= 0.6f) || count_letters_and_digits(line.text) < 5 ||
            (keeps_labels && is_label(line, picture)) || shared_area(text, box) <= 0)
            continue;
        const Box parts[] = {{box.x0, text.y1, box.x1, box.y1},
                             {box.x0, box.y0, box.x1, text.y0},
                             {text.x1, box.y0, box.x1, box.y1},
                             {box.x0, box.y0, text.x0, box.y1}};
        const Box& rest = std::ranges::max(parts, {}, [](const Box& part) {
            return std::max(part.width(), 0.0f) * std::max(part.height(), 0.0f);
        });
        if (3 * area_of(rest) > 2 * area_of(box)) box = rest;
    }
    return 2 * area_of(box) > area_of(picture) ? box : picture;
}

class PictureSearch {
  public:
    // `letter`: usual height of a line in the small page.
    PictureSearch(const RgbImage& page, std::span<const Line> lines, std::span<LayoutRegion> regions,
                  double letter)
        : page_(preprocess::mat_view(halved(halved(page))).clone()), regions_(regions), letter_(letter) {
        text_ = cv::Mat::zeros(page_.size(), CV_8U);
        for (const Line& line : lines) {
            if (!is_surely_text(line)) continue;
            std::vector<WordSpan> words = collect_word_spans(line);
            if (words.empty()) text_(shrunk(polygon_box(line.polygon), page_)).setTo(255);
            trim_words(words, [](const WordSpan& word) { return word.confidence < hopeless; });
            for (const WordSpan& word : words) text_(shrunk(word.box(), page_)).setTo(255);
        }
    }

    std::vector<Box> find(const preprocess::DrawnRules& rules) {
        leave_out(rules);
        find_in({{}, page_.size()});
        for (LayoutRegion& region : regions_)
            if (region.label == "chart") region.label = picture_label;
        return std::move(found_);
    }

  private:
    // Neither seals nor rules are pictures, but for those within one.
    void leave_out(const preprocess::DrawnRules& rules) {
        constexpr int thick = 3;           // also a blurred rule
        constexpr double most_ink = 0.55;  // of a seal
        const cv::Point beside(4, 4);
        taken_ = cv::Mat::zeros(page_.size(), CV_8U);
        const auto draw = [&](cv::Point from, cv::Point to) {
            cv::line(taken_, from / shrink, to / shrink, 255, thick);
        };
        // Shorter ones may be edges in a picture.
        for (const preprocess::RuleSegment& h : rules.horizontal)
            if (4 * h.length() > rules.width) draw({h.start, h.pos}, {h.end, h.pos});
        for (const preprocess::RuleSegment& v : rules.vertical)
            if (12 * v.length() > rules.height) draw({v.pos, v.start}, {v.pos, v.end});
        for (LayoutRegion& region : regions_) {
            const cv::Rect own = shrunk(polygon_box(region.polygon), page_);
            const cv::Rect around =
                cv::Rect(own.tl() - beside, own.br() + beside) & cv::Rect({}, page_.size());
            if (region.role == LayoutRole::Seal &&
                cv::countNonZero(find_print(page_(around))) > most_ink * own.area())
                region.role = LayoutRole::Figure;  // a code
            if (region.role == LayoutRole::Seal) taken_(around).setTo(255);
            if (region.role == LayoutRole::Figure) taken_(around).setTo(0);
        }
    }

    // What is left of the rules of a table can tie its pictures together: `loose` takes thin strokes away.
    void find_in(cv::Rect inside, bool loose = false) {
        constexpr double least_side = 2.5;  // heights of a line
        constexpr double least_print = 0.3, most_text = 0.1;
        constexpr int rim = 2;  // rules of a cell, shade at the edge of a page
        constexpr int thicker_than_rules = 5;
        inside = cv::Rect(inside.x + rim, inside.y + rim, inside.width - 2 * rim, inside.height - 2 * rim);
        if (std::min(inside.width, inside.height) < least_side * letter_) return;
        const cv::Mat text = text_(inside);
        cv::Mat print = find_print(page_(inside));
        print.setTo(0, text | taken_(inside));
        if (loose) print = preprocess::opened(print, thicker_than_rules);
        const cv::Mat joined = preprocess::closed(print, static_cast<int>(letter_ / 2) | 1);
        std::vector<cv::Rect> figures;
        for (const LayoutRegion& region : regions_)
            if (region.role == LayoutRole::Figure)
                figures.push_back(shrunk(polygon_box(region.polygon), page_) - inside.tl());
        for (const cv::Rect& own : join_bars(preprocess::find_parts(joined).all, figures)) {
            const cv::Rect whole = own + inside.tl();
            const auto at = [](int place) { return static_cast<float>(place * shrink); };
            const Box box{at(whole.x), at(whole.y), at(whole.br().x), at(whole.br().y)};
            complete_figures(box);
            if (std::min(own.width, own.height) < least_side * letter_) continue;
            if (cv::countNonZero(print(own)) < least_print * own.area()) {
                if (!loose) find_in(whole, true);
                continue;
            }
            if (highest_stretch(print(own)) < 1.5 * letter_ ||  // lines of text that read badly
                is_even(page_(whole)))
                continue;
            const int letters = cv::countNonZero(text(own));
            if (letters > 0 &&
                cv::norm(ground_of(page_(whole)) - ground_of(page_(inside)), cv::NORM_INF) > contrast)
                find_in(whole);  // a coloured field with text
            else if (letters <= most_text * own.area() && share_of(found_, box) < 0.5f)  // maybe in a frame
                found_.push_back(box);
        }
    }

    // The layout model cuts a little off now and then, also the numbers at the corners of a plan.
    void complete_figures(const Box& print) {
        for (LayoutRegion& region : regions_) {
            const Box own = polygon_box(region.polygon);
            if (region.role == LayoutRole::Figure &&
                2 * shared_area(own, print) > print.width() * print.height())
                region.polygon = box_polygon(united(own, print));
        }
    }

    cv::Mat page_, text_, taken_;
    std::span<LayoutRegion> regions_;
    double letter_;
    std::vector<Box> found_;
};

LayoutRegion figure(std::string_view label, const Box& box) {
    return {"", std::string(label), LayoutRole::Figure, box_polygon(box), 1};
}

class PictureJudge {
  public:
    PictureJudge(const RgbImage& page, std::span<const Box> found, std::vector<Line>& lines,
                 std::vector<Table>& tables)
        : page_(page), found_(found), lines_(lines), tables_(tables) {}

    void judge(std::vector<LayoutRegion>& regions) {
        const auto is_open = [](const LayoutRegion& region) {
            return (region.role == LayoutRole::Seal && region.label != stamp_label) ||
                   (region.role == LayoutRole::Figure && region.label != formula_label);
        };
        std::ranges::copy_if(regions, std::back_inserter(pictures_), is_open);
        std::erase_if(regions, is_open);
        take_signatures();
        std::erase_if(pictures_, [&](const LayoutRegion& region) { return !is_picture(region); });
        take_drawings();
        std::vector<LayoutRegion> in_cells;
        for (const Box& box : found_) {
            const auto holds = [&](const auto& other) {
                return share_in(polygon_box(other.polygon), box) > 0.5f;
            };
            const auto table = std::ranges::find_if(tables_, holds);
            if (table == tables_.end()) {
                add(box);
            } else if (std::ranges::any_of(table->cells, [&](const TableCell& cell) {
                           return share_in(polygon_box(cell.polygon), box) > 0.7f;
                       })) {  // two cells below each other may look like a picture
                in_cells.push_back(figure(cell_picture_label, box));
            }
        }
        join_parts();
        for (LayoutRegion& region : pictures_)
            if (region.role == LayoutRole::Figure) finish(region);
        for (auto* part : {&pictures_, &in_cells}) std::ranges::move(*part, std::back_inserter(regions));
    }

  private:
    // The layout model may have cut off the last bar of a chart.
    void add(const Box& box) {
        const float reach = layout::usual_line_height(lines_);
        const Box around{box.x0 - reach, box.y0, box.x1 + reach, box.y1};
        for (LayoutRegion& region : pictures_) {
            const Box own = polygon_box(region.polygon);
            if (shared_area(own, around) <= 0) continue;
            if (region.role == LayoutRole::Seal) return;  // strokes of the pen over it
            if (share_in(own, box) > 0.5f) return;
            if (region.label != picture_label || box.y0 < own.y0 || box.y1 > own.y1) continue;
            region.polygon = box_polygon(united(own, box));
            return;
        }
        pictures_.push_back(figure("", box));
    }

    // Rules around nothing, such as a plan, and "Ảnh 4 × 6 cm", the frame for a photograph beside the first
    // lines of a form.
    void take_drawings() {
        const auto is_photo_frame = [&](const Table& table) {
            const Box box = polygon_box(table.polygon);
            return table.rows == 1 && table.cols == 1 && box.width() < 0.25f * width() &&
                   layout::in_head(box.y0, height()) && std::ranges::any_of(lines_, [&](const Line& line) {
                       const Box text = polygon_box(line.polygon);
                       return (text.x0 > box.x1 || text.x1 < box.x0) && text.center().y > box.y0 &&
                              text.center().y < box.y1;
                   });
        };
        std::erase_if(tables_, [&](const Table& table) {
            const bool is_drawing = !table::has_text(table) || is_photo_frame(table);
            if (is_drawing) pictures_.push_back(figure(picture_label, polygon_box(table.polygon)));
            return is_drawing;
        });
    }

    // The layout model misses those that read as text.
    void take_signatures() {
        const float line_height = layout::usual_line_height(lines_);
        for (const Line& line : lines_)
            if (layout::is_signature(line, lines_, line_height))
                pictures_.push_back(figure("", polygon_box(line.polygon)));
    }

    [[nodiscard]] bool is_picture(const LayoutRegion& region) const {
        constexpr float least_side = 48;
        const Box box = polygon_box(region.polygon);
        if (std::min(box.width(), box.height()) < least_side || is_binding(box)) return false;
        return region.role == LayoutRole::Seal ||
               (!is_text(box) && std::ranges::none_of(tables_, [&](const Table& table) {
                   return share_in(polygon_box(table.polygon), box) > 0.3f;
               }));
    }

    // The staple in a corner and the holes of a binder: small, and in the margin beside the text near by.
    [[nodiscard]] bool is_binding(const Box& mark) const {
        constexpr float margin = 0.1f, largest = 0.06f;  // of the page's width
        if (std::max(mark.width(), mark.height()) > largest * width()) return false;
        const bool left = mark.x1<margin * width(), right = mark.x0>(1 - margin) * width();
        return (left || right) && std::ranges::none_of(lines_, [&](const Line& line) {
                   const Box text = polygon_box(line.polygon);
                   const bool is_near = std::fabs(text.center().y - mark.center().y) < margin * width();
                   return is_near && (left ? text.x0 < mark.x1 : text.x1 > mark.x0);
               });
    }

    // A heading on a coloured ground and the side of a CV pass for pictures. The few words of a chart or a
    // plan, spread over it, are part of the picture.
    [[nodiscard]] bool is_text(const Box& region) const {
        constexpr float least_text = 0.2f, least_height = 0.55f, most_print = 0.02f;
        float all = area_of(region), text = 0, highest = 0;
        std::size_t count = 0;
        for (const Box& box : found_)
            if (2 * area_of(box) < area_of(region)) all -= shared_area(region, box);
        for (const Line& line : lines_) {
            const Box own = polygon_box(line.polygon);
            if (!is_surely_text(line) || shared_area(region, own) <= 0) continue;
            text += shared_area(region, own);
            highest = std::max(highest, own.height());
            ++count;
        }
        return count > 0 &&
               (print_in(region, 0.1f) < most_print ||
                (count == 1 ? highest >= least_height * region.height() : text >= least_text * all));
    }

    // The share of a region that shows something else than text. `inset`: of its height.
    [[nodiscard]] float print_in(const Box& region, float inset) const {
        const float rim = inset * region.height();
        const cv::Rect area =
            preprocess::box_of(pixels_of({region.x0 + rim, region.y0 + rim, region.x1 - rim, region.y1 - rim},
                                         page_.width(), page_.height()));
        if (area.empty()) return 0;
        cv::Mat print = find_print(preprocess::mat_view(page_)(area));
        for (const Line& line : lines_) {
            if (!is_surely_text(line)) continue;
            const PixelRect letters = pixels_of(polygon_box(line.polygon), page_.width(), page_.height());
            print((preprocess::box_of(letters) - area.tl()) & cv::Rect({}, area.size())).setTo(0);
        }
        return static_cast<float>(cv::countNonZero(print)) / static_cast<float>(area.area());
    }

    // The model finds some seals in pieces, and some signatures twice: whole, and a loop of them. What lies
    // below a seal is part of it.
    void join_parts() {
        std::vector<LayoutRegion> whole;
        std::ranges::stable_sort(pictures_, std::greater(), [](const LayoutRegion& region) {
            return std::pair(region.role == LayoutRole::Seal, area_of(polygon_box(region.polygon)));
        });
        for (LayoutRegion& region : pictures_) {
            const Box box = polygon_box(region.polygon);
            const auto home = std::ranges::find_if(whole, [&](const LayoutRegion& other) {
                const float limit = region.role == LayoutRole::Seal  ? 0.3f
                                    : other.role == LayoutRole::Seal ? 0.45f
                                                                     : 0.8f;
                return share_in(polygon_box(other.polygon), box) > limit;
            });
            if (home == whole.end())
                whole.push_back(std::move(region));
            else if (region.role == LayoutRole::Seal)
                home->polygon = box_polygon(united(polygon_box(home->polygon), box));
        }
        pictures_ = std::move(whole);
    }

    // Says what a figure shows, and cuts off what is written around it.
    void finish(LayoutRegion& region) {
        constexpr std::size_t shortest_word = 3;
        const Box whole = polygon_box(region.polygon);
        const Box box = without_text_around(whole, lines_);
        const bool has_sentence = std::ranges::any_of(lines_, [&](const Line& line) {
            return is_inside(box, line) && count_letters_and_digits(line.text) > 0 && !is_label(line, box);
        });
        const bool has_words = std::ranges::any_of(lines_, [&](const Line& line) {
            return is_inside(box, line) && count_characters(line.text) >= shortest_word;
        });
        // A seal in black may lie over a name, but nobody signs at the head of a page, where logos stand.
        const bool is_dense = std::max(share_of(found_, whole), print_in(whole, -0.1f)) > dense;
        const bool shows_words = region.label == picture_label || has_labels(lines_, whole) ||
                                 (is_dense && (!has_words || layout::in_head(box.y0, height())));
        region.label = shows_words && !has_sentence ? picture_label : ink_label;
        region.polygon = box_polygon(box);
        // Strokes that were read as letters, and the rim of a picture as dots.
        std::erase_if(lines_, [&](const Line& line) {
            return region.label == ink_label
                       ? is_inside(box, line) && count_characters(line.text) < shortest_word
                       : count_letters_and_digits(line.text) == 0 &&
                             shared_area(polygon_box(line.polygon), box) > 0;
        });
    }

    [[nodiscard]] float width() const { return static_cast<float>(page_.width()); }
    [[nodiscard]] float height() const { return static_cast<float>(page_.height()); }

    const RgbImage& page_;
    std::span<const Box> found_;
    std::vector<Line>& lines_;
    std::vector<Table>& tables_;
    std::vector<LayoutRegion> pictures_;
};

}  // namespace

std::vector<Box> find_pictures(const RgbImage& page, const preprocess::DrawnRules& rules,
                               std::span<const Line> lines, std::span<LayoutRegion> regions) {
    const auto height = [](const Line& line) { return polygon_box(line.polygon).height(); };
    const double letter = percentile_of(lines, 0.5, height) / shrink;
    if (letter < 2) return {};
    return PictureSearch(page, lines, regions, letter).find(rules);
}

void drop_text_in_pictures(std::span<const Box> pictures, std::uint64_t page_index, std::span<Table> tables,
                           std::vector<Line>& lines) {
    constexpr std::size_t shortest_name = 6;  // below a signature or a photograph
    const auto shown = [&](const Line& line) {
        return !is_surely_text(line) && count_letters_and_digits(line.text) < shortest_name &&
               std::ranges::any_of(
                   pictures, [&](const Box& box) { return box.contains(polygon_center(line.polygon)); });
    };
    for (Table& table : tables)
        for (TableCell& cell : table.cells) {
            std::vector<Line> own = table::collect_lines_in_cell(page_index, table.id, cell, lines);
            if (std::erase_if(own, shown) == 0) continue;
            table::sort_lines_into_rows(own, table::estimate_row_tolerance(own));
            cell.text = cell.auto_text = table::join_cell_lines(own);
        }
    std::erase_if(lines, shown);
    for (Line& line : lines) {
        std::vector<WordSpan> words = collect_word_spans(line);
        const std::size_t all = words.size();
        trim_words(words, [&](const WordSpan& word) {  // read with the text beside a picture
            return word.confidence < sure && std::ranges::any_of(pictures, [&](const Box& box) {
                       return box.contains(word.box().center()) && !is_inside(box, line);
                   });
        });
        if (words.size() < all && !words.empty()) line = piece_of(line, std::move(words));
    }
}

void decide_pictures(const RgbImage& page, std::span<const Box> found, std::vector<Line>& lines,
                     std::vector<Table>& tables, std::vector<LayoutRegion>& regions) {
    PictureJudge(page, found, lines, tables).judge(regions);
}

}  // namespace lumora::recognition
