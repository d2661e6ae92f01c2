#include "render/pdf_worker.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstdio>
#include <exception>
#include <string_view>
#include <vector>

#include "platform/confinement.h"
#include "platform/helper_pipes.h"
#include "platform/memory.h"
#include "render/pdf_operations.h"
#include "render/pdf_protocol.h"
#include "render/pdfium.h"

namespace lumora {
namespace {

constexpr std::uint64_t max_worker_memory = 1'610'612'736;  // 1.5 GiB

// Puts the memory itself into the pipe, four times as fast as a copy of it. The bytes must
// stay as they are until the reader has them.
Result<> lend_output(std::span<const std::uint8_t> bytes) {
    while (!bytes.empty()) {
        const iovec memory{const_cast<std::uint8_t*>(bytes.data()), bytes.size()};
        const ssize_t count = vmsplice(STDOUT_FILENO, &memory, 1, 0);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return write_output(bytes);  // the output may be something else than a pipe
        bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return {};
}

// The byte comes when the starter has the process in hand. Nothing of a PDF is touched
// before the rights are gone.
Result<Pdfium> prepare() {
    std::uint8_t launch = 0;
    if (!TRY(read_input({&launch, 1})) || launch != pdf_launch_byte)
        return fail("Thiếu tín hiệu khởi chạy bộ giải mã PDF");
    keep_freed_memory(256 << 20);
    TRY(confine_process(max_worker_memory));
    TRY(exit_when_output_closes());
    return load_pdfium_library();
}

Result<> run_pdf_worker_daemon() {
    const Pdfium pdfium = TRY(prepare());
    Result<PdfAnswer> answer;
    const auto write = [&](std::span<const std::uint8_t> bytes) {
        const RgbImage* image = answer ? std::get_if<RgbImage>(&*answer) : nullptr;
        return image && bytes.data() == image->data() ? lend_output(bytes) : write_output(bytes);
    };
    // The next request says that the last answer was read: only then may its memory go.
    while (const std::optional<PdfJob> job = TRY(read_pdf_request(read_input))) {
        answer = PdfAnswer();
        answer = run_pdf_request(pdfium, job->path, job->request);
        TRY(write_pdf_reply(answer, job->request.kind, write));
    }
    pdfium.FPDF_DestroyLibrary();
    return {};
}

template <typename T>
Result<T> parse_number(std::string_view text, const char* failure) {
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc() && end == text.data() + text.size()) return value;
    return fail(failure);
}

// FILE | FILE classify | FILE extract-text PAGE | FILE PAGE DPI
Result<PdfWorkerRequest> parse_arguments(const std::vector<std::string_view>& arguments) {
    using Kind = PdfWorkerRequest::Kind;
    constexpr const char* bad_page = "Chỉ số trang không hợp lệ";
    if (arguments.size() == 1) return PdfWorkerRequest{.kind = Kind::PageCount};
    if (arguments.size() == 2 && arguments[1] == "classify") return PdfWorkerRequest{.kind = Kind::Classify};
    if (arguments.size() != 3) return fail("Yêu cầu xử lý PDF không hợp lệ");
    if (arguments[1] == "extract-text")
        return PdfWorkerRequest{.kind = Kind::PageText,
                                .page = TRY(parse_number<std::uint32_t>(arguments[2], bad_page))};
    return PdfWorkerRequest{.kind = Kind::RenderPage,
                            .page = TRY(parse_number<std::uint32_t>(arguments[1], bad_page)),
                            .dpi = TRY(parse_number<float>(arguments[2], "DPI không hợp lệ"))};
}

Result<> run_pdf_worker_once(const std::vector<std::string_view>& arguments) {
    const Pdfium pdfium = TRY(prepare());
    const PdfWorkerRequest request = TRY(parse_arguments(arguments));
    const PdfAnswer answer = TRY(run_pdf_request(pdfium, arguments[0], request));
    TRY(write_pdf_payload(answer, request.kind, write_output));
    pdfium.FPDF_DestroyLibrary();
    return {};
}

}  // namespace

void serve_as_pdf_worker(int argc, char** argv) {
    const std::string_view role = argc > 1 ? argv[1] : "";
    if (role != pdf_daemon_switch && role != pdf_once_switch) return;
    Result<> result;
    try {
        result = role == pdf_daemon_switch ? run_pdf_worker_daemon()
                                           : run_pdf_worker_once({argv + 2, argv + argc});
    } catch (const std::exception& error) {
        // Memory ran out, perhaps in the middle of PDFium, which can't give back what it held.
        result = fail(error.what());
    }
    if (!result) fmt::print(stderr, "Error: {}\n", result.error().with_causes());
    // The rest of the program was never started and has nothing to clean up.
    _exit(result ? 0 : 1);
}

}  // namespace lumora
