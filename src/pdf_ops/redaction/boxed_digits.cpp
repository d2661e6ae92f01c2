/*
 * Finds a number written into a row of boxes next to a label and marks its place for redaction.
 * find_words gathers the words beside or below the label, sorted from left to right; find_runs
 * joins neighbours on one row into runs, sorted from top to bottom. take_boxed_digits then
 * collects runs until there are enough characters, and adds them to the page only if enough of the
 * words were short ones. Both sorts matter to the step that follows them.
 */
#include "pdf_ops/redaction/boxed_digits.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"
#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {
namespace {

constexpr std::size_t fewest_digits = 6, fewest_boxed = 4;
constexpr float widest_gap = 0.055f, box_width = 0.03f;  // of the page

// The text is a view into the lines of the page, which must outlive it. Run copies its text,
// because the list of words is gone once the runs are built.
struct BoxedWord {
    Box bounds;
    std::string_view text;
};

// Words that stand near each other on one row.
struct Run {
    Box bounds;
    std::string text;
    std::size_t boxed = 0;  // words of one or two characters: some digits are read with the rule between them
};

// Some are read as words of one line, some alone.
std::vector<BoxedWord> find_words(const SearchedPage& page, const Box& label) {
    std::vector<BoxedWord> words;
    const auto add = [&](const Box& box, std::string_view text) {
        const bool is_beside = on_one_row(box, label) && box.x0 > label.x1;
        const bool is_below =
            box.center().y > label.y1 && box.x1 > label.x0 && box.y0 - label.y1 < 1.65f * line_height(label);
        const std::size_t length = count_characters(text);
        // Short words pass whatever they hold, since a digit may be misread as a letter. Longer
        // ones need digits for at least half of their characters: "12|34" has 4 of 5 and stays,
        // "Ngày 05" has 2 of 7 and goes.
        if ((is_beside || is_below) && (length <= 2 || 2 * count_digits(text) >= length))
            words.push_back({box, text});
    };
    for (const SearchedLine& line : page.lines) {
        const DetectionItem& item = line.item;
        if (item.parts.empty()) add(item.bounds, item.text);
        for (const DetectionPart& part : item.parts)
            add(part.bounds, std::string_view(item.text).substr(part.start, part.end - part.start));
    }
    std::ranges::stable_sort(words, TotalOrder{}, [](const BoxedWord& word) { return word.bounds.x0; });
    return words;
}

std::vector<Run> find_runs(std::span<const BoxedWord> words) {
    std::vector<Run> runs;
    for (const BoxedWord& word : words) {
        auto run = std::ranges::find_if(runs, [&](const Run& before) {
            // The gap is measured from the right end of the run so far, which works because the
            // words come from left to right. Overlapping words give a negative gap and are joined
            // too.
            return on_one_row(before.bounds, word.bounds) && word.bounds.x0 - before.bounds.x1 < widest_gap;
        });
        // The new run starts with empty text, as the lines below add the word to new and old runs
        // alike.
        if (run == runs.end()) run = runs.insert(run, Run{word.bounds, {}});
        run->bounds = united(run->bounds, word.bounds);
        run->text += word.text;
        run->boxed += count_characters(word.text) <= 2 && count_digits(word.text) > 0;
    }
    std::erase_if(runs,
                  [](const Run& run) { return 2 * count_digits(run.text) < count_characters(run.text); });
    std::ranges::stable_sort(runs, TotalOrder{}, [](const Run& run) { return run.bounds.y0; });
    return runs;
}

}  // namespace

// Single digits are easily misread or missed, so only their row counts, and it reaches a box further at both
// ends.
bool take_boxed_digits(SearchedPage& page, const Box& label, SensitiveCategory category) {
    std::vector<SensitiveRegion> found;
    std::size_t count = 0, boxed = 0;
    for (const Run& run : find_runs(find_words(page, label))) {
        // Tested before a run is added, so the run that reaches the limit is still taken whole and
        // the ones below it are left.
        if (count >= fewest_digits) break;  // the next label's
        const Box& box = run.bounds;
        const bool is_beside = box.x0 > label.x1 && on_one_row(box, label);
        constexpr std::string_view numbers_of_columns = "123456789101112131415";
        // "123" or "4567" below the label is taken for the numbering of columns and skipped;
        // beside the label the same text counts.
        if (!is_beside && numbers_of_columns.contains(run.text)) continue;  // below the heads of a table
        count += count_characters(run.text);
        boxed += run.boxed;
        // Keeps the widened box off the label. With a label that ends at 0.200 and digits from
        // 0.204, the box starts at 0.202, halfway, and not at 0.198.
        const float left = is_beside ? label.x1 : 0, top = is_beside ? 0 : (label.y1 + box.y0) / 2;
        found.push_back({run.text,
                         page.number,
                         {std::max(box.x0 - box_width, left), std::max(box.y0 - 0.006f, top),
                          std::min(box.x1 + box_width, 1.0f), std::min(box.y1 + 0.006f, 1.0f)},
                         true,
                         category});
    }
    // Nothing reaches the page unless both limits are met. A single word "123456" has six
    // characters but no boxed word, and "12", "34", "56" make only three, so neither is taken.
    if (count < fewest_digits || boxed < fewest_boxed) return false;
    page.found.insert(page.found.end(), found.begin(), found.end());
    return true;
}

}  // namespace lumora::pdf_ops
