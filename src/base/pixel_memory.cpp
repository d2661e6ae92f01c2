#include "base/pixel_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <mutex>
#include <new>
#include <vector>

namespace lumora {
namespace {

// Fresh memory comes in pages of this size. In the usual 4 KiB, merely touching a page image of 300 dpi for
// the first time takes longer than ten passes over it.
constexpr std::size_t large_page = 2 << 20;

#ifdef __SANITIZE_ADDRESS__
constexpr std::size_t least_block = SIZE_MAX;  // it watches the usual store only
#else
constexpr std::size_t least_block = large_page;
#endif

struct Block {
    std::uint8_t* bytes;
    std::size_t size;
};

std::size_t block_size(std::size_t size) {
    return (size + large_page - 1) / large_page * large_page;
}

std::uint8_t* fetch_block(std::size_t size) {
    void* memory =
        mmap(nullptr, size + large_page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return nullptr;
    auto* const start = static_cast<std::uint8_t*>(memory);
    const std::size_t before = -reinterpret_cast<std::uintptr_t>(start) % large_page;
    if (before > 0) munmap(start, before);
    munmap(start + before + size, large_page - before);
    (void)madvise(start + before, size, MADV_HUGEPAGE);
    return start + before;
}

// Blocks that nobody uses, the one given back last at the end.
class IdleBlocks {
  public:
    // One that is hardly larger; null: there is none.
    std::uint8_t* take(std::size_t& size) {
        const std::lock_guard guard(lock_);
        const auto fits = [&](const Block& b) { return b.size >= size && b.size <= size + size / 4; };
        const auto found = std::find_if(blocks_.rbegin(), blocks_.rend(), fits);
        if (found == blocks_.rend()) return nullptr;
        const Block block = *found;
        blocks_.erase(std::next(found).base());
        total_ -= block.size;
        size = block.size;
        return block.bytes;
    }

    void add(Block block) {
        const std::lock_guard guard(lock_);
        blocks_.push_back(block);
        total_ += block.size;
        drop_surplus();
    }

    void keep(std::size_t most) {
        const std::lock_guard guard(lock_);
        most_ = most;
        drop_surplus();
    }

  private:
    void drop_surplus() {
        auto first_kept = blocks_.begin();
        for (; total_ > most_; ++first_kept) {
            munmap(first_kept->bytes, first_kept->size);
            total_ -= first_kept->size;
        }
        blocks_.erase(blocks_.begin(), first_kept);
    }

    std::mutex lock_;
    std::vector<Block> blocks_;
    std::size_t total_ = 0;
    std::size_t most_ = 0;
};

// Never destroyed: pictures may outlive everything else.
IdleBlocks& idle_blocks() {
    static IdleBlocks& blocks = *new IdleBlocks;
    return blocks;
}

}  // namespace

void GiveBackPixels::operator()(std::uint8_t* bytes) const {
    if (size < least_block)
        delete[] bytes;
    else
        idle_blocks().add({bytes, size});
}

PixelBytes take_pixel_bytes(std::size_t size) {
    if (size < least_block) return {new (std::nothrow) std::uint8_t[size], {size}};
    size = block_size(size);
    std::uint8_t* bytes = idle_blocks().take(size);
    if (!bytes) bytes = fetch_block(size);
    return {bytes, {size}};
}

void keep_idle_pixel_bytes(std::size_t most) {
    idle_blocks().keep(most);
}

}  // namespace lumora
