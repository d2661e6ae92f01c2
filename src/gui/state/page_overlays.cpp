#include "gui/state/page_overlays.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"

namespace lumora::gui {
namespace {

constexpr float least_width = 0.03f, least_height = 0.02f;

// Gives work() the place of a signature or covered area of the page.
template <typename Slot, typename Work>
bool with_place(Slot& slot, const OverlayRef& overlay, const Work& work) {
    const auto find = [&](auto& list) {
        const auto item = std::ranges::find_if(list, [&](const auto& one) { return one.id == overlay.id; });
        if (item == list.end()) return false;
        work(item->rect);
        return true;
    };
    if (overlay.kind == OverlayKind::Signature) return find(slot.signatures);
    return overlay.kind == OverlayKind::Redaction && find(slot.redactions);
}

bool has_overlay(const PageSlot& slot, const OverlayRef& overlay) {
    if (overlay.kind != OverlayKind::TextMark) return with_place(slot, overlay, [](const NormRect&) {});
    return std::ranges::count(slot.text_marks, overlay.id, &TextMark::id) > 0;
}

NormRect moved(const NormRect& start, Point by, bool resize) {
    if (resize)
        return {start.x0, start.y0, clamp_to(start.x1 + by.x, std::min(start.x0 + least_width, 1.0f), 1.0f),
                clamp_to(start.y1 + by.y, std::min(start.y0 + least_height, 1.0f), 1.0f)};
    const float x = clamp_to(by.x, -start.x0, 1 - start.x1), y = clamp_to(by.y, -start.y0, 1 - start.y1);
    return {start.x0 + x, start.y0 + y, start.x1 + x, start.y1 + y};
}

}  // namespace

bool change_page(Arrangement& content, std::uint64_t slot_id, const std::function<void(PageSlot&)>& change) {
    const auto found =
        std::ranges::find(*content.pages, slot_id, [](const SlotPointer& page) { return page->slot_id; });
    if (found == content.pages->end()) return false;
    PageSlot slot = **found;
    change(slot);
    PageList pages = *content.pages;
    pages[static_cast<std::size_t>(found - content.pages->begin())] =
        std::make_shared<const PageSlot>(std::move(slot));
    content.pages = std::make_shared<const PageList>(std::move(pages));
    return true;
}

const PageSlot* PageOverlays::current_slot() const {
    const std::size_t position = documents_.current_page();
    return position < documents_.page_count() ? documents_.tab()->pages()[position].get() : nullptr;
}

SlotPointer PageOverlays::page(std::size_t position) const {
    if (position >= documents_.page_count()) return nullptr;
    const SlotPointer& page = documents_.tab()->pages()[position];
    if (!drag_ || drag_->target.document_id != documents_.tab()->id || drag_->target.slot_id != page->slot_id)
        return page;
    PageSlot dragged = *page;
    with_place(dragged, drag_->target.overlay, [&](NormRect& rect) { rect = drag_->now; });
    return std::make_shared<const PageSlot>(std::move(dragged));
}

std::optional<OverlayRef> PageOverlays::selected() const {
    const PageSlot* slot = current_slot();
    if (!slot || !selected_ || selected_->document_id != documents_.tab()->id ||
        selected_->slot_id != slot->slot_id || !has_overlay(*slot, selected_->overlay))
        return std::nullopt;
    return selected_->overlay;
}

void PageOverlays::select(const std::optional<OverlayRef>& overlay) {
    const PageSlot* slot = current_slot();
    selected_.reset();
    if (overlay && slot) selected_ = {documents_.tab()->id, slot->slot_id, *overlay};
    on_changed();
}

std::vector<PageOverlays::Placed> PageOverlays::list() const {
    std::vector<Placed> placed;
    const SlotPointer slot = page(documents_.current_page());
    if (!slot) return placed;
    for (const auto& signature : slot->signatures)
        placed.push_back({{OverlayKind::Signature, signature.id}, signature.rect});
    for (const auto& area : slot->redactions)
        placed.push_back({{OverlayKind::Redaction, area.id}, area.rect});
    for (const auto& mark : slot->text_marks)
        if (!mark.rects.empty()) placed.push_back({{OverlayKind::TextMark, mark.id}, mark.rects.front()});
    std::ranges::stable_sort(placed, {}, [](const Placed& one) { return one.place.y0; });
    return placed;
}

std::optional<std::uint64_t> PageOverlays::add(std::size_t position, OverlayKind kind, std::string label,
                                               const std::function<void(PageSlot&, std::uint64_t id)>& put) {
    if (position >= documents_.page_count()) return std::nullopt;
    const std::uint64_t document = documents_.tab()->id, slot = documents_.tab()->pages()[position]->slot_id;
    const std::uint64_t id = documents_.take_overlay_id(document);
    documents_.edit_arrangement(document, std::move(label), [&](Arrangement& content) {
        change_page(content, slot, [&](PageSlot& page) { put(page, id); });
    });
    documents_.set_show_processed_image(false);
    selected_ = {document, slot, {kind, id}};
    on_changed();
    return id;
}

std::optional<std::uint64_t> PageOverlays::add_text_mark(std::size_t position, TextMark mark) {
    if (mark.rects.empty()) return std::nullopt;
    const char* label = mark.kind == TextMarkKind::Highlight       ? "Tô dạ quang (Highlight)"
                        : mark.kind == TextMarkKind::StrikeThrough ? "Gạch xuyên chữ"
                                                                   : "Gạch chân văn bản";
    return add(position, OverlayKind::TextMark, label, [&](PageSlot& page, std::uint64_t id) {
        mark.id = id;
        page.text_marks.push_back(std::move(mark));
    });
}

std::optional<std::uint64_t> PageOverlays::add_redaction_area(std::size_t position, const NormRect& rect,
                                                              RedactionStyle style) {
    return add(position, OverlayKind::Redaction, "Thêm vùng che thông tin",
               [&](PageSlot& page, std::uint64_t id) {
                   page.redactions.push_back({id, rect, style, "Che thủ công"});
               });
}

std::optional<std::uint64_t> PageOverlays::add_signature(std::size_t position, const NormRect& rect,
                                                         std::string label, SignaturePayload payload) {
    return add(position, OverlayKind::Signature, "Chèn chữ ký / dấu trang PDF",
               [&](PageSlot& page, std::uint64_t id) {
                   page.signatures.push_back({id, std::move(label), rect, std::move(payload)});
               });
}

bool PageOverlays::delete_selected_overlay() {
    const auto overlay = selected();
    if (!overlay) return false;
    cancel_overlay_drag();
    constexpr const char* labels[] = {"Xóa chữ ký", "Xóa vùng che thông tin", "Xóa vết đánh dấu văn bản"};
    const Selection target = *std::exchange(selected_, std::nullopt);
    const auto has_id = [&](const auto& item) { return item.id == overlay->id; };
    documents_.edit_arrangement(target.document_id, labels[static_cast<std::size_t>(overlay->kind)],
                                [&](Arrangement& content) {
                                    change_page(content, target.slot_id, [&](PageSlot& page) {
                                        if (overlay->kind == OverlayKind::Signature)
                                            std::erase_if(page.signatures, has_id);
                                        else if (overlay->kind == OverlayKind::Redaction)
                                            std::erase_if(page.redactions, has_id);
                                        else
                                            std::erase_if(page.text_marks, has_id);
                                    });
                                });
    on_changed();
    return true;
}

void PageOverlays::change_selected(std::string label,
                                   const std::function<void(PageSlot&, std::uint64_t id)>& change) {
    const auto overlay = selected();
    if (!overlay) return;
    documents_.edit_arrangement(selected_->document_id, std::move(label), [&](Arrangement& content) {
        change_page(content, selected_->slot_id, [&](PageSlot& page) { change(page, overlay->id); });
    });
    on_changed();
}

void PageOverlays::set_redaction_style(RedactionStyle style) {
    change_selected("Đổi kiểu vùng che", [&](PageSlot& page, std::uint64_t id) {
        for (RedactionArea& area : page.redactions)
            if (area.id == id) area.kind = style;
    });
}

void PageOverlays::set_highlight_color(RgbColor color) {
    highlight_color_ = color;
    change_selected("Đổi màu đánh dấu", [&](PageSlot& page, std::uint64_t id) {
        for (TextMark& mark : page.text_marks)
            if (mark.id == id) mark.color = color;
    });
    on_changed();
}

bool PageOverlays::take_up(CanvasTool tool) {
    if (!documents_.commit_pending_text_edit()) return false;
    documents_.set_show_processed_image(false);
    DisplayOptions display = display_.options();
    display.tool = tool;
    display_.set(display);
    select({});
    on_taken_up();
    return true;
}

bool PageOverlays::begin_text_markup(TextMarkKind kind) {
    const TextMarkKind before = std::exchange(markup_kind_, kind);  // take_up() lets it be shown
    if (take_up(CanvasTool::TextMark)) return true;
    markup_kind_ = before;
    return false;
}

bool PageOverlays::begin_redaction_frame() {
    return take_up(CanvasTool::RedactionBox);
}

RgbColor PageOverlays::markup_color() const {
    return markup_kind_ == TextMarkKind::Highlight ? highlight_color_ : RgbColor{220, 38, 38};
}

bool PageOverlays::begin_overlay_drag(const OverlayRef& overlay, bool resize, Point pointer) {
    const PageSlot* slot = current_slot();
    drag_.reset();
    if (!slot) return false;
    std::optional<Drag> drag;
    with_place(*slot, overlay, [&](const NormRect& rect) {
        drag = {{documents_.tab()->id, slot->slot_id, overlay}, resize, rect, rect, pointer};
    });
    if (drag) select(overlay);  // before the drag: being chosen is more than being moved
    drag_ = drag;
    return drag_.has_value();
}

void PageOverlays::drag_overlay(Point pointer) {
    if (!drag_ || pointer == drag_->pointer) return;
    drag_->now =
        moved(drag_->start, {pointer.x - drag_->pointer.x, pointer.y - drag_->pointer.y}, drag_->resize);
    on_changed();
}

bool PageOverlays::commit_overlay_move() {
    const auto drag = std::exchange(drag_, std::nullopt);
    if (!drag || drag->now == drag->start) return false;
    return documents_.edit_arrangement(
        drag->target.document_id,
        drag->target.overlay.kind == OverlayKind::Signature ? "Di chuyển/co giãn chữ ký"
                                                            : "Di chuyển/co giãn vùng che thông tin",
        [&](Arrangement& content) {
            change_page(content, drag->target.slot_id, [&](PageSlot& page) {
                with_place(page, drag->target.overlay, [&](NormRect& rect) {
                    if (rect == drag->start) rect = drag->now;  // else the page was turned meanwhile
                });
            });
        });
}

bool PageOverlays::nudge_selected(Point by, bool resize) {
    const auto overlay = selected();
    if (!overlay) return false;
    if (!drag_ || drag_->resize != resize) {
        commit_overlay_move();
        if (!begin_overlay_drag(*overlay, resize, {})) return false;
    }
    const NormRect &now = drag_->now, &start = drag_->start;
    const Point so_far =
        resize ? Point{now.x1 - start.x1, now.y1 - start.y1} : Point{now.x0 - start.x0, now.y0 - start.y0};
    drag_overlay({drag_->pointer.x + so_far.x + by.x, drag_->pointer.y + so_far.y + by.y});
    return true;
}

void PageOverlays::cancel_overlay_drag() {
    if (!std::exchange(drag_, std::nullopt)) return;
    on_changed();
}

}  // namespace lumora::gui
