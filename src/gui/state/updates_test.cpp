#include "gui/state/updates.h"

#include <chrono>
#include <thread>

#include "updater/updater_fixture.h"

namespace lumora::gui {
namespace {

class UpdatesTest : public updater::UpdaterTest {
  protected:
    void SetUp() override {
        UpdaterTest::SetUp();
        setenv("LOCALAPPDATA", folder_.path().c_str(), 1);
        updates_.on_changed = [this] {
            if (seen_.empty() || seen_.back() != updates_.state()) seen_.push_back(updates_.state());
        };
    }
    void TearDown() override {
        unsetenv("LOCALAPPDATA");
        UpdaterTest::TearDown();
    }
    void finish() {
        while (updates_.poll()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }

    std::unique_ptr<CommandContext> context_ = create_command_context(folder_ / "projects");
    Updates updates_{*context_, program()};
    std::vector<UpdaterState> seen_;
};

TEST_F(UpdatesTest, GetsTheNewVersionReadyAndInstallsItWhenAsked) {
    updates_.start();
    finish();
    using enum UpdaterState;
    ASSERT_EQ(seen_, (std::vector{Checking, Downloading, Ready}));
    EXPECT_EQ(updates_.percent(), 100);

    updater::write(updates_.ready().archive, "something else");
    std::string fault;
    updates_.install([&](const Result<>& installed) { fault = installed.error().message; });
    finish();
    EXPECT_EQ(fault, "Tệp nén cập nhật bị hỏng hoặc sai chữ ký SHA-256");
    EXPECT_EQ(updates_.state(), Ready);

    updater::write(updates_.ready().archive, content_of(package()));
    updates_.install([](const Result<>& installed) { EXPECT_TRUE(installed); });
    finish();
    EXPECT_EQ(updates_.state(), Installed);
}

TEST_F(UpdatesTest, AsksNobodyWithoutSettings) {
    std::filesystem::remove(program() / "update.json");
    updates_.start();
    EXPECT_FALSE(updates_.poll());
    EXPECT_EQ(updates_.state(), UpdaterState::UpToDate);
}

}  // namespace
}  // namespace lumora::gui
