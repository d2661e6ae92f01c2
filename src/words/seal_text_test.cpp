#include "words/seal_text.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(SealText, TellsGarbleFromText) {
    struct Case {
        const char* text;
        float x, y;  // on a page of 1000 x 1000
        bool garble;
    };
    const Case cases[] = {
        {"  ", 0, 0, true},           {"Mã số: 0301 MSDN", 0, 0, true}, {"M.S.D.N", 0, 0, true},
        {"CÔNG TY", 100, 100, false}, {"ing ty", 500, 600, true},       {"ing ty", 450, 600, false},
        {"n-can", 500, 600, true},    {"oa -t.", 500, 600, true},       {"OA-T.", 500, 600, false},
        {"2024", 500, 600, false},    {" ký ", 500, 600, false},        {"Lưu", 500, 600, false},
        {"Xa", 500, 600, true},       {"ĐỒNG", 500, 600, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(is_seal_stamp_garble(c.text, c.x, c.y, 1000, 1000), c.garble) << c.text;
}

}  // namespace lumora
