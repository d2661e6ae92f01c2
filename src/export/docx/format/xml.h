#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lumora::docx {

// Whether XML 1.0 can hold the character at all, escaped or not.
[[nodiscard]] constexpr bool is_xml_character(char32_t c) {
    return c == '\t' || c == '\n' || c == '\r' || (c >= 0x20 && c != 0xFFFE && c != 0xFFFF);
}

// Writes XML as text. Characters that XML forbids are left out of values, so whatever a
// scan or a user put into a text, the result can be read.
class XmlWriter {
  public:
    XmlWriter() : text_("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n") {}

    XmlWriter& open(std::string_view element);
    XmlWriter& close();

    // For the element that was opened last, before anything is put into it.
    XmlWriter& attribute(std::string_view name, std::string_view value);
    XmlWriter& attribute(std::string_view name, std::int64_t value);
    XmlWriter& text(std::string_view value);

    // An element without content and with one attribute w:val at the most.
    XmlWriter& flag(std::string_view element);
    XmlWriter& value(std::string_view element, std::string_view value);
    XmlWriter& value(std::string_view element, std::int64_t value);

    [[nodiscard]] std::string take() { return std::move(text_); }

  private:
    void end_start_tag();
    void escape(std::string_view value);

    std::string text_;
    std::string open_elements_;  // names, each followed by '/'
    bool in_start_tag_ = false;
};

}  // namespace lumora::docx
