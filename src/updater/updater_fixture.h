/*
 * Gives the updater's tests a whole setting: a signing key, a local HTTPS server that runs as a
 * child process, an installed old program and a signed release to replace it. SetUp() starts the
 * server first, since its address goes into the program's settings and into the release.
 * make_release() and change_reply() then alter what is offered, and check() and download() take
 * the updater through it. TearDown() ends the server before the test folder goes.
 */
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <string>

#include "base/test_folder.h"
#include "updater/download.h"

namespace lumora::updater {

namespace fs = std::filesystem;

inline void write(const fs::path& path, const std::string& content) {
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
}

// Goes through the shell and collects standard output. pclose() waits for the command, so its
// files are finished when this returns; its exit status is not passed on.
inline std::string run(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), &pclose);
    std::string output;
    for (int c; (c = std::fgetc(pipe.get())) != EOF;) output += static_cast<char>(c);
    return output;
}

// A maker with a key, a web server, and a program that is installed in a user's folder.
class UpdaterTest : public testing::Test {
  protected:
    void SetUp() override {
        start_server();
        // A fatal assertion in start_server() leaves that method alone, so its failure is caught
        // here by the empty address.
        ASSERT_FALSE(address_.empty()) << "the server did not start";
        setenv("SSL_CERT_FILE", (folder_ / "certificate.pem").c_str(), 1);

        run("openssl genpkey -algorithm ed25519 -out " + key().string());
        write(program() / "lumora_editor", "#!/bin/sh\ntrue old\n");
        // The second line of the PEM text is the key in base64, and its line end must go, for a
        // JSON string can't hold one.
        write(program() / "update.json",
              "{\"address\": \"" + address_ + "/\", \"public_key\": \"" +
                  run("openssl pkey -pubout -in " + key().string() + " | sed -n 2p | tr -d '\\n'") + "\"}");
        make_release("0.4.0", "#!/bin/sh\ntrue new\n");
    }

    // Its port comes through a pipe: however slow the machine is, the test waits for it.
    void start_server() {
        int ends[2];
        // The flag closes both ends in the server's process at execl(); the copy that dup2() makes
        // is without it and stays open as standard output.
        ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0);
        server_ = fork();
        if (server_ == 0) {
            dup2(ends[1], STDOUT_FILENO);
            execl("/usr/bin/python3", "python3", UPDATER_SOURCE "/test_server.py", folder_.path().c_str(),
                  nullptr);
            // Reached when execl() fails. The child must not go on as a second test run; its end
            // of the pipe closes, and the parent reads an empty port.
            _exit(1);
        }
        // If the parent kept this writing end, read() would wait forever for a server that died
        // without giving a port.
        close(ends[1]);
        std::string port;
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) port += c;
        close(ends[0]);
        if (!port.empty()) address_ = "https://127.0.0.1:" + port;
    }

    void TearDown() override {
        if (server_ > 0) {  // other numbers stand for many processes
            kill(server_, SIGKILL);
            waitpid(server_, nullptr, 0);
        }
        unsetenv("SSL_CERT_FILE");
    }

    [[nodiscard]] fs::path key() const { return folder_ / "key.pem"; }
    [[nodiscard]] fs::path program() const { return folder_ / "home/lib/lumora-ocr"; }
    [[nodiscard]] fs::path reply() const { return folder_ / "api/app/latest"; }
    [[nodiscard]] fs::path staging() const { return folder_ / "staging"; }
    [[nodiscard]] std::string editor() const { return content_of(program() / "lumora_editor"); }

    // `fault`: see test_server.py
    void make_release(const std::string& version, const std::string& editor, const std::string& fault = "") {
        const fs::path files = folder_ / "package";
        write(files / "DEBIAN/control", "Package: lumora-ocr\nVersion: " + version +
                                            "\nArchitecture: all\nMaintainer: test\nDescription: test\n");
        write(files / "usr/lib/lumora-ocr/lumora_editor", editor);
        write(files / "usr/share/doc/lumora-ocr/NOTICE.md", version);
        fs::permissions(files / "usr/lib/lumora-ocr/lumora_editor", fs::perms::owner_all);
        std::string large(1'500'000, 0);  // comes in parts
        for (std::size_t i = 0; i < large.size(); ++i) large[i] = static_cast<char>(i * i >> 7);
        write(files / "usr/lib/lumora-ocr/library", large);
        run("dpkg-deb -Znone --root-owner-group --build " + files.string() + ' ' + package().string());
        // `fault` is put behind the server's address as a path; without one the address ends in a
        // slash.
        run(UPDATER_SOURCE "/../../tools/release " + key().string() + ' ' + package().string() + ' ' +
            address_ + '/' + fault + ' ' + (folder_ / "release").string() + " --notes 'Đọc \"nhanh\" hơn'");
        fs::create_directories(reply().parent_path());
        fs::rename(folder_ / "release/api/app/latest", reply());
    }
    [[nodiscard]] fs::path package() const { return folder_ / "lumora-ocr.deb"; }

    // Replaces the first place alone where `from` stands, and does not sign anew.
    void change_reply(const std::string& from, const std::string& to) {
        std::string text = content_of(reply());
        const std::size_t at = text.find(from);
        ASSERT_NE(at, std::string::npos) << text;
        write(reply(), text.replace(at, from.size(), to));
    }

    Result<std::optional<OfferedRelease>> check(std::string_view current = "0.3.5") {
        const auto settings = load_update_settings(program());
        if (!settings) return std::unexpected(settings.error());
        return fetch_latest_release(settings->value(), current, nullptr);
    }

    Result<ReadyUpdate> download() {
        const auto offered = check();
        if (!offered) return std::unexpected(offered.error());
        // Starts from zero, so that a test can tell a package that was fetched from one that was
        // already there.
        progress_.received = 0;
        return download_and_verify_update(offered->value(), staging(), progress_);
    }

    TestFolder folder_;
    pid_t server_ = 0;
    std::string address_;
    DownloadProgress progress_;
};

}  // namespace lumora::updater
