#include "gui/system/dialog_settings.h"

#include <QFileInfo>
#include <QSettings>
#include <QStandardPaths>

namespace lumora::gui {
namespace {

constexpr const char* file_name = "QtProject";  // the toolkit's own

void keep_settings_in(const QString& folder) {
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, folder);
}

void copy_settings(const QString& from, const QString& to) {
    keep_settings_in(from);
    QSettings source(QSettings::UserScope, file_name);
    source.setFallbacksEnabled(false);
    keep_settings_in(to);
    QSettings target(QSettings::UserScope, file_name);
    source.beginGroup("FileDialog");
    target.beginGroup("FileDialog");
    for (const QString& key : source.allKeys())
        if (target.value(key) != source.value(key)) target.setValue(key, source.value(key));
}

}  // namespace

DialogSettings::DialogSettings()
    : memory_(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/lumora-dialogs-XXXXXX") {
    if (!memory_.isValid()) return;
    disk_ = QFileInfo(QSettings(QSettings::UserScope, file_name).fileName()).path();
    copy_settings(disk_, memory_.path());
}

DialogSettings::~DialogSettings() {
    if (!disk_.isEmpty()) copy_settings(memory_.path(), disk_);
}

}  // namespace lumora::gui
