#include "onnx_env/session.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(OnnxSession, RunsTheModelsInsideTheExecutable) {
    const auto environment = get_onnx_environment();
    ASSERT_TRUE(environment) << environment.error().with_causes();
    const auto reader = create_onnx_session(*environment, "line-reader", 1);
    ASSERT_TRUE(reader) << reader.error().with_causes();
    EXPECT_TRUE(reader->property("letters").starts_with(" a"));
    EXPECT_EQ(reader->property("no such property"), "");

    const std::vector<float> paper(48 * 64, 255.0f);
    const NamedInput input{"image", {1, 1, 48, 64}, paper};
    const char* const output = "chances";
    const auto result = reader->run({&input, 1}, {&output, 1});
    ASSERT_TRUE(result) << result.error().with_causes();
    EXPECT_EQ(result->front().shape, (std::vector<std::int64_t>{1, 16, 301}));

    for (const char* label : {"pp-doclayout-s", "slanet_plus"})
        EXPECT_TRUE(create_onnx_session(*environment, label)) << label;
}

TEST(OnnxSession, ReportsWhatItCannotDo) {
    const auto environment = get_onnx_environment();
    ASSERT_TRUE(environment);
    EXPECT_FALSE(create_onnx_session(*environment, "unknown"));
    const auto reader = create_onnx_session(*environment, "line-reader", 1);
    ASSERT_TRUE(reader);
    const std::vector<float> few(10);
    const NamedInput too_short{"image", {1, 1, 48, 64}, few}, misnamed{"picture", {1, 10}, few};
    const char* const output = "chances";
    EXPECT_FALSE(reader->run({&too_short, 1}, {&output, 1}));
    EXPECT_FALSE(reader->run({&misnamed, 1}, {&output, 1}));
}

}  // namespace
}  // namespace lumora
