#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "base/result.h"
#include "onnx_env/session.h"

namespace lumora::ocr {

struct Form {
    char32_t character = 0;
    float chance = 0;  // 0 to 1
};

struct Letter {
    char32_t character = 0;
    float x = 0;              // its middle, in pixels of the picture
    float confidence = 0;     // 0 to 1, as the model sees it
    std::vector<Form> forms;  // the same letter with other marks, where it may be that
    bool by_hand = false;     // a digit that was filled in
};

[[nodiscard]] std::string text_of(std::span<const Letter> letters);

// A text laid over the picture of a line.
struct Fit {
    std::vector<Letter> letters;  // each as sure as the model sees it at its best place
    double likelihood = 0;        // logarithm of the chance of the text
};

// Turns the picture of one line into letters, blanks among them.
//
// Letters come out at the right size only when the picture reaches from 1.5 to -0.4 heights
// of a capital letter around the baseline, whatever the ink, without margins at the sides.
class LineReader {
  public:
    // One for all engines of the process; any number of threads may read with it at once.
    [[nodiscard]] static Result<std::shared_ptr<const LineReader>> shared();

    // Beyond the edge of the page stands `paper`, its blank level.
    [[nodiscard]] Result<std::vector<Letter>> read(const GrayImage& page, PixelRect line, int paper) const;

    // Where the letters of some texts would stand in the picture of one line, and how much speaks for each.
    [[nodiscard]] Result<std::vector<Fit>> fit(const GrayImage& page, PixelRect line, int paper,
                                               std::span<const std::u32string> texts) const;

  private:
    LineReader(OnnxSession session, std::u32string letters, std::u32string bases)
        : session_(std::move(session)), letters_(std::move(letters)), bases_(std::move(bases)) {}

    // Of each letter, behind that of none, at each place of a line.
    [[nodiscard]] Result<std::vector<float>> chances(const GrayImage& page, PixelRect line, int paper) const;

    [[nodiscard]] Fit fit(std::span<const float> chances, double scale, std::u32string_view text) const;

    // `chances`: of each letter at each place of a line; `scale`: how much its picture was enlarged.
    [[nodiscard]] std::vector<Letter> to_letters(std::span<const float> chances, double scale) const;

    OnnxSession session_;
    std::u32string letters_;
    std::u32string bases_;  // the same in lower case, without marks
};

}  // namespace lumora::ocr
