#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "base/result.h"
#include "pdf_ops/compress/shrink_pdf.h"
#include "render/pdf_reader.h"
#include "store/page_slots.h"

// Compression of a document as the user arranged it. Nothing is written to the disk.
namespace lumora::pdf_ops {

struct CompressionOutcome {
    std::string pdf_bytes;  // never larger than the baseline
    std::string document_name;
    std::uint64_t baseline_size = 0;  // of the source file, or of the document written without compression
    std::uint64_t page_total = 0;
    std::vector<std::string> notes = {};  // see WrittenPdf
};

// A document that still is its source file starts from that file, any other one from the PDF that it
// would be written as. `reader` draws pages with redactions.
[[nodiscard]] Result<CompressionOutcome> compress_pdf_interactive(const PageDocument& document,
                                                                  const ImageRecompression& settings,
                                                                  const std::atomic<bool>& cancel,
                                                                  const CompressionProgress& progress,
                                                                  PdfReader& reader = isolated_pdf_reader());

// The same for a run that nobody watches. It also takes signed documents, whose copies are not signed any
// more: the notes say so. `redacts` as in PageDecorations.
[[nodiscard]] Result<CompressionOutcome> compress_pdf_batch(const PageDocument& document,
                                                            const ImageRecompression& settings,
                                                            const std::atomic<bool>& cancel,
                                                            PdfReader& reader = isolated_pdf_reader(),
                                                            bool redacts = false);

// One page before and after, looking as it does in the whole document. A size asked for counts for
// the whole document and is left aside here.
struct SamplePagePdfs {
    std::string sample_pdf;
    std::string compressed_pdf;
};
[[nodiscard]] Result<SamplePagePdfs> compress_sample_page_pdf(const PageDocument& document, std::size_t page,
                                                              ImageRecompression settings,
                                                              const std::atomic<bool>& cancel,
                                                              PdfReader& reader = isolated_pdf_reader());

}  // namespace lumora::pdf_ops
