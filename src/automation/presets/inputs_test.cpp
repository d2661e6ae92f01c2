#include "automation/presets/inputs.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/test_folder.h"

namespace lumora::automation {
namespace {

TEST(PresetInputs, FiltersNames) {
    const struct {
        std::string_view filter, name;
        bool matches;
    } cases[] = {
        {"", "a.pdf", true},
        {" * ", "a.pdf", true},
        {"*.PDF; *.jpg", "Scan.pdf", true},
        {"*.PDF; *.jpg", "anh.JPG", true},
        {"*.PDF; *.jpg", "scan.pdf.bak", false},
        {"scan_??.pdf", "scan_01.pdf", true},
        {"scan_??.pdf", "scan_1.pdf", false},
        {"*a*b", "xaxb", true},
        {"*a*b", "abx", false},
        {"H?P*", "HỢP ĐỒNG.pdf", true},
        {"HỢP*", "Hợp đồng.pdf", true},
        {";;", "a.pdf", false},
        {" , *.png", "x.png", true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(match_input_filter(c.filter, c.name), c.matches) << c.filter << c.name;
}

TEST(PresetInputs, CollectsEachFileOnceInNaturalOrder) {
    const TestFolder folder;
    std::filesystem::create_directories(folder / "b/deep");
    std::filesystem::create_directory_symlink("..", folder / "b/deep/loop");
    for (const char* name :
         {"b/trang10.png", "b/trang2.png", "b/deep/trang1.PDF", "b/.pdf", "b/pdf", "b/a.docx"})
        std::ofstream(folder / name) << "x";
    const std::vector<std::filesystem::path> inputs{folder / "b", folder / "b/trang2.png", folder / "none"};
    EXPECT_EQ(collect_input_files(inputs, "*"),
              (std::vector<std::filesystem::path>{folder / "b/deep/trang1.PDF", folder / "b/trang2.png",
                                                  folder / "b/trang10.png"}));
    EXPECT_EQ(collect_input_files(inputs, "*.pdf").size(), 1u);
    EXPECT_EQ(expand_input_paths(inputs),
              (std::vector<std::filesystem::path>{folder / "b/trang2.png", folder / "b/trang10.png"}));
}

}  // namespace
}  // namespace lumora::automation
