/*
 * Turns a network's judgement of single words into finds on a page, weighed against what is
 * already found there. Neighbouring words of one category become runs. A run the network is sure
 * of is taken at once; a likely one needs several words or has to look like its category. Finds
 * make their neighbours more credible, so the lines are gone through until a round adds nothing.
 * Earlier finds have to be on the page before the search starts, or it does nothing unless several
 * lines surely hold names. Apart from that, table columns in which the network surely sees
 * nobody's data are marked.
 */
#include "pdf_ops/redaction/judged_data.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/name_columns.h"
#include "pdf_ops/redaction/passages.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"
#include "pdf_ops/redaction/things.h"
#include "wording/family_names.h"
#include "wording/folding.h"
#include "wording/word_usage.h"

namespace lumora::pdf_ops {
namespace {

using Category = SensitiveCategory;

class JudgedSearch {
  public:
    explicit JudgedSearch(SearchedPage& page) : page_(page) {}

    void find_all() {
        // Without an earlier find and without sure names on two lines, likely words are not
        // trusted, and the page is left as it is.
        if (page_.found.empty() && !names_several_people()) return;
        // Starting with a count that differs from the present one makes the first round run. A
        // find in one round can support a line that was refused before, so the order of lines does
        // not decide.
        for (std::size_t found = page_.found.size() + 1; found != page_.found.size();) {
            found = page_.found.size();
            for (SearchedLine& unit : page_.lines) take_judged_words(unit);
            for (SearchedLine& unit : page_.lines) take_home_again(unit);
        }
    }

  private:
    static std::string_view part(std::string_view text, TextRange range) {
        return text.substr(range.start, range.end - range.start);
    }

    // As the network is sure, also where no rule finds anybody: a list of given names.
    [[nodiscard]] bool names_several_people() const {
        constexpr double sure = 0.9;
        // Counts lines, not words: one full name on a single line is not several people.
        return std::ranges::count_if(page_.lines, [](const SearchedLine& line) {
                   return std::ranges::any_of(line.words, [](const JudgedWord& word) {
                       return word.category == Category::FullName && word.personal >= sure;
                   });
               }) > 1;
    }

    // "Gia đình ông Ninh Quốc" above "Khánh", "P. An Nhơn" above "Quảng Ngãi", or beside it when a rule was
    // seen between them
    [[nodiscard]] bool goes_on(Category category, const SearchedLine& line, TextRange place) const {
        // Tells whether a run at the beginning of a line continues data taken on an earlier one.
        // `line` has to be an element of `page_.lines`, not a copy, since its address ends the
        // search below.
        const Box& own = line.item.bounds;
        const float height = line_height(own);
        const auto is_above = [&](const SearchedLine& before) {
            // Outside tables the earlier line has to end less than a line height above this one
            // and begin at nearly the same left edge; a line in a cell and one outside do not
            // continue each other.
            if (!before.cell || !line.cell)
                return !before.cell && !line.cell && own.y0 - before.item.bounds.y1 < height &&
                       std::abs(own.x0 - before.item.bounds.x0) < height;
            // Only an address may go on in the row where the earlier cell ends; a name there would
            // be the next person's.
            const bool is_next_row = category == Category::Address && before.cell->row_end == line.cell->row;
            return before.shares_column(line) && (before.cell->row == line.cell->row || is_next_row);
        };
        const auto ends_so = [&](const SearchedLine& before) {
            if (category == Category::Address)  // dots may follow
                return !before.taken.empty() && std::ranges::any_of(before.words, [](const JudgedWord& word) {
                    return word.category == Category::Address && word.personal > 0.9;
                });
            // Other data has to reach the end of its line, give or take one byte for a last sign.
            return !before.words.empty() && before.words.back().category == category &&
                   std::ranges::any_of(before.taken, [&](TextRange taken) {
                       return taken.end + 1 >= before.item.text.size();
                   });
        };
        return place.start == 0 &&
               std::any_of(std::as_const(page_.lines).data(), &line, [&](const SearchedLine& before) {
                   const Box& box = before.item.bounds;
                   // With a line height of 10, a gap of 5 is still beside it and one of 7 is not.
                   const float gap = own.x0 - box.x1;
                   const bool is_beside = on_one_row(box, own) && gap > 0 && gap < 0.6f * height;
                   return (is_beside || is_above(before)) && ends_so(before);
               });
    }

    static TextRange without_signs_around(std::string_view text, TextRange place) {
        // Starts inverted, so that the first letter or digit sets the start and each later one
        // moves the end. Signs in between stay, and so does the "+" of a phone number. If nothing
        // is found, an empty range at the start results.
        TextRange own{place.end, place.start};
        for (std::size_t at = place.start; at < place.end;) {
            const std::size_t start = at;
            if (const char32_t c = next_character(text, at); is_alphabetic(c) || is_numeric(c) || c == U'+')
                own = {std::min(own.start, start), at};
        }
        return {std::min(own.start, own.end), own.end};
    }

    static bool is_name_word(std::string_view word) {
        return wording::is_family_name(word) || wording::is_given_name(word) || word.starts_with("K'");
    }

    // Of an office or a school, or no such data at all.
    [[nodiscard]] bool is_of_other(Category category, const SearchedLine& line, TextRange place) const {
        constexpr std::size_t least_digits_abroad = 9;
        const std::string_view text = line.item.text, found = part(text, place);
        // A name that goes on from an earlier line is kept without further tests. Otherwise it has
        // to be a known name, not an everyday word, and not stand below a heading of things.
        if (category == Category::FullName) {
            if (goes_on(category, line, place)) return false;
            const std::string_view rest = trim(text.substr(place.end));
            // The pair of this word and the next one is looked up, so a name that is also a word
            // is refused only where the two belong together.
            const bool is_word =
                !is_addressed(text, place) &&
                wording::WordUsage::shared().knows(  // "Gia đình", not "Hậu bán cá"
                    wording::usual_spelling(found), wording::usual_spelling(rest.substr(0, rest.find(' '))));
            constexpr double same_again = -6;  // below each other: "Sáng", "Chiều" and "Sáng"
            const bool is_given_name =
                found != "Nữ" && !is_word && line.column > same_again && is_name_word(found);
            return !is_given_name || line.head <= below_things || names_place(text, place);
        }
        // At least a dot, and an "@" or "mail", have to be left of an address that was read badly.
        if (category == Category::Email)
            return !(found.contains('.') && (found.contains('@') || found.contains("mail")));
        if (category == Category::Phone && found.starts_with('+'))
            return count_digits(found) < least_digits_abroad;
        if (category == Category::BirthDate) return count_digits(found) == 0;
        if (category != Category::Address) return !patterns().passport.matches(found);
        // These tests come before goes_on: an authority is refused even where it continues an
        // address.
        if (patterns().no_value.matches(found) || patterns().school_class.matches(found)) return true;
        if (patterns().authority.matches(found)) return true;
        if (goes_on(category, line, place)) return false;
        if (found == "Số") return true;  // of a label: "Số nhà, đường phố: ..."
        // If the word before and the beginning of the run form a province, the run starts in the
        // middle of its name: "Nẵng" behind "Đà". With a single word before, `rfind` gives npos
        // and adding 1 makes it 0, the whole word.
        const std::string before = without_marks(text.substr(0, place.start));
        const std::string_view with_word_before = trim(before).substr(trim(before).rfind(' ') + 1);
        return is_address_of_thing(text, place.start) ||
               is_province(std::string(with_word_before) + ' ' +
                           std::string(found.substr(0, found.find(','))));
    }

    // Words that follow each other and are likely of the same kind.
    struct JudgedRun {
        Category category;
        TextRange place;
        double personal;  // how surely, on average
    };

    // Each run grows from a likely word in both directions. Weaker neighbours of the same category
    // are drawn in, so one uncertain word does not split a name.
    static std::vector<JudgedRun> find_judged_runs(const SearchedLine& line) {
        constexpr double likely = 0.5, maybe = 0.2;  // beside it
        std::vector<JudgedRun> runs;
        const auto is_likely = [&](const JudgedWord& word) {  // not the "VC815" of "VC815 Lê Văn An"
            return word.personal >= likely && (word.category != Category::FullName ||
                                               count_digits(part(line.item.text, word.place)) < 2);
        };
        for (auto begin = std::ranges::find_if(line.words, is_likely); begin != line.words.end();) {
            const Category category = begin->category;
            const double least =
                category == Category::BirthDate ? likely : maybe;  // not "sinh năm" before it
            // Depends on the word and the category alone, so a run growing backwards stops at the
            // word that ended the one before, and runs do not overlap.
            const auto belongs = [&](const JudgedWord& word) {
                const bool may_be_name =  // not "sáng Lý, chiều Thảo"
                    category != Category::FullName || word.personal >= likely ||
                    !begins_small(part(line.item.text, word.place));
                return word.personal >= least && word.category == category && may_be_name;
            };
            // The first word belongs to its own run, so `end` lies behind it and the loop
            // advances.
            const auto end = std::find_if_not(begin, line.words.end(), belongs);
            while (begin != line.words.begin() && belongs(*std::prev(begin))) --begin;
            // Only likely words count: 0.9, 0.3 and 0.7 give 0.8. The run contains at least one,
            // so the division is never by zero.
            double sum = 0, count = 0;
            for (const JudgedWord& word : std::ranges::subrange(begin, end))
                if (word.personal >= likely) sum += word.personal, ++count;
            JudgedRun run{category, {begin->place.start, std::prev(end)->place.end}, sum / count};
            const std::string_view text = part(line.item.text, run.place);
            // The digits tell a full date from a month and year: "12/05/1988" has eight, "01/1988"
            // has six.
            if (is_date_of_birth(text, "2020") && count_digits(text) > 6)  // not "quyển số 01/1988"
                run.category = Category::BirthDate;
            // Drops a label that was judged along with its value. If only blanks follow the colon,
            // the range becomes empty.
            if (const std::size_t colon = text.find_last_of(':');
                colon != text.npos && colon + 1 < text.size())  // "Số nhà: 43 Hoàng Diệu"
                run.place.start += std::min(text.find_first_not_of(' ', colon + 1), text.size());
            else if (run.category == Category::BirthDate && without_marks(text).starts_with("sinh "))
                run.place.start += text.find(' ') + 1;
            // Comes last, as cutting off a label may leave signs at the new beginning.
            run.place = without_signs_around(line.item.text, run.place);  // "Thưa Bà Thúy,", "“Đăng & Hằng”."
            runs.push_back(run);
            begin = std::find_if(end, line.words.end(), is_likely);
        }
        return runs;
    }

    // "Số 9 phố Phan Bội Châu, P." - "Bình Trị Đông, Nghệ An"
    static TextRange with_rest_of_home(const SearchedLine& line, Category category, TextRange place) {
        // The end may only move outwards, so words the network included stay in even if the places
        // end earlier.
        if (category == Category::Address)
            place.end =
                std::max(place.end, find_address_end(line.item.text, {place.start, line.item.text.size()}));
        return place;
    }

    // "Yến 12:31", of "Hoàng Mỹ Hoa Yến"
    [[nodiscard]] bool is_known_given_name(std::string_view text) const {
        // The name has to end in the whole word: "Yến" fits "Hoàng Mỹ Hoa Yến" because a blank
        // precedes it. Equal lengths are tested first, or the index before the word would not
        // exist.
        return std::ranges::any_of(page_.values, [&](const auto& value) {
            const auto& [category, known] = value;
            return category == Category::FullName && known.ends_with(text) &&
                   (known.size() == text.size() || known[known.size() - text.size() - 1] == ' ');
        });
    }

    // What the network is sure of, and what it takes for likely: several words, or what looks so. Homes must
    // look so, or they may be those of offices.
    void take_judged_words(SearchedLine& unit) {
        constexpr double sure = 0.9, enough = 0.6, enough_for_date = 0.5;
        // The runs are complete before the first one is taken, so what is taken on this line does
        // not change them.
        for (const auto& [category, place, personal] : find_judged_runs(unit)) {
            const bool is_home = category == Category::Address;
            // Several words do not help an address, since that of an office has them too.
            const bool is_several = !is_home && count_words(part(unit.item.text, place)) > 1;
            const bool is_likely = personal >= (category == Category::BirthDate ? enough_for_date : enough) &&
                                   (is_several || (looks_personal(category, unit, place) &&
                                                   !is_of_other(category, unit, place)));
            if (personal >= sure || is_likely)
                Passage::of(unit).take(page_, category, with_rest_of_home(unit, category, place));
        }
    }

    // "Xuyến" below "Vân", of whom the network is sure
    [[nodiscard]] bool stands_among_names(const SearchedLine& unit) const {
        constexpr double sure = 0.9;
        // The other line has to be in the same column and have something taken already, not just a
        // high judgement.
        return std::ranges::any_of(page_.lines, [&](const SearchedLine& other) {
            return &other != &unit && other.shares_column(unit) && !other.taken.empty() &&
                   std::ranges::any_of(other.words, [](const JudgedWord& word) {
                       return word.category == Category::FullName && word.personal >= sure;
                   });
        });
    }

    [[nodiscard]] bool looks_personal(Category category, const SearchedLine& unit, TextRange place) const {
        const std::string_view text = part(unit.item.text, place);
        // True if taken data begins exactly one byte behind the run, after a blank or a bracket;
        // the run is then read as its first part, whatever it looks like.
        const bool stands_before_data = std::ranges::find(unit.taken, place.end + 1, &TextRange::start) !=
                                        unit.taken.end();  // "(108 Phạm Hùng)", "Thôn Long Sơn"
        if (stands_before_data) return true;
        // An address in capitals on the first line of the page is that of the sender.
        if (category == Category::Address)
            return looks_like_address(text) &&
                   (&unit != &page_.lines.front() ||
                    to_upper(text) != text);  // "TỔ DÂN PHỐ SỐ 14 - PHƯỜNG VĨNH TUY" sends it
        // A single name word needs support: something taken on its own line, or sure names in its
        // column.
        if (category == Category::FullName)
            return is_persons_name(text, unit.column) || is_known_given_name(text) ||
                   (is_name_word(text) && (!unit.taken.empty() || stands_among_names(unit)));
        if (category == Category::BirthDate)
            return !unit.has_other_date && (is_date_of_birth(text, "2100") || is_year_of_birth(text, "2100"));
        return patterns().passport.matches(text);
    }

    // The village of one person in a list is that of another one, too, also in a bad copy: "áp vàm Rẫy" below
    // "Ấp Vàm Rẫy, xã Tân Thuận".
    void take_home_again(SearchedLine& unit) {
        constexpr double sure = 0.9;
        const bool is_several = count_words(unit.item.text) > 1;
        // The other cell has to be an address through and through, in each of its words. A single
        // word is compared exactly, as it could begin many addresses; several may be the folded
        // beginning of a longer one.
        const auto is_same = [&](const SearchedLine& other) {
            return other.shares_column(unit) &&
                   (other.item.text == unit.item.text ||
                    (is_several && other.item.folded.starts_with(unit.item.folded))) &&
                   !other.taken.empty() && std::ranges::all_of(other.words, [](const JudgedWord& word) {
                       return word.category == Category::Address && word.personal > sure;
                   });
        };
        // Only for cells from which nothing was taken yet; the whole text is then taken, not just
        // its likely words.
        if (unit.cell && unit.taken.empty() && std::ranges::any_of(page_.lines, is_same))
            page_.take(unit, Category::Address, {0, unit.item.text.size()});
    }

    SearchedPage& page_;
};

}  // namespace

// Works on whole columns of each table. One word that is not surely nobody's spares the whole
// column, and so do fewer than four cells with words, which would prove too little.
void tell_columns_of_others(SearchedPage& page) {
    constexpr std::size_t fewest_cells = 4;
    std::map<std::pair<std::size_t, std::size_t>, std::vector<SearchedLine*>> columns;
    // Cells without words are neither counted nor marked. The pointers stay valid because the
    // lines are not added to or moved here.
    for (SearchedLine& line : page.lines)
        if (line.cell && !line.words.empty()) columns[{line.cell->table, line.cell->column}].push_back(&line);
    const auto is_of_other = [](const SearchedLine* cell) {
        return std::ranges::all_of(cell->words, &JudgedWord::is_surely_nobodys);
    };
    for (const auto& [place, cells] : columns)
        if (cells.size() >= fewest_cells && std::ranges::all_of(cells, is_of_other))
            for (SearchedLine* cell : cells) cell->is_of_others = true;
}

void find_judged_data(SearchedPage& page) {
    JudgedSearch(page).find_all();
}

}  // namespace lumora::pdf_ops
