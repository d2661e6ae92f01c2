#pragma once

// For .cpp files only: reads records from JSON that people write by hand, where a slip must be
// told instead of guessed at. A key twice, a missing field, a number that does not fit or is a
// true in disguise: each refuses the whole record.

#include <concepts>
#include <cstddef>
#include <limits>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "store/json.h"
#include "store/overlays.h"

namespace lumora {

// Refuses a repeated key in any object, a byte-order mark and text after the value. Throws, like
// all reading functions below: call them inside read_strict_json().
[[nodiscard]] Json parse_strict_json(std::string_view text);

template <typename Read>
auto read_strict_json(std::string_view text, Read read)
    -> Result<decltype(read(std::declval<const Json&>()))> {
    try {
        return read(parse_strict_json(text));
    } catch (const std::exception& error) {
        return fail(explain_json_error(error, text));
    }
}

inline void read_strictly(const Json& json, bool& value) {
    if (!json.is_boolean()) throw std::invalid_argument("phải là true hoặc false");
    value = json.get<bool>();
}

inline void read_strictly(const Json& json, float& value) {
    if (!json.is_number()) throw std::invalid_argument("phải là số");
    value = json.get<float>();
}

inline void read_strictly(const Json& json, std::string& value) {
    if (!json.is_string()) throw std::invalid_argument("phải là chữ trong nháy kép");
    value = json.get<std::string>();
}

template <std::unsigned_integral T>
void read_strictly(const Json& json, T& value) {
    if (!json.is_number_unsigned() || json.get<std::uint64_t>() > std::numeric_limits<T>::max())
        throw std::invalid_argument("phải là số nguyên từ 0 đến " +
                                    std::to_string(std::numeric_limits<T>::max()));
    value = static_cast<T>(json.get<std::uint64_t>());
}

inline void read_strictly(const Json& json, RgbColor& value) {
    if (!json.is_array() || json.size() != 3) throw std::invalid_argument("phải gồm 3 số");
    read_strictly(json[0], value.r);
    read_strictly(json[1], value.g);
    read_strictly(json[2], value.b);
}

// The fields of one record: an object, whose other keys are skipped, or an array of the values in
// the order in which they are asked for.
class StrictRecord {
  public:
    explicit StrictRecord(const Json& json) : json_(json) {
        if (!json.is_object() && !json.is_array()) throw std::invalid_argument("phải nằm trong ngoặc {}");
    }

    template <typename T>
    void required(const char* key, T& value) {
        read(key, required(key), value);
    }
    [[nodiscard]] const Json& required(const char* key) {
        if (const Json* found = next(key)) return *found;
        throw std::invalid_argument("thiếu `" + std::string(key) + "`");
    }
    [[nodiscard]] const Json& required_list(const char* key) {
        const Json& found = required(key);
        if (!found.is_array())
            throw std::invalid_argument("`" + std::string(key) + "` phải nằm trong ngoặc []");
        return found;
    }

    // Leaves the value alone when the field is missing.
    template <typename T>
    void optional(const char* key, T& value) {
        if (const Json* found = next(key)) read(key, *found, value);
    }

    // The field, or null.
    [[nodiscard]] const Json* next(const char* key) {
        if (json_.is_array()) return taken_ < json_.size() ? &json_[taken_++] : nullptr;
        const auto found = json_.find(key);
        return found == json_.end() ? nullptr : &*found;
    }

    // After the last field.
    void end() const {
        if (json_.is_array() && taken_ < json_.size())
            throw std::invalid_argument("thừa giá trị trong ngoặc []");
    }

  private:
    template <typename T>
    static void read(const char* key, const Json& json, T& value) {
        try {
            read_strictly(json, value);
        } catch (const std::invalid_argument& error) {
            throw std::invalid_argument("`" + std::string(key) + "` " + error.what());
        }
    }

    const Json& json_;
    std::size_t taken_ = 0;
};

// A variant written as its name, or as an object with the name as its only key. `value` is null
// for a bare name.
struct NamedVariant {
    std::string name;
    const Json* value = nullptr;
};
[[nodiscard]] NamedVariant read_named_variant(const Json& json);
[[noreturn]] void refuse_variant(const std::string& name, std::span<const std::string_view> names);

// For variants without any data: "Name" or {"Name": null}. Gives the place in `names`.
[[nodiscard]] std::size_t read_unit_variant(const Json& json, std::span<const std::string_view> names);

}  // namespace lumora
