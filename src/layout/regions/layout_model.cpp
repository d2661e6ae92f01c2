#include "layout/regions/layout_model.h"

#include <fmt/format.h>

#include <array>

#include "layout/regions/detections.h"
#include "preprocess/transform.h"
#include "store/step_pictures.h"

namespace lumora::layout {
namespace {

constexpr std::uint32_t input_size = 480;
constexpr std::uint32_t min_page_side = 50;
constexpr std::size_t row_length = 6;
constexpr std::array<float, 3> mean{0.485f, 0.456f, 0.406f};
constexpr std::array<float, 3> deviation{0.229f, 0.224f, 0.225f};

std::vector<Detection> read_rows(const std::vector<float>& values) {
    std::vector<Detection> rows;
    rows.reserve(values.size() / row_length);
    for (std::size_t i = 0; i + row_length <= values.size(); i += row_length)
        rows.push_back(
            {values[i], values[i + 1], values[i + 2], values[i + 3], values[i + 4], values[i + 5]});
    return rows;
}

std::array<std::uint8_t, 3> color_of(LayoutRole role) {
    switch (role) {
        case LayoutRole::Title:
        case LayoutRole::Heading:
            return {220, 0, 0};
        case LayoutRole::Paragraph:
            return {0, 150, 0};
        case LayoutRole::Table:
            return {0, 0, 230};
        case LayoutRole::Figure:
        case LayoutRole::Seal:
            return {170, 0, 200};
        case LayoutRole::Header:
        case LayoutRole::Footer:
            return {240, 130, 0};
        default:
            return {120, 120, 120};
    }
}

void keep_region_picture(const RgbImage& page, std::span<const LayoutRegion> regions) {
    std::vector<Frame> frames;
    for (const LayoutRegion& region : regions)
        frames.push_back({polygon_box(region.polygon), color_of(region.role)});
    keep_step_picture(page, "regions", frames);
}

}  // namespace

Result<LayoutModel> load_layout_model() {
    const auto environment = TRY(get_onnx_environment());
    // One thread: the lines of the page are read, and other pages worked on, at the same time.
    return LayoutModel(TRY(create_onnx_session(environment, "pp-doclayout-s", 1)));
}

Result<std::vector<LayoutRegion>> detect_layout_regions(const LayoutModel& model,
                                                        const preprocess::PagePicture& page) {
    const std::uint32_t width = page.gray.width(), height = page.gray.height();
    if (width < min_page_side || height < min_page_side) return std::vector<LayoutRegion>{};

    // The page is stretched to the square; the model returns boxes in the page's own pixels.
    const RgbImage square =
        page.has_color ? preprocess::resize_rgb_image(page.color(), input_size, input_size)
                       : preprocess::to_rgb(preprocess::resize_gray_image(page.gray, input_size, input_size));
    const std::vector<float> image = preprocess::build_model_tensor(square, {0, 1, 2}, mean, deviation);
    const std::array<float, 2> scale{input_size / static_cast<float>(height),
                                     input_size / static_cast<float>(width)};
    const std::array<NamedInput, 2> inputs{{
        {"image", {1, 3, input_size, input_size}, image},
        {"scale_factor", {1, 2}, scale},
    }};
    const std::array output_names{"fetch_name_0"};

    const auto outputs = model.session().run(inputs, output_names);
    if (!outputs)
        return fail(fmt::format("Lỗi chạy inference PP-DocLayout: {}", outputs.error().with_causes()));
    if (outputs->empty()) return fail("Lỗi trích xuất kết quả layout: fetch_name_0");
    auto regions = regions_from_detections(read_rows(outputs->front().values), width, height);
    if (keeps_step_pictures()) keep_region_picture(page.color(), regions);
    return regions;
}

}  // namespace lumora::layout
