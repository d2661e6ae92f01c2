#include "recognition/captured.h"

#include "base/log.h"
#include "base/text.h"
#include "preprocess/screen_picture.h"
#include "recognition/region.h"
#include "recognition/tables.h"
#include "store/line_flags.h"
#include "table/cells/cell_lines.h"
#include "table/cells/cell_ocr.h"
#include "words/line_merge.h"

namespace lumora::recognition {

Result<Page> recognize_captured(const Models& models, RgbImage captured, const Task& task) {
    const preprocess::PagePicture picture = preprocess::screen_on_paper(std::move(captured));
    auto engine = models.engine();
    if (!engine) return fail("Không thể khởi tạo OneOCR: " + engine.error().message, engine.error());
    auto lines = engine->among_marks().recognize_with_typography(picture, 0, task);
    if (!lines) return fail("Lỗi nhận diện chữ: " + lines.error().message, lines.error());

    Page page{.width = picture.gray.width(), .height = picture.gray.height(), .status = PageStatus::Done};
    page.lines = std::move(*lines);
    constexpr float fair_reading = 0.7f;
    std::erase_if(page.lines, [](const Line& line) {  // a lone stroke is dirt of a scan
        return is_blank(line.text) ||
               (std::string_view("Iil").contains(line.text) && line.score < fair_reading);
    });
    drop_grazed_lines(page.lines, page.height);
    merge_line_fragments(page.lines);
    if (page.lines.empty()) return page;

    table::sort_lines_into_rows(page.lines, table::estimate_row_tolerance(page.lines));

    auto tables = recognize_tables(models, {.picture = picture, .seal_removed = true, .ask_model = false},
                                   page.lines, task);
    TRY(task.go_on());
    if (tables)
        page.tables = std::move(*tables);
    else
        log(LogLevel::Warn, "lumora_ocr::command", "Lỗi nhận diện bảng: " + tables.error().with_causes());
    for (Line& line : page.lines) clean_ocr_lines(models.cleaner(), line, review_threshold);
    table::clean_auto_cell_texts(models.cleaner(), 0, page.tables, review_threshold);
    return page;
}

}  // namespace lumora::recognition
