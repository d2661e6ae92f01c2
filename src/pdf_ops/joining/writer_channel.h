#pragma once

#include <functional>

#include "pdf_ops/joining/written_pdf.h"
#include "platform/helper_process.h"
#include "platform/output_file.h"

// Between a process that writes a PDF and the one that keeps it. The writer can change nothing: the sources
// may be hostile.
namespace lumora::pdf_ops {

// In the process that writes: gives up all rights, does the work, whose output goes to the other side, and
// ends the process.
[[noreturn]] void write_confined(const std::function<Result<WrittenPdf>(const WriteOutput&)>& work);

// In the other one, for a file of so many pages, which may not take for ever. `go_on` is asked several times
// a second; its error ends the work and comes back. What `write` got before an error is of no use.
[[nodiscard]] Result<WrittenPdf> receive_pdf(HelperProcess& process, std::size_t pages,
                                             const std::function<Result<>()>& go_on, const WritePiece& write);

}  // namespace lumora::pdf_ops
