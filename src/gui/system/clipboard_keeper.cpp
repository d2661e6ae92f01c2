#include "gui/system/clipboard_keeper.h"

#include <signal.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <QClipboard>
#include <QDataStream>
#include <QEventLoop>
#include <QFile>
#include <QGuiApplication>
#include <QImage>
#include <QMimeData>
#include <QProcess>
#include <QThread>
#include <QTimer>
#include <cerrno>
#include <cstdlib>
#include <memory>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

// Both processes have the memory open. The editor holds its lock as long as it lives, whatever ends it.
enum class Order : quint8 {
    Leave,       // nothing of ours is in the clipboard
    TakeIfFree,  // the editor ended without a word
    Take,
};

void write_order(const File& memory, Order order) {
    (void)!pwrite(memory.descriptor(), &order, sizeof order, 0);
}

void write_picture(QDataStream& stream, QImage picture) {
    if (picture.colorCount() > 0) picture.convertTo(QImage::Format_ARGB32);
    stream << qint32(picture.width()) << qint32(picture.height()) << qint32(picture.format());
    // Packing a large one would take longer than copying it.
    stream.writeRawData(reinterpret_cast<const char*>(picture.constBits()),
                        static_cast<int>(picture.sizeInBytes()));
}

QImage read_picture(QDataStream& stream) {
    qint32 width = 0, height = 0, format = 0;
    stream >> width >> height >> format;
    QImage picture(width, height, QImage::Format(format));
    stream.readRawData(reinterpret_cast<char*>(picture.bits()), static_cast<int>(picture.sizeInBytes()));
    return picture;
}

// A program that was killed may stay the owner for a moment.
bool becomes_free() {
    xcb_connection_t* connection = xcb_connect(nullptr, nullptr);
    bool is_free = false;
    for (int tries = 0; tries < 100 && !is_free && !xcb_connection_has_error(connection); ++tries) {
        if (tries > 0) QThread::msleep(20);
        const xcb_atom_t clipboard = x11_atom(connection, "CLIPBOARD");
        if (clipboard == XCB_ATOM_NONE) break;
        const std::unique_ptr<xcb_get_selection_owner_reply_t, decltype(&free)> owner(
            xcb_get_selection_owner_reply(connection, xcb_get_selection_owner(connection, clipboard),
                                          nullptr),
            free);
        is_free = owner && owner->owner == XCB_NONE;
    }
    xcb_disconnect(connection);
    return is_free;
}

}  // namespace

ClipboardKeeper::ClipboardKeeper() {
    if (!x11_connection()) return;  // elsewhere only a program with a window in front may copy
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, [this] { remember_copied(); });
}

void ClipboardKeeper::remember_copied() {
    const QClipboard* clipboard = QGuiApplication::clipboard();
    const QMimeData* data = clipboard->ownsClipboard() ? clipboard->mimeData() : nullptr;
    const bool is_ours = data && !data->formats().isEmpty();
    if (!memory_ && is_ours) {
        memory_ = File(memfd_create("clipboard", MFD_CLOEXEC));
        if (flock(memory_.descriptor(), LOCK_EX) != 0) memory_ = {};
    }
    QFile file;
    if (!memory_ || !file.open(memory_.descriptor(), QFile::ReadWrite | QFile::Unbuffered)) return;
    write_order(memory_, Order::Leave);
    if (!file.resize(sizeof(Order)) || !file.seek(sizeof(Order)) || !is_ours) return;
    QDataStream stream(&file);
    stream << data->html() << data->text();
    write_picture(stream, qvariant_cast<QImage>(data->imageData()));
    if (stream.status() == QDataStream::Ok && start_process()) write_order(memory_, Order::TakeIfFree);
}

bool ClipboardKeeper::start_process() {
    if (process_ > 0 && kill(static_cast<pid_t>(process_), 0) == 0) return true;
    QProcess keeper;
    keeper.setProgram(QCoreApplication::applicationFilePath());
    keeper.setArguments({clipboard_keeper_role});
    keeper.setStandardInputFile(QString("/proc/self/fd/%1").arg(memory_.descriptor()));
    keeper.setStandardOutputFile(QProcess::nullDevice());
    keeper.setStandardErrorFile(QProcess::nullDevice());
    keeper.setWorkingDirectory("/");
    return keeper.startDetached(&process_);
}

void ClipboardKeeper::hand_over() {
    const QClipboard* clipboard = QGuiApplication::clipboard();
    if (!memory_ || !clipboard->ownsClipboard() || !start_process()) return;
    QEventLoop until_taken;
    connect(clipboard, &QClipboard::dataChanged, &until_taken, [&] {
        if (!clipboard->ownsClipboard()) until_taken.quit();
    });
    QTimer::singleShot(1500, &until_taken, &QEventLoop::quit);
    write_order(memory_, Order::Take);
    flock(memory_.descriptor(), LOCK_UN);
    until_taken.exec();
}

int run_clipboard_keeper(int argc, char** argv) {
    while (flock(STDIN_FILENO, LOCK_EX) != 0)
        if (errno != EINTR) return 1;
    auto order = Order::Leave;
    if (read(STDIN_FILENO, &order, sizeof order) != sizeof order || order == Order::Leave) return 0;
    if (order == Order::TakeIfFree && !becomes_free()) return 0;

    const QGuiApplication application(argc, argv);
    auto* data = new QMimeData;
    {
        QFile input;
        if (!input.open(STDIN_FILENO, QFile::ReadOnly) || !input.seek(sizeof order)) return 1;
        QDataStream stream(&input);
        QString html, text;
        stream >> html >> text;
        const QImage picture = read_picture(stream);
        if (stream.status() != QDataStream::Ok) return 1;
        if (!html.isEmpty()) data->setHtml(html);
        if (!text.isEmpty()) data->setText(text);
        if (!picture.isNull()) data->setImageData(picture);
    }
    QClipboard* clipboard = QGuiApplication::clipboard();
    clipboard->setMimeData(data);
    QObject::connect(clipboard, &QClipboard::dataChanged, clipboard, [clipboard] {
        if (!clipboard->ownsClipboard()) QCoreApplication::quit();
    });
    return QGuiApplication::exec();
}

}  // namespace lumora::gui
