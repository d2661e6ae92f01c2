#include "platform/confinement.h"

#include <fcntl.h>
#include <linux/landlock.h>
#include <poll.h>
#include <sched.h>
#include <seccomp.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <memory>
#include <system_error>
#include <thread>

namespace lumora {
namespace {

constexpr const char* failure = "Không thể hạ quyền ghi cho bộ giải mã PDF";

// Every right to change something below any folder, and no folder excepted. Kernels before
// 5.13 don't know this; there the filter of system calls stands alone.
Result<> refuse_writing() {
    constexpr std::uint64_t truncate = 1ULL << 14;  // newer than the headers of Debian 12
    constexpr std::uint64_t first_version = LANDLOCK_ACCESS_FS_WRITE_FILE | LANDLOCK_ACCESS_FS_REMOVE_DIR |
                                            LANDLOCK_ACCESS_FS_REMOVE_FILE | LANDLOCK_ACCESS_FS_MAKE_CHAR |
                                            LANDLOCK_ACCESS_FS_MAKE_DIR | LANDLOCK_ACCESS_FS_MAKE_REG |
                                            LANDLOCK_ACCESS_FS_MAKE_SOCK | LANDLOCK_ACCESS_FS_MAKE_FIFO |
                                            LANDLOCK_ACCESS_FS_MAKE_BLOCK | LANDLOCK_ACCESS_FS_MAKE_SYM;
    const long version = syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    if (version < 1) return {};
    const landlock_ruleset_attr refused{first_version | (version >= 3 ? truncate : 0)};
    const long rules = syscall(SYS_landlock_create_ruleset, &refused, sizeof refused, 0);
    if (rules < 0) return fail(failure, system_error(errno));
    const long restricted = syscall(SYS_landlock_restrict_self, rules, 0);
    const int reason = errno;
    close(static_cast<int>(rules));
    if (restricted == 0) return {};
    return fail(failure, system_error(reason));
}

// All that reading a file, working on it and answering takes. Whatever else this or a newer kernel offers is
// answered as an older kernel would: the caller then tries something else or gives up.
constexpr int allowed_calls[] = {
    // files and pipes, never to change them
    SCMP_SYS(read), SCMP_SYS(readv), SCMP_SYS(pread64), SCMP_SYS(write), SCMP_SYS(writev), SCMP_SYS(vmsplice),
    SCMP_SYS(lseek), SCMP_SYS(close), SCMP_SYS(dup), SCMP_SYS(poll), SCMP_SYS(ppoll), SCMP_SYS(fadvise64),
    SCMP_SYS(stat), SCMP_SYS(lstat), SCMP_SYS(fstat), SCMP_SYS(newfstatat), SCMP_SYS(statx), SCMP_SYS(access),
    SCMP_SYS(faccessat), SCMP_SYS(readlink), SCMP_SYS(readlinkat), SCMP_SYS(getdents64), SCMP_SYS(getcwd),
    // memory
    SCMP_SYS(brk), SCMP_SYS(mmap), SCMP_SYS(munmap), SCMP_SYS(mremap), SCMP_SYS(mprotect), SCMP_SYS(madvise),
    // own threads
    SCMP_SYS(futex), SCMP_SYS(set_robust_list), SCMP_SYS(rseq), SCMP_SYS(membarrier), SCMP_SYS(sched_yield),
    SCMP_SYS(sched_getaffinity), SCMP_SYS(getcpu), SCMP_SYS(gettid), SCMP_SYS(getpid), SCMP_SYS(exit),
    SCMP_SYS(exit_group), SCMP_SYS(rt_sigaction), SCMP_SYS(rt_sigprocmask), SCMP_SYS(rt_sigreturn),
    SCMP_SYS(sigaltstack), SCMP_SYS(restart_syscall),
    // time, chance, and what this machine is
    SCMP_SYS(clock_gettime), SCMP_SYS(clock_getres), SCMP_SYS(clock_nanosleep), SCMP_SYS(nanosleep),
    SCMP_SYS(gettimeofday), SCMP_SYS(time), SCMP_SYS(getrandom), SCMP_SYS(getrusage), SCMP_SYS(sysinfo),
    SCMP_SYS(uname), SCMP_SYS(getuid), SCMP_SYS(geteuid), SCMP_SYS(getgid), SCMP_SYS(getegid)};

// Calls that are allowed when one of their arguments has a value, in the bits named.
struct AllowedUse {
    int call;
    scmp_arg_cmp argument;
};

constexpr scmp_datum_t whole_int = 0xFFFFFFFF;  // the rest of the register may hold anything
constexpr scmp_datum_t writing = O_WRONLY | O_RDWR | O_CREAT | O_TRUNC;
constexpr AllowedUse allowed_uses[] = {
    {SCMP_SYS(open), {1, SCMP_CMP_MASKED_EQ, writing, 0}},
    {SCMP_SYS(openat), {2, SCMP_CMP_MASKED_EQ, writing, 0}},
    {SCMP_SYS(clone), {0, SCMP_CMP_MASKED_EQ, CLONE_THREAD, CLONE_THREAD}},
    {SCMP_SYS(fcntl), {1, SCMP_CMP_MASKED_EQ, whole_int, F_GETFD}},
    {SCMP_SYS(fcntl), {1, SCMP_CMP_MASKED_EQ, whole_int, F_GETFL}},
    {SCMP_SYS(fcntl), {1, SCMP_CMP_MASKED_EQ, whole_int, F_DUPFD_CLOEXEC}},
    {SCMP_SYS(prctl), {0, SCMP_CMP_MASKED_EQ, whole_int, PR_SET_NAME}},
};

Result<> allow_reading_only() {
    const std::unique_ptr<void, decltype(&seccomp_release)> filter(seccomp_init(SCMP_ACT_ERRNO(ENOSYS)),
                                                                   &seccomp_release);
    if (!filter) return fail(failure, system_error(ENOMEM));
    const auto check = [](int result) -> Result<> {
        if (result >= 0) return {};
        return fail(failure, system_error(-result));
    };
    for (const int call : allowed_calls)
        TRY(check(seccomp_rule_add_array(filter.get(), SCMP_ACT_ALLOW, call, 0, nullptr)));
#if defined(__SANITIZE_ADDRESS__)  // which tries by way of a pipe whether memory can be read
    for (const int call : {SCMP_SYS(pipe), SCMP_SYS(pipe2)})
        TRY(check(seccomp_rule_add_array(filter.get(), SCMP_ACT_ALLOW, call, 0, nullptr)));
#endif
    for (const auto& [call, argument] : allowed_uses)
        TRY(check(seccomp_rule_add_array(filter.get(), SCMP_ACT_ALLOW, call, 1, &argument)));
    return check(seccomp_load(filter.get()));
}

Result<> limit_resource(__rlimit_resource resource, std::uint64_t limit) {
    const rlimit limits{limit, limit};
    if (setrlimit(resource, &limits) == 0) return {};
    return fail("Không đặt được giới hạn bộ nhớ PDF", system_error(errno));
}

}  // namespace

Result<> confine_process(std::uint64_t max_memory) {
#if !defined(__SANITIZE_ADDRESS__)  // whose bookkeeping alone is larger than any limit
    TRY(limit_resource(RLIMIT_DATA, max_memory));
#endif
    TRY(limit_resource(RLIMIT_CORE, 0));
    if (prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) != 0) return fail(failure, system_error(errno));
    TRY(refuse_writing());
    return allow_reading_only();
}

Result<> exit_when_output_closes() {
    try {
        std::thread([] {
            // No event is asked for: an output without a reader is reported all the same.
            pollfd output{STDOUT_FILENO, 0, 0};
            while (poll(&output, 1, -1) < 0 && errno == EINTR) {
            }
            if (output.revents & POLLERR) _exit(1);
        }).detach();
        return {};
    } catch (const std::system_error& error) {
        return std::unexpected(system_error(error.code().value()));
    }
}

}  // namespace lumora
