#pragma once

#include "gui/state/documents.h"
#include "gui/state/editor_services.h"
#include "pdf_ops/clean/page_scope.h"

// How the shown document is written: its watermark, page numbers and paper. Each change is one step to
// undo.
namespace lumora::gui {

// What a dialog starts from: the document's own settings, or usual ones that are switched off.
struct PageDecorationSettings {
    WatermarkConfig watermark;
    PageNumberConfig page_numbers;
};
[[nodiscard]] PageDecorationSettings watermark_settings(const Documents& documents);

// False when nothing changed. What is switched off is taken out of the document.
bool apply_watermark_page_numbers(EditorServices& services, Documents& documents,
                                  const PageDecorationSettings& settings);

// Gives the number of pages meant; 0 when all had that paper.
std::size_t set_page_fit_mode(EditorServices& services, Documents& documents, pdf_ops::PageScope scope,
                              PageFitMode mode);

}  // namespace lumora::gui
