#include "automation/command_line/light_command.h"

#include <algorithm>

#include "automation/command_line/console.h"
#include "automation/command_line/editor_start.h"
#include "automation/command_line/merging.h"
#include "automation/command_line/progress.h"
#include "automation/command_line/run_command.h"
#include "pdf_ops/joining/join_files.h"
#include "pdf_ops/joining/writer_channel.h"
#include "store/pdf_source.h"

namespace lumora::cli {
namespace {

Result<> join(const PdfMerge& command, const std::vector<std::filesystem::path>& files) {
    TRY(check_interrupt());
    // First, while there is a single thread.
    HelperProcess writer =
        TRY(pdf_ops::start_joining(files, command.a4 ? PageFitMode::FitA4Auto : PageFitMode::KeepOriginal));
    std::optional<Working> working("Đang ghép");
    const auto written = TRY(pdf_ops::save_pdf(
        [&](const WritePiece& write) {
            return pdf_ops::receive_pdf(writer, pdf_ops::max_output_pages, check_interrupt, write);
        },
        command.out));
    working.reset();
    finish_merging(command, written);
    return {};
}

}  // namespace

std::optional<int> run_light_command(std::span<const std::string> arguments) {
    const auto parsed = parse_command_line(arguments);
    const Cli* cli = std::get_if<Cli>(&parsed);
    if (!cli) return std::nullopt;
    const Command command = cli->command.value_or(Gui{});
    if (const Gui* gui = std::get_if<Gui>(&command))
        return run_command([&] { return start_editor(*cli, *gui); });
    const Pdf* pdf = std::get_if<Pdf>(&command);
    const PdfMerge* merge = pdf ? std::get_if<PdfMerge>(pdf) : nullptr;
    if (!merge) return std::nullopt;
    const auto files = find_files_to_merge(*merge);
    // Pictures take all the formats that they come in.
    if (files && !std::ranges::all_of(*files, is_pdf_source)) return std::nullopt;
    return run_command([&]() -> Result<> { return join(*merge, TRY(files)); });
}

}  // namespace lumora::cli
