#include "platform/interrupt.h"

#include <csignal>

namespace lumora {
namespace {

std::atomic<bool> requested = false;
std::atomic<void (*)()> call_back = nullptr;

extern "C" void note_request(int /*signal*/) {
    requested = true;
    if (const auto call = call_back.load()) call();
}

}  // namespace

const std::atomic<bool>& interrupt_requested() {
    static const bool installed = [] {
        struct sigaction action {};
        action.sa_handler = note_request;
        action.sa_flags = static_cast<int>(SA_RESETHAND);
        sigaction(SIGINT, &action, nullptr);
        sigaction(SIGTERM, &action, nullptr);
        return true;
    }();
    (void)installed;
    return requested;
}

void on_interrupt(void (*call)()) {
    call_back = call;
}

}  // namespace lumora
