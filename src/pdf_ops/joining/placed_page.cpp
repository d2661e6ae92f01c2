#include "pdf_ops/joining/placed_page.h"

#include <fmt/format.h>

#include <vector>

#include "pdf_ops/joining/resource_pruning.h"
#include "pdf_ops/objects/content.h"

namespace lumora::pdf_ops {
namespace {

// What makes a page look as it does. Whatever else stands there may lead to other pages, to attached
// files or to fields, or show an old state of this page.
constexpr const char* own[] = {"/Type",   "/Contents", "/Group", "/TrimBox", "/BleedBox",
                               "/ArtBox", "/Tabs",     "/Dur",   "/Trans"};
constexpr const char* inherited[] = {"/Resources", "/MediaBox", "/CropBox", "/Rotate", "/UserUnit"};

constexpr const char* inner_boxes[] = {"/TrimBox", "/BleedBox", "/ArtBox"};

std::vector<QPDFObjectHandle> content_streams(QPDFObjectHandle page) {
    std::vector<QPDFObjectHandle> streams;
    QPDFObjectHandle contents = page.getKey("/Contents");
    for (QPDFObjectHandle& part : contents.isArray() ? contents.getArrayAsVector() : std::vector{contents})
        if (part.isStream()) streams.push_back(part);
    return streams;
}

std::string repeated(const char* text, int times) {
    std::string result;
    for (int i = 0; i < times; ++i) result += text;
    return result;
}

}  // namespace

void set_page_box(QPDFObjectHandle page, const PdfBox& box) {
    page.replaceKey("/MediaBox", make_pdf_box(box));
    page.replaceKey("/CropBox", make_pdf_box(box));
    for (const char* key : inner_boxes) page.removeKey(key);
}

Result<PlacedPage> copy_source_page(QPDF& output, SourcePdf& source, const PageSlot& slot) {
    if (slot.source.page_index >= source.pages().size())
        return fail(fmt::format("Không tìm thấy trang {} trong {}", slot.source.page_index + 1,
                                slot.source.path.string()));
    QPDFObjectHandle original = source.pages()[slot.source.page_index];
    PdfBox box = TRY(read_visible_box(original));
    const int own_rotation = read_page_rotation(find_inherited_page_attribute(original, "/Rotate"));
    const int rotation = (own_rotation + 90 * slot.rotation) % 360;
    if (slot.crop) box = crop_pdf_box(box, *slot.crop, own_rotation);

    QPDFObjectHandle entries = QPDFObjectHandle::newDictionary();
    for (const char* key : own) entries.replaceKey(key, original.getKey(key));
    for (const char* key : inherited) entries.replaceKey(key, find_inherited_page_attribute(original, key));
    entries.replaceKey("/Resources",
                       source.resources_for(entries.getKey("/Resources"), entries.getKey("/Contents")));

    PlacedPage placed{.page = output.copyForeignObject(source.pdf().makeIndirectObject(entries)),
                      .source = &source,
                      .source_index = slot.source.page_index,
                      .shown = box};
    placed.page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(rotation));
    if (const auto paper = a4_fit_target_size(box.width(), box.height(), rotation, slot.fit_mode)) {
        placed.moved = fit_box_on_paper(box, *paper);
        placed.prepared = placed.moved.unparse() + " cm\n";
        push_op(placed.prepared, "re",
                {static_cast<float>(box.x0), static_cast<float>(box.y0), static_cast<float>(box.width()),
                 static_cast<float>(box.height())});
        placed.prepared += "W n\n";
        set_page_box(placed.page, {0, 0, paper->width, paper->height});
        placed.page.removeKey("/UserUnit");
    } else if (slot.crop) {
        set_page_box(placed.page, box);
    }
    return placed;
}

void finish_contents(QPDF& output, PlacedPage& placed) {
    if (placed.prepared.empty() && placed.overlay.empty()) return;
    // Pages leave graphics states open, or restore more than they saved. Neither may reach
    // what is drawn around them.
    std::vector<QPDFObjectHandle> streams = content_streams(placed.page);
    ContentUse use;
    scan_streams(QPDFObjectHandle::newArray(streams), use);
    const std::string before = "q\n" + placed.prepared + repeated("q\n", use.extra_restores);
    const std::string after =
        "\n" + repeated("Q\n", 1 + use.extra_restores + use.open_saves) + placed.overlay;
    streams.insert(streams.begin(), output.newStream(before));
    streams.push_back(output.newStream(after));
    placed.page.replaceKey("/Contents", QPDFObjectHandle::newArray(streams));
}

}  // namespace lumora::pdf_ops
