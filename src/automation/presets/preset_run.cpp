#include "automation/presets/preset_run.h"

#include <fmt/format.h>

#include <set>

#include "base/text.h"

namespace lumora::automation {

std::string build_output_file_name(std::string_view name_template, std::string_view base_name,
                                   std::string_view extension) {
    constexpr std::string_view placeholder = "{name}";
    name_template = trim(name_template);
    if (name_template.empty()) return fmt::format("{}_orvi.{}", base_name, extension);

    std::string pattern(name_template);
    if (!pattern.contains(placeholder)) {
        const bool joined = pattern.starts_with('-') || pattern.starts_with('.') || pattern.starts_with('_');
        pattern.insert(0, fmt::format("{}{}", placeholder, joined ? "" : "_"));
    }
    const std::size_t behind_name = pattern.rfind(placeholder) + placeholder.size();
    if (pattern.find('.', behind_name) == pattern.npos) pattern += fmt::format(".{}", extension);
    for (std::size_t at = pattern.find(placeholder); at != pattern.npos;
         at = pattern.find(placeholder, at + base_name.size()))
        pattern.replace(at, placeholder.size(), base_name);
    return pattern;
}

std::string base_name_of(const std::filesystem::path& input) {
    const std::string stem = input.stem().native();
    return stem.empty() || to_utf8(to_utf32(stem)) != stem ? "tai_lieu" : stem;
}

std::vector<std::string> settle_base_names(std::span<const std::filesystem::path> inputs) {
    std::set<std::string> taken;
    for (const auto& input : inputs) taken.insert(base_name_of(input));
    std::set<std::string> first = taken;  // whoever comes first keeps the plain name
    std::vector<std::string> names;
    for (const auto& input : inputs) {
        const std::string own = base_name_of(input);
        std::string name = own;
        if (first.erase(own) == 0)
            for (int number = 2; !taken.insert(name = fmt::format("{}_{}", own, number)).second; ++number) {
            }
        names.push_back(std::move(name));
    }
    return names;
}

std::string sanitize_ocr_title(std::string_view text, std::size_t most) {
    constexpr std::u32string_view forbidden = U"\"*/:<>?\\|";
    std::u32string title;
    for (const char32_t c : to_utf32(trim(text))) {
        if (title.size() == most) break;
        const bool control = c < 32 || (c >= 127 && c <= 159);
        if (control || forbidden.contains(c))
            title += U'_';
        else if (!is_white_space(c))
            title += c;
        else if (!title.ends_with(U'_'))
            title += U'_';
    }
    const std::size_t first = title.find_first_not_of(U"_.");
    if (first == title.npos) return {};
    return to_utf8(title.substr(first, title.find_last_not_of(U"_.") + 1 - first));
}

}  // namespace lumora::automation
