#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

#include "base/image.h"
#include "base/result.h"
#include "render/pdf_request.h"
#include "store/records.h"

namespace lumora {

// Reads PDF files: page counts, classes, pictures of pages, text with positions. Every call
// blocks until the answer is there and may come from any thread. Page indexes start at 0;
// files have at most 5,000 pages. Links in `path` are followed.
class PdfReader {
  public:
    virtual ~PdfReader() = default;

    // Gets ready before the first request comes.
    virtual void start_ahead() {}

    // The page as shown (turned and cropped, with its annotations) on white, at `dpi` from 36
    // to 600. Huge pages come smaller: at most 8.3 million pixels up to 150 dpi, else 36 million.
    [[nodiscard]] Result<RgbImage> render_pdf_page(const std::filesystem::path& path, std::uint32_t page,
                                                   float dpi);

    [[nodiscard]] Result<std::uint32_t> count_pdf_pages(const std::filesystem::path& path);

    // One for each page.
    [[nodiscard]] Result<std::vector<PdfPageSize>> read_pdf_page_sizes(const std::filesystem::path& path);

    // Looks at 16 pages at most; the others count as scans when the file is mixed.
    [[nodiscard]] Result<PdfClassification> classify_pdf_content(const std::filesystem::path& path);

    // Lines of text, cut where a new column begins, with their boxes on the page as shown.
    [[nodiscard]] Result<std::vector<PdfTextSpan>> extract_pdf_page_text(const std::filesystem::path& path,
                                                                         std::uint32_t page);

    // The words of each of those lines, every one with its own box: to cover or mark a part of a line.
    [[nodiscard]] Result<std::vector<std::vector<PdfTextSpan>>> extract_pdf_page_words(
        const std::filesystem::path& path, std::uint32_t page);

    // What extract_pdf_page_words leaves out.
    [[nodiscard]] Result<PdfPageExtras> read_pdf_page_extras(const std::filesystem::path& path,
                                                             std::uint32_t page);

    // The words of 1 to 32 pages, each as high as its line. One list a page; that of a page that cannot be
    // read is empty.
    [[nodiscard]] Result<std::vector<std::vector<PdfTextSpan>>> extract_pdf_range_words(
        const std::filesystem::path& path, std::uint32_t first, std::uint32_t count);

  private:
    // Gives the alternative of PdfAnswer that belongs to the kind of the request.
    virtual Result<PdfAnswer> run(const std::filesystem::path& path, const PdfWorkerRequest& request) = 0;

    template <typename T>
    Result<T> ask(const std::filesystem::path& path, const PdfWorkerRequest& request);
};

// Two processes without any right to write, started when first needed and again after
// a broken file has ended one. Two readings run at once; each takes at most 90 seconds.
[[nodiscard]] PdfReader& isolated_pdf_reader();

}  // namespace lumora
