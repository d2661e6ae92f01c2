#include "base/task.h"

#include "base/thread_pool.h"

namespace lumora {

Result<> Task::go_on() const {
    if (!cancelled()) return {};
    Error error("Đã hủy tác vụ");
    error.cancelled = true;
    return std::unexpected(std::move(error));
}

void Task::for_each(std::size_t count, const std::function<void(std::size_t)>& work) const {
    if (pool) return pool->for_each(count, work, *this);
    for (std::size_t i = 0; i < count && !cancelled(); ++i) work(i);
}

}  // namespace lumora
