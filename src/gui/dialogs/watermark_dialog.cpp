#include "gui/dialogs/watermark_dialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

#include "gui/dialogs/number_fields.h"
#include "gui/dialogs/picture_view.h"
#include "gui/dialogs/render_pdf.h"
#include "gui/dialogs/tool_dialog.h"
#include "gui/parts/parts.h"
#include "gui/state/document_settings.h"
#include "gui/state/documents.h"
#include "gui/state/editor_services.h"
#include "pdf_ops/output/output_pdf.h"

namespace lumora::gui {
namespace {

class WatermarkDialog : public ToolDialog {
  public:
    WatermarkDialog(QWidget& window, EditorServices& services, Documents& documents)
        : ToolDialog(window, services, documents, "Watermark & Đánh số trang"),
          settings_(watermark_settings(documents)),
          preview_(services.tool_tasks) {
        auto* settings = new QVBoxLayout;
        settings->setSpacing(8);
        use_watermark_ = add_switch(*settings, "Bật Watermark chữ mờ trên trang", watermark_.enabled,
                                    make_watermark_fields());
        settings->addSpacing(4);
        settings->addWidget(make_rule(Qt::Horizontal));
        settings->addSpacing(4);
        use_numbers_ =
            add_switch(*settings, "Bật Đánh số trang tự động", numbers_.enabled, make_number_fields());
        settings->addStretch();
        picture_ = new PictureView;
        picture_->setMinimumSize(330, 430);
        auto* sides = new QHBoxLayout;
        sides->setSpacing(18);
        sides->addLayout(settings);
        sides->addWidget(picture_, 1);
        content().addLayout(sides);
        connect(add_main_button("Áp dụng lên PDF"), &QPushButton::clicked, this, [this] { apply(); });
        changed_.setSingleShot(true);
        changed_.setInterval(150);
        connect(&changed_, &QTimer::timeout, this, [this] { show_page(); });
        picture_->show_note("Đang tạo bản xem trước…");
        show_page();
        fit_content();
    }

  private:
    QCheckBox* add_switch(QVBoxLayout& column, const QString& label, bool on, QWidget* fields) {
        auto* box = new QCheckBox(label);
        box->setChecked(on);
        fields->setEnabled(on);
        connect(box, &QCheckBox::toggled, fields, &QWidget::setEnabled);
        connect(box, &QCheckBox::toggled, this, [this] { changed_.start(); });
        column.addWidget(box);
        column.addWidget(fields);
        return box;
    }

    // The fields tell the timer; show_page() and apply() read them.
    QLineEdit* make_text(const std::string& text) {
        auto* field = new QLineEdit(to_qstring(text));
        field->setMinimumWidth(230);
        connect(field, &QLineEdit::textChanged, this, [this] { changed_.start(); });
        return field;
    }
    QCheckBox* make_skip(bool on) {
        auto* box = new QCheckBox("Bỏ qua trang bìa (trang 1)");
        box->setChecked(on);
        connect(box, &QCheckBox::toggled, this, [this] { changed_.start(); });
        return box;
    }

    QWidget* make_watermark_fields() {
        auto* fields = new QWidget;
        NumberFields rows(*fields);
        rows.add("Chữ Watermark", text_ = make_text(watermark_.text));
        opacity_ =
            rows.add_slider("Độ đậm", 8, 65, static_cast<int>(std::lround(watermark_.opacity * 100)), "%");
        angle_ =
            rows.add_slider("Góc nghiêng", -85, 85, static_cast<int>(std::lround(watermark_.angle_deg)), "°");
        for (QSlider* slider : {opacity_, angle_})
            connect(slider, &QSlider::valueChanged, this, [this] { changed_.start(); });
        rows.add({}, skip_watermark_ = make_skip(watermark_.skip_first_page));
        return fields;
    }

    QWidget* make_number_fields() {
        auto* fields = new QWidget;
        NumberFields rows(*fields);
        rows.add("Mẫu chữ", format_ = make_text(numbers_.format));
        format_->setToolTip("{page}: số của trang · {total}: tổng số trang");
        rows.add({}, make_label("{page}: số của trang · {total}: tổng số trang", "dim"));
        place_ = new QComboBox;  // in the order of PageNumberPosition
        place_->addItems({"Dưới phải", "Dưới giữa", "Dưới trái", "Trên phải", "Trên giữa"});
        place_->setCurrentIndex(static_cast<int>(numbers_.position));
        connect(place_, &QComboBox::currentIndexChanged, this, [this] { changed_.start(); });
        rows.add("Vị trí", place_);
        rows.add({}, skip_numbers_ = make_skip(numbers_.skip_first_page));
        return fields;
    }

    void read_fields() {
        watermark_.enabled = use_watermark_->isChecked();
        watermark_.text = text_->text().toStdString();
        watermark_.opacity = static_cast<float>(opacity_->value()) / 100;
        watermark_.angle_deg = static_cast<float>(angle_->value());
        watermark_.skip_first_page = skip_watermark_->isChecked();
        numbers_.enabled = use_numbers_->isChecked();
        numbers_.format = format_->text().toStdString();
        numbers_.position = static_cast<PageNumberPosition>(place_->currentIndex());
        numbers_.skip_first_page = skip_numbers_->isChecked();
    }

    // The page as it is written, not a drawing of our own.
    void show_page() {
        read_fields();
        const std::size_t page = documents().current_page();
        pdf_ops::PageDecorations decorations{watermark_,
                                             numbers_,
                                             {static_cast<std::uint32_t>(page)},
                                             static_cast<std::uint32_t>(documents().page_count())};
        if (!watermark_.enabled) decorations.watermark.reset();
        if (!numbers_.enabled) decorations.page_numbers.reset();
        preview_.start<QImage>(
            [&pdf = services().context.pdf, slot = *documents().tab()->pages()[page],
             decorations](TaskProgress&) -> Result<QImage> {
                return render_page_of(pdf, TRY(pdf_ops::build_output_pdf({slot}, decorations, pdf)), 0, 110);
            },
            [this](Result<QImage> picture) {
                if (picture)
                    picture_->show_picture(*picture);
                else
                    picture_->show_note("Không thể xem trước: " + to_qstring(picture.error().message));
            });
    }

    void apply() {
        read_fields();
        if (apply_watermark_page_numbers(services(), documents(), settings_)) return accept();
        show_message("Không có thay đổi nào để áp dụng.");
    }

    PageDecorationSettings settings_;
    WatermarkConfig& watermark_ = settings_.watermark;
    PageNumberConfig& numbers_ = settings_.page_numbers;

    QCheckBox *use_watermark_, *use_numbers_, *skip_watermark_, *skip_numbers_;
    QLineEdit *text_, *format_;
    QSlider *opacity_, *angle_;
    QComboBox* place_;
    PictureView* picture_;
    QTimer changed_;
    FollowedTask preview_;
};

}  // namespace

void open_watermark_dialog(QWidget& window, EditorServices& services, Documents& documents) {
    if (!documents.page_count() || !documents.commit_pending_text_edit()) return;
    (new WatermarkDialog(window, services, documents))->open();
}

}  // namespace lumora::gui
