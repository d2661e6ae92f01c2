#include "platform/confinement.h"

#include <fcntl.h>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/landlock.h>
#include <linux/seccomp.h>
#include <poll.h>
#include <sched.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <system_error>
#include <thread>
#include <vector>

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

#if defined(__x86_64__)
constexpr std::uint32_t architecture = AUDIT_ARCH_X86_64;
constexpr std::uint32_t first_foreign_call = 0x40000000;  // a second set of numbers for the same calls
#elif defined(__aarch64__)
constexpr std::uint32_t architecture = AUDIT_ARCH_AARCH64;
constexpr std::uint32_t first_foreign_call = 0xFFFFFFFF;
#endif

// Calls that change files, ways to a process that could do so in this one's place, and what
// reaches other processes or leaves something behind in the kernel.
constexpr std::uint32_t refused_calls[] = {
    __NR_unlinkat,
    __NR_renameat2,
    __NR_mkdirat,
    __NR_linkat,
    __NR_symlinkat,
    __NR_mknodat,
    __NR_truncate,
    __NR_fchmod,
    __NR_fchmodat,
    __NR_fchown,
    __NR_fchownat,
    __NR_utimensat,
    __NR_setxattr,
    __NR_lsetxattr,
    __NR_fsetxattr,
    __NR_removexattr,
    __NR_lremovexattr,
    __NR_fremovexattr,
    452,
    463,
    466,
    469,  // fchmodat2, setxattrat, removexattrat, file_setattr: newer than the headers
    // Types into a terminal, makes files unchangeable, and a thousand things more, none of which
    // a reader of files needs.
    __NR_ioctl,
    __NR_execve,
    __NR_execveat,
    __NR_ptrace,
    __NR_process_vm_readv,
    __NR_process_vm_writev,
    __NR_pidfd_open,
    __NR_pidfd_getfd,
    __NR_kill,
    __NR_tkill,
    __NR_tgkill,
    __NR_rt_sigqueueinfo,
    __NR_rt_tgsigqueueinfo,
    __NR_pidfd_send_signal,
    __NR_prlimit64,
    __NR_setpriority,
    __NR_ioprio_set,
    __NR_sched_setaffinity,
    __NR_sched_setattr,
    __NR_sched_setparam,
    __NR_sched_setscheduler,
    __NR_socket,
    __NR_socketpair,
    __NR_bind,
    __NR_connect,
    __NR_sendto,
    __NR_sendmsg,
    __NR_sendmmsg,
    __NR_mq_open,
    __NR_mq_unlink,
    __NR_msgget,
    __NR_semget,
    __NR_shmget,
    __NR_add_key,
    __NR_request_key,
    __NR_keyctl,
    __NR_unshare,
    __NR_setns,
    __NR_mount,
    __NR_bpf,
    __NR_perf_event_open,
    __NR_userfaultfd,
    __NR_io_uring_setup,
    __NR_renameat,
#if defined(__x86_64__)
    __NR_creat,
    __NR_unlink,
    __NR_rename,
    __NR_mkdir,
    __NR_rmdir,
    __NR_link,
    __NR_symlink,
    __NR_mknod,
    __NR_chmod,
    __NR_chown,
    __NR_lchown,
    __NR_utime,
    __NR_utimes,
    __NR_futimesat,
    __NR_fork,
    __NR_vfork,
#endif
};

Result<> refuse_calls() {
    constexpr std::uint32_t allow = SECCOMP_RET_ALLOW;
    constexpr std::uint32_t refuse = SECCOMP_RET_ERRNO | EPERM;
    constexpr std::uint32_t unknown = SECCOMP_RET_ERRNO | ENOSYS;  // callers then try an older call
    std::vector<sock_filter> filter;
    const auto load = [&](std::size_t offset) {
        filter.push_back(BPF_STMT(BPF_LD | BPF_W | BPF_ABS, static_cast<std::uint32_t>(offset)));
    };
    const auto give = [&](std::uint32_t verdict) { filter.push_back(BPF_STMT(BPF_RET | BPF_K, verdict)); };
    // When the comparison fails, the next `skipped` instructions are passed over.
    const auto when = [&](int comparison, std::uint32_t value, std::uint8_t skipped) {
        filter.push_back(
            BPF_JUMP(static_cast<std::uint16_t>(BPF_JMP | comparison | BPF_K), value, 0, skipped));
    };
    const auto refuse_argument = [&](std::uint32_t call, std::size_t argument, std::uint32_t value) {
        when(BPF_JEQ, call, 4);
        load(offsetof(seccomp_data, args) + argument * sizeof(std::uint64_t));
        when(BPF_JEQ, value, 1);
        give(refuse);
        load(offsetof(seccomp_data, nr));
    };
    const auto decide_by_argument = [&](std::uint32_t call, std::size_t argument, std::uint32_t bits,
                                        std::uint32_t any_set, std::uint32_t none_set) {
        when(BPF_JEQ, call, 4);
        load(offsetof(seccomp_data, args) + argument * sizeof(std::uint64_t));
        when(BPF_JSET, bits, 1);
        give(any_set);
        give(none_set);
    };

    load(offsetof(seccomp_data, arch));
    filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, architecture, 1, 0));
    give(refuse);
    load(offsetof(seccomp_data, nr));
    when(BPF_JGE, first_foreign_call, 1);
    give(refuse);
    for (const std::uint32_t call : refused_calls) {
        when(BPF_JEQ, call, 1);
        give(refuse);
    }
    // These two hide their flags in memory, where a filter can't look.
    for (const std::uint32_t call : {__NR_clone3, __NR_openat2}) {
        when(BPF_JEQ, call, 1);
        give(unknown);
    }
    // Any signal can be sent by way of a descriptor that reports to another process.
    for (const std::uint32_t command : {F_SETOWN, F_SETOWN_EX, F_SETSIG})
        refuse_argument(__NR_fcntl, 1, command);
    constexpr std::uint32_t writing = O_WRONLY | O_RDWR | O_CREAT | O_TRUNC;
    decide_by_argument(__NR_openat, 2, writing, refuse, allow);
#if defined(__x86_64__)
    decide_by_argument(__NR_open, 1, writing, refuse, allow);
#endif
    decide_by_argument(__NR_clone, 0, CLONE_THREAD, allow, refuse);
    give(allow);

    const sock_fprog program{static_cast<unsigned short>(filter.size()), filter.data()};
    if (prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0) return {};
    return fail(failure, system_error(errno));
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
    return refuse_calls();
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
