#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace lumora {

// Pixels of all pages in work at once. A page takes some 13 bytes a pixel while it is worked
// on: this keeps a run near 1 GB, whatever the size of its pages.
inline constexpr std::uint64_t max_pixels_in_work = 70'000'000;

struct PixelBudget {
    std::mutex mutex;
    std::condition_variable freed;
    std::uint64_t used = 0;

    [[nodiscard]] std::uint64_t left() {
        const std::lock_guard lock(mutex);
        return used < max_pixels_in_work ? max_pixels_in_work - used : 0;
    }
};

// Room for the pixels of one page, held until it goes. Waits for others to end; a page alone
// always gets in.
class PixelShare {
  public:
    PixelShare(PixelBudget& budget, std::uint64_t pixels) : budget_(budget), pixels_(pixels) {
        std::unique_lock lock(budget.mutex);
        budget.freed.wait(lock,
                          [&] { return budget.used == 0 || budget.used + pixels <= max_pixels_in_work; });
        budget.used += pixels;
    }
    PixelShare(const PixelShare&) = delete;
    PixelShare& operator=(const PixelShare&) = delete;
    ~PixelShare() {
        {
            const std::lock_guard lock(budget_.mutex);
            budget_.used -= pixels_;
        }
        budget_.freed.notify_all();
    }

  private:
    PixelBudget& budget_;
    std::uint64_t pixels_;
};

}  // namespace lumora
