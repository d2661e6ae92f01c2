#pragma once

#include <optional>
#include <span>

#include "preprocess/page_picture.h"
#include "store/records.h"

namespace lumora::table {

// White around a picture whose frame was closed.
inline constexpr int closed_frame_room = 12;

// Who cuts a table out of a page or screen often leaves its frame outside, so that the rules within
// run into the edges of the picture. Gives the picture with the missing sides of the frame drawn where
// its edges were and closed_frame_room pixels of white around it; nothing when no side is missing.
[[nodiscard]] std::optional<RgbImage> close_cut_frame(const preprocess::PagePicture& cut,
                                                      std::span<const Line> lines);

}  // namespace lumora::table
