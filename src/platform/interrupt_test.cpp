#include "platform/interrupt.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

namespace lumora {

TEST(Interrupt, NotesWhatAsksTheProgramToEnd) {
    struct Case {
        int signal;
        bool ignored, noted;  // as `nohup` ignores
    };
    for (const auto& [signal, ignored, noted] : {Case{SIGINT, false, true}, Case{SIGTERM, false, true},
                                                 Case{SIGHUP, false, true}, Case{SIGHUP, true, false}}) {
        SCOPED_TRACE(signal);
        const pid_t program = fork();
        if (program == 0) {
            if (ignored) std::signal(signal, SIG_IGN);
            (void)interrupt_requested();
            for (int i = 0; i < 2; ++i) (void)raise(signal);  // as `timeout` does
            _exit(interrupt_requested() ? 1 : 0);
        }
        int status = -1;
        waitpid(program, &status, 0);
        ASSERT_TRUE(WIFEXITED(status));
        EXPECT_EQ(WEXITSTATUS(status), noted);
    }
}

}  // namespace lumora
