#include "pdf_ops/redaction/sensitive_category.h"

namespace lumora::pdf_ops {

const char* category_label(SensitiveCategory category) {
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
    return "";
}

std::string describe_finding(SensitiveCategory category, std::string_view text) {
    return std::string(category_label(category)) + ": " + std::string(text);
}

}  // namespace lumora::pdf_ops
