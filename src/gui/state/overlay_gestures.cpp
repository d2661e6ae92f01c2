#include "gui/state/overlay_gestures.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

namespace lumora::gui {
namespace {

constexpr float selected_corner = 8, any_corner = 7, mark_reach = 4, page_reach = 8;  // screen units
constexpr float least_frame_width = 0.015f, least_frame_height = 0.01f, least_mark = 0.008f;

bool is_near(const NormRect& rect, const OverlayGestures::Pointer& p, float reach) {
    const float x = reach * p.unit.x, y = reach * p.unit.y;
    return p.at.x >= rect.x0 - x && p.at.x <= rect.x1 + x && p.at.y >= rect.y0 - y && p.at.y <= rect.y1 + y;
}

bool is_at_corner(const NormRect& rect, const OverlayGestures::Pointer& p, float reach) {
    return is_near({rect.x1, rect.y1, rect.x1, rect.y1}, p, reach);
}

// In a list of signatures or covered areas.
std::optional<OverlayHit> find_box(const auto& list, OverlayKind kind, std::optional<OverlayRef> selected,
                                   const OverlayGestures::Pointer& p) {
    if (selected && selected->kind == kind)
        for (const auto& item : list)
            if (item.id == selected->id && is_at_corner(item.rect, p, selected_corner))
                return OverlayHit{*selected, true};
    for (const auto& item : list | std::views::reverse)
        if (is_near(item.rect, p, 0))
            return OverlayHit{{kind, item.id}, is_at_corner(item.rect, p, any_corner)};
    return std::nullopt;
}

Point on_page(Point p) {
    return {std::clamp(p.x, 0.0f, 1.0f), std::clamp(p.y, 0.0f, 1.0f)};
}

}  // namespace

OverlayGestures::OverlayGestures(PageOverlays& overlays, EditorServices& services, Documents& documents,
                                 ShownPage& page, Display& display)
    : area_between([](Point a, Point b) {
          return NormRect{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
      }),
      overlays_(overlays),
      documents_(documents),
      display_(display),
      words_(services, documents, page) {
    words_.on_changed = [this] {
        add_waiting_mark();
        overlays_.on_changed();
    };
}

void OverlayGestures::hover() {
    if (display_.options().tool == CanvasTool::TextMark) (void)words_.get();  // begins to look for them
}

bool OverlayGestures::is_drawing_tool() const {
    const CanvasTool tool = display_.options().tool;
    return tool == CanvasTool::RedactionBox || tool == CanvasTool::TextMark;
}

std::optional<OverlayHit> OverlayGestures::overlay_at(const Pointer& pointer) const {
    const SlotPointer page = overlays_.page(documents_.current_page());
    const CanvasTool tool = display_.options().tool;
    if (!page || (tool != CanvasTool::Select && tool != CanvasTool::RedactionBox)) return std::nullopt;
    const auto selected = overlays_.selected();
    if (tool == CanvasTool::Select)
        if (const auto hit = find_box(page->signatures, OverlayKind::Signature, selected, pointer))
            return hit;
    if (const auto hit = find_box(page->redactions, OverlayKind::Redaction, selected, pointer)) return hit;
    if (tool == CanvasTool::Select)
        for (const TextMark& mark : page->text_marks | std::views::reverse)
            for (const NormRect& rect : mark.rects)
                if (is_near(rect, pointer, mark_reach)) return OverlayHit{{OverlayKind::TextMark, mark.id}};
    return std::nullopt;
}

bool OverlayGestures::press(const Pointer& pointer) {
    kind_ = Kind::None;
    waiting_mark_.reset();
    if (!is_near({0, 0, 1, 1}, pointer, page_reach)) return false;
    const auto hit = overlay_at(pointer);
    start_ = now_ = on_page(pointer.at);
    if (hit && hit->overlay.kind != OverlayKind::TextMark) {
        if (overlays_.begin_overlay_drag(hit->overlay, hit->corner, pointer.at)) kind_ = Kind::Move;
    } else if (is_drawing_tool()) {
        overlays_.select({});
        slot_id_ = documents_.tab()->pages()[documents_.current_page()]->slot_id;
        kind_ = display_.options().tool == CanvasTool::TextMark ? Kind::Mark : Kind::Frame;
    } else if (hit || overlays_.selected()) {
        // The text under a mark can still be opened.
        overlays_.select(hit ? std::optional(hit->overlay) : std::nullopt);
    }
    return kind_ != Kind::None;
}

void OverlayGestures::drag(Point to) {
    now_ = on_page(to);
    if (kind_ == Kind::Move) overlays_.drag_overlay(to);
}

void OverlayGestures::release(Point to, bool free) {
    drag(to);  // several moves may have arrived as one
    const auto area = frame();
    const Kind kind = std::exchange(kind_, Kind::None);
    if (kind == Kind::Move) {
        overlays_.commit_overlay_move();
    } else if (kind == Kind::Mark) {
        waiting_mark_ = free;
        if (free || words_.get()) add_waiting_mark();
    } else if (area && is_same_page() && area->x1 - area->x0 >= least_frame_width &&
               area->y1 - area->y0 >= least_frame_height) {
        overlays_.add_redaction_area(documents_.current_page(), *area);
    }
}

void OverlayGestures::add_waiting_mark() {
    const auto free = std::exchange(waiting_mark_, std::nullopt);
    if (free && is_same_page()) overlays_.add_text_mark(documents_.current_page(), mark_on_words(*free));
}

void OverlayGestures::cancel() {
    kind_ = Kind::None;
    overlays_.cancel_overlay_drag();
}

bool OverlayGestures::is_same_page() const {
    const std::size_t page = documents_.current_page();
    return page < documents_.page_count() && documents_.tab()->pages()[page]->slot_id == slot_id_;
}

std::optional<NormRect> OverlayGestures::frame() const {
    if (kind_ != Kind::Frame) return std::nullopt;
    return area_between(start_, now_);
}

TextMark OverlayGestures::mark(bool free) const {
    return kind_ == Kind::Mark ? mark_on_words(free) : TextMark();
}

TextMark OverlayGestures::mark_on_words(bool free) const {
    TextMark mark{.kind = overlays_.markup_kind(), .color = overlays_.markup_color()};
    if (std::hypot(now_.x - start_.x, now_.y - start_.y) < least_mark) return mark;
    const auto words = words_.get();
    mark.rotation = words ? words->turns : 0;
    const auto upright = [&](Point p) {
        const NormRect at = turned_clockwise({p.x, p.y, p.x, p.y}, -mark.rotation);
        return Point{at.x0, at.y0};
    };
    mark.rects = pdf_ops::compute_smart_markup_rects(words ? words->view() : pdf_ops::PageWords{}, mark.kind,
                                                     upright(start_), upright(now_), free);
    for (NormRect& rect : mark.rects) rect = turned_clockwise(rect, mark.rotation);
    return mark;
}

}  // namespace lumora::gui
