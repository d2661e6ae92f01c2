#pragma once

#include <optional>

#include "base/image.h"
#include "base/result.h"
#include "base/task.h"
#include "preprocess/page_picture.h"
#include "preprocess/page_sketch.h"
#include "store/records.h"

namespace lumora::preprocess {

struct PreparedPage {
    PagePicture picture;
    int orientation = 0;          // clockwise degrees by which the raw image was turned
    float auto_skew_angle = 0;    // found, not given; see estimate_skew_angle for the sign
    bool blank = false;           // then the picture is the raw one
    bool has_faint_rows = false;  // on a blank page; see BlankPageAnalysis
    std::vector<Box> red_seals;   // lifted off the picture
};

// Makes a scanned page ready for recognition: upright, straight, without scanner stripes and
// red seals, as the options ask. `manual_skew` beyond 0.01 degrees replaces the estimate, a
// given `rotation` the detection. `sketch` is that of the raw image, where it was made already.
//
// apply_page_rotation_and_skew with the orientation and the effective skew brings the raw image
// into the same geometry, pixel for pixel. Fails only for want of memory, and when cancelled.
[[nodiscard]] Result<PreparedPage> preprocess_page_image(const RgbImage& raw, const DocumentOptions& options,
                                                         float manual_skew = 0,
                                                         std::optional<int> rotation = {},
                                                         PageSketch sketch = {}, const Task& task = {});

}  // namespace lumora::preprocess
