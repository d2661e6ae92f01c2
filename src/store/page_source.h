#pragma once

#include <cstdint>
#include <filesystem>

namespace lumora {

// Where a page comes from: a page of a PDF, or a picture file.
struct PageSource {
    std::filesystem::path path;
    std::uint64_t page_index = 0;  // from 0; of pictures only a TIFF has more than one
    bool is_pdf_page = false;
    bool operator==(const PageSource&) const = default;
};

}  // namespace lumora
