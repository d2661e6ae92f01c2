#pragma once

#include <string_view>
#include <vector>

#include "base/result.h"

namespace lumora::updater {

// What the maker's releases are told by from those of others: an Ed25519 key.
class PublicKey {
  public:
    // The line between BEGIN and END that `openssl pkey -pubout` writes. Refuses keys under which
    // signatures can be made without the secret.
    [[nodiscard]] static Result<PublicKey> read(std::string_view base64);

    [[nodiscard]] bool verifies(std::string_view message, std::string_view base64_signature) const;

  private:
    explicit PublicKey(std::vector<unsigned char> bytes) : bytes_(std::move(bytes)) {}

    std::vector<unsigned char> bytes_;  // 32
};

}  // namespace lumora::updater
