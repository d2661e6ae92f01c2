#include "ocr/rows/missed_rows.h"

#include <algorithm>
#include <iterator>
#include <opencv2/imgproc.hpp>

#include "base/resampling.h"
#include "ocr/rows/blob_index.h"
#include "ocr/rows/clean_page.h"
#include "ocr/rows/columns.h"
#include "ocr/rows/row_grouping.h"
#include "ocr/rows/text_rows.h"
#include "preprocess/masks.h"

namespace lumora::ocr {
namespace {

constexpr std::size_t most_rows = 100;  // so many are a photograph or a drawing

// Tells quickly whether a piece of ink stands in one of many places.
class KnownPlaces {
  public:
    // `scale`: of the page in comparison with that of the places.
    KnownPlaces(std::span<const Polygon> places, const GrayImage& page, float scale)
        : map_(cv::Mat::zeros(static_cast<int>(page.height()) / shrink + 1,
                              static_cast<int>(page.width()) / shrink + 1, CV_8U)) {
        for (const Polygon& place : places) {
            std::vector<cv::Point> corners;
            for (const Point& p : place)
                corners.emplace_back(cvRound(p.x * scale / shrink), cvRound(p.y * scale / shrink));
            cv::fillConvexPoly(map_, corners, cv::Scalar(255));
        }
    }
    [[nodiscard]] bool hold(const Blob& b) const {
        return map_.at<uchar>((b.top + b.bottom) / 2 / shrink, (b.left + b.right) / 2 / shrink) != 0;
    }

  private:
    static constexpr int shrink = 4;
    cv::Mat map_;
};

bool may_be_print(const Blob& b, int letter) {
    return b.height() <= 4 * letter && b.width() <= 15 * letter && b.width() < 12 * b.height() &&
           b.height() < 12 * b.width() && b.area * 10 > b.width() * b.height();
}

// Finds the page's ink, and the pieces of it that may be print but stand in none of the known places.
void find_missed_pieces(const GrayImage& grey, std::span<const Polygon> known, float scale, Page& page) {
    page.ink = find_text_ink(grey);
    std::vector<Blob> pieces = find_blobs(page.ink);
    page.letter = usual_height(pieces);
    const KnownPlaces places(known, grey, scale);
    std::erase_if(pieces, [&](const Blob& b) { return places.hold(b) || !may_be_print(b, page.letter); });
    const BlobIndex index(pieces);
    page.blobs.clear();
    std::ranges::copy_if(pieces, std::back_inserter(page.blobs),
                         [&](const Blob& b) { return !frames_text(b, index, page.letter); });
}

bool has_letters(const Page& page) {
    return std::ranges::any_of(page.blobs, [&](const Blob& b) { return 2 * b.height() > page.letter; });
}

// A quick look, since most pages have nothing to find.
bool may_miss_letters(const GrayImage& grey, std::span<const Polygon> known) {
    Page sketch;
    find_missed_pieces(halved(grey), known, 0.5f, sketch);
    return has_letters(sketch);
}

// Leaves nothing but some pieces on a page.
void isolate(Page& page) {
    GrayImage rest = page.ink.clone();
    for (const Blob& b : page.blobs) take_off(rest, b);
    cv::Mat ink = mat_view(page.ink);
    ink.setTo(0, mat_view(rest));
    mat_view(page.grey).setTo(page.paper, ~preprocess::widened(ink, 5));
}

}  // namespace

Page find_missed_rows(const preprocess::PagePicture& picture, std::span<const Polygon> known) {
    Page page;
    if (!may_miss_letters(picture.gray, known)) return page;
    find_missed_pieces(picture.gray, known, 1, page);
    page.grey = picture.gray.clone();
    page.paper = paper_level(page.grey);
    if (erase_binder_holes(page.grey, page.letter, page.paper)) find_missed_pieces(page.grey, known, 1, page);
    if (!has_letters(page)) return page;
    isolate(page);
    page.rows = group_rows(page.blobs, {}, page.letter);
    cut_columns(page);
    std::erase_if(page.rows, [&](const Row& row) { return 2 * row.height < page.letter; });
    if (page.rows.size() > most_rows) page.rows.clear();
    settle_rows(page);
    return page;
}

}  // namespace lumora::ocr
