#include "pdf_ops/compress/compress_document.h"

#include <algorithm>
#include <optional>

#include "pdf_ops/compress/confined_compression.h"
#include "pdf_ops/output/digital_signature.h"
#include "pdf_ops/output/output_pdf.h"
#include "platform/files.h"

namespace lumora::pdf_ops {
namespace {

bool is_untouched(const PageDocument& document) {
    if (document.source_path.empty() || document.watermark || document.page_numbers) return false;
    std::uint64_t index = 0;
    return std::ranges::all_of(document.slots, [&](const PageSlot& slot) {
        PageSlot untouched{.slot_id = slot.slot_id, .source = {document.source_path, index++, true}};
        untouched.blank_verdict = slot.blank_verdict;
        return slot == untouched;
    });
}

// The source file; nothing when there is none, or when it is a picture.
Result<std::optional<std::string>> read_source(const PageDocument& document) {
    if (document.source_path.empty()) return std::nullopt;
    std::error_code error;
    const std::filesystem::path path = std::filesystem::canonical(document.source_path, error);
    if (error) return std::unexpected(system_error(error.value()));
    File file = TRY(open_regular_file_limited(path, max_image_file_bytes));
    std::string bytes = TRY(read_file(std::move(file), max_image_file_bytes));
    constexpr std::size_t most_before_header = 1024;
    if (!std::string_view(bytes).substr(0, most_before_header).contains("%PDF-")) return std::nullopt;
    return bytes;
}

Result<> check(const std::atomic<bool>& cancel) {
    if (cancel) return fail("Đã hủy nén PDF.");
    return {};
}

struct Baseline {
    std::string bytes;
    std::vector<std::string> notes;
};

struct Wish {
    bool takes_signed = false;  // else a signed document is refused
    bool redacts = false;       // see PageDecorations
};

// The PDF that the document is without compression.
Result<Baseline> read_baseline(const PageDocument& document, const Wish& wish,
                               const std::atomic<bool>& cancel, PdfReader& reader) {
    PageDecorations decorations{
        .watermark = document.watermark, .page_numbers = document.page_numbers, .redacts = wish.redacts};
    if (auto source = TRY(read_source(document))) {
        const bool loses_signature = wish.takes_signed && has_digital_signature(document.source_path);
        // The last pages may have been taken out.
        if (is_untouched(document) && !loses_signature && !wish.redacts &&
            reader.count_pdf_pages(document.source_path).value_or(0) == document.slots.size())
            return Baseline{std::move(*source), {}};
        // Writing the pages anew would take its signature or its lock off in silence.
        const auto compressible = check_compressible_confined(*source, cancel);
        if (!compressible && !(loses_signature && compressible.error().message == signed_pdf_refusal))
            return std::unexpected(compressible.error());
        decorations.origin = document.source_path;
    }
    Baseline baseline;
    baseline.notes = TRY(write_output_pdf(
                             document.slots, decorations, reader, [&](std::size_t) { return check(cancel); },
                             [&](std::string_view piece) -> Result<> {
                                 baseline.bytes += piece;
                                 return {};
                             }))
                         .notes;
    return baseline;
}

Result<CompressionOutcome> compress(const PageDocument& document, const Wish& wish,
                                    const ImageRecompression& settings, const std::atomic<bool>& cancel,
                                    const CompressionProgress& progress, PdfReader& reader) {
    TRY(check(cancel));
    if (document.slots.empty()) return fail("Không có trang để nén.");
    if (document.slots.size() > max_output_pages) return fail("Tài liệu có quá nhiều trang.");
    if (progress) progress(0.05f);
    Baseline baseline = TRY(read_baseline(document, wish, cancel, reader));
    TRY(check(cancel));
    std::string smaller = TRY(shrink_pdf_confined(baseline.bytes, settings, cancel, progress));
    return CompressionOutcome{std::move(smaller), document.title, baseline.bytes.size(),
                              document.slots.size(), std::move(baseline.notes)};
}

}  // namespace

Result<CompressionOutcome> compress_pdf_interactive(const PageDocument& document,
                                                    const ImageRecompression& settings,
                                                    const std::atomic<bool>& cancel,
                                                    const CompressionProgress& progress, PdfReader& reader) {
    return compress(document, {}, settings, cancel, progress, reader);
}

Result<CompressionOutcome> compress_pdf_batch(const PageDocument& document,
                                              const ImageRecompression& settings,
                                              const std::atomic<bool>& cancel, PdfReader& reader,
                                              bool redacts) {
    return compress(document, {.takes_signed = true, .redacts = redacts}, settings, cancel, {}, reader);
}

Result<SamplePagePdfs> compress_sample_page_pdf(const PageDocument& document, std::size_t page,
                                                ImageRecompression settings, const std::atomic<bool>& cancel,
                                                PdfReader& reader) {
    TRY(check(cancel));
    if (page >= document.slots.size()) return fail("Trang mẫu đã thay đổi");
    // A page alone has no signature any more: what can't be compressed as a whole is refused here already.
    if (const auto source = TRY(read_source(document))) TRY(check_compressible_confined(*source, cancel));
    settings.max_bytes = 0;
    const PageDecorations decorations{document.watermark,
                                      document.page_numbers,
                                      {static_cast<std::uint32_t>(page)},
                                      static_cast<std::uint32_t>(document.slots.size()),
                                      {}};
    SamplePagePdfs sample;
    sample.sample_pdf = TRY(build_output_pdf({document.slots[page]}, decorations, reader,
                                             [&](std::size_t) { return check(cancel); }));
    sample.compressed_pdf = TRY(shrink_pdf_confined(sample.sample_pdf, settings, cancel, {}));
    return sample;
}

}  // namespace lumora::pdf_ops
