#include "gui/dialogs/render_pdf.h"

#include <QDir>
#include <QTemporaryFile>

#include "gui/parts/page_pictures.h"

namespace lumora::gui {

Result<QImage> render_page_of(PdfReader& reader, std::string_view pdf, std::size_t page, float dpi) {
    QTemporaryFile file(QDir::tempPath() + "/lumora-XXXXXX.pdf");  // readers want a file
    if (!file.open() || file.write(pdf.data(), static_cast<qint64>(pdf.size())) < 0 || !file.flush())
        return fail(file.errorString().toStdString());
    return to_qimage(
        TRY(reader.render_pdf_page(file.fileName().toStdString(), static_cast<std::uint32_t>(page), dpi)));
}

}  // namespace lumora::gui
