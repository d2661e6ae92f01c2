#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/result.h"

// The key that takes a picture of the screen from anywhere, and the file that it is kept in. Keys and
// modifiers have the numbers that this file has always held.
namespace lumora::gui {

enum KeyModifier : std::uint32_t { KeyAlt = 1, KeyCtrl = 2, KeyShift = 4 };
inline constexpr std::uint32_t print_key = 0x2C, pause_key = 0x13, f9_key = 0x78;

struct CaptureKey {
    std::uint32_t modifiers = KeyCtrl | KeyShift;
    std::uint32_t vk = 'A';
    std::string label = "Ctrl+Shift+A";
    bool operator==(const CaptureKey&) const = default;
};

[[nodiscard]] CaptureKey make_capture_key(std::uint32_t modifiers, std::uint32_t vk);

// A letter, digit or the space bar alone would be taken away from every program that is written in.
[[nodiscard]] bool is_usable(const CaptureKey& key);

// The X11 name (keysym) of the key; 0 when there is none.
[[nodiscard]] std::uint32_t keysym_of(std::uint32_t vk);
// The key that a keysym names, as far as it can take pictures.
[[nodiscard]] std::optional<std::uint32_t> key_of(std::uint32_t keysym);

[[nodiscard]] std::filesystem::path capture_key_path();
// The usual key when the file is missing or damaged.
[[nodiscard]] CaptureKey load_capture_key(const std::filesystem::path& path);
[[nodiscard]] Result<> save_capture_key(const std::filesystem::path& path, const CaptureKey& key);

}  // namespace lumora::gui
