#include "recognition/formulas.h"

#include <algorithm>
#include <optional>

#include "base/numbers.h"
#include "base/text.h"
#include "preprocess/blobs.h"
#include "preprocess/page_sketch.h"

namespace lumora::recognition {
namespace {

using preprocess::Blob;

Box box_of(const Blob& blob) {
    return {static_cast<float>(blob.left), static_cast<float>(blob.top), static_cast<float>(blob.right),
            static_cast<float>(blob.bottom)};
}

// Pieces of ink, from top to bottom.
class Print {
  public:
    explicit Print(const GrayImage& page)
        : blobs_(preprocess::find_blobs(preprocess::find_ink(page, preprocess::text_contrast(page)))) {
        std::ranges::stable_sort(blobs_, {}, &Blob::top);
        std::vector<int> heights;
        for (const Blob& blob : blobs_)
            if (blob.height() > 7 && blob.height() < 150 && blob.width() < 2 * blob.height())
                heights.push_back(blob.height());
        letter_ = static_cast<float>(percentile(std::move(heights), 0.5));
    }

    // With what stands right above and below it; none for a rule below words and for any other piece.
    [[nodiscard]] std::optional<Box> fraction_at(const Blob& bar) const {
        const float width = static_cast<float>(bar.width()), height = static_cast<float>(bar.height());
        if (width < 0.7f * letter_ || width > 12 * letter_ || width < 3 * height || height > 0.3f * letter_ ||
            4 * bar.area < 3 * bar.width() * bar.height())
            return std::nullopt;
        const Box own = box_of(bar);
        const float close = 0.65f * letter_;
        const float left = own.x0 - letter_, right = own.x1 + letter_;
        const auto above = letters_in({left, own.y0 - 2 * letter_, right, own.y0}, own.y0 - close, own.y0);
        const auto below = letters_in({left, own.y1, right, own.y1 + 2 * letter_}, own.y1, own.y1 + close);
        if (!above || !below) return std::nullopt;
        const Box all = united(united(*above, own), *below);
        return all.height() < 5 * letter_ && all.width() < width + 0.8f * letter_ ? std::optional(all)
                                                                                  : std::nullopt;
    }

    // With all ink beside it.
    [[nodiscard]] Box row_around(Box box) const {
        for (bool grown = true; grown;) {
            grown = false;
            for (const Box& other : near({box.x0 - 2 * letter_, box.y0, box.x1 + 2 * letter_, box.y1})) {
                const Box all = united(box, other);
                if (all == box || other.height() > 5 * letter_) continue;
                box = all;
                grown = true;
            }
        }
        return box;
    }

    [[nodiscard]] const std::vector<Blob>& blobs() const { return blobs_; }

  private:
    // Letters and signs with their middle in the box.
    [[nodiscard]] std::vector<Box> near(const Box& box) const {
        std::vector<Box> found;
        const float reach = 6 * letter_;  // of the highest one
        auto blob = std::ranges::lower_bound(blobs_, static_cast<int>(box.y0 - reach), {}, &Blob::top);
        for (; blob != blobs_.end() && static_cast<float>(blob->top) < box.y1; ++blob)
            if (const Box own = box_of(*blob); box.contains(own.center())) found.push_back(own);
        return found;
    }

    // Their common box, when any of them reaches into the heights given.
    [[nodiscard]] std::optional<Box> letters_in(const Box& place, float top, float bottom) const {
        std::optional<Box> all;
        for (const Box& letter : near(place))
            if (letter.height() > 0.4f * letter_) all = all ? united(*all, letter) : letter;
        return all && shared_length(all->y0, all->y1, top, bottom) > 0 ? all : std::nullopt;
    }

    std::vector<Blob> blobs_;
    float letter_ = 0;  // usual height
};

bool has_words(const Line& line) {
    constexpr std::size_t shortest = 4;
    return std::ranges::any_of(split_words(line.text), [](std::string_view word) {
        return count_letters(word) >= shortest && count_letters(word) == count_characters(word);
    });
}

}  // namespace

std::vector<Box> find_formulas(const GrayImage& page, std::span<const Line> lines) {
    std::vector<Box> formulas;
    if (std::ranges::none_of(lines, [](const Line& line) { return line.text.contains('='); }))
        return formulas;
    const Print print(page);
    for (const Blob& bar : print.blobs()) {
        const auto fraction = print.fraction_at(bar);
        if (!fraction || std::ranges::any_of(
                             formulas, [&](const Box& known) { return known.contains(fraction->center()); }))
            continue;
        const Box formula = print.row_around(*fraction);
        const bool in_text = std::ranges::any_of(lines, [&](const Line& line) {
            return has_words(line) && shared_area(polygon_box(line.polygon), formula) > 0;
        });
        if (!in_text) formulas.push_back(formula);
    }
    return formulas;
}

}  // namespace lumora::recognition
