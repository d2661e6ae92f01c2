#include "base/file_write.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "base/test_folder.h"

namespace lumora {
namespace {

namespace fs = std::filesystem;

class FileWrite : public ::testing::Test {
  protected:
    const TestFolder folder;
};

TEST_F(FileWrite, KeepsPermissionsOfTheOldFile) {
    const fs::path file = folder / "a.txt";
    ASSERT_TRUE(write_file_atomic(file, "cũ"));
    chmod(file.c_str(), 0640);
    ASSERT_TRUE(write_file_atomic(file, "mới"));
    EXPECT_EQ(content_of(file), "mới");
    struct stat status {};
    stat(file.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
}

TEST_F(FileWrite, AFailedWriterLeavesTheOldFileAndNothingElse) {
    const fs::path file = folder / "a.txt";
    ASSERT_TRUE(write_file_atomic(file, "cũ"));
    const auto result = write_file_atomic(file, [](const fs::path& temporary) -> Result<> {
        std::ofstream(temporary) << "nửa";
        return fail("hỏng");
    });
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().message, "hỏng");
    EXPECT_EQ(content_of(file), "cũ");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);
}

TEST_F(FileWrite, RemovesWhatAKilledProgramLeftLongAgo) {
    const struct {
        const char* name;
        int hours;
        bool stays;
    } cases[] = {{".tmp-lumora-abc123", 2, false},
                 {".tmp-lumora-abc124", 0, true},  // another program may be writing it
                 {".tmpabc123", 2, true},
                 {"a.txt", 2, true}};
    for (const auto& c : cases) {
        std::ofstream(folder / c.name) << "nửa";
        fs::last_write_time(folder / c.name, fs::file_time_type::clock::now() - std::chrono::hours(c.hours));
    }
    ASSERT_TRUE(write_file_atomic(folder / "b.txt", "b"));
    for (const auto& c : cases) EXPECT_EQ(fs::exists(folder / c.name), c.stays) << c.name;
}

TEST_F(FileWrite, NamesTheTargetWhenItsFolderIsMissing) {
    const auto result = write_file_atomic(folder / "x" / "a.txt", "a");
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().message, "Không thể lưu " + (folder / "x" / "a.txt").string());
    EXPECT_TRUE(result.error().is_not_found());
}

}  // namespace
}  // namespace lumora
