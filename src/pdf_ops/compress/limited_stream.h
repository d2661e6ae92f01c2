#pragma once

#include <cstddef>
#include <optional>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>

// For .cpp files only.
namespace lumora::pdf_ops {

// The data of a stream behind its filters; none when it can't be decoded, or is larger than `limit`:
// a few bytes of a hostile file can stand for terabytes.
[[nodiscard]] std::optional<std::string> decode_stream(QPDFObjectHandle stream, std::size_t limit);

}  // namespace lumora::pdf_ops
