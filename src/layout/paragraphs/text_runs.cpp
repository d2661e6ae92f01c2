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
            for (std::size_t w = 0; w < words.size(); ++w) {
                const auto start = static_cast<std::size_t>(words[w].data() - text.data());
                if (start < skip) continue;
                TextStyle style = line_style;
                if (w < known.size()) {  // a word that was corrected has lost its style
                    style.bold |= known[w].bold == words[w];
                    style.italic |= known[w].italic == words[w];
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
