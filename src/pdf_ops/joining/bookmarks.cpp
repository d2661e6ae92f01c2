#include "pdf_ops/joining/bookmarks.h"

#include <set>

namespace lumora::pdf_ops {
namespace {

constexpr int most_bookmark_levels = 50;  // no reader shows more

class BookmarkCopier {
  public:
    BookmarkCopier(QPDF& output, const LinkTargets& targets, const CoverTitle& cover)
        : output_(output), targets_(targets), cover_(cover) {}

    // The copies of `item` and of all that follow it on its level.
    std::vector<QPDFObjectHandle> copy_level(SourcePdf& source, QPDFObjectHandle item, int depth) {
        std::vector<QPDFObjectHandle> copies;
        // Damaged files chain their bookmarks to a circle.
        for (; item.isDictionary() && seen_.emplace(&source, item.getObjGen()).second;
             item = item.getKey("/Next")) {
            QPDFObjectHandle copy = targets_.action(output_, source, item);
            std::vector<QPDFObjectHandle> below;
            if (depth < most_bookmark_levels) below = copy_level(source, item.getKey("/First"), depth + 1);
            if (copy.getKeys().empty()) {
                // A heading that led to a page tells what stands there. Without the page it goes, and
                // what is below it moves up.
                const bool had_page = item.hasKey("/Dest") || item.hasKey("/A");
                if (had_page) copies.insert(copies.end(), below.begin(), below.end());
                if (had_page || below.empty()) continue;
            }
            QPDFObjectHandle title = item.getKey("/Title"), count = item.getKey("/Count");
            std::string text = title.isString() ? title.getUTF8Value() : "";
            text = cover_(text);
            copy.replaceKey("/Title", QPDFObjectHandle::newUnicodeString(text));
            if (QPDFObjectHandle style = item.getKey("/F"); style.isInteger())
                copy.replaceKey("/F", QPDFObjectHandle::newInteger(style.getIntValue()));
            copy = output_.makeIndirectObject(copy);
            link(copy, below, !(count.isInteger() && count.getIntValue() < 0));
            copies.push_back(copy);
        }
        return copies;
    }

    // Chains `items` below `parent`.
    static void link(QPDFObjectHandle parent, std::vector<QPDFObjectHandle>& items, bool open) {
        if (items.empty()) return;
        long long shown = static_cast<long long>(items.size());
        for (std::size_t i = 0; i < items.size(); ++i) {
            items[i].replaceKey("/Parent", parent);
            if (i > 0) items[i].replaceKey("/Prev", items[i - 1]);
            if (i + 1 < items.size()) items[i].replaceKey("/Next", items[i + 1]);
            QPDFObjectHandle below = items[i].getKey("/Count");
            if (below.isInteger()) shown += std::max(below.getIntValue(), 0LL);
        }
        parent.replaceKey("/First", items.front());
        parent.replaceKey("/Last", items.back());
        parent.replaceKey("/Count", QPDFObjectHandle::newInteger(open ? shown : -shown));
    }

  private:
    QPDF& output_;
    const LinkTargets& targets_;
    const CoverTitle& cover_;
    std::set<std::pair<SourcePdf*, QPDFObjGen>> seen_;
};

}  // namespace

void copy_bookmarks(QPDF& output, const std::vector<SourcePdf*>& sources, const LinkTargets& targets,
                    const CoverTitle& cover) {
    BookmarkCopier copier(output, targets, cover);
    std::vector<QPDFObjectHandle> items;
    for (SourcePdf* source : sources) {
        QPDFObjectHandle outlines = source->pdf().getRoot().getKey("/Outlines");
        if (!outlines.isDictionary()) continue;
        for (QPDFObjectHandle& item : copier.copy_level(*source, outlines.getKey("/First"), 0))
            items.push_back(item);
    }
    if (items.empty()) return;
    QPDFObjectHandle outlines = output.makeIndirectObject(QPDFObjectHandle::parse("<< /Type /Outlines >>"));
    BookmarkCopier::link(outlines, items, true);
    output.getRoot().replaceKey("/Outlines", outlines);
}

}  // namespace lumora::pdf_ops
