#include "gui/state/signature_studio.h"

#include <fmt/chrono.h>

#include <algorithm>
#include <ctime>
#include <utility>

#include "base/text.h"
#include "pdf_ops/signatures/signature_image.h"
#include "store/image_file.h"

namespace lumora::gui {
namespace {

std::string today() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return fmt::format("{:%d/%m/%Y}", local);
}

std::string name_or(std::string_view name, const char* otherwise) {
    const std::string_view trimmed = trim(name);
    return std::string(trimmed.empty() ? otherwise : trimmed);
}

}  // namespace

SignatureStudio::SignatureStudio(PageOverlays& overlays, EditorServices& services, Documents& documents)
    : stamp_text("ĐÃ DUYỆT · " + today()),
      overlays_(overlays),
      services_(services),
      documents_(documents),
      vault_(pdf_ops::load_signature_vault()) {}

void SignatureStudio::take_ink(std::function<Result<Picture>()> source) {
    struct Ink {
        Picture source;
        RgbaImage ink;
    };
    ink_.reset();
    error_.clear();
    task_.start<Ink>(
        [source = std::move(source), strength = ink_strength_](TaskProgress&) -> Result<Ink> {
            const Picture picture = TRY(source());
            return Ink{picture, pdf_ops::extract_signature_ink(*picture, strength)};
        },
        [this](Result<Ink> taken) {
            if (taken) {
                source_ = std::move(taken->source);
                ink_ = std::move(taken->ink);
            } else {
                error_ = taken.error().message;
            }
            on_changed();
        });
    on_changed();
}

void SignatureStudio::load_signature_image_file(const std::filesystem::path& path) {
    take_ink([path]() -> Result<Picture> {
        auto picture = load_image_with_limits(path);
        if (!picture) return fail("Không mở được ảnh: " + picture.error().message);
        return std::make_shared<const RgbImage>(std::move(*picture));
    });
}

bool SignatureStudio::paste_signature_from_clipboard(const std::function<Result<RgbaImage>()>& clipboard) {
    auto picture = pdf_ops::read_clipboard_image(clipboard);
    if (!picture) {
        error_ = picture.error().message;
        services_.notify(NoticeKind::Notice, "Clipboard không có ảnh chữ ký: " + error_);
        on_changed();
        return false;
    }
    take_ink(
        [pasted = std::make_shared<const RgbImage>(std::move(*picture))] { return Result<Picture>(pasted); });
    services_.notify(NoticeKind::Success, "Đã dán ảnh chữ ký từ Clipboard (tách nền giấy).");
    return true;
}

void SignatureStudio::set_ink_strength(float strength) {
    ink_strength_ = strength;
    if (source_) take_ink([source = source_] { return Result<Picture>(source); });
}

// In its own shape, on a page of any shape.
NormRect SignatureStudio::place_at(Point corner, float width, float aspect) const {
    const float height = width / std::clamp(aspect, 0.4f, 5.0f) * overlays_.page_aspect;
    return {corner.x, corner.y, corner.x + width,
            std::min(corner.y + std::clamp(height, 0.05f, 0.22f), 0.95f)};
}

bool SignatureStudio::insert(const NormRect& rect, const std::string& name, SignaturePayload payload,
                             bool keep) {
    error_.clear();
    if (!overlays_.add_signature(documents_.current_page(), rect, name, payload)) {
        error_ = "Không có tài liệu nào đang mở.";
        return false;
    }
    if (!keep) return true;
    if (const auto saved = pdf_ops::add_signature_to_vault(vault_, name, std::move(payload)); !saved)
        services_.notify(NoticeKind::Error,
                         "Đã chèn chữ ký nhưng không lưu được vào kho: " + saved.error().message);
    return true;
}

bool SignatureStudio::insert_drawn_signature() {
    if (strokes.empty()) {
        error_ = "Vui lòng vẽ chữ ký vào khung trước khi chèn.";
        return false;
    }
    return insert(place_at({0.58f, 0.72f}, 0.28f, pad_aspect), name_or(label, "Chữ ký tay"),
                  VectorStampKind(Freehand{strokes, pen_width, ink_color}), save_to_vault);
}

bool SignatureStudio::insert_signature_image() {
    if (!ink_) {
        error_ = "Chưa có ảnh chữ ký.";
        return false;
    }
    auto png = pdf_ops::encode_signature_png(*ink_);
    if (!png) {
        error_ = png.error().message;
        return false;
    }
    const auto width = static_cast<float>(ink_->width()), height = static_cast<float>(ink_->height());
    return insert(place_at({0.60f, 0.72f}, 0.24f, width / std::max(height, 1.0f)),
                  name_or(label, "Chữ ký ảnh"), RasterPng{std::move(*png), ink_->width(), ink_->height()},
                  save_to_vault);
}

bool SignatureStudio::insert_saved_signature(std::size_t index) {
    if (index >= vault_.items.size()) return false;
    const pdf_ops::SavedSignatureItem& item = vault_.items[index];
    const auto* png = std::get_if<RasterPng>(&item.payload);
    const float aspect =
        png && png->height ? static_cast<float>(png->width) / static_cast<float>(png->height) : pad_aspect;
    return insert(place_at({0.58f, 0.73f}, 0.28f, aspect), item.label, item.payload, false);
}

bool SignatureStudio::insert_stamp(VectorStampKind stamp) {
    const auto* frame = std::get_if<DateFrame>(&stamp);
    const NormRect place =
        frame ? NormRect{0.58f, 0.08f, 0.90f, 0.14f} : NormRect{0.76f, 0.74f, 0.84f, 0.80f};
    const std::string name = frame                                      ? frame->label
                             : std::holds_alternative<Checkmark>(stamp) ? "Dấu tích"
                                                                        : "Dấu chéo";
    return insert(place, name, std::move(stamp), false);
}

bool SignatureStudio::delete_saved_signature(std::size_t index) {
    if (index >= vault_.items.size()) return false;
    const auto place = vault_.items.begin() + static_cast<std::ptrdiff_t>(index);
    pdf_ops::SavedSignatureItem removed = std::move(*place);
    vault_.items.erase(place);
    const auto saved = pdf_ops::save_signature_vault(vault_);
    if (saved) return true;
    // It would be back at the next start.
    vault_.items.insert(vault_.items.begin() + static_cast<std::ptrdiff_t>(index), std::move(removed));
    error_ = saved.error().message;
    return false;
}

}  // namespace lumora::gui
