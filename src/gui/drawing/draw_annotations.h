#pragma once

#include <QPainter>
#include <span>

#include "base/image.h"
#include "store/capture_annotations.h"

namespace lumora::gui {

// Draws annotations into a part of the picture that they belong to; `origin` is where in that picture
// the part begins. What was made unreadable is gone for good: its pixels are replaced first, whatever
// the order of the list. Any thread may call it.
void draw_annotations(RgbImage& part, Point origin, std::span<const CaptureAnnotation> annotations);

struct AnnotationText {
    QString text;  // one line
    double size = 0;
    QColor color;
    bool halo = true;  // a white edge that keeps it readable on any ground
};

// Letters as outlines: they look the same at any scale and on any machine.
void draw_annotation_text(QPainter& painter, QPointF baseline, const AnnotationText& text);

}  // namespace lumora::gui
