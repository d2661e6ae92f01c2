#include "words/word_alignment.h"

#include <algorithm>

#include "base/text.h"
#include "words/word_records.h"

namespace lumora {
namespace {

struct Word {
    std::string_view text;
    std::size_t begin = 0;  // in characters that are not blanks
    std::size_t end = 0;
};

std::vector<Word> number_characters(std::string_view text) {
    std::vector<Word> words;
    std::size_t position = 0;
    for (const auto word : split_words(text)) {
        const std::size_t begin = position;
        position += count_characters(word);
        words.push_back({word, begin, position});
    }
    return words;
}

// The part of a word's box that some of its characters take up.
Box part_of(const Box& box, const Word& whole, std::size_t begin, std::size_t end) {
    const auto place = [&](std::size_t character) {
        return box.x0 + box.width() * static_cast<float>(character - whole.begin) /
                            static_cast<float>(whole.end - whole.begin);
    };
    return {place(begin), box.y0, place(end), box.y1};
}

void add(WordRecord& record, const WordRecord& source, const Box& box, bool first) {
    if (!first) {
        if (!source.bold) record.bold.reset();
        if (!source.italic) record.italic.reset();
    } else {
        record = source;
    }
    if (source.span) {
        const Box all = record.span && !first ? united(record.span->box(), box) : box;
        const float confidence = record.span ? std::min(record.span->confidence, source.span->confidence)
                                             : source.span->confidence;
        record.span = WordSpan{0, confidence, all.x0, all.y0, all.x1, all.y1, {}};
    }
    if (source.score && (!record.score || source.score->adjusted_score < record.score->adjusted_score))
        record.score = source.score;
}

}  // namespace

void move_word_records(Line& line, std::string_view text) {
    const auto old_words = number_characters(line.text), new_words = number_characters(text);
    auto records = take_word_records(line);
    if (records.empty()) return;

    bool clear = records.size() == old_words.size() && !new_words.empty() && !old_words.empty() &&
                 old_words.back().end == new_words.back().end;
    for (std::size_t i = 0; clear && i < records.size(); ++i)
        clear = !records[i].span || records[i].span->text == old_words[i].text;
    if (!clear) {
        put_word_records(line, records);
        add_flag(line, flag::word_spans_stale);
        return;
    }

    std::vector<WordRecord> moved(new_words.size());
    std::size_t o = 0;
    for (std::size_t n = 0; n < new_words.size(); ++n) {
        const Word& word = new_words[n];
        while (old_words[o].end <= word.begin) ++o;
        for (std::size_t i = o; i < old_words.size() && old_words[i].begin < word.end; ++i) {
            const std::size_t begin = std::max(word.begin, old_words[i].begin);
            const std::size_t end = std::min(word.end, old_words[i].end);
            const Box box =
                records[i].span ? part_of(records[i].span->box(), old_words[i], begin, end) : Box{};
            add(moved[n], records[i], box, i == o);
        }
        const std::string changed(word.text);
        if (moved[n].span) moved[n].span->text = changed;
        if (moved[n].bold) moved[n].bold = changed;
        if (moved[n].italic) moved[n].italic = changed;
    }
    put_word_records(line, moved);
    if (auto& count = line.word_count) *count += new_words.size() - std::min(*count, old_words.size());
}

}  // namespace lumora
