#include "platform/own_results.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <thread>

#include "base/test_folder.h"

namespace lumora {
namespace {

namespace fs = std::filesystem;

class OwnResultsTest : public testing::Test {
  protected:
    static void write(const fs::path& path, const std::string& text) { std::ofstream(path) << text; }

    // Results of "scan", one for each ending, that hold the name of their source; gives their names, and what
    // is told of them.
    [[nodiscard]] std::vector<std::string> publish(const std::string& source,
                                                   const std::vector<std::string>& endings = {".txt"},
                                                   std::string* note = nullptr) const {
        auto results = OwnResults::create(folder_ / "out", "scan").value();
        for (const std::string& ending : endings) {
            write(results.staging() / ending, source);
            results.add(results.staging() / ending, ending);
        }
        const auto published = results.publish(source).value();
        if (note) *note = published.note;
        std::vector<std::string> names;
        for (const fs::path& path : published.paths) names.push_back(path.filename());
        return names;
    }

    [[nodiscard]] std::string content(const char* name) const { return content_of(folder_ / "out" / name); }

    TestFolder folder_;
};

using Names = std::vector<std::string>;

TEST_F(OwnResultsTest, ReplaceOnlyWhatWasMadeFromTheSameSource) {
    EXPECT_EQ(publish("a"), Names{"scan.txt"});
    if (!is_made_from(folder_ / "out/scan.txt", "a")) GTEST_SKIP() << "no notes on this drive";
    EXPECT_EQ(publish("b"), Names{"scan_2.txt"});
    EXPECT_EQ(publish("a"), Names{"scan.txt"});
    EXPECT_EQ(publish("b"), Names{"scan_2.txt"});

    write(folder_ / "out/scan.txt", "corrected by hand");
    EXPECT_EQ(publish("a"), Names{"scan_3.txt"});
    EXPECT_EQ(content("scan.txt"), "corrected by hand");
    EXPECT_EQ(content("scan_2.txt"), "b");
}

TEST_F(OwnResultsTest, ShareANumberThatIsFreeForAll) {
    fs::create_directories(folder_ / "out/scan.docx");
    fs::create_symlink("nowhere", folder_ / "out/scan_2.txt");
    std::string note;
    EXPECT_EQ(publish("a", {".txt", ".docx"}, &note), (Names{"scan_3.txt", "scan_3.docx"}));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_ / "out"), {}), 4);
    EXPECT_EQ(note, "Đã có tệp khác mang tên \"scan.docx\"; kết quả này mang tên \"scan_3.docx\"");

    const std::string name(250, 'x');
    for (const std::string end : {"xxx_sach.pdf", "x_2_sach.pdf"}) {
        auto results = OwnResults::create(folder_ / "long", name).value();
        write(results.place([](const auto& base) { return base + "_sach.pdf"; }), "x");
        results.add(results.place([](const auto& base) { return base + "_sach.pdf"; }), "_sach.pdf");
        const std::string given = results.publish(end).value().paths.at(0).filename();
        EXPECT_EQ(given.size(), 255u);
        EXPECT_TRUE(given.ends_with(end)) << given;
    }
}

TEST_F(OwnResultsTest, SeveralWritersNeverTakeOneName) {
    constexpr int count = 24;
    {
        std::vector<std::jthread> writers;
        for (int i = 0; i < count; ++i)
            writers.emplace_back([this, i] { (void)publish(std::to_string(i), {".txt", ".docx"}); });
    }
    Names texts;
    for (const auto& file : fs::directory_iterator(folder_ / "out")) texts.push_back(content_of(file.path()));
    std::ranges::sort(texts);
    EXPECT_EQ(texts.size(), 2u * count);
    const auto repeated = std::ranges::unique(texts);
    EXPECT_EQ(repeated.size(), std::size_t{count});
}

}  // namespace
}  // namespace lumora
