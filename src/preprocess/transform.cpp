/*
 * Turns and scales page pictures through OpenCV, maps points and sizes between a raw page and its
 * turned form, and lays pixels out as model input. A page is turned by its right angle first and
 * by minus the skew second. raw_page_point and raw_page_size apply the same skew threshold as
 * turned_page, so the three have to change together. RGB pictures that is_gray accepts are turned
 * as one channel and spread to three again. When a canvas can't be had, the turns hand back a copy
 * of their input, while resized gives an empty picture.
 */
#include "preprocess/transform.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <opencv2/imgproc.hpp>
#include <type_traits>
#include <utility>

#include "base/gray.h"
#include "base/numbers.h"
#include "base/resampling.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_way.h"

namespace lumora::preprocess {
namespace {

constexpr float least_skew = 0.1f;  // degrees; below it sampling anew costs more than it mends

// Failure comes back as an empty image, which both callers test for before they draw.
template <class Image>
Image unset_canvas(int width, int height) {
    auto canvas = Image::create_unset(static_cast<std::uint64_t>(width), static_cast<std::uint64_t>(height));
    return canvas ? std::move(*canvas) : Image{};
}

template <class Image>
Image turned_by_right_angle(const Image& image, int degrees) {
    // The remainder of a negative number is negative in C++, hence the second step: -90 gives -90,
    // then 270, and 450 gives 90.
    const int turn = (degrees % 360 + 360) % 360;
    if (image.empty() || (turn != 90 && turn != 180 && turn != 270)) return image.clone();
    const auto width = static_cast<int>(image.width()), height = static_cast<int>(image.height());
    // The sides must be swapped for 90 and 270. OpenCV writes into the given buffer if its size
    // and type fit, and otherwise allocates its own, which would leave `turned` unfilled.
    Image turned = turn == 180 ? unset_canvas<Image>(width, height) : unset_canvas<Image>(height, width);
    if (turned.empty()) return image.clone();
    cv::Mat out = mat_view(turned);
    cv::rotate(mat_view(image), out,
               turn == 90    ? cv::ROTATE_90_CLOCKWISE
               : turn == 180 ? cv::ROTATE_180
                             : cv::ROTATE_90_COUNTERCLOCKWISE);
    return turned;
}

constexpr double level_sine = 0.15;  // up to which turn_leaning is fast

template <class Image>
Image turned_by_angle(const Image& image, float degrees) {
    // NaN and infinity have to stop here, since the size worked out from them could not be cast to
    // an integer.
    if (image.empty() || !std::isfinite(degrees) || degrees == 0) return image.clone();
    const double angle = degrees * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const double width = image.width(), height = image.height();
    // A hair less than the exact size, or a turn by 90 degrees would gain a row by rounding.
    double new_width = std::ceil(width * std::abs(cosine) + height * std::abs(sine) - 1e-6);
    double new_height = std::ceil(width * std::abs(sine) + height * std::abs(cosine) - 1e-6);
    // A larger picture could be stored but never loaded again.
    if (!check_image_dimensions(static_cast<std::uint64_t>(new_width),
                                static_cast<std::uint64_t>(new_height))) {
        // With the old size the page still turns around its centre, but its corners are cut off.
        new_width = width;
        new_height = height;
    }
    Image turned = unset_canvas<Image>(static_cast<int>(new_width), static_cast<int>(new_height));
    if (turned.empty()) return image.clone();
    // From places in the new picture to places in the old one, around both centres.
    const double cx = (width - 1) / 2, cy = (height - 1) / 2;
    // Centres are counted between the middles of pixels, so a row of 5 has its centre at 2. For a
    // 5 by 3 picture turned by 90 degrees, the new pixel (2, 0) leads to x = 2 + (0 - 2) = 0 and y
    // = 1 - (2 - 1) = 0, the old top left one.
    const double nx = (new_width - 1) / 2, ny = (new_height - 1) / 2;
    const WayBack back{{{cosine, sine, cx - cosine * nx - sine * ny},  //
                        {-sine, cosine, cy + sine * nx - cosine * ny}}};
    if constexpr (std::is_same_v<Image, GrayImage>) {
        // A sine of 0.15 is about 8.6 degrees. The cosine is tested too because the sine is just
        // as small near 180 degrees, where the page stands on its head.
        if (std::abs(sine) < level_sine && cosine > 0) {
            turn_leaning(image, back, turned);
            return turned;
        }
    }
    // `back` already leads from new to old places, so WARP_INVERSE_MAP keeps OpenCV from inverting
    // it again. Places outside the old picture become white, like paper.
    cv::Mat out = mat_view(turned);
    cv::warpAffine(mat_view(image), out, cv::Matx23d(back.front().data()), out.size(),
                   cv::INTER_LINEAR | cv::WARP_INVERSE_MAP, cv::BORDER_CONSTANT, cv::Scalar::all(255));
    return turned;
}

template <class Image>
Image turned_page(const Image& image, int rotation, float skew) {
    // The skew is undone, hence the minus. A NaN skew fails the comparison and counts as none.
    const float angle = std::abs(skew) >= least_skew ? -skew : 0;
    if (rotation % 360 == 0) return turned_by_angle(image, angle);
    Image turned = turned_by_right_angle(image, rotation);
    return angle == 0 ? std::move(turned) : turned_by_angle(turned, angle);
}

// Works in two steps: each side that gets smaller is first brought to its final length by
// shrink_into, then OpenCV enlarges what is still too short. From 1000 by 10 to 100 by 20, the
// middle picture is 100 by 10. The filter therefore matters just for sides that grow.
template <class Image>
Image resized(const Image& image, std::uint32_t width, std::uint32_t height, ResizeFilter filter) {
    auto result = Image::create_unset(width, height);
    if (image.empty() || !result) return {};
    auto shrunk = Image::create_unset(std::min(width, image.width()), std::min(height, image.height()));
    if (!shrunk) return {};
    shrink_into(*shrunk, image);
    cv::Mat out = mat_view(*result);
    cv::resize(mat_view(*shrunk), out, out.size(), 0, 0,
               filter == ResizeFilter::Bilinear     ? cv::INTER_LINEAR
               : filter == ResizeFilter::CatmullRom ? cv::INTER_CUBIC
                                                    : cv::INTER_LANCZOS4);
    return std::move(*result);
}

}  // namespace

RgbImage to_rgb(const GrayImage& image) {
    if (image.empty()) return {};
    RgbImage color = std::move(*RgbImage::create_unset(image.width(), image.height()));
    cv::Mat out = mat_view(color);
    cv::cvtColor(mat_view(image), out, cv::COLOR_GRAY2RGB);
    return color;
}

RgbImage resize_rgb_image(const RgbImage& image, std::uint32_t width, std::uint32_t height,
                          ResizeFilter filter) {
    return resized(image, width, height, filter);
}

GrayImage resize_gray_image(const GrayImage& image, std::uint32_t width, std::uint32_t height) {
    return resized(image, width, height, ResizeFilter::Bilinear);
}

RgbImage rotate_image_by_right_angle(const RgbImage& image, int degrees) {
    return turned_by_right_angle(image, degrees);
}

// Going through GrayImage also opens the quick path for small angles, which turned_by_angle keeps
// for that type.
RgbImage rotate_image_by_angle(const RgbImage& image, float degrees) {
    // One channel in place of three.
    return is_gray(image) ? to_rgb(turned_by_angle(to_gray(image), degrees))
                          : turned_by_angle(image, degrees);
}

RgbImage apply_page_rotation_and_skew(const RgbImage& image, int rotation, float skew) {
    return is_gray(image) ? to_rgb(turned_page(to_gray(image), rotation, skew))
                          : turned_page(image, rotation, skew);
}

GrayImage apply_page_rotation_and_skew(const GrayImage& image, int rotation, float skew) {
    return turned_page(image, rotation, skew);
}

// Spares the copy when there is nothing to turn. The test has to agree with turned_page, or a page
// that needs turning would slip through.
RgbImage apply_page_rotation_and_skew(RgbImage&& image, int rotation, float skew) {
    if (rotation % 360 == 0 && std::abs(skew) < least_skew) return std::move(image);
    return apply_page_rotation_and_skew(std::as_const(image), rotation, skew);
}

// Both turns go around the centre, so they add up to one angle, which is taken back here in a
// single step. Centres are half the size, so points count from the outer edge of the picture. With
// a raw page of 400 by 300 and a rotation of 90, the point (300, 0) lies (150, -200) from the
// centre and leads to (200 - 200, 150 - 150), the raw top left corner.
Point raw_page_point(Point point, ImageSize turned, ImageSize raw, int rotation, float skew) {
    const auto middle = [](ImageSize size) {
        return Point{static_cast<float>(size.width) / 2, static_cast<float>(size.height) / 2};
    };
    const Point from = middle(turned), to = middle(raw);
    const double degrees = rotation + (std::abs(skew) >= least_skew ? -skew : 0);
    const double angle = degrees * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const double x = point.x - from.x, y = point.y - from.y;
    return {to.x + static_cast<float>(cosine * x + sine * y),
            to.y + static_cast<float>(cosine * y - sine * x)};
}

// The opposite way is the same turn with both angles negated and the two sizes exchanged.
Point processed_page_point(Point point, ImageSize raw, ImageSize turned, int rotation, float skew) {
    return raw_page_point(point, raw, turned, -rotation, -skew);
}

// The skew was undone last, so its growth is taken off first and the sides are swapped afterwards.
ImageSize raw_page_size(ImageSize turned, int rotation, float skew) {
    double width = turned.width, height = turned.height;
    if (std::abs(skew) >= least_skew) {  // the canvas had grown to hold the whole page
        const double angle = std::abs(skew) * std::numbers::pi / 180;
        const double sine = std::sin(angle), cosine = std::cos(angle);
        // Solves the two equations for the grown canvas, width * cosine + height * sine and width
        // * sine + height * cosine, for the sides before it. At 30 degrees, 446.4 by 373.2 leads
        // back to 400 by 200. The new width waits in `straight` because the height still needs the
        // old one.
        const double scale = cosine * cosine - sine * sine;
        const double straight = (width * cosine - height * sine) / scale;
        height = (height * cosine - width * sine) / scale;
        width = straight;
    }
    if (rotation % 180 != 0) std::swap(width, height);
    const auto side = [](double length) { return to_integer<std::uint32_t>(std::max(length, 1.0) + 0.5); };
    return {side(width), side(height)};
}

// The result holds plane after plane, each row by row, while the pixels come interleaved. Entries
// of `channels` are offsets within a pixel, so they must be 0, 1 or 2.
std::vector<float> build_model_tensor(const RgbImage& image, const std::array<std::size_t, 3>& channels,
                                      const std::array<float, 3>& mean,
                                      const std::array<float, 3>& deviation) {
    const std::size_t count = std::size_t{image.width()} * image.height();
    std::vector<float> planes(3 * count);
    for (std::size_t plane = 0; plane < 3; ++plane) {
        // The usual (value / 255 - mean) / deviation, rearranged to one product and one difference
        // per pixel. For 51 with mean 0.4 and deviation 0.2 it is 51 / 51 - 2 = -1.
        const float scale = 1 / (255 * deviation[plane]), shift = mean[plane] / deviation[plane];
        const std::uint8_t* in = image.data() + channels[plane];
        for (std::size_t i = 0; i < count; ++i)
            planes[plane * count + i] = static_cast<float>(in[3 * i]) * scale - shift;
    }
    return planes;
}

}  // namespace lumora::preprocess
