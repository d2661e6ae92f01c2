#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "base/geometry.h"
#include "base/image.h"

// For looking into a wrong result: when LUMORA_PICTURES names a folder, the steps of recognition keep
// their pictures there, as "0001-seals.png" and so on. Otherwise nothing happens.
namespace lumora {

struct Frame {
    Box box;
    std::array<std::uint8_t, 3> color;
};

[[nodiscard]] bool keeps_step_pictures();

// The picture as `step` leaves it, with frames around what was found. `step` is a part of the file's name.
void keep_step_picture(const RgbImage& picture, std::string_view step, std::span<const Frame> frames = {});

}  // namespace lumora
