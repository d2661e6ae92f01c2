#include "export/docx/page_pictures.h"

namespace lumora::docx {

PagePictures::PagePictures(Reader read, std::vector<Wanted> wanted)
    : read_(std::move(read)), wanted_(wanted.begin(), wanted.end()) {
    if (!read_) wanted_.clear();
}

const PagePicture* PagePictures::turn_to(std::size_t position) {
    current_.reset();
    read_ahead();
    if (ahead_.empty() || ahead_.front().first != position) return nullptr;
    current_ = ahead_.front().second.get();
    ahead_.pop_front();
    read_ahead();
    return current_ ? &*current_ : nullptr;
}

void PagePictures::read_ahead() {
    constexpr std::size_t most = 3;
    while (ahead_.size() < most && !wanted_.empty()) {
        const Wanted page = wanted_.front();
        wanted_.pop_front();
        ahead_.emplace_back(page.position, std::async(std::launch::async, [this, page] {
                                std::optional<PagePicture> picture;
                                if (auto image = read_(page.position)) picture.emplace(std::move(*image));
                                if (picture && page.with_mask)
                                    picture->mask = preprocess::build_red_ink_mask(picture->image);
                                return picture;
                            }));
    }
}

}  // namespace lumora::docx
