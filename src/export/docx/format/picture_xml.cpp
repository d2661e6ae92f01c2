#include "export/docx/format/picture_xml.h"

#include <string>

namespace lumora::docx {
namespace {

void write_place(XmlWriter& xml, const Picture::Behind& place, std::size_t number) {
    xml.attribute("simplePos", 0).attribute("relativeHeight", static_cast<std::int64_t>(number));
    xml.attribute("behindDoc", 1).attribute("locked", 0);
    xml.attribute("layoutInCell", 1).attribute("allowOverlap", 1);
    xml.open("wp:simplePos").attribute("x", 0).attribute("y", 0).close();
    const auto offset = [&](std::string_view element, std::string_view from, std::int64_t distance) {
        xml.open(element).attribute("relativeFrom", from);
        xml.open("wp:posOffset").text(std::to_string(distance)).close().close();
    };
    offset("wp:positionH", place.on_paper ? "page" : "column", place.x);
    offset("wp:positionV", place.on_paper ? "page" : "paragraph", place.y);
}

}  // namespace

void write_picture(XmlWriter& xml, const Picture& picture, std::size_t number) {
    const std::string name = "Picture " + std::to_string(number);
    const auto extent = [&](std::string_view element) {
        xml.open(element).attribute("cx", picture.width).attribute("cy", picture.height).close();
    };
    xml.open("w:drawing").open(picture.behind ? "wp:anchor" : "wp:inline");
    for (const char* side : {"distT", "distB", "distL", "distR"}) xml.attribute(side, 0);
    if (picture.behind) write_place(xml, *picture.behind, number);
    extent("wp:extent");
    if (picture.behind) xml.flag("wp:wrapNone");
    xml.open("wp:docPr").attribute("id", static_cast<std::int64_t>(number)).attribute("name", name).close();
    xml.open("a:graphic").open("a:graphicData");
    xml.attribute("uri", "http://schemas.openxmlformats.org/drawingml/2006/picture");
    xml.open("pic:pic").open("pic:nvPicPr");
    xml.open("pic:cNvPr").attribute("id", static_cast<std::int64_t>(number)).attribute("name", name).close();
    xml.flag("pic:cNvPicPr").close();
    xml.open("pic:blipFill");
    xml.open("a:blip").attribute("r:embed", "media" + std::to_string(picture.media)).close();
    xml.open("a:stretch").flag("a:fillRect").close().close();
    xml.open("pic:spPr").open("a:xfrm");
    xml.open("a:off").attribute("x", 0).attribute("y", 0).close();
    extent("a:ext");
    xml.close().open("a:prstGeom").attribute("prst", "rect").flag("a:avLst").close();
    xml.close().close().close().close().close().close();
}

}  // namespace lumora::docx
