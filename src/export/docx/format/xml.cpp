#include "export/docx/format/xml.h"

#include "base/text.h"

namespace lumora::docx {

XmlWriter& XmlWriter::open(std::string_view element) {
    end_start_tag();
    text_ += '<';
    text_ += element;
    in_start_tag_ = true;
    open_elements_ += element;
    open_elements_ += '/';
    return *this;
}

XmlWriter& XmlWriter::close() {
    open_elements_.pop_back();
    const std::size_t before = open_elements_.rfind('/');
    const std::size_t start = before == std::string::npos ? 0 : before + 1;
    if (in_start_tag_) {
        text_ += "/>";
        in_start_tag_ = false;
    } else {
        text_ += "</";
        text_.append(open_elements_, start);
        text_ += '>';
    }
    open_elements_.resize(start);
    return *this;
}

XmlWriter& XmlWriter::attribute(std::string_view name, std::string_view value) {
    text_ += ' ';
    text_ += name;
    text_ += "=\"";
    escape(value);
    text_ += '"';
    return *this;
}

XmlWriter& XmlWriter::attribute(std::string_view name, std::int64_t value) {
    return attribute(name, std::to_string(value));
}

XmlWriter& XmlWriter::text(std::string_view value) {
    end_start_tag();
    escape(value);
    return *this;
}

XmlWriter& XmlWriter::flag(std::string_view element) {
    return open(element).close();
}

XmlWriter& XmlWriter::value(std::string_view element, std::string_view value) {
    return open(element).attribute("w:val", value).close();
}

XmlWriter& XmlWriter::value(std::string_view element, std::int64_t value) {
    return open(element).attribute("w:val", value).close();
}

void XmlWriter::end_start_tag() {
    if (in_start_tag_) text_ += '>';
    in_start_tag_ = false;
}

void XmlWriter::escape(std::string_view value) {
    for (std::size_t i = 0; i < value.size();) {
        const char32_t c = next_character(value, i);
        if (!is_xml_character(c)) continue;
        switch (c) {
            case '&':
                text_ += "&amp;";
                break;
            case '<':
                text_ += "&lt;";
                break;
            case '>':
                text_ += "&gt;";
                break;
            case '"':
                text_ += "&quot;";
                break;
            default:
                append_utf8(text_, c);
        }
    }
}

}  // namespace lumora::docx
