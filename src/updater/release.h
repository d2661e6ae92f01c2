#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "updater/public_key.h"

namespace lumora::updater {

struct ReleaseVersion {
    std::uint64_t major = 0, minor = 0, patch = 0;
    auto operator<=>(const ReleaseVersion&) const = default;
};

// "0.3.5", "v0.3.5".
[[nodiscard]] std::optional<ReleaseVersion> parse_release_version(std::string_view text);

// Gives the address without white space around it. Only HTTPS will do, and no user name.
[[nodiscard]] Result<std::string> parse_update_url(std::string_view text);

// A newer version, as its maker offers it.
struct RemoteRelease {
    std::string version;
    std::string notes;  // what is new, to show to the user
    std::uint64_t archive_size_bytes = 0;
    std::string archive_sha256;  // in lower case
    std::string download_url;
    bool force_update = false;
};

inline constexpr std::uint64_t max_reply_bytes = 128 * 1024;
inline constexpr std::uint64_t max_archive_bytes = 250 * 1024 * 1024;

// Reads the answer of the update service; nothing when it offers none. Believes no word of a release
// that is not signed with `key`, and refuses one that is not newer than `current_version`.
[[nodiscard]] Result<std::optional<RemoteRelease>> read_latest_release(std::string_view reply,
                                                                       const PublicKey& key,
                                                                       std::string_view current_version);

}  // namespace lumora::updater
