#include "wording/sentence.h"

#include <gtest/gtest.h>

namespace lumora::wording {

TEST(Sentence, EndsWithASignAlsoInQuotationMarks) {
    for (const char* text : {"Hết.", "gồm: ", "“Vì sao?”", "\"Xong.\""})
        EXPECT_TRUE(ends_sentence(text)) << text;
    for (const char* text : {"", "Đề án “Làng nghề”", "Điều 5,"}) EXPECT_FALSE(ends_sentence(text)) << text;
}

}  // namespace lumora::wording
