#include "export/docx/typeset/page_setup.h"

#include <algorithm>

namespace lumora::docx {
namespace {

using namespace document;

using document::PageEntry;

Section blank_section(const PageEntry& entry) {
    Section section;
    section.width = entry.paper.width;
    section.height = entry.paper.height;
    section.top = section.left = section.bottom = section.right = 0;
    section.header = section.footer = 0;
    return section;
}

void append_line(Paragraph& paragraph, const document::RunningLine& line) {
    const RunStyle style{.size = line.font_size, .bold = line.bold, .italic = line.italic};
    const auto append = [&](std::string text) {
        if (!text.empty()) paragraph.runs.push_back({style, std::move(text)});
    };
    append(line.text.substr(0, line.number_at.value_or(line.text.size())));
    if (!line.number_at) return;
    paragraph.runs.push_back({style, PageNumber{}});
    append(line.text.substr(*line.number_at));
}

std::vector<Paragraph> build_rows(std::span<const std::vector<document::RunningLine>> rows) {
    std::vector<Paragraph> paragraphs;
    for (const auto& row : rows) {
        Paragraph& paragraph = paragraphs.emplace_back();
        paragraph.align = row.size() == 1 ? static_cast<Align>(row.front().place) : Align::Left;
        paragraph.spacing = Spacing{};
        for (const document::RunningLine& line : row) {
            if (row.size() > 1 && line.place != layout::Alignment::Left) {
                const bool center = line.place == layout::Alignment::Center;
                paragraph.tabs.push_back({center ? TabStop::Kind::Center : TabStop::Kind::Right, 0});
                paragraph.runs.push_back({{.size = line.font_size}, TabCharacter{}});
            }
            append_line(paragraph, line);
        }
    }
    return paragraphs;
}

// Room that a header or footer takes from the margin, or the text would be moved.
std::uint32_t height_of(const std::vector<Paragraph>& paragraphs) {
    std::uint32_t height = 0;
    for (const Paragraph& paragraph : paragraphs) height += paragraph.runs.front().style.size * 12;
    return height;
}

void fit_running_text(Document& document) {
    const RunningText& running = document.running;
    const auto fit = [](const std::vector<Paragraph>& paragraphs, std::uint32_t wanted, std::int32_t margin,
                        std::uint32_t& distance) {
        if (paragraphs.empty()) return;
        const std::int32_t room = margin - static_cast<std::int32_t>(height_of(paragraphs));
        distance = std::min(wanted, static_cast<std::uint32_t>(std::max(room, 0)));
    };
    const auto fit_section = [&](Section& section) {
        fit(running.header, running.header_distance, section.top, section.header);
        fit(running.footer, running.footer_distance, section.bottom, section.footer);
    };
    for (auto& element : document.body)
        if (auto* paragraph = std::get_if<Paragraph>(&element); paragraph && paragraph->section)
            fit_section(*paragraph->section);
    fit_section(document.section);
}

}  // namespace

Section page_section(const PageEntry& entry) {
    if (entry.paper.image_page) return blank_section(entry);
    const document::Margins margins = document::usable_margins(entry.paper);
    Section section;
    section.part = entry.paper.part;
    section.width = entry.paper.width;
    section.height = entry.paper.height;
    section.top = margins.top;
    section.left = margins.left;
    section.bottom = margins.bottom;
    section.right = margins.right;
    section.header = section.footer = std::min(entry.paper.height / 10, 567u);
    section.has_running_text = entry.has_running_text;
    return section;
}

void set_running_text(Document& document, const document::RunningText& running) {
    document.running = {.header = build_rows(running.header),
                        .footer = build_rows(running.footer),
                        .header_distance = running.header_distance,
                        .footer_distance = running.footer_distance,
                        .on_first_page = running.on_first_page,
                        .first_number = running.first_number};
    fit_running_text(document);
}

}  // namespace lumora::docx
