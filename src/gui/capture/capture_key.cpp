#include "gui/capture/capture_key.h"

#include <fmt/format.h>

#include "base/file_write.h"
#include "base/text.h"
#include "platform/files.h"
#include "store/json.h"
#include "store/strict_json.h"

namespace lumora::gui {
namespace {

constexpr std::uint64_t max_file_bytes = 65'536;

struct NamedKey {
    std::uint32_t vk;
    const char* name;
    std::uint32_t keysym;
};
constexpr NamedKey named_keys[] = {
    {pause_key, "Pause", 0xff13}, {0x20, "Space", 0x20},    {0x21, "PageUp", 0xff55},
    {0x22, "PageDown", 0xff56},   {0x23, "End", 0xff57},    {0x24, "Home", 0xff50},
    {print_key, "PrtSc", 0xff61}, {0x2D, "Insert", 0xff63}, {0x2E, "Delete", 0xffff},
};
constexpr std::uint32_t first_function_key = 0x70, last_function_key = 0x87, keysym_f1 = 0xffbe;

bool is_digit(std::uint32_t vk) {
    return vk >= '0' && vk <= '9';
}
bool is_letter(std::uint32_t vk) {
    return vk >= 'A' && vk <= 'Z';
}
bool is_function_key(std::uint32_t vk) {
    return vk >= first_function_key && vk <= last_function_key;
}

std::string key_name(std::uint32_t vk) {
    for (const NamedKey& key : named_keys)
        if (key.vk == vk) return key.name;
    if (is_digit(vk) || is_letter(vk)) return std::string(1, static_cast<char>(vk));
    if (is_function_key(vk)) return fmt::format("F{}", vk - first_function_key + 1);
    return fmt::format("VK_0x{:X}", vk);
}

}  // namespace

CaptureKey make_capture_key(std::uint32_t modifiers, std::uint32_t vk) {
    std::string label;
    if (modifiers & KeyCtrl) label += "Ctrl+";
    if (modifiers & KeyAlt) label += "Alt+";
    if (modifiers & KeyShift) label += "Shift+";
    return {modifiers, vk, label + key_name(vk)};
}

bool is_usable(const CaptureKey& key) {
    const bool writes = is_digit(key.vk) || is_letter(key.vk) || key.vk == 0x20;
    return keysym_of(key.vk) != 0 && (!writes || key.modifiers & (KeyCtrl | KeyAlt));
}

std::uint32_t keysym_of(std::uint32_t vk) {
    for (const NamedKey& key : named_keys)
        if (key.vk == vk) return key.keysym;
    if (is_digit(vk)) return vk;
    if (is_letter(vk)) return vk + 'a' - 'A';
    if (is_function_key(vk)) return keysym_f1 + vk - first_function_key;
    return 0;
}

std::optional<std::uint32_t> key_of(std::uint32_t keysym) {
    if (keysym >= 'a' && keysym <= 'z') return keysym - 'a' + 'A';
    if (is_digit(keysym) || is_letter(keysym)) return keysym;
    for (const NamedKey& key : named_keys)
        if (key.keysym == keysym) return key.vk;
    if (keysym >= keysym_f1 && keysym < keysym_f1 + 12) return keysym - keysym_f1 + first_function_key;
    return std::nullopt;
}

std::filesystem::path capture_key_path() {
    return resolve_local_app_data_dir() / "capture_hotkey.json";
}

CaptureKey load_capture_key(const std::filesystem::path& path) {
    auto file = open_regular_file_limited(path, max_file_bytes);
    if (!file) return {};
    const auto text = read_file(std::move(*file), max_file_bytes);
    if (!text) return {};
    const auto key = read_strict_json(*text, [](const Json& json) {
        CaptureKey read;
        read_strictly(json.at("modifiers"), read.modifiers);
        read_strictly(json.at("vk"), read.vk);
        read_strictly(json.at("label"), read.label);
        return read;
    });
    return key && is_usable(*key) && !trim(key->label).empty() ? *key : CaptureKey{};
}

Result<> save_capture_key(const std::filesystem::path& path, const CaptureKey& key) {
    std::error_code error;
    std::filesystem::create_directories(path.parent_path(), error);
    if (error) return fail("Không tạo được thư mục cấu hình: " + error.message());
    const Json json{{"modifiers", key.modifiers}, {"vk", key.vk}, {"label", key.label}};
    if (auto written = write_file_atomic(path, dump_json(json, 2)); !written)
        return fail("Không lưu được tệp phím tắt: " + written.error().with_causes());
    return {};
}

}  // namespace lumora::gui
