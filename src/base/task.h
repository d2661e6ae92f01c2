#pragma once

#include <atomic>
#include <cstddef>
#include <functional>

#include "base/result.h"

namespace lumora {

class ThreadPool;

// Who waits for a piece of work.
enum class Urgency {
    Background,  // a run over pages
    Editor,      // a user in front of the page: taken before all work in the background
};

// What a long call has to know of the work that it belongs to. The default is work that this
// thread does alone, to its end. Everything named must outlive the call.
struct Task {
    const std::atomic<bool>* cancel = nullptr;  // once true, the result is no longer wanted
    ThreadPool* pool = nullptr;                 // lends its free threads
    Urgency urgency = Urgency::Background;

    [[nodiscard]] bool cancelled() const { return cancel && *cancel; }

    // The error of a call that stopped because of `cancel`: see Error::cancelled.
    [[nodiscard]] Result<> go_on() const;

    // Does work(0) to work(count - 1) in any order, on this thread and those that are free. Once
    // cancelled it begins no more: ask go_on() afterwards. An exception ends it and comes out here.
    void for_each(std::size_t count, const std::function<void(std::size_t)>& work) const;
};

}  // namespace lumora
