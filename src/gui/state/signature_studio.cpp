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

// On a page upright, a box of this share of its width and that share of its height is as wide as high.
constexpr float portrait = 0.72f;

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

SignatureStudio::SignatureStudio(PageOverlays& overlays, EditorState& state)
    : stamp_text("ĐÃ DUYỆT · " + today()),
      overlays_(overlays),
      state_(state),
      vault_(pdf_ops::load_signature_vault()) {}

bool SignatureStudio::take_source(Result<RgbImage> picture, const std::string& failure) {
    error_.clear();
    if (!picture) {
        error_ = failure + picture.error().message;
        return false;
    }
    source_ = std::move(*picture);
    set_ink_strength(ink_strength_);
    return true;
}

bool SignatureStudio::load_signature_image_file(const std::filesystem::path& path) {
    return take_source(load_image_with_limits(path), "Không mở được ảnh: ");
}

bool SignatureStudio::paste_signature_from_clipboard(const std::function<Result<RgbaImage>()>& clipboard) {
    if (!take_source(pdf_ops::read_clipboard_image(clipboard), "")) {
        state_.notify(NoticeKind::Notice, "Clipboard không có ảnh chữ ký: " + error_);
        return false;
    }
    state_.notify(NoticeKind::Success, "Đã dán ảnh chữ ký từ Clipboard (tách nền giấy).");
    return true;
}

void SignatureStudio::set_ink_strength(float strength) {
    ink_strength_ = strength;
    if (source_) ink_ = pdf_ops::extract_signature_ink(*source_, strength);
}

bool SignatureStudio::insert(const NormRect& rect, const std::string& name, SignaturePayload payload,
                             bool keep) {
    error_.clear();
    if (!overlays_.add_signature(state_.current_page(), rect, name, payload)) {
        error_ = "Không có tài liệu nào đang mở.";
        return false;
    }
    if (!keep) return true;
    if (const auto saved = pdf_ops::add_signature_to_vault(vault_, name, std::move(payload)); !saved)
        state_.notify(NoticeKind::Error,
                      "Đã chèn chữ ký nhưng không lưu được vào kho: " + saved.error().message);
    return true;
}

bool SignatureStudio::insert_drawn_signature() {
    if (strokes.empty()) {
        error_ = "Vui lòng vẽ chữ ký vào khung trước khi chèn.";
        return false;
    }
    // As it was drawn: the shape of the pad on a page that stands upright.
    constexpr float width = 0.28f;
    const float height = width / std::max(pad_aspect, 0.1f) * portrait;
    return insert({0.58f, 0.72f, 0.58f + width, std::min(0.72f + height, 0.95f)},
                  name_or(label, "Chữ ký tay"), VectorStampKind(Freehand{strokes, pen_width, ink_color}),
                  save_to_vault);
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
    const float aspect = std::clamp(
        static_cast<float>(ink_->width()) / static_cast<float>(std::max(ink_->height(), 1u)), 0.4f, 5.0f);
    const float height = std::clamp(0.24f / aspect * portrait, 0.05f, 0.22f);
    return insert({0.60f, 0.72f, 0.84f, std::min(0.72f + height, 0.95f)}, name_or(label, "Chữ ký ảnh"),
                  RasterPng{std::move(*png), ink_->width(), ink_->height()}, save_to_vault);
}

bool SignatureStudio::insert_saved_signature(std::size_t index) {
    if (index >= vault_.items.size()) return false;
    const pdf_ops::SavedSignatureItem& item = vault_.items[index];
    return insert({0.58f, 0.73f, 0.86f, 0.84f}, item.label, item.payload, false);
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
