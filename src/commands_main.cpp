#include "automation/cli/entry.h"
#include "pdf_ops/helper_roles.h"
#include "platform/files.h"

// All commands.
int main(int argc, char** argv) {
    lumora::fill_standard_descriptors();
    lumora::pdf_ops::serve_as_pdf_helper(argc, argv);
    return lumora::cli::run_program(argc, argv);
}
