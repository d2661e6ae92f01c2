#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/result.h"

// What a helper process reads from the one that started it, and answers: its standard input and
// output. See HelperProcess for the other side.
namespace lumora {

// Fills the whole span; false when nothing more comes.
[[nodiscard]] Result<bool> read_input(std::span<std::uint8_t> bytes);

[[nodiscard]] Result<> write_output(std::span<const std::uint8_t> bytes);

template <typename T>
requires std::is_trivially_copyable_v<T> std::span<std::uint8_t> bytes_of(T& value) {
    return {reinterpret_cast<std::uint8_t*>(&value), sizeof value};
}

inline std::span<std::uint8_t> bytes_of(std::string& buffer) {
    return {reinterpret_cast<std::uint8_t*>(buffer.data()), buffer.size()};
}

inline std::span<const std::uint8_t> bytes_of(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

}  // namespace lumora
