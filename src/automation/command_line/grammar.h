#pragma once

#include <functional>
#include <string_view>
#include <variant>
#include <vector>

#include "automation/command_line/command_line.h"

// The command line as data. The parser and the help read the same tables.
namespace lumora::cli {

// Where a value goes; its type says what the user may type. Lists take one or more words,
// a bool is an option without a value.
using Target = std::variant<std::filesystem::path*, std::optional<std::filesystem::path>*,
                            std::vector<std::filesystem::path>*, std::string*, std::optional<std::string>*,
                            float*, std::uint64_t*, bool*>;

struct Argument {
    std::string_view option;  // "--out"; empty for a bare word, which is told by its place
    char letter = 0;          // 'o' for -o
    std::string_view value_name;
    Target target;
    bool required = false;
    std::string_view default_text;  // read like typed text
    std::string_view help;
};

struct CommandGrammar {
    std::string_view name;
    std::string_view description;
    std::vector<Argument> arguments;
    std::vector<CommandGrammar> commands;
    std::function<void()> choose;  // puts the filled record into the result
};

// The records that the arguments of all commands are read into, before one is chosen.
struct Records {
    Gui gui;
    Ocr ocr;
    Deskew deskew;
    Destripe destripe;
    Table table;
    PdfMerge merge;
    PdfClean clean;
    PdfSplit split;
    PdfRunPreset run_preset;
    Watch watch;
};

inline constexpr std::string_view program_name = "lumora_ocr";

// Refers to both arguments, which must outlive it.
[[nodiscard]] CommandGrammar build_cli_grammar(Cli& cli, Records& records);

}  // namespace lumora::cli
