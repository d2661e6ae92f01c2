#pragma once

#include <QWidget>

#include "gui/state/page_overlays.h"

namespace lumora::gui {

// What is selected on the page, or the pen that marks text: its name, what can be changed, and how to
// get rid of it. Hidden when there is nothing to say.
class OverlayCards : public QWidget {
  public:
    OverlayCards(PageOverlays& overlays, EditorState& state);
    void refresh();

  private:
    struct Card {
        const char* look;
        QString title;
        bool can_delete = true;
    };
    void show_card(const Card& card, QWidget* body);
    [[nodiscard]] QWidget* make_redaction_styles(RedactionStyle now);
    [[nodiscard]] QWidget* make_colors(RgbColor now);

    PageOverlays& overlays_;
    EditorState& state_;
};

}  // namespace lumora::gui
