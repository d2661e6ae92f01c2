#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"
#include "store/overlays.h"

namespace lumora::pdf_ops {

struct SavedSignatureItem {
    std::string id;
    std::string label;
    SignaturePayload payload;
    bool operator==(const SavedSignatureItem&) const = default;
};

// The signatures and stamps that a user keeps for later.
struct SignatureVault {
    std::vector<SavedSignatureItem> items;
    bool file_unreadable = false;  // there is a file, but nothing could be read from it
};

// The folder of the vault's file, vault.json. It may not exist yet.
[[nodiscard]] std::filesystem::path signature_vault_path();

// Empty when there is no vault yet, or none that can be read.
[[nodiscard]] SignatureVault load_signature_vault();

// Others than the user can't read what is written. A file that could not be read is kept beside the
// new one as vault.json.bad-TIME: its signatures may be saved by hand.
[[nodiscard]] Result<> save_signature_vault(SignatureVault& vault);

// The item stays in the vault when saving fails.
[[nodiscard]] Result<> add_signature_to_vault(SignatureVault& vault, std::string label,
                                              SignaturePayload payload);

}  // namespace lumora::pdf_ops
