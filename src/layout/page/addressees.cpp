#include "layout/page/addressees.h"

#include <algorithm>

#include "base/phrases.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

bool has_dash(const LineView& line) {
    return starts_with_any(line.text, {"- ", "-", "– ", "+ "});
}

// Where the recipients begin: beside the salutation, or below it where each has a dash.
std::optional<float> recipients_x(std::span<const Row> rows, std::size_t first) {
    const Row& row = rows[first];
    if (row.lines.size() == 2) return row.lines[1]->box.x0;
    const bool alone = row.lines.size() == 1 && row.lines[0]->text.ends_with(':');
    if (!alone || first + 1 == rows.size() || !has_dash(*rows[first + 1].lines[0])) return std::nullopt;
    return rows[first + 1].lines[0]->box.x0;
}

// The lines of each recipient.
std::vector<LineList> part_recipients(const LineList& lines) {
    const bool dashes =
        std::ranges::count_if(lines, [](const LineView* line) { return has_dash(*line); }) > 1;
    const auto stops = [](const LineView* line) { return ends_with_any(line->text, {";", ",", "."}); };
    const bool stopped = std::ranges::any_of(lines.begin(), lines.end() - 1, stops);
    std::vector<LineList> recipients;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const bool begins = i == 0 || (dashes    ? has_dash(*lines[i])
                                       : stopped ? stops(lines[i - 1])
                                                 : lines[i]->begins_capital);
        if (begins) recipients.emplace_back();
        recipients.back().push_back(lines[i]);
    }
    return recipients;
}

}  // namespace

std::size_t take_addressees(std::span<const Row> rows, std::size_t first, LineList& pending,
                            const BodyContext& body) {
    const SynthesisContext& area = body.text_area;
    const LineView& salutation = *rows[first].lines[0];
    if (!opens_salutation(salutation)) return first;
    const auto x = recipients_x(rows, first);
    if (!x || *x - area.left_x < area.line_height) return first;

    const bool beside = rows[first].lines.size() == 2;
    LineList lines;
    if (beside) lines.push_back(rows[first].lines[1]);
    std::size_t end = first + 1;
    for (float bottom = rows[first].box().y1; end < rows.size(); ++end) {
        const Row& row = rows[end];
        const float indent = row.lines[0]->box.x0 - *x;
        if (row.lines.size() > 1 || row.box().y0 - bottom > 1.2f * area.line_height + area.extra_gap ||
            indent < -0.5f * area.line_height || indent > 1.5f * area.line_height)
            break;
        bottom = row.box().y1;
        lines.push_back(row.lines[0]);
    }
    if (lines.size() < 2) return first;
    body.flush(pending);

    if (!beside) {
        ParagraphBlock words = line_paragraph({rows[first].lines});
        words.left_indent = body.twips_to(words.box.x0);
        body.add_paragraph(std::move(words));
    }
    for (const LineList& own : part_recipients(lines)) {
        const bool is_first = beside && own.front() == lines.front();
        LineList all = own;
        if (is_first) all.insert(all.begin(), &salutation);
        ParagraphBlock recipient = line_paragraph(all);
        recipient.line_count = own.size();
        // What goes on in another line stands below the name, not below its dash.
        const float text_x = own.size() > 1 ? std::max(own[1]->box.x0, *x) : *x;
        recipient.left_indent = body.twips_to(text_x);
        recipient.hanging_indent = recipient.left_indent - body.twips_to(is_first ? salutation.box.x0 : *x);
        if (is_first) {
            const std::uint64_t blank = salutation.text.size();
            recipient.tabs = {{blank, blank + 1, body.twips_to(*x)}};
        }
        body.add_paragraph(std::move(recipient));
    }
    return end;
}

}  // namespace lumora::layout
