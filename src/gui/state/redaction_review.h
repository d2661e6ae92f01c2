#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "gui/state/followed_task.h"
#include "gui/state/page_overlays.h"
#include "pdf_ops/pages/sensitive_scan.h"

namespace lumora::gui {

// Finding personal data on all pages of the shown document and covering it. Pages may be moved, added
// or taken out meanwhile: findings stay with their pages.
class RedactionReview {
  public:
    RedactionReview(EditorServices& services, Documents& documents)
        : services_(services), documents_(documents) {}

    // Called when a search has ended, or the list has changed.
    std::function<void()> on_changed = [] {};
    // Called with the first of the areas that were added, for whoever shows a chosen one.
    std::function<void(const OverlayRef&)> on_covered = [](const OverlayRef&) {};

    // Searches in the background; recognising scans takes a second or two for each page.
    void scan_sensitive_info();          // covers all findings at once, but what is covered already
    void scan_sensitive_info_command();  // lists them in detections() for the user to choose
    [[nodiscard]] FollowedTask& task() { return task_; }  // counts pages; cancelled, it changes nothing

    struct Finding {
        pdf_ops::SensitiveDetection detection;
        SlotPointer page;  // as it was searched
    };
    // None: no list waits for the user.
    [[nodiscard]] const std::optional<std::vector<Finding>>& detections() const { return findings_; }
    void set_selected(std::size_t index, bool selected);
    // Where the page of a finding stands now; none when it is gone or has changed.
    [[nodiscard]] std::optional<std::size_t> find_page(const Finding& finding) const;

    // Covers the chosen findings as one step to undo and gives their number. Covers nothing, and says so,
    // when the page of any of them has changed since the search.
    std::size_t confirm_auto_redaction(RedactionStyle style);
    void close();  // drops the list

  private:
    void scan(std::function<void(std::vector<Finding>)> then);
    std::size_t cover(const std::vector<Finding>& findings, RedactionStyle style, bool skip_covered);

    EditorServices& services_;
    Documents& documents_;
    FollowedTask task_{services_.tool_tasks};
    std::uint64_t document_id_ = 0;  // that was searched
    std::optional<std::vector<Finding>> findings_;
};

}  // namespace lumora::gui
