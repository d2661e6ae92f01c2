#pragma once

#include <QElapsedTimer>
#include <functional>
#include <memory>
#include <optional>

#include "gui/capture/capture_overlay.h"
#include "gui/capture/step_aside.h"
#include "gui/view/toasts.h"

namespace lumora::gui {

// What a capture asks of the editor.
struct CaptureHost {
    CommandContext& context;
    std::function<bool()> has_document;
    std::function<void(const std::filesystem::path&)> insert_page;  // after the current one
    std::function<void(const std::filesystem::path&)> open_document;
    std::function<void(NoticeKind, const std::string&)> notify;
    std::function<void(bool)> keep_windows_hidden;
};

// Takes pictures of the screen, one at a time: the program's windows step aside, the desktop stands
// still, the user chooses and draws, and the picture goes where it was sent.
class ScreenCapture {
  public:
    explicit ScreenCapture(CaptureHost host) : host_(std::move(host)) {}

    // While a capture is open it comes to the front instead.
    void start();

    // The same with a part of a page, where it is shown. `page`: its position in the document.
    void start_on_page(DesktopPicture picture, std::size_t page);

  private:
    void come_back(bool to_editor);
    void take_picture();
    void open_overlay(DesktopPicture desktop);
    void finish(CaptureAction action);

    void copy();
    void save();
    void to_editor(RgbImage picture, bool as_page);
    [[nodiscard]] Result<RgbImage> finished_picture();
    [[nodiscard]] QString picture_name() const;  // to save it under

    CaptureHost host_;
    StepAside aside_;
    std::unique_ptr<CaptureOverlay> overlay_;
    bool active_ = false;
    std::optional<std::size_t> page_;  // none: the screen is captured
    QElapsedTimer since_start_;
    bool sharp_ = false;  // remembered from one capture to the next
};

}  // namespace lumora::gui
