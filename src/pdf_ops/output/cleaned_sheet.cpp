#include "pdf_ops/output/cleaned_sheet.h"

#include <cmath>

#include "pdf_ops/objects/content.h"

namespace lumora::pdf_ops {
namespace {

QPDFMatrix operator*(QPDFMatrix outer, const QPDFMatrix& inner) {
    outer.concat(inner);
    return outer;
}

QPDFMatrix inverse(const QPDFMatrix& m) {
    const double area = m.a * m.d - m.b * m.c;
    return {m.d / area,
            -m.b / area,
            -m.c / area,
            m.a / area,
            (m.c * m.f - m.d * m.e) / area,
            (m.b * m.e - m.a * m.f) / area};
}

// From the pixels of a picture of the whole page to the page's own coordinates.
QPDFMatrix from_pixels(const PdfBox& page, int rotation, double width, double height) {
    const auto [size, to_page] = display_frame(page, rotation);
    return to_page * QPDFMatrix(size.width / width, 0, 0, -size.height / height, 0, size.height);
}

PdfBox box_of(const QPDFMatrix& matrix, const Box& pixels) {
    const auto r = matrix.transformRectangle({pixels.x0, pixels.y0, pixels.x1, pixels.y1});
    return {r.llx, r.lly, r.urx, r.ury};
}

std::string clip(const PdfBox& box) {
    std::string ops;
    push_op(ops, "re",
            {static_cast<float>(box.x0), static_cast<float>(box.y0), static_cast<float>(box.width()),
             static_cast<float>(box.height())});
    return ops + "W n\n";
}

// Draws a picture over a part of the sheet.
std::string draw(QPDFObjectHandle page, const QPDFObjectHandle& picture, const QPDFMatrix& pixels,
                 const Box& place) {
    const QPDFMatrix unit(place.width(), 0, 0, -place.height(), place.x0, place.y1);
    return "q\n1 g\n" + (pixels * unit).unparse() + " cm\n" +
           add_page_resource(page, "/XObject", "/Sheet", picture) + " Do\nQ\n";
}

QPDFObjectHandle white_ink(QPDF& output, const SheetPlan& plan) {
    QPDFObjectHandle mask = output.newStream(plan.erased);
    for (const auto& [key, value] :
         QPDFObjectHandle::parse("<< /Type /XObject /Subtype /Image /ImageMask true "
                                 "/BitsPerComponent 1 /Decode [1 0] >>")
             .getDictAsMap())
        mask.getDict().replaceKey(key, value);
    mask.getDict().replaceKey("/Width", QPDFObjectHandle::newInteger(std::lround(plan.kept.width())));
    mask.getDict().replaceKey("/Height", QPDFObjectHandle::newInteger(std::lround(plan.kept.height())));
    return mask;
}

}  // namespace

void put_on_sheet(QPDF& output, PlacedPage& placed, const SheetPlan& plan, const QPDFObjectHandle* cover) {
    const int rotation = read_page_rotation(placed.page.getKey("/Rotate"));
    const auto [old_size, _] = display_frame(placed.shown, rotation);
    double x_points = old_size.width / plan.page_width, y_points = old_size.height / plan.page_height;
    const auto& m = plan.moved;
    const int quarters = static_cast<int>(std::lround(std::atan2(m[1], m[0]) / std::acos(0)) + 4) % 4;
    if (quarters % 2 == 1) std::swap(x_points, y_points);
    // Annotations stand as the page is turned, so it stays turned.
    const int new_rotation = (rotation + 90 * quarters) % 360;
    PdfBox sheet{0, 0, plan.width * x_points, plan.height * y_points};
    if (new_rotation % 180 != 0) std::swap(sheet.x1, sheet.y1);

    const QPDFMatrix old_pixels = from_pixels(placed.shown, rotation, plan.page_width, plan.page_height);
    const QPDFMatrix new_pixels = from_pixels(sheet, new_rotation, plan.width, plan.height);
    placed.moved = new_pixels * QPDFMatrix(m[0], m[1], m[2], m[3], m[4], m[5]) * inverse(old_pixels);
    placed.shown = box_of(old_pixels, plan.shown);
    placed.prepared =
        clip(box_of(new_pixels, plan.kept)) + placed.moved.unparse() + " cm\n" + clip(placed.shown);
    set_page_box(placed.page, sheet);
    placed.page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(new_rotation));
    if (!plan.erased.empty())
        placed.overlay += draw(placed.page, white_ink(output, plan), new_pixels, plan.kept);
    if (!cover) return;
    const Box whole{0, 0, static_cast<float>(plan.width), static_cast<float>(plan.height)};
    placed.overlay += draw(placed.page, *cover, new_pixels, whole);
    placed.source = nullptr;  // the picture shows its annotations too
}

}  // namespace lumora::pdf_ops
