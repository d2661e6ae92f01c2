#include "pdf_ops/compress/confined_compression.h"

#include <unistd.h>

#include <chrono>
#include <cstring>
#include <exception>
#include <optional>
#include <span>

#include "platform/confinement.h"
#include "platform/helper_pipes.h"
#include "platform/helper_process.h"

namespace lumora::pdf_ops {
namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* compressor_switch = "--orvi-pdf-compressor";
constexpr std::uint64_t max_memory = 4ULL << 30;

// Nothing heard for so long: the helper hangs. A picture takes seconds at most.
constexpr auto longest_silence = std::chrono::seconds(90);
constexpr const char* cancelled = "Đã hủy nén PDF.";
constexpr auto glance = std::chrono::milliseconds(100);

struct Order {
    std::uint64_t size = 0;  // of the PDF that follows
    ImageRecompression settings;
    bool only_check = false;
};

// Progress is followed by a fraction, the others by a size and so many bytes.
enum class Answer : std::uint8_t { Progress, Smaller, Unchanged, Failed };

// Without a reader the process has no purpose left.
void answer(std::span<const std::uint8_t> bytes) {
    if (!write_output(bytes)) _exit(1);
}

void answer(Answer kind, std::string_view content) {
    std::uint64_t size = content.size();
    answer(bytes_of(kind));
    answer(bytes_of(size));
    answer(bytes_of(content));
}

bool serve() {
    Order order;
    if (!read_input(bytes_of(order)).value_or(false) || !confine_process(max_memory) ||
        !exit_when_output_closes())
        return false;
    std::string pdf(order.size, '\0');
    if (!read_input(bytes_of(pdf)).value_or(false)) return false;
    if (order.only_check) {
        const auto good = check_compressible(pdf);
        answer(good ? Answer::Unchanged : Answer::Failed, good ? "" : good.error().with_causes());
        return true;
    }
    const std::atomic<bool> never = false;  // whoever cancels ends the process
    const auto small = shrink_pdf(pdf, order.settings, never, [](float done) {
        Answer kind = Answer::Progress;
        answer(bytes_of(kind));
        answer(bytes_of(done));
    });
    if (!small)
        answer(Answer::Failed, small.error().with_causes());
    else if (small->size() < pdf.size())
        answer(Answer::Smaller, *small);
    else
        answer(Answer::Unchanged, {});
    return true;
}

// Looks now and then whether the user still wants it.
Result<Answer> next_answer(HelperProcess& helper, const std::atomic<bool>& cancel) {
    const auto limit = Clock::now() + longest_silence;
    while (!cancel && Clock::now() < limit && !helper.wait_for_output(Clock::now() + glance)) {
    }
    if (cancel) return fail(cancelled);
    Answer kind{};
    if (const auto received = helper.receive(bytes_of(kind), Clock::now()); !received)
        return fail("Không thể nén PDF", received.error());
    return kind;
}

// The smaller PDF; nothing when it stays as it is.
Result<std::optional<std::string>> run_helper(Order order, std::string_view pdf,
                                              const std::atomic<bool>& cancel,
                                              const CompressionProgress& progress) {
    HelperProcess helper = TRY(HelperProcess::start(compressor_switch));
    TRY(helper.send(bytes_of(order)));
    constexpr std::size_t piece = 4 << 20;
    for (std::string_view left = pdf; !left.empty(); left.remove_prefix(std::min(piece, left.size()))) {
        if (cancel) return fail(cancelled);
        if (auto sent = helper.send(bytes_of(left.substr(0, piece))); !sent)
            return fail("Không thể nén PDF", sent.error());
    }
    while (true) {
        const Answer kind = TRY(next_answer(helper, cancel));
        const auto limit = Clock::now() + longest_silence;
        if (kind == Answer::Progress) {
            float done = 0;
            TRY(helper.receive(bytes_of(done), limit));
            if (progress) progress(done);
            continue;
        }
        std::uint64_t size = 0;
        TRY(helper.receive(bytes_of(size), limit));
        if (size > std::max<std::uint64_t>(pdf.size(), 65536)) return fail("Không thể nén PDF");
        std::string content(size, '\0');
        TRY(helper.receive(bytes_of(content), limit));
        if (kind == Answer::Failed) return fail(std::move(content));
        if (kind != Answer::Smaller) return std::nullopt;
        return content;
    }
}

}  // namespace

Result<std::string> shrink_pdf_confined(std::string_view pdf, const ImageRecompression& settings,
                                        const std::atomic<bool>& cancel,
                                        const CompressionProgress& progress) {
    auto smaller = TRY(run_helper({pdf.size(), settings}, pdf, cancel, progress));
    return smaller ? std::move(*smaller) : std::string(pdf);
}

Result<> check_compressible_confined(std::string_view pdf, const std::atomic<bool>& cancel) {
    TRY(run_helper({pdf.size(), {}, true}, pdf, cancel, {}));
    return {};
}

void serve_as_pdf_compressor(int argc, char** argv) {
    if (argc < 2 || std::strcmp(argv[1], compressor_switch) != 0) return;
    bool served = false;
    try {
        served = serve();
    } catch (const std::exception&) {  // memory ran out
    }
    _exit(served ? 0 : 1);
}

}  // namespace lumora::pdf_ops
