#pragma once

#include <cstddef>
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
[[nodiscard]] constexpr const char* category_label(SensitiveCategory category) {
    switch (category) {
        case SensitiveCategory::IdNumber:
            return "CCCD / CMND";
        case SensitiveCategory::FullName:
            return "Họ và tên";
        case SensitiveCategory::BirthDate:
            return "Ngày sinh";
        case SensitiveCategory::Address:
            return "Quê quán / Nơi ở";
        case SensitiveCategory::Phone:
            return "Số điện thoại";
        case SensitiveCategory::Email:
            return "Email";
        case SensitiveCategory::TaxCode:
            return "Mã số thuế";
        case SensitiveCategory::BankAccount:
            return "Số tài khoản";
    }
    return nullptr;
}

// All that have a label.
inline constexpr std::size_t sensitive_categories = [] {
    std::size_t count = 0;
    while (category_label(static_cast<SensitiveCategory>(count))) ++count;
    return count;
}();

// "CCCD / CMND: 001085012345"
[[nodiscard]] std::string describe_finding(SensitiveCategory category, std::string_view text);

}  // namespace lumora::pdf_ops
