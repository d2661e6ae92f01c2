/*
 * Decides whether a reply from the update service offers a release that may be installed.
 * read_latest_release() first looks at whether there is an offer, then checks the signature over
 * it, then reads its fields, and last tests their values against the running version and the
 * limits. A failed step ends the reading, so later ones work on what passed the earlier. The
 * parsers for versions and addresses hold no state and can be called on their own.
 */
#include "updater/release.h"

#include <algorithm>

#include "base/text.h"
#include "store/strict_json.h"

namespace lumora::updater {
namespace {

Result<> check_signature(const Json& latest, const PublicKey& key) {
    // Signed is all but the signature, as compact JSON in the order in which it came.
    Json content = latest;
    // Stays empty when the field is absent; verifies() then finds nothing to decode and gives
    // false.
    std::string signature;
    if (const auto found = content.find("manifest_sig"); found != content.end()) {
        read_strictly(*found, signature);
        content.erase(found);
    }
    if (key.verifies(content.dump(), signature)) return {};
    return fail("Chữ ký Ed25519 của manifest cập nhật không hợp lệ hoặc bị giả mạo");
}

// `archive_kind` goes out by reference because RemoteRelease has no place for it, while
// validate_release() still needs it.
RemoteRelease read_release(const Json& json, std::string& archive_kind) {
    RemoteRelease release;
    StrictRecord record(json);
    record.required("version", release.version);
    record.optional("notes", release.notes);
    record.required("archive_kind", archive_kind);
    record.required("archive_size_bytes", release.archive_size_bytes);
    record.required("archive_sha256", release.archive_sha256);
    record.required("download_url", release.download_url);
    record.optional("force_update", release.force_update);
    return release;
}

// Changes `release` as well as testing it: the hash ends in lower case and the address without
// outer white space.
Result<> validate_release(RemoteRelease& release, std::string_view archive_kind,
                          std::string_view current_version) {
    const auto version = parse_release_version(release.version);
    const auto current = parse_release_version(current_version);
    if (!version || !current) return fail("Phiên bản cập nhật không đúng định dạng semver");
    if (*version <= *current) return fail("Không có phiên bản mới hơn");
    const std::string kind = to_ascii_lower(trim(archive_kind));
    if (kind != "deb") return fail("Định dạng gói cập nhật không được hỗ trợ: " + kind);
    if (release.archive_size_bytes == 0 || release.archive_size_bytes > max_archive_bytes)
        return fail("Kích thước gói cập nhật vượt giới hạn cho phép");
    release.archive_sha256 = to_ascii_lower(trim(release.archive_sha256));
    if (release.archive_sha256.size() != 64 ||
        release.archive_sha256.find_first_not_of("0123456789abcdef") != std::string::npos)
        return fail("Mã băm SHA-256 trong manifest không hợp lệ");
    release.download_url = TRY(parse_update_url(release.download_url));
    return {};
}

}  // namespace

std::optional<ReleaseVersion> parse_release_version(std::string_view text) {
    text = trim(text);
    // Drops any run of v's. For "v" or empty text the search gives npos, which min() turns into
    // the whole length.
    text.remove_prefix(std::min(text.find_first_not_of("vV"), text.size()));
    ReleaseVersion version;
    for (std::uint64_t* part : {&version.major, &version.minor, &version.patch}) {
        const std::size_t end = part == &version.patch ? text.size() : text.find('.');
        if (end == std::string_view::npos) return std::nullopt;
        const auto number = parse_unsigned(text.substr(0, end));
        if (!number) return std::nullopt;
        *part = *number;
        // After patch, end + 1 lies one past the text, and remove_prefix() must not go beyond its
        // size.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return version;
}

Result<std::string> parse_update_url(std::string_view text) {
    constexpr std::string_view scheme = "https://";
    text = trim(text);
    // As unsigned char, the bytes of UTF-8 letters are 0x80 and above and pass; signed ones would
    // be negative and count as control characters.
    if (std::ranges::any_of(text, [](unsigned char c) { return c < 0x20 || c == 0x7f || c == '|'; }))
        return fail("URL cập nhật chứa ký tự không hợp lệ");
    if (text.starts_with("http://")) return fail("Chỉ cho phép tải bản cập nhật qua HTTPS");
    if (!text.starts_with(scheme)) return fail("URL cập nhật phải dùng giao thức HTTPS");
    const std::string_view after_scheme = text.substr(scheme.size());
    const std::string_view host = after_scheme.substr(0, after_scheme.find('/'));
    if (host.empty() || host.contains('@')) return fail("Địa chỉ máy chủ cập nhật không hợp lệ");
    std::string_view port;  // with its colon
    // An IPv6 address has colons of its own, so the port is looked for after the bracket:
    // "[::1]:8443" gives ":8443".
    if (host.starts_with('[')) {
        const std::size_t end = host.find(']');
        if (end != std::string_view::npos) port = host.substr(end + 1);
        if (end == std::string_view::npos || (!port.empty() && port.front() != ':'))
            return fail("Địa chỉ IPv6 không hợp lệ");
    } else if (const std::size_t colon = host.rfind(':'); colon != std::string_view::npos) {
        port = host.substr(colon);
    }
    // A port that is not a number becomes 65536 and fails with those that are too large, as does a
    // colon with nothing after it.
    if (!port.empty() && parse_unsigned(port.substr(1)).value_or(65536) > 65535)
        return fail("Cổng kết nối không hợp lệ");
    return std::string(text);
}

Result<std::optional<RemoteRelease>> read_latest_release(std::string_view reply, const PublicKey& key,
                                                         std::string_view current_version) {
    using Answer = Result<std::optional<RemoteRelease>>;
    const auto answer = read_strict_json(reply, [&](const Json& json) -> Answer {
        bool ok = false, has_update = false, force_required = false;
        StrictRecord record(json);
        record.optional("ok", ok);
        record.optional("has_update", has_update);
        record.optional("force_required", force_required);
        const Json* latest = record.next("latest");
        if (!ok || !has_update || !latest || latest->is_null()) return std::nullopt;
        TRY(check_signature(*latest, key));
        std::string archive_kind;
        RemoteRelease release = read_release(*latest, archive_kind);
        TRY(validate_release(release, archive_kind, current_version));
        // Either mark is enough; the one outside `latest` can set it but not clear it.
        release.force_update |= force_required;
        return release;
    });
    // When read_strict_json() itself fails, its error becomes the cause under this message.
    if (!answer) return fail("Không phân tích được phản hồi cập nhật", answer.error());
    return *answer;
}

}  // namespace lumora::updater
