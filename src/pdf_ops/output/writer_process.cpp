#include "pdf_ops/output/writer_process.h"

#include <unistd.h>

#include <chrono>
#include <exception>

#include "pdf_ops/output/job_bytes.h"
#include "platform/confinement.h"
#include "platform/helper_pipes.h"
#include "platform/helper_process.h"

// Between the two processes go lengths (u64) and as many bytes. In: the job. Out: pieces of the
// file, an empty one, then the message of the error and its causes, or an empty message.
namespace lumora::pdf_ops {
namespace {

constexpr const char* writer_switch = "--orvi-pdf-writer";
constexpr std::uint64_t max_memory = 3ULL << 30;
constexpr std::uint64_t max_piece = 64 << 20;

void write_piece(std::string_view piece) {
    std::uint64_t size = piece.size();
    if (!write_output(bytes_of(size)) || !write_output(bytes_of(piece))) _exit(1);  // nobody waits
}

Result<> run_job() {
    std::uint64_t size = 0;
    if (!read_input(bytes_of(size)).value_or(false)) return fail("Thiếu yêu cầu ghi PDF");
    std::string bytes(size, '\0');
    if (!read_input(bytes_of(bytes)).value_or(false)) return fail("Thiếu yêu cầu ghi PDF");
    TRY(confine_process(max_memory));
    TRY(exit_when_output_closes());
    const OutputJob job = TRY(decode_job(bytes));
    return assemble_pdf(job, [](std::string_view piece) {
        if (!piece.empty()) write_piece(piece);
    });
}

}  // namespace

void serve_as_pdf_writer(int argc, char** argv) {
    if (argc != 2 || std::string_view(argv[1]) != writer_switch) return;
    Result<> result;
    try {
        result = run_job();
    } catch (const std::exception& error) {
        result = fail("Không thể tạo tệp PDF", Error(error.what()));
    }
    write_piece({});
    write_piece(result ? "" : result.error().message);
    if (!result) {
        for (const std::string& cause : result.error().causes) write_piece(cause);
        write_piece({});
    }
    _exit(0);
}

Result<> assemble_pdf_apart(const OutputJob& job, const std::function<Result<>()>& go_on,
                            const WritePiece& write) {
    HelperProcess process = TRY(HelperProcess::start(writer_switch));
    std::string bytes = encode_job(job);
    std::uint64_t size = bytes.size();
    TRY(process.send(bytes_of(size)));
    TRY(process.send(bytes_of(bytes)));

    using Clock = std::chrono::steady_clock;
    const auto deadline = Clock::now() + std::chrono::minutes(2) + job.slots.size() * std::chrono::seconds(2);
    const auto read_piece = [&]() -> Result<std::string> {
        do TRY(go_on());
        while (Clock::now() < deadline &&
               !process.wait_for_output(Clock::now() + std::chrono::milliseconds(100)));
        std::uint64_t length = 0;
        const auto broken = [] { return fail("Bộ ghi PDF vượt thời gian hoặc dừng đột ngột"); };
        if (!process.receive(bytes_of(length), deadline) || length > max_piece) return broken();
        std::string piece(length, '\0');
        if (!process.receive(bytes_of(piece), deadline)) return broken();
        return piece;
    };
    for (std::string piece = TRY(read_piece()); !piece.empty(); piece = TRY(read_piece())) TRY(write(piece));
    Error error(TRY(read_piece()));
    if (error.message.empty()) return {};
    for (std::string cause = TRY(read_piece()); !cause.empty() && error.causes.size() < 20;
         cause = TRY(read_piece()))
        error.causes.push_back(std::move(cause));
    return std::unexpected(std::move(error));
}

}  // namespace lumora::pdf_ops
