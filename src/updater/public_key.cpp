/*
 * Turns base64 text into an Ed25519 key and checks signatures with it, both through OpenSSL.
 * read() decodes the text, parses it as a public key, takes out the raw bytes and turns down those
 * on a list of weak points. verifies() builds an OpenSSL key from the kept bytes on each call.
 * Malformed input ends as an error in the one and as false in the other.
 */
#include "updater/public_key.h"

#include <fmt/format.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <string>

#include "base/text.h"

namespace lumora::updater {
namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

constexpr std::size_t key_size = 32;

std::optional<std::vector<unsigned char>> decode_base64(std::string_view text) {
    text = trim(text);
    // Base64 comes in groups of four characters. The upper limit also keeps the size within what
    // the cast to int below can hold.
    if (text.empty() || text.size() % 4 != 0 || text.size() > 1024) return std::nullopt;
    std::vector<unsigned char> bytes(text.size() / 4 * 3);
    const auto* input = reinterpret_cast<const unsigned char*>(text.data());
    if (EVP_DecodeBlock(bytes.data(), input, static_cast<int>(text.size())) < 0) return std::nullopt;
    // EVP_DecodeBlock() writes padding out as zero bytes: 44 characters that end in one '=' give
    // 33 bytes, of which the last is dropped to leave 32.
    bytes.resize(bytes.size() - static_cast<std::size_t>(text.ends_with("==") ? 2 : text.ends_with('=')));
    return bytes;
}

// The points of small order on the curve, but for the sign bit of the last byte. Anybody can sign for
// such a key; one of zeros, as a forgotten setting would be, is among them.
bool is_weak(std::vector<unsigned char> key) {
    constexpr std::string_view weak[] = {
        "0000000000000000000000000000000000000000000000000000000000000000",
        "0100000000000000000000000000000000000000000000000000000000000000",
        "26e8958fc2b227b045c3f489f2ef98f0d5dfac05d3c63339b13802886d53fc05",
        "c7176a703d4dd84fba3c0b760d10670f2a2053fa2c39ccc64ec7fd7792ac037a",
        "ecffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f",
        "edffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f",
        "eeffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff7f",
    };
    // With the sign bit cleared, one entry covers both signs of a point: a last byte of 0x80
    // becomes 0x00. The key is a copy, so the caller's bytes keep their bit.
    key.back() &= 0x7f;
    std::string hex;
    for (const unsigned char byte : key) hex += fmt::format("{:02x}", byte);
    return std::ranges::find(weak, hex) != std::end(weak);
}

}  // namespace

Result<PublicKey> PublicKey::read(std::string_view base64) {
    const auto fault = [] { return fail("Khóa công khai của bản cập nhật không hợp lệ"); };
    const auto encoded = decode_base64(base64);
    if (!encoded) return fault();
    const unsigned char* next = encoded->data();
    const Key key(d2i_PUBKEY(nullptr, &next, static_cast<long>(encoded->size())), &EVP_PKEY_free);
    std::vector<unsigned char> bytes(key_size);
    std::size_t size = key_size;
    // The order counts: a null key ends the test before it is used, and is_weak() sees the bytes
    // only once they are filled in.
    if (!key || EVP_PKEY_get_id(key.get()) != EVP_PKEY_ED25519 ||
        EVP_PKEY_get_raw_public_key(key.get(), bytes.data(), &size) != 1 || is_weak(bytes))
        return fault();
    return PublicKey(std::move(bytes));
}

bool PublicKey::verifies(std::string_view message, std::string_view base64_signature) const {
    const auto signature = decode_base64(base64_signature);
    const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes_.data(), bytes_.size()),
                  &EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    // A missing signature, key or context ends here as false, before it is used. The digest is
    // null because Ed25519 does its own hashing.
    return signature && key && context &&
           EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), signature->data(), signature->size(),
                            reinterpret_cast<const unsigned char*>(message.data()), message.size()) == 1;
}

}  // namespace lumora::updater
