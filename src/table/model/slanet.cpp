#include "table/model/slanet.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/numbers.h"
#include "preprocess/transform.h"
#include "table/cells/matcher.h"
#include "table/model/structure_decoder.h"

namespace lumora::table {
namespace {

constexpr std::uint32_t input_side = 488;
constexpr std::uint32_t min_image_side = 50;

// The picture in the upper left corner of the model's square, zeros around it.
std::vector<float> build_input(const RgbImage& image) {
    const float scale =
        static_cast<float>(input_side) / static_cast<float>(std::max(image.width(), image.height()));
    const auto scaled = [&](std::uint32_t side) {
        return clamp_to(to_integer<std::uint32_t>(std::round(static_cast<float>(side) * scale)), 1u,
                        input_side);
    };
    const std::uint32_t width = scaled(image.width());
    const std::uint32_t height = scaled(image.height());
    std::vector<float> planes =
        preprocess::build_model_tensor(preprocess::resize_rgb_image(image, width, height), {2, 1, 0},
                                       {0.485f, 0.456f, 0.406f}, {0.229f, 0.224f, 0.225f});
    if (width == input_side && height == input_side) return planes;

    std::vector<float> input(std::size_t{3} * input_side * input_side);
    for (std::size_t plane = 0; plane < 3; ++plane)
        for (std::size_t y = 0; y < height; ++y)
            std::copy_n(planes.data() + (plane * height + y) * width, width,
                        input.data() + (plane * input_side + y) * input_side);
    return input;
}

}  // namespace

Result<SlanetModel> load_slanet_model() {
    // A picture takes well under a tenth of a second on one core, and the pages of a run
    // share the model: more threads would only take the cores from each other.
    return SlanetModel(TRY(create_onnx_session(TRY(get_onnx_environment()), "slanet_plus", 1)));
}

const SlanetModel* LazySlanetModel::get() {
    std::call_once(once_, [&] {
        auto model = load_slanet_model();
        if (model)
            model_ = std::move(*model);
        else
            log(LogLevel::Warn, "lumora_ocr::table",
                "SLANet ONNX recognizer không khả dụng: " + model.error().with_causes());
    });
    return model_ ? &*model_ : nullptr;
}

Result<std::optional<Table>> recognize_table_structure(const SlanetModel& model, const RgbImage& image,
                                                       std::uint64_t page_index,
                                                       std::span<const Line> lines) {
    if (image.width() < min_image_side || image.height() < min_image_side) return std::nullopt;
    const std::vector<float> values = build_input(image);
    const NamedInput input{"x", {1, 3, input_side, input_side}, values};
    const char* const outputs[] = {"fetch_name_0", "fetch_name_1"};
    const auto result = model.session().run({&input, 1}, outputs);
    if (!result) return fail("Lỗi chạy inference SLANet: " + result.error().with_causes());

    auto table = decode_table_structure({(*result)[0].values, (*result)[1].values}, image.width(),
                                        image.height(), page_index);
    if (table) match_lines_to_table_cells(*table, lines);
    return table;
}

}  // namespace lumora::table
