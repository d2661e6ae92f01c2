#include "preprocess/screen_rules.h"

#include <algorithm>
#include <opencv2/imgproc.hpp>
#include <optional>
#include <ranges>
#include <vector>

#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

constexpr int least_size = 48;  // no letter is as large
constexpr int blur = 2;         // pixels that a line may be off, where the screen is scaled
constexpr int contrast = 2;     // of a line to its ground: both are of one exact colour
constexpr int shortest = 14;

int distance(const cv::Vec3b& a, const cv::Vec3b& b) {
    return std::max({std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2])});
}

bool is_near(int a, int b, int reach = blur) {
    return std::abs(a - b) <= reach;
}

// Whether a colour comes about where two others meet within a pixel.
bool is_mixture(const cv::Vec3b& color, const cv::Vec3b& a, const cv::Vec3b& b) {
    constexpr int rounding = 3;
    const cv::Vec3i whole = cv::Vec3i(b) - cv::Vec3i(a), part = cv::Vec3i(color) - cv::Vec3i(a);
    const double share = static_cast<double>(part.dot(whole)) / std::max(whole.dot(whole), 1);
    if (share <= 0 || share >= 1) return false;
    const cv::Vec3d rest = cv::Vec3d(part) - share * cv::Vec3d(whole);
    return cv::norm(rest, cv::NORM_INF) < rounding;
}

struct ScreenLine {
    cv::Rect place;
    cv::Vec3b color;
    bool is_seam = false;  // may be nothing but the edge between two grounds
};

// Level runs of one colour that differ from what lies above and below them. Turned, a picture gives its
// upright ones.
class LevelLines {
  public:
    explicit LevelLines(const cv::Mat3b& screen) : screen_(screen), taken_(cv::Mat1b::zeros(screen.size())) {
        constexpr int thickest = 4;
        for (int thickness = 1; thickness <= thickest; ++thickness)
            for (int y = 0; y + thickness <= screen.rows; ++y)
                for (int from = 0, to = 0; from < screen.cols; from = to) {
                    for (to = from + 1; to < screen.cols && screen(y, to) == screen(y, from);) ++to;
                    if (to - from >= shortest && !taken_(y, from)) add({from, y, to - from, thickness});
                }
        std::erase_if(lines, [&](const ScreenLine& line) {
            return line.is_seam && std::ranges::none_of(lines, [&](const ScreenLine& other) {
                       return !other.is_seam && is_near(distance(line.color, other.color), 0);
                   });
        });
    }
    std::vector<ScreenLine> lines;

  private:
    // What lies on one side of a pixel: the second one that is of no line, since the first may be a mixture.
    [[nodiscard]] const cv::Vec3b* ground(int x, int y, int way) const {
        for (int left = 2; left > 0; left -= !taken_(y, x))
            if ((y += way) < 0 || y >= screen_.rows) return nullptr;
        return &screen_(y, x);
    }

    // Whether the ground goes on in another colour: each row of such a ground would pass for a line.
    [[nodiscard]] bool is_shaded(const cv::Vec3b* ground, int way) const {
        const cv::Vec3b* next = ground + std::ptrdiff_t{way} * screen_.cols;
        return next >= screen_[0] && next < screen_[0] + screen_.total() && *next != *ground;
    }

    void add(const cv::Rect& place) {
        const int last = place.br().y - 1;
        const cv::Vec3b color = screen_(place.tl());
        const cv::Vec3b* end = screen_[last] + place.x;
        if (std::any_of(end, end + place.width, [&](const cv::Vec3b& pixel) { return pixel != *end; }))
            return;
        int differing = 0, mixed = 0, even = 0;
        const cv::Vec3b *above = nullptr, *below = nullptr;
        for (int x = place.x; x < place.br().x; ++x) {
            const cv::Vec3b *above_before = above, *below_before = below;
            above = ground(x, place.y, -1), below = ground(x, last, 1);
            if (!above || !below) return;
            even += !is_shaded(above, -1) && !is_shaded(below, 1) &&
                    (!above_before || (*above == *above_before && *below == *below_before));
            if (distance(color, *above) < contrast || distance(*end, *below) < contrast) continue;
            ++differing;
            mixed += is_mixture(color, *above, *below);
        }
        // Letters and other lines may touch it; between letters and a rule lies their ground.
        if (4 * differing < 3 * place.width || 2 * even < place.width) return;
        taken_(place) = 255;
        lines.push_back({place, color, 2 * mixed > place.width});
    }

    const cv::Mat3b& screen_;
    cv::Mat1b taken_;
};

// The lines of a screen.
struct ScreenLines {
    std::vector<ScreenLine> level, upright;

    explicit ScreenLines(const cv::Mat3b& screen)
        : level(LevelLines(screen).lines), upright(LevelLines(screen.t()).lines) {
        for (cv::Rect& line : upright | std::views::transform(&ScreenLine::place))
            line = {line.y, line.x, line.height, line.width};
        add_covered_rules(screen);
    }

    // Whether an upright line parts columns. Strokes of letters do not, nor the seams that are left between
    // cells whose ground has another colour.
    [[nodiscard]] bool parts_columns(const ScreenLine& line) const {
        const cv::Rect& own = line.place;
        return passes_rows(own) || std::ranges::any_of(level, [&](const ScreenLine& other) {
                   const cv::Rect& place = other.place;
                   return (is_near(place.y, own.br().y) || is_near(place.br().y, own.y)) &&
                          own.x >= place.x - blur && own.x <= place.br().x + blur && !other.is_seam &&
                          is_near(distance(line.color, other.color), 0, 1);
               });
    }

    // Fields to type in, and buttons: boxes that touch no other line. Their corners may be round.
    [[nodiscard]] std::vector<cv::Rect> find_boxes(const cv::Mat1b& lines) const {
        constexpr int highest = 64;
        std::vector<cv::Rect> boxes;
        for (const ScreenLine& top : level)
            for (const ScreenLine& bottom : level) {
                const cv::Rect &a = top.place, &b = bottom.place;
                if (b.y <= a.y || b.y > a.y + highest || 2 * a.width < 3 * (b.y - a.y) ||
                    !is_near(a.x, b.x) || !is_near(a.width, b.width))
                    continue;
                const std::optional<cv::Rect> left = find_side(a | b, a.x),
                                              right = find_side(a | b, a.br().x);
                if (!left || !right) continue;
                const cv::Rect box = with_margin(a | b | *left | *right, 1, lines);
                if (cv::countNonZero(lines(with_margin(box, 1, lines))) == cv::countNonZero(lines(box)))
                    boxes.push_back(box);
            }
        return boxes;
    }

  private:
    // Spreadsheets draw no rule around filled cells: there two grounds meet between two upright lines.
    void add_covered_rules(const cv::Mat3b& screen) {
        cv::Mat1b sides = cv::Mat1b::zeros(screen.size());
        for (const ScreenLine& line : upright)
            if (!line.is_seam && parts_columns(line)) sides(with_margin(line.place, blur, sides)) = 255;
        for (int y = 2; y + 2 < screen.rows; ++y)
            for (int from = 0, to = 0; from < screen.cols; from = to + 1) {
                int edge = 0;
                for (to = from; to < screen.cols && !sides(y, to); ++to) {
                    const cv::Vec3b &above = screen(y - 1, to), &below = screen(y + 1, to);
                    edge += above == screen(y - 2, to) && below == screen(y + 2, to) &&
                            below != screen(y, to) && distance(above, below) >= contrast;
                }
                if (from > 0 && to < screen.cols && edge >= shortest && 4 * edge > 3 * (to - from))
                    level.push_back({{from - blur, y, to - from + 2 * blur, 1}, screen(y, from)});
            }
    }

    [[nodiscard]] bool passes_rows(const cv::Rect& line) const {
        constexpr int near = 6, fewest = 3, rows_height = 144;
        int rows = 1, top = line.y, bottom = line.br().y;
        for (const bool up : {true, false})
            for (auto next = upright.begin(); next != upright.end(); rows += next != upright.end()) {
                next = std::ranges::find_if(upright, [&](const ScreenLine& other) {
                    const cv::Rect& place = other.place;
                    return is_near(place.x, line.x, 1) &&
                           (up ? is_near(place.br().y, top, near) : is_near(place.y, bottom, near));
                });
                if (next != upright.end()) (up ? top : bottom) = up ? next->place.y : next->place.br().y;
            }
        return rows >= fewest || bottom - top >= rows_height;
    }

    // The nearest one to x that is as high as the box.
    [[nodiscard]] std::optional<cv::Rect> find_side(const cv::Rect& box, int x) const {
        constexpr int round = 8;
        std::optional<cv::Rect> side;
        for (const ScreenLine& line : upright)
            if (const cv::Rect& place = line.place;
                is_near(place.x, x, side ? std::abs(side->x - x) - 1 : round) &&
                is_near(place.y, box.y, round) && is_near(place.br().y, box.br().y, round))
                side = place;
        return side;
    }
};

// Level rules of dots or dashes, such as part the rows of an invoice. Dots that lead on from a text are none.
void add_dotted_rules(const cv::Mat3b& screen, cv::Mat1b& rules) {
    constexpr int contrast = 16, letters = 64, widest_gap = 4, longest_dash = 8, thickest = 2, near = 8;
    const auto is_blank = [&](int y, int left, int right, int unlike) {
        left = std::max(left, 0), right = std::min(right, screen.cols);
        return std::all_of(screen[y] + left, screen[y] + right,
                           [&](const cv::Vec3b& pixel) { return distance(pixel, screen(y, left)) < unlike; });
    };
    for (int y = near; y + thickest < screen.rows; ++y) {
        const auto is_dot = [&](int x) {  // the grounds above and below may differ
            return std::min(distance(screen(y, x), screen(y - 1, x)),
                            distance(screen(y, x), screen(y + thickest, x))) >= contrast;
        };
        for (int from = 0, to = 0; from < screen.cols; from = to + 1) {
            while (from < screen.cols && !is_dot(from)) ++from;
            to = from;
            int dots = 0;
            for (int x = from; x < std::min(to + widest_gap + 2, screen.cols); ++x)
                if (is_dot(x)) dots += x > to + 1, to = x;
            if (to - from < least_size || dots * (longest_dash + widest_gap) < to - from) continue;
            bool leads_on = !is_blank(y - 1, from, to, contrast);
            for (int up = 2; up < near && !leads_on; ++up)
                leads_on = !is_blank(y - up, from - near, from, letters) ||
                           !is_blank(y - up, to + 1, to + near, letters);
            for (int thickness = 1; thickness <= thickest && !leads_on; ++thickness)
                if (is_blank(y + thickness, from, to, contrast))
                    rules(cv::Rect(from, y, to - from + 1, thickness)) = 255;
        }
    }
}

// Gives marked pixels the colour of the nearest ones beside them.
void paint_over(cv::Mat3b& screen, const cv::Mat1b& marked) {
    cv::Mat1f away;
    cv::Mat1i nearest;
    cv::distanceTransform(marked, away, nearest, cv::DIST_L1, cv::DIST_MASK_3, cv::DIST_LABEL_PIXEL);
    std::vector<cv::Vec3b> colors(screen.total() + 1);
    screen.forEach([&](const cv::Vec3b& pixel, const int* at) {
        if (!marked(at)) colors[nearest(at)] = pixel;
    });
    screen.forEach([&](cv::Vec3b& pixel, const int* at) { pixel = colors[nearest(at)]; });
}

}  // namespace

GrayImage lift_screen_rules(RgbImage& picture) {
    cv::Mat3b screen = mat_view(picture);
    const ScreenLines lines(screen);
    cv::Mat1b rules = cv::Mat1b::zeros(screen.size()), upright = rules.clone(), strokes = rules.clone(),
              frames = rules.clone();
    for (const ScreenLine& line : lines.level) rules(line.place) = 255;
    for (const ScreenLine& line : lines.upright)
        (lines.parts_columns(line) ? upright : strokes)(line.place) = 255;
    const MaskParts parts = find_parts(widened(rules | upright, 3));  // crossings may leave gaps
    for (const MaskPart& part : parts.all)
        if (std::max(part.box.width, part.box.height) < least_size)
            rules(part.box).setTo(0, parts.mask_of(part));
    rules |= upright;
    for (const cv::Rect& box : lines.find_boxes(rules | strokes)) {
        constexpr int rim = 4;  // where round corners lie
        frames(box) = 255;
        frames(cv::Rect(box.x + rim, box.y + rim, box.width - 2 * rim, box.height - 2 * rim)) = 0;
        rules(box) = 0;
    }
    paint_over(screen, rules | frames);
    add_dotted_rules(screen, rules);
    paint_over(screen, rules | frames);
    GrayImage drawn = GrayImage::create(picture.width(), picture.height(), 255).value();
    mat_view(drawn).setTo(0, rules);
    return drawn;
}

}  // namespace lumora::preprocess
