#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "base/result.h"
#include "base/task.h"
#include "recognition/models.h"
#include "store/records.h"

// Reading a part of a page. All coordinates, given and returned, are those of the page's picture.
namespace lumora::recognition {

// Reads a line again where it stands. The reading is taken when it is at least as good as what the
// line has; else the line comes back as it was, with the reading and the reason against it among
// its flags. What the user wrote is never replaced, unless the line was moved or emptied.
//
// `threshold`: below this score a line is flagged for review.
[[nodiscard]] Result<Line> reread_line(const Models& models, const RgbImage& page, const Line& line,
                                       std::uint64_t page_index, float threshold, const Task& task = {});

// Whoever frames a text by hand grazes the line above or below: what is seen of it reads as a dash or a dot.
// `height`: of the part that was read.
void drop_grazed_lines(std::vector<Line>& lines, std::uint32_t height);

enum class RegionContent : std::uint8_t { Text, Table };

struct RecognizedRegion {
    std::vector<Line> lines;
    std::vector<Table> tables;
};

struct RegionRequest {
    PixelRect region;
    RegionContent content = RegionContent::Text;
    std::uint64_t page_index = 0;
    std::string_view name;  // unique on the page: goes into the ids of lines and tables
    float threshold = 0.6f;
};

// Reads what stands in a part of a page. A region without the wanted content is an error, ready to
// show.
[[nodiscard]] Result<RecognizedRegion> recognize_region(const Models& models, const RgbImage& page,
                                                        const RegionRequest& request, const Task& task = {});

}  // namespace lumora::recognition
