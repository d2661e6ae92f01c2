/*
 * Tests the updater from the parsing of addresses, versions and keys up to the exchange of an
 * installed program. The first three tests call the parsers directly; the others use the fixture's
 * server, key and folders, and take a release through download, install and replace, as far as
 * each needs. In between they change the reply, the key, the package or the new editor, and look
 * at the error or at what is left on disk.
 */
#include <set>

#include "updater/installation.h"
#include "updater/updater_fixture.h"

namespace lumora::updater {
namespace {

TEST(UpdateUrl, TakesHttpsAlone) {
    struct Case {
        const char* url;
        const char* error;  // null: taken
    };
    // A port may go up to 65535, and a colon with nothing behind it is refused. The scheme is
    // compared with its case, so capitals fail as well.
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
    // Compared as text, "0.9.9" would come after "0.10.0"; as numbers, 10 is above 9.
    EXPECT_GT(parse_release_version("v0.10.0"), parse_release_version("0.9.9"));
    // White space, several v's, a leading zero and a plus sign are let through.
    EXPECT_EQ(parse_release_version(" vV01.2.+3 "), (ReleaseVersion{1, 2, 3}));
    // Among these are a part too few, one too many, a suffix, an empty part and a number beyond 64
    // bits.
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

TEST_F(UpdaterTest, BelievesOnlyWhatTheMakerSigned) {
    const auto offered = check();
    ASSERT_TRUE(offered) << offered.error().with_causes();
    EXPECT_EQ((*offered)->release.notes, "Đọc \"nhanh\" hơn");
    EXPECT_EQ(check("0.4.0").error().message, "Không có phiên bản mới hơn");

    const std::string genuine = content_of(reply());
    const std::string forged = "Chữ ký Ed25519 của manifest cập nhật không hợp lệ hoặc bị giả mạo";
    // The first three alter signed content. The last renames the signature's field, so that none
    // is found and the signed content has a field too many.
    const std::pair<const char*, const char*> changes[] = {{"0.4.0", "0.5.0"},
                                                           {"nhanh", "chậm"},
                                                           {"lumora-ocr.deb", "other.deb"},
                                                           {"manifest_sig", "signature"}};
    for (const auto& [from, to] : changes) {
        change_reply(from, to);
        EXPECT_EQ(check().error().message, forged) << from;
        // Each change starts from the genuine reply; otherwise the first forgery would hide the
        // result of the next.
        write(reply(), genuine);
    }
    // The file gets a new key while update.json keeps the old public one, so the release is
    // properly signed, but by somebody else.
    run("openssl genpkey -algorithm ed25519 -out " + key().string());
    make_release("0.5.0", "");
    EXPECT_EQ(check().error().message, forged) << "another key";

    write(reply(), R"({"ok": true, "has_update": true, "latest": null})");
    EXPECT_FALSE(check().value());
    // More than max_reply_bytes, which is 128 * 1024 = 131072.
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
    // The package is still in the staging folder, so no byte is received and the count stays at
    // the zero that download() set.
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
    // One flipped bit leaves the size as it was, so the hash has to find it; the signed manifest
    // still names the old one.
    changed.back() ^= 1;
    write(package(), changed);
    EXPECT_EQ(download().error().message, "Tệp nén cập nhật bị hỏng hoặc sai chữ ký SHA-256");
    std::set<std::string> left;
    for (const auto& file : fs::directory_iterator(staging())) left.insert(file.path().filename());
    // Neither the earlier package nor a part of a failed one may stay.
    EXPECT_EQ(left, std::set<std::string>{".lock"});
}

TEST_F(UpdaterTest, ReplacesTheProgramInOneStep) {
    const auto ready = download();
    ASSERT_TRUE(ready) << ready.error().with_causes();
    // The package has no update.json, so the program's own must be carried over.
    const std::string settings = content_of(program() / "update.json");
    ASSERT_TRUE(install_update(*ready, program()));
    EXPECT_FALSE(fs::exists(ready->archive));
    EXPECT_NE(editor().find("old"), std::string::npos);
    const auto replaced = replace_program(program());
    ASSERT_TRUE(replaced) << replaced.error().with_causes();
    EXPECT_NE(editor().find("new"), std::string::npos);
    EXPECT_EQ(content_of(program() / "update.json"), settings);
    EXPECT_EQ(content_of(folder_ / "home/share/doc/lumora-ocr/NOTICE.md"), "0.4.0");
    EXPECT_FALSE(fs::exists(folder_ / "home/lib/.lumora-ocr-update"));
}

TEST_F(UpdaterTest, TheOldProgramSurvivesWhateverFails) {
    // This editor ends at once with an error, which is how the new version fails to start below.
    make_release("0.4.0", "#!/bin/sh\nexit 127\n");
    const auto ready = download();
    ASSERT_TRUE(ready) << ready.error().with_causes();
    EXPECT_FALSE(replace_program(program())) << "nothing is unpacked";
    ASSERT_TRUE(install_update(*ready, program()));
    // Here the new program has been unpacked, so the failure comes from its start; the next line
    // shows that the old one is back.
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
