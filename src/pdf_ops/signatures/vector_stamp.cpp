#include "pdf_ops/signatures/vector_stamp.h"

#include <cairo.h>

#include <algorithm>
#include <array>
#include <memory>
#include <type_traits>
#include <vector>

#include "pdf_ops/objects/content.h"
#include "pdf_ops/signatures/signature_image.h"

namespace lumora::pdf_ops {
namespace {

using Strokes = std::vector<std::vector<std::array<float, 2>>>;

// Where pen widths end to be visible, in the unit of the drawing.
struct ThinnestPen {
    float freehand = 0;
    float fixed = 0;
};

constexpr ThinnestPen thinnest_on_screen{2, 1.5f}, thinnest_in_pdf{1.2f, 0.8f};

struct Drawing {
    Strokes strokes;
    float pen = 0;
    RgbColor color;
};

Drawing plan(const VectorStampKind& stamp, float smaller_side, const ThinnestPen& thinnest) {
    const auto fixed = [&](Strokes strokes, float width, RgbColor color) {
        return Drawing{std::move(strokes), std::max(width * smaller_side, thinnest.fixed), color};
    };
    return std::visit(
        [&](const auto& kind) -> Drawing {
            using Kind = std::decay_t<decltype(kind)>;
            if constexpr (std::is_same_v<Kind, Checkmark>)
                return fixed({{{0.16f, 0.54f}, {0.40f, 0.80f}, {0.85f, 0.22f}}}, 0.14f, kind.color);
            else if constexpr (std::is_same_v<Kind, CrossMark>)
                return fixed({{{0.2f, 0.2f}, {0.8f, 0.8f}}, {{0.8f, 0.2f}, {0.2f, 0.8f}}}, 0.14f, kind.color);
            else if constexpr (std::is_same_v<Kind, DateFrame>)
                return fixed(
                    {{{0.05f, 0.10f}, {0.95f, 0.10f}, {0.95f, 0.90f}, {0.05f, 0.90f}, {0.05f, 0.10f}}}, 0.06f,
                    kind.color);
            else
                return {kind.strokes, std::max(kind.stroke_width_norm * smaller_side, thinnest.freehand),
                        kind.color};
        },
        stamp);
}

// Cairo's pixels are whole words, blue lowest, with colours darkened by their alpha.
void put_straight_alpha(const std::uint32_t* in, std::uint8_t* out, std::size_t pixels) {
    for (const std::uint32_t* end = in + pixels; in != end; ++in, out += 4) {
        const std::uint32_t alpha = *in >> 24;
        for (int c = 0; c < 3; ++c) {
            const std::uint32_t value = *in >> (16 - 8 * c) & 255;
            out[c] =
                alpha == 0 ? 0 : static_cast<std::uint8_t>(std::min((value * 255 + alpha / 2) / alpha, 255u));
        }
        out[3] = static_cast<std::uint8_t>(alpha);
    }
}

void draw(cairo_t* canvas, const Drawing& drawing, double width, double height) {
    cairo_set_source_rgb(canvas, drawing.color.r / 255.0, drawing.color.g / 255.0, drawing.color.b / 255.0);
    cairo_set_line_width(canvas, drawing.pen);
    cairo_set_line_cap(canvas, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(canvas, CAIRO_LINE_JOIN_ROUND);
    for (const auto& stroke : drawing.strokes) {
        if (stroke.empty()) continue;
        cairo_move_to(canvas, stroke[0][0] * width, stroke[0][1] * height);
        if (stroke.size() == 1) cairo_rel_line_to(canvas, 0.5, 0.5);  // a dot
        for (std::size_t i = 1; i < stroke.size(); ++i)
            cairo_line_to(canvas, stroke[i][0] * width, stroke[i][1] * height);
        cairo_stroke(canvas);
    }
}

}  // namespace

RgbaImage render_vector_signature(const VectorStampKind& stamp, std::uint32_t width, std::uint32_t height,
                                  float pixels_per_point) {
    auto image = RgbaImage::create(std::max(width, 24u), std::max(height, 24u), 0);
    if (!image) return {};
    const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, static_cast<int>(image->width()),
                                   static_cast<int>(image->height())),
        &cairo_surface_destroy);
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> canvas(cairo_create(surface.get()),
                                                                    &cairo_destroy);
    const auto w = static_cast<float>(image->width()), h = static_cast<float>(image->height());
    const ThinnestPen thinnest = pixels_per_point > 0
                                     ? ThinnestPen{thinnest_in_pdf.freehand * pixels_per_point,
                                                   thinnest_in_pdf.fixed * pixels_per_point}
                                     : thinnest_on_screen;
    draw(canvas.get(), plan(stamp, std::min(w, h), thinnest), w, h);
    cairo_surface_flush(surface.get());
    const unsigned char* pixels = cairo_image_surface_get_data(surface.get());
    if (!pixels) return {};
    // Rows of 32-bit pixels lie without gaps.
    put_straight_alpha(reinterpret_cast<const std::uint32_t*>(pixels), image->data(),
                       std::size_t{image->width()} * image->height());
    return std::move(*image);
}

void build_vector_stamp_ops(const VectorStampKind& stamp, const Box& box, std::string& content) {
    const Drawing drawing = plan(stamp, std::min(box.width(), box.height()), thinnest_in_pdf);
    if (drawing.strokes.empty()) return;
    push_op(content, "q");
    push_op(content, "J", {1});
    push_op(content, "j", {1});
    push_op(content, "w", {drawing.pen});
    push_op(content, "RG", {drawing.color.r / 255.0f, drawing.color.g / 255.0f, drawing.color.b / 255.0f});
    for (const auto& stroke : drawing.strokes) {
        const auto place = [&](const std::array<float, 2>& p) {
            return Point{box.x0 + p[0] * box.width(), box.y0 + (1 - p[1]) * box.height()};
        };
        if (stroke.empty()) continue;
        const Point start = place(stroke[0]);
        push_op(content, "m", {start.x, start.y});
        if (stroke.size() == 1) push_op(content, "l", {start.x + 0.5f, start.y + 0.5f});
        for (std::size_t i = 1; i < stroke.size(); ++i) {
            const Point next = place(stroke[i]);
            push_op(content, "l", {next.x, next.y});
        }
        push_op(content, "S");
    }
    push_op(content, "Q");
}

float date_label_size(float frame_width, float frame_height, float width_per_size) {
    constexpr float usual_part = 0.42f, room = 0.84f;  // of the height; of the width, within the lines
    const float usual = std::min(std::max(usual_part * frame_height, 7.0f), 18.0f);
    return std::min(usual, room * frame_width / std::max(width_per_size, 0.01f));
}

Result<RgbaImage> render_signature(const SignaturePayload& payload, std::uint32_t width, std::uint32_t height,
                                   float pixels_per_point) {
    if (const auto* png = std::get_if<RasterPng>(&payload)) return decode_png_to_rgba(png->png_bytes);
    return render_vector_signature(std::get<VectorStampKind>(payload), width, height, pixels_per_point);
}

}  // namespace lumora::pdf_ops
