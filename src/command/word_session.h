#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>

#include "base/result.h"
#include "command/export.h"
#include "jobs/command_context.h"
#include "store/page_slots.h"
#include "store/records.h"

namespace lumora::command {

struct WordSessionResult {
    std::filesystem::path path;
    std::size_t pages = 0;
    std::size_t pictures = 0;  // pages among them that went in as one picture
};

// Whether a page goes into the Word file as a picture although it was recognised, since more was laid over it
// than its text tells.
[[nodiscard]] bool is_pictured_in_word(const PageSlot& page, const std::optional<WatermarkConfig>& watermark,
                                       const std::optional<PageNumberConfig>& page_numbers);

// Writes a document as the user arranged it as a Word file. Pages that were recognised, and over which
// nothing was laid, come as text; all others as pictures of what the PDF output shows. So what was
// covered is in neither.
//
// `document` is the project of the arranged document's source; pages may come from others.
[[nodiscard]] Result<WordSessionResult> export_docx_via_word_session(CommandContext& context,
                                                                     const Document& document,
                                                                     const PageDocument& arranged,
                                                                     const std::filesystem::path& path,
                                                                     const ExportProgress& progress = {});

}  // namespace lumora::command
