#pragma once

namespace lumora::pdf_ops {

// To be called first in main(), before anything opens a file or starts a thread: PDFs are
// written and compressed in processes without rights, which are copies of the running program. In
// such a copy this does its work and ends the process; else it returns at once.
void serve_as_pdf_helper(int argc, char** argv);

}  // namespace lumora::pdf_ops
