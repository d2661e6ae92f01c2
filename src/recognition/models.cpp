#include "recognition/models.h"

namespace lumora::recognition {

Result<std::shared_ptr<const layout::LayoutModel>> Models::layout() const {
    const auto model = layout_.lock();
    if (!*model) *model = std::make_shared<const layout::LayoutModel>(TRY(layout::load_layout_model()));
    return *model;
}

}  // namespace lumora::recognition
