#pragma once

#include <QLabel>
#include <QScrollArea>
#include <QSpinBox>
#include <QToolButton>
#include <QVBoxLayout>

#include "gui/dialogs/split_names_panel.h"

namespace lumora::gui {

class EditorServices;

// The files that a document will be split into: where it is cut, and what they are called.
class SplitPlanPanel : public QWidget {
  public:
    SplitPlanPanel(EditorServices& services, SplitSession& session);

    std::function<void(std::size_t part)> on_part = [](std::size_t) {};  // is to be looked at
    std::function<void()> on_names = [] {};                              // one has changed, or a list waits
    [[nodiscard]] bool has_pending_names() const { return names_->is_pending(); }

    // `part`: the one that is looked at.
    void refresh(std::size_t part, bool all_pages_blank);
    void open_points();
    void offer_cut_after(std::size_t page);  // from 1: the page that the user looks at

  private:
    void show_points();
    void show_parts(std::size_t chosen);
    void change_points(std::vector<pdf_ops::PageRange> points);

    SplitSession& session_;
    QLabel *title_, *hint_, *message_;
    QToolButton *edit_points_, *name_parts_, *confirm_;
    QWidget* points_ = new QWidget;
    QSpinBox* new_point_ = nullptr;  // after which page
    SplitNamesPanel* names_;
    QScrollArea* area_ = new QScrollArea;
    QWidget* parts_ = new QWidget;
};

}  // namespace lumora::gui
