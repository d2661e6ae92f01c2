#include "layout/paragraphs/text_runs.h"

#include <algorithm>

#include "base/text.h"
#include "postprocess/line_cues.h"
#include "store/line_flags.h"

namespace lumora::layout {
namespace {

void extend(std::vector<TextRun>& runs, std::size_t end, TextStyle style) {
    if (!runs.empty() && TextStyle{runs.back().bold, runs.back().italic} == style)
        runs.back().end = end;
    else
        runs.push_back({end, style.bold, style.italic});
}

std::vector<WordStyle> collect_word_styles(const Line& line) {
    std::vector<WordStyle> styles;
    for (const std::string& flag : line.flags)
        if (const auto style = parse_word_style_flag(flag)) styles.push_back(*style);
    return styles;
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
        if (const std::vector<WordStyle> styled = collect_word_styles(*lines[i]); !styled.empty()) {
            const std::vector<std::string_view> words = split_words(text);
            for (std::size_t w = 0; w < words.size(); ++w) {
                const auto start = static_cast<std::size_t>(words[w].data() - text.data());
                if (start < skip) continue;
                TextStyle style = line_style;
                for (const WordStyle& word : styled) {
                    if (word.word_idx != w || word.text != words[w]) continue;  // the word was corrected
                    (word.style == "word-italic" ? style.italic : style.bold) = true;
                }
                extend(runs, base + start + words[w].size() - skip, style);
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
