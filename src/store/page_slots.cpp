#include "store/page_slots.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"

namespace lumora {
namespace {

PageDocument new_document(std::uint64_t id, const std::filesystem::path& path, const char* untitled,
                          std::uint64_t page_count, bool is_pdf) {
    PageDocument document{.id = id, .title = path.stem().string(), .source_path = path};
    if (document.title.empty()) document.title = untitled;
    for (std::uint64_t page = 0; page < page_count; ++page)
        document.slots.push_back({.slot_id = document.take_slot_id(), .source = {path, page, is_pdf}});
    return document;
}

}  // namespace

PageDocument new_pdf_document(std::uint64_t id, const std::filesystem::path& path, std::uint64_t page_count) {
    return new_document(id, path, "Tài liệu", page_count, true);
}

PageDocument new_image_document(std::uint64_t id, const std::filesystem::path& path,
                                std::uint64_t page_count) {
    return new_document(id, path, "Ảnh", page_count, false);
}

std::optional<NormRect> rotate_normalized_rect(const SourceRect& rect, std::uint8_t quarter_turns,
                                               const std::optional<SourceRect>& crop) {
    using Corner = std::array<float, 2>;
    const SourceRect window = crop.value_or(SourceRect{});
    constexpr float least_side = 0.0001f;
    const auto into_window = [&](float x, float y) {
        return Corner{(x - window.x0) / std::max(window.x1 - window.x0, least_side),
                      (y - window.y0) / std::max(window.y1 - window.y0, least_side)};
    };
    const auto turned = [&](Corner c) {
        switch (quarter_turns & 3) {
            case 1:
                return Corner{1 - c[1], c[0]};
            case 2:
                return Corner{1 - c[0], 1 - c[1]};
            case 3:
                return Corner{c[1], 1 - c[0]};
            default:
                return c;
        }
    };
    const Corner a = turned(into_window(rect.x0, rect.y0)), b = turned(into_window(rect.x1, rect.y1));
    const auto inside = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    const auto [x0, x1] = std::minmax({inside(a[0]), inside(b[0])});
    const auto [y0, y1] = std::minmax({inside(a[1]), inside(b[1])});
    if (!(x1 > x0 && y1 > y0)) return {};
    return NormRect{x0, y0, x1, y1};
}

RgbImage apply_normalized_crop(RgbImage image, const std::optional<SourceRect>& crop) {
    if (!crop || image.width() <= 1 || image.height() <= 1) return image;
    struct Span {
        int start;
        int length;
    };
    const auto span = [](float from, float to, std::uint32_t side) {
        constexpr float least = 0.01f;
        from = clamp_to(from, 0.0f, 1 - least);
        to = clamp_to(to, from + least, 1.0f);
        const auto pixel = [&](float share) {
            return to_integer<int>(std::round(share * static_cast<float>(side)));
        };
        const int last = static_cast<int>(side), start = std::min(pixel(from), last - 1);
        return Span{start, std::max(std::min(pixel(to), last) - start, 1)};
    };
    const Span x = span(crop->x0, crop->x1, image.width()), y = span(crop->y0, crop->y1, image.height());
    return cut_out(image, {x.start, y.start, x.length, y.length});
}

}  // namespace lumora
