#include "gui/dialogs/background_task.h"

#include <QCoreApplication>

namespace lumora::gui {

void BackgroundTask::stop() {
    if (state_) state_->cancel = true;
    state_.reset();
}

void BackgroundTask::run(std::function<std::function<void()>(TaskState&)> work,
                         const std::function<void(Error)>& failed) {
    stop();
    state_ = std::make_shared<TaskState>();
    const auto started = context_.start_thread([this, state = state_, work = std::move(work), failed] {
        std::function<void()> finish;
        try {
            finish = work(*state);
        } catch (...) {
            finish = [failed] { failed(Error("Tác vụ đã dừng.")); };
        }
        if (state->cancel) return;  // nobody wants the result: it goes here and now
        QMetaObject::invokeMethod(
            qApp,
            [this, state, finish = std::move(finish)] {
                if (state->cancel) return;  // set on this thread alone; `this` may be gone
                state_.reset();
                finish();
            },
            Qt::QueuedConnection);
    });
    if (started) return;
    state_.reset();
    failed(Error("Không thể bắt đầu: " + started.error().message));
}

}  // namespace lumora::gui
