#pragma once

#include <QTableView>
#include <functional>
#include <memory>
#include <string>

#include "store/records.h"

namespace lumora::gui {

// The cells of a recognised table, with those that span several rows or columns in one piece.
class TableGrid : public QTableView {
  public:
    TableGrid();

    // `adds`: to the cells that are selected already.
    std::function<void(const TableCell&, bool adds)> on_picked = [](const TableCell&, bool) {};

    // `page` owns the table. `open_cell`: id of the cell that is being corrected, or empty.
    void show_table(std::shared_ptr<const Page> page, const Table& table, const std::string& open_cell);
    std::function<bool(const TableCell&)> is_selected = [](const TableCell&) { return false; };

  private:
    class Model;
    class Painter;
    Model* model_;
};

}  // namespace lumora::gui
