#include "pdf_ops/compress/pdf_picture.h"

#include <algorithm>
#include <qpdf/QPDF.hh>
#include <string_view>

#include "base/image.h"
#include "pdf_ops/compress/limited_stream.h"

namespace lumora::pdf_ops {
namespace {

constexpr std::uint32_t smallest_side = 64;

// Below it a picture with a soft edge is a logo or a signature: JPEG would leave a fringe, for
// little gain.
constexpr std::uint64_t page_like = 500'000;

std::optional<std::uint32_t> read_size(QPDFObjectHandle number) {
    if (!number.isInteger()) return std::nullopt;
    const long long value = number.getIntValue();
    if (value < smallest_side || value > max_image_side) return std::nullopt;
    return static_cast<std::uint32_t>(value);
}

// 0: a space whose values JPEG would mix up, such as places in a palette.
std::uint32_t count_channels(QPDFObjectHandle space) {
    if (space.isArray() && space.getArrayNItems() >= 2) {
        QPDFObjectHandle family = space.getArrayItem(0);
        QPDFObjectHandle data = space.getArrayItem(1);
        if (family.isNameAndEquals("/CalGray")) return 1;
        if (family.isNameAndEquals("/CalRGB")) return 3;
        if (!family.isNameAndEquals("/ICCBased") || !data.isStream()) return 0;
        QPDFObjectHandle channels = data.getDict().getKey("/N");
        const long long n = channels.isInteger() ? channels.getIntValue() : 0;
        return n == 1 || n == 3 || n == 4 ? static_cast<std::uint32_t>(n) : 0;
    }
    if (space.isArray() && space.getArrayNItems() == 1) space = space.getArrayItem(0);
    if (space.isNameAndEquals("/DeviceGray")) return 1;
    if (space.isNameAndEquals("/DeviceRGB")) return 3;
    if (space.isNameAndEquals("/DeviceCMYK")) return 4;
    return 0;
}

bool may_lose_detail(QPDFObjectHandle dictionary, std::uint64_t pixels, bool jpeg) {
    QPDFObjectHandle stencil = dictionary.getKey("/ImageMask");
    if (stencil.isBool() && stencil.getBoolValue()) return false;
    if (dictionary.hasKey("/Alternates")) return false;
    QPDFObjectHandle mask = dictionary.getKey("/Mask");
    QPDFObjectHandle soft_mask = dictionary.getKey("/SMask");
    if (mask.isNull() && soft_mask.isNull()) return true;
    if (!mask.isNull() && !mask.isStream()) return false;  // a range of colours that are clear
    // With a matte, colours and mask are only right together, pixel by pixel.
    if (soft_mask.isStream() && soft_mask.getDict().hasKey("/Matte")) return false;
    return jpeg || pixels >= page_like;
}

std::vector<QPDFObjectHandle> list_of(QPDFObjectHandle one_or_many) {
    if (one_or_many.isArray()) return one_or_many.getArrayAsVector();
    if (one_or_many.isNull()) return {};
    return {one_or_many};
}

// False for filters that hold pictures of other kinds, or parameters that are not understood.
bool read_filters(QPDFObjectHandle dictionary, PdfPicture& picture) {
    constexpr std::string_view plain[] = {"/FlateDecode", "/LZWDecode", "/ASCII85Decode", "/ASCIIHexDecode",
                                          "/RunLengthDecode"};
    const auto filters = list_of(dictionary.getKey("/Filter"));
    const auto parameters = list_of(dictionary.getKey("/DecodeParms"));
    for (std::size_t i = 0; i < filters.size(); ++i) {
        QPDFObjectHandle filter = filters[i];
        QPDFObjectHandle own = i < parameters.size() ? parameters[i] : QPDFObjectHandle::newNull();
        if (!filter.isName()) return false;
        if (i + 1 == filters.size() && filter.getName() == "/DCTDecode") {
            picture.jpeg = true;
            return own.isNull() || (own.isDictionary() && own.getKeys().empty());
        }
        if (std::ranges::find(plain, filter.getName()) == std::end(plain)) return false;
        picture.filters.push_back(filter.getName());
        picture.parameters.push_back(own.isNull() ? "null" : own.unparseResolved());
    }
    return true;
}

std::string_view bytes_of(const Buffer& buffer) {
    return {reinterpret_cast<const char*>(buffer.getBuffer()), buffer.getSize()};
}

// In a document of its own, so that threads share nothing.
std::optional<std::string> undo_filters(const PdfPicture& picture, std::size_t limit) {
    QPDF scratch;
    scratch.emptyPDF();
    scratch.setSuppressWarnings(true);
    QPDFObjectHandle stream = QPDFObjectHandle::newStream(&scratch, picture.data);
    QPDFObjectHandle filters = QPDFObjectHandle::newArray();
    QPDFObjectHandle parameters = QPDFObjectHandle::newArray();
    for (std::size_t i = 0; i < picture.filters.size(); ++i) {
        filters.appendItem(QPDFObjectHandle::newName(picture.filters[i]));
        parameters.appendItem(QPDFObjectHandle::parse(picture.parameters[i]));
    }
    stream.getDict().replaceKey("/Filter", filters);
    stream.getDict().replaceKey("/DecodeParms", parameters);
    return decode_stream(stream, limit);
}

}  // namespace

std::optional<PdfPicture> take_picture(QPDFObjectHandle stream) {
    if (!stream.isStream()) return std::nullopt;
    QPDFObjectHandle dictionary = stream.getDict();
    const auto width = read_size(dictionary.getKey("/Width"));
    const auto height = read_size(dictionary.getKey("/Height"));
    if (!width || !height || !check_image_dimensions(*width, *height)) return std::nullopt;
    PdfPicture picture;
    picture.shape = {*width, *height, count_channels(dictionary.getKey("/ColorSpace"))};
    if (picture.shape.channels == 0 || !read_filters(dictionary, picture)) return std::nullopt;
    QPDFObjectHandle depth = dictionary.getKey("/BitsPerComponent");
    const bool bytes = depth.isInteger() ? depth.getIntValue() == 8 : picture.jpeg && depth.isNull();
    if (!bytes || (picture.shape.channels == 4 && !picture.jpeg)) return std::nullopt;
    if (!may_lose_detail(dictionary, std::uint64_t{*width} * *height, picture.jpeg)) return std::nullopt;
    picture.data = stream.getRawStreamData();
    return picture;
}

bool with_rows(const PdfPicture& picture, const std::function<bool(std::unique_ptr<PictureRows>)>& use) {
    const std::size_t size = picture.shape.stride() * picture.shape.height;
    constexpr std::size_t slack = 4096;  // line ends and padding behind the pixels
    std::string_view data = bytes_of(*picture.data);
    std::optional<std::string> decoded;
    if (!picture.filters.empty()) {
        decoded = undo_filters(picture, size + slack);
        if (!decoded) return false;
        data = *decoded;
    }
    auto rows = picture.jpeg ? rows_of_jpeg(data, picture.shape) : rows_of_pixels(data, picture.shape);
    return rows && use(std::move(rows));
}

void replace_picture(QPDFObjectHandle stream, const std::string& jpeg, std::uint32_t width,
                     std::uint32_t height) {
    QPDFObjectHandle dictionary = stream.getDict();
    dictionary.replaceKey("/Width", QPDFObjectHandle::newInteger(width));
    dictionary.replaceKey("/Height", QPDFObjectHandle::newInteger(height));
    dictionary.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(8));
    stream.replaceStreamData(jpeg, QPDFObjectHandle::newName("/DCTDecode"), QPDFObjectHandle::newNull());
}

}  // namespace lumora::pdf_ops
