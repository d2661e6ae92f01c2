#pragma once

#include <set>
#include <string>
#include <string_view>

namespace lumora::pdf_ops {

// What a stream of drawing operators uses, read without running it.
struct ContentUse {
    std::set<std::string, std::less<>> names;  // with their slash, as keys of dictionaries are written
    int open_saves = 0;                        // graphics states saved and not restored; may be negative
    int extra_restores = 0;                    // restored without having been saved
};

// Adds to `use`, so that the pieces of one page can follow each other.
void scan_content(std::string_view content, ContentUse& use);

}  // namespace lumora::pdf_ops
