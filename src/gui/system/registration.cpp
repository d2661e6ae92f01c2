#include "gui/system/registration.h"

#include <QBuffer>
#include <QFile>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QProcess>
#include <QStandardPaths>
#include <QStringList>
#include <map>

#include "base/file_write.h"
#include "gui/look/brand.h"
#include "platform/files.h"

namespace lumora::gui {
namespace {

const QString entry_name = "lumora-ocr-editor.desktop";

// As the Exec key of a desktop entry wants it: quoted for the command, then once more for the file.
QByteArray quoted(const std::filesystem::path& program) {
    std::string text = "\"";
    for (const char c : program.string()) {
        if (c == '"' || c == '`' || c == '$') text += "\\\\";
        if (c == '\\') text += "\\\\\\";
        if (c == '%') text += '%';
        text += c;
    }
    return QByteArray::fromStdString(text + '"');
}

bool write_if_changed(const std::filesystem::path& path, const QByteArray& content) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly) && file.readAll() == content) return false;
    std::error_code error;
    std::filesystem::create_directories(path.parent_path(), error);
    return !error && write_file_atomic(path, {content.constData(), static_cast<std::size_t>(content.size())})
                         .has_value();
}

QByteArray installed_entry() {
    QFile file(":/" + entry_name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QString answer_of_xdg_mime(const QStringList& arguments) {
    QProcess process;
    process.start("xdg-mime", arguments);
    return process.waitForFinished() ? QString::fromUtf8(process.readAllStandardOutput()).trimmed()
                                     : QString();
}

// What opens our kinds of files now: the desktop entry of each program, with its types.
std::map<QString, QStringList> default_programs() {
    std::map<QString, QStringList> programs;
    for (const QByteArray& line : installed_entry().split('\n')) {
        if (!line.startsWith("MimeType=")) continue;
        for (const QString& type : QString::fromUtf8(line.mid(9)).split(';', Qt::SkipEmptyParts))
            if (const QString program = answer_of_xdg_mime({"query", "default", type}); !program.isEmpty())
                programs[program] << type;
    }
    return programs;
}

}  // namespace

bool register_program(const std::filesystem::path& data, const std::filesystem::path& program) {
    // A line break would begin another key.
    if (program.string().find_first_of("\n\r") != std::string::npos) return false;
    QByteArray entry = installed_entry();
    if (entry.isEmpty()) return false;
    entry.replace("Exec=lumora_ocr ", "Exec=" + quoted(program) + ' ');
    QByteArray icon;
    QBuffer buffer(&icon);
    QImage picture(128, 128, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    brand_icon().paint(&painter, picture.rect());
    painter.end();
    picture.save(&buffer, "PNG");
    const bool icon_written =
        write_if_changed(data / "icons/hicolor/128x128/apps/lumora-ocr-editor.png", icon);
    return write_if_changed(data / "applications" / entry_name.toStdString(), entry) || icon_written;
}

void register_this_program() {
    const auto folder = executable_folder();
    const std::filesystem::path data =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation).toStdString();
    // An installed program has its entry already. One of the user's own would hide it.
    const auto installed = folder.parent_path().parent_path() / "share";
    std::error_code ignored;
    for (const QString& shared : QStandardPaths::standardLocations(QStandardPaths::GenericDataLocation))
        if (const std::filesystem::path place = shared.toStdString();
            place != data && std::filesystem::equivalent(place, installed, ignored) &&
            std::filesystem::exists(place / "applications" / entry_name.toStdString(), ignored)) {
            std::filesystem::remove(data / "applications" / entry_name.toStdString(), ignored);
            return;
        }
    // Where the desktop names no program for a type, an entry of the user's own goes before all others. So
    // theirs are named first: who closes the editor meanwhile has the entry written at the next start.
    if (!std::filesystem::exists(data / "applications" / entry_name.toStdString(), ignored))
        for (const auto& [program, types] : default_programs())
            answer_of_xdg_mime(QStringList{"default", program} + types);
    if (!register_program(data, folder / "lumora_ocr")) return;
    const QString update = QStandardPaths::findExecutable("update-desktop-database");
    if (!update.isEmpty())
        QProcess::startDetached(update, {"-q", QString::fromStdString((data / "applications").string())});
}

}  // namespace lumora::gui
