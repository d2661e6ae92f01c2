#pragma once

#include <filesystem>

#include "base/result.h"
#include "render/pdf_request.h"
#include "render/pdfium.h"

namespace lumora {

// Opens the PDF, does one reading and closes it again. Both readers end here.
[[nodiscard]] Result<PdfAnswer> run_pdf_request(const Pdfium& pdfium, const std::filesystem::path& path,
                                                const PdfWorkerRequest& request);

// 1 to 32 pages that end within the first 5,000.
[[nodiscard]] Result<> check_text_range(std::uint32_t first, std::uint32_t count);

struct PixelSize {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    bool operator==(const PixelSize&) const = default;
};

[[nodiscard]] constexpr float most_page_pixels(float dpi) {
    return dpi <= 150 ? 8'300'000.0f : 36'000'000.0f;
}

// The picture's size for a page in points: smaller than `dpi` asks for when the page is huge.
[[nodiscard]] PixelSize rendered_page_size(float width, float height, float dpi);

// The indexes of the pages that classification looks at, ascending.
[[nodiscard]] std::vector<std::uint32_t> sampled_pages(std::uint32_t page_count);

}  // namespace lumora
