#pragma once

#include <optional>
#include <span>

#include "layout/page/body_context.h"

namespace lumora::layout {

// How wide a gap parts columns at this height. The two sides of a letterhead stand close.
[[nodiscard]] float least_column_gap(float top, const BodyContext& body, float usual);

// Lines that stand side by side over some height of the page.
struct TwoColumns {
    LineList all;
    LineList left;
    LineList right;
    float split_x = 0;
};

// The rows of a stretch that may have two columns. `next` is the first row behind it.
struct Stretch {
    LineList lines;
    float split_x = 0;
    bool is_signature = false;
    bool is_signed = false;      // whatever its words say: there is ink, or room for it above names
    bool ends_document = false;  // also at the head of a page, where a letterhead would stand
    std::size_t next = 0;
};

// "Nơi nhận:"
[[nodiscard]] bool names_recipients(const LineList& lines);

// "Ông: ...", "Địa chỉ: ..."
[[nodiscard]] bool is_entry(const LineView* line);

// "Nguyễn Văn An"
[[nodiscard]] bool is_name(const LineView* line);

// "GIÁO VIÊN CHỦ NHIỆM      HỌC SINH", room to sign, and names: whoever they are, they sign.
[[nodiscard]] bool stands_above_names(std::span<const Row> rows, std::size_t i, const BodyContext& body);

// Takes lines back from the end of `pending` that belong to the columns of row `first`.
[[nodiscard]] LineList take_back_pending(const Row& first, LineList& pending, const BodyContext& body);

[[nodiscard]] Stretch gather_stretch(std::span<const Row> rows, std::size_t first, LineList taken_back,
                                     const BodyContext& body);

// None when the lines don't stand side by side after all.
[[nodiscard]] std::optional<TwoColumns> split_stretch(const Stretch& stretch, const BodyContext& body);

}  // namespace lumora::layout
