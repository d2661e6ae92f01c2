#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "gui/state/display_options.h"
#include "gui/state/documents.h"

namespace lumora::gui {

enum class OverlayKind : std::uint8_t { Signature, Redaction, TextMark };

struct OverlayRef {
    OverlayKind kind = OverlayKind::Signature;
    std::uint64_t id = 0;
    bool operator==(const OverlayRef&) const = default;
};

// Signatures, covered areas and marks on the pages of the shown document: adding, choosing, moving and
// deleting them, each as one step to undo. All places are fractions of the page as shown, so a canvas
// that takes input for them shows the page as it came, not the processed picture: what adds or begins
// something here switches to it.
class PageOverlays {
  public:
    PageOverlays(Documents& documents, Display& display) : documents_(documents), display_(display) {}

    // Called when another overlay is chosen or the drawn one has moved. Changes of the pages themselves
    // come as ChangedPages.
    std::function<void()> on_changed = [] {};
    // A tool that draws overlays was taken up: no other may lie over the page.
    std::function<void()> on_taken_up = [] {};

    // The current page's width by its height, told by whoever shows it. What is put on the page keeps
    // its own shape by it.
    float page_aspect = 0.72f;

    // The page to draw, with an overlay where it is being dragged to; null when there is none.
    [[nodiscard]] SlotPointer page(std::size_t position) const;

    // Of the current page; none when it is on no longer.
    [[nodiscard]] std::optional<OverlayRef> selected() const;
    void select(const std::optional<OverlayRef>& overlay);

    // All that lies over the current page, from its top to its foot.
    struct Placed {
        OverlayRef overlay;
        NormRect place;
    };
    [[nodiscard]] std::vector<Placed> list() const;

    // Each gives the id of the new overlay, which is then selected; none when nothing was added.
    std::optional<std::uint64_t> add_text_mark(std::size_t position, TextMark mark);
    std::optional<std::uint64_t> add_redaction_area(std::size_t position, const NormRect& rect,
                                                    RedactionStyle style = RedactionStyle::Black);
    std::optional<std::uint64_t> add_signature(std::size_t position, const NormRect& rect, std::string label,
                                               SignaturePayload payload);

    bool delete_selected_overlay();
    void set_redaction_style(RedactionStyle style);  // of the selected area

    // What the text marking tool draws next. begin_text_markup also takes up the tool.
    bool begin_text_markup(TextMarkKind kind);
    [[nodiscard]] TextMarkKind markup_kind() const { return markup_kind_; }
    [[nodiscard]] RgbColor markup_color() const;
    void set_highlight_color(RgbColor color);  // also of the selected mark

    // Takes up the tool that draws covered areas by hand.
    bool begin_redaction_frame();

    // Moving a signature or covered area of the current page, or pulling its lower right corner. Nothing
    // changes before the pointer has moved; commit_overlay_move is the release of the button.
    bool begin_overlay_drag(const OverlayRef& overlay, bool resize, Point pointer);
    void drag_overlay(Point pointer);
    bool commit_overlay_move();
    void cancel_overlay_drag();

    // The same without a pointer, step by step until commit_overlay_move(). False: nothing is selected that
    // could be moved; marks stay on their words.
    bool nudge_selected(Point by, bool resize);
    [[nodiscard]] bool is_dragging() const { return drag_.has_value(); }

  private:
    struct Selection {
        std::uint64_t document_id = 0, slot_id = 0;
        OverlayRef overlay;
    };
    struct Drag {
        Selection target;
        bool resize = false;
        NormRect start, now;
        Point pointer;
    };

    std::optional<std::uint64_t> add(std::size_t position, OverlayKind kind, std::string label,
                                     const std::function<void(PageSlot&, std::uint64_t id)>& put);
    bool take_up(CanvasTool tool);
    [[nodiscard]] const PageSlot* current_slot() const;
    void change_selected(std::string label, const std::function<void(PageSlot&, std::uint64_t id)>& change);

    Documents& documents_;
    Display& display_;
    std::optional<Selection> selected_;
    std::optional<Drag> drag_;
    TextMarkKind markup_kind_ = TextMarkKind::Highlight;
    RgbColor highlight_color_{255, 235, 59};
};

// Changes one page of an arrangement. False when it is there no longer.
bool change_page(Arrangement& content, std::uint64_t slot_id, const std::function<void(PageSlot&)>& change);

}  // namespace lumora::gui
