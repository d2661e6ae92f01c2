#include "automation/command_line/command_line.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "automation/command_line/grammar.h"
#include "automation/command_line/help.h"
#include "base/result.h"
#include "base/text.h"
#include "base/version.h"

namespace lumora::cli {
namespace {

constexpr int usage_error_status = 2;

template <typename Number>
bool read_number(std::string_view text, Number& value) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    const char* end = text.data() + text.size();
    const auto result = std::from_chars(text.data(), end, value);
    return result.ec == std::errc() && result.ptr == end;
}

// Puts typed text into a field of a record; false when the field cannot take it.
struct Store {
    std::string_view text;

    bool operator()(std::filesystem::path* field) const {
        *field = text;
        return !text.empty();
    }
    bool operator()(std::optional<std::filesystem::path>* field) const { return (*this)(&field->emplace()); }
    bool operator()(std::vector<std::filesystem::path>* field) const {
        return (*this)(&field->emplace_back());
    }
    bool operator()(std::string* field) const {
        *field = text;
        return to_utf8(to_utf32(text)) == text;
    }
    bool operator()(std::optional<std::string>* field) const { return (*this)(&field->emplace()); }
    bool operator()(float* field) const { return read_number(text, *field); }
    bool operator()(std::uint64_t* field) const { return read_number(text, *field); }
    bool operator()(bool* field) const { return *field = true; }
};

// Reads the words of one command and hands over to the parser of a command below it. Gives
// an answer when the program has nothing more to do: help, version, a usage error.
class Parser {
  public:
    Parser(std::span<const std::string> words, std::vector<const CommandGrammar*> commands)
        : words_(words), commands_(std::move(commands)), command_(*commands_.back()) {}

    std::optional<Answer> run() {
        for (const Argument& argument : command_.arguments)
            if (!argument.default_text.empty()) std::visit(Store{argument.default_text}, argument.target);
        while (!words_.empty()) {
            const std::string& word = take_word();
            if (only_words_left_ || word.size() < 2 || !word.starts_with('-')) {
                if (const CommandGrammar* next = find_command(word)) return run_command(*next);
                if (word == "help" && may_be_command()) return help_on_command();
                if (auto answer = read_word(word)) return answer;
            } else if (word == "--") {
                only_words_left_ = true;
            } else if (auto answer = read_option(word)) {
                return answer;
            }
        }
        return finish();
    }

  private:
    const std::string& take_word() {
        const std::string& word = words_.front();
        words_ = words_.subspan(1);
        return word;
    }

    bool was_given(const Argument& argument) const {
        return std::ranges::find(given_, &argument) != given_.end();
    }

    Answer usage_error(const std::string& message) const {
        return {fmt::format("Error: {}\n\n{}\n\nXem hướng dẫn với tùy chọn --help.\n", message,
                            usage_text(commands_)),
                usage_error_status};
    }

    // A file named like a command may follow another file.
    bool may_be_command() const {
        return !command_.commands.empty() && !only_words_left_ &&
               std::ranges::none_of(given_, [](const Argument* a) { return a->option.empty(); });
    }

    const CommandGrammar* find_command(std::string_view name) const {
        if (!may_be_command()) return nullptr;
        const auto found = std::ranges::find(command_.commands, name, &CommandGrammar::name);
        return found == command_.commands.end() ? nullptr : &*found;
    }

    std::optional<Answer> run_command(const CommandGrammar& next) const {
        auto commands = commands_;
        commands.push_back(&next);
        return Parser(words_, std::move(commands)).run();
    }

    Answer help_on_command() {
        auto commands = commands_;
        while (!words_.empty()) {
            const std::string& name = take_word();
            const auto& children = commands.back()->commands;
            const auto found = std::ranges::find(children, name, &CommandGrammar::name);
            if (found == children.end()) return usage_error(fmt::format("không có lệnh '{}'", name));
            commands.push_back(&*found);
        }
        return {help_text(commands), 0};
    }

    std::optional<Answer> store(const Argument& argument, std::string_view text) {
        given_.push_back(&argument);
        if (std::visit(Store{text}, argument.target)) return std::nullopt;
        return usage_error(fmt::format("giá trị '{}' không hợp lệ cho {}", text, argument_name(argument)));
    }

    std::optional<Answer> read_word(const std::string& word) {
        for (const Argument& argument : command_.arguments) {
            const bool list = std::holds_alternative<std::vector<std::filesystem::path>*>(argument.target);
            if (argument.option.empty() && (list || !was_given(argument))) return store(argument, word);
        }
        const bool unknown_command = command_.arguments.empty() && !command_.commands.empty();
        return usage_error(fmt::format("{} '{}'", unknown_command ? "không có lệnh" : "thừa tham số", word));
    }

    // "--out x", "--out=x", "-o x", "-ox", "-o=x"
    std::optional<Answer> read_option(const std::string& word) {
        if (word == "-h" || word == "--help") return Answer{help_text(commands_), 0};
        if (commands_.size() == 1 && (word == "-V" || word == "--version"))
            return Answer{fmt::format("{} {}\n", program_name, program_version), 0};

        std::string_view name = word;
        std::optional<std::string_view> value;
        if (!word.starts_with("--") && word.size() > 2) {
            name = name.substr(0, 2);
            value = std::string_view(word).substr(word[2] == '=' ? 3 : 2);
        } else if (const std::size_t equals = name.find('='); equals != std::string_view::npos) {
            value = name.substr(equals + 1);
            name = name.substr(0, equals);
        }
        const Argument* found = find_option(name);
        if (!found) return usage_error(fmt::format("không có tùy chọn '{}'", name));
        const Argument& argument = *found;
        if (was_given(argument)) return usage_error(fmt::format("tùy chọn '{}' chỉ dùng một lần", name));

        if (argument.value_name.empty()) {
            if (value) return usage_error(fmt::format("tùy chọn '{}' không nhận giá trị", name));
            return store(argument, {});
        }
        if (!value) {
            if (auto answer = check_value_follows(argument)) return answer;
            value = take_word();
        }
        return store(argument, *value);
    }

    const Argument* find_option(std::string_view name) const {
        const auto found = std::ranges::find_if(command_.arguments, [&](const Argument& argument) {
            return (!argument.option.empty() && argument.option == name) ||
                   (argument.letter && name.size() == 2 && name[1] == argument.letter);
        });
        return found == command_.arguments.end() ? nullptr : &*found;
    }

    // The next option is no value: the user forgot it.
    std::optional<Answer> check_value_follows(const Argument& argument) const {
        const std::string_view next = words_.empty() ? std::string_view() : words_.front();
        if (!words_.empty() && (next.size() < 2 || next[0] != '-')) return std::nullopt;
        std::string message = fmt::format("thiếu giá trị cho {}", argument_name(argument));
        if (!next.empty() && !find_option(next.substr(0, next.find('='))))
            message += fmt::format("; nếu giá trị là '{0}', hãy viết {1}={0}", next, argument.option);
        return usage_error(message);
    }

    std::optional<Answer> finish() const {
        if (command_.arguments.empty() && !command_.commands.empty())
            return Answer{help_text(commands_), usage_error_status};
        for (const Argument& argument : command_.arguments)
            if (argument.required && !was_given(argument))
                return usage_error(fmt::format("thiếu tham số bắt buộc {}", argument_name(argument)));
        if (command_.choose) command_.choose();
        return std::nullopt;
    }

    std::span<const std::string> words_;
    std::vector<const CommandGrammar*> commands_;  // from the program down to this one
    const CommandGrammar& command_;
    std::vector<const Argument*> given_;
    bool only_words_left_ = false;
};

}  // namespace

std::variant<Cli, Answer> parse_command_line(std::span<const std::string> arguments) {
    Cli cli;
    Records records;
    const CommandGrammar grammar = build_cli_grammar(cli, records);
    if (auto answer = Parser(arguments, {&grammar}).run()) return std::move(*answer);
    return cli;
}

}  // namespace lumora::cli
