#pragma once

#include <memory>

#include "base/guarded.h"
#include "base/result.h"
#include "layout/regions/layout_model.h"
#include "ocr/engine.h"
#include "table/model/slanet.h"
#include "words/text_cleaner.h"

namespace lumora::recognition {

// What recognition needs beside a picture. One for the whole process, shared by all its threads:
// everything here is loaded by whoever needs it first, and constant from then on.
class Models {
  public:
    // A load that fails is tried again by the next caller.
    [[nodiscard]] Result<OneOcrEngine> engine() const { return OneOcrEngine::create(); }
    [[nodiscard]] Result<std::shared_ptr<const layout::LayoutModel>> layout() const {
        const auto model = layout_.lock();
        if (!*model) *model = std::make_shared<const layout::LayoutModel>(TRY(layout::load_layout_model()));
        return *model;
    }

    [[nodiscard]] table::LazySlanetModel& tables() const { return tables_; }
    [[nodiscard]] const CleanerPatterns& cleaner() const { return cleaner_; }

  private:
    mutable Guarded<std::shared_ptr<const layout::LayoutModel>> layout_;
    mutable table::LazySlanetModel tables_;
    CleanerPatterns cleaner_ = build_cleaner_patterns();
};

}  // namespace lumora::recognition
