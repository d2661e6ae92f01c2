#pragma once

#include "pdf_ops/output/assemble.h"
#include "platform/output_file.h"

namespace lumora::pdf_ops {

// assemble_pdf in a process of its own, which can change nothing: the sources may be hostile. It
// is ended when it takes too long, or when `go_on`, which is asked several times a second, gives an error.
// What `write` got before an error is of no use.
[[nodiscard]] Result<> assemble_pdf_apart(const OutputJob& job, const std::function<Result<>()>& go_on,
                                          const WritePiece& write);

// To be called first in main(), as serve_as_pdf_worker is: does the work of that process.
void serve_as_pdf_writer(int argc, char** argv);

}  // namespace lumora::pdf_ops
