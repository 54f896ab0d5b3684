#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <string>
#include <variant>
#include <vector>

namespace plat {

// A value as property lists know it: nothing, a truth value, a number, a date, a text (UTF-8),
// bytes, a list or a dictionary.
class Value {
public:
    using Data = std::vector<std::uint8_t>;
    using Array = std::vector<Value>;
    using Dictionary = std::map<std::string, Value>;
    struct Date {
        std::int64_t seconds = 0;  // since 1970-01-01 00:00:00 UTC
        auto operator<=>(const Date&) const = default;
    };

    Value() = default;
    Value(bool value) : mValue(value) {}
    Value(int value) : mValue(std::int64_t{value}) {}
    Value(std::int64_t value) : mValue(value) {}
    Value(double value) : mValue(value) {}
    Value(Date value) : mValue(value) {}
    Value(const char* text) : mValue(std::string(text)) {}
    Value(std::string text) : mValue(std::move(text)) {}
    Value(Data bytes) : mValue(std::move(bytes)) {}
    Value(Array list) : mValue(std::move(list)) {}
    Value(Dictionary dictionary) : mValue(std::move(dictionary)) {}

    // The value as exactly that kind, null when it is another. Kinds: bool, std::int64_t, double,
    // Date, std::string, Data, Array, Dictionary.
    template <typename Kind>
    const Kind* As() const {
        return std::get_if<Kind>(&mValue);
    }
    template <typename Kind>
    Kind* As() {
        return std::get_if<Kind>(&mValue);
    }

    // The value converted as user defaults do it: the text "5" is 5, "YES", "true" and every number
    // but 0 are true, the number 5 is the text "5". What cannot be converted gives 0, false or "".
    std::int64_t ToInteger() const;
    double ToDouble() const;
    bool ToBool() const;
    std::string ToText() const;

    // The entry of that name, or null when this is no dictionary or has no such entry.
    const Value* Find(const std::string& name) const;

    bool operator==(const Value&) const = default;

private:
    std::variant<std::monostate, bool, std::int64_t, double, Date, std::string, Data, Array,
                 Dictionary>
        mValue;
};

}  // namespace plat
