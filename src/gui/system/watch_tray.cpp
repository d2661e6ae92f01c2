#include "gui/system/watch_tray.h"

#include <sys/prctl.h>

#include <QEventLoop>
#include <QProcess>
#include <csignal>
#include <cstdio>

#include "gui/system/tray.h"
#include "platform/files.h"

namespace lumora::gui {

WatchEnd watch_with_tray(const QStringList& arguments, int& status) {
    status = 1;
    if (!Tray::is_shown()) {
        std::fputs("Error: Màn hình này không có khay hệ thống. Hãy chạy lại không có --tray.\n", stderr);
        return WatchEnd::Exit;
    }
    QProcess watch;
    watch.setProcessChannelMode(QProcess::ForwardedChannels);
    // Whatever ends this process ends the watching too.
    watch.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
    QEventLoop loop;
    QObject::connect(&watch, &QProcess::finished, &loop, &QEventLoop::quit);
    QObject::connect(&watch, &QProcess::errorOccurred, &loop, &QEventLoop::quit);

    Tray tray("Lumora OCR Editor - Watch Folder");
    WatchEnd end = WatchEnd::Exit;
    bool asked = false;
    const auto stop = [&](WatchEnd wanted) {
        end = wanted;
        asked = true;
        watch.terminate();  // the file that is being worked on is finished or left as it was
    };
    tray.on_exit = [&] { stop(WatchEnd::Exit); };
    tray.on_restore = [&] { stop(WatchEnd::OpenEditor); };
    watch.start(QString::fromStdString((executable_folder() / "lumora_ocr").string()), arguments);
    if (watch.state() != QProcess::NotRunning) loop.exec();
    if (asked)
        status = 0;
    else if (watch.exitStatus() == QProcess::NormalExit && watch.error() != QProcess::FailedToStart)
        status = watch.exitCode();
    return end;
}

}  // namespace lumora::gui
