#pragma once

#include "base/task.h"
#include "pdf_ops/joining/writer_channel.h"
#include "pdf_ops/output/assemble.h"

namespace lumora::pdf_ops {

// assemble_pdf in a process of its own; see receive_pdf.
[[nodiscard]] Result<WrittenPdf> assemble_pdf_apart(const OutputJob& job,
                                                    const std::function<Result<>()>& go_on,
                                                    const WritePiece& write);
// The same for a small output.
[[nodiscard]] Result<std::string> assemble_pdf_apart(const OutputJob& job, const Task& task);

// To be called first in main(), as serve_as_pdf_worker is: does the work of that process.
void serve_as_pdf_writer(int argc, char** argv);

}  // namespace lumora::pdf_ops
