#pragma once

#include <optional>

#include "store/page_slots.h"

namespace lumora {

// In points.
struct PaperSize {
    double width = 0;
    double height = 0;
    bool operator==(const PaperSize&) const = default;
};

// The A4 sheet for a page with these sides, in any unit; none for KeepOriginal.
[[nodiscard]] std::optional<PaperSize> a4_sheet(double width, double height, PageFitMode mode);

// How much larger a page becomes on the sheet, where it lies in the middle.
[[nodiscard]] double fitting_scale(const PaperSize& page, const PaperSize& sheet);

}  // namespace lumora
