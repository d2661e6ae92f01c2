#pragma once

#include <string>
#include <vector>

#include "base/image.h"
#include "store/records.h"

// Draws small pages for tests.
namespace lumora::testing {

struct Color {
    std::uint8_t r, g, b;
};

inline constexpr Color black{0, 0, 0};

class PageDrawer {
  public:
    PageDrawer(int width, int height) : image_(*RgbImage::create(width, height)) {}

    PageDrawer& fill(int x0, int y0, int x1, int y1, Color color) {
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x) {
                std::uint8_t* p = image_.row(y).data() + 3 * x;
                p[0] = color.r, p[1] = color.g, p[2] = color.b;
            }
        return *this;
    }

    // Rules are 3 pixels thick and given by their middle.
    PageDrawer& horizontal(int y, int x0, int x1, Color color = black) {
        return fill(x0 - 1, y - 1, x1 + 2, y + 2, color);
    }
    PageDrawer& vertical(int x, int y0, int y1, Color color = black) {
        return fill(x - 1, y0 - 1, x + 2, y1 + 2, color);
    }

    // A recognised line; nothing is drawn.
    PageDrawer& text(const std::string& text, Box box) {
        lines_.push_back({.id = "p0-l" + std::to_string(lines_.size()),
                          .polygon = box_polygon(box),
                          .text = text,
                          .auto_text = text,
                          .score = 0.95f});
        return *this;
    }

    [[nodiscard]] const RgbImage& image() const { return image_; }
    [[nodiscard]] const std::vector<Line>& lines() const { return lines_; }

  private:
    RgbImage image_;
    std::vector<Line> lines_;
};

}  // namespace lumora::testing
