#include "pdf_ops/output/overlay_fonts.h"

#include <fmt/format.h>

#include "base/text.h"

namespace lumora::pdf_ops {
namespace {

constexpr const char* font_names[] = {"OrviSUB+OrviRegular", "OrviSUB+OrviBold"};

std::string to_unicode_map(const std::map<std::uint16_t, OverlayFont::Glyph>& glyphs) {
    std::string map =
        "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
        "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
        "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    constexpr std::size_t most = 100;  // that a reader must accept in one block
    std::size_t left = glyphs.size(), in_block = 0;
    for (const auto& [glyph, meaning] : glyphs) {
        if (in_block == 0) map += fmt::format("{} beginbfchar\n", in_block = std::min(left, most));
        map += fmt::format("<{:04X}> <", glyph);
        std::string character;
        append_utf8(character, meaning.character);
        for (const char16_t unit : to_utf16(character))
            map += fmt::format("{:04X}", static_cast<unsigned>(unit));
        map += ">\n";
        --left;
        if (--in_block == 0) map += "endbfchar\n";
    }
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

// Codes in the pages are glyph numbers of the whole font, which the subset keeps.
QPDFObjectHandle make_type0_font(QPDF& output, const OverlayFont::Subset& subset, const char* name) {
    QPDFObjectHandle file = output.newStream(subset.font_file);
    file.getDict().replaceKey("/Length1",
                              QPDFObjectHandle::newInteger(static_cast<long long>(subset.font_file.size())));
    std::string widths;
    for (const auto& [glyph, meaning] : subset.glyphs)
        widths += fmt::format("{} [{}] ", glyph, meaning.width);

    const auto& box = subset.font_box;
    QPDFObjectHandle descriptor = QPDFObjectHandle::parse(fmt::format(
        "<< /Type /FontDescriptor /FontName /{} /Flags 32 /FontBBox [{} {} {} {}] /ItalicAngle 0 /Ascent {} "
        "/Descent {} /CapHeight {} /StemV 80 >>",
        name, box[0], box[1], box[2], box[3], subset.ascent, subset.descent, subset.ascent));
    descriptor.replaceKey("/FontFile2", file);
    QPDFObjectHandle descendant = QPDFObjectHandle::parse(fmt::format(
        "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /{} /CIDSystemInfo << /Registry (Adobe) /Ordering "
        "(Identity) /Supplement 0 >> /DW 500 /W [{}] /CIDToGIDMap /Identity >>",
        name, widths));
    descendant.replaceKey("/FontDescriptor", output.makeIndirectObject(descriptor));
    QPDFObjectHandle font = QPDFObjectHandle::parse(
        fmt::format("<< /Type /Font /Subtype /Type0 /BaseFont /{} /Encoding /Identity-H >>", name));
    font.replaceKey("/DescendantFonts", QPDFObjectHandle::newArray({output.makeIndirectObject(descendant)}));
    font.replaceKey("/ToUnicode", output.newStream(to_unicode_map(subset.glyphs)));
    return font;
}

}  // namespace

Result<OverlayFonts::Face*> OverlayFonts::get(bool bold) {
    std::optional<Face>& face = faces_[bold];
    if (!face)
        face =
            Face{TRY(OverlayFont::load(bold)), output_.makeIndirectObject(QPDFObjectHandle::newDictionary()),
                 bold ? "/OrviBold" : "/OrviReg"};
    return &*face;
}

Result<> OverlayFonts::embed() {
    for (std::size_t bold = 0; bold < faces_.size(); ++bold)
        if (faces_[bold])
            output_.replaceObject(
                faces_[bold]->object.getObjGen(),
                make_type0_font(output_, TRY(faces_[bold]->font.subset_truetype_font()), font_names[bold]));
    return {};
}

}  // namespace lumora::pdf_ops
