#include "pdf_ops/joining/content_scan.h"

#include <algorithm>

namespace lumora::pdf_ops {
namespace {

constexpr std::string_view white("\0\t\n\f\r ", 6), delimiters("()<>[]{}/%"),
    ends_of_words("\0\t\n\f\r ()<>[]{}/%", 16);

int hex_digit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

std::string decode_name(std::string_view word) {
    std::string name = "/";
    for (std::size_t i = 0; i < word.size(); ++i) {
        const bool coded = word[i] == '#' && i + 2 < word.size();
        const int high = coded ? hex_digit(word[i + 1]) : -1, low = coded ? hex_digit(word[i + 2]) : -1;
        if (high >= 0 && low >= 0) {
            name += static_cast<char>(high * 16 + low);
            i += 2;
        } else {
            name += word[i];
        }
    }
    return name;
}

std::size_t end_of_word(std::string_view content, std::size_t at) {
    return std::min(content.find_first_of(ends_of_words, at), content.size());
}

// `at` is behind the opening bracket.
std::size_t end_of_string(std::string_view content, std::size_t at) {
    for (int depth = 1; at < content.size() && depth > 0; ++at) {
        if (content[at] == '\\')
            ++at;
        else if (content[at] == '(')
            ++depth;
        else if (content[at] == ')')
            --depth;
    }
    return std::min(at, content.size());
}

// The pixels of an inline picture may hold anything, "EI" included: the true end stands between
// white space, with text behind it.
std::size_t end_of_inline_picture(std::string_view content, std::size_t at) {
    const auto is_white = [&](std::size_t i) { return i >= content.size() || white.contains(content[i]); };
    while ((at = content.find("EI", at)) != content.npos) {
        const std::string_view behind = content.substr(std::min(at + 2, content.size())).substr(0, 12);
        const bool text = std::ranges::all_of(
            behind, [](char c) { return white.substr(1).contains(c) || (c >= ' ' && c <= '~'); });
        if (is_white(at - 1) && is_white(at + 2) && text) return at + 2;
        at += 2;
    }
    return content.size();
}

}  // namespace

void scan_content(std::string_view content, ContentUse& use) {
    for (std::size_t at = 0; at < content.size();) {
        const char c = content[at];
        if (c == '(') {
            at = end_of_string(content, at + 1);
        } else if (c == '%') {
            at = std::min(content.find_first_of("\r\n", at), content.size());
        } else if (c == '/') {
            const std::size_t end = end_of_word(content, ++at);
            use.names.insert(decode_name(content.substr(at, end - at)));
            at = end;
        } else if (white.contains(c) || delimiters.contains(c)) {
            ++at;
        } else {
            const std::size_t end = end_of_word(content, at);
            const std::string_view word = content.substr(at, end - at);
            at = end;
            if (word == "q") {
                ++use.open_saves;
            } else if (word == "Q") {
                use.extra_restores = std::max(use.extra_restores, -(--use.open_saves));
            } else if (word == "ID") {
                at = end_of_inline_picture(content, at);
            }
        }
    }
}

}  // namespace lumora::pdf_ops
