#include "wording/word_usage.h"

#include <algorithm>
#include <charconv>
#include <cmath>

extern "C" {
extern const char lumora_word_pairs[], lumora_word_pairs_end[];
}

namespace lumora::wording {

WordUsage::WordUsage() {
    const std::string_view text(lumora_word_pairs,
                                static_cast<std::size_t>(lumora_word_pairs_end - lumora_word_pairs));
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find('\n', start), text.size());
        const std::string_view line = text.substr(start, end - start);
        const std::size_t blank = line.find(' '), tab = std::min(line.find('\t'), line.size());
        int count = 1;
        if (tab < line.size()) std::from_chars(line.data() + tab + 1, line.data() + line.size(), count);
        pairs_[line.substr(0, tab)] = count;
        words_[line.substr(0, blank)].before += count;
        words_[line.substr(blank + 1, tab - blank - 1)].after += count;
        all_ += count;
        start = end + 1;
    }
}

const WordUsage& WordUsage::shared() {
    static const WordUsage& usage = *new WordUsage;  // taking it apart would only delay the program's end
    return usage;
}

bool WordUsage::knows(const std::string& word) const {
    return words_.contains(word);
}

int WordUsage::count(const std::string& first, const std::string& second) const {
    const auto pair = pairs_.find(first + ' ' + second);
    return pair == pairs_.end() ? 0 : pair->second;
}

double WordUsage::follows(const std::string& first, const std::string& second) const {
    constexpr double general = 30;  // weight of a word's own frequency, in pairs
    const auto before = words_.find(first), after = words_.find(second);
    const double frequency = (after == words_.end() ? 0.1 : after->second.after + 0.1) / all_;
    return std::log((count(first, second) + general * frequency) /
                    ((before == words_.end() ? 0 : before->second.before) + general));
}

}  // namespace lumora::wording
