#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <set>

#include "pdf_ops/joining/content_scan.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// Many files list the pictures and fonts of all pages on every page. This finds what is drawn.
class ResourcePruner {
  public:
    // A copy of the page's resources without what its operators never name. Resources of pictures
    // and patterns that it draws are pruned in place: they depend on nothing else.
    [[nodiscard]] QPDFObjectHandle prune(QPDFObjectHandle resources, QPDFObjectHandle contents);

  private:
    QPDFObjectHandle keep_named(QPDFObjectHandle resources, ContentUse use, int depth);
    void prune_stream(QPDFObjectHandle stream, int depth);
    void visit(QPDFObjectHandle entry, int depth);

    std::set<QPDFObjGen> pruned_;
};

// Adds what one stream, or each of a list of streams, uses.
void scan_streams(QPDFObjectHandle streams, ContentUse& use);

}  // namespace lumora::pdf_ops
