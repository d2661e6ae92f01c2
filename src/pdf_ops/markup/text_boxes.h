#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/image.h"
#include "store/overlays.h"

// Where the words of a page stand, so that a mark can snap to them.
namespace lumora::pdf_ops {

// A word, in fractions of its page. Words with the same key stand on one line; keys mean nothing else.
struct TextBox {
    NormRect rect;
    std::uint64_t line = 0;
    bool operator==(const TextBox&) const = default;
};

// Finds printed words without reading them, dark on light or light on dark: for pictures of pages
// that nothing is known of. Takes milliseconds. Ordered from the top, then from the left.
[[nodiscard]] std::vector<TextBox> detect_text_boxes_in_image(const RgbImage& image);

// Gives the parts of a line that wide gaps keep apart lines of their own, as in columns without rules: a
// mark that is drawn along one part then stays on it. Keys begin at 1; the order of the boxes stays.
void cut_lines_at_gaps(std::vector<TextBox>& boxes);

}  // namespace lumora::pdf_ops
