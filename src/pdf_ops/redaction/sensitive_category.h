#pragma once

#include <cstdint>

namespace lumora::pdf_ops {

enum class SensitiveCategory : std::uint8_t {
    IdNumber,
    FullName,
    BirthDate,
    Address,
    Phone,
    Email,
    TaxCode,
    BankAccount
};

// As the editor lists it: "CCCD / CMND".
[[nodiscard]] const char* category_label(SensitiveCategory category);

}  // namespace lumora::pdf_ops
