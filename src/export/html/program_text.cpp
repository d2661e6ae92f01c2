#include "export/html/program_text.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "base/rows.h"
#include "base/text.h"
#include "words/word_records.h"

namespace lumora {
namespace {

struct Piece {
    std::string text;
    Box box;
};

// The words of a line, or the whole line when somebody has changed it.
void add_pieces(const Line& line, std::vector<Piece>& pieces) {
    const std::vector<WordSpan> words = collect_word_spans(line);
    std::vector<std::string_view> texts;
    for (const WordSpan& word : words) texts.emplace_back(word.text);
    if (join(texts, " ") != line.text) return pieces.push_back({line.text, polygon_box(line.polygon)});
    for (const WordSpan& word : words) pieces.push_back({word.text, word.box()});
}

// Places for letters, each as wide as the others.
struct LetterGrid {
    float width = 0, left = 0;

    // The ink of a word is a little narrower than its places.
    [[nodiscard]] float count_letters(const Box& word) const {
        constexpr float blank_sides = 0.05f;
        return std::ceil(word.width() / width + blank_sides);
    }
    // Where a word begins, in letters.
    [[nodiscard]] float column_of(const Box& word) const {
        return (word.center().x - left) / width - count_letters(word) / 2;
    }
    [[nodiscard]] float share_of_fitting(const std::vector<Piece>& words) const {
        constexpr float close = 0.16f;
        const auto fitting = std::ranges::count_if(words, [&](const Piece& word) {
            const float column = column_of(word.box);
            return std::abs(column - std::round(column)) < close;
        });
        return static_cast<float>(fitting) / static_cast<float>(words.size());
    }
    // Whether most words are as wide as they have letters; a low dash may not have been read.
    [[nodiscard]] bool has_even_letters(const std::vector<Piece>& words) const {
        const auto even = std::ranges::count_if(words, [&](const Piece& word) {
            return count_letters(word.box) == static_cast<float>(count_characters(word.text));
        });
        return 3 * even > 2 * std::ssize(words);
    }
};

std::optional<LetterGrid> find_grid(const std::vector<Piece>& words) {
    constexpr std::size_t fewest_words = 8, long_word = 5;
    constexpr float least_fitting = 0.8f;
    std::vector<Piece> long_words;
    std::ranges::copy_if(words, std::back_inserter(long_words),
                         [](const Piece& word) { return count_characters(word.text) >= long_word; });
    if (words.size() < fewest_words || long_words.empty()) return std::nullopt;
    const float usual = percentile_of(long_words, 0.5, [](const Piece& word) {
        return word.box.width() / (static_cast<float>(count_characters(word.text)) - 0.3f);
    });
    LetterGrid best;
    float most = 0;
    for (int percent = 360; percent <= 440; ++percent)
        for (int shift = 0; shift < 10; ++shift) {
            const float width = usual * static_cast<float>(percent) / 400;
            const LetterGrid grid{width, width * static_cast<float>(shift) / 10};
            if (const float share = grid.share_of_fitting(words); share > most) most = share, best = grid;
        }
    return most < least_fitting || !best.has_even_letters(words) ? std::nullopt : std::optional(best);
}

}  // namespace

std::optional<std::string> build_program_text(const Page& page) {
    constexpr std::size_t fewest_lines = 3;
    constexpr float gap = 1.6f;  // between lines with an empty one between them
    if (page.lines.size() < fewest_lines || !page.tables.empty()) return std::nullopt;
    std::vector<Piece> words;
    for (const Line& line : page.lines) add_pieces(line, words);
    const std::optional<LetterGrid> grid = find_grid(words);
    if (!grid) return std::nullopt;
    const auto column = [&](const Piece& word) {
        return to_integer<int>(std::round(grid->column_of(word.box)));
    };
    const int first = column(*std::ranges::min_element(words, {}, column));
    const auto rows = group_into_rows(std::move(words), [](const Piece& word) { return word.box; });
    std::vector<float> pitches;
    for (std::size_t r = 1; r < rows.size(); ++r)
        pitches.push_back(rows[r].front().box.center().y - rows[r - 1].front().box.center().y);
    const float usual = pitches.empty() ? 0 : percentile(pitches, 0.5);
    std::string text;
    for (std::size_t r = 0; r < rows.size(); ++r) {
        if (r > 0) text += pitches[r - 1] > gap * usual ? "\n\n" : "\n";
        // Between words the ink counts: letters may not have been read.
        constexpr float beside_ink = 0.3f;  // of a place
        int blanks = column(rows[r].front()) - first;
        for (std::size_t w = 0; w < rows[r].size(); ++w) {
            const Box& box = rows[r][w].box;
            if (w > 0)
                blanks =
                    to_integer<int>(std::round((box.x0 - rows[r][w - 1].box.x1) / grid->width - beside_ink));
            text.append(static_cast<std::size_t>(std::max(blanks, 0)), ' ');
            text += rows[r][w].text;
        }
    }
    return text;
}

}  // namespace lumora
