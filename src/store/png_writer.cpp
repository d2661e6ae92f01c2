#include <isa-l.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <fstream>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "store/image_file.h"

namespace lumora {
namespace {

constexpr std::string_view png_signature = "\x89PNG\r\n\x1A\n";
constexpr std::size_t resolution_place = 33;  // the chunk behind signature and header
constexpr float inches_per_metre = 1 / 0.0254f;

void append_number(std::string& png, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) png += static_cast<char>(value >> shift);
}

void append_chunk(std::string& png, const char* type, std::string_view data) {
    append_number(png, static_cast<std::uint32_t>(data.size()));
    const std::size_t start = png.size();
    png += type;
    png += data;
    append_number(png, crc32_gzip_refl(0, reinterpret_cast<const unsigned char*>(png.data()) + start,
                                       png.size() - start));
}

// Compresses piece by piece, so that the pieces never leave the processor's cache. The
// fastest level: a page takes a fifth of the time of other packers, for a fifth more bytes.
class Packer {
  public:
    Packer() : level_buffer_(ISAL_DEF_LVL1_DEFAULT) {
        isal_deflate_init(&stream_);
        stream_.gzip_flag = IGZIP_ZLIB;
        stream_.level = 1;
        stream_.level_buf = level_buffer_.data();
        stream_.level_buf_size = ISAL_DEF_LVL1_DEFAULT;
    }

    void add(std::span<std::uint8_t> bytes, bool last) {
        stream_.next_in = bytes.data();
        stream_.avail_in = static_cast<std::uint32_t>(bytes.size());
        stream_.end_of_stream = last;
        do {
            stream_.next_out = block_.data();
            stream_.avail_out = static_cast<std::uint32_t>(block_.size());
            isal_deflate(&stream_);
            packed_.append(reinterpret_cast<const char*>(block_.data()), block_.size() - stream_.avail_out);
        } while (stream_.avail_out == 0);
    }

    [[nodiscard]] const std::string& packed() const { return packed_; }

  private:
    isal_zstream stream_;
    std::vector<std::uint8_t> level_buffer_;
    std::array<std::uint8_t, 1 << 16> block_;
    std::string packed_;
};

// Each row as its difference from the one above, which suits pages and costs next to
// nothing. The byte before a row names that filter.
std::string pack_rows(const RgbImage& image) {
    Packer packer;
    std::vector<std::uint8_t> row(image.stride() + 1);
    std::ranges::copy(image.row(0), row.begin() + 1);
    packer.add(row, image.height() == 1);
    row[0] = 2;
    for (std::uint32_t y = 1; y < image.height(); ++y) {
        const std::uint8_t* above = image.row(y - 1).data();
        const std::uint8_t* in = image.row(y).data();
        std::uint8_t* out = row.data() + 1;
        for (std::size_t i = 0; i < image.stride(); ++i) out[i] = static_cast<std::uint8_t>(in[i] - above[i]);
        packer.add(row, y + 1 == image.height());
    }
    return packer.packed();
}

}  // namespace

Result<std::string> encode_png(const RgbImage& image, float dpi) {
    if (image.empty()) return fail("Ảnh trống");
    std::string header;
    append_number(header, image.width());
    append_number(header, image.height());
    header += std::string_view("\x08\x02\0\0\0", 5);  // 8 bits, RGB, not interlaced
    std::string png(png_signature);
    append_chunk(png, "IHDR", header);
    if (dpi > 0) {
        std::string resolution;
        for (int axis = 0; axis < 2; ++axis)
            append_number(resolution, to_integer<std::uint32_t>(std::round(dpi * inches_per_metre)));
        append_chunk(png, "pHYs", resolution + '\x01');  // a metre
    }
    append_chunk(png, "IDAT", pack_rows(image));
    append_chunk(png, "IEND", {});
    return png;
}

float read_png_dpi(const std::filesystem::path& path) {
    std::string start(resolution_place + 17, '\0');
    std::ifstream(path, std::ios::binary).read(start.data(), static_cast<std::streamsize>(start.size()));
    if (!start.starts_with(png_signature) || start.substr(resolution_place + 4, 4) != "pHYs") return 0;
    std::uint32_t value = 0;
    for (std::size_t i = 0; i < 4; ++i)
        value = value << 8 | static_cast<std::uint8_t>(start[resolution_place + 8 + i]);
    return static_cast<float>(value) / inches_per_metre;
}

}  // namespace lumora
