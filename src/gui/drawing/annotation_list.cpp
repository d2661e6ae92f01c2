#include "gui/drawing/annotation_list.h"

#include <algorithm>

namespace lumora::gui {

void AnnotationList::add_step_number(Point center, RgbColor color) {
    items_.emplace_back(StepNumberAnnotation{center, next_number_++, color});
}

bool AnnotationList::undo() {
    if (items_.empty()) return false;
    if (const auto* step = std::get_if<StepNumberAnnotation>(&items_.back()))
        next_number_ = std::max(step->number, 1u);
    items_.pop_back();
    return true;
}

void AnnotationList::clear() {
    items_.clear();
    next_number_ = 1;
}

}  // namespace lumora::gui
