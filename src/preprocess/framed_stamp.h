#pragma once

#include "base/geometry.h"
#include "base/image.h"
#include "preprocess/drawn_frames.h"
#include "preprocess/page_picture.h"

namespace lumora::preprocess {

// A rubber stamp with a frame, parted from the page that it was put on. What the page itself says under
// its edges stays on the page.
class FramedStamp {
  public:
    FramedStamp(const PagePicture& page, const DrawnFrame& frame);

    // What stands in the frame, level, on white paper.
    [[nodiscard]] const GrayImage& text() const { return text_; }
    [[nodiscard]] Point to_page(Point in_text) const;
    [[nodiscard]] const Box& region() const { return region_; }  // on the page

    // Turns the stamp's ink into paper.
    void lift_from(PagePicture& page) const;

  private:
    GrayImage text_;
    Point middle_, text_middle_;  // the same place on the page and in the text
    float cosine_ = 1, sine_ = 0;
    Box region_;
    PixelRect area_;
    GrayImage ink_;  // within the area: 255 where the stamp's ink is
};

}  // namespace lumora::preprocess
