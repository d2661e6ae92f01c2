#include "platform/helper_process.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdlib>
#include <utility>
#include <vector>

extern char** environ;

namespace lumora {
namespace {

// Above the standard descriptors even when the program was started without them, so that
// placing one end in the new process never overwrites the other.
Result<File> lift(int descriptor) {
    const File low(descriptor);
    File high(fcntl(descriptor, F_DUPFD_CLOEXEC, 3));
    if (!high) return std::unexpected(system_error(errno));
    return high;
}

// Ours, and one setting more: the C library takes large pieces of memory in large pages, which
// makes drawing a scanned page a quarter faster. Other C libraries ignore it.
std::vector<char*> environment() {
    static char large_pages[] = "GLIBC_TUNABLES=glibc.malloc.hugetlb=1";
    std::vector<char*> variables;
    for (char** variable = environ; *variable; ++variable) variables.push_back(*variable);
    if (!std::getenv("GLIBC_TUNABLES")) variables.push_back(large_pages);
    variables.push_back(nullptr);
    return variables;
}

Result<pid_t> spawn(const char* role, const char* program, const File& input, const File& output) {
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_init(&actions);
    posix_spawnattr_init(&attributes);
    posix_spawn_file_actions_adddup2(&actions, input.descriptor(), STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, output.descriptor(), STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);

    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    // A session of its own has no terminal: neither do its keys reach the process, nor can the
    // process type into it as if it were the user.
    posix_spawnattr_setflags(&attributes,
                             POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSID);

    const std::string executable = program ? (executable_folder() / program).string() : "/proc/self/exe";
    char* const arguments[] = {const_cast<char*>("lumora_ocr"), const_cast<char*>(role), nullptr};
    pid_t id = 0;
    const int reason =
        posix_spawn(&id, executable.c_str(), &actions, &attributes, arguments, environment().data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (reason != 0) return std::unexpected(system_error(reason));
    return id;
}

// What posix_spawn does above, in the copy itself.
void leave_parent(const File& input, const File& output) {
    constexpr int first_other = STDERR_FILENO + 1;
    const File nothing(open("/dev/null", O_WRONLY | O_CLOEXEC));
    if (dup2(input.descriptor(), STDIN_FILENO) < 0 || dup2(output.descriptor(), STDOUT_FILENO) < 0 ||
        dup2(nothing.descriptor(), STDERR_FILENO) < 0 || close_range(first_other, ~0U, 0) != 0 ||
        setsid() < 0 || prctl(PR_SET_PDEATHSIG, SIGKILL) != 0)
        _exit(1);
    for (int number = 1; number < NSIG; ++number) signal(number, SIG_DFL);
}

}  // namespace

Result<HelperProcess> HelperProcess::start(const char* role, const char* program) {
    return connect(
        [&](const File& input, const File& output) { return spawn(role, program, input, output); });
}

Result<HelperProcess> HelperProcess::copy(const std::function<void()>& work) {
    return connect([&](const File& input, const File& output) -> Result<pid_t> {
        const pid_t id = fork();
        if (id < 0) return std::unexpected(system_error(errno));
        if (id > 0) return id;
        leave_parent(input, output);
        work();
        _exit(1);
    });
}

Result<HelperProcess> HelperProcess::connect(const Spawn& spawn) {
    // The input is a socket because writing to a dead process must be an error here and not
    // a signal that ends the program. The output is a pipe, which moves pictures faster.
    std::array<int, 2> sockets{}, pipe{};
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets.data()) != 0)
        return fail("Thiếu ống điều khiển PDF", system_error(errno));
    File input = TRY(lift(sockets[0]));
    const File their_input = TRY(lift(sockets[1]));
    if (pipe2(pipe.data(), O_CLOEXEC) != 0) return fail("Thiếu ống kết quả PDF", system_error(errno));
    File output = TRY(lift(pipe[0]));
    const File their_output = TRY(lift(pipe[1]));
    // As large as an ordinary user may have it; a refusal only costs speed.
    (void)fcntl(output.descriptor(), F_SETPIPE_SZ, 1 << 20);
    const pid_t id = TRY(spawn(their_input, their_output));
    return HelperProcess(id, std::move(input), std::move(output));
}

HelperProcess::HelperProcess(HelperProcess&& other) noexcept
    : id_(std::exchange(other.id_, 0)), input_(std::move(other.input_)), output_(std::move(other.output_)) {}

HelperProcess& HelperProcess::operator=(HelperProcess&& other) noexcept {
    std::swap(id_, other.id_);
    std::swap(input_, other.input_);
    std::swap(output_, other.output_);
    return *this;
}

HelperProcess::~HelperProcess() {
    if (!running()) return;
    kill(id_, SIGKILL);
    while (waitpid(id_, nullptr, 0) < 0 && errno == EINTR) {
    }
}

bool HelperProcess::running() {
    // The number of a process that was waited for may belong to another one at once.
    if (id_ != 0 && waitpid(id_, nullptr, WNOHANG) != 0) id_ = 0;
    return id_ != 0;
}

Result<> HelperProcess::send(std::span<const std::uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = ::send(input_.descriptor(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return std::unexpected(system_error(errno));
        bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return {};
}

bool HelperProcess::wait_for_output(Deadline deadline) const {
    while (true) {
        const auto left =
            std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
        pollfd ready{output_.descriptor(), POLLIN, 0};
        const int events = poll(&ready, 1, static_cast<int>(std::max<std::int64_t>(left.count(), 0)));
        if (events < 0 && errno == EINTR) continue;
        return events != 0;  // an error shows when it is read
    }
}

Result<> HelperProcess::receive(std::span<std::uint8_t> bytes, Deadline deadline) {
    while (!bytes.empty()) {
        if (!wait_for_output(deadline)) return std::unexpected(system_error(ETIMEDOUT));
        const ssize_t count = read(output_.descriptor(), bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return std::unexpected(system_error(errno));
        if (count == 0) return std::unexpected(system_error(EPIPE));
        bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return {};
}

}  // namespace lumora
