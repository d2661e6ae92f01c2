#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "jobs/command_context.h"
#include "store/pdf_source.h"
#include "store/records.h"

// From a file that the user names to its project, and back.
namespace lumora::command {

struct ProjectIdentity {
    std::string project_id;   // "{file name without extension}_{first 8 digits of the hash}"
    std::string source_hash;  // 64 lower-case hex digits
};

// The project of a picture or PDF: the stored one when this content was opened before,
// with its texts and options, else a new one whose pages are all Pending.
[[nodiscard]] Result<Document> open_document_source(CommandContext& context,
                                                    const std::filesystem::path& path);

// Of the whole content, or for large PDFs of enough of it: 64 lower-case hex digits.
[[nodiscard]] Result<std::string> hash_source(const std::filesystem::path& path, bool pdf);

// Takes a path without links.
[[nodiscard]] Result<ProjectIdentity> compute_project_identity(const std::filesystem::path& path);

// The project that an earlier opening of the file made.
[[nodiscard]] Result<std::string> resolve_project_id_for_source(const ProjectStore& store,
                                                                const std::filesystem::path& path);

// The project with the recognised pages of a file that the open document has pages from:
// its own project when it is the document's source, else that of the file, if there is one.
[[nodiscard]] std::optional<std::string> project_id_for_slot_source(const ProjectStore& store,
                                                                    const Document& document,
                                                                    const std::filesystem::path& source);

using lumora::is_pdf_source;

// Puts an opened file first in `recent` and, on another thread, in the stored history: nobody waits for the
// disk.
void save_open_history(CommandContext& context, const std::filesystem::path& path,
                       std::vector<std::filesystem::path>& recent);
[[nodiscard]] std::vector<std::filesystem::path> recent_files_or_empty(const CommandContext& context);

}  // namespace lumora::command
