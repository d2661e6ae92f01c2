#include <memory>
#include <mutex>

#include "render/pdf_operations.h"
#include "render/pdf_reader.h"
#include "render/pdfium.h"

namespace lumora {
namespace {

// PDFium must not be entered twice at a time, so the callers take turns.
class InProcessPdfWorker : public PdfReader {
  public:
    explicit InProcessPdfWorker(const Pdfium& pdfium) : pdfium_(pdfium) {}

  private:
    Result<PdfAnswer> run(const std::filesystem::path& path, const PdfWorkerRequest& request) override {
        const std::lock_guard turn(turn_);
        return run_pdf_request(pdfium_, path, request);
    }

    Pdfium pdfium_;
    std::mutex turn_;
};

}  // namespace

Result<PdfReader*> get_inprocess_pdf_worker() {
    static std::mutex starting;
    static PdfReader* worker = nullptr;  // never destroyed, like the library
    const std::lock_guard guard(starting);
    if (!worker) worker = new InProcessPdfWorker(TRY(load_pdfium_library()));
    return worker;
}

}  // namespace lumora
