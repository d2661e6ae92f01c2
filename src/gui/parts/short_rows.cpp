#include "gui/parts/short_rows.h"

#include <QStringList>

namespace lumora::gui {

QString in_short_rows(const QString& text) {
    constexpr qsizetype longest = 100;  // letters
    QStringList rows;
    for (QStringView rest : QStringView(text).split(u'\n')) {
        while (rest.size() > longest) {
            const qsizetype space = rest.first(longest).lastIndexOf(u' ');
            rows << rest.first(space > 0 ? space : longest).toString();
            rest = rest.sliced(rows.last().size()).trimmed();
        }
        rows << rest.toString();
    }
    return rows.join('\n');
}

}  // namespace lumora::gui
