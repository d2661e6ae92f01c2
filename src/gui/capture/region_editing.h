#pragma once

#include <functional>
#include <optional>
#include <variant>
#include <vector>

#include "gui/drawing/annotation_list.h"
#include "pdf_ops/markup/text_boxes.h"

// Choosing a part of the frozen screen and drawing on it. Everything counts in pixels of the picture of
// the whole desktop; `density` is how many of them make one unit of widget sizes where the user works.
namespace lumora::gui {

enum class CaptureTool : std::uint8_t {
    Select,
    Arrow,
    Rectangle,
    Highlight,
    StrikeThrough,
    Underline,
    Pen,
    Text,
    Pixelate,
    StepNumber
};

enum class Handle : std::uint8_t {
    TopLeft,
    Top,
    TopRight,
    Right,
    BottomRight,
    Bottom,
    BottomLeft,
    Left,
    Inside,
    None
};

inline constexpr RgbColor marker_red{220, 38, 38}, marker_yellow{250, 204, 21};

class RegionEditing {
  public:
    // `find_words` looks for printed words in a part of the desktop, for marks that snap to them; in
    // fractions of that part.
    using FindWords = std::function<std::vector<pdf_ops::TextBox>(const PixelRect&)>;
    RegionEditing(int width, int height, FindWords find_words);

    // The pointer. `free` draws marks as they were dragged, away from words.
    void press(Point at, float density);
    void drag(Point to, bool free);
    void release(Point at, bool free);
    void cancel_drag();

    [[nodiscard]] Handle handle_at(Point at, float density) const;
    [[nodiscard]] bool contains(Point at) const;

    void choose_tool(CaptureTool tool);
    void choose_color(RgbColor color) { color_ = color; }
    void write_note(std::string text);  // where the user pressed with the text tool; ends the writing
    void undo() { annotations_.undo(); }
    void clear_region();  // with all that was drawn

    [[nodiscard]] const std::optional<PixelRect>& region() const { return region_; }
    [[nodiscard]] const std::vector<CaptureAnnotation>& annotations() const { return annotations_.items(); }
    [[nodiscard]] std::optional<CaptureAnnotation> being_drawn() const;
    [[nodiscard]] const std::optional<Point>& note_place() const { return note_place_; }
    [[nodiscard]] CaptureTool tool() const { return tool_; }
    [[nodiscard]] RgbColor color() const { return color_; }
    [[nodiscard]] bool is_dragging() const { return !std::holds_alternative<Idle>(drag_); }
    [[nodiscard]] bool is_selecting() const { return std::holds_alternative<Selecting>(drag_); }
    [[nodiscard]] bool is_changing_region() const;  // tool bars would only be in the way

    // There is more than a region: beginning another one by a stray click must not cost it.
    bool has_reading = false;

  private:
    struct Idle {};
    struct Selecting {
        Point anchor;
    };
    struct MaybeSelecting {  // until the pointer has moved far enough to mean it
        Point anchor;
    };
    struct Adjusting {
        PixelRect before;
        Point from;
        Handle handle;
    };
    struct Drawing {
        std::vector<Point> points;
        Point from;
        Point to;
        bool free = false;
    };

    void select(Point from, Point to);
    void adjust(const Adjusting& drag, Point to);
    [[nodiscard]] std::optional<CaptureAnnotation> drawn(const Drawing& drag) const;
    [[nodiscard]] std::optional<CaptureAnnotation> drawn_mark(const Drawing& drag, float stroke) const;

    int width_, height_;
    FindWords find_words_;
    mutable std::optional<std::vector<pdf_ops::TextBox>> words_;  // of the region, once they are asked for
    std::optional<PixelRect> region_;
    AnnotationList annotations_;
    std::variant<Idle, Selecting, MaybeSelecting, Adjusting, Drawing> drag_;
    std::optional<Point> note_place_;
    CaptureTool tool_ = CaptureTool::Select;
    RgbColor color_ = marker_red;
    float density_ = 1;
};

}  // namespace lumora::gui
