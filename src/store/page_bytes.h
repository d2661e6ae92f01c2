#pragma once

// For .cpp files only: arranged pages as bytes, for this same version of the program. A record of another
// folder joins in by a function fields() beside it.

#include <array>
#include <cstring>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "store/page_slots.h"
#include "store/paper_size.h"

namespace lumora {

// Both archives walk through the same fields. Structured bindings make the compiler refuse a record
// that has got a field more.
template <typename Archive>
void fields(Archive& a, NormRect& v) {
    auto& [x0, y0, x1, y1] = v;
    a(x0, y0, x1, y1);
}
template <typename Archive>
void fields(Archive& a, SourceRect& v) {
    auto& [x0, y0, x1, y1] = v;
    a(x0, y0, x1, y1);
}
template <typename Archive>
void fields(Archive& a, Box& v) {
    auto& [x0, y0, x1, y1] = v;
    a(x0, y0, x1, y1);
}
template <typename Archive>
void fields(Archive& a, PaperSize& v) {
    auto& [width, height] = v;
    a(width, height);
}
template <typename Archive>
void fields(Archive& a, RgbColor& v) {
    auto& [r, g, b] = v;
    a(r, g, b);
}
template <typename Archive>
void fields(Archive& a, PageSource& v) {
    auto& [path, page_index, is_pdf_page] = v;
    a(path, page_index, is_pdf_page);
}
template <typename Archive>
void fields(Archive& a, TextOverlay& v) {
    auto& [id, font_size, bold, wrap, rect, text, color, align] = v;
    a(id, font_size, bold, wrap, rect, text, color, align);
}
template <typename Archive>
void fields(Archive& a, Freehand& v) {
    auto& [strokes, stroke_width_norm, color] = v;
    a(strokes, stroke_width_norm, color);
}
template <typename Archive>
void fields(Archive& a, Checkmark& v) {
    auto& [color] = v;
    a(color);
}
template <typename Archive>
void fields(Archive& a, CrossMark& v) {
    auto& [color] = v;
    a(color);
}
template <typename Archive>
void fields(Archive& a, DateFrame& v) {
    auto& [label, color] = v;
    a(label, color);
}
template <typename Archive>
void fields(Archive& a, RasterPng& v) {
    auto& [png_bytes, width, height] = v;
    a(png_bytes, width, height);
}
template <typename Archive>
void fields(Archive& a, SignaturePlacement& v) {
    auto& [id, label, rect, payload, rotation] = v;
    a(id, label, rect, payload, rotation);
}
template <typename Archive>
void fields(Archive& a, RedactionArea& v) {
    auto& [id, rect, kind, label] = v;
    a(id, rect, kind, label);
}
template <typename Archive>
void fields(Archive& a, TextMark& v) {
    auto& [id, kind, color, rects, rotation] = v;
    a(id, kind, color, rects, rotation);
}
template <typename Archive>
void fields(Archive& a, WatermarkConfig& v) {
    auto& [enabled, text, angle_deg, opacity, font_size, color, logo_path, skip_first_page] = v;
    a(enabled, text, angle_deg, opacity, font_size, color, logo_path, skip_first_page);
}
template <typename Archive>
void fields(Archive& a, PageNumberConfig& v) {
    auto& [enabled, format, font_size, color, position, skip_first_page, start_number, margin_pt] = v;
    a(enabled, format, font_size, color, position, skip_first_page, start_number, margin_pt);
}
template <typename Archive>
void fields(Archive& a, PageSlot& v) {
    auto& [slot_id, rotation, source, crop, fit_mode, blank_verdict, texts, signatures, redactions, marks] =
        v;
    a(slot_id, rotation, source, crop, fit_mode, blank_verdict, texts, signatures, redactions, marks);
}

template <typename T>
concept Plain = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <typename T>
concept Record = std::is_aggregate_v<T>;

class WritingArchive {
  public:
    std::string bytes;

    template <typename... T>
    void operator()(T&... values) {
        (put(values), ...);
    }

  private:
    template <Plain T>
    void put(T value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void put(const std::string& text) {
        put(text.size());
        bytes += text;
    }
    void put(const std::filesystem::path& path) { put(path.native()); }
    template <typename T>
    void put(std::optional<T>& value) {
        put(value.has_value());
        if (value) put(*value);
    }
    template <typename T>
    void put(std::vector<T>& values) {
        put(values.size());
        for (T& value : values) put(value);
    }
    template <typename T, std::size_t Size>
    void put(std::array<T, Size>& values) {
        for (T& value : values) put(value);
    }
    template <typename A, typename B>
    void put(std::pair<A, B>& value) {
        put(value.first);
        put(value.second);
    }
    template <typename... T>
    void put(std::variant<T...>& value) {
        put(value.index());
        std::visit([&](auto& held) { put(held); }, value);
    }
    template <Record T>
    void put(T& record) {
        fields(*this, record);
    }
};

class ReadingArchive {
  public:
    explicit ReadingArchive(std::string_view bytes) : left_(bytes) {}

    template <typename... T>
    void operator()(T&... values) {
        (get(values), ...);
    }

  private:
    std::string_view take(std::size_t size) {
        if (size > left_.size()) throw std::out_of_range("record is cut off");
        const std::string_view taken = left_.substr(0, size);
        left_.remove_prefix(size);
        return taken;
    }
    std::size_t size() {
        std::size_t value = 0;
        get(value);
        return value;
    }
    template <Plain T>
    void get(T& value) {
        std::memcpy(&value, take(sizeof value).data(), sizeof value);
    }
    void get(std::string& text) { text = take(size()); }
    void get(std::filesystem::path& path) { path = take(size()); }
    template <typename T>
    void get(std::optional<T>& value) {
        bool there = false;
        get(there);
        if (there) get(value.emplace());
    }
    template <typename T>
    void get(std::vector<T>& values) {
        for (std::size_t count = size(); count > 0; --count) get(values.emplace_back());
    }
    template <typename T, std::size_t Size>
    void get(std::array<T, Size>& values) {
        for (T& value : values) get(value);
    }
    template <typename A, typename B>
    void get(std::pair<A, B>& value) {
        get(value.first);
        get(value.second);
    }
    template <typename... T>
    void get(std::variant<T...>& value) {
        std::size_t index = size(), i = 0;
        ((i++ == index ? get(value.template emplace<T>()) : void()), ...);
    }
    template <Record T>
    void get(T& record) {
        fields(*this, record);
    }

    std::string_view left_;
};

template <typename T>
std::string to_bytes(const T& record) {
    WritingArchive archive;
    archive(const_cast<T&>(record));  // only read: the fields are named once for both ways
    return std::move(archive.bytes);
}

// Throws when the bytes end too early.
template <typename T>
T from_bytes(std::string_view bytes) {
    T record;
    ReadingArchive archive(bytes);
    archive(record);
    return record;
}

}  // namespace lumora
