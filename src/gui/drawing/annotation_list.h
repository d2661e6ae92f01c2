#pragma once

#include <cstdint>
#include <vector>

#include "store/capture_annotations.h"

namespace lumora::gui {

// What was drawn on a picture, in the order in which it was drawn. Step numbers count from 1.
class AnnotationList {
  public:
    [[nodiscard]] const std::vector<CaptureAnnotation>& items() const { return items_; }
    [[nodiscard]] bool empty() const { return items_.empty(); }

    void add(CaptureAnnotation annotation) { items_.push_back(std::move(annotation)); }
    void add_step_number(Point center, RgbColor color);
    bool undo();  // a number that is taken back is given again
    void clear();

  private:
    std::vector<CaptureAnnotation> items_;
    std::uint32_t next_number_ = 1;
};

}  // namespace lumora::gui
