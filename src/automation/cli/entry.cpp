#include "automation/cli/entry.h"

#include <algorithm>

#include "automation/cli/image_commands.h"
#include "automation/cli/ocr_command.h"
#include "automation/cli/pdf_commands.h"
#include "automation/cli/watch_command.h"
#include "automation/command_line/command_line.h"
#include "automation/command_line/console.h"
#include "automation/command_line/editor_start.h"
#include "automation/command_line/run_command.h"
#include "base/log.h"

namespace lumora::cli {
namespace {

struct Run {
    const Cli& cli;

    Result<> operator()(const Ocr& command) const { return run_ocr(command); }
    Result<> operator()(const Deskew& command) const { return run_deskew(command); }
    Result<> operator()(const Destripe& command) const { return run_destripe(command); }
    Result<> operator()(const Table& command) const { return run_table(command); }
    Result<> operator()(const Pdf& command) const { return run_pdf(command); }
    Result<> operator()(const Watch& command) const {
        return command.tray && !command.once ? watch_with_tray(command) : run_watch(command);
    }
    Result<> operator()(const Gui& command) const { return start_editor(cli, command); }
};

}  // namespace

int run_program(int argc, char** argv) {
    set_up_logging();
    const std::vector<std::string> arguments(argv + std::min(argc, 1), argv + argc);
    const auto parsed = parse_command_line(arguments);
    if (const auto* answer = std::get_if<Answer>(&parsed)) {
        print_text(answer->status == 0 ? stdout : stderr, answer->text);
        return answer->status;
    }
    const Cli& cli = std::get<Cli>(parsed);
    return run_command([&] { return std::visit(Run{cli}, cli.command.value_or(Gui{})); });
}

}  // namespace lumora::cli
