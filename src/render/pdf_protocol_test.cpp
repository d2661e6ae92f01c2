#include "render/pdf_protocol.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora {
namespace {

using Kind = PdfWorkerRequest::Kind;

ReadBytes reader_of(std::string bytes) {
    return
        [bytes = std::move(bytes), at = std::size_t{0}](std::span<std::uint8_t> out) mutable -> Result<bool> {
            if (at == bytes.size()) return false;
            if (bytes.size() - at < out.size()) return fail("cut off");
            std::copy_n(bytes.begin() + static_cast<std::ptrdiff_t>(at), out.size(), out.begin());
            at += out.size();
            return true;
        };
}

std::string reply_frame(const Result<PdfAnswer>& answer, Kind kind) {
    std::string frame;
    const auto write = [&](std::span<const std::uint8_t> bytes) -> Result<> {
        frame.append(bytes.begin(), bytes.end());
        return {};
    };
    EXPECT_TRUE(write_pdf_reply(answer, kind, write));
    return frame;
}

std::string header(char status, std::uint32_t size) {
    return status + std::string(reinterpret_cast<const char*>(&size), sizeof size);
}

TEST(PdfProtocol, RequestsKeepTheirPathAndFields) {
    using namespace std::string_literals;
    const PdfJob render{"/ạ", {.kind = Kind::RenderPage, .page = 2, .dpi = 150}};
    EXPECT_EQ(encode_pdf_request(render).value(), "\x02\x02\0\0\0/\0\xA1\x1E\x02\0\0\0\0\0\x16\x43"s);

    const PdfWorkerRequest requests[] = {{.kind = Kind::PageCount},
                                         render.request,
                                         {.kind = Kind::Classify},
                                         {.kind = Kind::PageText, .page = 7},
                                         {.kind = Kind::DocumentText},
                                         {.kind = Kind::RangeWords, .page = 3, .count = 32},
                                         {.kind = Kind::PageWords, .page = 4},
                                         {.kind = Kind::PageSizes},
                                         {.kind = Kind::PageExtras, .page = 5}};
    // Linux names are bytes: some are no text, some only look like the escapes of those.
    for (const char* path : {"/a", "/Quyết định 𝟙.pdf", "/\xFF\xC3(\x80", "/\xED\xB2\x80"})
        for (const PdfWorkerRequest& request : requests) {
            const auto job = read_pdf_request(reader_of(encode_pdf_request({path, request}).value()));
            ASSERT_TRUE(job && *job);
            EXPECT_EQ((*job)->path, path);
            EXPECT_EQ((*job)->request, request);
        }

    EXPECT_TRUE(encode_pdf_request({std::string(32'768, 'a'), {}}));
    EXPECT_FALSE(encode_pdf_request({std::string(32'769, 'a'), {}}));
    EXPECT_FALSE(encode_pdf_request({"", {}}));
}

TEST(PdfProtocol, WorkerEndsQuietlyOrSaysWhatIsWrongWithARequest) {
    using namespace std::string_literals;
    EXPECT_EQ(read_pdf_request(reader_of("")).value(), std::nullopt);
    EXPECT_EQ(read_pdf_request(reader_of("\0"s)).value(), std::nullopt);
    const auto message = [](std::string frame) {
        return read_pdf_request(reader_of(std::move(frame))).error().message;
    };
    EXPECT_EQ(message("\x01\0\0\0\0"s), "Độ dài đường dẫn PDF không hợp lệ");
    EXPECT_EQ(message("\x01\x01\x80\0\0"s), "Độ dài đường dẫn PDF không hợp lệ");
    EXPECT_EQ(message("\x0a\x01\0\0\0a\0"s), "Mã lệnh xử lý PDF không hợp lệ");
    EXPECT_EQ(message("\x01\x02\0\0\0a\0"s), "cut off");
}

TEST(PdfProtocol, RepliesArriveAsTheyWereSent) {
    const auto arrived = [](const Result<PdfAnswer>& sent, Kind kind) {
        return read_pdf_reply(reader_of(reply_frame(sent, kind)), kind).value().answer;
    };
    const PdfPageSpans spans = {{"Số: 12 \"a\"", {0, 0.1f, 0.123456f, 1}}, {"b", {}}};
    EXPECT_EQ(std::get<PdfPageSpans>(arrived(spans, Kind::PageText).value()), spans);
    const std::vector<PdfPageSpans> pages = {spans, {}};
    EXPECT_EQ(std::get<std::vector<PdfPageSpans>>(arrived(pages, Kind::RangeWords).value()), pages);
    const PdfClassification mixed{PdfContentKind::Mixed, {true, false, false}};
    EXPECT_EQ(std::get<PdfClassification>(arrived(mixed, Kind::Classify).value()), mixed);
    EXPECT_EQ(reply_frame(mixed, Kind::Classify).substr(5), "[\"Mixed\",[true,false,false]]");
    EXPECT_EQ(reply_frame(PdfPageSpans{}, Kind::PageText).substr(5), "[]");
    const std::vector<PdfPageSize> sizes = {{595.28f, 841.89f}, {420, 595}};
    EXPECT_EQ(std::get<std::vector<PdfPageSize>>(arrived(sizes, Kind::PageSizes).value()), sizes);

    // A long error is cut, here in the middle of a letter.
    const std::string message = "a" + std::string(40'000, ' ') + std::string(30'000, 'b');
    EXPECT_EQ(arrived(fail(message), Kind::PageCount).error().message.size(), 65'536u);
    EXPECT_EQ(arrived(fail(std::string(65'535, 'a') + "ệ"), Kind::PageCount).error().message.substr(65'535),
              "\uFFFD");

    // Text beyond the limit is an error of that request only.
    const PdfPageSpans long_text = {{std::string(8 << 20, 'a'), {}}};
    EXPECT_EQ(arrived(long_text, Kind::PageText).error().message, "Dữ liệu chữ trích xuất vượt giới hạn");
}

TEST(PdfProtocol, RepliesAreNotBelieved) {
    using namespace std::string_literals;
    constexpr const char* too_much = "Dữ liệu trả về từ bộ giải mã PDF vượt giới hạn";
    constexpr const char* image_size = "Sai kích thước dữ liệu ảnh PDF";
    const struct {
        const char* name;
        Kind kind;
        std::string frame;
        std::string message;
    } cases[] = {
        {"error longer than any", Kind::PageCount, header(1, 65'537), too_much},
        {"picture larger than any", Kind::RenderPage, header(0, 120'000'009), too_much},
        {"count of 8 bytes", Kind::PageCount, header(0, 8), too_much},
        {"count of 3 bytes", Kind::PageCount, header(0, 3) + "abc", "Sai kết quả đếm trang PDF"},
        {"no size", Kind::RenderPage, header(0, 7), "Thiếu kích thước ảnh PDF"},
        {"too wide", Kind::RenderPage, header(0, 8) + "\x01\x40\0\0\x0A\0\0\0"s,
         "Kích thước ảnh 16385 × 10 vượt giới hạn xử lý của Orvi"},
        {"fewer pixels than said", Kind::RenderPage, header(0, 10) + "\x01\0\0\0\x01\0\0\0\0\0"s, image_size},
        {"box of three numbers", Kind::PageText, header(0, 38) + R"([{"text":"abc","bounds_norm":[0,0,1]}])",
         "Sai định dạng dữ liệu text PDF"},
        {"unknown kind", Kind::Classify, header(0, 9) + R"(["x",[] ])", "Sai kết quả phân loại PDF"},
        {"half a page size", Kind::PageSizes, header(0, 4) + "abcd", "Sai kích thước trang PDF"},
        {"page without height", Kind::PageSizes, header(0, 8) + "\0\0\x80\x3F\0\0\0\0"s,
         "Sai kích thước trang PDF"},
        {"text after the value", Kind::PageText, header(0, 3) + "[]x", "Sai định dạng dữ liệu text PDF"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto reply = read_pdf_reply(reader_of(c.frame), c.kind);
        ASSERT_FALSE(reply);
        EXPECT_EQ(reply.error().message, c.message);
    }
}

}  // namespace
}  // namespace lumora
