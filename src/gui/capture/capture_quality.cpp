#include "gui/capture/capture_quality.h"

#include <algorithm>

#include "base/file_write.h"
#include "base/text.h"
#include "platform/files.h"
#include "preprocess/transform.h"
#include "store/image_file.h"

namespace lumora::gui {
namespace {

constexpr int jpeg_quality = 95;

// No channel changes by more than this: flat areas and soft gradients stay clean.
constexpr int strongest_change = 8;

void sharpen_edges(RgbImage& image) {
    const RgbImage source = image.clone();
    const std::size_t stride = source.stride();
    for (std::uint32_t y = 1; y + 1 < source.height(); ++y) {
        const std::uint8_t* from = source.row(y).data();
        std::uint8_t* to = image.row(y).data();
        for (std::size_t i = 3; i + 3 < stride; ++i) {
            const int around = from[i - 3] + from[i + 3] + from[i - stride] + from[i + stride];
            const int change = std::clamp((4 * from[i] - around) / 16, -strongest_change, strongest_change);
            to[i] = static_cast<std::uint8_t>(std::clamp(from[i] + change, 0, 255));
        }
    }
}

constexpr std::string_view endings[] = {".png", ".jpg", ".jpeg", ".webp", ".bmp", ".tif", ".tiff"};

Result<std::string> encode(const RgbImage& picture, std::string_view extension) {
    if (extension == ".png") return encode_png(picture);
    if (extension == ".jpg" || extension == ".jpeg") return encode_jpeg(picture, jpeg_quality);
    if (extension == ".webp") return encode_webp(picture);
    if (extension == ".bmp") return encode_bmp(picture);
    if (extension == ".tif" || extension == ".tiff") return encode_tiff(picture);
    return fail("Không nhận ra định dạng ảnh của tên tệp này. Hãy dùng .png hoặc .jpg.");
}

}  // namespace

bool can_sharpen(const PixelRect& region) {
    if (region.empty()) return false;
    const auto width = static_cast<std::uint64_t>(region.width) * 2;
    const auto height = static_cast<std::uint64_t>(region.height) * 2;
    return check_image_dimensions(width, height).has_value();
}

Result<RgbImage> sharpen_twofold(const RgbImage& picture) {
    if (!can_sharpen({0, 0, static_cast<int>(picture.width()), static_cast<int>(picture.height())}))
        return fail("Vùng chụp quá lớn để tăng nét 2×. Chọn ảnh gốc 1×.");
    RgbImage doubled = preprocess::resize_rgb_image(picture, picture.width() * 2, picture.height() * 2,
                                                    preprocess::ResizeFilter::Lanczos3);
    sharpen_edges(doubled);
    return doubled;
}

std::filesystem::path picture_path(std::filesystem::path path, std::string_view ending) {
    if (std::ranges::count(endings, to_lower(path.extension().string())) == 0) path += ending;
    return path;
}

Result<> save_capture(const RgbImage& picture, const std::filesystem::path& path) {
    TRY(reject_redirected_path(path));
    const std::string content = TRY(encode(picture, to_lower(path.extension().string())));
    return write_file_atomic(path, content);
}

}  // namespace lumora::gui
