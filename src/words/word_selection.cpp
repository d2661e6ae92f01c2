#include "words/word_selection.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "words/word_records.h"

namespace lumora {
float lowest_score(std::span<const float> scores) {
    const float lowest = min_valid_confidence(scores);
    return std::isfinite(lowest) ? lowest : 0.0f;
}

void keep_words(Line& line, std::span<const std::uint64_t> word_indices) {
    const std::vector<WordRecord> words = take_word_records(line);
    std::vector<WordRecord> kept;
    for (const std::uint64_t index : word_indices)
        kept.push_back(index < words.size() ? words[index] : WordRecord());
    put_word_records(line, std::move(kept));
    if (line.word_count) line.word_count = word_indices.size();
}

Line piece_of(const Line& line, std::vector<WordSpan> words) {
    std::ranges::stable_sort(words, TotalOrder{}, &WordSpan::x0);
    std::vector<std::string_view> texts;
    std::vector<std::uint64_t> indices;
    std::vector<float> scores;
    Box box = words.front().box();
    for (const WordSpan& word : words) {
        if (const auto text = trim(word.text); !text.empty()) texts.push_back(text);
        indices.push_back(word.word_idx);
        scores.push_back(word.confidence);
        box = united(box, word.box());
    }
    Line piece = line;
    piece.polygon = box_polygon(box);
    piece.text = piece.auto_text = join(texts, " ");
    piece.score = lowest_score(scores);
    keep_words(piece, indices);
    return piece;
}

}  // namespace lumora
