#pragma once

#include <cstdint>
#include <string>
#include <string_view>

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

// "CCCD / CMND: 001085012345"
[[nodiscard]] std::string describe_finding(SensitiveCategory category, std::string_view text);

}  // namespace lumora::pdf_ops
