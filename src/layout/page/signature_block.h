#pragma once

#include <span>

#include "layout/lines/row_geometry.h"
#include "layout/page/body_context.h"
#include "layout/page/column_gathering.h"

namespace lumora::layout {

// Those who sign beside each other, or one signer beside the list of recipients.
[[nodiscard]] TwoColumnBlock make_signature_block(const TwoColumns& columns, float top,
                                                  const BodyContext& body);

// Date, office and name of one person, centred below each other in the right half of the page with
// room for the signature. Takes them from row `first` on as a block, after what is pending, and
// returns the first row that it did not take.
[[nodiscard]] std::size_t take_lone_signer(std::span<const Row> rows, std::size_t first, LineList& pending,
                                           const BodyContext& body);

}  // namespace lumora::layout
