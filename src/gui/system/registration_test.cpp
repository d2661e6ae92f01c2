#include "gui/system/registration.h"

#include <gtest/gtest.h>

#include <QFile>

#include "base/test_folder.h"

namespace lumora::gui {
namespace {

TEST(Registration, WritesOnlyWhatDiffers) {
    const TestFolder data;
    const auto command = [&] {
        QFile entry(data / "applications/lumora-ocr-editor.desktop");
        EXPECT_TRUE(entry.open(QIODevice::ReadOnly));
        for (const QByteArray& line : entry.readAll().split('\n'))
            if (line.startsWith("Exec=")) return line.toStdString();
        return std::string();
    };
    EXPECT_TRUE(register_program(data.path(), "/old/lumora_ocr"));
    EXPECT_EQ(command(), R"(Exec="/old/lumora_ocr" --explorer-action open %F)");
    EXPECT_FALSE(register_program(data.path(), "/old/lumora_ocr"));
    EXPECT_TRUE(register_program(data.path(), R"(/my $new\100%/lumora_ocr)"));
    EXPECT_EQ(command(), R"(Exec="/my \\$new\\\\100%%/lumora_ocr" --explorer-action open %F)");
    EXPECT_FALSE(register_program(data.path(), "/a\nExec=/b"));
    EXPECT_FALSE(std::filesystem::exists(data / "applications/mimeapps.list"));
}

}  // namespace
}  // namespace lumora::gui
