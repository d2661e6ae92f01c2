#include <algorithm>
#include <array>
#include <bit>
#include <vector>

#include "store/image_file.h"
#include "store/image_formats.h"

// Bitmaps of Windows and OS/2 with 1 to 32 bits a pixel, plain or in runs. All numbers are
// little-endian; rows run from bottom to top and fill up to four bytes.
namespace lumora {
namespace {

using Color = std::array<std::uint8_t, 3>;  // red, green, blue

constexpr std::uint32_t file_header_bytes = 14;
constexpr std::uint32_t written_header_bytes = 54;  // of both headers
constexpr std::uint32_t old_info_bytes = 12;        // the OS/2 header, which has shorter fields

// Bytes beyond the end count as 0.
std::uint32_t number(std::string_view bytes, std::size_t at, std::size_t size) {
    std::uint32_t value = 0;
    for (std::size_t i = std::min(at + size, bytes.size()); i > at; --i)
        value = value << 8 | static_cast<std::uint8_t>(bytes[i - 1]);
    return value;
}

struct Header {
    enum Packing : std::uint32_t { Plain = 0, Runs8 = 1, Runs4 = 2, Masks = 3 };

    explicit Header(std::string_view bytes) {
        pixels = number(bytes, 10, 4);
        const std::uint32_t info_bytes = number(bytes, 14, 4);
        const bool old = info_bytes == old_info_bytes;
        width = number(bytes, 18, old ? 2 : 4);
        height = number(bytes, old ? 20 : 22, old ? 2 : 4);
        bits = number(bytes, old ? 24 : 28, 2);
        if (!old) {
            from_top = static_cast<std::int32_t>(height) < 0;
            if (from_top) height = -height;
            packing = number(bytes, 30, 4);
        }
        if (bits == 16) masks = {0x7C00, 0x3E0, 0x1F};
        if (packing == Masks) masks = {number(bytes, 54, 4), number(bytes, 58, 4), number(bytes, 62, 4)};
        if (bits > 8) return;
        // Files may name fewer colours than the pixels could.
        const std::uint32_t named = old ? 0 : number(bytes, 46, 4);
        const std::uint32_t all = 1u << bits, count = named == 0 ? all : std::min(named, all);
        palette.resize(all);
        for (std::size_t i = 0, at = file_header_bytes + std::size_t{info_bytes}; i < count; ++i) {
            for (const std::size_t channel : {2, 1, 0})
                palette[i][channel] = static_cast<std::uint8_t>(number(bytes, at++, 1));
            if (!old) ++at;
        }
    }

    [[nodiscard]] bool is_known() const {
        switch (packing) {
            case Plain:
                return bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
            case Runs8:
                return bits == 8;
            case Runs4:
                return bits == 4;
            case Masks:
                return (bits == 16 || bits == 32) && std::ranges::min(masks) > 0;
            default:
                return false;
        }
    }

    std::uint32_t width = 0, height = 0, bits = 0, packing = Plain;
    bool from_top = false;
    std::size_t pixels = 0;  // where they begin
    std::array<std::uint32_t, 3> masks = {0xFF0000, 0xFF00, 0xFF};
    std::vector<Color> palette;  // for up to 8 bits
};

// The part of a pixel that a mask covers, as 0 to 255.
struct Channel {
    explicit Channel(std::uint32_t bits)
        : mask(bits),
          shift(std::max(std::countr_zero(bits), static_cast<int>(std::bit_width(bits)) - 8)),
          highest(bits >> shift) {}
    [[nodiscard]] std::uint8_t of(std::uint32_t pixel) const {
        return static_cast<std::uint8_t>(((pixel & mask) >> shift) * 255 / highest);
    }
    std::uint32_t mask;
    int shift;
    std::uint32_t highest;
};

// Row `y` of the file in the picture.
std::uint8_t* target_row(const Header& header, RgbImage& image, std::uint32_t y) {
    return image.row(header.from_top ? y : header.height - 1 - y).data();
}

void read_plain(const Header& header, std::string_view pixels, std::size_t row_bytes, RgbImage& image) {
    const std::array<Channel, 3> channels{Channel(header.masks[0]), Channel(header.masks[1]),
                                          Channel(header.masks[2])};
    const std::size_t pixel_bytes = header.bits / 8;
    for (std::uint32_t y = 0; y < header.height; ++y) {
        const auto* in = reinterpret_cast<const std::uint8_t*>(pixels.data()) + y * row_bytes;
        std::uint8_t* out = target_row(header, image, y);
        for (std::uint32_t x = 0; x < header.width; ++x, out += 3) {
            if (header.bits <= 8) {
                const std::uint32_t bit = x * header.bits;
                const std::uint32_t index = in[bit / 8] >> (8 - header.bits - bit % 8);
                std::ranges::copy(header.palette[index & (header.palette.size() - 1)], out);
                continue;
            }
            std::uint32_t pixel = 0;
            for (std::size_t i = 0; i < pixel_bytes; ++i) pixel |= std::uint32_t{*in++} << 8 * i;
            for (std::size_t c = 0; c < 3; ++c) out[c] = channels[c].of(pixel);
        }
    }
}

// Runs of one colour (two in turn with 4 bits) and stretches of single pixels. What no run
// covers stays white. False when the data ends before the picture does.
bool read_runs(const Header& header, std::string_view data, RgbImage& image) {
    std::uint32_t x = 0, y = 0;
    const auto put = [&](std::uint32_t index) {
        if (x < header.width && y < header.height)
            std::ranges::copy(header.palette[index], target_row(header, image, y) + std::size_t{x} * 3);
        ++x;
    };
    // Pixel `i` of those that begin at `at`.
    const auto index_at = [&](std::size_t at, std::uint32_t i) {
        if (header.bits == 8) return number(data, at + i, 1);
        return number(data, at + i / 2, 1) >> (i % 2 == 0 ? 4 : 0) & 15;
    };
    for (std::size_t at = 0; y < header.height;) {
        if (at + 2 > data.size()) return false;
        const std::uint32_t count = number(data, at, 1), value = number(data, at + 1, 1);
        at += 2;
        if (count > 0) {
            for (std::uint32_t i = 0; i < count; ++i) put(index_at(at - 1, header.bits == 8 ? 0 : i % 2));
        } else if (value == 0) {  // end of the row
            x = 0;
            ++y;
        } else if (value == 1) {  // end of the picture
            return true;
        } else if (value == 2) {  // a step to the right and up
            x += number(data, at, 1);
            y += number(data, at + 1, 1);
            at += 2;
        } else {
            for (std::uint32_t i = 0; i < value; ++i) put(index_at(at, i));
            at += (value * header.bits + 15) / 16 * 2;
        }
    }
    return true;
}

void append(std::string& bytes, std::uint32_t value, int size) {
    for (; size > 0; --size, value >>= 8) bytes += static_cast<char>(value);
}

}  // namespace

Result<RgbImage> decode_bmp(std::string_view bytes) {
    const Header header(bytes);
    TRY(check_decoded_size(header.width, header.height));
    if (!header.is_known() || header.pixels >= bytes.size()) return broken_image();
    const std::string_view pixels = bytes.substr(header.pixels);
    const bool in_runs = header.packing == Header::Runs8 || header.packing == Header::Runs4;
    const std::size_t row_bytes = (std::size_t{header.width} * header.bits + 31) / 32 * 4;
    if (!in_runs && row_bytes * header.height > pixels.size()) return broken_image();
    RgbImage image = TRY(RgbImage::create(header.width, header.height));
    if (!in_runs)
        read_plain(header, pixels, row_bytes, image);
    else if (!read_runs(header, pixels, image))
        return broken_image();
    return image;
}

Result<std::string> encode_bmp(const RgbImage& image) {
    if (image.empty()) return cannot_encode();
    const std::size_t padding = (4 - image.stride() % 4) % 4;
    const auto pixel_bytes = static_cast<std::uint32_t>((image.stride() + padding) * image.height());
    std::string bytes = "BM";
    bytes.reserve(written_header_bytes + pixel_bytes);
    append(bytes, written_header_bytes + pixel_bytes, 4);
    append(bytes, 0, 4);
    append(bytes, written_header_bytes, 4);
    append(bytes, written_header_bytes - file_header_bytes, 4);
    append(bytes, image.width(), 4);
    append(bytes, image.height(), 4);
    append(bytes, 1, 2);  // planes
    append(bytes, 24, 2);
    append(bytes, Header::Plain, 4);
    append(bytes, pixel_bytes, 4);
    bytes.resize(written_header_bytes);  // no resolution, no palette
    for (std::uint32_t y = image.height(); y-- > 0;) {
        const auto row = image.row(y);
        for (std::size_t x = 0; x < row.size(); x += 3)
            for (const std::size_t channel : {2, 1, 0}) bytes += static_cast<char>(row[x + channel]);
        bytes.append(padding, '\0');
    }
    return bytes;
}

}  // namespace lumora
