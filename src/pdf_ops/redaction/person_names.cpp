#include "pdf_ops/redaction/person_names.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <string>

#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/things.h"
#include "wording/family_names.h"
#include "wording/folding.h"
#include "wording/word_usage.h"

namespace lumora::pdf_ops {
namespace {

constexpr std::size_t most_syllables = 6, usual_length = 4;
constexpr double least_points = -20;

// Points of a logistic regression over names and other words with capitals in some 1,500 papers, rounded.
// At 0 both are as likely.
constexpr double family_name = 1.7, misread_family = -0.8, unknown_family = -0.9, no_family_name = -2.3;
constexpr double given_name = 0.9, unknown_syllable = 0.4, other_syllable = -1.7;
constexpr double two_syllables = -3.7, four_syllables = -1.8, long_without_sign = -6;
constexpr double minority_name = 3;  // "H'Ban"
constexpr double without_any_mark = -1.2;
constexpr double small_letter = -1;    // where a capital belongs
constexpr double ordinary_word = -2;   // for each doubling of how often it is written
constexpr double margin = 3;           // between a name and a longer one
constexpr double family_and_sign = 2;  // "Đặng ... Thị ..."
constexpr double heading = -1.6, field_without_family = -3, two_alone = -2.5;
namespace before {
constexpr double address = 5, title = 3.9, verb = 4.1, label = 1.6, persons_label = 3.4, things_label = -4,
                 nothing = 1.2, sign = 0.9, thing_in_list = -7, word = -0.6, capital = -2.8;
}
namespace after {
constexpr double nothing = 1.6, sign = 2.1, number = 1.9, word = 2.6, capital = -3.2;
}

bool is_among(std::string_view words, std::string_view word) {
    return words.contains(' ' + std::string(word) + ' ');
}

// Never part of a name, and the next one begins behind them: "Lê Thị Vân" above "Bà Bùi Thị Liên".
constexpr std::string_view addresses = " ông bà chị vợ chồng ";
constexpr std::string_view of_kin = " anh cô chú bác thím mợ dì cậu cụ ";
// Behind these a given name may stand alone.
constexpr std::string_view called =
    " ông bà chị vợ chồng vc anh cô chú bác thím mợ dì cậu cụ em cháu thầy bé bạn sếp tên tức gặp cùng chào "
    "mẹ "
    "bố má cha ";
// Not alone: "Học sinh: Nam".
constexpr std::string_view no_given_names = " nam nữ khá giỏi công trường ";
constexpr std::string_view behind_names = " được và là có đã không bị cho đến về nhận để đang sẽ thì ";
constexpr std::string_view foreign_addresses = " mr ms mrs miss dr prof ";
// What a name may follow, but never begins with.
constexpr std::string_view titles =
    " ông bà anh chị em thầy cô chú bác dì cậu cụ cháu con vợ chồng mẹ cha bố bạn sĩ sỹ sư trưởng viên "
    "đốc tịch ký phán tá úy tướng ts ths bs gs pgs ks ls gv hv hs sv bn mr ms mrs dr capt bscki bsckii ys đd "
    "nhs ktv kts "
    "ds nv chí giuse phêrô phaolô gioan antôn đaminh vinhsơn maria anna têrêsa thím mợ đ c nhân sinh cáo hại "
    "đơn dân tử xế thợ ";
// Nor do names begin with these: "Phường Đông Phong", "Nếu Lê An ..."
constexpr std::string_view no_beginnings =
    " phường xã quận huyện tỉnh thôn xóm ấp chợ đường ngõ hẻm siêu cơ yêu thích vỡ xét món múa nếu người chủ "
    "thủ xin sông tổ điện ngày họ nhuộm chào toán tại ";
// What makes a thing or a place of the name behind it: "Kho Diên Phú", "Thẻ Kim Cương".
constexpr std::string_view things =
    " hạng cổng bó giỏ lẵng combo set cảng đồi núi thác suối vịnh đảo kho cty xưởng shop studio tiệm sảnh "
    "spa "
    "salon hãng hiệu thẻ gói màu vải thép gạch gỗ nhựa "
    "ống dây máy xe tủ ghế giường kệ gốm bánh kẹo rượu nước thuốc phở bún lẩu kênh kè rạch chùa đền miếu "
    "nhà sân trạm bến hầm bãi karaoke khách bank mart plaza tower residence villa resort tuyến "
    "ubnd ttyt đội phòng ban khoa fc ";
constexpr std::string_view foreign_things =
    " group bank company corporation corp jsc ltd inc center centre restaurant cafe coffee palace plaza "
    "lodge hostel homestay airport "
    "port market city province branch school university house street road hospital hotel park runners club "
    "team mini app ";
constexpr std::string_view verbs =
    " cho của với là bởi do gặp gọi hệ lạc tên mời nhờ khách hộ tri cua den tu ";  // "CK den LE VAN AN"
constexpr std::string_view labels_of_people =
    " người họ trẻ bé em tôi ông bà anh chị cô thầy khách chủ diện đốc toán quỹ trưởng viên sĩ sỹ huynh "
    "sinh cha mẹ bố con vợ chồng nam nữ ký thư đơn bên holder name passenger guest hộ trực tế lái xế nv ktv "
    "cashier nđ bđ "
    "staff sales thu_ngân cố_vấn tư_vấn trang_điểm nhiếp_ảnh quay_phim phục_vụ chụp_ảnh ";

struct Word {
    TextRange place;
    std::string usual;  // spelling
    bool has_capital = false;
    bool in_capitals = false;  // all of it
    bool is_letter = false;
    bool is_joined = false;  // to the word before: only white space parts them
    double as_family = 0;
    double as_given = 0;
    double bond = 0;  // how much it makes up a word with the one before
};

std::string_view part(std::string_view text, TextRange range) {
    return text.substr(range.start, range.end - range.start);
}

bool is_apostrophe(char32_t c) {
    return c == U'\'' || c == U'’';
}

// Syllables have up to seven letters, those of minorities eight.
bool can_be_syllable(const std::string& usual, std::size_t letters) {
    constexpr std::size_t longest = 8;
    return letters <= longest &&
           (letters == 1 || without_marks(usual).find_first_of("aeiouy") != std::string::npos);
}

std::vector<Word> read_words(std::string_view text) {
    std::vector<Word> words;
    for (std::size_t at = 0, last = 0; at < text.size();) {
        Word word{.place = {at, at}};
        std::size_t letters = 0, capitals = 0, digits = 0;
        while (at < text.size()) {
            std::size_t next = at;
            const char32_t c = next_character(text, next);
            const bool joins = is_apostrophe(c) || c == U'&';  // "H'Ban", "C&B"
            if (!is_alphabetic(c) && !is_numeric(c) && !(letters > 0 && joins)) break;
            if (letters == 0) word.has_capital = is_uppercase(c);
            letters += is_alphabetic(c);
            capitals += is_uppercase(c);
            digits += is_numeric(c);
            word.place.end = at = next;
        }
        if (word.place.start == word.place.end) {
            (void)next_character(text, at);
            continue;
        }
        word.usual = wording::usual_spelling(part(text, word.place));
        word.has_capital = word.has_capital && digits == 0 && can_be_syllable(word.usual, letters);
        word.in_capitals = capitals == letters;
        word.is_letter = letters == 1;
        word.is_joined = !words.empty() && is_blank(text.substr(last, word.place.start - last));
        last = word.place.end;
        words.push_back(std::move(word));
    }
    return words;
}

// "TRAN VAN AN", "Tran Van An"
bool lacks_marks(std::string_view text) {
    return without_marks(text) == to_lower(text);
}

// Those that make up few other words.
bool is_surely_family(const std::string& word) {
    return is_among(" nguyễn trần lê phạm huỳnh bùi đặng đinh đỗ ngô quách trịnh phùng trương võ vũ ", word);
}

class NameSearch {
  public:
    NameSearch(std::string text, double support)
        : text_(std::move(text)), words_(read_words(text_)), support_(support) {}

    [[nodiscard]] std::optional<WeighedName> weigh_whole() {
        std::size_t begin = 0, end = words_.size();
        const auto names_post = [&](std::size_t i) {  // not a misread "PHAN" at the beginning
            return is_among(titles, words_[i].usual) && !(i == 0 && words_[i].usual == "phán");
        };
        while (
            begin + 2 < end && !is_letter_to_office(begin) &&
            (names_post(begin) ||
             (begin == 0 && end > 4 && is_among(" sư sĩ sỹ phán đốc trưởng viên ", words_[1].usual) &&
              wording::WordUsage::shared().knows(words_[0].usual, words_[1].usual))))  // "LUẬT SƯ LÊ VĂN AN"
            ++begin;
        while (end > begin + 2 && is_among(addresses, words_[end - 1].usual)) --end;  // "Lê Thị Hà Vợ"
        if (end - begin < 2 || end - begin > most_syllables || is_among(no_beginnings, words_[begin].usual))
            return {};
        for (std::size_t i = begin; i < end; ++i)
            if (!(can_belong(i) || (i > begin && words_[i].has_capital)) || (i > begin && !goes_on(begin, i)))
                return {};
        weigh(begin, end);
        const TextRange range{words_[begin].place.start, words_[end - 1].place.end};

        const bool is_heading = is_letter_to_office(begin) || begins_thing(begin);
        double own = is_heading || is_place(begin, end) ? least_points : points(begin, end);
        if (begin > 0 && is_among(addresses, words_[begin - 1].usual) && end - begin <= usual_length)
            own = std::max(own,
                           0.0);  // "Ông Tải Trọng Quang": nobody else is addressed, whatever the words are
        return WeighedName{range, std::max(least_points, own)};
    }

    std::vector<TextRange> find_all() {
        for (std::size_t i = 0; i < words_.size();) {
            const std::size_t begin = i;
            while (i < words_.size() && (i == begin || goes_on(begin, i)) && can_belong(i)) ++i;
            if (i - begin > 1) {
                weigh(begin, i);
                find_within(begin, i);
            }
            i = std::max(i, begin + 1);
        }
        find_whole(patterns().passenger);
        find_whole(patterns().monk);
        find_initials();
        find_short_names();
        std::ranges::sort(found_, {}, &TextRange::start);
        return std::move(found_);
    }

  private:
    void find_whole(const Pattern& pattern) {
        for (std::size_t at = 0; const auto match = pattern.find(text_, at);) {
            const std::string_view name = match->back();
            const auto start = static_cast<std::size_t>(name.data() - text_.data());
            at = start + name.size();
            if (names_place(text_, {start, at})) continue;
            std::erase_if(found_, [&](TextRange part) { return part.start < at && start < part.end; });
            found_.push_back({start, at});
        }
    }

    void find_initials() {
        for (std::size_t at = 0; const auto name = patterns().initials.find(text_, at);) {
            const auto start = static_cast<std::size_t>(name->front().data() - text_.data());
            at = start + trim(name->front()).size();
            const bool bare = lacks_marks(name->front());
            if (wording::is_family_name(name->back(), bare) ||
                (bare && wording::is_given_name(name->back(), bare)))
                found_.push_back({start, at});
        }
    }

    // Pictures don't always tell small letters from capitals: "võ Bá Hải", "Đỗ Quốc ưng".
    [[nodiscard]] bool can_belong(std::size_t i) const {
        const Word& word = words_[i];
        const bool is_last = i + 1 == words_.size() || !words_[i + 1].is_joined;
        const bool begins_label =
            is_among(" ngày tháng quê đúng ", word.usual) && (!is_last || text_[word.place.end] == ':');
        if (is_among(addresses, word.usual) || begins_label) return false;
        if (word.has_capital) return true;
        if (is_surely_family(word.usual) && !is_last && words_[i + 1].has_capital) return true;
        return is_last && i > 1 && words_[i - 1].has_capital && words_[i - 1].is_joined &&
               (words_[i - 2].has_capital || is_surely_family(words_[i - 2].usual)) &&
               wording::is_given_name(word.usual) && word.place.end - word.place.start > 1;
    }

    // "LÊ VĂN AN Chức vụ" are two.
    [[nodiscard]] bool goes_on(std::size_t begin, std::size_t i) const {
        if (!words_[i].is_joined) return false;
        for (std::size_t k = i; k-- > begin;)
            if (!words_[k].is_letter)
                return words_[i].is_letter || words_[i].in_capitals == words_[k].in_capitals;
        return true;
    }

    void weigh(std::size_t begin, std::size_t end) {
        const bool bare = lacks_marks(part(text_, {words_[begin].place.start, words_[end - 1].place.end}));
        const wording::WordUsage& usage = wording::WordUsage::shared();
        for (std::size_t i = begin; i < end; ++i) {
            Word& word = words_[i];
            const bool is_foreign = word.usual.contains('\'') || word.usual.contains("’");
            const bool is_family = is_foreign || wording::is_family_name(word.usual, bare);
            const bool is_known = usage.knows(word.usual);
            word.as_family = is_family ? family_name
                             : word.usual != "phường" && wording::is_family_name(word.usual, true)
                                 ? misread_family
                             : is_known ? no_family_name
                                        : unknown_family;
            word.as_given = is_family || wording::is_given_name(word.usual, bare) ? given_name
                            : is_known                                            ? other_syllable
                                                                                  : unknown_syllable;
            if (is_foreign) word.as_given = minority_name;
            if (bare) word.as_family += without_any_mark;
            if (bare && word.as_given == unknown_syllable) word.as_given += without_any_mark;  // "Nhu Diiu"
            if (!word.has_capital) word.as_family += small_letter, word.as_given += small_letter;
        }
        for (std::size_t i = std::max<std::size_t>(begin, 1); i < std::min(end + 1, words_.size()); ++i)
            if (const int count = usage.count(words_[i - 1].usual, words_[i].usual);
                count && words_[i].is_joined)
                words_[i].bond = ordinary_word * std::log2(2 * count);
        // Women, whatever their family.
        for (std::size_t i = begin; i + 2 < end; ++i)
            if (words_[i + 1].usual == "thị" && !(words_[i + 1].bond < 0)) words_[i].as_family = family_name;
    }

    // "ĐƠN PHẢN TỐ", unlike "Nguyên đơn Lê An"
    [[nodiscard]] bool is_letter_to_office(std::size_t i) const { return i == 0 && words_[0].usual == "đơn"; }

    // "Khoa Nhi", unlike "Hạng A Súa"
    [[nodiscard]] bool begins_thing(std::size_t i) const {
        return is_among(things, words_[i].usual) && !is_middle_name(words_[i + 1]);
    }

    // "Văn" and "Thị" stand beside anything.
    static bool is_middle_name(const Word& word) { return is_among(" văn thị a thất ", word.usual); }

    [[nodiscard]] double points(std::size_t i, std::size_t end) const {
        const std::size_t count = end - i;
        double points = support_ + words_[i].as_family +
                        (count == 2  ? two_syllables
                         : count > 3 ? four_syllables
                                     : 0);
        double bond = 0;
        bool has_sign = false;
        std::size_t letters = words_[i].is_letter;
        for (std::size_t k = i + 1; k < end; ++k) {
            points += words_[k].as_given;
            letters += words_[k].is_letter;
            has_sign = has_sign || is_among(" thị văn nữ thất phúc phước hữu ", words_[k].usual);
            if (k == i + 1 && (is_surely_family(words_[i].usual) || is_middle_name(words_[k]))) continue;
            if (k == i + 1)
                points += words_[k].bond;
            else if (!is_middle_name(words_[k - 1]) || !words_[k].has_capital)
                bond = std::min(bond, words_[k].bond);
        }
        // Letters that fell apart, "Bên A"
        if (letters > 1 || (letters == 1 && count == 2 && words_[i].as_family <= no_family_name))
            return least_points;
        if (count > 4 && !has_sign) points += long_without_sign;
        const bool is_one = std::none_of(words_.begin() + static_cast<std::ptrdiff_t>(std::min(i + 2, end)),
                                         words_.begin() + static_cast<std::ptrdiff_t>(end),
                                         [](const Word& word) { return is_surely_family(word.usual); });
        if (has_sign && is_one && is_surely_family(words_[i].usual)) points += family_and_sign;
        const double introduction = points_before(i);
        const bool ends_field = (end == words_.size() || !words_[end].is_joined) &&
                                text_[words_[end - 1].place.end] != ':';  // "Lê An Sinh năm: 1990"
        // "Tài xế: Bùi Huy Động", although "huy động" is a word.
        if (ends_field && introduction >= before::persons_label && is_surely_family(words_[i].usual))
            bond = 0;
        return points + bond + introduction + points_after(end) + points_alone(i, end);
    }

    [[nodiscard]] double points_alone(std::size_t i, std::size_t end) const {
        if (!begins_field(i) || end < words_.size()) return 0;
        return (words_[i].as_family <= no_family_name ? field_without_family : 0) +
               (words_[i].in_capitals ? heading : 0) + (end - i == 2 ? two_alone : 0);
    }

    [[nodiscard]] double points_before(std::size_t i) const {
        if (begins_field(i)) return before::nothing;
        const Word& last = words_[i - 1];
        const std::string_view gap = part(text_, {last.place.end, words_[i].place.start});
        if (gap.contains(':'))
            return follows_label_of_person(i)           ? before::persons_label
                   : names_thing(text_, last.place.end) ? before::things_label
                                                        : before::label;
        if (is_blank(gap) || trim(gap) == ".") {  // "TS. Lê An"
            if (is_among(addresses, last.usual) || is_among(of_kin, last.usual) || introduces_itself(i))
                return before::address + words_[i].bond;
            if (is_among(titles, last.usual) && !is_letter_to_office(i - 1))
                return before::title + words_[i].bond;
            const bool joins_names = last.usual == "và" && i > 1 && is_taken(words_[i - 2]);
            if (joins_names || is_among(verbs, last.usual)) return before::verb + words_[i].bond;
            if (is_blank(gap) && !is_taken(last))
                return (last.has_capital ? before::capital : before::word) + words_[i].bond;
        }
        return trim(gap) == "," && !is_surely_family(words_[i].usual) && follows_thing_in_list(i)
                   ? before::thing_in_list
                   : before::sign;
    }

    // "Mắm Ruốc, Mè Xửng", "Vọng Cổ, Lý Con Sáo, Phụng Hoàng"
    [[nodiscard]] bool follows_thing_in_list(std::size_t i) const {
        if (is_taken(words_[i - 1])) return false;
        std::size_t first = i - 1;
        while (first > 0 && words_[first].is_joined && words_[first - 1].has_capital) --first;
        const TextRange before{words_[first].place.start, words_[i - 1].place.end};
        if (i - first < 2 || !words_[first].has_capital || is_among(no_beginnings, words_[first].usual) ||
            is_among(titles, words_[i - 1].usual) || is_among(labels_of_people, words_[first].usual) ||
            is_province(part(text_, before)))
            return false;  // "Trưởng Phòng, Cao Minh An"
        return words_[first].as_family < 0 ||
               (first > 0 && text_[words_[first - 1].place.end] == ',' && follows_thing_in_list(first));
    }

    // "Tôi tên Lê An", "em là Lê An"
    [[nodiscard]] bool introduces_itself(std::size_t i) const {
        constexpr std::string_view speakers = " tôi em tên cháu con mình ";
        return words_[i - 1].usual == "tên" ||
               (i > 1 && words_[i - 1].usual == "là" && is_among(speakers, words_[i - 2].usual));
    }

    // Numbers of rows may stand before it.
    [[nodiscard]] bool begins_field(std::size_t i) const {
        return std::all_of(words_.begin(), words_.begin() + static_cast<std::ptrdiff_t>(i),
                           [](const Word& word) { return count_letters(word.usual) == 0; });
    }

    [[nodiscard]] double points_after(std::size_t end) const {
        if (end == words_.size()) return after::nothing;
        const Word& next = words_[end];
        const Word& last = words_[end - 1];
        const bool is_label = text_[last.place.end] == ':' && last.as_given < 0;  // "Lê An Tuổi: 25"
        if (!next.is_joined || is_taken(next)) return is_label ? after::capital : after::sign;
        if (count_letters(next.usual) == 0) return after::number;
        return (next.has_capital && !is_among(addresses, next.usual) ? after::capital : after::word) +
               next.bond;
    }

    // Up to the sign before it.
    [[nodiscard]] bool follows_label_of_person(std::size_t i) const {
        bool is_any = false;
        for (std::size_t k = i; k-- > 0 && !is_any;) {
            is_any = is_among(labels_of_people, words_[k].usual) ||
                     (k > 0 && is_among(labels_of_people, words_[k - 1].usual + '_' + words_[k].usual));
            const bool is_in_brackets =  // "Người nộp tiền (nếu khác): ..."
                words_[k].place.start > 0 && text_[words_[k].place.start - 1] == '(';
            if (!words_[k].is_joined && !is_in_brackets) break;
        }
        return is_any;
    }

    [[nodiscard]] bool is_taken(const Word& word) const {
        return std::ranges::any_of(found_, [&](TextRange name) {
            return name.start <= word.place.start && word.place.end <= name.end;
        });
    }

    void find_within(std::size_t begin, std::size_t end) {
        struct Choice {
            std::size_t start, end;
            double points;
        };
        std::vector<Choice> choices;
        const bool bare =
            begin < end && lacks_marks(part(text_, {words_[begin].place.start, words_[end - 1].place.end}));
        for (std::size_t i = begin; i + 1 < end; ++i) {
            if (is_among(titles, words_[i].usual) && words_[i].as_family < 0) continue;  // "Viên" is both
            if (is_among(no_beginnings, words_[i].usual) ||
                (begins_thing(i) && !(bare && wording::is_family_name(words_[i].usual, true))))
                continue;  // "BAN HUU KIM"
            if (words_[i].usual == "trường" && !is_middle_name(words_[i + 1]))
                continue;  // else "Trương" misread
            for (std::size_t stop = i + 2; stop <= std::min(end, i + most_syllables); ++stop)
                if (announces_birth(stop - 1))
                    break;
                else if (const double own = points(i, stop); own >= 0 && !is_place(i, stop))
                    choices.push_back({i, stop, own});
        }
        if (choices.empty()) return;
        Choice name = *std::ranges::max_element(choices, {}, &Choice::points);
        // A syllable too many does no harm, one that stays readable does.
        const double least = name.points - margin;
        const auto takes_another = [&, own = name.end](const Choice& longer) {  // "Lê An" + "Trần Bình"
            for (std::size_t i = own; i + 1 < longer.end; ++i)
                if (is_surely_family(words_[i].usual)) return true;
            return false;
        };
        for (const Choice& other : choices)
            if (!takes_another(other) && other.start <= name.start && other.end >= name.end &&
                other.points >= least && (other.start == name.start || can_be_name(words_[other.start])))
                name = other;
        found_.push_back({words_[name.start].place.start, words_[name.end - 1].place.end});
        find_within(begin, name.start);
        find_within(name.end, end);
    }

    // Who is addressed, whatever the words are, or stands behind a label of people: "Ông Tải Trọng Quang",
    // "chị Hà", "Mr. Sato Kenji", "Thu ngân: Kim Ngân".
    void find_short_names() {
        for (std::size_t i = 1; i < words_.size(); ++i) {
            const Word& before = words_[i - 1];
            const std::string_view gap = part(text_, {before.place.end, words_[i].place.start});
            const bool may_be_foreign =
                is_among(foreign_addresses, before.usual) || is_among(" ông bà ", before.usual);
            std::size_t end = i;
            while (end < words_.size() && end - i < usual_length && (end == i || goes_on(i, end)) &&
                   (words_[end].has_capital || (may_be_foreign && begins_with_capital(words_[end]))) &&
                   !is_taken(words_[end]) && !is_among(titles, words_[end].usual))
                ++end;
            if (has_small_middle_name(i, end)) end = words_.size();
            if (end == i || is_taken(before) || (end > i + 1 && begins_thing(i))) continue;
            const TextRange whole{before.place.start, words_[end - 1].place.end};
            // "Gạo ST25 Ông Cua", "Áo Bà Ba"
            const bool is_brand =
                i > 1 && before.has_capital && !before.in_capitals && before.is_joined &&
                (words_[i - 2].has_capital || count_digits(part(text_, words_[i - 2].place)) > 0);
            const bool is_note = i > 1 && words_[i - 2].usual == "ghi";  // "Ghi chú: Giao ..."
            const bool is_addressed = !is_brand && !is_note && (is_blank(gap) || trim(gap) == ".") &&
                                      is_called_so(i, end) && !names_place(text_, whole);
            const bool signs = end == i + 1 && end == words_.size() && trim(gap).starts_with(". ") &&
                               wording::is_given_name(words_[i].usual);  // "Cảm ơn anh chị. – Danh"
            const bool introduces_himself = end == i + 1 && i > 1 && before.usual == "là" && is_blank(gap) &&
                                            is_among(" tôi mình em cháu ", words_[i - 2].usual) &&
                                            (end == words_.size() || !words_[end].is_joined) &&
                                            wording::is_given_name(words_[i].usual);
            if (is_addressed || signs || introduces_himself ||
                (gap.contains(':') && is_name_behind_label(i, end)))
                found_.push_back({words_[i].place.start, words_[end - 1].place.end});
        }
    }

    // Also one that is too long for a syllable: "Ms. Sarah Lindqvist"
    [[nodiscard]] bool begins_with_capital(const Word& word) const {
        std::size_t at = word.place.start;
        return is_uppercase(next_character(text_, at));
    }

    // "Anh Hồ viết Quyết", as pictures are read
    [[nodiscard]] bool has_small_middle_name(std::size_t i, std::size_t end) const {
        return end == i + 1 && end + 2 == words_.size() && words_[end + 1].has_capital &&
               wording::is_family_name(words_[i].usual) && wording::is_given_name(words_[end].usual) &&
               wording::is_given_name(words_[end + 1].usual);
    }

    [[nodiscard]] bool is_called_so(std::size_t i, std::size_t end) const {
        const Word& address = words_[i - 1];
        if (is_among(foreign_addresses, address.usual))  // not "MS Project"
            return address.in_capitals == words_[i].in_capitals;
        if (address.usual == "con" && !address.has_capital && words_[i].is_joined)  // "đăng ký cho con Hưng"
            return end - i == 1 && wording::is_given_name(words_[i].usual) && !words_[i].in_capitals;
        if (address.usual == "dear")
            return end - i == 1 && wording::is_given_name(words_[i].usual, lacks_marks(text_));
        constexpr std::string_view called_without_marks = " ong ba chi anh em be co chu bac cuoi ";
        if (end == words_.size() && end - i == 1 && !address.has_capital && lacks_marks(text_) &&
            is_among(called_without_marks, address.usual))  // "tien hang chi Thuy", "Mung cuoi Yen"
            return wording::is_given_name(words_[i].usual, true);
        const bool is_short = is_among(" a c ", address.usual) && !words_[i].is_joined;  // "C. Hậu"
        if (!words_[i].is_joined && !is_short) return false;
        if (end - i > 1)  // not "Ngày sinh"
            return (is_among(addresses, address.usual) && words_[i].usual != "ngày") ||
                   (address.usual == "là" && introduces_itself(i)) ||
                   (is_among(of_kin, address.usual) && end - i > 2);
        const bool goes_on = end < words_.size() && words_[end].is_joined;
        const bool is_comrade =
            i > 1 && is_among(" đồng_chí đ_c ", words_[i - 2].usual + '_' + address.usual);
        if (is_comrade) return !words_[i].in_capitals;
        if (i > 1 && is_among(" lái_xe tài_xế bảo_vệ ", words_[i - 2].usual + '_' + address.usual) &&
            !goes_on)
            return wording::is_given_name(words_[i].usual);
        const bool has_title =
            (is_short || is_among(titles, address.usual)) &&  // "bác sĩ Trình", "BS Thái", not "Thợ Hồ"
            address.in_capitals == address.has_capital && !words_[i].in_capitals;
        if (!is_among(called, address.usual) && !has_title) return false;
        constexpr int often = 2;  // "cô Hiệu phó"
        const wording::WordUsage& usage = wording::WordUsage::shared();
        const bool is_name_over =
            goes_on && words_[end].in_capitals && !words_[i].in_capitals &&
            words_[end].usual.find_first_not_of("ivx") != std::string::npos;  // "anh Sỹ BIDV"
        if (goes_on && ((words_[end].has_capital && !is_name_over) ||
                        (usage.count(words_[i].usual, words_[end].usual) >= often &&
                         !is_among(behind_names, words_[end].usual))))
            return false;
        const std::string& name = words_[i].usual;
        if (wording::is_given_name(name) || wording::is_family_name(name))
            return !is_among(no_given_names, name) &&
                   !(address.in_capitals && usage.knows(address.usual, name));                    // "CHÚ Ý"
        constexpr std::string_view places = " rịa nà đen tô chiểu điểm hom triệu lãnh đốc bắc ";  // "Bà Rịa"
        return is_among(called, address.usual) && !words_[i].in_capitals &&
               !usage.knows(address.usual, name) && !is_among(places, name);  // "bé Bin", "Bà Doan"
    }

    // Two given names, or more words that make up no others.
    [[nodiscard]] bool is_name_behind_label(std::size_t i, std::size_t end) const {
        const std::span<const Word> name(words_.data() + i, end - i);
        const bool goes_on =
            (end < words_.size() && words_[end].is_joined) || text_[name.back().place.end] == '-';
        if (goes_on || !follows_label_of_person(i)) return false;  // "Ký hiệu: NA-26E"
        const bool bare = lacks_marks(part(text_, {name.front().place.start, name.back().place.end}));
        const bool is_family =  // "Rcom Bin"
            name.size() == 2 && wording::is_family_name(name[0].usual) && !is_place(i, end) &&
            !begins_thing(i) && !wording::WordUsage::shared().knows(name[0].usual, name[1].usual);
        if (name.size() < 3)
            return is_family || std::ranges::all_of(name, [&](const Word& word) {
                       return wording::is_given_name(word.usual, bare) &&
                              !is_among(no_given_names, word.usual);
                   });
        return !begins_thing(i) && !is_place(i, end) && !bare &&
               std::ranges::adjacent_find(name, [](const Word& first, const Word& second) {
                   return wording::WordUsage::shared().knows(first.usual, second.usual);
               }) == name.end();
    }

    // "Lê Văn An Sinh ngày: 1/2/1990"
    [[nodiscard]] bool announces_birth(std::size_t i) const {
        if (words_[i].usual != "sinh" || i + 1 == words_.size() || !words_[i + 1].is_joined ||
            !is_among(" ngày năm ", words_[i + 1].usual))
            return false;
        const std::string_view date = trim(std::string_view(text_).substr(words_[i + 1].place.end));
        return date.starts_with(':') || count_digits(date.substr(0, 1)) > 0;
    }

    static bool can_be_name(const Word& word) { return word.as_family > 0 || word.as_given > 0; }

    [[nodiscard]] bool is_place(std::size_t i, std::size_t end) const {
        const TextRange name{words_[i].place.start, words_[end - 1].place.end};
        // "Trần Phú, phường 4", whose number stands elsewhere; "1. Lê An, phường 4" is a row of a list.
        const bool is_street = end - i == 2 && (i == 0 || !begins_field(i)) &&
                               points_before(i) < before::persons_label &&
                               patterns().ward_after.matches(std::string_view(text_).substr(name.end));
        const bool is_thing =
            i > 0 && words_[i].is_joined && (words_[i - 1].has_capital || words_[i - 1].in_capitals) &&
            (is_among(things, words_[i - 1].usual) || is_among(foreign_things, words_[i - 1].usual)) &&
            !is_taken(words_[i - 1]);
        const std::string& last = words_[end - 1].usual;
        const bool is_post = (words_[i].usual == "phó" && is_among(" trưởng đốc tịch ", last)) ||
                             is_among(" thư_ký giám_đốc chủ_tịch ", words_[end - 2].usual + '_' + last);
        const bool is_quoted =
            text_.substr(0, name.start).ends_with("“") && text_.substr(name.end).starts_with("”");
        return is_street || is_thing || is_post || is_quoted ||
               patterns().famous.matches(std::string_view(text_).substr(name.start)) ||
               is_province(part(text_, name)) || is_among(foreign_things, words_[end - 1].usual) ||
               is_called_after(i) ||
               // Not in "... ở hẻm. Bác Lê An", but in "Công ty Vận tải Hành khách Lê An"
               ((points_before(i) < before::title || words_[i - 1].usual == "khách" ||
                 (i > 1 &&
                  is_among(" công_viên nhân_dân ", words_[i - 2].usual + '_' + words_[i - 1].usual))) &&
                names_place(text_, name));
    }

    // "Mắm Ruốc Bà Giáo", "đường Sư Vạn Hạnh"
    [[nodiscard]] bool is_called_after(std::size_t i) const {
        if (i > 2 && words_[i - 1].is_joined && words_[i - 2].is_joined && !words_[i - 3].in_capitals &&
            words_[i - 1].has_capital && words_[i - 2].has_capital && words_[i - 3].has_capital &&
            is_among(called, words_[i - 1].usual) && !is_taken(words_[i - 2]))
            return true;
        return i > 1 && words_[i - 1].has_capital && !words_[i - 2].has_capital && words_[i - 1].is_joined &&
               is_among(titles, words_[i - 1].usual) && names_thing(text_, words_[i - 1].place.start);
    }

    std::string text_;
    std::vector<Word> words_;
    double support_;
    std::vector<TextRange> found_;
};

}  // namespace

std::vector<TextRange> find_persons(std::string_view text, double support) {
    return NameSearch(std::string(text), support).find_all();
}

std::optional<WeighedName> weigh_name(std::string_view text) {
    return NameSearch(std::string(text), 0).weigh_whole();
}

bool is_label_of_person(std::string_view text) {
    const std::vector<Word> words = read_words(text);
    return !words.empty() && words.size() < 5 && words.front().usual != "tên" &&
           !patterns().no_person.matches(without_marks(text)) &&
           std::ranges::any_of(words,
                               [](const Word& word) { return is_among(labels_of_people, word.usual); });
}

bool is_persons_name(std::string_view text, double support) {
    text = trim(text);
    const std::vector<TextRange> names = find_persons(text, support);
    return names.size() == 1 && names[0].end - names[0].start == text.size();
}

TextRange read_persons_name(std::string_view text, std::size_t start, std::size_t end) {
    text = text.substr(0, end);
    TextRange name{start, start};
    std::optional<bool> in_capitals;
    std::size_t count = 0;
    for (const Word& word : read_words(text.substr(start))) {
        const bool is_first = count == 0, is_small = !word.has_capital;
        if (is_first ? !is_blank(text.substr(start, word.place.start)) : !word.is_joined) break;
        if (is_among(addresses, word.usual) || count == most_syllables) break;
        const bool is_misread = is_small && word.place.end - word.place.start > 1 &&
                                (is_first ? is_surely_family(word.usual)
                                          : count == 2 && wording::is_given_name(word.usual) &&
                                                is_blank(text.substr(start + word.place.end)));
        if (is_small && !is_misread) break;
        if (!word.is_letter && !is_misread) {
            if (in_capitals && *in_capitals != word.in_capitals) break;  // "LÊ VĂN AN Chức vụ"
            in_capitals = word.in_capitals;
        }
        if (is_first) name.start = start + word.place.start;
        name.end = start + word.place.end;
        ++count;
    }
    return count < 2 ? TextRange{start, start} : name;
}

bool is_addressed(std::string_view text, TextRange name) {
    const std::vector<Word> before = read_words(text.substr(0, name.start));
    if (before.empty() || before.back().usual == "tên") return false;
    const std::string& address = before.back().usual;
    const std::string_view gap = text.substr(before.back().place.end, name.start - before.back().place.end),
                           own = part(text, name);
    if (is_among(foreign_addresses, address) || (is_among(" ông bà ", address) && count_words(own) > 1))
        return is_blank(gap) || trim(gap) == ".";  // "Ms. Sarah Lindqvist"
    return (is_among(called, address) || address == "con") && is_blank(gap) &&
           (wording::is_given_name(own) || wording::is_family_name(own));
}

TextRange without_title(std::string_view text, TextRange name) {
    const std::vector<Word> words = read_words(part(text, name));
    std::size_t i = 0;
    const auto is_title = [&](const Word& word, const Word& next) {
        if (!next.is_joined)  // "ThS. Lê An", "CN. Lê An"
            return is_among(titles, word.usual) || (word.in_capitals && !next.in_capitals);
        const std::string_view rest =
            text.substr(name.start + next.place.start, name.end - name.start - next.place.start);
        const bool may_be_family =  // "Ông Thị Dung", "CHÁU VAN AN", not "Ông Thạch An"
            word.has_capital && next.has_capital &&
            (word.usual == "ông"
                 ? (next.usual == "văn" && i + 3 == words.size()) || !wording::is_family_name(next.usual)
                 : wording::is_family_name(word.usual, word.in_capitals)) &&
            !is_full_name(rest) && (wording::is_given_name(next.usual) || is_among(" thị văn ", next.usual));
        const bool is_grandparent = i > 0 && is_among(" nội ngoại ", word.usual);  // "Ông ngoại Uyên"
        return is_grandparent || is_among(" mr ms mrs vợ chồng bs ths ts gs pgs ", word.usual) ||
               (is_among(called, word.usual) && !may_be_family &&
                (i + 2 < words.size() || !wording::is_given_name(word.usual)));
    };
    while (i + 1 < words.size() && is_title(words[i], words[i + 1]) &&
           (i == 0 || words[i].usual != words[i - 1].usual))  // "Ông Ông Văn An"
        ++i;
    if (i + 1 < words.size() && is_among(" mr ms mrs ", words.back().usual))  // "GIANG/ANH HUONG MS"
        name.end = name.start + words[words.size() - 2].place.end;
    constexpr std::string_view rare_family = "Ông ";  // "Ông Thị Lan"
    if (i == 0 && words.size() > 1 && words[0].usual == "thị" &&
        text.substr(0, name.start).ends_with(rare_family))
        return {name.start - rare_family.size(), name.end};
    return {name.start + (i > 0 ? words[i].place.start : 0), name.end};
}

bool is_full_name(std::string_view name) {
    const auto words = split_words(name);
    return words.size() > 1 && (is_surely_family(wording::usual_spelling(words.front())) ||
                                is_among(" văn thị a ", wording::usual_spelling(words[1])));
}

bool names_place(std::string_view text, TextRange name) {
    const std::string_view before = text.substr(0, name.start);
    std::string_view after = text.substr(name.end);
    if (const auto bullet = patterns().bullet.find(after))
        after = after.substr(0, static_cast<std::size_t>(bullet->front().data() - after.data()));
    if (names_thing(text, name.start, is_full_name(part(text, name))) ||
        patterns().place_after.matches(after))
        return true;
    const auto house = patterns().house_before.find(before);
    const bool counts_rows = house && house->back().empty() && trim(after).empty();  // "1 Lê Văn An"
    const bool is_in_province = patterns().dash.matches(after) && ends_in_province(after);
    return house && !counts_rows && (is_in_province || patterns().town_after.matches(after));
}

}  // namespace lumora::pdf_ops
