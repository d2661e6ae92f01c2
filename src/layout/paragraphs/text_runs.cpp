#include "layout/paragraphs/text_runs.h"

#include <algorithm>

#include "base/text.h"
#include "store/line_flags.h"

namespace lumora::layout {
namespace {

void extend(std::vector<TextRun>& runs, std::size_t end, TextStyle style) {
    if (!runs.empty() && TextStyle{runs.back().bold, runs.back().italic} == style)
        runs.back().end = end;
    else
        runs.push_back({end, style.bold, style.italic});
}

bool is_number(std::string_view word) {
    return word.find_first_not_of("0123456789.:") == word.npos && is_ascii_digit(word.front());
}

// Bold is measured word by word, and a short word says little: it goes with the words around it. The
// marker before a text may be bold alone. A name or an office is set in one style.
void even_out(std::vector<TextStyle>& styles, std::span<const std::string_view> words) {
    constexpr std::size_t short_word = 2, short_line = 4;
    const auto is_marker = [](std::string_view word) {
        return std::string_view(".):").contains(word.back());
    };
    // "Câu 5", "IV. Kiến nghị": a number looks like the word it belongs to.
    constexpr std::size_t longest_number = 5;
    if (words.size() > 1 && is_number(words[1]) && words[1].size() <= longest_number &&
        !is_marker(words[0]) && count_letters(words[0]) > 1)
        styles[1] = styles[0];
    const std::span<TextStyle> rest = std::span(styles).subspan(std::min<std::size_t>(1, styles.size()));
    if (words.size() > 2 && is_marker(words[0]) && count_characters(words[0]) <= longest_number &&
        std::ranges::all_of(rest, &TextStyle::bold))
        styles[0].bold = true;
    for (std::size_t i = 0; i < words.size() && words.size() > 1; ++i) {
        const std::size_t before = i > 0 ? i - 1 : i + 1, after = i + 1 < words.size() ? i + 1 : i - 1;
        const bool stands_out = is_marker(words[i]) && styles[i].bold;
        const bool is_answer = i > 0 && is_marker(words[before]) && is_marker(words[after]);  // "C. 18 D. 21"
        const std::size_t longest = styles[i].bold ? 1 : short_word;  // "danh mục 02 thủ tục" in bold
        if (count_characters(words[i]) <= longest && !stands_out && !is_answer &&
            styles[before] == styles[after] && count_letters(words[before]) > 0 &&
            count_letters(words[after]) > 0)
            styles[i] = styles[before];
    }
    if (words.size() < 3 || words.size() > short_line || std::ranges::any_of(words, is_marker)) return;
    for (const TextStyle style : {styles[0], styles[1]})
        if (std::ranges::count(styles, style) + 1 == std::ssize(styles)) std::ranges::fill(styles, style);
}

}  // namespace

TextStyle count_bold_lines(std::span<const Line* const> lines) {
    const auto most_have = [&](std::string_view name) {
        const auto count =
            std::ranges::count_if(lines, [&](const Line* line) { return has_flag(*line, name); });
        return !lines.empty() && 2 * count >= std::ssize(lines);
    };
    return {most_have(flag::bold), most_have(flag::italic)};
}

std::vector<TextRun> build_paragraph_runs(std::span<const Line* const> lines, std::size_t first_length) {
    std::vector<TextRun> runs;
    std::size_t base = 0;  // where the line begins in the paragraph
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const std::string_view text = trim(lines[i]->text);
        const std::size_t skip = i == 0 && text.size() >= first_length ? text.size() - first_length : 0;
        if (i > 0) ++base;
        const TextStyle line_style = count_bold_lines(lines.subspan(i, 1));
        const std::vector<WordRecord>& known = lines[i]->words;
        if (std::ranges::any_of(known, [](const WordRecord& word) { return word.bold || word.italic; })) {
            const std::vector<std::string_view> words = split_words(text);
            std::vector<TextStyle> styles(words.size(), line_style);
            for (std::size_t w = 0; w < std::min(words.size(), known.size()); ++w) {
                // A word that was corrected has lost its style.
                styles[w].bold |= known[w].bold == words[w];
                styles[w].italic |= known[w].italic == words[w];
            }
            even_out(styles, words);
            for (std::size_t w = 0; w < words.size(); ++w) {
                const auto start = static_cast<std::size_t>(words[w].data() - text.data());
                if (start >= skip) extend(runs, base + start + words[w].size() - skip, styles[w]);
            }
        }
        base += text.size() - skip;
        extend(runs, base, line_style);
    }
    const TextStyle common = count_bold_lines(lines);
    if (runs.size() == 1 && TextStyle{runs[0].bold, runs[0].italic} == common) runs.clear();
    return runs;
}

}  // namespace lumora::layout
