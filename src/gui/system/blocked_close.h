#pragma once

#include <QAbstractNativeEventFilter>
#include <QWidget>
#include <functional>

namespace lumora::gui {

// Tells when the user wants to close a window that waits for one of its dialogs. The toolkit drops that
// wish, and nothing would happen. On X11 only.
class BlockedClose : public QAbstractNativeEventFilter {
  public:
    explicit BlockedClose(std::function<void(QWidget& dialog)> on_blocked);

    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;

  private:
    std::function<void(QWidget& dialog)> on_blocked_;
};

}  // namespace lumora::gui
