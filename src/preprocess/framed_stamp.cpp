#include "preprocess/framed_stamp.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>
#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "preprocess/blobs.h"
#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_sketch.h"

namespace lumora::preprocess {
namespace {

// How thick the lines in a picture are that hold nothing else.
int thickness_of(const cv::Mat& lines) {
    cv::Mat depth;
    cv::distanceTransform(lines, depth, cv::DIST_C, 3);
    return 2 * cvRound(percentile(values_in<float>(depth, lines), 0.95));
}

// The level picture of a stamp and some of the page around it.
class StampInk {
  public:
    // `frame`: of the stamp, in the picture. `color` is empty for a grey page.
    StampInk(const GrayImage& picture, const cv::Mat& color, const Box& frame, double turn, float millimetre)
        : ink_(find_ink(picture, 0.6 * text_contrast(picture))), frame_(frame), turn_(turn), mm_(millimetre) {
        find_lines();
        if (!color.empty()) find_coloured_ink(color_strength(color));
        part_letters();
    }

    [[nodiscard]] cv::Mat of_page() const { return of_page_; }
    [[nodiscard]] const cv::Mat& lines() const { return lines_; }

    // With its blurred rim.
    [[nodiscard]] cv::Mat of_stamp() const {
        return widened(lines_ | of_stamp_, pixels(0.35f) | 1) & ~widened(of_page_, 3);
    }

  private:
    [[nodiscard]] int pixels(float millimetres) const {
        return std::max(1, static_cast<int>(std::lround(millimetres * mm_)));
    }

    // The frame, one more around or in it, and rules that part the stamp. Strokes of letters that cross them
    // stay whole.
    void find_lines() {
        const cv::Mat ink = mat_view(ink_);
        const cv::Point first(cvRound(frame_.x0), cvRound(frame_.y0)),
            last(cvRound(frame_.x1), cvRound(frame_.y1));
        cv::Mat level = opened(ink, {pixels(7), 1}), upright = opened(ink, {1, pixels(7)});
        const int thickness = std::clamp(thickness_of(level | upright), 2, pixels(1.2f));
        for (const int y : {first.y, last.y})
            cv::line(level, {first.x, y}, {last.x, y}, cv::Scalar(255), thickness + pixels(0.3f));
        for (const int x : {first.x, last.x})
            cv::line(upright, {x, first.y}, {x, last.y}, cv::Scalar(255), thickness + pixels(0.3f));
        const int crossing = thickness * 3 / 2 + 2;
        const cv::Mat high = opened(ink, {1, crossing}), wide = opened(ink, {crossing, 1});
        const cv::Mat corners = level & upright;
        const cv::Mat lines = ink & ((level & ~high) | (upright & ~wide) | corners);
        lines_ = cv::Mat::zeros(ink.size(), CV_8U);
        const cv::Rect around = with_margin({first, last}, pixels(3), ink);  // the page has rules of its own
        lines(around).copyTo(lines_(around));
    }

    // In a stamp of red or blue ink, whatever is red or blue is the stamp's.
    void find_coloured_ink(const cv::Mat& strength) {
        constexpr int coloured = 40;
        const int usual = percentile(values_in<uchar>(strength, lines_), 0.5);
        if (usual < coloured) return;
        coloured_ = strength > usual / 2;
        coloured_ |= widened(coloured_, 5) & (strength > usual / 4);  // the rim of its strokes is paler
        coloured_ &= mat_view(ink_);
        lines_ &= coloured_;
    }

    // The page's rows are level on the page: how far up and down a piece reaches there.
    struct Reach {
        double top, bottom;
    };
    [[nodiscard]] Reach reach_of(const Blob& blob) const {
        const double lean = turn_ * (blob.left + blob.right) / 2.0;
        return {blob.top + lean, blob.bottom + lean};
    }

    [[nodiscard]] bool is_inside(const Blob& blob) const {
        return frame_.contains(
            {static_cast<float>(blob.left + blob.right) / 2, static_cast<float>(blob.top + blob.bottom) / 2});
    }

    // How far up and down the row of a letter beside the frame reaches; none for a pen stroke that sticks
    // out.
    [[nodiscard]] std::optional<Reach> row_beside(const Blob& letter, std::span<const Blob> pieces,
                                                  double height) const {
        constexpr int fewest = 3;
        const Reach own = reach_of(letter);
        Reach row = own;
        int letters = 0;
        for (const Blob& other : pieces) {
            const Reach reach = reach_of(other);
            const double away = std::max(letter.left, other.left) - std::min(letter.right, other.right);
            if (is_inside(other) || away > 12 * height || reach.bottom - reach.top > 2.8 * height ||
                std::min(own.bottom, reach.bottom) - std::max(own.top, reach.top) < 0.5 * height)
                continue;
            row = {std::min(row.top, reach.top), std::max(row.bottom, reach.bottom)};
            ++letters;
        }
        return letters >= fewest ? std::optional(row) : std::nullopt;
    }

    // Letters of the page that run under the frame stand in a row with those outside.
    void part_letters() {
        GrayImage rest = ink_.clone();
        mat_view(rest).setTo(0, lines_);
        if (!coloured_.empty()) mat_view(rest).setTo(0, coloured_);
        const std::vector<Blob> pieces = find_blobs(rest);
        std::vector<float> heights;
        for (const Blob& piece : pieces)
            if (!is_inside(piece) && piece.height() > pixels(1) && piece.height() < pixels(6))
                heights.push_back(static_cast<float>(piece.height()));
        const double letter = heights.empty() ? pixels(2.5f) : percentile(heights, 0.5);
        std::vector<bool> on_page(pieces.size());
        for (std::size_t i = 0; i < pieces.size(); ++i) on_page[i] = !is_inside(pieces[i]);
        for (const Blob& start : pieces) {
            if (is_inside(start) || start.height() < 0.5 * letter || start.height() > 2.8 * letter) continue;
            const int away = std::max(
                {static_cast<int>(frame_.x0) - start.right, 0, start.left - static_cast<int>(frame_.x1)});
            const auto row = away < 2.5 * letter ? row_beside(start, pieces, letter) : std::nullopt;
            if (!row) continue;
            const double slack = 0.25 * letter;
            int left = start.left, right = start.right;
            for (bool grown = true; grown;) {
                grown = false;
                for (std::size_t i = 0; i < pieces.size(); ++i) {
                    const Blob& piece = pieces[i];
                    const Reach reach = reach_of(piece);
                    if (on_page[i] || std::max(piece.left - right, left - piece.right) > 0.9 * letter ||
                        reach.top < row->top - slack || reach.bottom > row->bottom + slack)
                        continue;
                    on_page[i] = grown = true;
                    left = std::min(left, piece.left);
                    right = std::max(right, piece.right);
                }
            }
        }
        of_page_ = cv::Mat::zeros(lines_.size(), CV_8U);
        of_stamp_ = coloured_.empty() ? cv::Mat::zeros(lines_.size(), CV_8U) : coloured_.clone();
        const cv::Mat ink = mat_view(rest);
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            const cv::Rect box(pieces[i].left, pieces[i].top, pieces[i].width(), pieces[i].height());
            (on_page[i] ? of_page_ : of_stamp_)(box) |= ink(box);
        }
    }

    GrayImage ink_;
    Box frame_;
    double turn_;
    float mm_;
    cv::Mat lines_, coloured_, of_page_, of_stamp_;
};

// Paints what `ink` marks in the colour of the paper between it.
template <int Channels>
void paint_paper(cv::Mat part, const cv::Mat& ink) {
    using Pixel = cv::Vec<uchar, Channels>;
    std::vector<uchar> levels[Channels];
    for (int y = 0; y < part.rows; y += 2)
        for (int x = 0; x < part.cols; x += 2)
            for (int c = 0; c < Channels; ++c) levels[c].push_back(part.at<Pixel>(y, x)[c]);
    cv::Scalar paper;
    for (int c = 0; c < Channels; ++c) paper[c] = percentile(levels[c], 0.7);
    part.setTo(paper, ink);
}

}  // namespace

FramedStamp::FramedStamp(const PagePicture& page, const DrawnFrame& frame) {
    const cv::Mat gray = mat_view(page.gray);
    const float mm = static_cast<float>(page_side(page.gray.width(), page.gray.height())) / 297;
    const Polygon& p = frame.corners;
    const float width = std::hypot(p[1].x - p[0].x, p[1].y - p[0].y);
    const float height = std::hypot(p[3].x - p[0].x, p[3].y - p[0].y);
    const float room = 15 * mm;  // enough to tell a row of letters from a pen stroke
    const double angle = frame.angle * CV_PI / 180;
    cosine_ = static_cast<float>(std::cos(angle));
    sine_ = static_cast<float>(std::sin(angle));
    middle_ = polygon_center(p);
    const cv::Size size(static_cast<int>(width + 2 * room), static_cast<int>(height + 2 * room));
    auto level = GrayImage::create_unset(size.width, size.height);
    if (!level) return;
    text_middle_ = {static_cast<float>(size.width) / 2, static_cast<float>(size.height) / 2};
    const cv::Matx23d to_level(cosine_, sine_, text_middle_.x - cosine_ * middle_.x - sine_ * middle_.y,
                               -sine_, cosine_, text_middle_.y + sine_ * middle_.x - cosine_ * middle_.y);
    cv::Mat picture = mat_view(*level);
    cv::warpAffine(gray, picture, to_level, size, cv::INTER_LINEAR, cv::BORDER_REPLICATE);
    const Box inner{text_middle_.x - width / 2, text_middle_.y - height / 2, text_middle_.x + width / 2,
                    text_middle_.y + height / 2};
    cv::Mat color;
    if (page.has_color)
        cv::warpAffine(mat_view(page.color()), color, to_level, size, cv::INTER_LINEAR, cv::BORDER_REPLICATE);
    const StampInk ink(*level, color, inner, std::tan(angle), mm);
    const cv::Mat stamp = ink.of_stamp();

    const Box box = polygon_box(p);
    region_ = {std::max(box.x0 - 2 * mm, 0.0f), std::max(box.y0 - 2 * mm, 0.0f),
               std::min(box.x1 + 2 * mm, static_cast<float>(gray.cols)),
               std::min(box.y1 + 2 * mm, static_cast<float>(gray.rows))};
    area_ = pixels_of({box.x0 - room, box.y0 - room, box.x1 + room, box.y1 + room}, page.gray.width(),
                      page.gray.height());
    auto lifted = GrayImage::create_unset(area_.width, area_.height);
    if (!lifted) return;
    cv::Mat mask = mat_view(*lifted);
    cv::Matx23d from_area = to_level;
    from_area(0, 2) += to_level(0, 0) * area_.x + to_level(0, 1) * area_.y;
    from_area(1, 2) += to_level(1, 0) * area_.x + to_level(1, 1) * area_.y;
    cv::warpAffine(stamp, mask, from_area, mask.size(), cv::INTER_NEAREST | cv::WARP_INVERSE_MAP);
    ink_ = std::move(*lifted);

    paint_paper<1>(picture, ink.lines() | ink.of_page());
    const cv::Rect inside(cv::Point(cvFloor(inner.x0), cvFloor(inner.y0)),
                          cv::Size(cvFloor(width), cvFloor(height)));
    auto text = GrayImage::create_unset(inside.width, inside.height);
    if (!text) return;
    picture(inside).copyTo(mat_view(*text));
    text_ = std::move(*text);
    text_middle_ = {width / 2, height / 2};
}

Point FramedStamp::to_page(Point in_text) const {
    const float x = in_text.x - text_middle_.x, y = in_text.y - text_middle_.y;
    return {middle_.x + cosine_ * x - sine_ * y, middle_.y + sine_ * x + cosine_ * y};
}

void FramedStamp::lift_from(PagePicture& page) const {
    if (ink_.empty()) return;
    const cv::Rect area = box_of(area_);
    if (page.has_color) paint_paper<3>(mat_view(page.color())(area), mat_view(ink_));
    if (!page.raw.empty()) paint_paper<3>(mat_view(page.raw)(area), mat_view(ink_));
    paint_paper<1>(mat_view(page.gray)(area), mat_view(ink_));
    page.forget_findings();
}

}  // namespace lumora::preprocess
