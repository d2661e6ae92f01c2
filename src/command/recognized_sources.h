#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "jobs/command_context.h"
#include "pdf_ops/pages/sensitive_scan.h"
#include "store/page_source.h"
#include "store/project_store.h"
#include "store/records.h"

namespace lumora::command {

// Finds the recognised pages of the files that an arranged document takes its pages from. Which
// project belongs to a file is found by reading it: keep one of these for all places.
class RecognizedSources {
  public:
    // Both must outlive this.
    RecognizedSources(const ProjectStore& store, const Document& document)
        : store_(store), document_(document) {}

    struct Found {
        Page page;  // numbered by its place
        std::string project_id;
    };

    // None for a page whose recognition is not done.
    [[nodiscard]] std::optional<Found> find(const PageSource& source, std::uint64_t place);

  private:
    const ProjectStore& store_;
    const Document& document_;
    std::map<std::filesystem::path, std::optional<std::string>> projects_;
};

// The stored readings of any files, for the search for personal data: what users typed goes into
// exported texts. `context` must outlive it.
[[nodiscard]] pdf_ops::FindReading find_stored_readings(const CommandContext& context);

}  // namespace lumora::command
