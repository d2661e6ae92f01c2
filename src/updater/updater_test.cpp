#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <set>

#include "base/test_folder.h"
#include "updater/download.h"
#include "updater/installation.h"

namespace lumora::updater {
namespace {

namespace fs = std::filesystem;

void write(const fs::path& path, const std::string& content) {
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
}

std::string run(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), &pclose);
    std::string output;
    for (int c; (c = std::fgetc(pipe.get())) != EOF;) output += static_cast<char>(c);
    return output;
}

TEST(UpdateUrl, TakesHttpsAlone) {
    struct Case {
        const char* url;
        const char* error;  // null: taken
    };
    const Case cases[] = {
        {" https://example.org ", nullptr},
        {"https://[::1]:8443/a?b", nullptr},
        {"http://127.0.0.1/", "Chỉ cho phép tải bản cập nhật qua HTTPS"},
        {"HTTPS://example.org", "URL cập nhật phải dùng giao thức HTTPS"},
        {"file:///etc/passwd", "URL cập nhật phải dùng giao thức HTTPS"},
        {"https://example.org/a|b", "URL cập nhật chứa ký tự không hợp lệ"},
        {"https://example.org/a\nb", "URL cập nhật chứa ký tự không hợp lệ"},
        {"https:///a", "Địa chỉ máy chủ cập nhật không hợp lệ"},
        {"https://user@example.org", "Địa chỉ máy chủ cập nhật không hợp lệ"},
        {"https://[::1]x", "Địa chỉ IPv6 không hợp lệ"},
        {"https://[::1", "Địa chỉ IPv6 không hợp lệ"},
        {"https://example.org:", "Cổng kết nối không hợp lệ"},
        {"https://example.org:65536", "Cổng kết nối không hợp lệ"},
    };
    for (const auto& c : cases) {
        const auto url = parse_update_url(c.url);
        EXPECT_EQ(url ? std::string() : url.error().message, c.error ? c.error : "") << c.url;
    }
}

TEST(ReleaseVersion, ComparesNumbers) {
    EXPECT_GT(parse_release_version("v0.10.0"), parse_release_version("0.9.9"));
    EXPECT_EQ(parse_release_version(" vV01.2.+3 "), (ReleaseVersion{1, 2, 3}));
    for (const char* text : {"", "v", "1.2", "1.2.3.4", "1.2.3-beta", "1..3", "1.2.99999999999999999999"})
        EXPECT_FALSE(parse_release_version(text)) << text;
}

TEST(PublicKey, RefusesKeysThatAnybodyCanSignFor) {
    const std::string head = "MCowBQYDK2VwAyEA";  // of every Ed25519 key
    EXPECT_TRUE(PublicKey::read(head + "11qYAYKxCrfVS/7TyWQHOg7hcvPapiMlrwIaaPcHURo="));
    EXPECT_FALSE(PublicKey::read(head + "AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA="));
    EXPECT_FALSE(PublicKey::read(head + "AQAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAIA="));
    EXPECT_FALSE(PublicKey::read(head));
    EXPECT_FALSE(PublicKey::read(""));
}

// A maker with a key, a web server, and a program that is installed in a user's folder.
class UpdaterTest : public testing::Test {
  protected:
    void SetUp() override {
        const std::string name = (folder_ / "port").string();
        server_ = fork();
        if (server_ == 0) {
            if (!std::freopen(name.c_str(), "w", stdout)) _exit(1);
            execlp("python3", "python3", UPDATER_SOURCE "/test_server.py", folder_.path().c_str(), nullptr);
            _exit(1);
        }
        for (int i = 0; i < 200 && content_of(name).empty(); ++i) usleep(50'000);
        address_ = "https://127.0.0.1:" + content_of(name);
        address_.pop_back();
        setenv("SSL_CERT_FILE", (folder_ / "certificate.pem").c_str(), 1);

        run("openssl genpkey -algorithm ed25519 -out " + key().string());
        write(program() / "lumora_editor", "#!/bin/sh\ntrue old\n");
        write(program() / "update.json",
              "{\"address\": \"" + address_ + "/\", \"public_key\": \"" +
                  run("openssl pkey -pubout -in " + key().string() + " | sed -n 2p | tr -d '\\n'") + "\"}");
        make_release("0.4.0", "#!/bin/sh\ntrue new\n");
    }

    void TearDown() override {
        kill(server_, SIGKILL);
        waitpid(server_, nullptr, 0);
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
        run(UPDATER_SOURCE "/../../tools/release " + key().string() + ' ' + package().string() + ' ' +
            address_ + '/' + fault + ' ' + (folder_ / "release").string() + " --notes 'Đọc \"nhanh\" hơn'");
        fs::create_directories(reply().parent_path());
        fs::rename(folder_ / "release/api/app/latest", reply());
    }
    [[nodiscard]] fs::path package() const { return folder_ / "lumora-ocr.deb"; }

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
        progress_.received = 0;
        return download_and_verify_update(offered->value(), staging(), progress_);
    }

    TestFolder folder_;
    pid_t server_ = 0;
    std::string address_;
    DownloadProgress progress_;
};

TEST_F(UpdaterTest, BelievesOnlyWhatTheMakerSigned) {
    const auto offered = check();
    ASSERT_TRUE(offered) << offered.error().with_causes();
    EXPECT_EQ((*offered)->release.notes, "Đọc \"nhanh\" hơn");
    EXPECT_EQ(check("0.4.0").error().message, "Không có phiên bản mới hơn");

    const std::string genuine = content_of(reply());
    const std::string forged = "Chữ ký Ed25519 của manifest cập nhật không hợp lệ hoặc bị giả mạo";
    const std::pair<const char*, const char*> changes[] = {{"0.4.0", "0.5.0"},
                                                           {"nhanh", "chậm"},
                                                           {"lumora-ocr.deb", "other.deb"},
                                                           {"manifest_sig", "signature"}};
    for (const auto& [from, to] : changes) {
        change_reply(from, to);
        EXPECT_EQ(check().error().message, forged) << from;
        write(reply(), genuine);
    }
    run("openssl genpkey -algorithm ed25519 -out " + key().string());
    make_release("0.5.0", "");
    EXPECT_EQ(check().error().message, forged) << "another key";

    write(reply(), R"({"ok": true, "has_update": true, "latest": null})");
    EXPECT_FALSE(check().value());
    write(reply(), std::string(200'000, ' '));
    EXPECT_EQ(check().error().message, "Phản hồi manifest vượt giới hạn 131072 B");
    fs::remove(reply());
    EXPECT_EQ(check().error().message, "Máy chủ cập nhật trả về HTTP 404");
    unsetenv("SSL_CERT_FILE");
    EXPECT_FALSE(check()) << "an unknown certificate";
}

TEST_F(UpdaterTest, KeepsOnlyWholePackages) {
    const auto ready = download();
    ASSERT_TRUE(ready) << ready.error().with_causes();
    EXPECT_EQ(content_of(ready->archive), content_of(package()));
    EXPECT_EQ(progress_.received, fs::file_size(package()));
    ASSERT_TRUE(download());
    EXPECT_EQ(progress_.received, 0u) << "loaded again";

    make_release("0.5.0", "", "whole");
    const auto in_one_piece = download();
    ASSERT_TRUE(in_one_piece) << in_one_piece.error().with_causes();
    EXPECT_FALSE(fs::exists(ready->archive)) << "the package before";

    for (const char* fault : {"short", "long", "http"}) {
        make_release("0.6.0", "", fault);
        EXPECT_FALSE(download()) << fault;
    }
    make_release("0.6.0", "");
    std::string changed = content_of(package());
    changed.back() ^= 1;
    write(package(), changed);
    EXPECT_EQ(download().error().message, "Tệp nén cập nhật bị hỏng hoặc sai chữ ký SHA-256");
    std::set<std::string> left;
    for (const auto& file : fs::directory_iterator(staging())) left.insert(file.path().filename());
    EXPECT_EQ(left, std::set<std::string>{".lock"});
}

TEST_F(UpdaterTest, ReplacesTheProgramInOneStep) {
    const auto ready = download();
    ASSERT_TRUE(ready) << ready.error().with_causes();
    const std::string settings = content_of(program() / "update.json");
    ASSERT_TRUE(install_update(*ready, program()));
    EXPECT_NE(editor().find("old"), std::string::npos);
    const auto replaced = replace_program(program());
    ASSERT_TRUE(replaced) << replaced.error().with_causes();
    EXPECT_NE(editor().find("new"), std::string::npos);
    EXPECT_EQ(content_of(program() / "update.json"), settings);
    EXPECT_EQ(content_of(folder_ / "home/share/doc/lumora-ocr/NOTICE.md"), "0.4.0");
    EXPECT_FALSE(fs::exists(folder_ / "home/lib/.lumora-ocr-update"));
}

TEST_F(UpdaterTest, TheOldProgramSurvivesWhateverFails) {
    make_release("0.4.0", "#!/bin/sh\nexit 127\n");
    const auto ready = download();
    ASSERT_TRUE(ready) << ready.error().with_causes();
    EXPECT_FALSE(replace_program(program())) << "nothing is unpacked";
    ASSERT_TRUE(install_update(*ready, program()));
    EXPECT_EQ(replace_program(program()).error().message, "Phiên bản mới không khởi động được");
    EXPECT_NE(editor().find("old"), std::string::npos);

    // The package was changed after it had been found good.
    std::ofstream(ready->archive, std::ios::app) << "more";
    EXPECT_FALSE(install_update(*ready, program()));
    fs::remove(program() / "update.json");
    EXPECT_FALSE(install_update(*ready, program())) << "without a key";
    EXPECT_FALSE(install_update(*ready, folder_ / "build")) << "not installed";
    EXPECT_NE(editor().find("old"), std::string::npos);
}

}  // namespace
}  // namespace lumora::updater
