#include "wording/signing_lines.h"

#include <vector>

#include "base/text.h"

namespace lumora::wording {
namespace {

constexpr std::string_view remarks[] = {
    "(Ký, họ tên)",           "(Ký, họ tên, đóng dấu)",        "(Ký, ghi rõ họ tên)",
    "(Ký, ghi rõ họ và tên)", "(Ký và ghi rõ họ tên)",         "(Ký, ghi rõ họ tên, đóng dấu)",
    "(Ký, đóng dấu)",         "(Ký, đóng dấu, ghi rõ họ tên)", "(Ký tên)",
    "(Ký tên, đóng dấu)",     "(Ký tên và đóng dấu)",          "(Ký tên, ghi rõ họ tên)",
    "(Chữ ký, họ tên)",       "(Chữ ký, họ tên, đóng dấu)",    "(Signature, full name)",
    "(Sign, full name)",
};

// Also written in capitals.
constexpr std::string_view titles[] = {
    "Giám đốc",
    "Phó Giám đốc",
    "Tổng Giám đốc",
    "Phó Tổng Giám đốc",
    "KT. Giám đốc",
    "KT. Tổng Giám đốc",
    "TL. Giám đốc",
    "TUQ. Giám đốc",
    "Chủ tịch",
    "Phó Chủ tịch",
    "KT. Chủ tịch",
    "TL. Chủ tịch",
    "TM. Ủy ban nhân dân",
    "Hiệu trưởng",
    "Phó Hiệu trưởng",
    "KT. Hiệu trưởng",
    "Trưởng phòng",
    "Phó Trưởng phòng",
    "KT. Trưởng phòng",
    "Trưởng ban",
    "Trưởng bộ phận",
    "Phụ trách bộ phận",
    "Phụ trách kế toán",
    "Chánh Văn phòng",
    "Thủ trưởng đơn vị",
    "Thủ trưởng cơ quan",
    "Kế toán trưởng",
    "Chủ tài khoản",
    "Giao dịch viên",
    "Kiểm soát viên",
    "Kiểm toán viên",
    "Kiểm sát viên",
    "Kế toán viên",
    "Giáo viên chủ nhiệm",
    "Người lập",
    "Người lập biểu",
    "Người lập phiếu",
    "Người lập bảng",
    "Người kiểm tra",
    "Người duyệt",
    "Người phê duyệt",
    "Người đề nghị",
    "Người nộp tiền",
    "Người nhận tiền",
    "Người thu tiền",
    "Người nhận hàng",
    "Người giao hàng",
    "Người mua hàng",
    "Người bán hàng",
    "Người làm đơn",
    "Người viết đơn",
    "Người khai",
    "Người ủy quyền",
    "Người được ủy quyền",
    "Người lao động",
    "Người sử dụng lao động",
    "Đại diện bên A",
    "Đại diện bên B",
    "Đại diện bên giao",
    "Đại diện bên nhận",
    "Đại diện bên mua",
    "Đại diện bên bán",
    "Xác nhận của đơn vị",
    "Xác nhận của cơ quan",
    "Xác nhận của địa phương",
    "General Director",
    "Managing Director",
    "Sales Director",
    "Sales Manager",
    "Export Manager",
    "Chief Accountant",
};

std::vector<std::string> list_all() {
    std::vector<std::string> lines(std::begin(remarks), std::end(remarks));
    for (const std::string_view title : titles)
        lines.insert(lines.end(), {std::string(title), to_upper(title)});
    return lines;
}

}  // namespace

std::span<const std::string> signing_lines() {
    static const std::vector<std::string> lines = list_all();
    return lines;
}

}  // namespace lumora::wording
