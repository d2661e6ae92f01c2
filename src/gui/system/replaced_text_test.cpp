#include "gui/system/replaced_text.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QInputMethodQueryEvent>
#include <QLineEdit>
#include <QTextEdit>

namespace lumora::gui {
namespace {

TEST(ReplacedText, InputMethodsDontSeeWhatTypingReplaces) {
    hide_selections_from_input_methods(*qApp);
    const auto ask = [](QWidget& field) {
        QInputMethodQueryEvent query(Qt::ImSurroundingText | Qt::ImCursorPosition | Qt::ImAnchorPosition);
        QCoreApplication::sendEvent(&field, &query);
        EXPECT_EQ(query.value(Qt::ImCursorPosition), query.value(Qt::ImAnchorPosition));
        QString text = query.value(Qt::ImSurroundingText).toString();
        return text.insert(query.value(Qt::ImCursorPosition).toInt(), '|').toStdString();
    };
    QLineEdit line("Ăn Bánh mì");
    line.setCursorPosition(7);
    EXPECT_EQ(ask(line), "Ăn Bánh| mì");
    line.setSelection(3, 4);
    EXPECT_EQ(ask(line), "Ăn | mì");
    line.setSelection(7, -4);
    EXPECT_EQ(ask(line), "Ăn | mì");

    QTextEdit lines("Một<br>Bánh");
    lines.selectAll();
    EXPECT_EQ(ask(lines), "|");
}

}  // namespace
}  // namespace lumora::gui
