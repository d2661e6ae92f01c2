#include "render/pdf_text.h"

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace lumora {
namespace {

// What PDFium makes of a hyphen that ends a line.
constexpr char32_t line_end_hyphen = 2;

// How far apart two boxes lie, along x or y: text may run either way.
float gap(const Box& a, const Box& b) {
    return std::max({a.x0 - b.x1, b.x0 - a.x1, a.y0 - b.y1, b.y0 - a.y1});
}

class Grouping {
  public:
    void add(const PdfCharacter& character) {
        const auto& [code, box] = character;
        if (code == U'\r' || code == U'\n') return end_line();
        if (is_white_space(code)) return end_word();
        // Wider than the spaces of justified text: the next column.
        constexpr float widest_space = 1.5f;
        const float size = std::max({size_, box.width(), box.height()});
        if (size_ > 0 && gap(last_, box) > widest_space * size) end_line();
        word_.box = word_.text.empty() ? box : united(word_.box, box);
        append_utf8(word_.text, code == line_end_hyphen ? U'-' : code);
        last_ = box;
        size_ = size;
        if (code == line_end_hyphen) end_line();
    }

    std::vector<PdfLine> finish() {
        end_line();
        return std::move(lines_);
    }

  private:
    void end_word() {
        if (word_.text.empty()) return;
        word_.text = to_nfc(word_.text);
        line_.push_back(std::exchange(word_, {}));
    }
    void end_line() {
        end_word();
        if (!line_.empty()) lines_.push_back(std::exchange(line_, {}));
        size_ = 0;
    }

    std::vector<PdfLine> lines_;
    PdfLine line_;
    PdfWord word_;
    Box last_;
    float size_ = 0;  // the largest letter of the line
};

}  // namespace

std::vector<PdfLine> group_into_lines(std::span<const PdfCharacter> characters) {
    Grouping grouping;
    for (const PdfCharacter& character : characters) grouping.add(character);
    return grouping.finish();
}

}  // namespace lumora
