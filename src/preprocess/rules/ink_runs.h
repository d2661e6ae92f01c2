#pragma once

#include "base/geometry.h"
#include "base/image.h"

// For following a rule through the ink of a picture, pixel by pixel.
namespace lumora::preprocess {

// Marks in `runs` the stretches of ink within `place` that are at least `length` pixels long, from left to
// right. A pixel of slack above and below keeps a slightly slanted rule in one run. Both pictures have one
// size; ink and marks are 255.
void mark_level_runs(const GrayImage& ink, const PixelRect& place, int length, GrayImage& runs);

// The same from top to bottom.
void mark_upright_runs(const GrayImage& ink, const PixelRect& place, int length, GrayImage& runs);

}  // namespace lumora::preprocess
