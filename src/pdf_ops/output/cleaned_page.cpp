#include "pdf_ops/output/cleaned_page.h"

#include <cstdlib>

#include "pdf_ops/output/writer_process.h"

namespace lumora::pdf_ops {
namespace {

Result<std::string> run_apart(const OutputJob& job, const Task& task) {
    std::string bytes;
    TRY(assemble_pdf_apart(
        job, [&] { return task.go_on(); },
        [&](std::string_view piece) -> Result<> {
            bytes += piece;
            return {};
        }));
    return bytes;
}

}  // namespace

Result<std::string> build_cleaned_page(const PageSource& source, const SheetPlan& plan,
                                       const std::filesystem::path& cover, const Task& task) {
    return run_apart(
        {.slots = {{.source = source}}, .decorations = {}, .burnt = {{}}, .sheet = CleanedSheet{plan, cover}},
        task);
}

Result<float> read_scan_dpi(const PageSource& source, const Task& task) {
    const std::string dpi = TRY(run_apart(
        {.slots = {{.source = source}}, .decorations = {}, .burnt = {{}}, .only_measures = true}, task));
    return std::strtof(dpi.c_str(), nullptr);
}

}  // namespace lumora::pdf_ops
