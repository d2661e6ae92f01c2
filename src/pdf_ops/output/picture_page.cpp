#include "pdf_ops/output/picture_page.h"

#include <fmt/format.h>

#include <utility>

#include "pdf_ops/output/picture_size.h"
#include "platform/files.h"
#include "store/image_file.h"
#include "store/packed_picture.h"

namespace lumora::pdf_ops {
namespace {

// From the picture as stored to the picture as it stands upright, both in the unit square.
QPDFMatrix upright_matrix(std::uint32_t orientation) {
    switch (orientation) {
        case 2:
            return {-1, 0, 0, 1, 1, 0};
        case 3:
            return {-1, 0, 0, -1, 1, 1};
        case 4:
            return {1, 0, 0, -1, 0, 1};
        case 5:
            return {0, -1, -1, 0, 1, 1};
        case 6:
            return {0, -1, 1, 0, 0, 1};
        case 7:
            return {0, 1, 1, 0, 0, 0};
        case 8:
            return {0, 1, -1, 0, 1, 0};
        default:
            return {};
    }
}

QPDFObjectHandle parse(const std::string& text) {
    return QPDFObjectHandle::parse(text);
}

QPDFObjectHandle color_space(QPDF& output, ColorProfiles& profiles, const PackedPicture& picture) {
    const std::uint32_t channels = picture.palette.empty() ? picture.channels : 3;
    QPDFObjectHandle colors = parse(channels == 1   ? "/DeviceGray"
                                    : channels == 4 ? "/DeviceCMYK"
                                                    : "/DeviceRGB");
    if (!picture.color_profile.empty()) {
        QPDFObjectHandle& profile = profiles[picture.color_profile];
        if (!profile.isInitialized()) {
            profile = output.newStream(picture.color_profile);
            profile.getDict().replaceKey("/N", QPDFObjectHandle::newInteger(channels));
            profile.getDict().replaceKey("/Alternate", colors);
        }
        colors = QPDFObjectHandle::newArray({parse("/ICCBased"), profile});
    }
    if (picture.palette.empty()) return colors;
    const auto last_color = static_cast<int>(picture.palette.size() / 3) - 1;
    return QPDFObjectHandle::newArray({parse("/Indexed"), colors, QPDFObjectHandle::newInteger(last_color),
                                       QPDFObjectHandle::newString(picture.palette)});
}

QPDFObjectHandle add_image(QPDF& output, ColorProfiles& profiles, PackedPicture picture) {
    QPDFObjectHandle filter, parameters = QPDFObjectHandle::newNull();
    switch (picture.packing) {
        case PackedPicture::Packing::Jpeg:
            filter = parse("/DCTDecode");
            break;
        case PackedPicture::Packing::Deflated:
            filter = parse("/FlateDecode");
            parameters = parse(fmt::format("<< /Predictor 15 /Colors {} /BitsPerComponent {} /Columns {} >>",
                                           picture.channels, picture.bits, picture.width));
            break;
        case PackedPicture::Packing::Fax:
            filter = parse("/CCITTFaxDecode");
            parameters = parse(fmt::format("<< /K -1 /Columns {} /Rows {} /BlackIs1 {} >>", picture.width,
                                           picture.height, !picture.inverted));
            break;
    }
    QPDFObjectHandle image = output.newStream();
    image.replaceStreamData(picture.data, filter, parameters);
    QPDFObjectHandle entries = image.getDict();
    entries.replaceKey("/Type", parse("/XObject"));
    entries.replaceKey("/Subtype", parse("/Image"));
    entries.replaceKey("/Width", QPDFObjectHandle::newInteger(picture.width));
    entries.replaceKey("/Height", QPDFObjectHandle::newInteger(picture.height));
    entries.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(picture.bits));
    entries.replaceKey("/ColorSpace", color_space(output, profiles, picture));
    if (picture.channels == 4 && picture.inverted) entries.replaceKey("/Decode", parse("[1 0 1 0 1 0 1 0]"));
    return image;
}

// Unpacked and packed again: without loss, unless the file itself was packed with loss.
Result<PackedPicture> pack_anew(const std::string& bytes, const PageSource& source,
                                const std::optional<SourceRect>& crop) {
    constexpr int jpeg_quality = 90;
    const RgbImage image = apply_normalized_crop(TRY(decode_image(bytes, source.page_index)), crop);
    const std::string packed =
        TRY(is_packed_with_loss(bytes) ? encode_jpeg(image, jpeg_quality) : encode_png(image));
    auto picture = read_packed_picture(packed);
    if (!picture) return fail("Không thể mã hóa ảnh");
    const float dpi = read_image_dpi(bytes);
    picture->dpi = {dpi, dpi};
    // Unpacking leaves red, green and blue as they are.
    if (const auto original = read_packed_picture(bytes, source.page_index);
        original && (original->channels == 3 || !original->palette.empty()))
        picture->color_profile = original->color_profile;
    return std::move(*picture);
}

Result<PackedPicture> read_picture(const PageSource& source, const std::optional<SourceRect>& crop) {
    File file = TRY(open_regular_file_limited(source.path, max_image_file_bytes));
    const std::string bytes = TRY(read_file(std::move(file), max_image_file_bytes));
    if (!crop)
        if (auto picture = read_packed_picture(bytes, source.page_index)) return std::move(*picture);
    auto picture = pack_anew(bytes, source, crop);
    if (!picture) return fail("Không thể đọc ảnh đầu vào: " + source.path.string(), picture.error());
    return picture;
}

}  // namespace

Result<OutputPicture> add_picture(QPDF& output, ColorProfiles& profiles, const PageSource& source,
                                  const std::optional<SourceRect>& crop) {
    PackedPicture packed = TRY(read_picture(source, crop));
    PaperSize size = picture_size(packed.width, packed.height, packed.dpi);
    const std::uint32_t orientation = packed.orientation;
    if (orientation >= 5 && orientation <= 8) std::swap(size.width, size.height);
    return OutputPicture{add_image(output, profiles, std::move(packed)), size, upright_matrix(orientation)};
}

PlacedPage make_picture_page(QPDF& output, const OutputPicture& picture, int rotation, PageFitMode fit_mode) {
    const PdfBox box{0, 0, picture.size.width, picture.size.height};
    const PaperSize paper = a4_fit_target_size(box.x1, box.y1, rotation, fit_mode).value_or(picture.size);
    const QPDFMatrix moved = fit_box_on_paper(box, paper);
    QPDFMatrix placed = moved;
    placed.scale(picture.size.width, picture.size.height);
    placed.concat(picture.upright);

    QPDFObjectHandle page = parse("<< /Type /Page >>");
    page.replaceKey("/MediaBox", make_pdf_box({0, 0, paper.width, paper.height}));
    page.replaceKey("/CropBox", make_pdf_box({0, 0, paper.width, paper.height}));
    if (rotation != 0) page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(rotation));
    add_page_resource(page, "/XObject", "/Im0", picture.image);
    page.replaceKey("/Contents", output.newStream("q\n" + placed.unparse() + " cm\n/Im0 Do\nQ\n"));
    return {.page = output.makeIndirectObject(page), .shown = box, .moved = moved};
}

}  // namespace lumora::pdf_ops
