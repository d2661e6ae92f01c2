#pragma once

#include <cstdint>
#include <vector>

#include "base/result.h"
#include "base/task.h"
#include "preprocess/drawn_frames.h"
#include "preprocess/framed_stamp.h"
#include "preprocess/page_picture.h"
#include "recognition/models.h"
#include "store/records.h"

namespace lumora::recognition {

// The rubber stamps with a frame that a page got in offices. Nothing of its text stands in them, so they
// are lifted from its picture before they garble the lines beside them or pass for tables.
class PageStamps {
  public:
    // Those that lie askew, as hands put them and no printer does. Reads what they say.
    [[nodiscard]] Result<> lift_slanting(const Models& models, preprocess::PagePicture& page,
                                         std::uint64_t page_index, const Task& task);

    // Those that lie straight: their words tell. Takes their lines out of those of the page.
    [[nodiscard]] Result<> lift_straight(const Models& models, preprocess::PagePicture& page,
                                         std::vector<Line>& lines, std::uint64_t page_index,
                                         const Task& task);

    // The page's picture as it was before; empty when it had no stamps.
    [[nodiscard]] RgbImage take_whole_picture() { return std::move(whole_.color()); }

    [[nodiscard]] std::vector<Line>& lines() { return lines_; }
    [[nodiscard]] std::vector<LayoutRegion> regions() const;

  private:
    void lift(preprocess::FramedStamp stamp, preprocess::PagePicture& page);
    void add_lines(std::vector<Line> lines, std::uint64_t page_index);

    std::vector<preprocess::FramedStamp> stamps_;
    std::vector<preprocess::DrawnFrame> straight_frames_;
    std::vector<Line> lines_;
    preprocess::PagePicture whole_;  // without colours when the page has none
};

}  // namespace lumora::recognition
