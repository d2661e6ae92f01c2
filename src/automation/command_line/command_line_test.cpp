#include "automation/command_line/command_line.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace lumora::cli {
namespace {

std::variant<Cli, Answer> parse(std::string_view words) {
    std::vector<std::string> arguments;
    for (const auto word : split_words(words)) arguments.emplace_back(word);
    return parse_command_line(arguments);
}

template <typename Record>
Record command(std::string_view words) {
    auto result = parse(words);
    if (const auto* answer = std::get_if<Answer>(&result)) {
        ADD_FAILURE() << words << ": " << answer->text;
        return {};
    }
    return std::get<Record>(*std::get<Cli>(result).command);
}

TEST(CommandLine, FillsRecordsAndDefaults) {
    const auto plain = command<Ocr>("ocr a.pdf");
    EXPECT_EQ(plain.out, "./output");
    EXPECT_EQ(plain.format, "all");
    EXPECT_EQ(plain.dpi, 300);
    EXPECT_EQ(plain.confidence, 0.6f);
    EXPECT_FALSE(plain.no_tables);

    const auto full =
        command<Ocr>("ocr -oout --format=txt,json --dpi 150.5 a.pdf --no-tables --confidence 5");
    EXPECT_EQ(full.input, "a.pdf");
    EXPECT_EQ(full.out, "out");
    EXPECT_EQ(full.format, "txt,json");
    EXPECT_EQ(full.dpi, 150.5f);
    EXPECT_EQ(full.confidence, 5);
    EXPECT_TRUE(full.no_tables);

    const auto merge = std::get<PdfMerge>(command<Pdf>("pdf merge ocr b.png -o o.pdf"));
    EXPECT_EQ(merge.inputs, (std::vector<std::filesystem::path>{"ocr", "b.png"}));
    const auto preset =
        std::get<PdfRunPreset>(command<Pdf>("pdf run-preset clean_pdf_a4 a b --workers +010"));
    EXPECT_EQ(preset.inputs.size(), 2u);
    EXPECT_EQ(preset.workers, 10u);
    EXPECT_EQ(preset.suffix, "{name}_orvi.pdf");
    EXPECT_FALSE(std::get<PdfSplit>(command<Pdf>("pdf split a.pdf")).pages);
    EXPECT_EQ(command<Watch>("watch in").suffix, "{name}_sach.pdf");
    EXPECT_EQ(command<Gui>("--explorer-action open gui -- -a.pdf").file, "-a.pdf");
}

TEST(CommandLine, FilesMayBeNamedLikeCommands) {
    const auto cli = std::get<Cli>(parse("a.pdf ocr help b.pdf"));
    EXPECT_EQ(cli.files.size(), 4u);
    EXPECT_FALSE(cli.command);
    EXPECT_EQ(std::get<Cli>(parse("-- ocr")).files.size(), 1u);
    EXPECT_TRUE(std::get<Cli>(parse("")).files.empty());
}

TEST(CommandLine, AnswersHelpAndUsageErrors) {
    struct Case {
        const char* words;
        int status;
        const char* text;
    };
    const Case cases[] = {
        {"--version", 0, "lumora_ocr 0.3.5\n"},
        {"-h", 0, "destripe"},
        {"help pdf merge", 0, "HD_*.pdf;*.png"},
        {"ocr --help", 0, "-o, --out <OUT>"},
        {"pdf", 2, "Các lệnh:"},
        {"pdf convert", 2, "không có lệnh 'convert'"},
        {"help convert", 2, "không có lệnh 'convert'"},
        {"ocr", 2, "thiếu tham số bắt buộc <INPUT>"},
        {"deskew a.png", 2, "thiếu tham số bắt buộc --out <OUT>"},
        {"ocr a.pdf b.pdf", 2, "thừa tham số 'b.pdf'"},
        {"ocr a.pdf --dpi cao", 2, "'cao'"},
        {"ocr a.pdf --dpi=", 2, "không hợp lệ"},
        {"ocr a.pdf --dpi", 2, "thiếu giá trị"},
        {"ocr a.pdf --out --no-tables", 2, "thiếu giá trị"},
        {"pdf run-preset p a.pdf --suffix -A4", 2, "hãy viết --suffix=-A4"},
        {"ocr a.pdf --no-tables=false", 2, "không nhận giá trị"},
        {"ocr a.pdf -o a -o b", 2, "một lần"},
        {"ocr a.pdf --version", 2, "không có tùy chọn"},
        {"ocr a.pdf -f \xff", 2, "không hợp lệ"},
        {"pdf run-preset p --workers=-1", 2, "'-1'"},
    };
    for (const auto& c : cases) {
        const auto result = parse(c.words);
        const auto* answer = std::get_if<Answer>(&result);
        ASSERT_TRUE(answer) << c.words;
        EXPECT_EQ(answer->status, c.status) << c.words;
        EXPECT_NE(answer->text.find(c.text), std::string::npos) << c.words << ": " << answer->text;
    }
}

}  // namespace
}  // namespace lumora::cli
