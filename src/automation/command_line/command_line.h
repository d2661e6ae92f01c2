#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

// What the user typed, as plain records: one for each command. Fields without a value got
// the default that the help shows.
namespace lumora::cli {

struct Gui {
    std::optional<std::filesystem::path> file;
};

struct Ocr {
    std::filesystem::path input;
    std::filesystem::path out;
    std::string format;
    float dpi = 0;
    bool no_destripe = false;
    bool no_deskew = false;
    bool no_tables = false;
    bool no_remove_seal = false;
    float confidence = 0;
};

struct Deskew {
    std::filesystem::path input;
    std::filesystem::path out;
};

struct Destripe {
    std::filesystem::path input;
    std::filesystem::path out;
};

struct Table {
    std::filesystem::path input;
    std::filesystem::path out;
};

struct PdfMerge {
    std::vector<std::filesystem::path> inputs;
    std::filesystem::path out;
    bool a4 = false;
    std::string filter;
};

struct PdfClean {
    std::filesystem::path input;
    std::filesystem::path out;
    bool trim = false;
    bool a4 = false;
    float blank_sensitivity = 0;
    bool redact = false;
};

struct PdfSplit {
    std::filesystem::path input;
    std::filesystem::path out_dir;
    std::optional<std::string> pages;
    bool by_blank = false;
};

struct PdfRunPreset {
    std::string preset;
    std::vector<std::filesystem::path> inputs;
    std::filesystem::path out_dir;
    std::string filter;
    std::string suffix;
    std::uint64_t workers = 0;
};

using Pdf = std::variant<PdfMerge, PdfClean, PdfSplit, PdfRunPreset>;

struct Watch {
    std::filesystem::path watch_dir;
    std::string preset;
    std::filesystem::path out;
    std::string filter;
    std::string suffix;
    bool tray = false;
    bool once = false;
};

using Command = std::variant<Gui, Ocr, Deskew, Destripe, Table, Pdf, Watch>;

struct Cli {
    std::vector<std::filesystem::path> files;
    std::optional<std::string> explorer_action;
    std::optional<Command> command;
};

// Ends the program at once: help and version for standard output with status 0, usage
// errors for standard error with status 2.
struct Answer {
    std::string text;
    int status = 0;
};

// `arguments` are those behind the program's name.
[[nodiscard]] std::variant<Cli, Answer> parse_command_line(std::span<const std::string> arguments);

}  // namespace lumora::cli
