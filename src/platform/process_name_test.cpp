#include "platform/process_name.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace lumora {
namespace {

TEST(ProcessName, TellsWhetherItsProcessStillRuns) {
    const std::string starter = process_name(getppid());
    EXPECT_TRUE(is_other_process(starter)) << starter;
    EXPECT_FALSE(is_other_process(starter + "0"));  // the same number, but begun at another time
    for (const std::string& name : {own_process_name(), std::string(), std::string("999999999-1")})
        EXPECT_FALSE(is_other_process(name)) << name;
}

}  // namespace
}  // namespace lumora
