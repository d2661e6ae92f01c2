#pragma once

namespace lumora {

inline constexpr const char* pdf_daemon_switch = "--orvi-pdf-worker-daemon";
inline constexpr const char* pdf_once_switch = "--orvi-pdf-worker";

// Loads few libraries: a worker stands ready a tenth of a second sooner than as a copy of the editor.
inline constexpr const char* pdf_worker_program = "lumora_pdf_reader";

// To be called first in main(), before anything opens a file or starts a thread. When the
// program was started as a PDF worker, does that work and ends the process; else returns at
// once.
void serve_as_pdf_worker(int argc, char** argv);

}  // namespace lumora
