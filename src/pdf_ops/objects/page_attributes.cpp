#include "pdf_ops/objects/page_attributes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace lumora::pdf_ops {
namespace {

constexpr int max_tree_depth = 100;  // a page tree may be a circle in a damaged file

QPDFObjectHandle copy_of_dictionary(QPDFObjectHandle value) {
    return value.isDictionary() ? value.shallowCopy() : QPDFObjectHandle::newDictionary();
}

}  // namespace

QPDFObjectHandle find_inherited_page_attribute(QPDFObjectHandle node, const std::string& key) {
    for (int depth = 0; depth < max_tree_depth && node.isDictionary(); ++depth) {
        if (QPDFObjectHandle value = node.getKey(key); !value.isNull()) return value;
        node = node.getKey("/Parent");
    }
    return QPDFObjectHandle::newNull();
}

Result<PdfBox> read_pdf_box(QPDFObjectHandle box) {
    if (!box.isArray()) return fail("Hộp trang PDF không phải mảng 4 phần tử");
    if (box.getArrayNItems() != 4) return fail("Hộp trang PDF phải có đúng 4 phần tử");
    std::array<double, 4> values;
    for (int i = 0; i < 4; ++i)
        if (!box.getArrayItem(i).getValueAsNumber(values[static_cast<std::size_t>(i)]))
            return fail("Giá trị tọa độ PDF không phải kiểu số");
    return PdfBox{std::min(values[0], values[2]), std::min(values[1], values[3]),
                  std::max(values[0], values[2]), std::max(values[1], values[3])};
}

QPDFObjectHandle make_pdf_box(const PdfBox& box) {
    return QPDFObjectHandle::newArray(QPDFObjectHandle::Rectangle(box.x0, box.y0, box.x1, box.y1));
}

int read_page_rotation(QPDFObjectHandle rotate) {
    if (!rotate.isInteger()) return 0;
    return static_cast<int>((rotate.getIntValue() % 360 + 360) % 360);
}

Result<PdfBox> read_visible_box(const QPDFObjectHandle& page) {
    QPDFObjectHandle media = find_inherited_page_attribute(page, "/MediaBox");
    const auto crop = read_pdf_box(find_inherited_page_attribute(page, "/CropBox"));
    if (media.isNull() && !crop) return fail("Trang PDF không có kích thước");
    if (media.isNull()) return *crop;
    const PdfBox box = TRY(read_pdf_box(media));
    if (!crop) return box;
    const PdfBox both{std::max(box.x0, crop->x0), std::max(box.y0, crop->y0), std::min(box.x1, crop->x1),
                      std::min(box.y1, crop->y1)};
    return both.width() > 0 && both.height() > 0 ? both : box;
}

double read_user_unit(const QPDFObjectHandle& page) {
    double unit = 1;
    const bool usable = find_inherited_page_attribute(page, "/UserUnit").getValueAsNumber(unit) && unit > 0 &&
                        std::isfinite(unit);
    return usable ? unit : 1;
}

std::string add_page_resource(QPDFObjectHandle page, const std::string& category, const std::string& name,
                              const QPDFObjectHandle& object) {
    QPDFObjectHandle resources = copy_of_dictionary(page.getKey("/Resources"));
    QPDFObjectHandle entries = copy_of_dictionary(resources.getKey(category));
    std::string free = name;
    for (int i = 2; entries.hasKey(free); ++i) {
        if (entries.getKey(free).isSameObjectAs(object)) return free;
        free = name + '_' + std::to_string(i);
    }
    entries.replaceKey(free, object);
    resources.replaceKey(category, entries);
    page.replaceKey("/Resources", resources);
    return free;
}

}  // namespace lumora::pdf_ops
