#include "automation/presets/preset_run.h"

#include <gtest/gtest.h>

namespace lumora::automation {
namespace {

TEST(PresetRun, NamesItsResults) {
    const struct {
        std::string_view name_template, base, expected;
    } cases[] = {
        {"{name}_sach.pdf", "scan01", "scan01_sach.pdf"},
        {" ", "scan01", "scan01_orvi.pdf"},
        {"-A4", "scan01", "scan01-A4.pdf"},
        {"final", "scan01", "scan01_final.pdf"},
        {"{name}_v2", "scan01", "scan01_v2.pdf"},
        {"{name}_final", "hd.1", "hd.1_final.pdf"},
        {"{name}-{name}", "{name}", "{name}-{name}.pdf"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(build_output_file_name(c.name_template, c.base, "pdf"), c.expected) << c.name_template;

    const std::vector<std::filesystem::path> inputs{"a/scan.pdf", "b/scan.pdf", "scan_2.png", "scan.png",
                                                    "x.y.pdf"};
    EXPECT_EQ(settle_base_names(inputs),
              (std::vector<std::string>{"scan", "scan_3", "scan_2", "scan_4", "x.y"}));
    EXPECT_EQ(sanitize_ocr_title(" HỢP ĐỒNG: số 12/2024 "), "HỢP_ĐỒNG_số_12_2024");
    EXPECT_EQ(sanitize_ocr_title("...", 40), "");
    EXPECT_EQ(sanitize_ocr_title("ĂĂĂ ĂĂ", 4), "ĂĂĂ");
}

}  // namespace
}  // namespace lumora::automation
