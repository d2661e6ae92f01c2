#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "gui/state/documents.h"
#include "gui/state/editor_services.h"
#include "gui/state/followed_task.h"
#include "pdf_ops/output/output_pdf.h"
#include "pdf_ops/split/split_plan.h"

namespace lumora::gui {

// Cutting the shown document into several PDFs: where it is cut, what the parts are called, and writing
// them. It works on the document as it was when the session began.
class SplitSession {
  public:
    SplitSession(EditorServices& services, Documents& documents);  // begin with an open document

    std::function<void()> on_changed = [] {};

    [[nodiscard]] const PageList& pages() const { return *content_.pages; }
    [[nodiscard]] bool document_has_changed() const;  // since the session began

    // --- Cuts, ordered: {p, p} before page p, counted from 0, or a run of separator pages.
    [[nodiscard]] const std::vector<pdf_ops::PageRange>& points() const { return points_; }
    [[nodiscard]] bool keeps_separator_pages() const { return keep_separator_pages_; }
    // An error leaves the plan as it was. Parts that stay keep the names that the user gave them.
    Result<> recompute_split_plan(std::vector<pdf_ops::PageRange> points, bool keep_separator_pages);
    // The result of a search for blank pages, one for each page.
    Result<> cut_at_blank_pages(const std::vector<bool>& blank, std::size_t least_run,
                                bool keep_separator_pages);

    // --- Parts and their file names.
    [[nodiscard]] const std::vector<pdf_ops::PageRange>& parts() const { return parts_; }
    [[nodiscard]] const std::vector<std::string>& names() const { return names_; }  // one for each part
    Result<> apply_split_names(const std::vector<std::string>& names);
    void rename(std::size_t part, std::string name);  // as it is being typed
    void use_automatic_names();
    // The parts have changed under names given by hand: the user confirms these before saving.
    [[nodiscard]] bool names_need_review() const { return names_need_review_; }
    void confirm_names();

    // What keeps the parts from being saved; empty: nothing does.
    [[nodiscard]] std::string find_obstacle() const;

    // A part as it will be written, for other threads.
    struct PartPages {
        std::vector<PageSlot> slots;
        pdf_ops::PageDecorations decorations;
    };
    [[nodiscard]] PartPages copy_part(std::size_t part) const;

    // --- Saving, in the background: all files or none.
    std::filesystem::path output_folder;                      // empty: to be chosen
    void choose_folder(const std::filesystem::path& parent);  // a folder of its own within this one
    Result<> save();
    void cancel() { task_.cancel(); }
    [[nodiscard]] FollowedTask& task() { return task_; }  // counts parts
    [[nodiscard]] bool saved() const { return saved_; }
    [[nodiscard]] const std::string& error() const { return error_; }  // of the last saving

  private:
    [[nodiscard]] std::vector<std::string> automatic_names(std::size_t count) const;
    [[nodiscard]] Result<std::vector<std::string>> check_names(const std::vector<std::string>& names) const;

    EditorServices& services_;
    Documents& documents_;
    std::uint64_t document_id_ = 0;
    Arrangement content_;
    std::string stem_;
    std::vector<pdf_ops::PageRange> points_, parts_;
    std::vector<std::string> names_;
    bool keep_separator_pages_ = false;
    bool names_need_review_ = false;
    bool saved_ = false;
    std::string error_;
    FollowedTask task_{services_.writing_tasks};
};

}  // namespace lumora::gui
