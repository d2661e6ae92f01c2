#pragma once

// For tests: small PDF files written by hand.

#include <fmt/format.h>

#include <filesystem>
#include <string>
#include <vector>

#include "base/file_write.h"
#include "base/test_folder.h"

namespace lumora {

struct TestPdfPage {
    std::string content;                                       // drawing operators; the font is /F, Helvetica
    std::string attributes = "/MediaBox [0 0 595.28 841.89]";  // A4
};

inline std::string test_pdf_text(const std::string& text, double x, double y, double size = 20) {
    return fmt::format("BT /F {} Tf {} {} Td ({}) Tj ET\n", size, x, y, text);
}

// Object 1 is the catalog. `trailer` holds further entries of the trailer.
inline std::string assemble_test_pdf(const std::vector<std::string>& objects,
                                     const std::string& trailer = "") {
    std::string file = "%PDF-1.7\n";
    std::string table = fmt::format("xref\n0 {}\n0000000000 65535 f \n", objects.size() + 1);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        table += fmt::format("{:010} 00000 n \n", file.size());
        file += fmt::format("{} 0 obj\n{}\nendobj\n", i + 1, objects[i]);
    }
    return fmt::format("{}{}trailer\n<< /Size {} /Root 1 0 R {} >>\nstartxref\n{}\n%%EOF\n", file, table,
                       objects.size() + 1, trailer, file.size());
}

inline std::string test_pdf_stream(const std::string& content, const std::string& entries = "") {
    return fmt::format("<< {} /Length {} >>\nstream\n{}\nendstream", entries, content.size(), content);
}

inline std::string make_test_pdf(const std::vector<TestPdfPage>& pages) {
    std::vector<std::string> objects = {"<< /Type /Catalog /Pages 2 0 R >>", "",
                                        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"};
    std::string kids;
    for (const TestPdfPage& page : pages) {
        kids += fmt::format("{} 0 R ", objects.size() + 1);
        objects.push_back(fmt::format(
            "<< /Type /Page /Parent 2 0 R {} /Contents {} 0 R /Resources << /Font << /F 3 0 R >> >> >>",
            page.attributes, objects.size() + 2));
        objects.push_back(test_pdf_stream(page.content));
    }
    objects[1] = fmt::format("<< /Type /Pages /Count {} /Kids [{}] >>", pages.size(), kids);
    return assemble_test_pdf(objects);
}

// A file in the temporary folder that goes with the object.
class TestPdfFile {
  public:
    explicit TestPdfFile(const std::string& content, const std::string& name = "test.pdf") {
        path = folder_ / name;
        if (!write_file_atomic(path, content, Durability::Cached)) throw std::runtime_error("write");
    }

    std::filesystem::path path;

  private:
    TestFolder folder_;
};

}  // namespace lumora
