#pragma once

#include <memory>

#include "base/geometry.h"
#include "base/image.h"
#include "base/result.h"
#include "onnx_env/session.h"

namespace lumora::ocr {

// Tells the ink of print from that of the seals and pen strokes that lie over it, also where all are black.
class PrintFinder {
  public:
    // One for all pages of the process, loaded by the first that has such strokes.
    [[nodiscard]] static Result<std::shared_ptr<const PrintFinder>> shared();

    // For each pixel of `area` the chance that its ink is print: 0 to 255. On blank paper it means nothing.
    // `letter` is the usual height of letters, `paper` the blank level of the page.
    [[nodiscard]] Result<GrayImage> find(const GrayImage& page, PixelRect area, int letter, int paper) const;

  private:
    explicit PrintFinder(OnnxSession session) : session_(std::move(session)) {}
    OnnxSession session_;
};

}  // namespace lumora::ocr
