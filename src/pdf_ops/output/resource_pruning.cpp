#include "pdf_ops/output/resource_pruning.h"

#include <qpdf/QPDFExc.hh>
#include <vector>

namespace lumora::pdf_ops {
namespace {

constexpr int max_depth = 30;

constexpr const char* categories[] = {"/XObject", "/Font",       "/Pattern",   "/ExtGState",
                                      "/Shading", "/ColorSpace", "/Properties"};

// What draws without resources of its own uses those around it.
void scan_dependent(QPDFObjectHandle entry, ContentUse& use) {
    if (entry.isStream() && entry.getDict().getKey("/Resources").isNull() &&
        (entry.getDict().getKey("/Subtype").isNameAndEquals("/Form") ||
         entry.getDict().hasKey("/PatternType")))
        scan_streams(entry, use);
    if (entry.isDictionary() && entry.getKey("/Subtype").isNameAndEquals("/Type3") &&
        entry.getKey("/Resources").isNull() && entry.getKey("/CharProcs").isDictionary())
        for (auto& [_, letter] : entry.getKey("/CharProcs").getDictAsMap()) scan_streams(letter, use);
}

}  // namespace

void scan_streams(QPDFObjectHandle streams, ContentUse& use) {
    for (QPDFObjectHandle& stream : streams.isArray() ? streams.getArrayAsVector() : std::vector{streams}) {
        if (!stream.isStream()) continue;
        const auto data = stream.getStreamData();
        scan_content({reinterpret_cast<const char*>(data->getBuffer()), data->getSize()}, use);
    }
}

QPDFObjectHandle ResourcePruner::prune(QPDFObjectHandle resources, QPDFObjectHandle contents) {
    if (!resources.isDictionary()) return resources;
    try {
        ContentUse use;
        scan_streams(contents, use);
        return keep_named(resources, std::move(use), 0);
    } catch (const QPDFExc&) {
        return resources;  // packed in a way that only readers of pages know
    }
}

QPDFObjectHandle ResourcePruner::keep_named(QPDFObjectHandle resources, ContentUse use, int depth) {
    QPDFObjectHandle result = resources.shallowCopy();
    std::set<std::string> followed;
    for (bool found_more = true; found_more;) {
        found_more = false;
        for (const char* category : categories) {
            QPDFObjectHandle entries = resources.getKey(category);
            if (!entries.isDictionary()) continue;
            QPDFObjectHandle kept = QPDFObjectHandle::newDictionary();
            for (auto& [name, entry] : entries.getDictAsMap()) {
                // Colour spaces called /Default... hold without being named.
                if (!use.names.contains(name) && !name.starts_with("/Default")) continue;
                kept.replaceKey(name, entry);
                if (!followed.insert(category + name).second) continue;
                const std::size_t known = use.names.size();
                scan_dependent(entry, use);
                found_more |= use.names.size() > known;
                visit(entry, depth);
            }
            result.replaceKey(category, kept);
        }
    }
    return result;
}

void ResourcePruner::visit(QPDFObjectHandle entry, int depth) {
    if (entry.isStream()) prune_stream(entry, depth);
    if (!entry.isDictionary()) return;
    if (QPDFObjectHandle mask = entry.getKey("/SMask"); mask.isDictionary())
        prune_stream(mask.getKey("/G"), depth);
}

void ResourcePruner::prune_stream(QPDFObjectHandle stream, int depth) {
    if (!stream.isStream() || depth >= max_depth || !pruned_.insert(stream.getObjGen()).second) return;
    QPDFObjectHandle entries = stream.getDict(), resources = entries.getKey("/Resources");
    if (!resources.isDictionary()) return;
    ContentUse use;
    scan_streams(stream, use);
    entries.replaceKey("/Resources", keep_named(resources, std::move(use), depth + 1));
}

}  // namespace lumora::pdf_ops
