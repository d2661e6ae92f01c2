#pragma once

#include <QLayout>
#include <QList>

namespace lumora::gui {

// Puts widgets side by side and goes on in a new row where the width ends.
class FlowLayout : public QLayout {
  public:
    explicit FlowLayout(int gap = 4) {
        setSpacing(gap);
        setContentsMargins(0, 0, 0, 0);
    }
    ~FlowLayout() override;

    void addItem(QLayoutItem* item) override { items_.push_back(item); }
    [[nodiscard]] int count() const override { return static_cast<int>(items_.size()); }
    [[nodiscard]] QLayoutItem* itemAt(int index) const override { return items_.value(index); }
    QLayoutItem* takeAt(int index) override;
    [[nodiscard]] Qt::Orientations expandingDirections() const override { return {}; }
    [[nodiscard]] bool hasHeightForWidth() const override { return true; }
    [[nodiscard]] int heightForWidth(int width) const override { return arrange({0, 0, width, 0}, false); }
    [[nodiscard]] QSize sizeHint() const override { return minimumSize(); }
    [[nodiscard]] QSize minimumSize() const override;
    void setGeometry(const QRect& area) override;

  private:
    int arrange(const QRect& area, bool place) const;  // gives the height

    QList<QLayoutItem*> items_;
};

}  // namespace lumora::gui
