#include "pdf_ops/redaction/sensitive_data.h"

#include <algorithm>
#include <array>
#include <functional>
#include <string_view>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/judged_data.h"
#include "pdf_ops/redaction/labelled_data.h"
#include "pdf_ops/redaction/name_columns.h"
#include "pdf_ops/redaction/nearby_data.h"
#include "pdf_ops/redaction/passages.h"
#include "pdf_ops/redaction/people_lists.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"
#include "pdf_ops/redaction/searched_page.h"
#include "pdf_ops/redaction/things.h"
#include "wording/family_names.h"
#include "wording/folding.h"
#include "wording/word_usage.h"

namespace lumora::pdf_ops {
namespace {

using Category = SensitiveCategory;

class Search {
  public:
    Search(std::uint64_t page, const DetectionText& text) : page_(page, text) {}

    Result<> judge_words() {
        TRY(TRY(WordJudge::shared())->judge(page_.lines));
        tell_columns_of_others(page_);
        return {};
    }

    // The ranges of a single line that are personal.
    std::vector<TextRange> run_on_title(const KnownData& known) {
        (void)run(nullptr, nullptr);
        for (const Passage& passage : join_wrapped_lines(page_)) known.find_again(page_, passage);
        return page_.lines.front().taken;
    }

    std::vector<SensitiveRegion> run(OpenList* list, KnownData* known) {
        for (SearchedLine& unit : page_.lines) find_values(unit);
        for (const Passage& passage : join_wrapped_lines(page_)) find_broken_values(passage);
        find_in_lists(page_, list);
        const std::vector<Passage> passages = join_wrapped_lines(page_);  // now without heads of tables
        find_labelled_data(page_, passages);
        constexpr double surely = -2;
        find_full_names(passages, surely);
        find_nearby_data(page_, passages);  // before the names of their streets are taken for people
        find_full_names(passages, 0);
        find_nearby_data(page_, passages);
        find_judged_data(page_);
        find_nearby_data(page_, passages);
        if (known)
            for (const auto& [category, text] : page_.values) known->remember(category, text);
        return std::move(page_.found);
    }

  private:
    void find_full_names(std::span<const Passage> passages, double support) {
        for (const Passage& passage : passages) {
            const std::vector<TextRange> homes = find_homes(passage.item.text, {0, passage.item.text.size()});
            const auto take = [&](TextRange name) {
                if (patterns().streets_before.matches(passage.item.text.substr(0, name.start)) ||
                    std::ranges::any_of(homes, [&](TextRange home) {  // "12 Lý Chính Thắng, phường 9"
                        return home.start < name.start && name.start < home.end;
                    }))
                    return;
                passage.take(page_, Category::FullName, name);
            };
            const auto starts_line = [&](TextRange name) {
                return std::ranges::any_of(passage.lines, [&](const Passage::Part& part) {
                    return part.start == name.start && name.end <= part.start + part.line->item.text.size() &&
                           part.line->column >= 0;
                });
            };
            const auto count_words_of = [&](TextRange name) { return count_words(part(passage, name)); };
            // What stands at the beginning or the end of a line, the others tell: "28 Đại lộ" - "Lê Lợi,
            // ...", "Công ty Xây dựng" - "Tân Hoàng Long", "nhân viên Lễ" - "tân"
            for (const auto& [line, start] : passage.lines)
                for (const auto [from, to] : find_names(*line, support)) {
                    const TextRange name{start + from, start + to};
                    const std::size_t words = count_words_of(name);
                    const bool is_thing = start > 0 && to_upper(line->item.text) != line->item.text &&
                                          names_thing(passage.item.text, name.start, true);
                    const bool goes_on =
                        words == 1 && to == line->item.text.size() && line != passage.lines.back().line;
                    const bool is_whole = line->column > column_of_names ||
                                          (!is_thing && (start == 0 || from > 0 || words > 2));
                    if (is_whole && !goes_on) take(name);
                }
            const auto ends_phrase = [&](std::size_t at) {
                const std::string_view rest = trim(std::string_view(passage.item.text).substr(at));
                std::size_t next = 0;
                const char32_t sign = rest.empty() ? U'.' : next_character(rest, next);
                return !is_alphabetic(sign) && !is_numeric(sign);
            };
            // Cells below each other look like one name over two lines, but then the upper one is whole.
            const auto is_parted = [&](TextRange name) {
                for (std::size_t i = 1; i < passage.lines.size(); ++i)
                    if (const std::size_t next = passage.lines[i].start;
                        name.start < next && next < name.end) {
                        const std::string rest = passage.item.text.substr(next, name.end - next);
                        const bool is_last = count_words(rest) == 1, ends = ends_phrase(name.end);
                        if (is_last && !ends && !wording::is_given_name(rest) &&
                            wording::WordUsage::shared().knows(wording::usual_spelling(rest)))
                            return false;  // "Thẻ không ..."
                        return name.start > passage.lines[i - 1].start || (is_last && ends);
                    }
                return false;
            };
            for (const TextRange name : find_persons(passage.item.text, support))
                if (is_parted(name) || starts_line(name) || count_words_of(name) == 1) take(name);
        }
    }

    static std::string_view part(std::string_view text, TextRange range) {
        return text.substr(range.start, range.end - range.start);
    }

    static std::string_view part(const Passage& passage, TextRange range) {
        return part(passage.item.text, range);
    }

    // A line below its letters may be read as a blank: "nong phuc81@gmail.com"
    static std::size_t find_start_of_email(std::string_view text, std::size_t start) {
        constexpr std::size_t shortest = 3;
        const std::string_view before = trim(text.substr(0, start));
        const std::string_view word = before.substr(before.rfind(' ') + 1);
        const bool is_name = word.size() >= shortest && word == without_marks(word) &&
                             (wording::is_family_name(word, true) || wording::is_given_name(word, true));
        return is_name || word.ends_with('_') ? static_cast<std::size_t>(word.data() - text.data()) : start;
    }

    static std::vector<TextRange> find_emails(std::string_view text) {
        std::vector<TextRange> found;
        for (std::size_t at = 0; const auto match = patterns().email.find(text, at);) {
            const auto start = static_cast<std::size_t>(match->front().data() - text.data());
            at = start + match->front().size();
            found.push_back({find_start_of_email(text, start), at});
        }
        return found;
    }

    // "03.0265.0747" below "Mã dịch vụ" has the digits of a phone number.
    static bool is_code_in_table(const SearchedLine& cell, const NumberRule& rule, TextRange number) {
        constexpr double hardly = 0.005;
        const bool has_label = &rule != &patterns().phone && &rule != &patterns().phone_before_number;
        return !has_label && cell.cell && !cell.words.empty() &&
               std::ranges::none_of(cell.words, [&](const JudgedWord& word) {
                   return word.place.start < number.end && number.start < word.place.end &&
                          word.personal >= hardly;
               });
    }

    // "Mã vận đơn: 0859811428", "Số sê-ri: 085981142880"
    static bool is_labelled_as_other(std::string_view text, const NumberRule& rule, TextRange number) {
        const PersonalPatterns& all = patterns();
        const std::array without_label{&all.phone, &all.phone_before_number, &all.grouped_id, &all.bare_id};
        return std::ranges::find(without_label, &rule) != without_label.end() &&
               all.other_number.matches(without_marks(text.substr(0, number.start)));
    }

    void find_values(SearchedLine& unit) {
        const std::string_view text = unit.item.text;
        for (const TextRange email : find_emails(text)) page_.take(unit, Category::Email, email);
        for (const NumberRule* rule : patterns().in_order)
            for (const TextRange range : find_numbers(text, *rule)) {
                if (!is_code_in_table(unit, *rule, range) && !is_labelled_as_other(text, *rule, range) &&
                    page_.take(unit, rule->category, range))
                    page_.remember(rule->category, text, range);
            }
    }

    // Those that run over two lines of a sentence. Numbers below each other are many.
    void find_broken_values(const Passage& passage) {
        const auto crosses_lines = [&](TextRange range) {
            for (std::size_t i = 1; i < passage.lines.size(); ++i) {
                const std::size_t start = passage.lines[i].start;
                const bool follows_label =  // "... vào tài khoản" above "số 5149856400"
                    range.start >= start &&
                    count_words(std::string_view(passage.item.text).substr(start, range.start - start)) < 2;
                if ((range.start < start && start < range.end) || follows_label)
                    return count_letters(passage.lines[i - 1].line->item.text) >= 5;
            }
            return false;
        };
        for (const TextRange email : find_emails(passage.item.text))
            if (crosses_lines(email)) passage.take(page_, Category::Email, email);
        for (const NumberRule* rule : patterns().in_order)
            for (const TextRange range : find_numbers(passage.item.text, *rule))
                if (crosses_lines(range)) passage.take(page_, rule->category, range);
    }

    SearchedPage page_;
};

}  // namespace

Result<std::vector<SensitiveRegion>> detect_sensitive_regions(std::uint64_t page, const DetectionText& text,
                                                              OpenList* list, KnownData* known) {
    Search search(page, text);
    TRY(search.judge_words());
    return search.run(list, known);
}

Result<std::vector<SensitiveRegion>> find_known_data(std::uint64_t number, const DetectionText& text,
                                                     const KnownData& known) {
    SearchedPage page(number, text);
    TRY(TRY(WordJudge::shared())->judge(page.lines));
    for (const Passage& passage : join_wrapped_lines(page)) known.find_again(page, passage);
    return std::move(page.found);
}

std::string cover_title(std::string_view title, const KnownData& known) {
    std::string covered = to_nfc(title);
    auto ranges = Search(0, {{{covered, {0, 0, 1, 0.02f}, {}}}, {}}).run_on_title(known);
    std::ranges::sort(ranges, std::greater{}, &TextRange::start);
    for (const auto& [start, end] : ranges) covered.replace(start, end - start, "…");
    return covered;
}

namespace {

// "An........200.000" is one word of a PDF, but only "An" is a name.
std::vector<PdfTextSpan> split_at_leader(const PdfTextSpan& word) {
    const auto leader = patterns().leader.find(word.text);
    if (!leader || leader->front().size() == word.text.size()) return {word};
    const auto start = static_cast<std::size_t>(leader->front().data() - word.text.data());
    const auto width = [](std::string_view text) {  // dots are half as wide as letters
        const auto dots = std::ranges::count(text, '.');
        return static_cast<float>(count_characters(text)) - 0.5f * static_cast<float>(dots);
    };
    std::vector<PdfTextSpan> parts;
    const float whole = width(word.text);
    for (const auto& [from, to] : {TextRange{0, start}, {start, word.text.size()}}) {
        if (from == to) continue;
        PdfTextSpan& part = parts.emplace_back(word);
        part.text = word.text.substr(from, to - from);
        const float x0 = word.bounds_norm[0], length = word.bounds_norm[2] - x0;
        part.bounds_norm[0] = x0 + length * width(std::string_view(word.text).substr(0, from)) / whole;
        part.bounds_norm[2] = x0 + length * width(std::string_view(word.text).substr(0, to)) / whole;
    }
    return parts;
}

}  // namespace

std::vector<OcrDetectionLine> lines_of_pdf_text(std::span<const std::vector<PdfTextSpan>> lines) {
    std::vector<OcrDetectionLine> joined;
    for (const auto& words : lines) {
        if (words.empty()) continue;
        OcrDetectionLine& line =
            joined.emplace_back(std::string{}, Box{1, 1, 0, 0}, std::vector<PdfTextSpan>{});
        for (const PdfTextSpan& word : words)
            std::ranges::move(split_at_leader(word), std::back_inserter(line.words));
        for (const auto& [text, bounds] : line.words) {
            line.text += (line.text.empty() ? "" : " ") + text;
            line.bounds = united(line.bounds, {bounds[0], bounds[1], bounds[2], bounds[3]});
        }
    }
    return joined;
}

}  // namespace lumora::pdf_ops
