#include "layout/page/pen_marks.h"

#include <algorithm>

#include "base/text.h"
#include "postprocess/word_records.h"

namespace lumora::layout {
namespace {

constexpr float doubtful = 0.6f;

}  // namespace

bool is_speck(const Line& line, float line_height) {
    if (line.status != TextStatus::Auto || count_characters(trim(line.text)) != 1 ||
        count_letters(line.text) != 1)
        return false;
    return line.score < doubtful || polygon_box(line.polygon).height() < 0.5f * line_height;
}

void drop_initials(Line& line) {
    constexpr std::string_view end_mark = "./.";
    constexpr std::size_t most_characters = 8;
    if (line.status != TextStatus::Auto || !(line.score < doubtful)) return;
    const std::size_t start = line.text.rfind("./");
    if (start == line.text.npos || start == 0 || line.text[start - 1] == '.') return;
    const std::string_view behind = std::string_view(line.text).substr(start + 2);
    // The last stop may have been read together with the pen.
    if (count_characters(behind) > most_characters || behind.starts_with("..")) return;
    line.text.replace(start, line.text.npos, end_mark);

    std::vector<WordRecord> records = take_word_records(line);
    const auto words = split_words(line.text);
    records.resize(std::min(records.size(), words.size()));
    if (records.size() == words.size() && !records.empty()) {
        WordRecord& last = records.back();
        for (std::optional<std::string>* style : {&last.bold, &last.italic})
            if (*style) *style = std::string(words.back());
        if (last.span) last.span->text = words.back();
    }
    put_word_records(line, records);
}

}  // namespace lumora::layout
