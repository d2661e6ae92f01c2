#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "layout/lines/line_view.h"
#include "layout/paragraphs/paragraph.h"

// What all kinds of paragraphs measure by. Distances are in page pixels.
namespace lumora::layout {

// The text regions of a page, found by a line's centre.
class TextRegions {
  public:
    explicit TextRegions(const PageFrame& page);

    struct Place {
        std::optional<LayoutRole> role;     // of the best Title, Heading, Header or Footer region
        std::optional<std::size_t> region;  // the best text region of any kind
        std::optional<LayoutRole> region_role;
    };
    [[nodiscard]] Place place_of(const Box& line) const;

  private:
    struct Entry {
        Box box;
        LayoutRole role;
        float score;
    };
    std::vector<Entry> entries_;
};

struct ParagraphMeasures {
    ParagraphMeasures(std::span<const LineView* const> lines, const PageFrame& page,
                      const SynthesisContext& context);

    float line_height = 12;    // median of these lines, at least 12
    float body_height = 10;    // of the page's body text
    float width = 0;           // of the page, or of the column
    float left = 0;            // where lines without indent begin
    float right = 0;           // where full lines end
    float justified_from = 0;  // lines that reach this far right fill the width
    float twips_per_px = 0;
    float extra_gap = 0;  // between lines, see SynthesisContext

    [[nodiscard]] float indent_step() const { return 0.8f * line_height; }  // the least that counts as one
    [[nodiscard]] float indent_limit() const { return 0.25f * width; }

    // To the nearest 60 twips; 0 for a distance below 0.
    [[nodiscard]] std::uint64_t twips(float distance, std::uint64_t most) const;

    // Justified when a line other than the last fills the width.
    [[nodiscard]] Alignment alignment(std::span<const LineView* const> lines) const;
};

}  // namespace lumora::layout
