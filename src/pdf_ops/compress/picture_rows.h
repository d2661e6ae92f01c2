#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// Pictures flow from file to file row by row: a page at 300 dpi would otherwise fill 26 MB for each
// thread, and fetching that much memory takes longer than unpacking the picture.
namespace lumora::pdf_ops {

struct PictureShape {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t channels = 0;  // 1 grey, 3 RGB, 4 CMYK

    [[nodiscard]] std::size_t stride() const { return std::size_t{width} * channels; }
    bool operator==(const PictureShape&) const = default;
};

// Gives the rows of a picture from the top. After the first false there is nothing more to get.
class PictureRows {
  public:
    virtual ~PictureRows() = default;
    [[nodiscard]] virtual bool read(std::uint8_t* row) = 0;
    [[nodiscard]] virtual bool skip(std::uint32_t rows) = 0;
    // After the last row: false when the file was damaged.
    [[nodiscard]] virtual bool intact() const { return true; }

    PictureShape shape;
};

// `pixels` or `jpeg` must outlive the rows. Null when the data holds a picture of another shape.
[[nodiscard]] std::unique_ptr<PictureRows> rows_of_pixels(std::string_view pixels, const PictureShape& shape);
[[nodiscard]] std::unique_ptr<PictureRows> rows_of_jpeg(std::string_view jpeg, const PictureShape& shape);

// Fewer pixels, with edges as steep as they allow.
[[nodiscard]] std::unique_ptr<PictureRows> shrink_rows(std::unique_ptr<PictureRows> rows, std::uint32_t width,
                                                       std::uint32_t height);

class JpegWriter {
  public:
    // `quality`: 1 to 100.
    JpegWriter(const PictureShape& shape, int quality);
    ~JpegWriter();

    void write(const std::uint8_t* row);

    // After the last row; empty when something failed.
    [[nodiscard]] std::string finish();

  private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace lumora::pdf_ops
