#define FMT_HEADER_ONLY
#include <fmt/format.h>

// Makes the two functions that all formatting ends in part of this program. The library that has them would
// bring the one of C++ along, and loading both takes a tenth of the time in which two letters are joined.
namespace lumora {

std::string (*format_text)(fmt::string_view, fmt::format_args) = &fmt::vformat;
void (*print_text)(std::FILE*, fmt::string_view, fmt::format_args) = &fmt::vprint;

}  // namespace lumora
