#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace lumora::pdf_ops {

// Appends one operation to the content of a page: its operands, then the operator. Numbers are
// written to four decimals, which is finer than any printer.
void push_op(std::string& content, std::string_view op, std::initializer_list<float> operands = {});

}  // namespace lumora::pdf_ops
