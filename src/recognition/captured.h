#pragma once

#include "base/image.h"
#include "base/result.h"
#include "base/task.h"
#include "recognition/models.h"
#include "store/records.h"

namespace lumora::recognition {

// Reads a picture cut out of the screen or of a page, with its tables. It is taken as it is: upright and
// clean. Without any text the page has no lines. Errors are ready to show.
[[nodiscard]] Result<Page> recognize_captured(const Models& models, RgbImage picture, const Task& task = {});

}  // namespace lumora::recognition
