/*
 * Finds addresses in running text by their form, without needing a label. The text is first cut
 * into words that remember the sign before them; a reader then recognises single places among
 * these words and chains neighbouring ones as long as they run from small to large. Which kinds of
 * places a chain holds decides whether it counts as an address. The functions after the reader
 * work on plain text and answer narrower questions, such as where an address in a sentence or a
 * form field ends. Ranges are bytes of the whole text, not of the searched part, so they pass from
 * step to step unconverted.
 */
#include "pdf_ops/redaction/homes.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "wording/folding.h"
#include "wording/word_usage.h"

namespace lumora::pdf_ops {
namespace {

// From the smallest to the largest. A name alone may be that of any place.
enum class Kind { Name, House, Village, Ward, District, Province };

// What stands before the name or number of a place.
struct Unit {
    Kind kind;
    bool needs_number = false;
    bool is_sure =
        false;  // also within a name: "... Láng Hạ phường Đống Đa", but "xa" may be "Xá" without marks
};
// Bars separate the spellings of one row. The order of rows matters where two spellings become
// equal without their marks: the map built from this table keeps the first one entered.
constexpr std::pair<Unit, std::string_view> unit_words[] = {
    {{Kind::House, true}, "số|số nhà|nhà số|nhà|sn|lô|căn|căn hộ|phòng|tầng|dãy|block|km"},
    {{Kind::House},
     "ngõ|ngách|hẻm|kiệt|tòa|tòa nhà|chung cư|cư xá|tập thể|khu tập thể|ktx|ktx khu|ký túc xá|ký túc xá "
     "khu|đường|phố|đ|đại lộ|quốc lộ|"
     "tỉnh lộ|hương lộ|kđt|khu đô thị|kdc|khu dân cư|khu tái định cư|nhà trọ"},
    {{Kind::Village, true}, "tổ|đội|cụm"},
    {{Kind::Village},
     "thôn|xóm|ấp|bản|buôn|làng|phum|sóc|khóm|khu|khu phố|khu vực|tiểu khu|tổ dân phố|tdp|kp"},
    {{Kind::Ward}, "phường|xã|thị trấn|đặc khu|p|x|tt|f"},
    {{Kind::District}, "quận|huyện|thị xã|thành phố|tp|tx|q|h"},
    {{Kind::Province}, "tỉnh|t"}};
// Bounds how far read_unit looks ahead, so a longer unit added to the table is not recognised
// until this grows with it.
constexpr std::size_t longest_unit = 4;  // words: "khu tái định cư"

const std::unordered_map<std::string, Unit>& units() {
    // Built once, at the first call, and only read afterwards.
    static const auto all = [] {
        std::unordered_map<std::string, Unit> map;
        for (const auto& [unit, words] : unit_words)
            for (std::size_t at = 0; at < words.size();) {
                // Behind the last spelling `find` returns npos, which `min` turns into the end of
                // the list; `at` then lies past the size and ends the loop.
                const std::size_t end = std::min(words.find('|', at), words.size());
                const std::string_view name = words.substr(at, end - at);
                const std::string bare = without_marks(name);  // "ap Xuan Dong"
                // `emplace` leaves an existing key alone. "xã" is entered as sure and "xa" as not
                // sure; "p" has no marks, so the second line changes nothing and it stays unsure.
                // Units of several words are sure in both spellings.
                map.emplace(name, Unit{unit.kind, unit.needs_number, name != bare || name.contains(' ')});
                map.emplace(bare, Unit{unit.kind, unit.needs_number, name.contains(' ')});
                at = end + 1;
            }
        return map;
    }();
    return all;
}

// What separates a word from the one before it. Comma and Dash set two places apart, Blank may
// join them, and Other does neither, so it ends a chain.
enum class Sign { Blank, Point, Comma, Dash, Other };

// `place` counts from the start of the whole text. `before` is Other for the first word, since
// nothing in the range precedes it.
struct Word {
    TextRange place;
    std::string usual;  // spelling
    bool is_name = false;
    bool is_number = false;  // of a house: "12B", "K12/3", "C3.16"
    Sign before = Sign::Other;
};

Sign read_sign(std::string_view gap) {
    // No gap at all arises where a unit was cut from its name; it reads like the dot of "P. Láng
    // Hạ".
    if (gap.empty()) return Sign::Point;  // "PHồng Châu"
    gap = trim(gap);
    if (gap.empty()) return Sign::Blank;
    if (gap == ".") return Sign::Point;
    if (gap == "," || gap == ".,") return Sign::Comma;
    return gap == "-" || gap == "–" ? Sign::Dash : Sign::Other;
}

// How long the unit is that was read as one word with its name: "PHồng Châu", "phườngTân Hòa", "Tổ5"; not
// "PHường", "Q5".
std::size_t find_joined_unit(std::string_view word) {
    // A word that is a unit as a whole stays in one piece, or "PHường" would lose its "P".
    if (units().contains(to_lower(word))) return 0;
    for (std::size_t at = 0, next = 0; at < word.size(); at = next) {
        const char32_t c = next_character(word, next);
        std::size_t after = next;
        const bool begins_name =
            is_uppercase(c) && next < word.size() && is_lowercase(next_character(word, after));
        // Only the first possible cut is tried. In "PHồng" it lies before the "H" and leaves "p",
        // a unit. In "Q12" the digit right after the letter does not count, the cut lies before
        // the "2", and "q1" is no unit.
        if (at > 0 && (begins_name || (at > 1 && is_ascii_digit(c))))
            return units().contains(to_lower(word.substr(0, at))) ? at : 0;
    }
    return 0;
}

// Cuts the range into words of letters and digits, with some signs kept inside, and notes for each
// word what the reader asks about later.
std::vector<Word> read_address_words(std::string_view text, TextRange range) {
    std::vector<Word> words;
    const auto is_within = [&](std::size_t at, char32_t c) {  // "H'leo", "12/3", "S1.05", "2,66", "16:24"
        if (at >= range.end) return false;
        // `at` already lies behind `c`, so for the one-byte signs below the character before the
        // sign is two bytes back. It exists because the caller asks only after a word has begun.
        const bool after_digit = is_ascii_digit(static_cast<unsigned char>(text[at - 2]));
        const char32_t next = next_character(text, at);
        // An apostrophe needs a letter behind it, the other signs a digit on both sides: "12/3"
        // stays one word, "Hạ, 12" is cut at the comma.
        return c == U'\'' || c == U'’'                     ? is_alphabetic(next)
               : std::u32string_view(U"/.-,:").contains(c) ? after_digit && is_ascii_digit(next)
                                                           : false;
    };
    std::size_t last = range.start;
    for (std::size_t at = range.start; at < range.end;) {
        const std::size_t start = at;
        std::size_t end = at;
        // `end` follows `next` only after an accepted character, so a break leaves the refused one
        // outside the word.
        for (std::size_t next = at; next < range.end; end = next) {
            const char32_t c = next_character(text, next);
            if (!is_alphabetic(c) && !is_numeric(c) && (end == start || !is_within(next, c))) break;
        }
        // No word begins here. A whole character is skipped, not a byte, so that the next read
        // starts on a character again.
        if (end == start) {
            (void)next_character(text, at);
            continue;
        }
        // The word shrinks to its unit and the next round starts right behind it, so "PHồng" gives
        // "P" and "Hồng" with Point between them.
        if (const std::size_t unit = find_joined_unit(text.substr(start, end - start))) end = start + unit;
        const std::string_view own = text.substr(start, end - start);
        std::size_t first = 0;
        words.push_back({{start, end},
                         wording::usual_spelling(own),
                         is_uppercase(next_character(own, first)),
                         patterns().house_number.matches(own),
                         words.empty() ? Sign::Other : read_sign(text.substr(last, start - last))});
        last = at = end;
    }
    return words;
}

// Reads places from the words, addressed by index. It holds views only, so the text and the words
// have to outlive it.
class HomeReader {
  public:
    HomeReader(std::string_view text, std::span<const Word> words) : text_(text), words_(words) {}

    // How many places of each kind.
    struct Places {
        // Index of the word behind the last place; the beginning itself if there is none.
        std::size_t end;
        int count[6] = {};
        bool is_in_village = false;  // "số 56, xóm 3"

        [[nodiscard]] int count_of(Kind kind) const { return count[static_cast<int>(kind)]; }
    };

    // Those that follow each other, up to a province.
    [[nodiscard]] Places read_places(std::size_t begin) const {
        Places places{begin};
        std::size_t& end = places.end;
        Kind last = Kind::Name;
        // Where no piece can be read, skip_words may still move `end` to a later place, and the
        // next round reads there. The chain ends when neither succeeds.
        for (auto piece = read_piece(begin); piece || skip_words(end, last); piece = read_piece(end)) {
            if (!piece) continue;
            const Sign sign = words_[end].before;
            // A dot before a province, unless it opens the chain, counts like a comma.
            const bool is_misread = sign == Sign::Point && piece->kind == Kind::Province && end > begin;
            const bool is_apart = sign == Sign::Comma || sign == Sign::Dash || is_misread;
            // With a mere blank between them, a bare name joins only behind a number or a word
            // such as "street"; otherwise it could be any capitalised word.
            const bool is_joined =
                sign == Sign::Blank && last > Kind::Name &&
                (piece->kind != Kind::Name || words_[end - 1].is_number || is_street(words_[end - 1]));
            const bool is_low = piece->kind == Kind::House || piece->kind == Kind::Village;
            // Houses and villages belong at the beginning: once a ward or a bare name was read,
            // they no longer fit.
            const bool may_be_low = last <= Kind::Village && !places.count_of(Kind::Name);
            if (is_low && !may_be_low && words_[end].is_name && !words_[end].is_number)
                piece = {Kind::Name, read_name(end)};  // "..., Mân Thái, Sóc Sơn"
            // "Trần Phú - Kon Tum - Quảng Ngãi": provinces were joined
            const bool grows = last == Kind::Province      ? piece->kind == Kind::Province && is_apart
                               : piece->kind == Kind::Name ? true
                               : is_low                    ? may_be_low
                                                           : piece->kind > last;
            // The first place needs neither a sign nor an order. Each later one has to fit the
            // order and be set apart or joined.
            if (end > begin && (!grows || !(is_apart || is_joined))) break;
            places.is_in_village = places.is_in_village ||
                                   (is_apart && piece->kind == Kind::Village && places.count_of(Kind::House));
            ++places.count[static_cast<int>(piece->kind)];
            end = piece->end;
            // Bare names are the smallest kind, so they leave `last` as it is, and the order goes
            // on from the place before them.
            last = std::max(last, piece->kind);
        }
        return places;
    }

    // The end of the address that begins with this word and needs no label; `begin`: it is none.
    [[nodiscard]] std::size_t read(std::size_t begin, int fewest_names) const {
        // Reads the longest chain first and judges it as a whole. A chain that matches an office
        // or a firm is refused even if its places would do.
        const Places places = read_places(begin);
        const int low = places.count_of(Kind::House) + places.count_of(Kind::Village),
                  high = places.count_of(Kind::Ward) + places.count_of(Kind::District);
        constexpr std::size_t longest_village = 6;
        const bool is_village =  // "Ấp 1, Vĩnh Thuận", and nothing else
            begin == 0 && places.end == words_.size() && places.end <= longest_village &&
            places.count_of(Kind::Village) > 0 && places.count_of(Kind::Name) > 0;
        // With a province, one place of another kind is enough, or `fewest_names` bare names:
        // "Láng Hạ, Hà Nội" passes with 1 but not with 2. Without a province two levels have to
        // support each other, such as house and ward or ward and district, or one of the special
        // forms has to match.
        const bool is_home = places.count_of(Kind::Province) > 0
                                 ? low + high > 0 || places.count_of(Kind::Name) >= fewest_names
                                 : (low > 0 && high > 0) || high > 1 || places.is_in_village || is_village ||
                                       begins_with_house_in_street(begin, places.end);
        return is_home && !names_firm(begin, places.end) ? skip_country(places.end) : begin;
    }

    // Behind a place that is no address, or one word: "huyện Sóc Sơn" holds no village ("sóc").
    [[nodiscard]] std::size_t skip_place(std::size_t i) const {
        // The result is at least `i + 1`, which keeps the loop in find_homes moving.
        const auto piece = read_piece(i);
        return piece && (read_unit(i) || piece->kind == Kind::Province) ? piece->end : i + 1;
    }

  private:
    static bool is_street(const Word& word) {
        // The blanks on both sides let whole words match only: "lan" is not found in "lane".
        return std::string_view(" street road avenue boulevard lane alley ").contains(' ' + word.usual + ' ');
    }

    // "Đà Nẵng, Việt Nam"
    [[nodiscard]] std::size_t skip_country(std::size_t end) const {
        // A country counts only behind a comma. It is one word or two, with or without marks.
        if (end == words_.size() || words_[end].before != Sign::Comma) return end;
        const auto is = [&](std::size_t i, std::string_view word) {
            return i < words_.size() && without_marks(words_[i].usual) == word;
        };
        return end + (is(end, "vietnam") ? 1 : is(end, "viet") && is(end + 1, "nam") ? 2 : 0);
    }

    // "số 259/46 Lê Lợi", "nhà số 32/37", "260 Yersin Street"
    [[nodiscard]] bool begins_with_house_in_street(std::size_t begin, std::size_t end) const {
        // Tells a house in a street from other numbers when nothing larger follows. The chain
        // starts either with the number itself or with a unit before it.
        if (end == begin) return false;
        if (words_[begin].is_number) {
            // A word ends before a "/" that no digit follows, so "C1-02/NS" would otherwise pass
            // as a flat.
            const bool is_within =
                text_.substr(words_[begin].place.end).starts_with('/');  // "Mẫu số: C1-02/NS"
            return patterns().street_abroad.matches(part(begin, end)) ||
                   (patterns().flat.matches(part(begin, begin + 1)) && !is_within) ||
                   (begin > 0 && words_[begin - 1].usual == "ở" && end > begin + 2);  // "ở 6 Hoàng Hoa Thám"
        }
        constexpr std::size_t shortest_flat = 3;  // not "căn hộ 2 phòng ngủ"
        const auto unit = read_unit(begin);
        // These units are enough by themselves, but "căn" also counts things, so it needs three
        // digits in the chain: "căn hộ 1205" passes, "căn hộ 2" does not.
        if (unit && names_house(part(begin, unit->end)))
            return words_[begin].usual != "căn" || count_digits(part(begin, end)) >= shortest_flat;
        const bool is_lived_in = begin > 0 && words_[begin - 1].usual == "ở";  // "ở kiệt 45 Nguyễn Công Trứ"
        // Other units need a number and two capitalised words behind it. The comparison with `end`
        // comes first, as it keeps the three indices within the words.
        return unit && unit->kind == Kind::House && (unit->needs_number || is_lived_in) &&
               end > unit->end + 2 && words_[unit->end].is_number && words_[unit->end + 1].is_name &&
               words_[unit->end + 2].is_name;
    }

    // "Phòng 509 nhàN3, tập thể Kim Giang", "số 5, cạnh chợ, phường Láng Hạ"
    [[nodiscard]] bool skip_words(std::size_t& end, Kind last) const {
        // One to three words may be skipped, and only up to a comma behind which a place with a
        // unit or a province begins. In "số 5, cạnh chợ, phường Láng Hạ" the two words "cạnh chợ"
        // are passed over and `end` moves to "phường".
        constexpr std::size_t most = 3;
        if (last != Kind::House && last != Kind::Village) return false;
        for (std::size_t i = end + 1; i < words_.size() && i <= end + most; ++i)
            if (words_[i].before == Sign::Comma) {
                const auto next = read_piece(i);
                if (next && next->kind > Kind::Name) end = i;
                return next && next->kind > Kind::Name;
            } else if (words_[i].before != Sign::Blank) {
                return false;
            }
        return false;
    }

    struct Piece {
        Kind kind;
        std::size_t end;
    };
    // A unit together with the index of the word behind it, where its name or number begins.
    struct Found : Unit {
        std::size_t end;
    };

    // Up to `longest_unit` words.
    [[nodiscard]] std::optional<Found> read_unit(std::size_t i) const {
        // Longer matches replace shorter ones, so "khu phố" wins over "khu". Only words with a
        // mere blank between them are joined.
        std::optional<Found> unit;
        std::string joined;
        for (std::size_t k = i; k < words_.size() && k < i + longest_unit; ++k) {
            if (k > i && words_[k].before != Sign::Blank) break;
            joined += (k > i ? " " : "") + words_[k].usual;
            const auto known = units().find(joined);
            if (known == units().end()) continue;
            // A single letter is too common to be a unit by itself; it needs a dot behind it, or a
            // name that follows without a gap.
            const bool is_letter = count_characters(joined) == 1;  // "P. Láng Hạ", "Q5"
            if (!is_letter || (k + 1 < words_.size() && words_[k + 1].before == Sign::Point))
                unit = {known->second, k + 1};
        }
        // A unit at the very end names nothing. Callers rely on this: `end` of a result is the
        // index of an existing word.
        if (!unit || unit->end == words_.size()) return {};
        const Word& next = words_[unit->end];
        // "xã hội" is a word of its own. If only one of the two has a capital, as in "xã Hội", it
        // may still be a ward.
        if (words_[i].usual == "xã" && next.usual == "hội" && next.is_name == words_[i].is_name) return {};
        const bool is_followed = next.before == Sign::Blank || next.before == Sign::Point;
        // A unit that needs a number also takes a single letter, as in "lô C", but no longer name.
        return is_followed && (next.is_number || is_number_word(unit->end) ||
                               (next.is_name && (!unit->needs_number || count_characters(next.usual) == 1)))
                   ? unit
                   : std::nullopt;
    }

    // Cut from the original text, so signs between the words are included. There has to be at
    // least one word: `i` < `end`.
    [[nodiscard]] std::string_view part(std::size_t i, std::size_t end) const {
        return text_.substr(words_[i].place.start, words_[end - 1].place.end - words_[i].place.start);
    }

    [[nodiscard]] bool names_firm(std::size_t i, std::size_t end) const {
        return patterns().office.matches(part(i, end)) || patterns().firm.matches(part(i, end));
    }

    [[nodiscard]] bool is_number_word(std::size_t i) const {
        return words_[i].usual == "số" || words_[i].usual == "so";
    }

    // Words with capitals, and numbers: "Nguyễn Chí Thanh", "3 tháng 2", "Sơn Kim 2"
    [[nodiscard]] std::size_t read_name(std::size_t i) const {
        constexpr std::size_t longest = 6;
        std::size_t end = i;
        // The first word may itself begin a place, since callers come here after looking for a
        // unit. A later one ends the name, so "Láng Hạ phường Đống Đa" gives "Láng Hạ".
        while (end < words_.size() && end < i + longest && (end == i || words_[end].before == Sign::Blank) &&
               (words_[end].is_name || words_[end].is_number || is_month(end)) &&
               !(end > i && begins_place(end)))
            ++end;
        return end;
    }

    [[nodiscard]] bool is_month(std::size_t i) const {
        return i + 1 < words_.size() && i > 0 && words_[i - 1].is_number && words_[i + 1].is_number &&
               (words_[i].usual == "tháng" || words_[i].usual == "thang");
    }

    [[nodiscard]] bool begins_place(std::size_t i) const {
        const auto unit = read_unit(i);
        // Small villages and houses without marks may be part of a name when capitalised, so they
        // do not end it. Behind the last word read_unit finds nothing, so that word is not
        // touched.
        return unit && (unit->is_sure || !words_[i].is_name || unit->kind >= Kind::Ward);
    }

    // "Xã hà ngọc, Hà Trung, Thanh Hóa", not "Xã hội chủ nghĩa, Hà Nội"
    [[nodiscard]] std::optional<Piece> read_small_name(std::size_t i) const {
        constexpr std::size_t longest = 3;
        constexpr int often = 3;  // "Vĩnh Lộc" stands among the words, too
        const auto unit = units().find(words_[i].usual);
        if (unit == units().end() || unit->second.kind < Kind::Ward || !words_[i].is_name) return {};
        // Takes one to three small words up to a comma with a capital behind it. "Xã hà ngọc, Hà
        // Trung" ends before the second "Hà"; "Xã hội" stops at once if that pair is a frequent
        // one.
        for (std::size_t end = i + 1; end < words_.size() && end <= i + longest + 1; ++end) {
            const Word& word = words_[end];
            if (end > i + 1 && word.before == Sign::Comma && word.is_name)
                return Piece{unit->second.kind, end};
            if (word.before != Sign::Blank || word.is_name || word.is_number ||
                wording::WordUsage::shared().count(words_[end - 1].usual, word.usual) > often)
                return {};
        }
        return {};
    }

    [[nodiscard]] std::optional<Piece> read_piece(std::size_t i) const {
        if (i >= words_.size()) return {};
        // The order of the attempts matters: small names, then provinces, then units, then numbers
        // and bare names. A later attempt would misread what an earlier one recognises.
        if (const auto place = read_small_name(i)) return place;
        if (const std::size_t end = read_name(i); find_province_end(i, end) > i)  // "Sóc Trăng" is no village
            return Piece{Kind::Province, find_province_end(i, end)};
        const auto unit = read_unit(i);
        // Steps over a "số" between the unit and its number, as in "tổ dân phố số 14". `value` may
        // then lie behind the last word, and read_name returns it unchanged.
        const std::size_t value = unit ? unit->end + is_number_word(unit->end) : i;
        const std::size_t end = read_name(value);
        // Single letters alone name no place, except behind the unit of a house or a village: "lô
        // C".
        const bool says_something =
            std::any_of(words_.begin() + value, words_.begin() + end, [](const Word& word) {
                return word.is_number || count_characters(word.usual) > 1;  // unlike "TT X X N"
            });
        if (end == value || (!says_something && !(unit && unit->kind < Kind::Ward))) return {};
        // Tested from the unit on, so that a city which is a province is not counted as a
        // district.
        if (unit && unit->kind >= Kind::District)
            if (const std::size_t province = find_province_end(i, end); province > i)
                return Piece{Kind::Province, province};
        constexpr std::size_t longest_ward = 2;
        if (unit) {
            // More than two bytes of number behind "P." are a room: "P.2256" becomes a house,
            // "P.12" stays a ward.
            const bool is_room =
                words_[value].is_number && words_[value].usual.size() > longest_ward;  // "P.2256"
            return Piece{unit->kind == Kind::Ward && is_room ? Kind::House : unit->kind, end};
        }
        // A unit right behind a number or a name confirms that it ends there, although no sign
        // follows.
        const auto behind = begins_place(end) ? read_unit(end) : std::nullopt;
        // Up to three bytes, so "P12" is a ward, while the longer "P0402" goes on to be a house.
        if (const std::string& word = words_[i].usual; words_[i].is_number && word.size() < 4 && end == i + 1)
            if (word.starts_with('q') || word.starts_with('p'))
                return Piece{word[0] == 'q' ? Kind::District : Kind::Ward, end};  // "Q7"
        // A plain number is a house only with more of a name behind it or a house or village unit
        // next to it; "5" alone is nothing.
        if (words_[i].is_number)                                                  // "14 lô C", "P0402"
            return end > i + 1 || (behind && behind->kind < Kind::Ward) || words_[i].is_name
                       ? std::optional(Piece{Kind::House, end})
                       : std::nullopt;
        constexpr std::size_t longest_name = 4;  // "Bình Trị Đông B"
        // A longer run of capitals, or one that goes on into small words, is more likely a title
        // or a sentence.
        const bool is_whole =
            end - i <= longest_name && (end == words_.size() || words_[end].before != Sign::Blank || behind);
        return is_whole ? std::optional(Piece{Kind::Name, end}) : std::nullopt;
    }

    // "Hà Nội Điện thoại", but "Phú Thọ Hòa" and "Điện Biên Đông" are other places.
    [[nodiscard]] std::size_t find_province_end(std::size_t i, std::size_t end) const {
        // Before one of these the name is complete, so it has to be a province as a whole.
        // Otherwise words are dropped from the right: "Hà Nội Điện" becomes "Hà Nội". The result
        // is `i` if no province is left.
        const bool is_whole =
            end < words_.size() && (words_[end].before == Sign::Comma || words_[end].before == Sign::Dash ||
                                    words_[end].usual == "và");
        while (end > i && !is_province(part(i, end))) end = is_whole ? i : end - 1;
        return end;
    }

    std::string_view text_;
    std::span<const Word> words_;
};

}  // namespace

// Compares the whole unit regardless of capitals but with its marks, so "can ho" does not count.
bool names_house(std::string_view unit) {
    const std::string lower = to_lower(unit);
    return lower == "nhà số" || lower == "số nhà" || lower == "căn" || lower == "căn hộ";
}

// The ranges come out in the order of the text and do not overlap, as the search goes on behind
// each home.
std::vector<TextRange> find_homes(std::string_view text, TextRange range, int fewest_names) {
    const std::vector<Word> words = read_address_words(text, range);
    const HomeReader reader(text, words);
    std::vector<TextRange> homes;
    for (std::size_t i = 0; i < words.size(); ++i) {
        // Looks at everything before the number, even outside the range, since the word for the
        // plot may stand there.
        if ((words[i].is_number || words[i].usual == "số") &&
            patterns().plot_before.matches(text.substr(0, words[i].place.start)))
            continue;
        const std::size_t end = reader.read(i, fewest_names);
        if (end > i) homes.push_back({words[i].place.start, words[end - 1].place.end});
        // Both values are at least `i`, and skip_place is larger, so after the loop's own step the
        // search has moved on by one word or more.
        i = std::max(end, reader.skip_place(i)) - 1;
    }
    return homes;
}

// Unlike find_homes, it accepts any place at the beginning, even a single one. If none begins
// there, it returns the start of the range.
std::size_t find_address_end(std::string_view text, TextRange range) {
    const std::vector<Word> words = read_address_words(text, range);
    const std::size_t end = words.empty() ? 0 : HomeReader(text, words).read_places(0).end;
    return end == 0 ? range.start : words[end - 1].place.end;
}

namespace {

std::string_view part(std::string_view text, TextRange range) {
    return text.substr(range.start, range.end - range.start);
}

// `found` has to be a view into `text`; the distance between their beginnings is the offset.
std::size_t place_of(std::string_view text, std::string_view found) {
    return static_cast<std::size_t>(found.data() - text.data());
}

// The text before the first match, or all of it if there is none.
std::string_view until(std::string_view text, const Pattern& stop) {
    const auto found = stop.find(text);
    return found ? text.substr(0, place_of(text, found->front())) : text;
}

// The pattern may match anywhere, so a match counts only if it begins where the text does.
bool begins_with(const Pattern& pattern, std::string_view text) {
    const auto found = pattern.find(text);
    return found && found->front().data() == text.data();
}

}  // namespace

bool is_made_of_names(std::string_view text) {
    const auto words = split_words(text);
    const auto names = std::ranges::count_if(words, [](std::string_view word) {
        std::size_t at = 0;
        const char32_t first = next_character(word, at);
        return is_uppercase(first) || is_ascii_digit(first);
    });
    // Doubled instead of halved, so that an odd count is not rounded: two of three words are
    // enough, one of three is not. Without words it is true.
    return 2 * static_cast<std::size_t>(names) >= words.size();
}

bool names_something(std::string_view text) {
    // A mere kind of place, or a single place word without a number, names nothing yet. After that
    // a capital, a digit or several words with a place are enough.
    if (patterns().kinds_of_places.matches(without_marks(text))) return false;
    if (count_words(text) == 1 && count_digits(text) == 0 && patterns().place.matches(text)) return false;
    return to_lower(text) != text || count_digits(text) > 0 ||
           (count_words(text) > 1 && patterns().place.matches(text));
}

bool is_province(std::string_view text) {
    // Matched without marks, so a province typed without them is recognised too.
    return patterns().province.matches(without_marks(trim(text)));
}

bool ends_in_province(std::string_view text) {
    // Dots to fill in a form are cut off first; the loop then drops everything up to the last
    // separator. "12 Lý Thường Kiệt, Hà Nội" leaves "Hà Nội".
    text = text.substr(0, text.find(".."));  // "Đà Nẵng......"
    while (const auto sign = patterns().separator.find(text))
        text = text.substr(place_of(text, sign->front()) + sign->front().size());
    return is_province(text);
}

bool reaches_province(std::string_view text, TextRange home, std::size_t end) {
    // Both texts begin with the home, so only what lies between its end and `end` makes the
    // difference, such as the "Nội" behind "Hà".
    const auto until = [&](std::size_t at) { return text.substr(home.start, at - home.start); };
    return ends_in_province(until(end)) && !ends_in_province(until(home.end));
}

bool looks_like_address(std::string_view text) {
    constexpr std::size_t fewest_letters = 4;  // else "15,25"
    if (text.contains(':') || patterns().firm.matches(text) || count_letters(text) < fewest_letters)
        return false;
    // One bare name before a province is enough here, where find_homes by itself asks for two.
    return patterns().place.matches(text) || !find_homes(text, {0, text.size()}, 1).empty();
}

bool begins_small(std::string_view text) {
    text = trim(text);
    std::size_t at = 0;
    return !text.empty() && is_lowercase(next_character(text, at));
}

namespace {

// "quê Đà Nẵng, sinh viên Trường Cao đẳng Y", "xã Láng Hạ, có mặt": the address ends at the comma.
bool is_complete(std::string_view address, std::string_view rest) {
    // Small letters alone are not enough, as "phường ..." may go on with the address: the rest
    // must not begin with a place, and either the address has its province or the rest begins like
    // its end.
    return begins_small(rest) && !begins_with(patterns().place, trim(rest)) &&
           (ends_in_province(address) || begins_with(patterns().end_of_address, rest));
}

// "(có mặt).": tells of the person, and nothing of the address follows.
bool is_remark(std::string_view brackets) {
    // `brackets` begins with "(". Without a closing bracket the remark reaches to the end of the
    // text.
    const std::size_t end = std::min(brackets.find(')'), brackets.size());
    const std::string_view remark = brackets.substr(1, end - 1);
    return begins_small(remark) && !patterns().place.matches(remark) &&
           count_letters_and_digits(brackets.substr(end)) == 0;
}

}  // namespace

// First tries the end that the places themselves give. If what follows may still be part of the
// address, the whole field is taken and only cut at brackets and at words known to follow an
// address.
std::size_t find_field_address_end(std::string_view text, TextRange range) {
    const std::size_t end = find_address_end(text, range);
    // Commas behind the address are skipped to judge the words after them, but stay outside the
    // returned end.
    const std::size_t next = std::min(text.find_first_not_of(',', end), range.end);
    if (is_complete(part(text, {range.start, end}), part(text, {next, range.end}))) return end;
    int brackets = 0;
    for (std::size_t at = range.start; at < range.end; ++at) {
        // A closing bracket that was not opened within the range belongs to one around the
        // address, as in "(địa chỉ: ... Hà Nội); hoặc", and ends it. Setting `range.end` also ends
        // the loop.
        brackets += (text[at] == '(') - (text[at] == ')');
        if (brackets < 0 || (text[at] == '(' && is_remark(part(text, {at, range.end})))) range.end = at;
    }
    return range.start + until(part(text, range), patterns().after_address).size();
}

}  // namespace lumora::pdf_ops
