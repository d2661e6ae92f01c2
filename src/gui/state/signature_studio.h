#pragma once

#include <array>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "gui/state/followed_task.h"
#include "gui/state/page_overlays.h"
#include "pdf_ops/signatures/signature_vault.h"

namespace lumora::gui {

// Signatures and stamps that the user makes and puts on the current page, and those kept for later.
class SignatureStudio {
  public:
    SignatureStudio(PageOverlays& overlays, EditorServices& services, Documents& documents);

    std::function<void()> on_changed = [] {};  // the ink or an error has come

    // --- Set by the dialog.
    std::vector<std::vector<std::array<float, 2>>> strokes;  // drawn: fractions of the pad
    float pad_aspect = 2.8f;                                 // its width by its height
    std::string label = "Chữ ký chính";
    std::string stamp_text;  // of the dated frame; begins with today's date
    float pen_width = 0.012f;
    RgbColor ink_color{16, 62, 165};
    RgbColor stamp_color{198, 35, 35};
    bool save_to_vault = true;

    // Why the last action failed; empty: it did not.
    [[nodiscard]] const std::string& error() const { return error_; }
    void clear_error() { error_.clear(); }

    // --- A signature from a picture: its ink without the paper, taken off in the background.
    void load_signature_image_file(const std::filesystem::path& path);
    // False when the clipboard holds no picture. `clipboard`: see pdf_ops::read_clipboard_image.
    bool paste_signature_from_clipboard(const std::function<Result<RgbaImage>()>& clipboard);
    void set_ink_strength(float strength);  // 0.25 to 2.5
    [[nodiscard]] float ink_strength() const { return ink_strength_; }
    // To preview; null while there is none for the picture and strength.
    [[nodiscard]] const RgbaImage* ink() const { return ink_ ? &*ink_ : nullptr; }
    [[nodiscard]] bool is_taking_ink() const { return task_.running() != nullptr; }

    // --- Each puts something on the current page and selects it there. False: see error().
    bool insert_drawn_signature();
    bool insert_signature_image();
    bool insert_saved_signature(std::size_t index);
    bool insert_stamp(VectorStampKind stamp);

    // --- Kept signatures.
    [[nodiscard]] const std::vector<pdf_ops::SavedSignatureItem>& saved() const { return vault_.items; }
    bool delete_saved_signature(std::size_t index);

  private:
    using Picture = std::shared_ptr<const RgbImage>;
    void take_ink(std::function<Result<Picture>()> source);
    [[nodiscard]] NormRect place_at(Point corner, float width, float aspect) const;
    bool insert(const NormRect& rect, const std::string& name, SignaturePayload payload, bool keep);

    PageOverlays& overlays_;
    EditorServices& services_;
    Documents& documents_;
    pdf_ops::SignatureVault vault_;
    Picture source_;
    std::optional<RgbaImage> ink_;
    float ink_strength_ = 0.45f;
    std::string error_;
    FollowedTask task_{services_.tool_tasks};
};

}  // namespace lumora::gui
