#include "ocr/strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "ocr/ink.h"

namespace lumora::ocr {
namespace {

struct Pixel {
    int x, y;
};

// One piece of ink, cut out of the page with a margin of a pixel on each side.
struct Piece {
    int left, top, width, height;
    std::vector<std::uint8_t> ink;

    Piece(const GrayImage& page, const Blob& blob)
        : left(blob.left - 1),
          top(blob.top - 1),
          width(blob.right - blob.left + 2),
          height(blob.bottom - blob.top + 2),
          ink(std::size_t(width) * height) {
        std::vector<Pixel> open{{blob.seed, blob.top}};
        ink[index(open[0])] = 1;
        while (!open.empty()) {
            const Pixel p = open.back();
            open.pop_back();
            for (int y = p.y - 1; y <= p.y + 1; ++y)
                for (int x = p.x - 1; x <= p.x + 1; ++x)
                    if (x >= blob.left && x < blob.right && y >= blob.top && y < blob.bottom &&
                        page.row(y)[x] && !ink[index({x, y})]) {
                        ink[index({x, y})] = 1;
                        open.push_back({x, y});
                    }
        }
    }
    [[nodiscard]] std::size_t index(Pixel p) const { return std::size_t(p.y - top) * width + (p.x - left); }
};

// Marks the pixels through which the ink can be followed for `reach` pixels to both sides, without
// turning by more than 45 degrees from one of four directions. A letter's stroke ends before that,
// also where it meets a long one.
std::vector<std::uint8_t> find_long_strokes(const Piece& piece, int reach) {
    struct Direction {
        std::array<int, 3> before;  // where a step may come from
        int reach;
    };
    const int w = piece.width, slanting = reach * 7 / 5;  // steps go along the sides of the pixels there
    const Direction directions[] = {{{-1, -1 - w, -1 + w}, reach},
                                    {{-w, -w - 1, -w + 1}, reach},
                                    {{-1, -w, -w - 1}, slanting},
                                    {{1, -w, -w + 1}, slanting}};
    const std::size_t size = piece.ink.size();
    std::vector<std::uint8_t> found(size);
    std::vector<std::uint16_t> ahead(size), behind(size);
    for (const Direction& direction : directions) {
        const bool by_columns = direction.before[1] == -1 - w;
        const auto follow = [&](std::vector<std::uint16_t>& length, int sign) {
            std::ranges::fill(length, std::uint16_t(0));
            const auto visit = [&](std::size_t i) {
                if (!piece.ink[i]) return;
                int longest = 0;
                for (const int step : direction.before) {
                    // A slanting step is two steps along the sides.
                    const int own = direction.reach != reach && std::abs(step) != 1 && std::abs(step) != w;
                    longest = std::max(longest, length[i + sign * step] ? length[i + sign * step] + own : 0);
                }
                length[i] = static_cast<std::uint16_t>(longest + 1);
            };
            if (by_columns) {
                for (int n = 1; n + 1 < w; ++n)
                    for (int y = 1; y + 1 < piece.height; ++y)
                        visit(std::size_t(y) * w + (sign > 0 ? n : w - 1 - n));
            } else if (direction.before[0] == 1) {  // from the right above
                for (int n = 1; n + 1 < piece.height; ++n)
                    for (int m = 1; m + 1 < w; ++m) {
                        const int y = sign > 0 ? n : piece.height - 1 - n, x = sign > 0 ? w - 1 - m : m;
                        visit(std::size_t(y) * w + x);
                    }
            } else {
                for (std::size_t i = w + 1; i + w + 1 < size; ++i) visit(sign > 0 ? i : size - 1 - i);
            }
        };
        follow(ahead, 1);
        follow(behind, -1);
        for (std::size_t i = 0; i < size; ++i) found[i] |= std::min(ahead[i], behind[i]) >= direction.reach;
    }
    return found;
}

// How far the ink reaches through each pixel, along its row or its column, whichever is less.
std::vector<int> measure_thickness(const Piece& piece) {
    std::vector<int> thickness(piece.ink.size());
    const auto measure = [&](int lines, int length, auto&& at, auto&& take) {
        for (int line = 0; line < lines; ++line)
            for (int i = 0; i < length; ++i) {
                if (!piece.ink[at(line, i)]) continue;
                const int first = i;
                while (i < length && piece.ink[at(line, i)]) ++i;
                for (int k = first; k < i; ++k) take(thickness[at(line, k)], i - first);
            }
    };
    const std::size_t w = piece.width;
    measure(
        piece.height, piece.width, [&](int line, int i) { return line * w + i; },
        [](int& value, int run) { value = run; });
    measure(
        piece.width, piece.height, [&](int line, int i) { return i * w + line; },
        [](int& value, int run) { value = std::min(value, run); });
    return thickness;
}

// Takes off `strokes` what is thicker than they are: there they cross a letter. True where most of them are
// straight and level or upright: those are rules.
bool leave_letters(const Piece& piece, std::vector<std::uint8_t>& strokes, int letter) {
    const std::vector<int> thickness = measure_thickness(piece);
    std::vector<int> own;
    for (std::size_t i = 0; i < strokes.size(); ++i)
        if (strokes[i]) own.push_back(thickness[i]);
    if (own.empty()) return true;
    std::ranges::nth_element(own, own.begin() + std::ssize(own) / 2);
    const int usual = own[own.size() / 2];
    std::size_t straight = 0;
    for (int y = 0; y < piece.height; ++y)
        for (int x = 0; x < piece.width; ++x) {
            const int first = x;
            while (x < piece.width && piece.ink[std::size_t(y) * piece.width + x]) ++x;
            if (x - first > 4 * letter) straight += x - first;
        }
    for (int x = 0; x < piece.width; ++x)
        for (int y = 0; y < piece.height; ++y) {
            const int first = y;
            while (y < piece.height && piece.ink[std::size_t(y) * piece.width + x]) ++y;
            if (y - first > 4 * letter) straight += y - first;
        }
    for (std::size_t i = 0; i < strokes.size(); ++i)
        if (5 * thickness[i] > 8 * usual) strokes[i] = 0;
    return 3 * straight > own.size();
}

// Tells which pieces are letters: those that stand side by side, or that a word of the page runs into.
class Words {
  public:
    Words(const std::vector<Blob>& pieces, const std::vector<Blob>& page, int letter)
        : pieces_(pieces), page_(page), letter_(letter) {}

    [[nodiscard]] bool hold(const Blob& piece) const {
        if (piece.height() * 10 < 9 * letter_) return false;
        return in_word(piece, pieces_) || std::ranges::any_of(page_, [&](const Blob& b) {
                   const int shared = std::min(piece.bottom, b.bottom) - std::max(piece.top, b.top);
                   return is_letter(b) && shared * 10 > 8 * b.height() && apart(piece, b) >= 0 &&
                          apart(piece, b) * 2 < letter_ && in_word(b, page_);
               });
    }

    // Whether the piece lies in the row of a word: what is left of a letter there must not be lost.
    [[nodiscard]] bool pass(const Blob& piece) const {
        const auto level = [&](const Blob& b, const std::vector<Blob>& blobs) {
            const int shared = std::min(piece.bottom, b.bottom) - std::max(piece.top, b.top);
            return is_letter(b) && shared * 2 > b.height() && apart(piece, b) >= 0 &&
                   apart(piece, b) < 4 * letter_ && in_word(b, blobs);
        };
        return std::ranges::any_of(pieces_, [&](const Blob& b) { return level(b, pieces_); }) ||
               std::ranges::any_of(page_, [&](const Blob& b) { return level(b, page_); });
    }

  private:
    [[nodiscard]] bool is_letter(const Blob& b) const {
        return b.height() * 10 > 9 * letter_ && b.height() * 10 < 24 * letter_ &&
               b.width() * 10 > 3 * letter_ && b.width() < 3 * letter_;
    }
    static int apart(const Blob& a, const Blob& b) { return std::max(a.left - b.right, b.left - a.right); }

    [[nodiscard]] bool in_word(const Blob& a, const std::vector<Blob>& blobs) const {
        return is_letter(a) && std::ranges::any_of(blobs, [&](const Blob& b) {
                   return is_letter(b) && std::abs(a.bottom - b.bottom) * 5 < letter_ &&
                          std::abs(a.height() - b.height()) * 4 < letter_ && apart(a, b) >= 0 &&
                          apart(a, b) < letter_;
               });
    }

    const std::vector<Blob>& pieces_;
    const std::vector<Blob>& page_;
    int letter_;
};

void take_off(GrayImage& ink, const Piece& piece) {
    for (int y = 0; y < piece.height; ++y)
        for (int x = 0; x < piece.width; ++x)
            if (piece.ink[std::size_t(y) * piece.width + x]) ink.row(y + piece.top)[x + piece.left] = 0;
}

// A large letter of a title has others beside it.
bool is_title(const Blob& blob, const std::vector<Blob>& page) {
    return std::ranges::any_of(page, [&](const Blob& b) {
        const int height = blob.height(), away = std::max(blob.left - b.right, b.left - blob.right);
        return std::abs(b.height() - height) * 5 < height && std::abs(b.bottom - blob.bottom) * 5 < height &&
               away >= 0 && away < height;
    });
}

// Of a seal; radius 0: none.
struct Ring {
    double x = 0, y = 0, radius = 0;
    [[nodiscard]] bool holds(const Blob& b) const {
        return std::hypot((b.left + b.right) / 2.0 - x, (b.top + b.bottom) / 2.0 - y) < radius;
    }
};

// The circle through three points.
Ring circle_through(const Pixel& a, const Pixel& b, const Pixel& c) {
    const double bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y;
    const double cross = 2 * (bx * cy - by * cx);
    if (std::abs(cross) < 1) return {};
    const double bb = bx * bx + by * by, cc = cx * cx + cy * cy;
    const double x = (cy * bb - by * cc) / cross, y = (bx * cc - cx * bb) / cross;
    return {a.x + x, a.y + y, std::hypot(x, y)};
}

Ring find_ring(const std::vector<Pixel>& strokes, int letter) {
    constexpr std::size_t samples = 600;
    constexpr int trials = 400, sectors = 36, least_sectors = 28;
    std::vector<Pixel> points;
    for (std::size_t i = 0; i < strokes.size(); i += std::max<std::size_t>(1, strokes.size() / samples))
        points.push_back(strokes[i]);
    if (points.size() < 100) return {};
    std::uint32_t random = 1;
    const auto any = [&] {
        random = random * 1664525 + 1013904223;
        return points[(random >> 8) % points.size()];
    };
    Ring best;
    int most = least_sectors - 1;
    for (int trial = 0; trial < trials; ++trial) {
        const Ring ring = circle_through(any(), any(), any());
        if (ring.radius < 3 * letter || ring.radius > 14 * letter) continue;
        std::array<bool, sectors> seen{};
        for (const Pixel& p : points)
            if (std::abs(std::hypot(p.x - ring.x, p.y - ring.y) - ring.radius) < 0.15 * letter)
                seen[static_cast<std::size_t>((std::atan2(p.y - ring.y, p.x - ring.x) + std::numbers::pi) *
                                              (sectors - 1) / (2 * std::numbers::pi))] = true;
        const int count = static_cast<int>(std::ranges::count(seen, true));
        if (count > most || (count == most && ring.radius > best.radius)) most = count, best = ring;
    }
    return best;
}

// Takes off what stands inside a seal, but not the words that run into it.
void erase_seal(const Ring& ring, GrayImage& grey, GrayImage& ink, int letter, int paper) {
    std::vector<Blob> inside, words;
    for (const Blob& b : find_blobs(ink)) {
        const bool may_be_letter = b.height() * 10 > 9 * letter && b.height() * 10 < 24 * letter;
        if (ring.holds(b))
            inside.push_back(b);
        else if (may_be_letter && std::abs((b.left + b.right) / 2.0 - ring.x) < 2 * ring.radius)
            words.push_back(b);
    }
    for (bool more = true; more;) {  // letter by letter from the ring inwards
        more = false;
        std::erase_if(inside, [&](const Blob& b) {
            const bool runs_in =
                b.height() * 10 > 9 * letter && std::ranges::any_of(words, [&](const Blob& w) {
                    const int away = std::max(w.left - b.right, b.left - w.right);
                    return std::min(std::abs(w.bottom - b.bottom), std::abs(w.top - b.top)) * 4 < letter &&
                           away * 10 < 13 * letter;
                });
            if (runs_in) words.push_back(b), more = true;
            return runs_in;
        });
    }
    for (const Blob& b : inside) {
        const bool mark = std::ranges::any_of(words, [&](const Blob& w) {
            return b.left < w.right && w.left < b.right && b.top < w.bottom + letter / 2 &&
                   w.top < b.bottom + letter;
        });
        if (!mark) erase(grey, ink, b, paper);
    }
}

}  // namespace

void lift_strokes(GrayImage& grey, GrayImage& ink, int letter, int paper) {
    const std::vector<Blob> blobs = find_blobs(ink);
    std::vector<Ring> rings;
    for (const Blob& blob : blobs) {
        const int w = blob.width(), h = blob.height();
        if (std::min(w, h) < 2 * letter || std::max(w, h) < 4 * letter || std::max(w, h) > 45 * letter ||
            std::int64_t{blob.area} * 3 > std::int64_t{w} * h || is_title(blob, blobs))
            continue;
        const Piece piece(ink, blob);
        std::vector<std::uint8_t> strokes = find_long_strokes(piece, letter * 8 / 5);
        if (leave_letters(piece, strokes, letter)) continue;
        GrayImage rest = *GrayImage::create(piece.width, piece.height);
        std::vector<Pixel> lifted;
        for (int y = 0; y < piece.height; ++y)
            for (int x = 0; x < piece.width; ++x) {
                const std::size_t i = std::size_t(y) * piece.width + x;
                rest.row(y)[x] = piece.ink[i] && !strokes[i];
                if (strokes[i]) lifted.push_back({x + piece.left, y + piece.top});
            }
        std::vector<Blob> pieces = find_blobs(rest);
        for (Blob& b : pieces) {
            b.left += piece.left, b.right += piece.left, b.seed += piece.left;
            b.top += piece.top, b.bottom += piece.top;
        }
        const Ring ring = find_ring(lifted, letter);
        const Words words(pieces, blobs, letter);
        const auto is_scrap = [&](const Blob& b) {
            return b.height() * 2 > letter && !words.hold(b) && !words.pass(b);
        };
        if (ring.radius > 0)
            rings.push_back(ring);
        else if (std::ranges::none_of(pieces, [&](const Blob& b) { return words.hold(b); }))
            continue;
        for (const Pixel& p : lifted) ink.row(p.y)[p.x] = 0;
        for (const Blob& b : pieces)
            if (is_scrap(b)) take_off(ink, Piece(ink, b));
    }
    for (const Ring& ring : rings) erase_seal(ring, grey, ink, letter, paper);
}

}  // namespace lumora::ocr
