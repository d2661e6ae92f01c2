#include "pdf_ops/signatures/vector_stamp.h"

#include <gtest/gtest.h>

namespace lumora::pdf_ops {
namespace {

constexpr RgbColor red{255, 0, 0};

TEST(VectorStamp, BecomesPathsOfAPdf) {
    struct Case {
        const char* name;
        VectorStampKind stamp;
        Box box;
        std::string expected;
    };
    const Case cases[] = {
        {"cross",
         CrossMark{red},
         {100, 200, 150, 250},
         "q\n1 J\n1 j\n7 w\n1 0 0 RG\n110 240 m\n140 210 l\nS\n140 240 m\n110 210 l\nS\nQ\n"},
        {"dot with the thinnest pen",
         Freehand{{{{0.5f, 0}}, {}}, 0.001f, red},
         {0, 0, 300, 100},
         "q\n1 J\n1 j\n1.2 w\n1 0 0 RG\n150 100 m\n150.5 100.5 l\nS\nQ\n"},
        {"nothing drawn", Freehand{{}, 0.1f, red}, {0, 0, 300, 100}, ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::string content;
        build_vector_stamp_ops(c.stamp, c.box, content);
        EXPECT_EQ(content, c.expected);
    }
}

TEST(VectorStamp, KeepsTheLabelInItsFrame) {
    EXPECT_FLOAT_EQ(date_label_size(190, 30, 5), 12.6f);
    EXPECT_FLOAT_EQ(date_label_size(190, 50, 12), 13.3f);  // as wide as the frame allows
    EXPECT_FLOAT_EQ(date_label_size(190, 50, 0), 18);
}

}  // namespace
}  // namespace lumora::pdf_ops
