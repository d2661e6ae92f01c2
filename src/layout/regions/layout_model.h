#pragma once

#include <vector>

#include "base/image.h"
#include "base/result.h"
#include "onnx_env/session.h"
#include "preprocess/page_picture.h"
#include "store/records.h"

namespace lumora::layout {

// The model that finds titles, paragraphs, tables, pictures and seals on a page image.
// Load it once for a run over many pages. A run without it goes on with pages that have
// no regions.
class LayoutModel {
  public:
    explicit LayoutModel(OnnxSession session) : session_(std::move(session)) {}
    [[nodiscard]] const OnnxSession& session() const { return session_; }

  private:
    OnnxSession session_;
};

[[nodiscard]] Result<LayoutModel> load_layout_model();

// Regions in page pixels, highest score first. A page under 50 pixels a side has none.
[[nodiscard]] Result<std::vector<LayoutRegion>> detect_layout_regions(const LayoutModel& model,
                                                                      const preprocess::PagePicture& page);

}  // namespace lumora::layout
