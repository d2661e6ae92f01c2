#include "gui/system/tray.h"

#include "gui/look/brand.h"

namespace lumora::gui {

Tray::Tray(const QString& tooltip) : icon_(brand_icon()) {
    menu_.addAction("Mở Lumora OCR Editor", &menu_, [this] { on_restore(); });
    menu_.addSeparator();
    menu_.addAction("Thoát", &menu_, [this] { on_exit(); });
    QObject::connect(&icon_, &QSystemTrayIcon::activated, &menu_,
                     [this](QSystemTrayIcon::ActivationReason reason) {
                         if (reason == QSystemTrayIcon::Trigger) on_restore();
                     });
    icon_.setContextMenu(&menu_);
    icon_.setToolTip(tooltip);
    icon_.show();
}

}  // namespace lumora::gui
