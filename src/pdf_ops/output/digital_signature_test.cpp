#include "pdf_ops/output/digital_signature.h"

#include <gtest/gtest.h>

#include "render/test_pdf.h"

namespace lumora::pdf_ops {
namespace {

TEST(DigitalSignature, IsFoundWhereverItStands) {
    const std::string mark = "/ByteRange [0 1 2 3]";
    const auto is_signed = [](const std::string& content) {
        return has_digital_signature(TestPdfFile(content).path);
    };
    EXPECT_TRUE(is_signed(std::string((1 << 20) - 4, ' ') + mark));
    EXPECT_TRUE(is_signed(mark));
    EXPECT_FALSE(is_signed(make_test_pdf({{}})));
    EXPECT_FALSE(is_signed(""));
    EXPECT_FALSE(has_digital_signature("/none.pdf"));
}

}  // namespace
}  // namespace lumora::pdf_ops
