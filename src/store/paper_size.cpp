#include "store/paper_size.h"

#include <algorithm>

namespace lumora {

std::optional<PaperSize> a4_sheet(double width, double height, PageFitMode mode) {
    if (mode == PageFitMode::KeepOriginal) return {};
    constexpr PaperSize upright{595.28, 841.89}, lying{upright.height, upright.width};
    // A page that is all but square stays upright.
    const bool wide = mode == PageFitMode::FitA4Auto && width > 1.02 * height;
    return wide || mode == PageFitMode::FitA4Landscape ? lying : upright;
}

double fitting_scale(const PaperSize& page, const PaperSize& sheet) {
    return std::min(sheet.width / page.width, sheet.height / page.height);
}

}  // namespace lumora
