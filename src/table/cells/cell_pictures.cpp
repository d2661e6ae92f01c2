#include "table/cells/cell_pictures.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "base/resampling.h"
#include "base/text.h"
#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"
#include "store/line_flags.h"
#include "table/cells/cell_lines.h"
#include "words/word_records.h"
#include "words/word_selection.h"

namespace lumora::table {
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
void trim(std::vector<WordSpan>& words, const Test& is_none) {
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
            trim(words, [](const WordSpan& word) { return word.confidence < hopeless; });
            for (const WordSpan& word : words) text_(shrunk(word.box(), page_)).setTo(255);
        }
    }

    std::vector<Box> find(const preprocess::DrawnRules& rules) {
        leave_out(rules);
        find_in({{}, page_.size()});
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
        const cv::Mat joined = preprocess::closed(print, static_cast<int>(letter_) | 1);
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
            else if (letters <= most_text * own.area())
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

}  // namespace

bool shows_only_text(const RgbImage& page, const Box& region, std::span<const Line> lines) {
    constexpr int most_rest = 50;  // one pixel in so many
    const cv::Mat pixels = preprocess::mat_view(page);
    const float rim = region.height() / 10;  // the region may reach over the edge
    const PixelRect rect = pixels_of({region.x0 + rim, region.y0 + rim, region.x1 - rim, region.y1 - rim},
                                     page.width(), page.height());
    const cv::Rect area = preprocess::box_of(rect);
    if (area.empty()) return false;
    cv::Mat print;
    for (const Line& line : lines) {
        if (!is_surely_text(line) || shared_area(region, polygon_box(line.polygon)) <= 0) continue;
        if (print.empty()) print = find_print(pixels(area));
        const PixelRect text = pixels_of(polygon_box(line.polygon), page.width(), page.height());
        const cv::Rect own = preprocess::box_of(text) - area.tl();
        print(own & cv::Rect({}, area.size())).setTo(0);  // at the rim nothing is left of it
    }
    return !print.empty() && most_rest * cv::countNonZero(print) < area.area();
}

std::vector<Box> find_pictures(const RgbImage& page, const preprocess::DrawnRules& rules,
                               std::span<const Line> lines, std::span<LayoutRegion> regions) {
    const auto height = [](const Line& line) { return polygon_box(line.polygon).height(); };
    const double letter = percentile_of(lines, 0.5, height) / shrink;
    if (letter < 2) return {};
    return PictureSearch(page, lines, regions, letter).find(rules);
}

void drop_text_in_pictures(std::span<const Box> pictures, std::uint64_t page_index, std::span<Table> tables,
                           std::vector<Line>& lines) {
    const auto shown = [&](const Line& line) {
        return !is_surely_text(line) && std::ranges::any_of(pictures, [&](const Box& box) {
            return box.contains(polygon_center(line.polygon));
        });
    };
    for (Table& table : tables)
        for (TableCell& cell : table.cells) {
            std::vector<Line> own = collect_lines_in_cell(page_index, table.id, cell, lines);
            if (std::erase_if(own, shown) == 0) continue;
            sort_lines_into_rows(own, estimate_row_tolerance(own));
            cell.text = cell.auto_text = join(collect_nonempty_trimmed_texts(own), " ");
        }
    std::erase_if(lines, shown);
    for (Line& line : lines) {
        std::vector<WordSpan> words = collect_word_spans(line);
        const std::size_t all = words.size();
        trim(words, [&](const WordSpan& word) {
            return word.confidence < sure && std::ranges::any_of(pictures, [&](const Box& box) {
                       return box.contains(word.box().center());
                   });
        });
        if (words.size() < all && !words.empty()) line = piece_of(line, std::move(words));
    }
}

}  // namespace lumora::table
