#pragma once

#include "pdf_ops/compress/shrink_pdf.h"

namespace lumora::pdf_ops {

// shrink_pdf in a process of its own that can only read and answer: for files from anywhere. A file
// that fills its memory, hangs or breaks it gives an error here. Cancelling ends the process at once.
[[nodiscard]] Result<std::string> shrink_pdf_confined(std::string_view pdf,
                                                      const ImageRecompression& settings,
                                                      const std::atomic<bool>& cancel,
                                                      const CompressionProgress& progress);

// check_compressible in such a process.
[[nodiscard]] Result<> check_compressible_confined(std::string_view pdf, const std::atomic<bool>& cancel);

// To be called early in main(), like serve_as_pdf_worker: the process above is a copy of the program.
void serve_as_pdf_compressor(int argc, char** argv);

}  // namespace lumora::pdf_ops
