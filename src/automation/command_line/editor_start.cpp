#include "automation/command_line/editor_start.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "automation/handoff/file_request.h"
#include "platform/become_program.h"

namespace lumora::cli {
namespace {

Result<> run_editor_program(std::vector<std::string> arguments) {
    return fail("Không mở được giao diện đồ họa", become_program("lumora_editor", std::move(arguments)));
}

}  // namespace

Result<> start_editor(const Cli& cli, const Gui& command) {
    const std::string action = cli.explorer_action.value_or("open");
    TRY(automation::parse_explorer_action(action));
    std::vector<std::string> arguments{"--explorer-action", action};
    if (command.file && std::ranges::find(cli.files, *command.file) == cli.files.end())
        arguments.push_back(command.file->string());
    for (const auto& file : cli.files) arguments.push_back(file.string());
    return run_editor_program(std::move(arguments));
}

Result<> watch_with_tray(const Watch& command) {
    return run_editor_program({"--watch-tray", "watch", "--preset=" + command.preset,
                               "--out=" + command.out.string(), "--filter=" + command.filter,
                               "--suffix=" + command.suffix, "--", command.watch_dir.string()});
}

}  // namespace lumora::cli
