#include "pdf_ops/joining/writer_channel.h"

#include <unistd.h>

#include <chrono>
#include <exception>
#include <string_view>

#include "platform/confinement.h"
#include "platform/helper_pipes.h"
#include "store/page_bytes.h"

// Lengths (u64) and as many bytes go to the other side: pieces of the file, an empty one, then how it ended.
namespace lumora::pdf_ops {

constexpr std::uint64_t max_writer_memory = 3ULL << 30;
constexpr std::uint64_t max_piece = 64 << 20;

struct Outcome {
    std::vector<std::string> failure;  // the message and its causes; empty: none
    WrittenPdf written;
};

// Not in a namespace without a name: the archives would not find them there.
template <typename Archive>
static void fields(Archive& a, WrittenPdf& v) {
    auto& [pages, notes] = v;
    a(pages, notes);
}
template <typename Archive>
static void fields(Archive& a, Outcome& v) {
    auto& [failure, written] = v;
    a(failure, written);
}

static void send_piece(std::string_view piece) {
    std::uint64_t size = piece.size();
    if (!write_output(bytes_of(size)) || !write_output(bytes_of(piece))) _exit(1);  // nobody waits
}

static Result<WrittenPdf> work_confined(const std::function<Result<WrittenPdf>(const WriteOutput&)>& work) {
    try {
        TRY(confine_process(max_writer_memory));
        return work([](std::string_view piece) {
            if (!piece.empty()) send_piece(piece);
        });
    } catch (const std::exception& error) {
        return fail("Không thể tạo tệp PDF", Error(error.what()));
    }
}

void write_confined(const std::function<Result<WrittenPdf>(const WriteOutput&)>& work) {
    Outcome outcome;
    if (auto written = work_confined(work)) {
        outcome.written = std::move(*written);
    } else {
        outcome.failure = std::move(written.error().causes);
        outcome.failure.insert(outcome.failure.begin(), std::move(written.error().message));
    }
    send_piece({});
    send_piece(to_bytes(outcome));
    _exit(0);
}

static Result<WrittenPdf> read_outcome(std::string_view bytes) {
    try {
        Outcome outcome = from_bytes<Outcome>(bytes);
        if (outcome.failure.empty()) return std::move(outcome.written);
        Error error(std::move(outcome.failure.front()));
        error.causes.assign(outcome.failure.begin() + 1, outcome.failure.end());
        return std::unexpected(std::move(error));
    } catch (const std::exception& error) {
        return fail("Không thể tạo tệp PDF", Error(error.what()));
    }
}

Result<WrittenPdf> receive_pdf(HelperProcess& process, std::size_t pages,
                               const std::function<Result<>()>& go_on, const WritePiece& write) {
    using Clock = std::chrono::steady_clock;
    const auto deadline = Clock::now() + std::chrono::minutes(2) + pages * std::chrono::seconds(2);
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
    return read_outcome(TRY(read_piece()));
}

}  // namespace lumora::pdf_ops
