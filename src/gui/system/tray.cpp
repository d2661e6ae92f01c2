#include "gui/system/tray.h"

#include <QTimer>

#include "gui/look/brand.h"

namespace lumora::gui {
namespace {

constexpr int menu_closes = 150;  // milliseconds

}  // namespace

Tray::Tray(const QString& tooltip) : icon_(brand_icon()) {
    menu_.addAction("Mở Lumora OCR Editor", &menu_, [this] { on_restore(); });
    menu_.addSeparator();
    menu_.addAction("Thoát", &menu_, [this] { on_exit(); });
    QObject::connect(&icon_, &QSystemTrayIcon::activated, &menu_,
                     [this](QSystemTrayIcon::ActivationReason reason) {
                         if (reason == QSystemTrayIcon::Trigger) on_click_();
                     });
    icon_.setContextMenu(&menu_);
    icon_.setToolTip(tooltip);
    icon_.show();
}

void Tray::offer_capture(const CaptureEntries& entries) {
    // Not before the desktop has taken its menu off the screen.
    const auto take_later = [this, run = entries.take] { QTimer::singleShot(menu_closes, &menu_, run); };
    on_click_ = take_later;
    auto* take = new QAction(&menu_);
    auto* change_key = new QAction("Đổi phím tắt chụp...", &menu_);
    const auto name = [take, key = entries.key] { take->setText(QString("Chụp màn hình (%1)").arg(key())); };
    name();
    QObject::connect(&menu_, &QMenu::aboutToShow, take, name);
    QObject::connect(take, &QAction::triggered, take, take_later);
    QObject::connect(change_key, &QAction::triggered, change_key, entries.change_key);
    menu_.insertActions(menu_.actions().value(0), {take, change_key});
}

void Tray::show_error(const QString& title, const QString& text) {
    icon_.showMessage(title, text, QSystemTrayIcon::Critical);
}

}  // namespace lumora::gui
