#include "pdf_ops/pages/sensitive_scan.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/text.h"
#include "ocr/engine.h"
#include "pdf_ops/pages/slot_image.h"
#include "postprocess/word_records.h"
#include "preprocess/page_angle.h"
#include "preprocess/prepare_page.h"
#include "preprocess/transform.h"

namespace lumora::pdf_ops {
namespace {

constexpr float reading_dpi = 300;

// Recognises pictures; loads its model with the first one.
class PictureReader {
  public:
    struct Reading {
        preprocess::PreparedPage page;  // upright and straight
        std::vector<Line> lines;
    };

    Result<Reading> read(const RgbImage& picture) {
        if (!engine_) engine_ = TRY(OneOcrEngine::create());
        Reading reading = TRY(read(picture, {}));
        // The text shows which way up the page is better than its ink does.
        const int turn = preprocess::infer_rotation_from_line_directions(reading.lines);
        if (turn == 0) return reading;
        return read(picture, (reading.page.orientation + turn) % 360);
    }

  private:
    Result<Reading> read(const RgbImage& picture, std::optional<int> rotation) {
        Reading reading{TRY(preprocess::preprocess_page_image(picture, {}, 0, rotation)), {}};
        reading.lines = TRY(engine_->recognize_with_superscripts(reading.page.image));
        return reading;
    }

    std::optional<OneOcrEngine> engine_;
};

// The findings are fractions of the picture.
Result<std::vector<SensitiveRegion>> scan_picture(PictureReader& reader, const RgbImage& picture) {
    const auto [page, read_lines] = TRY(reader.read(picture));
    const preprocess::ImageSize turned{page.image.width(), page.image.height()};
    const preprocess::ImageSize raw{picture.width(), picture.height()};
    const auto width = static_cast<float>(turned.width), height = static_cast<float>(turned.height);
    const auto share = [&](const Box& box) {
        return Box{box.x0 / width, box.y0 / height, box.x1 / width, box.y1 / height};
    };
    std::vector<OcrDetectionLine> lines;
    for (const Line& line : read_lines) {
        OcrDetectionLine item{line.text, share(polygon_box(line.polygon)), {}};
        for (const WordSpan& word : collect_word_spans(line.flags)) {
            const Box box = share(word.box());
            item.words.push_back({word.text, {box.x0, box.y0, box.x1, box.y1}});
        }
        lines.push_back(std::move(item));
    }
    auto found = detect_sensitive_regions_in_ocr_lines(0, lines);
    for (SensitiveRegion& region : found) {
        Polygon corners = box_polygon(region.rect);
        for (Point& corner : corners) {
            corner = preprocess::raw_page_point({corner.x * width, corner.y * height}, turned, raw,
                                                page.orientation, page.auto_skew_angle);
            corner = {corner.x / static_cast<float>(raw.width), corner.y / static_cast<float>(raw.height)};
        }
        region.rect = polygon_box(corners);
    }
    return found;
}

// A field has room for more than its text, and the text may lie anywhere in it.
std::vector<SensitiveRegion> scan_notes(const std::vector<PdfTextSpan>& notes) {
    std::vector<SensitiveRegion> found;
    for (const PdfTextSpan& note : notes) {
        const auto& [x0, y0, x1, y1] = note.bounds_norm;
        std::vector<OcrDetectionLine> lines;
        for (std::size_t start = 0; start < note.text.size();) {
            const std::size_t end = std::min(note.text.find_first_of("\r\n", start), note.text.size());
            if (end > start) lines.push_back({note.text.substr(start, end - start), {x0, y0, x1, y1}, {}});
            start = end + 1;
        }
        for (SensitiveRegion& region : detect_sensitive_regions_in_ocr_lines(0, lines)) {
            region.rect = {x0, y0, x1, y1};
            found.push_back(std::move(region));
        }
    }
    return found;
}

// The same data may stand in the text, in a field and in the picture of the page.
void join(std::vector<SensitiveRegion>& all, std::vector<SensitiveRegion> more) {
    const auto area = [](const Box& box) { return box.width() * box.height(); };
    for (SensitiveRegion& region : more) {
        const auto same = std::ranges::find_if(all, [&](const SensitiveRegion& other) {
            return other.category == region.category &&
                   2 * shared_area(other.rect, region.rect) > std::min(area(other.rect), area(region.rect));
        });
        if (same == all.end())
            all.push_back(std::move(region));
        else
            same->rect = united(same->rect, region.rect);
    }
}

Result<std::vector<SensitiveRegion>> scan_source(PdfReader& pdf, PictureReader& reader,
                                                 const PageSource& source) {
    std::vector<SensitiveRegion> found;
    if (source.is_pdf_page) {
        const auto page =
            static_cast<std::uint32_t>(std::min<std::uint64_t>(source.page_index, max_pdf_pages));
        const auto words = TRY(pdf.extract_pdf_page_words(source.path, page));
        const auto extras = TRY(pdf.read_pdf_page_extras(source.path, page));
        found = detect_sensitive_regions_in_pdf_text(0, words);
        join(found, scan_notes(extras.notes));
        if (!words.empty() && !extras.has_pictures) return found;
    }
    join(found, TRY(scan_picture(reader, TRY(load_source_image(pdf, source, reading_dpi)))));
    return found;
}

}  // namespace

Result<std::vector<SensitiveDetection>> scan_page_for_sensitive_info(PdfReader& pdf,
                                                                     const std::vector<PageSlot>& slots,
                                                                     const std::atomic<bool>* cancel) {
    std::vector<SensitiveDetection> all;
    PictureReader reader;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (cancel && *cancel) return fail("Đã hủy");
        const PageSlot& slot = slots[i];
        for (SensitiveRegion& region : TRY(scan_source(pdf, reader, slot.source))) {
            const auto& [x0, y0, x1, y1] = region.rect;
            const auto shown = rotate_normalized_rect({x0, y0, x1, y1}, slot.rotation, slot.crop);
            all.push_back({std::move(region.label), i, slot.slot_id, shown.value_or(NormRect{}),
                           region.selected, region.category});
        }
    }
    return all;
}

RedactionArea make_redaction_area(const SensitiveDetection& detection, std::uint64_t id,
                                  RedactionStyle style) {
    const bool hidden = detection.rect == NormRect{};
    return {.id = id,
            .rect = detection.rect,
            .kind = hidden ? RedactionStyle::PaperColor : style,
            .label = std::string(category_label(detection.category)) + ": " + detection.text};
}

}  // namespace lumora::pdf_ops
