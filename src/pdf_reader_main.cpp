#include "platform/files.h"
#include "render/pdf_worker.h"

// Serves the other programs of this folder, and nobody else.
int main(int argc, char** argv) {
    lumora::fill_standard_descriptors();
    lumora::serve_as_pdf_worker(argc, argv);
    return 1;
}
