#include "layout/page/pen_marks.h"

#include <algorithm>

#include "base/text.h"
#include "base/text_turn.h"
#include "words/word_records.h"

namespace lumora::layout {
namespace {

constexpr float doubtful = 0.6f;

}  // namespace

bool is_signature(const Line& line, std::span<const Line> lines, float line_height) {
    constexpr std::size_t most_characters = 10, fewest_letters = 4;
    const std::size_t characters = count_characters(trim(line.text));
    const Box box = polygon_box(line.polygon);
    if (is_turned(line.polygon)) return false;
    if (line.status != TextStatus::Auto || characters > most_characters || box.height() < 1.7f * line_height)
        return false;
    if (line.score < doubtful) return count_letters(line.text) < fewest_letters;
    // A loop of the pen is surely read as a letter or a digit. The large letter that begins an article has
    // text beside it.
    const bool is_one =
        characters == 1 && (count_letters(line.text) == 1 || is_ascii_digit(line.text.front()));
    return is_one && box.height() > 2.5f * line_height && std::ranges::none_of(lines, [&](const Line& other) {
               const Box beside = polygon_box(other.polygon);
               return &other != &line && beside.x0 > box.center().x && beside.x0 - box.x1 < 2 * line_height &&
                      shared_length(beside.y0, beside.y1, box.y0, box.y1) > 0.5f * beside.height();
           });
}

void drop_initials(Line& line) {
    constexpr std::string_view end_mark = "./.";
    constexpr std::size_t most_characters = 8;
    constexpr float hardly_doubtful = 0.85f;  // enough behind a whole mark
    const float limit = line.text.contains("./. ") ? hardly_doubtful : doubtful;
    if (line.status != TextStatus::Auto || !(line.score < limit)) return;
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
