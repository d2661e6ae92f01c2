#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "base/test_folder.h"
#include "platform/files.h"
#include "store/image_file.h"

namespace lumora {

namespace fs = std::filesystem;

// Runs the built program as a user would, in a folder of its own.
class Program : public ::testing::Test {
  protected:
    void SetUp() override { write("white.png", encode_png(RgbImage::create(300, 200).value()).value()); }

    void write(const std::string& name, std::string_view content) const {
        std::ofstream(folder / name, std::ios::binary) << content;
    }

    // In the test's own folder, with what it prints in the files "stdout" and "stderr".
    [[nodiscard]] pid_t start(const std::string& arguments) const {
        const pid_t child = fork();
        if (child != 0) return child;
        const std::string command =
            "cd '" + folder.path().string() + "' && LUMORA_LOG=warn XDG_DATA_HOME=data exec '" +
            (executable_folder() / "lumora_ocr").string() + "' " + arguments + " >stdout 2>stderr";
        execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
        _exit(127);
    }

    [[nodiscard]] int run(const std::string& arguments) const {
        int status = 0;
        waitpid(start(arguments), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }

    const TestFolder folder;
};

}  // namespace lumora
