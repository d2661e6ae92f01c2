#pragma once

#include <cstdint>
#include <optional>

namespace lumora::document {

// In twips (1/20 point).
struct Margins {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;
    bool operator==(const Margins&) const = default;
};

// What the Word export is told about the paper of one page.
struct PageGeometry {
    std::optional<Margins> margins;
    std::uint32_t width = 11906;  // twips
    std::uint32_t height = 16838;
    bool image_page = false;        // written as one picture of the whole page
    bool follows_previous = false;  // its source page comes right after that of the page before
    bool scanned = false;           // the source page has no text of its own
    std::size_t part = 0;           // a new one counts its pages from 1 again, as the annex of a letter
    bool operator==(const PageGeometry&) const = default;
};

}  // namespace lumora::document
