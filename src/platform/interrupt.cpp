#include "platform/interrupt.h"

#include <chrono>
#include <csignal>

namespace lumora {
namespace {

using Clock = std::chrono::steady_clock;

std::atomic<bool> requested = false;
std::atomic<Clock::rep> first_request = 0;
std::atomic<void (*)()> call_back = nullptr;

extern "C" void note_request(int signal) {
    const Clock::rep now = Clock::now().time_since_epoch().count();
    // `timeout` asks twice in the same moment: the program, and all that were started with it.
    if (!requested.exchange(true))
        first_request = now;
    else if (Clock::duration(now - first_request) > std::chrono::seconds(1))
        std::signal(signal, SIG_DFL), (void)raise(signal);
    if (const auto call = call_back.load()) call();
}

}  // namespace

const std::atomic<bool>& interrupt_requested() {
    static const bool installed = [] {
        struct sigaction action {};
        action.sa_handler = note_request;
        sigaction(SIGINT, &action, nullptr);
        sigaction(SIGTERM, &action, nullptr);
        struct sigaction usual {};
        sigaction(SIGHUP, nullptr, &usual);
        if (usual.sa_handler != SIG_IGN) sigaction(SIGHUP, &action, nullptr);  // not with `nohup`
        return true;
    }();
    (void)installed;
    return requested;
}

void on_interrupt(void (*call)()) {
    call_back = call;
}

}  // namespace lumora
