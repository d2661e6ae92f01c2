#include "pdf_ops/redaction/sensitive_category.h"

namespace lumora::pdf_ops {

std::string describe_finding(SensitiveCategory category, std::string_view text) {
    return std::string(category_label(category)) + ": " + std::string(text);
}

}  // namespace lumora::pdf_ops
