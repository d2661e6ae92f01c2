#include "recognition/stamps.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "postprocess/word_records.h"
#include "postprocess/word_selection.h"
#include "store/line_flags.h"
#include "store/step_pictures.h"
#include "wording/official_text.h"

namespace lumora::recognition {
namespace {

using preprocess::DrawnFrame;
using preprocess::FramedStamp;
using preprocess::PagePicture;

constexpr float least_turn = 0.5f;    // degrees: frames that were printed are off by less than 0.1
constexpr float sure_reading = 0.6f;  // pen strokes read as anything

// How much the text runs down to the right at the height of a frame, as far as it is known.
std::optional<float> text_angle(const PagePicture& page, const DrawnFrame& frame) {
    if (!page.slant) return std::nullopt;
    const double place = polygon_center(frame.corners).y / page.gray.height() - 0.5;
    return static_cast<float>(page.slant->skew + page.slant->fan * place);
}

// A line of the document may have been read in one with the words of a stamp beside it.
void part_at_frame(const Line& line, const Polygon& frame, std::vector<Line>& inside,
                   std::vector<Line>& outside) {
    std::vector<WordSpan> words = collect_word_spans(line);
    const auto others = std::ranges::stable_partition(
        words, [&](const WordSpan& word) { return polygon_contains(frame, word.box().center()); });
    if (words.empty() || others.empty() || others.begin() == words.begin()) {
        const bool stamped =
            words.empty() ? polygon_contains(frame, polygon_center(line.polygon)) : others.empty();
        (stamped ? inside : outside).push_back(line);
        return;
    }
    outside.push_back(piece_of(line, {others.begin(), others.end()}));
    words.erase(others.begin(), others.end());
    inside.push_back(piece_of(line, std::move(words)));
    inside.back().id += "_stamp";
}

}  // namespace

Result<> PageStamps::lift_slanting(const Models& models, PagePicture& page, std::uint64_t page_index,
                                   const Task& task) {
    std::vector<FramedStamp> found;
    for (const DrawnFrame& frame : preprocess::find_drawn_frames(page.gray)) {
        const auto text = text_angle(page, frame);
        if (text && std::abs(frame.angle - *text) >= least_turn)
            found.emplace_back(page, frame);
        else
            straight_frames_.push_back(frame);
    }
    if (found.empty()) return {};
    const OneOcrEngine engine = TRY(models.engine());
    for (FramedStamp& stamp : found) {
        for (Line& line :
             TRY(engine.recognize_with_superscripts(PagePicture(stamp.text().clone()), page_index, task))) {
            if (line.score < sure_reading || count_letters(line.text) < 2) continue;
            map_line(line, [&](Point p) { return stamp.to_page(p); });
            line.id = fmt::format("p{}-stamp-l{}", page_index, lines_.size());
            add_line(std::move(line));
        }
        lift(std::move(stamp), page);
    }
    keep_step_picture(page.color, "stamps");
    return {};
}

void PageStamps::lift_straight(PagePicture& page, std::vector<Line>& lines) {
    for (const DrawnFrame& frame : straight_frames_) {
        std::vector<Line> inside, outside;
        for (const Line& line : lines) part_at_frame(line, frame.corners, inside, outside);
        const auto is_stamped = [](const Line& line) {
            return wording::is_stamped(wording::make_text_facts(line.text));
        };
        if (std::ranges::none_of(inside, is_stamped)) continue;
        lift(FramedStamp(page, frame), page);
        for (Line& line : inside) add_line(std::move(line));
        lines = std::move(outside);
    }
}

std::vector<LayoutRegion> PageStamps::regions() const {
    std::vector<LayoutRegion> regions;
    for (const FramedStamp& stamp : stamps_)
        regions.push_back({fmt::format("layout_stamp_{}", regions.size()), std::string(stamp_label),
                           LayoutRole::Seal, box_polygon(stamp.region()), 1});
    return regions;
}

void PageStamps::lift(FramedStamp stamp, PagePicture& page) {
    if (whole_.empty()) whole_ = page.color.clone();
    stamp.lift_from(page.color);
    stamp.lift_from(page.gray);
    if (!page.raw.empty()) stamp.lift_from(page.raw);
    page.forget_rules();
    stamps_.push_back(std::move(stamp));
}

void PageStamps::add_line(Line line) {
    add_flag(line, flag::stamp);
    lines_.push_back(std::move(line));
}

}  // namespace lumora::recognition
