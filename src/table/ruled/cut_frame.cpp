#include "table/ruled/cut_frame.h"

#include <algorithm>
#include <vector>

namespace lumora::table {
namespace {

constexpr int darkest_paper = 160;
constexpr int thickest_rule = 8;
constexpr int shortest_rule = 48;  // no letter is as high

// Where rules begin at the first of `length` pixels, on an axis with `places` of them.
template <typename IsInk>
std::vector<int> rules_from_edge(int places, int length, const IsInk& is_ink) {
    std::vector<int> rules;
    const int least = std::clamp(length / 8, shortest_rule, 100);
    if (length < least) return rules;
    int start = -1;
    for (int place = 0; place <= places; ++place) {
        bool dark = place < places;
        for (int i = 1; dark && i < least; ++i) dark = is_ink(place, i);
        if (dark && start < 0) start = place;
        if (dark || start < 0) continue;
        // The frame itself, where the cut went along it, crosses no edge.
        if (place - start <= thickest_rule && start > thickest_rule && place < places - thickest_rule)
            rules.push_back((start + place) / 2);
        start = -1;
    }
    return rules;
}

// Rows may be parted by rules alone; then there is no frame to close.
template <typename IsInk>
bool has_vertical_rule(int width, int height, const IsInk& is_ink) {
    const int least = std::min(shortest_rule, height);
    for (int x = 0; x < width; ++x)
        for (int y = 0, run = 0; y < height; ++y) {
            run = is_ink(x, y) ? run + 1 : 0;
            if (run >= least) return true;
        }
    return false;
}

struct Side {
    std::vector<int> rules;  // that run into it
    [[nodiscard]] bool is_cut() const { return rules.size() >= 2; }
};

}  // namespace

std::optional<RgbImage> close_cut_frame(const preprocess::PagePicture& cut, std::span<const Line> lines) {
    const RgbImage& picture = cut.color;
    const GrayImage& gray = cut.gray;
    const int w = static_cast<int>(gray.width()), h = static_cast<int>(gray.height());
    const auto ink = [&](int x, int y) { return gray.data()[std::size_t(y) * w + x] < darkest_paper; };
    const Side top{rules_from_edge(w, h, [&](int x, int i) { return ink(x, i); })};
    const Side bottom{rules_from_edge(w, h, [&](int x, int i) { return ink(x, h - 1 - i); })};
    const Side left{rules_from_edge(h, w, [&](int y, int i) { return ink(i, y); })};
    const Side right{rules_from_edge(h, w, [&](int y, int i) { return ink(w - 1 - i, y); })};
    const bool across = top.is_cut() || bottom.is_cut();
    if (!across && !((left.is_cut() || right.is_cut()) && has_vertical_rule(w, h, ink))) return std::nullopt;

    // Along a cut side the table reaches from its first to its last rule, and to the edge of the picture
    // where text stands beyond them.
    const auto reach = [&](const Side& a, const Side& b, int end, auto&& place_of) {
        int first = end, last = 0;
        for (const Side* side : {&a, &b}) {
            if (!side->is_cut()) continue;
            first = std::min(first, side->rules.front());
            last = std::max(last, side->rules.back());
        }
        if (first > last) return std::pair(0, end - 1);
        for (const Line& line : lines) {
            const float place = place_of(polygon_center(line.polygon));
            if (place < static_cast<float>(first)) first = 0;
            if (place > static_cast<float>(last)) last = end - 1;
        }
        return std::pair(first, last);
    };
    const auto [x0, x1] = reach(top, bottom, w, [](Point p) { return p.x; });
    const auto [y0, y1] = reach(left, right, h, [](Point p) { return p.y; });

    constexpr int room = closed_frame_room;
    auto closed = RgbImage::create(picture.width() + 2 * room, picture.height() + 2 * room);
    if (!closed) return std::nullopt;
    for (std::uint32_t y = 0; y < picture.height(); ++y)
        std::ranges::copy(picture.row(y), closed->row(y + room).begin() + 3 * room);
    const auto draw = [&](int from_x, int from_y, int to_x, int to_y) {  // both included, 2 pixels thick
        for (int y = from_y; y <= to_y + 1; ++y)
            std::fill_n(
                closed->row(static_cast<std::uint32_t>(y + room - 1)).data() + 3 * (from_x + room - 1),
                3 * (to_x - from_x + 2), std::uint8_t(0));
    };
    if (top.is_cut()) draw(x0, 0, x1, 0);
    if (bottom.is_cut()) draw(x0, h, x1, h);
    const bool open_left = left.is_cut() || x0 == 0, open_right = right.is_cut() || x1 == w - 1;
    if (open_left) draw(0, y0, 0, y1);
    if (open_right) draw(w, y0, w, y1);
    return std::move(*closed);
}

}  // namespace lumora::table
