#include "command/export_name.h"

#include <gtest/gtest.h>

#include "base/test_folder.h"

namespace lumora::command {
namespace {

TEST(ExportName, BelongsToOneSourceAsLongAsItsProjectExists) {
    const TestFolder folder;
    ProjectStore store(folder.path());
    const auto claim = [&](const char* project, const char* source) {
        Document document;
        document.doc_id = project, document.source_path = source, document.page_count = 1;
        EXPECT_TRUE(store.save_document(document));
        return claim_export_name(store, document, "a").value();
    };
    EXPECT_EQ(claim("a_1", "/x/a.png"), "a");
    EXPECT_EQ(claim("a_2", "/x/a.pdf"), "a (2)");
    EXPECT_EQ(claim("a_3", "/y/a.png"), "a (3)");
    EXPECT_EQ(claim("a_2", "/x/a.pdf"), "a (2)");
    EXPECT_EQ(claim("a_4", "/x/a.png"), "a");  // scanned anew
    EXPECT_EQ(claim("a_4", "/z/a.png"), "a");  // moved
    std::filesystem::remove_all(folder / "a_4");
    EXPECT_EQ(claim("a_5", "/w/a.png"), "a");
}

}  // namespace
}  // namespace lumora::command
