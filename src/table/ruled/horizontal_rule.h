#pragma once

namespace lumora::table {

// A long horizontal rule on a page, in page pixels.
struct HorizontalRuleSpan {
    float y = 0;
    float x0 = 0;
    float x1 = 0;
    bool operator==(const HorizontalRuleSpan&) const = default;
};

}  // namespace lumora::table
