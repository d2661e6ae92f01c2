#include "base/result.h"

#include <cerrno>
#include <system_error>

namespace lumora {

Error::Error(std::string text, const Error& cause)
    : message(std::move(text)),
      missing_file(cause.missing_file),
      invalid_content(cause.invalid_content),
      cancelled(cause.cancelled) {
    causes.reserve(cause.causes.size() + 1);
    causes.push_back(cause.message);
    causes.insert(causes.end(), cause.causes.begin(), cause.causes.end());
}

std::string Error::with_causes() const {
    std::string text = message;
    for (const auto& cause : causes) text += ": " + cause;
    return text;
}

namespace {

// What users meet, in their language; the rest in the system's words.
std::string system_message(int code) {
    switch (code) {
        case ENOENT:
            return "không tìm thấy tệp hoặc thư mục";
        case EACCES:
        case EPERM:
            return "không có quyền truy cập";
        case EEXIST:
            return "đã có tệp cùng tên";
        case ENOTDIR:
            return "một phần của đường dẫn không phải là thư mục";
        case EISDIR:
            return "đây là một thư mục";
        case ENOTEMPTY:
            return "thư mục không trống";
        case ENOSPC:
        case EDQUOT:
            return "đĩa đã đầy";
        case EROFS:
            return "ổ đĩa chỉ cho phép đọc";
        case EFBIG:
            return "tệp quá lớn";
        case ENAMETOOLONG:
            return "tên tệp quá dài";
        case ELOOP:
            return "liên kết tệp lặp vòng";
        case EMFILE:
        case ENFILE:
            return "quá nhiều tệp đang mở";
        case ENOMEM:
            return "không đủ bộ nhớ";
        case EIO:
            return "lỗi đọc ghi đĩa";
        default:
            return std::generic_category().message(code);
    }
}

}  // namespace

Error system_error(int code) {
    Error error(system_message(code));
    error.missing_file = code == ENOENT;
    return error;
}

}  // namespace lumora
