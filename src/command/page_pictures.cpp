#include "command/page_pictures.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "platform/files.h"
#include "preprocess/transform.h"

namespace lumora::command {
namespace {

constexpr std::size_t most_pictures = 4096;
constexpr std::size_t most_bytes = 384 * mebibyte;  // some fifteen pages of 300 dpi, or all thumbnails
constexpr std::size_t most_waiting = 64;            // more than a window shows
constexpr std::size_t reader_count = 2;

Result<PagePictures::Picture> read_picture(CommandContext& context, const Document& document,
                                           const PagePictures::Wanted& wanted) {
    try {
        PageImage page =
            TRY(load_page_image_by_kind(context, document, wanted.page, wanted.prefer_processed));
        const std::uint32_t side = std::max(page.image.width(), page.image.height());
        if (wanted.longest_side > 0 && wanted.longest_side < side) {
            const auto shrink = [&](std::uint32_t length) {
                return std::max(
                    static_cast<std::uint32_t>(std::uint64_t{length} * wanted.longest_side / side), 1u);
            };
            page.image = preprocess::resize_rgb_image(page.image, shrink(page.image.width()),
                                                      shrink(page.image.height()));
        }
        return std::make_shared<const PageImage>(std::move(page));
    } catch (const std::exception& error) {
        return fail("Không thể đọc ảnh trang", Error(error.what()));
    }
}

// Thousands of records need not be copied at every question.
Document without_pages(const Document& document) {
    Document slim;
    slim.doc_id = document.doc_id;
    slim.source_path = document.source_path;
    slim.page_count = document.page_count;
    slim.options = document.options;
    return slim;
}

}  // namespace

PagePictures::PagePictures(CommandContext& context, std::function<void()> arrived)
    : context_(context), arrived_(std::move(arrived)), pictures_(most_pictures, most_bytes) {
    while (readers_.size() < reader_count) readers_.emplace_back([this] { read_pictures(); });
}

PagePictures::~PagePictures() {
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    changed_.notify_all();
}

std::optional<Result<PagePictures::Picture>> PagePictures::get(const Document& document,
                                                               const Wanted& wanted) {
    const std::string key = fmt::format("{}/{}/{}/{}", document.doc_id, wanted.page, wanted.prefer_processed,
                                        wanted.longest_side);
    const std::uint64_t version = context_.store->page_version(document.doc_id, wanted.page);
    const std::lock_guard lock(mutex_);
    const Entry* const entry = pictures_.find(key);
    const bool current = entry && entry->version == version;
    if (!current && std::ranges::find(reading_, key) == reading_.end()) {
        std::erase_if(waiting_, [&](const Request& request) { return request.key == key; });
        waiting_.push_front({key, without_pages(document), wanted, version});
        if (waiting_.size() > most_waiting) waiting_.pop_back();
        changed_.notify_one();
    }
    if (!entry) return std::nullopt;
    return entry->picture;
}

void PagePictures::read_pictures() {
    std::unique_lock lock(mutex_);
    while (true) {
        changed_.wait(lock, [&] { return ending_ || !waiting_.empty(); });
        if (ending_) return;
        const Request request = std::move(waiting_.front());
        waiting_.pop_front();
        reading_.push_back(request.key);
        lock.unlock();
        Result<Picture> picture = read_picture(context_, request.document, request.wanted);
        lock.lock();
        const std::size_t weight = picture ? (*picture)->image.bytes().size() : 1;
        pictures_.put(request.key, {std::move(picture), request.version}, weight);
        std::erase(reading_, request.key);
        if (!arrived_) continue;
        lock.unlock();
        arrived_();
        lock.lock();
    }
}

}  // namespace lumora::command
