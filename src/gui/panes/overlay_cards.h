#pragma once

#include <QWidget>

#include "gui/panes/overlay_list.h"
#include "gui/state/page_overlays.h"

namespace lumora::gui {

class Display;
class Documents;

// What lies over the page as a list, and below it what is selected there, or the pen that marks text: its
// name, what can be changed, and how to get rid of it. Hidden when there is nothing to say.
class OverlayCards : public QWidget {
  public:
    OverlayCards(PageOverlays& overlays, Documents& documents, Display& display);
    void refresh();

    // Of the list.
    std::function<void()> on_selected = [] {};
    std::function<void()> on_entered = [] {};

  private:
    struct Card {
        const char* look;
        QString title;
        bool can_delete = true;
    };
    void add_card();
    void remove_card();
    void show_card(const Card& card, QWidget* body);
    [[nodiscard]] QWidget* make_redaction_styles(RedactionStyle now);
    [[nodiscard]] QWidget* make_colors(RgbColor now);

    PageOverlays& overlays_;
    Documents& documents_;
    Display& display_;
    OverlayList* list_;
    QWidget* card_ = nullptr;
};

}  // namespace lumora::gui
