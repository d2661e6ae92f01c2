#include "gui/system/dialog_settings.h"

#include <gtest/gtest.h>

#include <QSettings>

namespace lumora::gui {
namespace {

TEST(DialogSettings, ReachTheDiskAtTheEnd) {
    const QTemporaryDir home;
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, home.path());
    const auto settings = [] { return QSettings(QSettings::UserScope, "QtProject"); };
    const auto on_disk = [&](const char* key) {
        return QSettings(home.path() + "/QtProject.conf", QSettings::NativeFormat).value(key).toInt();
    };
    settings().setValue("FileDialog/sidebarWidth", 80);
    settings().setValue("Other/value", 1);
    {
        const DialogSettings kept;
        EXPECT_EQ(settings().value("FileDialog/sidebarWidth"), 80);
        settings().setValue("FileDialog/sidebarWidth", 90);
        EXPECT_EQ(on_disk("FileDialog/sidebarWidth"), 80);
    }
    EXPECT_EQ(on_disk("FileDialog/sidebarWidth"), 90);
    EXPECT_EQ(on_disk("Other/value"), 1);
}

}  // namespace
}  // namespace lumora::gui
