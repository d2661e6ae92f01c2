#pragma once

namespace lumora {

inline constexpr const char* pdf_daemon_switch = "--orvi-pdf-worker-daemon";
inline constexpr const char* pdf_once_switch = "--orvi-pdf-worker";

// To be called first in main(), before anything opens a file or starts a thread. When the
// program was started as a PDF worker, does that work and ends the process; else returns at
// once. Every program that reads PDFs through isolated_pdf_reader() needs this call, as the
// workers are copies of it.
void serve_as_pdf_worker(int argc, char** argv);

}  // namespace lumora
