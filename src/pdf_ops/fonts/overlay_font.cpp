#include "pdf_ops/fonts/overlay_font.h"

#include <fmt/format.h>
#include <hb-ot.h>
#include <hb-subset.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "base/text.h"
#include "platform/files.h"

namespace lumora::pdf_ops {
namespace {

constexpr std::string_view regular_files[] = {
    "assets/fonts/Inter-Regular.ttf",
    "assets/fonts/Roboto-Regular.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
    "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf",
};
constexpr std::string_view bold_files[] = {
    "assets/fonts/Inter-Bold.ttf",
    "assets/fonts/Roboto-Bold.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf",
    "/usr/share/fonts/truetype/liberation/LiberationSans-Bold.ttf",
};

template <typename T>
std::unique_ptr<T, void (*)(T*)> owned(T* object, void (*destroy)(T*)) {
    return {object, destroy};
}

// Null when the file is missing or has no TrueType outlines.
hb_font_t* open_font(const std::filesystem::path& path) {
    const auto file = owned(hb_blob_create_from_file_or_fail(path.c_str()), &hb_blob_destroy);
    if (!file) return nullptr;
    const auto face = owned(hb_face_create(file.get(), 0), &hb_face_destroy);
    const auto outlines =
        owned(hb_face_reference_table(face.get(), HB_TAG('g', 'l', 'y', 'f')), &hb_blob_destroy);
    if (hb_face_get_glyph_count(face.get()) == 0 || hb_blob_get_length(outlines.get()) == 0) return nullptr;
    return hb_font_create(face.get());
}

template <std::size_t Count>
hb_font_t* find_font(const std::string_view (&files)[Count]) {
    for (const std::string_view file : files)  // an absolute path stays as it is
        if (hb_font_t* font = open_font(executable_folder() / file)) return font;
    return nullptr;
}

}  // namespace

OverlayFont::OverlayFont(hb_font_t* font) : font_(font, &hb_font_destroy) {}

Result<OverlayFont> OverlayFont::load(bool bold) {
    hb_font_t* font = bold ? find_font(bold_files) : nullptr;
    if (!font) font = find_font(regular_files);
    if (!font)
        return fail(
            "Không tìm thấy font TrueType hỗ trợ tiếng Việt Unicode trên hệ thống hoặc assets/fonts/");
    return OverlayFont(font);
}

std::uint32_t OverlayFont::glyph_of(char32_t character) const {
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(font_.get(), character, &glyph) ? glyph : 0;
}

float OverlayFont::advance(std::uint32_t glyph) const {
    const auto em = static_cast<float>(std::max(hb_face_get_upem(hb_font_get_face(font_.get())), 1u));
    return static_cast<float>(hb_font_get_glyph_h_advance(font_.get(), glyph)) / em;
}

float OverlayFont::measure_text_width(std::string_view text, float size) const {
    float width = 0;
    for (const char32_t character : to_utf32(to_nfc(text))) width += advance(glyph_of(character)) * size;
    return width;
}

std::vector<std::string> OverlayFont::wrap_overlay_text(std::string_view text, float width, float size,
                                                        bool wrap) const {
    std::vector<std::string> lines;
    const std::string composed = to_nfc(text);
    const auto fits = [&](std::string_view line) { return measure_text_width(line, size) <= width; };
    for (std::size_t start = 0; start <= composed.size();) {
        const std::size_t end = std::min(composed.find('\n', start), composed.size());
        const std::string_view piece = std::string_view(composed).substr(start, end - start);
        start = end + 1;
        if (!wrap) {
            lines.emplace_back(piece);
            continue;
        }
        std::string current;
        for (const std::string_view word : split_words(piece)) {
            std::string longer = current.empty() ? std::string(word) : current + ' ' + std::string(word);
            if (fits(longer)) {
                current = std::move(longer);
                continue;
            }
            if (!current.empty()) lines.push_back(std::exchange(current, {}));
            for (std::size_t at = 0; at < word.size();) {
                std::string part = current;
                append_utf8(part, next_character(word, at));
                if (!current.empty() && !fits(part)) {
                    part.erase(0, current.size());
                    lines.push_back(std::move(current));
                }
                current = std::move(part);
            }
        }
        lines.push_back(std::move(current));
    }
    return lines;
}

std::string OverlayFont::encode_text_as_glyph_ids(std::string_view text) {
    std::string codes = "<";
    for (const char32_t character : to_utf32(to_nfc(text))) {
        const auto glyph = static_cast<std::uint16_t>(glyph_of(character));
        codes += fmt::format("{:04X}", glyph);
        const int width = static_cast<int>(std::lround(advance(glyph) * 1000));
        const auto [entry, is_new] = used_.try_emplace(glyph, Glyph{character, width});
        if (!is_new) entry->second.character = std::min(entry->second.character, character);
    }
    return codes + ">";
}

Result<OverlayFont::Subset> OverlayFont::subset_truetype_font() const {
    hb_face_t* face = hb_font_get_face(font_.get());
    const auto input = owned(hb_subset_input_create_or_fail(), &hb_subset_input_destroy);
    if (!input) return fail("Không thể rút gọn phông chữ");
    // Hints serve small screens of old and the layout tables serve typing: a PDF needs neither.
    hb_subset_input_set_flags(input.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NO_HINTING);
    hb_set_t* dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (const hb_tag_t table :
         {HB_TAG('G', 'S', 'U', 'B'), HB_TAG('G', 'P', 'O', 'S'), HB_TAG('G', 'D', 'E', 'F')})
        hb_set_add(dropped, table);
    for (const auto& [glyph, _] : used_) hb_set_add(hb_subset_input_glyph_set(input.get()), glyph);
    const auto subset = owned(hb_subset_or_fail(face, input.get()), &hb_face_destroy);
    if (!subset) return fail("Không thể rút gọn phông chữ");

    const auto file = owned(hb_face_reference_blob(subset.get()), &hb_blob_destroy);
    const auto head = owned(hb_face_reference_table(face, HB_TAG('h', 'e', 'a', 'd')), &hb_blob_destroy);
    unsigned size = 0, head_size = 0;
    const char* bytes = hb_blob_get_data(file.get(), &size);
    const char* header = hb_blob_get_data(head.get(), &head_size);
    const double em = std::max(hb_face_get_upem(face), 1u);
    const auto thousandths = [&](int units) { return static_cast<int>(std::lround(units * 1000 / em)); };
    Subset result{.font_file = std::string(bytes, size), .glyphs = used_};
    constexpr std::size_t box_place = 36;
    for (std::size_t i = 0; i < 4 && head_size >= box_place + 8; ++i) {
        const auto byte = [&](std::size_t at) {
            return static_cast<std::uint8_t>(header[box_place + 2 * i + at]);
        };
        result.font_box[i] = thousandths(static_cast<std::int16_t>(byte(0) << 8 | byte(1)));
    }
    hb_font_extents_t extents{};
    hb_font_get_h_extents(font_.get(), &extents);
    result.ascent = thousandths(extents.ascender);
    result.descent = thousandths(extents.descender);
    return result;
}

}  // namespace lumora::pdf_ops
