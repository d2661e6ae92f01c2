#include "pdf_ops/output/cleaned_page.h"

#include "pdf_ops/output/writer_process.h"

namespace lumora::pdf_ops {
Result<std::string> build_cleaned_page(const PageSource& source, const SheetPlan& plan,
                                       const std::filesystem::path& cover, const Task& task) {
    return assemble_pdf_apart(
        {.slots = {{.source = source}}, .decorations = {}, .burnt = {{}}, .sheet = CleanedSheet{plan, cover}},
        task);
}

}  // namespace lumora::pdf_ops
