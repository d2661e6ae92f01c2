#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/geometry.h"

namespace lumora::pdf_ops {

// How a cleaned page lies on its new sheet, so that it can be moved there as it is packed, with its text.
// Lengths are pixels of one picture of the page as its file shows it; y goes down.
struct SheetPlan {
    double page_width = 0, page_height = 0;
    double width = 0, height = 0;  // of the sheet
    std::array<double, 6> moved{1, 0, 0,
                                1, 0, 0};  // x and y of the page land on m0 x + m2 y + m4, m1 x + m3 y + m5
    Box shown;                             // the part of the page that is left
    Box kept;                              // the part of the sheet that it may fill
    // What becomes white in `kept`, a bit for each pixel; rows start at whole bytes. Empty: nothing.
    std::string erased;

    // The page as it is.
    [[nodiscard]] static SheetPlan of_page(std::uint32_t width, std::uint32_t height);

    // Makes a part of the sheet the whole sheet. Only before it is turned by anything but right angles.
    void cut(const PixelRect& part);
    // Turns the sheet clockwise around its middle, which is the middle of the new one.
    void turn(double degrees, std::uint32_t new_width, std::uint32_t new_height);
    // Leaves a part of the sheet and puts it onto a new one, with its upper left corner at x, y.
    void move_part(const PixelRect& part, int x, int y, std::uint32_t new_width, std::uint32_t new_height);
};

}  // namespace lumora::pdf_ops
