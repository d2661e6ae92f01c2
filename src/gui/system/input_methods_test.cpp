#include "gui/system/input_methods.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QInputMethodQueryEvent>
#include <QLineEdit>
#include <QTextEdit>

namespace lumora::gui {
namespace {

TEST(InputMethods, DontSeeWhatTypingReplaces) {
    get_words_whole(*qApp);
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

TEST(InputMethods, HandAWordOverOnce) {
    get_words_whole(*qApp);
    QLineEdit first, second;
    const auto send = [](QWidget& field, const QString& composing, const QString& word) {
        QInputMethodEvent event(composing, {});
        event.setCommitString(word);
        QCoreApplication::sendEvent(&field, &event);
    };
    send(first, "Việt", {});
    send(first, {}, "Việt");
    send(second, {}, {});
    send(second, {}, "Việt");  // the same one, late
    EXPECT_EQ(first.text().toStdString(), "Việt");
    EXPECT_EQ(second.text().toStdString(), "");
    send(second, "Việt", {});  // typed again
    send(second, {}, "Việt");
    EXPECT_EQ(second.text().toStdString(), "Việt");
    for (const char* letter : {"a", "a"}) send(second, {}, letter);  // never composed
    EXPECT_EQ(second.text().toStdString(), "Việtaa");
}

}  // namespace
}  // namespace lumora::gui
