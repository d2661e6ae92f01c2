#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "layout/model/blocks.h"

namespace lumora::docx {

// Whether a line was set in type, and is not a signature or the ring of a seal misread as one.
[[nodiscard]] bool is_print(const Line& line);

// Where someone signed in a column of a signature block, between the paragraphs `office` and `name`.
// `name` is one past the last paragraph when no name follows. What was read between the two is
// part of the picture.
struct SignaturePlace {
    std::size_t column = 0;
    std::size_t office = 0;
    std::size_t name = 0;
    Box region;                                    // of the ink, in page pixels
    std::vector<const layout::ImageBlock*> parts;  // seals and signatures that were found there
};

// Each column has its own: ink that reaches into the next one stays with the signer it is nearest to.
[[nodiscard]] std::vector<SignaturePlace> place_signatures(const layout::TwoColumnBlock& block,
                                                           std::span<const layout::PageBlock> blocks,
                                                           const Page& page);

// The room between the closing of a letter, "Sincerely yours,", and the name in the next block, or below a
// closing that ends the page. `closing` is its place in `blocks`. None where it is no closing, or where a
// picture stands in the room already.
[[nodiscard]] std::optional<Box> room_below_closing(std::span<const layout::PageBlock> blocks,
                                                    std::size_t closing);

// Pictures that belong to a signature block follow it, also where their ink begins above it.
void put_signatures_behind_their_block(std::vector<layout::PageBlock>& blocks, const Page& page);

}  // namespace lumora::docx
