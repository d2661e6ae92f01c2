#include "postprocess/word_selection.h"

#include "postprocess/word_records.h"

namespace lumora {

void keep_words(Line& line, std::span<const std::uint64_t> word_indices) {
    const std::vector<WordRecord> words = take_word_records(line);
    std::vector<WordRecord> kept;
    for (const std::uint64_t index : word_indices)
        kept.push_back(index < words.size() ? words[index] : WordRecord());
    put_word_records(line, std::move(kept));
    if (line.word_count) line.word_count = word_indices.size();
}

}  // namespace lumora
