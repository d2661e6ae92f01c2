#include "gui/state/history.h"

#include <algorithm>
#include <utility>

namespace lumora::gui {

std::shared_ptr<const PageList> share_pages(std::vector<PageSlot> slots) {
    PageList pages;
    for (PageSlot& slot : slots) pages.push_back(std::make_shared<const PageSlot>(std::move(slot)));
    return std::make_shared<const PageList>(std::move(pages));
}

bool operator==(const Arrangement& a, const Arrangement& b) {
    const auto same_page = [](const SlotPointer& x, const SlotPointer& y) { return x == y || *x == *y; };
    return (a.pages == b.pages || std::ranges::equal(*a.pages, *b.pages, same_page)) &&
           a.watermark == b.watermark && a.page_numbers == b.page_numbers;
}

void History::record(HistoryStep step) {
    if (undo_.size() == max_steps) undo_.erase(undo_.begin());
    undo_.push_back(std::move(step));
    redo_.clear();
}

void History::undone() {
    redo_.push_back(std::move(undo_.back()));
    undo_.pop_back();
}

void History::redone() {
    if (undo_.size() == max_steps) undo_.erase(undo_.begin());
    undo_.push_back(std::move(redo_.back()));
    redo_.pop_back();
}

void History::clear() {
    undo_.clear();
    redo_.clear();
}

void History::forget_records(const std::set<PageRef>& pages) {
    const auto is_of_them = [&](const HistoryStep& step) {
        const auto* record = std::get_if<RecordStep>(&step.change);
        return record && pages.contains(record->page);
    };
    std::erase_if(undo_, is_of_them);
    std::erase_if(redo_, is_of_them);
}

}  // namespace lumora::gui
