#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "gui/state/page_overlays.h"
#include "gui/state/page_words.h"

namespace lumora::gui {

struct OverlayHit {
    OverlayRef overlay;
    bool corner = false;  // the lower right one, which is pulled to resize
    bool operator==(const OverlayHit&) const = default;
};

// Picking, moving and drawing what lies over the current page with the pointer. Places are fractions of
// the page as shown.
class OverlayGestures {
  public:
    OverlayGestures(PageOverlays& overlays, EditorServices& services, Documents& documents, ShownPage& page,
                    Display& display);

    // `unit` is what one unit of the screen measures there.
    struct Pointer {
        Point at, unit;
    };

    // What lies under the pointer, where the tool can take hold of it. The one drawn last wins, but for
    // the corner of the selected one.
    [[nodiscard]] std::optional<OverlayHit> overlay_at(const Pointer& pointer) const;

    // The pointer without a button: gets ready for what the tool needs.
    void hover();

    // True when the press takes hold of something, or begins to draw; then the drag and the release
    // belong to it too. A press beside all overlays lets the selected one go.
    bool press(const Pointer& pointer);
    void drag(Point to);
    // `free`: a text mark keeps the shape of the drag instead of snapping to words.
    void release(Point to, bool free);
    void cancel();

    // The area that a drag from one point to the other draws. On a picture that stands askew it holds all
    // that was dragged over.
    std::function<NormRect(Point from, Point to)> area_between;

    // What is being drawn: a covered area, or a text mark, which has no rectangles when there is none.
    [[nodiscard]] std::optional<NormRect> frame() const;
    [[nodiscard]] TextMark mark(bool free) const;

  private:
    enum class Kind { None, Move, Frame, Mark };

    [[nodiscard]] bool is_drawing_tool() const;
    [[nodiscard]] bool is_same_page() const;  // as when the drawing began
    [[nodiscard]] TextMark mark_on_words(bool free) const;
    void add_waiting_mark();

    PageOverlays& overlays_;
    Documents& documents_;
    Display& display_;
    mutable CurrentPageWords words_;
    Kind kind_ = Kind::None;
    std::uint64_t slot_id_ = 0;  // of the page that is drawn on
    Point start_, now_;
    std::optional<bool> waiting_mark_;  // `free` of a mark that was drawn before the words had come
};

}  // namespace lumora::gui
