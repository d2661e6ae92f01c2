#include "pdf_ops/compress/compress_document.h"

#include <gtest/gtest.h>

#include <fstream>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include "base/test_folder.h"

namespace lumora::pdf_ops {
namespace {

const std::atomic<bool> never = false;

// Three empty pages of different widths.
std::filesystem::path write_pdf(const TestFolder& folder) {
    const std::filesystem::path path = folder / "Hồ sơ.pdf";
    QPDF pdf;
    pdf.emptyPDF();
    for (const char* box : {"[0 0 300 500]", "[0 0 400 500]", "[0 0 500 500]"})
        pdf.addPage(pdf.makeIndirectObject(QPDFObjectHandle::parse(
                        "<< /Type /Page /MediaBox " + std::string(box) + " /Resources << >> >>")),
                    false);
    QPDFWriter writer(pdf, path.c_str());
    writer.write();
    return path;
}

std::vector<double> page_widths(const std::string& bytes) {
    QPDF pdf;
    pdf.processMemoryFile("result", bytes.data(), bytes.size());
    std::vector<double> widths;
    for (QPDFObjectHandle page : pdf.getAllPages())
        widths.push_back(page.getKey("/MediaBox").getArrayItem(2).getNumericValue());
    return widths;
}

TEST(CompressDocument, StartsFromTheFileUnlessThePagesWereChanged) {
    const TestFolder folder;
    const auto path = write_pdf(folder);
    const PageDocument whole = new_pdf_document(1, path, 3);
    PageDocument reordered = whole;
    std::swap(reordered.slots[0], reordered.slots[2]);
    PageDocument shorter = whole;
    shorter.slots.pop_back();

    struct Case {
        const char* name;
        const PageDocument& document;
        bool from_file;
        std::vector<double> widths;
    };
    const Case cases[] = {
        {"untouched", whole, true, {300, 400, 500}},
        {"in another order", reordered, false, {500, 400, 300}},
        {"a page less than the file", shorter, false, {300, 400}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const auto outcome = compress_pdf_batch(c.document, {}, never);
        ASSERT_TRUE(outcome) << outcome.error().with_causes();
        EXPECT_EQ(outcome->baseline_size == std::filesystem::file_size(path), c.from_file);
        EXPECT_LE(outcome->pdf_bytes.size(), outcome->baseline_size);
        EXPECT_EQ(page_widths(outcome->pdf_bytes), c.widths);
        EXPECT_EQ(outcome->document_name, "Hồ sơ");
        EXPECT_EQ(outcome->page_total, c.widths.size());
    }
}

TEST(CompressDocument, ShowsOnePageBeforeAndAfter) {
    const TestFolder folder;
    const PageDocument document = new_pdf_document(1, write_pdf(folder), 3);
    const auto sample = compress_sample_page_pdf(document, 1, {.max_bytes = 1}, never);
    ASSERT_TRUE(sample) << sample.error().with_causes();
    EXPECT_EQ(page_widths(sample->sample_pdf), std::vector<double>{400});
    EXPECT_EQ(page_widths(sample->compressed_pdf), std::vector<double>{400});
    EXPECT_LE(sample->compressed_pdf.size(), sample->sample_pdf.size());
    const auto beyond = compress_sample_page_pdf(document, 3, {}, never);
    ASSERT_FALSE(beyond);
    EXPECT_EQ(beyond.error().message, "Trang mẫu đã thay đổi");
}

// Also when its pages are written anew: the result would have lost both in silence.
TEST(CompressDocument, RefusesLockedAndSignedSources) {
    const TestFolder folder;
    QPDF pdf;
    pdf.processFile(write_pdf(folder).c_str());
    const auto message_of = [&](bool locked) {
        const std::filesystem::path path = folder / (locked ? "locked.pdf" : "signed.pdf");
        QPDFWriter writer(pdf, path.c_str());
        if (locked)
            writer.setR6EncryptionParameters("", "owner", true, true, true, true, true, true, qpdf_r3p_full,
                                             true);
        writer.write();
        PageDocument document = new_pdf_document(1, path, 3);
        document.slots[0].rotation = 1;
        const auto outcome = compress_pdf_interactive(document, {}, never, {});
        const auto sample = compress_sample_page_pdf(document, 0, {}, never);
        if (outcome || sample) return std::string("compressed");
        EXPECT_EQ(sample.error().message, outcome.error().message);
        return outcome.error().message;
    };
    EXPECT_EQ(message_of(true), "Hãy mở khóa PDF trước khi nén.");
    pdf.getRoot().replaceKey("/V", QPDFObjectHandle::parse("<< /ByteRange [0 1 2 3] /Contents <00> >>"));
    EXPECT_EQ(message_of(false), "PDF đã có chữ ký số. Việc nén sẽ làm chữ ký mất hiệu lực.");
}

TEST(CompressDocument, RunsThatNobodyWatchesTakeTheSignatureOffSignedFiles) {
    const TestFolder folder;
    QPDF pdf;
    pdf.processFile(write_pdf(folder).c_str());
    pdf.getRoot().replaceKey("/AcroForm", QPDFObjectHandle::parse("<< /Fields [<< /FT /Sig /T (a) /V "
                                                                  "<< /ByteRange [0 1 2 3] /Contents <00> >> "
                                                                  ">>] >>"));
    const std::filesystem::path path = folder / "signed.pdf";
    QPDFWriter(pdf, path.c_str()).write();
    PageDocument untouched = new_pdf_document(1, path, 3), replaced = untouched;
    const std::filesystem::path other = folder / "other.pdf";
    std::filesystem::copy_file(write_pdf(folder), other);
    for (PageSlot& page : replaced.slots) page.source.path = other;
    for (const PageDocument& document : {untouched, replaced}) {
        const auto outcome = compress_pdf_batch(document, {}, never);
        ASSERT_TRUE(outcome) << outcome.error().with_causes();
        EXPECT_FALSE(outcome->pdf_bytes.contains("/ByteRange"));
        EXPECT_EQ(outcome->notes, std::vector<std::string>{"PDF mới không còn chữ ký số của “signed.pdf”, "
                                                           "chỉ còn hình chữ ký."});
    }
}

TEST(CompressDocument, RefusesDocumentsWithoutPages) {
    const auto outcome = compress_pdf_batch({}, {}, never);
    ASSERT_FALSE(outcome);
    EXPECT_EQ(outcome.error().message, "Không có trang để nén.");
}

}  // namespace
}  // namespace lumora::pdf_ops
