#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

struct hb_font_t;

namespace lumora::pdf_ops {

// A TrueType font for the text that users lay over pages. It remembers what was written with it, so
// that the output gets those letters and no others. All text is taken in composed form (NFC).
class OverlayFont {
  public:
    // The first usable font of a list: the program's own in assets/fonts/, then those of the
    // system. Without a bold one the regular one stands in.
    [[nodiscard]] static Result<OverlayFont> load(bool bold);

    // The width of a line of text in points.
    [[nodiscard]] float measure_text_width(std::string_view text, float size) const;

    // The lines of a text in a box. Always broken at line feeds; with `wrap` also between words,
    // and within a word that is wider than the box.
    [[nodiscard]] std::vector<std::string> wrap_overlay_text(std::string_view text, float width, float size,
                                                             bool wrap) const;

    // A hexadecimal PDF string of glyph numbers, two bytes each.
    [[nodiscard]] std::string encode_text_as_glyph_ids(std::string_view text);

    struct Glyph {
        char32_t character = 0;  // the first of those that it stands for
        int width = 0;           // thousandths of the font size, as all measures here
    };
    struct Subset {
        std::string font_file;  // keeps the numbers of the glyphs
        std::map<std::uint16_t, Glyph> glyphs;
        std::array<int, 4> font_box{};
        int ascent = 0;
        int descent = 0;
    };
    [[nodiscard]] Result<Subset> subset_truetype_font() const;

  private:
    explicit OverlayFont(hb_font_t* font);
    [[nodiscard]] std::uint32_t glyph_of(char32_t character) const;
    [[nodiscard]] float advance(std::uint32_t glyph) const;  // of the font size

    std::unique_ptr<hb_font_t, void (*)(hb_font_t*)> font_;
    std::map<std::uint16_t, Glyph> used_;
};

}  // namespace lumora::pdf_ops
