#include "pdf_ops/joining/join_files.h"

#include "pdf_ops/joining/joined_pages.h"
#include "pdf_ops/joining/writer_channel.h"

namespace lumora::pdf_ops {

Result<HelperProcess> start_joining(const std::vector<std::filesystem::path>& files, PageFitMode fit_mode) {
    return HelperProcess::copy([&] {
        write_confined([&](const WriteOutput& write) -> Result<WrittenPdf> {
            JoinedPages pages;
            for (const std::filesystem::path& file : files)
                if (const auto added = pages.add_file(file, fit_mode); !added)
                    return fail("Không đọc được PDF: " + added.error().with_causes());
            TRY(pages.build());
            return pages.write(write);
        });
    });
}

}  // namespace lumora::pdf_ops
