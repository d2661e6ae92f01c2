#include "pdf_ops/output/writer_process.h"

#include "pdf_ops/output/job_bytes.h"
#include "platform/confinement.h"
#include "platform/helper_pipes.h"

// The job goes in as its length (u64) and as many bytes.
namespace lumora::pdf_ops {
namespace {

constexpr const char* writer_switch = "--orvi-pdf-writer";

Result<std::string> read_job() {
    std::uint64_t size = 0;
    if (!read_input(bytes_of(size)).value_or(false)) return fail("Thiếu yêu cầu ghi PDF");
    std::string bytes(size, '\0');
    if (!read_input(bytes_of(bytes)).value_or(false)) return fail("Thiếu yêu cầu ghi PDF");
    return bytes;
}

}  // namespace

void serve_as_pdf_writer(int argc, char** argv) {
    if (argc != 2 || std::string_view(argv[1]) != writer_switch) return;
    const auto bytes = read_job();
    write_confined([&](const WriteOutput& write) -> Result<WrittenPdf> {
        TRY(exit_when_output_closes());
        const OutputJob job = TRY(decode_job(TRY(bytes)));
        return assemble_pdf(job, write);
    });
}

Result<WrittenPdf> assemble_pdf_apart(const OutputJob& job, const std::function<Result<>()>& go_on,
                                      const WritePiece& write) {
    HelperProcess process = TRY(HelperProcess::start(writer_switch));
    std::string bytes = encode_job(job);
    std::uint64_t size = bytes.size();
    TRY(process.send(bytes_of(size)));
    TRY(process.send(bytes_of(bytes)));
    return receive_pdf(process, job.slots.size(), go_on, write);
}

Result<std::string> assemble_pdf_apart(const OutputJob& job, const Task& task) {
    std::string bytes;
    TRY(assemble_pdf_apart(
        job, [&] { return task.go_on(); },
        [&](std::string_view piece) -> Result<> {
            bytes += piece;
            return {};
        }));
    return bytes;
}

}  // namespace lumora::pdf_ops
