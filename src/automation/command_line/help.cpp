#include "automation/command_line/help.h"

#include <fmt/format.h>

#include <algorithm>

namespace lumora::cli {
namespace {

struct HelpRow {
    std::string name;
    std::string text;
};

std::string section(std::string_view title, const std::vector<HelpRow>& rows) {
    std::size_t width = 0;
    for (const HelpRow& row : rows) width = std::max(width, row.name.size());  // names are ASCII
    std::string text = fmt::format("\n{}:\n", title);
    for (const HelpRow& row : rows) text += fmt::format("  {:<{}}  {}\n", row.name, width, row.text);
    return text;
}

bool is_list(const Argument& argument) {
    return std::holds_alternative<std::vector<std::filesystem::path>*>(argument.target);
}

}  // namespace

std::string argument_name(const Argument& argument) {
    if (argument.value_name.empty()) return std::string(argument.option);
    if (!argument.option.empty()) return fmt::format("{} <{}>", argument.option, argument.value_name);
    if (argument.required) return fmt::format("<{}>", argument.value_name);
    return fmt::format("[{}]{}", argument.value_name, is_list(argument) ? "..." : "");
}

std::string usage_text(std::span<const CommandGrammar* const> commands) {
    std::string text = "Cách dùng:";
    for (const CommandGrammar* command : commands) text += fmt::format(" {}", command->name);
    const CommandGrammar& command = *commands.back();
    text += " [TÙY CHỌN]";
    for (const bool options : {true, false})
        for (const Argument& argument : command.arguments)
            if (argument.option.empty() != options && (argument.required || !options))
                text += fmt::format(" {}", argument_name(argument));
    if (!command.commands.empty()) text += command.arguments.empty() ? " <LỆNH>" : " [LỆNH]";
    return text;
}

std::string help_text(std::span<const CommandGrammar* const> commands) {
    const CommandGrammar& command = *commands.back();
    std::string text = fmt::format("{}\n\n{}\n", command.description, usage_text(commands));

    std::vector<HelpRow> rows;
    for (const CommandGrammar& child : command.commands)
        rows.push_back({std::string(child.name), std::string(child.description)});
    if (!rows.empty()) {
        rows.push_back({"help", "In hướng dẫn này hoặc hướng dẫn của một lệnh"});
        text += section("Các lệnh", rows);
    }
    rows.clear();
    for (const Argument& argument : command.arguments)
        if (argument.option.empty()) rows.push_back({argument_name(argument), std::string(argument.help)});
    if (!rows.empty()) text += section("Tham số", rows);

    rows.clear();
    for (const Argument& argument : command.arguments) {
        if (argument.option.empty()) continue;
        const std::string letter = argument.letter ? fmt::format("-{}, ", argument.letter) : "    ";
        const std::string initial =
            argument.default_text.empty() ? "" : fmt::format(" [mặc định: {}]", argument.default_text);
        rows.push_back({letter + argument_name(argument), std::string(argument.help) + initial});
    }
    rows.push_back({"-h, --help", "In hướng dẫn"});
    if (commands.size() == 1) rows.push_back({"-V, --version", "In phiên bản"});
    return text + section("Tùy chọn", rows);
}

}  // namespace lumora::cli
