#include "pdf_ops/joining/font_files.h"

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>

namespace lumora::pdf_ops {

void share_font_files(QPDF& output) {
    std::map<std::string, QPDFObjectHandle> files;  // by how they are packed, and their bytes
    for (QPDFObjectHandle& object : output.getAllObjects()) {
        if (!object.isDictionary() || !object.getKey("/Type").isNameAndEquals("/FontDescriptor")) continue;
        for (const char* key : {"/FontFile", "/FontFile2", "/FontFile3"}) {
            QPDFObjectHandle file = object.getKey(key);
            if (!file.isStream()) continue;
            const auto bytes = file.getRawStreamData();
            std::string content = file.getDict().unparse();
            content.append(reinterpret_cast<const char*>(bytes->getBuffer()), bytes->getSize());
            object.replaceKey(key, files.try_emplace(std::move(content), file).first->second);
        }
    }
}

}  // namespace lumora::pdf_ops
