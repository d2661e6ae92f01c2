/*
 * Numbers the lines anew, starting a fresh key at each wide gap, with the gap measured against the
 * median height of the boxes.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "pdf_ops/markup/text_boxes.h"

namespace lumora::pdf_ops {

void cut_lines_at_gaps(std::vector<TextBox>& boxes) {
    if (boxes.empty()) return;
    std::vector<float> heights;
    for (const TextBox& box : boxes) heights.push_back(std::max(box.rect.y1 - box.rect.y0, 0.005f));
    const auto middle = heights.begin() + std::ssize(heights) / 2;
    std::ranges::nth_element(heights, middle, TotalOrder{});
    const float widest_gap = std::clamp(2.2f * *middle, 0.025f, 0.1f);

    std::vector<TextBox*> order;
    // Sorting pointers leaves the boxes themselves in their order.
    for (TextBox& box : boxes) order.push_back(&box);
    std::ranges::stable_sort(order, TotalOrder{}, [](const TextBox* box) { return box->rect.x0; });
    std::ranges::stable_sort(order, {}, [](const TextBox* box) { return box->line; });
    std::uint64_t key = 0;
    std::optional<std::uint64_t> line;
    float end = 0;
    for (TextBox* box : order) {
        const bool same_line = line == box->line;
        if (!same_line || box->rect.x0 - end > widest_gap) ++key;
        // Keeps the furthest right edge so far: after 0 to 0.35 and 0.1 to 0.2, a box at 0.36 is
        // 0.01 away, not 0.16.
        end = same_line ? std::fmax(end, box->rect.x1) : box->rect.x1;
        line = box->line;
        box->line = key;
    }
}

}  // namespace lumora::pdf_ops
