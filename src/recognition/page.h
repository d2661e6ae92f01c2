#pragma once

#include <cstdint>
#include <optional>

#include "base/image.h"
#include "base/result.h"
#include "base/task.h"
#include "preprocess/flat_sheet.h"
#include "recognition/models.h"
#include "store/records.h"

// A picture in, a recognised page out. Nothing here knows of projects or files.
namespace lumora::recognition {

struct PageRequest {
    std::uint64_t index = 0;  // goes into the ids of lines and tables
    DocumentOptions options;
    float user_skew_angle = 0;                   // degrees; 0: to be found
    std::optional<int> rotation;                 // clockwise degrees that the user fixed; none: to be found
    preprocess::Surroundings surroundings = {};  // of a photographed sheet
};

struct RecognizedPage {
    Page page;  // its status is "done"; `error` holds warnings
    RgbImage processed;
};

// Takes a page from its raw image to its finished record: prepared, read, with layout and
// tables. The error is ready to be kept as the page's own, unless the task was cancelled.
[[nodiscard]] Result<RecognizedPage> recognize_page(const Models& models, const RgbImage& raw,
                                                    const PageRequest& request, const Task& task = {});

}  // namespace lumora::recognition
