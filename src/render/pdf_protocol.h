#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>

#include "base/result.h"
#include "render/pdf_request.h"

// The bytes between the editor and a worker process. All numbers are little-endian.
//
//   launch    1 byte: 1
//   request   code (kind + 1; 0 ends the worker), path length in UTF-16 units (u32),
//             the units, the fields of the kind (u32 page, u32 count, f32 dpi)
//   reply     status (0 is success), payload length (u32), payload
//
// The worker reads files that may be hostile, so nothing that it answers is believed
// before it was checked.
namespace lumora {

inline constexpr std::uint8_t pdf_launch_byte = 1;
inline constexpr std::uint8_t pdf_shutdown_code = 0;

// Fills the whole span; false when the input ended before its first byte.
using ReadBytes = std::function<Result<bool>(std::span<std::uint8_t>)>;
using WriteBytes = std::function<Result<>(std::span<const std::uint8_t>)>;

struct PdfJob {
    std::filesystem::path path;
    PdfWorkerRequest request;
};

// Any Linux path passes: a byte that is not UTF-8 travels as the lone surrogate 0xDC00 + byte.
[[nodiscard]] Result<std::string> encode_pdf_request(const PdfJob& job);

// Nothing when the input ended or the code is 0. An error ends the worker.
[[nodiscard]] Result<std::optional<PdfJob>> read_pdf_request(const ReadBytes& read);

// The bare payload, as the worker's one-request mode prints it. Text beyond the limit of its
// kind is refused before anything is written.
[[nodiscard]] Result<> write_pdf_payload(const PdfAnswer& answer, PdfWorkerRequest::Kind kind,
                                         const WriteBytes& write);

// The payload in a reply frame; a failure, too long text included, becomes an error reply.
[[nodiscard]] Result<> write_pdf_reply(const Result<PdfAnswer>& answer, PdfWorkerRequest::Kind kind,
                                       const WriteBytes& write);

// What the worker said: its answer, or why the reading failed.
struct PdfReply {
    Result<PdfAnswer> answer;
};

// An error means that the worker broke the protocol and must go.
[[nodiscard]] Result<PdfReply> read_pdf_reply(const ReadBytes& read, PdfWorkerRequest::Kind kind);

}  // namespace lumora
