#pragma once

#include <QFrame>
#include <QToolButton>
#include <functional>
#include <vector>

#include "gui/capture/region_editing.h"

namespace lumora::gui {

enum class CaptureAction : std::uint8_t {
    Copy,
    Save,
    Pin,
    InsertPage,
    OpenInEditor,
    Read,
    ToggleSharp,
    Close
};

// The drawing tools, the colours and the undo button, in a column.
class ToolsColumn : public QFrame {
  public:
    explicit ToolsColumn(QWidget* parent);

    std::function<void(CaptureTool)> on_tool = [](CaptureTool) {};
    std::function<void(RgbColor)> on_color = [](RgbColor) {};
    std::function<void()> on_undo = [] {};

    void refresh(const RegionEditing& editing);

  private:
    std::vector<std::pair<CaptureTool, QToolButton*>> tools_;
    std::vector<std::pair<RgbColor, QAbstractButton*>> colors_;
    QToolButton* undo_;
};

// What becomes of the region, in a row.
class ActionsRow : public QFrame {
  public:
    ActionsRow(QWidget* parent, bool can_insert_page);

    std::function<void(CaptureAction)> on_action = [](CaptureAction) {};

    [[nodiscard]] int count() const { return count_; }
    void refresh(bool sharp, bool can_be_sharp);

  private:
    int count_ = 0;
    QToolButton* sharp_ = nullptr;
};

}  // namespace lumora::gui
