#pragma once

#include <array>
#include <optional>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include "pdf_ops/fonts/overlay_font.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// The regular and the bold font of one output, each there once something is written with it.
class OverlayFonts {
  public:
    explicit OverlayFonts(QPDF& output) : output_(output) {}

    // A font with the object that pages refer to, and its name there.
    struct Face {
        OverlayFont font;
        QPDFObjectHandle object;
        const char* name;
    };
    [[nodiscard]] Result<Face*> get(bool bold);

    // Puts the letters used into the output. Nothing may be written afterwards.
    [[nodiscard]] Result<> embed();

  private:
    QPDF& output_;
    std::array<std::optional<Face>, 2> faces_;
};

}  // namespace lumora::pdf_ops
