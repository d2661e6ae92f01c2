#pragma once

#include <string_view>

namespace lumora {

// Whether a line's text is what recognition makes of a round stamp: broken pieces of the
// text along its ring. `x` and `y` are the line's left and top edge in page pixels.
//
// Meant for weak lines that lie on a seal: in the lower right part of a page every text
// of up to four bytes that is not a number counts as garble.
[[nodiscard]] bool is_seal_stamp_garble(std::string_view text, float x, float y, float page_width,
                                        float page_height);

}  // namespace lumora
