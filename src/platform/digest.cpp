// Apart from the other file functions: few programs need the library for it.
#include <fmt/format.h>
#include <openssl/evp.h>

#include <array>
#include <memory>

#include "platform/file_blocks.h"

namespace lumora {
namespace {

class Sha256 {
  public:
    Sha256() { EVP_DigestInit_ex(context_.get(), EVP_sha256(), nullptr); }
    void add(std::string_view bytes) { EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()); }
    std::string hex() {
        std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
        unsigned size = 0;
        EVP_DigestFinal_ex(context_.get(), digest.data(), &size);
        std::string text;
        for (unsigned i = 0; i < size; ++i) text += fmt::format("{:02x}", digest[i]);
        return text;
    }

  private:
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context_{EVP_MD_CTX_new(), &EVP_MD_CTX_free};
};

}  // namespace

Result<std::string> hash_file_sha256_hex(File file, std::uint64_t limit) {
    Sha256 hash;
    TRY(read_blocks(file, limit, [&](std::string_view block) { hash.add(block); }));
    return hash.hex();
}

std::string sha256_hex(std::string_view bytes) {
    Sha256 hash;
    hash.add(bytes);
    return hash.hex();
}

}  // namespace lumora
