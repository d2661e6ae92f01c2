#include "ocr/reading/readings.h"

#include <algorithm>
#include <map>
#include <span>

#include "base/text.h"
#include "ocr/reading/sense.h"

namespace lumora::ocr {
namespace {

// The marks of small print come out one way at one height and another at the next: each letter
// gets those that most readings see, and is as sure as they agree. `best` is one of the readings.
void vote_on_marks(std::vector<Letter>& best, const std::vector<std::vector<Letter>>& readings) {
    for (std::size_t i = 0; i < best.size(); ++i) {
        if (!is_alphabetic(best[i].character)) continue;
        const char32_t base = base_letter(best[i].character);
        std::map<char32_t, float> sums;
        float count = 0;
        for (const std::vector<Letter>& reading : readings) {
            if (reading.size() != best.size()) continue;
            const Letter& letter = reading[i];
            if (!is_alphabetic(letter.character) || base_letter(letter.character) != base) continue;
            sums[letter.character] += letter.confidence;
            for (const Form& form : letter.forms) sums[form.character] += form.chance;
            ++count;
        }
        const auto most = std::ranges::max_element(sums, {}, [](const auto& sum) { return sum.second; });
        best[i].character = most->first;
        best[i].confidence = most->second / count;
        best[i].forms.clear();
        for (const auto& [character, sum] : sums)
            if (character != most->first) best[i].forms.push_back({character, sum / count});
    }
}

// What a reading has between two places of the row, without the blanks around it.
std::span<const Letter> part_between(const std::vector<Letter>& reading, float from, float to) {
    const auto inside = [&](const Letter& l) { return l.character != U' ' && l.x > from && l.x < to; };
    const auto begin = std::ranges::find_if(reading, inside);
    const auto end = std::find_if(reading.rbegin(), reading.rend(), inside).base();
    return begin < end ? std::span(begin, end) : std::span<const Letter>();
}

// The surest reading can be so because it passes over a letter: "313416430" for "3134116430". A word gives
// way when all others see one other number of letters in it.
void take_agreed_words(std::vector<Letter>& best, const std::vector<std::vector<Letter>>& readings) {
    constexpr float far = 1e9f;
    const auto least_confidence = [](std::span<const Letter> word) {
        return std::ranges::min(word, {}, &Letter::confidence).confidence;
    };
    std::vector<Letter> result;
    for (auto begin = best.begin(); begin != best.end();) {
        const auto end = std::ranges::find(begin, best.end(), U' ', &Letter::character);
        const float from = begin == best.begin() ? -far : begin[-1].x, to = end == best.end() ? far : end->x;
        const std::span<const Letter> own(begin, end);
        std::vector<std::span<const Letter>> others;
        const auto differs = [&](std::span<const Letter> part) {
            return others.empty() ? !part.empty() && part.size() != own.size()
                                  : part.size() == others.front().size();
        };
        for (const std::vector<Letter>& reading : readings)
            if (const auto part = part_between(reading, from, to); differs(part)) others.push_back(part);
        const bool agreed = !others.empty() && others.size() + 1 == readings.size();
        const std::span<const Letter> word = agreed ? std::ranges::max(others, {}, least_confidence) : own;
        result.insert(result.end(), word.begin(), word.end());
        begin = end == best.end() ? end : end + 1;
        if (end != best.end()) result.push_back(*end);
    }
    best = std::move(result);
}

}  // namespace

void settle_by_readings(std::vector<Letter>& best, const std::vector<std::vector<Letter>>& readings) {
    vote_on_marks(best, readings);
    take_agreed_words(best, readings);
}

}  // namespace lumora::ocr
