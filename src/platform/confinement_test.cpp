#include "platform/confinement.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <thread>

#include "base/test_folder.h"

namespace lumora {
namespace {

TEST(Confinement, LeavesReadingAndTakesTheRest) {
    const TestFolder folder;
    const std::string file = folder / "file", other = folder / "other";
    std::ofstream(file) << "text";

    // Every attempt of a confined process, and whether it may succeed.
    const int open_file = open(file.c_str(), O_RDONLY);
    const pid_t child = fork();
    if (child == 0) {
        int answer = 0, pair[2];
        if (!confine_process(256 << 20)) _exit(100);
        const auto opens = [&](const std::string& path, int flags) {
            return open(path.c_str(), flags, 0600) >= 0;
        };
        bool thread_ran = false;
        std::thread([&] { thread_ran = true; }).join();
        const bool kept[] = {opens(file, O_RDONLY), thread_ran};
        const bool taken[] = {
            opens(file, O_WRONLY),
            opens(file, O_RDONLY | O_TRUNC),
            opens(other, O_RDWR | O_CREAT),
            unlink(file.c_str()) == 0,
            rename(file.c_str(), other.c_str()) == 0,
            truncate(file.c_str(), 0) == 0,
            chmod(file.c_str(), 0) == 0,
            mkdir(other.c_str(), 0700) == 0,
            socket(AF_UNIX, SOCK_STREAM, 0) >= 0,
            socketpair(AF_UNIX, SOCK_DGRAM, 0, pair) == 0,
            ioctl(open_file, FIONREAD, &answer) == 0,
            kill(getppid(), 0) == 0,
            fcntl(open_file, F_SETOWN, getppid()) == 0,  // who gets the signals of this file
            setpriority(PRIO_PROCESS, static_cast<id_t>(getppid()), 19) == 0,
            fork() >= 0,
            execl("/bin/true", "true", nullptr) == 0,
#if !defined(__SANITIZE_ADDRESS__)
            mmap(nullptr, 300 << 20, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0) !=
                MAP_FAILED,
#endif
        };
        for (std::size_t i = 0; i < std::size(kept); ++i)
            if (!kept[i]) _exit(50 + static_cast<int>(i));
        for (std::size_t i = 0; i < std::size(taken); ++i)
            if (taken[i]) _exit(1 + static_cast<int>(i));
        _exit(0);
    }
    close(open_file);
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFEXITED(status));
    EXPECT_EQ(WEXITSTATUS(status), 0) << "the number of the attempt that went wrong";
    EXPECT_EQ(std::filesystem::file_size(file), 4u);
}

}  // namespace
}  // namespace lumora
