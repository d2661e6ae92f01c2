/*
 * Corrects what was read from a row by measuring its pieces of ink: their size, their height above
 * the baseline and their neighbours. Letters and ink are matched by column, where a letter's x
 * counts from `left` and a piece's edges count from the page. Some functions change characters,
 * spaces or confidence in place, while the two for charges look at ink alone and return the sign
 * they find. Limits are shares of the row height, so they hold for print of any size.
 */
#include "ocr/reading/letter_ink.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/reading_steps.h"
#include "base/text.h"
#include "ocr/reading/sense.h"

namespace lumora::ocr {
namespace {

constexpr float unread_ink = 0.5f;  // confidence of the letter beside it

// Whether a piece is a cross of two strokes of like length, with nothing in its corners.
bool is_plus(const GrayImage& ink, const Blob& b) {
    const int width = b.width(), height = b.height();
    // Neither side may be longer than four thirds of the other.
    if (width * 4 < height * 3 || height * 4 < width * 3) return false;
    const auto is_inked = [&](int x, int y) { return ink.row(b.top + y)[b.left + x] != 0; };
    const auto is_level_stroke = [&](int y) {
        for (int x = 0; x < width; ++x)
            if (!is_inked(x, y)) return false;
        return true;
    };
    const auto is_upright_stroke = [&](int x) {
        for (int y = 0; y < height; ++y)
            if (!is_inked(x, y)) return false;
        return true;
    };
    const auto has_near_middle = [](int size, const auto& is_stroke) {
        // Looks for a full stroke around the middle only: of 16 lines, those from 6 to 9.
        for (int at = size * 3 / 8; at * 8 < size * 5; ++at)
            if (is_stroke(at)) return true;
        return false;
    };
    // The corners are tested a tenth inwards, so that ragged edges do not decide.
    const int left = width / 10, right = width - 1 - left, top = height / 10, bottom = height - 1 - top;
    return has_near_middle(height, is_level_stroke) && has_near_middle(width, is_upright_stroke) &&
           !is_inked(left, top) && !is_inked(right, top) && !is_inked(left, bottom) &&
           !is_inked(right, bottom);
}

// The sign of an ion that a piece of ink can be: a short bar or a small plus, high above the baseline.
char32_t sign_of_charge(const GrayImage& ink, const Blob& b, const Row& row) {
    // Height of the piece's centre above the baseline, in row heights. For a row of 40, a sign is
    // 9 to 27 pixels wide and has its centre 22 to 42 pixels up.
    const double middle = (row.bottom - (b.top + b.bottom) / 2.0) / row.height;
    const bool small = b.width() * 5 > row.height && b.width() * 10 < 7 * row.height;
    if (!small || middle < 0.55 || middle > 1.05 || !takes_step("charges")) return 0;
    // A bar is wider than five thirds of its height, such as 15 by 6. Anything less flat must pass
    // as a plus.
    if (3 * b.width() > 5 * b.height()) return U'⁻';
    return is_plus(ink, b) ? U'⁺' : 0;
}

// The ink of an area, with no blank rows above and below it.
Blob inked_part(const GrayImage& ink, Blob area) {
    const auto is_blank = [&](int y) {
        return std::ranges::all_of(ink.row(y).subspan(area.left, area.width()),
                                   [](auto p) { return p == 0; });
    };
    while (area.top < area.bottom && is_blank(area.top)) ++area.top;
    while (area.top < area.bottom && is_blank(area.bottom - 1)) --area.bottom;
    return area;
}

// Whether nothing stands above or below a piece.
bool stands_alone(int piece, const Page& page, const Row& row) {
    const Blob& b = page.blobs[piece];
    return std::ranges::none_of(row.blobs, [&](int i) {
        const Blob& other = page.blobs[i];
        // Two pieces stand above each other when their columns overlap. Merely touching edges do
        // not count.
        return i != piece && other.left < b.right && other.right > b.left;
    });
}

}  // namespace

void lower_lone_word(std::vector<Letter>& letters, const Page& page, const Row& row, int left) {
    // Takes the tallest piece at the letter's middle, so a mark above it does not count as its
    // height. 0 means that no ink was found there.
    const auto height_of = [&](const Letter& letter) {
        int height = 0;
        for (const int i : row.blobs)
            if (const Blob& b = page.blobs[i]; b.left <= left + letter.x && b.right > left + letter.x)
                height = std::max(height, b.height());
        return height;
    };
    // The word is the run of letters at the front that pass looks_like_small. Only full stops and
    // commas may follow it.
    const auto end = std::ranges::find_if_not(letters, looks_like_small, &Letter::character);
    const std::span<Letter> word(letters.begin(), end);
    const bool is_alone = text_of({end, letters.end()}).find_first_not_of(".,") == std::string::npos;
    if (word.size() < 2 || !is_alone) return;  // an "X" in small print is as low as an "x"
    const int lowest = height_of(std::ranges::min(word, {}, height_of));
    // The lowest letter decides for the whole word. In a row of 40, a letter 31 high makes the
    // word small and one of 32 leaves it as it is. A letter without ink changes nothing.
    if (lowest > 0 && lowest < 0.78 * row.height) std::ranges::for_each(word, make_small);
}

void read_section_signs(std::vector<Letter>& letters, const Page& page, const Row& row, int left) {
    for (std::size_t n = 0; n + 1 < letters.size(); ++n) {
        // Skips one space, so that "§ 2" is found as well as "§2".
        const std::size_t next = letters[n + 1].character == U' ' ? n + 2 : n + 1;
        if (!std::u32string_view(U"8S$").contains(letters[n].character) || next >= letters.size() ||
            !is_ascii_digit(letters[next].character) || (n > 0 && letters[n - 1].character != U' '))
            continue;
        const float x = left + letters[n].x;
        const bool reaches_low = std::ranges::any_of(row.blobs, [&](int i) {
            const Blob& b = page.blobs[i];
            // A piece 24 wide and 46 high that ends 6 below the baseline passes in a row of 40.
            // The comparison with the width keeps out two figures that touch and reach low
            // together.
            return b.left <= x && b.right > x && b.height() > std::max(row.height, b.width() * 4 / 3) &&
                   10 * (b.bottom - row.bottom) > row.height;
        });
        if (reaches_low) letters[n].character = U'§';
    }
}

// `place` is an index into row.blobs, and the pieces next to it there are taken as its neighbours
// on the page. A sign needs a piece before it.
char32_t read_charge(const Page& page, const Row& row, std::size_t place) {
    const Blob& b = page.blobs[row.blobs[place]];
    const char32_t sign = place > 0 ? sign_of_charge(page.ink, b, row) : 0;
    if (sign == 0) return 0;
    const Blob& last = page.blobs[row.blobs[place - 1]];
    // A charge stands close to what it belongs to, within 0.3 of the row height.
    if (10 * (b.left - last.right) > 3 * row.height) return 0;
    // The piece before is an index, like the 4 of NH₄⁺, if it is low and reaches below the line. A
    // sign behind it must then end near its top or above.
    const bool behind_lowered =
        10 * last.height() < 8 * row.height && last.bottom > row.bottom + row.height / 8;
    if (behind_lowered && b.bottom > last.top + row.height / 8) return 0;  // "x₁ + x₂"
    if (!stands_alone(row.blobs[place], page, row)) return 0;              // the marks of letters
    const Blob* const next = place + 1 < row.blobs.size() ? &page.blobs[row.blobs[place + 1]] : nullptr;
    if (next && is_raised_minus(b, *next, row.bottom, row.height)) return 0;  // "10⁻³"
    return sign;
}

TouchingCharge read_touching_charge(const Page& page, const Row& row, const Blob& figure) {
    // A figure that is a plus as a whole has nothing before the sign that could carry a charge.
    if (is_plus(page.ink, figure)) return {0, figure.right};
    // Moves the cut to the right until the rest alone has the form and place of a sign. It starts
    // a fifth of the row height in, so that something is left for the figure.
    for (int left = figure.left + row.height / 5; left < figure.right; ++left) {
        // The cut keeps the figure's full height, and the blank rows must go before the height of
        // the sign is measured.
        const Blob end = inked_part(page.ink, {left, figure.top, figure.right, figure.bottom});
        if (const char32_t sign = sign_of_charge(page.ink, end, row)) return {sign, left};
    }
    return {0, figure.right};
}

void read_dots_between_factors(std::vector<Letter>& letters, const Page& page, const Row& row, int left) {
    // Without an equals sign a small dot is more likely dust, so the line is left alone.
    if (std::ranges::find(letters, U'=', &Letter::character) == letters.end()) return;
    const auto is_factor = [&](auto at) {  // a figure or a name of one letter
        const auto is_letter = [&](auto l) { return l < letters.end() && is_alphabetic(l->character); };
        return is_ascii_digit(at->character) ||
               (is_letter(at) && !is_letter(at + 1) && (at == letters.begin() || !is_letter(at - 1)));
    };
    for (const int piece : row.blobs) {
        const Blob& b = page.blobs[piece];
        const int side = std::max(b.width(), b.height());
        const double middle = (row.bottom - (b.top + b.bottom) / 2.0) / row.height;
        // In a row of 40 a dot is 3 to 10 pixels long, at least half as wide, and has its centre 8
        // to 22 pixels above the baseline, higher than a full stop.
        if (side * 4 > row.height || side * 14 < row.height || 2 * std::min(b.width(), b.height()) < side ||
            middle < 0.2 || middle > 0.55 || !stands_alone(piece, page, row))
            continue;
        const float x = (b.left + b.right) / 2.0f - left;
        // A letter closer than this is a reading of the dot itself, such as "•", and gets replaced
        // with it.
        const auto is_far = [&](const Letter& l) {
            return l.character != U' ' && std::abs(l.x - x) > 0.15f * static_cast<float>(row.height);
        };
        const auto next =
            std::ranges::find_if(letters, [&](const Letter& l) { return l.x > x && is_far(l); });
        // Searches backwards from `next`. The letter found is last.base() - 1, and last.base() is
        // where the replacing begins.
        const auto last = std::find_if(std::reverse_iterator(next), letters.rend(), is_far);
        if (next == letters.end() || last == letters.rend() || !is_factor(next) ||
            !is_factor(last.base() - 1))
            continue;
        const Letter dot{U'·', x, 0.95f, {}};
        // Both are made before the erasing below, which voids `last` and `next`.
        const Letter before{U' ', (last->x + x) / 2, 1, {}}, after{U' ', (x + next->x) / 2, 1, {}};
        letters.insert(letters.erase(last.base(), next), {before, dot, after});
    }
}

void doubt_beside_unread_ink(std::vector<Letter>& letters, const Page& page, const Row& row, int left) {
    for (const int i : row.blobs) {
        const Blob& b = page.blobs[i];
        // Skips what is lower than half the row or narrower than a third of it, such as marks,
        // stops and thin strokes.
        if (b.height() * 2 < row.height || b.width() * 3 < row.height) continue;
        const double middle = (b.left + b.right) / 2.0 - left, reach = b.width() / 2.0 + 0.15 * row.height;
        Letter* nearest = nullptr;
        for (Letter& letter : letters)
            if (letter.character != U' ' &&
                (!nearest || std::abs(letter.x - middle) < std::abs(nearest->x - middle)))
                nearest = &letter;
        // The middle of "%" lies away from its outer pieces, so it may be farther off.
        const double half = nearest && nearest->character == U'%' ? 0.4 * row.height : 0;  // of three pieces
        // The nearest letter is too far away to have been read from this ink. For a piece 30 wide
        // in a row of 40, that is more than 21 pixels.
        if (nearest && std::abs(nearest->x - middle) > reach + half)
            nearest->confidence = std::min(nearest->confidence, unread_ink);
    }
}

}  // namespace lumora::ocr
