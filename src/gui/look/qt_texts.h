#pragma once

#include <QTranslator>

namespace lumora::gui {

// Vietnamese for what Qt's own dialogs, buttons and text menus say: Debian has no translation.
class QtTexts : public QTranslator {
  public:
    using QTranslator::QTranslator;
    [[nodiscard]] bool isEmpty() const override { return false; }
    [[nodiscard]] QString translate(const char* context, const char* text, const char* disambiguation,
                                    int count) const override;
};

}  // namespace lumora::gui
