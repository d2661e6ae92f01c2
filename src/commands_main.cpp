#include <cstdlib>

#include "automation/cli/entry.h"
#include "pdf_ops/helper_roles.h"
#include "platform/files.h"

// All commands.
int main(int argc, char** argv) {
    lumora::fill_standard_descriptors();
    lumora::pdf_ops::serve_as_pdf_helper(argc, argv);
    // All is written: taking the libraries down in good order would only cost time.
    std::_Exit(lumora::cli::run_program(argc, argv));
}
