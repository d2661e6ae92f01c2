#include "words/pattern.h"

#include <cstdlib>

#include "base/log.h"
#include "base/text.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

namespace lumora {
namespace {

const pcre2_code* code_of(const std::shared_ptr<const void>& code) {
    return static_cast<const pcre2_code*>(code.get());
}

// Text that is not UTF-8 matches nothing.
std::optional<Pattern::Match> match_from(const pcre2_code* code, std::string_view text, std::size_t start) {
    thread_local const std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> data(
        pcre2_match_data_create(32, nullptr), pcre2_match_data_free);
    const int count = pcre2_match(code, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), start, 0,
                                  data.get(), nullptr);
    if (count <= 0) return std::nullopt;
    const PCRE2_SIZE* offsets = pcre2_get_ovector_pointer(data.get());
    std::uint32_t groups = 0;
    pcre2_pattern_info(code, PCRE2_INFO_CAPTURECOUNT, &groups);
    Pattern::Match match(groups + 1);
    for (std::size_t i = 0; i < static_cast<std::size_t>(count) && i < match.size(); ++i)
        if (offsets[2 * i] != PCRE2_UNSET)
            match[i] = text.substr(offsets[2 * i], offsets[2 * i + 1] - offsets[2 * i]);
    return match;
}

}  // namespace

Pattern::Pattern(std::string_view expression) {
    int error = 0;
    PCRE2_SIZE offset = 0;
    pcre2_code* code = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(expression.data()), expression.size(),
                                     PCRE2_UTF | PCRE2_UCP, &error, &offset, nullptr);
    if (!code) {
        log(LogLevel::Error, "lumora_ocr::words", "invalid pattern: " + std::string(expression));
        std::abort();
    }
    pcre2_jit_compile(code, PCRE2_JIT_COMPLETE);  // without it matching is slower, no more
    code_ = std::shared_ptr<const void>(
        code, [](const void* p) { pcre2_code_free(static_cast<pcre2_code*>(const_cast<void*>(p))); });
}

std::optional<Pattern::Match> Pattern::find(std::string_view text, std::size_t start) const {
    return match_from(code_of(code_), text, start);
}

std::string Pattern::replace(std::string_view text,
                             const std::function<std::optional<std::string>(const Match&)>& change) const {
    std::string result;
    std::size_t done = 0, start = 0;
    while (start <= text.size()) {
        const auto match = match_from(code_of(code_), text, start);
        if (!match) break;
        const auto begin = static_cast<std::size_t>((*match)[0].data() - text.data());
        const std::size_t end = begin + (*match)[0].size();
        if (const auto replacement = change(*match)) {
            result += text.substr(done, begin - done);
            result += *replacement;
            done = end;
        }
        start = end;
        if (end == begin && start < text.size())
            (void)next_character(text, start);
        else if (end == begin)
            break;
    }
    result += text.substr(done);
    return result;
}

}  // namespace lumora
