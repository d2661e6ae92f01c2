#include "pdf_ops/joining/link_targets.h"

#include <algorithm>
#include <qpdf/QPDFNameTreeObjectHelper.hh>
#include <string_view>

namespace lumora::pdf_ops {
namespace {

// Which numbers behind the kind of a destination are coordinates, and along which side.
std::string_view coordinates_of(const std::string& kind) {
    if (kind == "/XYZ") return "xy";
    if (kind == "/FitH" || kind == "/FitBH") return "y";
    if (kind == "/FitV" || kind == "/FitBV") return "x";
    return kind == "/FitR" ? "xyxy" : "";
}

QPDFObjectHandle find_named(QPDF& pdf, QPDFObjectHandle name) {
    QPDFObjectHandle root = pdf.getRoot();
    if (name.isName()) {
        QPDFObjectHandle names = root.getKey("/Dests");
        return names.isDictionary() ? names.getKey(name.getName()) : QPDFObjectHandle::newNull();
    }
    QPDFObjectHandle names = root.getKey("/Names");
    QPDFObjectHandle tree = names.isDictionary() ? names.getKey("/Dests") : QPDFObjectHandle::newNull();
    QPDFObjectHandle found = QPDFObjectHandle::newNull();
    if (tree.isDictionary()) QPDFNameTreeObjectHelper(tree, pdf).findObject(name.getUTF8Value(), found);
    return found;
}

}  // namespace

LinkTargets::LinkTargets(std::vector<PlacedPage>& pages) {
    for (PlacedPage& placed : pages)
        if (placed.source)
            pages_[placed.source].try_emplace(placed.source->pages()[placed.source_index].getObjGen(),
                                              &placed);
}

QPDFObjectHandle LinkTargets::find(SourcePdf& source, QPDFObjectHandle destination) const {
    const QPDFObjectHandle nowhere = QPDFObjectHandle::newNull();
    if (destination.isName() || destination.isString()) destination = find_named(source.pdf(), destination);
    if (destination.isDictionary()) destination = destination.getKey("/D");
    if (!destination.isArray() || destination.getArrayNItems() < 1) return nowhere;
    std::vector<QPDFObjectHandle> parts = destination.getArrayAsVector();
    QPDFObjectHandle page = parts[0];
    if (page.isInteger()) {  // meant for links into other files, but found within one
        const long long index = page.getIntValue();
        if (index < 0 || index >= static_cast<long long>(source.pages().size())) return nowhere;
        page = source.pages()[static_cast<std::size_t>(index)];
    }
    const auto of_source = pages_.find(&source);
    if (of_source == pages_.end()) return nowhere;
    const auto found = of_source->second.find(page.getObjGen());
    if (found == of_source->second.end()) return nowhere;

    const QPDFMatrix& moved = found->second->moved;
    std::vector<QPDFObjectHandle> result{found->second->page};
    const std::string kind = parts.size() > 1 && parts[1].isName() ? parts[1].getName() : "/Fit";
    result.push_back(QPDFObjectHandle::newName(kind));
    const std::string_view sides = coordinates_of(kind);
    for (std::size_t i = 2; i < std::min<std::size_t>(parts.size(), 6); ++i) {
        double value = 0;
        if (!parts[i].getValueAsNumber(value)) {
            result.push_back(nowhere);  // "as it is"
            continue;
        }
        const char side = i - 2 < sides.size() ? sides[i - 2] : '-';
        if (side == 'x') value = value * moved.a + moved.e;
        if (side == 'y') value = value * moved.d + moved.f;
        result.push_back(QPDFObjectHandle::newReal(value));
    }
    return QPDFObjectHandle::newArray(result);
}

QPDFObjectHandle LinkTargets::action(QPDF& output, SourcePdf& source, QPDFObjectHandle item) const {
    QPDFObjectHandle result = QPDFObjectHandle::newDictionary();
    QPDFObjectHandle action = item.getKey("/A");
    const bool goes = action.isDictionary() && action.getKey("/S").isNameAndEquals("/GoTo");
    if (goes || !action.isDictionary()) {
        QPDFObjectHandle target = find(source, goes ? action.getKey("/D") : item.getKey("/Dest"));
        if (!target.isNull()) result.replaceKey("/Dest", target);
    } else if (is_portable_action(action)) {
        QPDFObjectHandle alone = action.shallowCopy();
        alone.removeKey("/Next");
        result.replaceKey("/A", output.copyForeignObject(source.pdf().makeIndirectObject(alone)));
    }
    return result;
}

bool is_portable_action(QPDFObjectHandle action) {
    constexpr std::string_view portable[] = {"/URI", "/GoToR", "/Launch", "/Named", "/JavaScript"};
    if (!action.isDictionary()) return false;
    QPDFObjectHandle kind = action.getKey("/S");
    return kind.isName() && std::ranges::find(portable, kind.getName()) != std::end(portable);
}

}  // namespace lumora::pdf_ops
