#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "base/result.h"
#include "command/page_image.h"
#include "jobs/command_context.h"
#include "store/lru_cache.h"
#include "store/records.h"

namespace lumora::command {

// Pictures of pages for a window that must never wait: they are read on threads of their own, and
// those used last are kept.
class PagePictures {
  public:
    struct Wanted {
        std::uint64_t page = 0;
        bool prefer_processed = true;    // see load_page_image_by_kind
        std::uint32_t longest_side = 0;  // shrunk to it, as for a thumbnail; 0: as stored
        bool operator==(const Wanted&) const = default;
    };
    using Picture = std::shared_ptr<const PageImage>;

    // `arrived` is called on another thread whenever a picture or an error has come: then it is
    // worth asking again. The context must outlive this.
    explicit PagePictures(CommandContext& context, std::function<void()> arrived = {});
    ~PagePictures();

    // Gives at once what is there. None: the picture is coming. What was asked for last comes first,
    // and what nobody asks for again may never come.
    //
    // After a page was recognised anew its old picture is given until the new one has come.
    [[nodiscard]] std::optional<Result<Picture>> get(const Document& document, const Wanted& wanted);

  private:
    struct Request {
        std::string key;
        Document document;  // without its pages
        Wanted wanted;
        std::uint64_t version;
    };
    struct Entry {
        Result<Picture> picture;
        std::uint64_t version;  // of the page's record when the picture was read
    };

    void read_pictures();

    CommandContext& context_;
    std::function<void()> arrived_;
    std::mutex mutex_;
    std::condition_variable changed_;
    LruCache<std::string, Entry> pictures_;
    std::list<Request> waiting_;        // the latest first
    std::vector<std::string> reading_;  // keys
    bool ending_ = false;
    std::vector<std::jthread> readers_;  // end first
};

}  // namespace lumora::command
