#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace lumora::updater {

struct ByteRange {
    std::uint64_t first = 0, last = 0;  // both are part of it
};

struct HttpRequest {
    std::string url;
    std::optional<ByteRange> range;
    std::chrono::seconds patience{8};  // how long the server may be silent
    const std::atomic<bool>* cancel = nullptr;
};

// Fetches over HTTPS, also after redirections, and hands on what comes, piece by piece. `take` gives
// false to stop, which fails. Gives the status; only with 200, or 206 for a range, anything is taken.
//
// Trusts the system's certificates, or those in the file that SSL_CERT_FILE names.
[[nodiscard]] Result<long> http_get(const HttpRequest& request,
                                    const std::function<bool(std::string_view)>& take);

}  // namespace lumora::updater
