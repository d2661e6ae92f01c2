#include "pdf_ops/joining/annotations.h"

#include <map>

namespace lumora::pdf_ops {
namespace {

// Leads back to the page, to other annotations or to other objects of the file.
constexpr const char* references[] = {"/P",  "/Parent", "/Popup", "/IRT",  "/StructParent",
                                      "/AA", "/A",      "/PA",    "/Dest", "/AF"};

void move_rectangle(QPDFObjectHandle annotation, const QPDFMatrix& moved) {
    if (const auto rect = read_pdf_box(annotation.getKey("/Rect"))) {
        const auto r = moved.transformRectangle({rect->x0, rect->y0, rect->x1, rect->y1});
        annotation.replaceKey("/Rect", QPDFObjectHandle::newArray(r));
    }
}

// Lists of x, y, x, y, ..., perhaps in lists.
QPDFObjectHandle move_points(QPDFObjectHandle points, const QPDFMatrix& moved, bool nested = false) {
    std::vector<QPDFObjectHandle> result = points.getArrayAsVector();
    for (std::size_t i = 0; i < result.size(); ++i) {
        if (result[i].isArray() && !nested) result[i] = move_points(result[i], moved, true);
        double x = 0, y = 0;
        if (i % 2 == 0 || !result[i - 1].getValueAsNumber(x) || !result[i].getValueAsNumber(y)) continue;
        moved.transform(x, y, x, y);
        result[i - 1] = QPDFObjectHandle::newReal(x);
        result[i] = QPDFObjectHandle::newReal(y);
    }
    return QPDFObjectHandle::newArray(result);
}

void move_annotation(QPDFObjectHandle annotation, const QPDFMatrix& moved) {
    if (moved == QPDFMatrix()) return;
    move_rectangle(annotation, moved);
    for (const char* key : {"/QuadPoints", "/Vertices", "/L", "/CL", "/InkList"})
        if (QPDFObjectHandle points = annotation.getKey(key); points.isArray())
            annotation.replaceKey(key, move_points(points, moved));
}

bool lies_outside(QPDFObjectHandle annotation, const PdfBox& shown) {
    const auto rect = read_pdf_box(annotation.getKey("/Rect"));
    return rect && (rect->x1 < shown.x0 || rect->x0 > shown.x1 || rect->y1 < shown.y0 || rect->y0 > shown.y1);
}

}  // namespace

void copy_annotations(QPDF& output, PlacedPage& placed, const LinkTargets& targets, FormFields& form) {
    SourcePdf& source = *placed.source;
    QPDFObjectHandle originals = source.pages()[placed.source_index].getKey("/Annots");
    if (!originals.isArray()) return;
    struct Copy {
        QPDFObjectHandle original;
        QPDFObjectHandle annotation;
    };
    std::vector<Copy> copies;
    std::map<QPDFObjGen, QPDFObjectHandle> by_original;
    for (QPDFObjectHandle& original : originals.getArrayAsVector()) {
        if (!original.isDictionary() || lies_outside(original, placed.shown)) continue;
        QPDFObjectHandle kind = original.getKey("/Subtype");
        const bool field = kind.isNameAndEquals("/Widget");
        // A signature holds for its own file alone. Its picture stays, but nothing claims to be signed.
        const bool signature = field && is_signed_field(original);
        QPDFObjectHandle action = targets.action(output, source, original);
        if (kind.isNameAndEquals("/Link") && action.getKeys().empty()) continue;
        if (signature && !original.getKey("/AP").isDictionary()) continue;

        QPDFObjectHandle entries = original.shallowCopy();
        for (const char* key : references) entries.removeKey(key);
        if (signature)
            for (const char* key : {"/FT", "/T", "/TU", "/V", "/Lock", "/SV", "/MK"}) entries.removeKey(key);
        QPDFObjectHandle copy = output.copyForeignObject(source.pdf().makeIndirectObject(entries));
        if (signature) copy.replaceKey("/Subtype", QPDFObjectHandle::newName("/Stamp"));
        for (auto& [key, value] : action.getDictAsMap()) copy.replaceKey(key, value);
        copy.replaceKey("/P", placed.page);
        move_annotation(copy, placed.moved);
        if (field && !signature) form.add(source, original, copy);
        if (original.isIndirect()) by_original[original.getObjGen()] = copy;
        copies.push_back({original, copy});
    }
    std::vector<QPDFObjectHandle> annotations;
    for (auto& [original, annotation] : copies) {
        const bool popup = original.getKey("/Subtype").isNameAndEquals("/Popup");
        for (const char* key : {"/Popup", "/IRT", "/Parent"}) {
            if (std::string_view(key) == "/Parent" && !popup) continue;
            const auto found = by_original.find(original.getKey(key).getObjGen());
            if (found != by_original.end()) annotation.replaceKey(key, found->second);
        }
        annotations.push_back(annotation);
    }
    if (!annotations.empty()) placed.page.replaceKey("/Annots", QPDFObjectHandle::newArray(annotations));
}

}  // namespace lumora::pdf_ops
