#include "table/cells/amounts.h"

#include <algorithm>
#include <map>
#include <string>
#include <string_view>

#include "base/text.h"
#include "table/cells/cell_lines.h"
#include "words/word_records.h"

namespace lumora::table {
namespace {

// What stands between the groups of three figures of an amount; empty for any other text.
std::string separators_of(std::string_view text) {
    std::string separators;
    std::size_t digits = 0;
    for (const char c : text) {
        if (is_ascii_digit(c)) {
            ++digits;
            continue;
        }
        const bool whole = separators.empty() ? digits >= 1 && digits <= 3 : digits == 3;
        if (!whole || !std::string_view(" .,").contains(c)) return {};
        separators += c;
        digits = 0;
    }
    return digits == 3 ? separators : std::string();
}

// Whether some stops are missing, or look like commas: the last comma may be that of a decimal fraction.
bool is_worn(std::string_view separators) {
    return separators.size() > 1 && separators.back() != ',' &&
           separators.find_first_not_of('.') != separators.npos;
}

// "73595" below "12.480": a stop was lost, or read as a figure. Years are no amounts. A single blank or comma
// may be a worn stop as well.
bool lacks_stops(std::string_view text) {
    constexpr int year = 4;
    if (const std::string separators = separators_of(text); separators == " " || separators == ",")
        return true;
    return text.find_first_not_of("0123456789.") == text.npos &&
           !std::ranges::search_n(text, year + 1, true, {}, is_ascii_digit).empty();
}

// `surest`: how sure the word may be at the most.
void join_words(Line& line, std::string_view text, float surest) {
    std::vector<WordRecord> words = take_word_records(line);
    for (std::size_t i = 1; i < words.size(); ++i) {
        WordRecord& first = words.front();
        if (!first.span || !words[i].span) continue;
        first.span->x1 = std::max(first.span->x1, words[i].span->x1);
        if (words[i].span->confidence < first.span->confidence) {
            first.span->confidence = words[i].span->confidence;
            first.score = words[i].score;
        }
    }
    if (!words.empty()) {
        words.resize(1);
        if (auto& span = words.front().span)
            span->text = text, span->confidence = std::min(span->confidence, surest);
    }
    line.score = std::min(line.score, surest);
    line.word_count = words.size();
    put_word_records(line, std::move(words));
}

}  // namespace

void mend_by_columns(Table& table, std::vector<Line>& cell_lines, std::uint64_t page_index) {
    struct Column {
        int amounts = 0, stopped = 0;  // of these, some have a stop
        int begun = 0, parted = 0;     // long ones, by what stands behind their first figures
        bool has_pairs = false;        // "3 23.000": a number and its price
        int signs = 0, figures = 0;    // "x", "P" and "+" of days; all numbers but "0"
        [[nodiscard]] bool has_stops() const {
            return stopped > 1 && 4 * stopped > amounts && !has_pairs && (begun > 0 || parted < 2);
        }
    };
    std::map<std::uint64_t, Column> columns;
    for (const TableCell& cell : table.cells) {
        Column& column = columns[cell.col_idx];
        const std::string separators = separators_of(cell.text);
        const std::size_t number = cell.text.find_first_not_of("0123456789");
        column.signs +=
            cell.text == "+" || (count_characters(cell.text) == 1 && count_letters(cell.text) == 1);
        column.figures += cell.text != "0" && std::ranges::any_of(cell.text, is_ascii_digit);
        column.amounts += !separators.empty();
        column.stopped += separators.contains('.') && separators.back() != ',';
        if (separators.size() > 1) ++(separators.front() == ' ' ? column.parted : column.begun);
        column.has_pairs |= separators.empty() && number < cell.text.size() && cell.text[number] == ' ' &&
                            separators_of(cell.text.substr(number + 1)).contains('.');
    }
    for (TableCell& cell : table.cells) {
        const Column& column = columns[cell.col_idx];
        const char ring = cell.text == "0" && column.signs > 2 * column.figures + 1 ? 'O'
                          : cell.text == "O" && column.figures > 2 * column.signs   ? '0'
                                                                                    : 0;
        const bool is_doubtful = column.has_stops() && 2 * column.stopped >= column.figures &&  // no codes
                                 lacks_stops(cell.text);
        if (!ring && !is_doubtful && !(column.has_stops() && is_worn(separators_of(cell.text)))) continue;
        const std::string prefix = cell_line_prefix(page_index, table.id, cell.id);
        // Two amounts below each other are no single one.
        const auto line = std::ranges::find_if(cell_lines, [&](const Line& own) {
            return own.id.starts_with(prefix) && trim(own.text) == cell.text;
        });
        if (line == cell_lines.end()) continue;
        for (char& c : cell.text)
            if (ring || !(is_ascii_digit(c) || (is_doubtful && c == ','))) c = ring ? ring : '.';
        join_words(*line, cell.text, is_doubtful ? 0.8f : 1);
        line->text = line->auto_text = cell.auto_text = cell.text;
    }
}

}  // namespace lumora::table
