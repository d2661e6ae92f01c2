#include "pdf_ops/split/output_names.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/text.h"

namespace lumora::pdf_ops {
namespace {

using namespace std::string_view_literals;

constexpr std::size_t max_name_units = 255;  // bytes on most Linux file systems, UTF-16 units elsewhere
constexpr std::size_t max_path_units = 32'766;

bool is_forbidden(char32_t c) {
    return c < 0x20 || (c >= 0x7F && c <= 0x9F) || U"\"*/:<>?\\|"sv.contains(c);
}

// Without white space and dots at both ends.
std::string_view trim_dots(std::string_view text) {
    for (std::string_view before; before != text;) {
        before = text;
        text = trim(text);
        if (text.starts_with('.')) text.remove_prefix(1);
        if (text.ends_with('.')) text.remove_suffix(1);
    }
    return text;
}

// Names that are devices on some systems, whatever follows their first dot.
bool is_device(std::string_view stem) {
    std::string name(trim(stem.substr(0, stem.find('.'))));
    std::ranges::transform(name, name.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
    constexpr std::array devices{"CON"sv, "PRN"sv, "AUX"sv, "NUL"sv, "CONIN$"sv, "CONOUT$"sv};
    if (std::ranges::find(devices, name) != devices.end()) return true;
    if (!name.starts_with("COM") && !name.starts_with("LPT")) return false;
    const std::string_view port = std::string_view(name).substr(3);
    return (port.size() == 1 && port[0] >= '1' && port[0] <= '9') || port == "¹" || port == "²" ||
           port == "³";
}

bool is_valid_stem(std::string_view stem) {
    const std::u32string characters = to_utf32(stem);
    return !stem.empty() && !stem.ends_with(' ') && !stem.ends_with('.') && !is_device(stem) &&
           std::ranges::none_of(characters, is_forbidden);
}

// `ending` stays whole when the name is too long.
std::string fit_name(std::string_view stem, const std::string& ending) {
    return std::string(cut_to_bytes(stem, max_name_units - ending.size())) + ending;
}

}  // namespace

std::string sanitize_output_stem(std::string_view text) {
    std::string stem;
    for (const char32_t c : to_utf32(text)) append_utf8(stem, is_forbidden(c) ? U'_' : c);
    const std::string_view trimmed = trim_dots(stem);
    return trimmed.empty() ? "document" : std::string(trimmed);
}

std::filesystem::path format_split_folder_name(const std::filesystem::path& folder, std::string_view stem) {
    return folder / fit_name(sanitize_output_stem(stem), " file cut");
}

std::string format_split_part_name(std::string_view stem, std::size_t index) {
    return fit_name(sanitize_output_stem(stem), fmt::format(" ({}).pdf", index + 1));
}

std::filesystem::path build_default_save_name(const std::filesystem::path& source, std::string_view ending) {
    if (source.empty()) return fmt::format("tai_lieu_orvi{}.pdf", ending);
    const std::filesystem::path folder = source.has_parent_path() ? source.parent_path() : ".";
    std::string base = source.stem().string();
    if (base.empty()) base = "tai_lieu";
    if (!base.ends_with(ending)) base = fit_name(base, std::string(ending));
    constexpr int most_tries = 999;
    for (int i = 1; i <= most_tries; ++i) {
        const auto candidate = folder / fit_name(base, i == 1 ? ".pdf" : fmt::format("_{}.pdf", i));
        std::error_code error;
        const bool taken =
            std::filesystem::symlink_status(candidate, error).type() != std::filesystem::file_type::not_found;
        if (!taken && candidate != source) return candidate;
    }
    return folder / fit_name(base, "_moi.pdf");
}

Result<std::vector<std::string>> validate_split_rows(std::span<const std::string> rows,
                                                     const std::set<std::string>& existing,
                                                     const std::filesystem::path& folder) {
    std::vector<std::string> names;
    std::set<std::string> seen;
    for (std::size_t row = 1; row <= rows.size(); ++row) {
        std::string_view stem = rows[row - 1];
        stem.remove_prefix(is_blank(stem) ? stem.size()
                                          : static_cast<std::size_t>(trim(stem).data() - stem.data()));
        if (to_ascii_lower(stem).ends_with(".pdf")) stem.remove_suffix(4);
        if (!is_valid_stem(stem)) return fail(fmt::format("Tên tệp dòng {} không hợp lệ.", row));
        const std::string name = std::string(stem) + ".pdf";
        if (name.size() > max_name_units) return fail(fmt::format("Tên tệp dòng {} quá dài.", row));
        const std::string key = to_lower(name);
        if (!seen.insert(key).second) return fail(fmt::format("Tên tệp bị trùng ở dòng {}: {}.", row, name));
        if (existing.contains(key)) return fail(fmt::format("Đã có tệp {} trong thư mục lưu.", name));
        if (!folder.empty() && to_utf16((folder / name).string()).size() > max_path_units)
            return fail(fmt::format("Đường dẫn lưu của tệp dòng {} quá dài.", row));
        names.push_back(name);
    }
    return names;
}

}  // namespace lumora::pdf_ops
