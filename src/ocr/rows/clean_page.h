#pragma once

#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "preprocess/page_picture.h"

// Steps that turn a scan into clean dark text on light paper. In pictures of ink, ink is
// 255 and paper 0.
namespace lumora::ocr {

struct CleanPage {
    GrayImage grey;
    GrayImage paint;  // 255 where a seal hides what is below it; empty when none does
};

// Grey picture without what dirt, light and stamps add: black text beneath a red seal
// stays, and so does red text.
[[nodiscard]] CleanPage clean_page(const preprocess::PagePicture& picture);

// Usual grey level of the blank page.
[[nodiscard]] int paper_level(const GrayImage& grey);

[[nodiscard]] GrayImage find_text_ink(const GrayImage& grey);

// Takes off the holes of a binder: they would pass for letters, and join the two lines of text beside them.
// Tells whether there were any.
bool erase_binder_holes(GrayImage& picture, int letter, int paper);

// Turns dark areas, such as the heads of tables, into light ones with dark text, whether theirs is light or
// dark. Gives their frames.
std::vector<PixelRect> whiten_dark_areas(GrayImage& grey, int letter, int paper);

}  // namespace lumora::ocr
