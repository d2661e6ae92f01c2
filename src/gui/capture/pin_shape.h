#pragma once

#include <QRect>
#include <QSize>

namespace lumora::gui {

// How a pinned picture stands on the screen: in some size, or collapsed to a small bar. Everything counts
// in pixels of the screen; `density` is how many of them make one unit of widget sizes.
class PinShape {
  public:
    PinShape(QSize picture, double density) : picture_(picture), density_(density) { reset(); }

    [[nodiscard]] QSize size() const;
    [[nodiscard]] bool collapsed() const { return collapsed_; }
    [[nodiscard]] double density() const { return density_; }

    void reset();                // expanded, pixel for pixel
    void toggle_collapsed();     // expands to the size that it had
    void zoom(double notches);   // of the wheel; a collapsed pin stays as it is
    void take_size(QSize size);  // that the user dragged it to
    void set_density(double density) { density_ = density; }

    // What the user's frame becomes when these edges are dragged: the picture keeps its proportions, and
    // the edges across from them their place.
    [[nodiscard]] QRect fit(QRect frame, Qt::Edges dragged) const;

    // The edges that a press at this point drags; none inside and while collapsed.
    [[nodiscard]] Qt::Edges edges_at(QPoint point) const;

    [[nodiscard]] QRect close_button() const { return button(0); }
    [[nodiscard]] QRect collapse_button() const { return button(1); }

  private:
    [[nodiscard]] QRect button(int from_right) const;
    [[nodiscard]] QSize zoomed() const;

    QSize picture_;
    double density_;
    double zoom_ = 1;
    QSize expanded_;
    bool collapsed_ = false;
};

}  // namespace lumora::gui
