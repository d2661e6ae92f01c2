#pragma once

#include <vector>

#include "ocr/rows/leaders.h"

namespace lumora::ocr {

// Runs of dashes or stars that part texts or frame a word, each as one leader: "-----", "* * *", both
// sides of "---- HẾT ----". They are told by their shape and even distances, since they don't show the
// reader how high their line is. Dashed rules are none. `letter` is the usual height of the page's letters.
[[nodiscard]] Chains find_sign_runs(const std::vector<Blob>& blobs, const GrayImage& grey,
                                    const GrayImage& ink, int paper, int letter);

}  // namespace lumora::ocr
