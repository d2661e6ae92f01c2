#pragma once

#include <QComboBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QWidget>
#include <optional>

#include "gui/state/split_names.h"
#include "gui/state/split_session.h"

class QCheckBox;

namespace lumora::gui {

class EditorServices;

// Names for all parts at once: pasted, one a line, or out of a column of a workbook. A list that has come
// waits until it is applied or dropped.
class SplitNamesPanel : public QWidget {
  public:
    SplitNamesPanel(EditorServices& services, SplitSession& session);

    std::function<void()> on_changed = [] {};  // a list waits, or waits no longer
    [[nodiscard]] bool is_pending() const { return pending_; }
    void refresh();  // for another number of parts

  private:
    struct Sheet {
        XlsxWorkbook workbook;
        std::size_t index = 0;
        SheetCells cells;
    };

    [[nodiscard]] std::vector<std::string> pasted_names() const;
    [[nodiscard]] std::vector<std::string> names_in_sheet() const;
    QWidget* make_sheet_row();
    void choose_workbook();
    void read_sheet(std::function<Result<Sheet>()> read);
    void show_sheet(Sheet sheet);
    void apply(const std::vector<std::string>& names);
    void drop();
    void set_pending(bool pending);

    SplitSession& session_;
    QLabel* title_;
    QPlainTextEdit* pasted_ = new QPlainTextEdit;
    QToolButton *apply_pasted_, *drop_;
    QLabel *pasted_count_, *message_;
    QWidget* sheet_row_;
    QComboBox *sheets_ = new QComboBox, *columns_ = new QComboBox;
    QCheckBox* skip_header_;
    QLabel* sheet_names_;
    QToolButton* apply_sheet_;
    std::optional<Sheet> sheet_;
    bool pending_ = false;
    FollowedTask reader_;
};

}  // namespace lumora::gui
