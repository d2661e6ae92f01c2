#include "pdf_ops/helper_roles.h"

#include "pdf_ops/compress/confined_compression.h"
#include "pdf_ops/output/writer_process.h"
#include "render/pdf_worker.h"

namespace lumora::pdf_ops {

void serve_as_pdf_helper(int argc, char** argv) {
    serve_as_pdf_worker(argc, argv);
    serve_as_pdf_writer(argc, argv);
    serve_as_pdf_compressor(argc, argv);
}

}  // namespace lumora::pdf_ops
