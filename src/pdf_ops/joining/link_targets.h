#pragma once

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <vector>

#include "pdf_ops/joining/placed_page.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// Where links and bookmarks of the sources lead in the output.
class LinkTargets {
  public:
    explicit LinkTargets(std::vector<PlacedPage>& pages);

    // A destination of the source in any of its forms, for the output; null when its page is not
    // there. Of a page that is there twice the first counts.
    [[nodiscard]] QPDFObjectHandle find(SourcePdf& source, QPDFObjectHandle destination) const;

    // What a link or bookmark does in the output: a dictionary with /Dest or /A, empty when
    // that leads nowhere any more.
    [[nodiscard]] QPDFObjectHandle action(QPDF& output, SourcePdf& source, QPDFObjectHandle item) const;

  private:
    std::map<SourcePdf*, std::map<QPDFObjGen, PlacedPage*>> pages_;
};

// Whether an action means the same in another file. Those that name fields or other objects of
// their own file would take these along.
[[nodiscard]] bool is_portable_action(QPDFObjectHandle action);

}  // namespace lumora::pdf_ops
