#include <isa-l.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <fstream>
#include <span>
#include <vector>

#include "base/gray.h"
#include "base/numbers.h"
#include "base/wide_loops.h"
#include "store/image_file.h"

namespace lumora {
namespace {

constexpr std::string_view png_signature = "\x89PNG\r\n\x1A\n";
constexpr std::size_t resolution_place = 33;  // the chunk behind signature and header
constexpr float inches_per_metre = 1 / 0.0254f;

void append_number(std::string& png, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) png += static_cast<char>(value >> shift);
}

// A chunk is what is appended between these two calls.
std::size_t begin_chunk(std::string& png, std::string_view type) {
    const std::size_t start = png.size();
    append_number(png, 0);
    png += type;
    return start;
}

void end_chunk(std::string& png, std::size_t start) {
    constexpr std::size_t number = 4, head = 8;
    std::string length;
    append_number(length, static_cast<std::uint32_t>(png.size() - start - head));
    png.replace(start, number, length);
    append_number(png, crc32_gzip_refl(0, reinterpret_cast<const unsigned char*>(png.data()) + start + number,
                                       png.size() - start - number));
}

void append_chunk(std::string& png, std::string_view type, std::string_view data) {
    const std::size_t start = begin_chunk(png, type);
    png += data;
    end_chunk(png, start);
}

// Compresses piece by piece, so that the pieces never leave the processor's cache. The
// fastest level: a page takes a fifth of the time of other packers, for a fifth more bytes.
class Packer {
  public:
    // Appends to `target`.
    explicit Packer(std::string& target) : level_buffer_(ISAL_DEF_LVL1_DEFAULT), target_(target) {
        isal_deflate_init(&stream_);
        stream_.gzip_flag = IGZIP_ZLIB;
        stream_.level = 1;
        stream_.hist_bits = 8;  // farther back in a page's grain nothing is alike: faster and smaller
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
            target_.append(reinterpret_cast<const char*>(block_.data()), block_.size() - stream_.avail_out);
        } while (stream_.avail_out == 0);
    }

  private:
    isal_zstream stream_;
    std::vector<std::uint8_t> level_buffer_;
    std::array<std::uint8_t, 1 << 16> block_;
    std::string& target_;
};

// Writes a row as its difference from the one above, and that row's levels over `above`.
LUMORA_WIDE_LOOPS void subtract_above(const std::uint8_t* in, std::uint32_t step,
                                      std::span<std::uint8_t> above, std::uint8_t* out) {
    const auto subtract = [&](std::uint32_t width) {
        for (std::size_t i = 0; i < above.size(); ++i) {
            const std::uint8_t level = in[i * width];
            out[i] = static_cast<std::uint8_t>(level - above[i]);
            above[i] = level;
        }
    };
    step == 3 ? subtract(3) : subtract(1);
}

// Each row as its difference from the one above, which suits pages and costs next to
// nothing. The byte before a row names that filter.
void pack_rows(const RgbImage& image, bool gray, std::string& png) {
    constexpr std::uint8_t difference_from_above = 2;
    const std::uint32_t step = gray ? 3 : 1;
    const std::size_t length = image.stride() / step;
    Packer packer(png);
    std::vector<std::uint8_t> row(length + 1), above(length);
    row[0] = difference_from_above;
    for (std::uint32_t y = 0; y < image.height(); ++y) {
        subtract_above(image.row(y).data(), step, above, row.data() + 1);
        packer.add(row, y + 1 == image.height());
    }
}

}  // namespace

Result<std::string> encode_png(const RgbImage& image, float dpi) {
    if (image.empty()) return fail("Ảnh trống");
    std::string header;
    append_number(header, image.width());
    append_number(header, image.height());
    const bool gray = is_gray(image);  // most scans are: a third of the bytes
    header += gray ? std::string_view("\x08\0\0\0\0", 5) : std::string_view("\x08\x02\0\0\0", 5);
    std::string png(png_signature);
    append_chunk(png, "IHDR", header);
    if (dpi > 0) {
        std::string resolution;
        for (int axis = 0; axis < 2; ++axis)
            append_number(resolution, to_integer<std::uint32_t>(std::round(dpi * inches_per_metre)));
        append_chunk(png, "pHYs", resolution + '\x01');  // a metre
    }
    const std::size_t start = begin_chunk(png, "IDAT");
    pack_rows(image, gray, png);
    end_chunk(png, start);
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
