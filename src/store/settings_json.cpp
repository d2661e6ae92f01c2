#include "store/settings_json.h"

#include "base/text.h"

namespace lumora {
namespace {

constexpr std::string_view position_names[] = {"BottomRight", "BottomCenter", "BottomLeft", "TopRight",
                                               "TopCenter"};

Json write_color(RgbColor color) {
    return Json::array({color.r, color.g, color.b});
}

Json write_path(const std::optional<std::filesystem::path>& path) {
    if (!path) return nullptr;
    if (to_utf8(to_utf32(path->native())) != path->native())
        throw std::invalid_argument("tên tệp logo không phải UTF-8");
    return path->native();
}

}  // namespace

Json serialize_watermark_config(const WatermarkConfig& config) {
    return {{"enabled", config.enabled},
            {"text", config.text},
            {"angle_deg", json_float(config.angle_deg)},
            {"opacity", json_float(config.opacity)},
            {"font_size", json_float(config.font_size)},
            {"color", write_color(config.color)},
            {"logo_path", write_path(config.logo_path)},
            {"skip_first_page", config.skip_first_page}};
}

Json serialize_page_number_config(const PageNumberConfig& config) {
    return {{"enabled", config.enabled},
            {"format", config.format},
            {"font_size", json_float(config.font_size)},
            {"color", write_color(config.color)},
            {"position", position_names[static_cast<std::size_t>(config.position)]},
            {"skip_first_page", config.skip_first_page},
            {"start_number", config.start_number},
            {"margin_pt", json_float(config.margin_pt)}};
}

void read_strictly(const Json& json, WatermarkConfig& config) {
    StrictRecord record(json);
    record.required("enabled", config.enabled);
    record.required("text", config.text);
    record.required("angle_deg", config.angle_deg);
    record.required("opacity", config.opacity);
    record.required("font_size", config.font_size);
    record.required("color", config.color);
    if (const Json* logo = record.next("logo_path"); logo && !logo->is_null()) {
        std::string path;
        read_strictly(*logo, path);
        config.logo_path = path;
    }
    record.required("skip_first_page", config.skip_first_page);
    record.end();
}

void read_strictly(const Json& json, PageNumberConfig& config) {
    StrictRecord record(json);
    record.required("enabled", config.enabled);
    record.required("format", config.format);
    record.required("font_size", config.font_size);
    record.required("color", config.color);
    config.position =
        static_cast<PageNumberPosition>(read_unit_variant(record.required("position"), position_names));
    record.required("skip_first_page", config.skip_first_page);
    record.required("start_number", config.start_number);
    record.required("margin_pt", config.margin_pt);
    record.end();
}

}  // namespace lumora
