#include "export/docx/typeset/numbering.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "base/text.h"
#include "wording/list_marker.h"

namespace lumora::docx {
namespace {

// Kinds of list that every document has. Those for single markers follow from 100 on.
constexpr std::uint32_t bullet_kind = 10;
constexpr std::uint32_t dotted_kind = 11;  // 1. / 1.1. / 1.1.1.
constexpr std::uint32_t letter_kind = 12;  // IV. / b)
constexpr std::uint32_t first_free_kind = 100;
constexpr std::uint32_t roman_level = 0, letter_level = 1;

// The number of "b)" when the list would show exactly that.
std::optional<std::uint64_t> letter_number(std::string_view marker) {
    if (marker.size() != 2 || marker[0] < 'a' || marker[0] > 'z' || marker[1] != ')') return std::nullopt;
    return static_cast<std::uint64_t>(marker[0] - 'a' + 1);
}

std::string roman_text(std::uint64_t number) {
    constexpr std::pair<std::uint64_t, std::string_view> parts[] = {
        {100, "C"}, {90, "XC"}, {50, "L"}, {40, "XL"}, {10, "X"}, {9, "IX"}, {5, "V"}, {4, "IV"}, {1, "I"}};
    std::string text;
    for (const auto& [value, letters] : parts)
        for (; number >= value; number -= value) text += letters;
    return text;
}

std::optional<std::uint64_t> roman_number(std::string_view marker) {
    for (std::uint64_t number = 1; number < 100; ++number)
        if (marker == roman_text(number) + ".") return number;
    return std::nullopt;
}

ListKind bullet_list(std::uint32_t id, const std::string& symbol) {
    ListKind kind{id, {}};
    for (std::int32_t level = 1; level <= 3; ++level)
        kind.levels.push_back({.format = "bullet", .text = symbol, .left = 720 * level});
    return kind;
}

std::string numbers_before_last(const std::vector<std::uint64_t>& prefix) {
    std::string text;
    for (const std::uint64_t number : prefix) text += fmt::format("{}.", number);
    return text + "%1.";
}

}  // namespace

std::optional<ListPlace> DocxNumberingState::place_item(const layout::ParagraphBlock& item) {
    const std::string marker = item.list_marker ? std::string(trim(*item.list_marker)) : "";
    switch (item.list_kind) {
        case layout::ListKind::Bullet: {
            const auto level = static_cast<std::uint32_t>(std::min<std::uint64_t>(item.list_level, 2));
            if (marker.empty() || marker == "•")
                return place_in_running_list(bullet_kind, level, std::nullopt);
            const std::uint32_t kind = marker_kinds_.try_emplace(marker, next_kind()).first->second;
            return place_in_running_list(kind, level, std::nullopt);
        }
        case layout::ListKind::Decimal:
            if (const auto numbers = wording::parse_dotted_heading_number(marker))
                return place_dotted(*numbers);
            return std::nullopt;
        case layout::ListKind::LowerLetter:
            if (const auto number = letter_number(marker))
                return place_in_running_list(letter_kind, letter_level, number);
            return std::nullopt;
        case layout::ListKind::UpperRoman:
            if (const auto number = roman_number(marker))
                return place_in_running_list(letter_kind, roman_level, number);
            return std::nullopt;
        case layout::ListKind::None:
            break;
    }
    return std::nullopt;
}

void DocxNumberingState::begin_heading() {
    running_.reset();
    dotted_.clear();
}

ListPlace DocxNumberingState::place_dotted(const std::vector<std::uint64_t>& numbers) {
    const std::size_t depth = numbers.size();
    const std::vector<std::uint64_t> prefix(numbers.begin(), numbers.end() - 1);
    const auto same_prefix = [&] {
        return dotted_.size() >= prefix.size() && std::equal(prefix.begin(), prefix.end(), dotted_.begin());
    };
    if (!dotted_.empty() && same_prefix()) {
        const bool next = dotted_.size() >= depth && dotted_[depth - 1] + 1 == numbers.back();
        const bool first_below = dotted_.size() == depth - 1 && numbers.back() == 1;
        const bool goes_on = dotted_by_levels_ ? next || first_below : next && dotted_.size() == depth;
        if (goes_on) {
            dotted_ = numbers;
            return {dotted_num_id_, dotted_by_levels_ ? static_cast<std::uint32_t>(depth - 1) : 0};
        }
    }
    dotted_by_levels_ = depth == 1;
    const std::uint32_t kind =
        dotted_by_levels_ ? dotted_kind : prefix_kinds_.try_emplace(prefix, next_kind()).first->second;
    dotted_ = numbers;
    dotted_num_id_ = next_num_id_++;
    instances_.push_back(
        {dotted_num_id_, kind, 0, static_cast<std::uint32_t>(std::max<std::uint64_t>(numbers.back(), 1))});
    return {dotted_num_id_, 0};
}

ListPlace DocxNumberingState::place_in_running_list(std::uint32_t kind, std::uint32_t level,
                                                    std::optional<std::uint64_t> number) {
    const bool goes_on = running_ && running_->kind == kind && running_->level == level &&
                         (!number || *number == running_->number + 1);
    if (!goes_on) return start_list(kind, level, number.value_or(1));
    if (number) running_->number = *number;
    return {running_->num_id, level};
}

ListPlace DocxNumberingState::start_list(std::uint32_t kind, std::uint32_t level, std::uint64_t start) {
    running_ = RunningList{kind, level, next_num_id_++, start};
    instances_.push_back({running_->num_id, kind, level, static_cast<std::uint32_t>(start)});
    return {running_->num_id, level};
}

std::uint32_t DocxNumberingState::next_kind() const {
    return first_free_kind + static_cast<std::uint32_t>(prefix_kinds_.size() + marker_kinds_.size());
}

void DocxNumberingState::write_definitions(Document& document) const {
    document.list_kinds.push_back(bullet_list(bullet_kind, "•"));
    ListKind dotted{dotted_kind, {}};
    std::string text;
    for (std::int32_t level = 1; level <= 9; ++level) {
        text += fmt::format("%{}.", level);
        dotted.levels.push_back({.text = text, .left = 720 * level});
    }
    document.list_kinds.push_back(std::move(dotted));
    document.list_kinds.push_back({letter_kind,
                                   {{.format = "upperRoman", .text = "%1.", .left = 720},
                                    {.format = "lowerLetter", .text = "%2)", .left = 1440},
                                    {.format = "decimal", .text = "%3)", .left = 2160}}});
    std::map<std::uint32_t, ListKind> others;  // in the order of their ids
    for (const auto& [prefix, id] : prefix_kinds_) others[id] = {id, {{.text = numbers_before_last(prefix)}}};
    for (const auto& [marker, id] : marker_kinds_) others[id] = bullet_list(id, marker);
    for (auto& [id, kind] : others) document.list_kinds.push_back(std::move(kind));
    document.lists.insert(document.lists.end(), instances_.begin(), instances_.end());
}

}  // namespace lumora::docx
