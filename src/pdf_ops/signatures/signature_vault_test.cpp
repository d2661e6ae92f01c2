#include "pdf_ops/signatures/signature_vault.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/test_folder.h"

namespace lumora::pdf_ops {
namespace {

namespace fs = std::filesystem;

class SignatureVaultTest : public testing::Test {
  protected:
    SignatureVaultTest() { setenv("APPDATA", folder_.path().c_str(), 1); }
    ~SignatureVaultTest() override { unsetenv("APPDATA"); }

    void put_file(const std::string& content) {
        fs::create_directories(vault_.parent_path());
        std::ofstream(vault_) << content;
    }

    TestFolder folder_;
    fs::path vault_ = folder_ / "orvi_scan/signatures/vault.json";
};

TEST_F(SignatureVaultTest, KeepsEveryKindOfSignature) {
    SignatureVault vault = load_signature_vault();
    EXPECT_TRUE(vault.items.empty());
    EXPECT_FALSE(fs::exists(vault_.parent_path()));

    const SignaturePayload payloads[] = {
        RasterPng{std::string("\x89PNG\0\xFF", 6), 7, 9},
        Freehand{{{{0.1f, 0.25f}, {0.3f, 1}}, {}}, 0.035f, {1, 2, 3}},
        Checkmark{{0, 128, 0}},
        CrossMark{{255, 0, 0}},
        DateFrame{"Ngày \"ký\"", {9, 8, 7}},
    };
    for (const auto& payload : payloads) ASSERT_TRUE(add_signature_to_vault(vault, "Chữ ký", payload));
    const SignatureVault loaded = load_signature_vault();
    EXPECT_EQ(loaded.items, vault.items);
    EXPECT_EQ(fs::status(vault_.parent_path()).permissions(), fs::perms::owner_all);
}

TEST_F(SignatureVaultTest, DamagedFileIsKeptWhenTheNextOneIsSaved) {
    struct Case {
        const char* name;
        std::string content;
        bool readable;
    };
    const std::string item = R"({"id":"sig-1","label":"A",)";
    const Case cases[] = {
        {"cut off", R"({"items": [)", false},
        {"no items", "{}", false},
        {"a key twice", R"({"items":[],"items":[]})", false},
        {"stamp without data", R"({"items":[)" + item + R"("payload":{"Vector":"Checkmark"}}]})", false},
        {"byte out of range",
         R"({"items":[)" + item + R"("payload":{"RasterPng":{"png_bytes":[256],"width":1,"height":1}}}]})",
         false},
        {"a key that is not known",
         R"({"items":[)" + item + R"("note":1,"payload":{"Vector":{"CrossMark":{"color":[1,2,3]}}}}]})",
         true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        put_file(c.content);
        SignatureVault vault = load_signature_vault();
        EXPECT_EQ(vault.items.size(), c.readable ? 1u : 0u);
        EXPECT_EQ(content_of(vault_), c.content);
        ASSERT_TRUE(save_signature_vault(vault));
        std::vector<std::string> kept;
        for (const auto& file : fs::directory_iterator(vault_.parent_path()))
            if (file.path().filename() != "vault.json") kept.push_back(content_of(file.path()));
        EXPECT_EQ(kept, c.readable ? std::vector<std::string>() : std::vector{c.content});
        EXPECT_EQ(load_signature_vault().items, vault.items);
        fs::remove_all(vault_.parent_path());
    }
}

}  // namespace
}  // namespace lumora::pdf_ops
