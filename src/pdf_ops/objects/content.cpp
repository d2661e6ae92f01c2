#include "pdf_ops/objects/content.h"

#include <cmath>
#include <qpdf/QUtil.hh>

namespace lumora::pdf_ops {

void push_op(std::string& content, std::string_view op, std::initializer_list<float> operands) {
    for (const float operand : operands) {
        const std::string number = QUtil::double_to_string(std::isfinite(operand) ? operand : 0, 4);
        content += number == "-0" ? "0" : number;
        content += ' ';
    }
    content += op;
    content += '\n';
}

}  // namespace lumora::pdf_ops
