#pragma once

#include <span>
#include <string>

#include "automation/command_line/grammar.h"

namespace lumora::cli {

// `commands` leads from the program to the command in question.
[[nodiscard]] std::string usage_text(std::span<const CommandGrammar* const> commands);
[[nodiscard]] std::string help_text(std::span<const CommandGrammar* const> commands);

// "<INPUT>", "--out <OUT>"
[[nodiscard]] std::string argument_name(const Argument& argument);

}  // namespace lumora::cli
