#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <algorithm>
#include <condition_variable>

#include "automation/handoff/running_editor.h"
#include "base/test_folder.h"

namespace lumora::automation {
namespace {

using namespace std::chrono_literals;

TEST(FileRequest, StartsOfOneSelectionBecomeOneRequest) {
    const RequestMerger::Time start{};
    struct Case {
        const char* name;
        std::vector<FileRequest> requests;  // 100 ms apart
        FileRequest expected;
        std::chrono::milliseconds due;
    };
    const Case cases[] = {
        {"one file each",
         {{FileAction::Open, {"/c"}}, {FileAction::Open, {"/a"}}, {FileAction::Open, {"/b"}}},
         {FileAction::Open, {"/a", "/b", "/c"}},
         480ms},
        {"the first action holds",
         {{FileAction::MergeA4, {"/b"}}, {FileAction::OcrPro, {"/a"}}},
         {FileAction::MergeA4, {"/a", "/b"}},
         380ms},
        {"twice the same file",
         {{FileAction::Open, {"/a"}}, {FileAction::Open, {"/a"}}},
         {FileAction::Open, {"/a"}},
         380ms},
        {"focus only: at once", {{}}, {}, 0ms},
        {"focus among files", {{FileAction::OcrPro, {"/a"}}, {}}, {FileAction::OcrPro, {"/a"}}, 380ms},
        {"files after focus", {{}, {FileAction::OcrPro, {"/a"}}}, {FileAction::OcrPro, {"/a"}}, 380ms},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        RequestMerger merger;
        EXPECT_FALSE(merger.due());
        auto now = start;
        for (const FileRequest& request : c.requests) merger.add(request, std::exchange(now, now + 100ms));
        EXPECT_EQ(merger.due(), start + c.due);
        EXPECT_EQ(merger.take(), c.expected);
        EXPECT_FALSE(merger.due());
    }
}

TEST(FileRequest, RefusesWhatNoStartWouldSend) {
    const FileRequest request{FileAction::MergeA4, {"/nhà/a \"1\".pdf", "/b"}, "token"};
    EXPECT_EQ(read_request(write_request(request).value()), request);
    EXPECT_EQ(read_request(R"({"action":"RestoreFocus","paths":[],"later":1})"), FileRequest{});
    for (const char* text : {"", "{}", R"({"action":"Open"})", R"({"action":"Open","paths":[]})",
                             R"({"action":"Delete","paths":["/a"]})", R"({"action":"Open","paths":["a"]})",
                             R"({"action":"Open","paths":[1]})", R"({"action":"Open","paths":["/a"]} x)"})
        EXPECT_FALSE(read_request(text)) << text;
    EXPECT_FALSE(write_request({FileAction::Open, {"/\xff"}}));
    EXPECT_FALSE(write_request({FileAction::Open, {std::string(max_request_bytes, '/')}}));
}

class RunningEditorTest : public testing::Test {
  protected:
    std::vector<FileRequest> wait_for_requests(RunningEditor& editor) {
        std::mutex mutex;
        std::condition_variable woken;
        bool called = false;
        editor.set_wake([&] {
            const std::lock_guard guard(mutex);
            called = true;
            woken.notify_one();
        });
        std::unique_lock lock(mutex);
        woken.wait_for(lock, 10s, [&] { return called; });
        lock.unlock();
        editor.set_wake({});
        return editor.take_requests();
    }
    const TestFolder folder_;
    const std::filesystem::path socket_ = folder_ / "socket";
};

TEST_F(RunningEditorTest, TakesFilesOfLaterStarts) {
    const FileRequest request{FileAction::OcrPro, {"/a.pdf"}};
    EXPECT_FALSE(send_request(socket_, request));
    auto editor = RunningEditor::start(socket_);
    ASSERT_TRUE(editor);
    EXPECT_FALSE(RunningEditor::start(socket_));

    // Somebody who connects and says nothing, and somebody who talks nonsense, hold nobody up.
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    std::ranges::copy(socket_.native(), address.sun_path);
    const File silent(::socket(AF_UNIX, SOCK_STREAM, 0)), nonsense(::socket(AF_UNIX, SOCK_STREAM, 0));
    for (const File* file : {&silent, &nonsense})
        ASSERT_EQ(connect(file->descriptor(), reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    EXPECT_EQ(send(nonsense.descriptor(), "{]", 2, 0), 2);
    shutdown(nonsense.descriptor(), SHUT_WR);

    EXPECT_TRUE(send_request(socket_, request));
    EXPECT_EQ(wait_for_requests(*editor), std::vector{request});

    // The next editor takes over, also from one that crashed and left its socket behind.
    editor.reset();
    std::filesystem::create_symlink("nowhere", socket_);
    EXPECT_TRUE(RunningEditor::start(socket_));
}

}  // namespace
}  // namespace lumora::automation
