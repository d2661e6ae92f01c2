#include "pdf_ops/joining/layers.h"

#include <map>
#include <set>

namespace lumora::pdf_ops {
namespace {

using Layers = std::map<QPDFObjGen, QPDFObjectHandle>;  // in the output, by their originals

constexpr int most_layer_levels = 20;

std::vector<QPDFObjectHandle> items_of(QPDFObjectHandle array) {
    return array.isArray() ? array.getArrayAsVector() : std::vector<QPDFObjectHandle>();
}

// A list of layers without those that are gone. Lists in it show how readers group them; a text
// at the start of such a list is its heading.
std::vector<QPDFObjectHandle> used_items(QPDFObjectHandle array, const Layers& layers, int depth = 0) {
    std::vector<QPDFObjectHandle> result;
    bool any = false;
    for (QPDFObjectHandle& item : items_of(array)) {
        if (const auto layer = layers.find(item.getObjGen()); item.isIndirect() && layer != layers.end()) {
            result.push_back(layer->second);
            any = true;
        } else if (item.isString()) {
            result.push_back(QPDFObjectHandle::newString(item.getStringValue()));
        } else if (item.isArray() && depth < most_layer_levels) {
            const auto below = used_items(item, layers, depth + 1);
            if (!below.empty()) result.push_back(QPDFObjectHandle::newArray(below));
            any |= !below.empty();
        }
    }
    return any ? result : std::vector<QPDFObjectHandle>();
}

class LayerSettings {
  public:
    void add(QPDFObjectHandle settings, const Layers& layers) {
        for (const auto& [_, layer] : layers) all_.push_back(layer);
        const bool off_by_default = settings.getKey("/BaseState").isNameAndEquals("/OFF");
        std::set<QPDFObjGen> on;
        for (QPDFObjectHandle& layer : items_of(settings.getKey("/ON"))) on.insert(layer.getObjGen());
        if (off_by_default) {
            for (const auto& [original, layer] : layers)
                if (!on.contains(original)) off_.push_back(layer);
        } else {
            append(off_, used_items(settings.getKey("/OFF"), layers));
        }
        append(order_, used_items(settings.getKey("/Order"), layers));
        append(locked_, used_items(settings.getKey("/Locked"), layers));
        append(groups_, used_items(settings.getKey("/RBGroups"), layers));
        // What is shown on screens, in print or in exports only.
        for (QPDFObjectHandle& usage : items_of(settings.getKey("/AS"))) {
            if (!usage.isDictionary() || !usage.getKey("/Event").isName()) continue;
            const auto affected = used_items(usage.getKey("/OCGs"), layers);
            if (affected.empty()) continue;
            QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
            copy.replaceKey("/Event", QPDFObjectHandle::newName(usage.getKey("/Event").getName()));
            std::vector<QPDFObjectHandle> categories;
            for (QPDFObjectHandle& category : items_of(usage.getKey("/Category")))
                if (category.isName()) categories.push_back(QPDFObjectHandle::newName(category.getName()));
            copy.replaceKey("/Category", QPDFObjectHandle::newArray(categories));
            copy.replaceKey("/OCGs", QPDFObjectHandle::newArray(affected));
            usages_.push_back(copy);
        }
    }

    [[nodiscard]] bool empty() const { return all_.empty(); }

    [[nodiscard]] QPDFObjectHandle properties() const {
        QPDFObjectHandle settings = QPDFObjectHandle::newDictionary();
        settings.replaceKey("/OFF", QPDFObjectHandle::newArray(off_));
        settings.replaceKey("/Order", QPDFObjectHandle::newArray(order_));
        settings.replaceKey("/Locked", QPDFObjectHandle::newArray(locked_));
        settings.replaceKey("/RBGroups", QPDFObjectHandle::newArray(groups_));
        settings.replaceKey("/AS", QPDFObjectHandle::newArray(usages_));
        QPDFObjectHandle properties = QPDFObjectHandle::newDictionary();
        properties.replaceKey("/OCGs", QPDFObjectHandle::newArray(all_));
        properties.replaceKey("/D", settings);
        return properties;
    }

  private:
    static void append(std::vector<QPDFObjectHandle>& to, const std::vector<QPDFObjectHandle>& items) {
        to.insert(to.end(), items.begin(), items.end());
    }

    std::vector<QPDFObjectHandle> all_, off_, order_, locked_, groups_, usages_;
};

}  // namespace

void copy_layers(QPDF& output, const std::vector<SourcePdf*>& sources) {
    std::optional<std::set<QPDFObjGen>> used;  // in the output; a look at all objects, so only if need be
    LayerSettings settings;
    for (SourcePdf* source : sources) {
        QPDFObjectHandle properties = source->pdf().getRoot().getKey("/OCProperties");
        if (!properties.isDictionary()) continue;
        if (!used) {
            used.emplace();
            for (QPDFObjectHandle& object : output.getAllObjects())
                if (object.isDictionaryOfType("/OCG")) used->insert(object.getObjGen());
        }
        Layers layers;
        for (QPDFObjectHandle& layer : items_of(properties.getKey("/OCGs"))) {
            if (!layer.isIndirect() || !layer.isDictionary()) continue;
            QPDFObjectHandle copy = output.copyForeignObject(layer);  // the one that the pages have
            if (used->contains(copy.getObjGen())) layers[layer.getObjGen()] = copy;
        }
        QPDFObjectHandle defaults = properties.getKey("/D");
        settings.add(defaults.isDictionary() ? defaults : QPDFObjectHandle::newDictionary(), layers);
    }
    if (!settings.empty()) output.getRoot().replaceKey("/OCProperties", settings.properties());
}

}  // namespace lumora::pdf_ops
