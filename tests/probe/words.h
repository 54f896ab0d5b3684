#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "BIN/ios.h"
#include "GEO/position.h"
#include "GLO/time.h"
#include "GLO/time_span.h"

namespace geo {
class Box_t;
}

// How commands and answers write things down: a word holds one value, in one form for both ways.
namespace probe {

// The words of a command do not fit the verb.
class WrongArguments_t : public std::runtime_error {
public:
    WrongArguments_t() : std::runtime_error("wrong arguments") {}
};

using Bytes_t = std::vector<std::uint8_t>;

// The words of a line: separated by blanks, which quotes keep. Throws for an open quote.
std::vector<std::string> SplitWords(std::string_view line);

// The parts of a word such as `2026-04-15`, also the empty ones; one at least.
std::vector<std::string> PartsOf(const std::string& word, char separator);

// Throws WrongArguments_t unless the condition holds.
void RequireArguments(bool condition);

// Texts: `\t`, `\u{HEX}` and so on for what would break a line, `\e` for an empty one.
std::string TextWord(std::wstring_view text);
std::string TextWord(std::string_view utf8);
std::wstring TextOf(const std::string& word);
std::string NarrowTextOf(const std::string& word);  // as UTF-8

// Hexadecimal; arguments may also be `=TEXT` or `@PATH`.
std::string BytesWord(const void* bytes, std::size_t size);
inline std::string BytesWord(const Bytes_t& bytes) {
    return BytesWord(bytes.data(), bytes.size());
}
inline std::string BytesWord(const std::string& bytes) {
    return BytesWord(bytes.data(), bytes.size());
}
Bytes_t BytesOf(const std::string& word);

inline std::string TruthWord(bool value) {
    return value ? "true" : "false";
}
bool TruthOf(const std::string& word);

std::string NumberWord(double number);
std::string NumberWord(float number);
std::string NumberWord(std::int64_t number);
std::string NumberWord(std::uint64_t number);
template <typename Number>
requires std::is_integral_v<Number> std::string NumberWord(Number number) {
    return NumberWord(
        std::conditional_t<std::is_signed_v<Number>, std::int64_t, std::uint64_t>(number));
}
std::string HexWord(std::uint32_t number, int digits);  // with zeros in front

double RealOf(const std::string& word);
std::int64_t SignedOf(const std::string& word, std::int64_t lowest, std::int64_t highest);
std::uint64_t UnsignedOf(const std::string& word, std::uint64_t highest, int base = 10);
// Throws when the number does not fit the type.
template <typename Number>
Number NumberOf(const std::string& word) {
    if constexpr (std::is_floating_point_v<Number>) {
        return static_cast<Number>(RealOf(word));
    } else if constexpr (std::is_signed_v<Number>) {
        return static_cast<Number>(
            SignedOf(word, std::numeric_limits<Number>::min(), std::numeric_limits<Number>::max()));
    } else {
        return static_cast<Number>(UnsignedOf(word, std::numeric_limits<Number>::max()));
    }
}

std::string StateWord(const bin::ios& stream);  // `good`, or such as `end+fail`

std::string TimeWord(const glo::Time_t& time);  // `2019-03-07T14:05:09Z`
glo::Time_t TimeOf(const std::string& word);    // or seconds since 1970

// Exactly so many numbers: `1.5,2`.
std::vector<double> RealsOf(const std::string& word, std::size_t count);

geo::Position_t PositionOf(const std::string& word);
std::string PositionWord(const geo::Position_t& position);  // `LAT,LON` in degrees

geo::Box_t BoxOf(const std::string& word);
std::string BoxWord(const geo::Box_t& box);  // `NORTH,EAST,SOUTH,WEST`, or `empty`

// A value of a named type: `u16:443`. An `enum` is one of the settings' enumerations.
enum class Enumeration_t : int {};

// Calls the function with a value-initialised object of the named type.
template <typename Function>
auto WithType(const std::string& type, Function function) {
    if (type == "bool")
        return function(bool{});
    if (type == "u8")
        return function(static_cast<unsigned char>(0));
    if (type == "i8")
        return function(static_cast<signed char>(0));
    if (type == "u16")
        return function(static_cast<unsigned short>(0));
    if (type == "i16")
        return function(short{0});
    if (type == "u32")
        return function(0u);
    if (type == "i32")
        return function(0);
    if (type == "u64")
        return function(0ull);
    if (type == "i64")
        return function(0ll);
    if (type == "f32")
        return function(0.0f);
    if (type == "f64")
        return function(0.0);
    if (type == "time")
        return function(glo::Time_t(0));
    if (type == "span")
        return function(glo::TimeSpan_t());
    if (type == "enum")
        return function(Enumeration_t{});
    if (type == "text")
        return function(std::wstring());
    throw WrongArguments_t();
}

template <typename Type>
void SetFromWord(const std::string& word, Type& value) {
    if constexpr (std::is_same_v<Type, bool>) {
        value = TruthOf(word);
    } else if constexpr (std::is_same_v<Type, glo::Time_t>) {
        value = TimeOf(word);
    } else if constexpr (std::is_same_v<Type, glo::TimeSpan_t>) {
        value = glo::TimeSpan_t(RealOf(word));
    } else if constexpr (std::is_same_v<Type, std::wstring>) {
        value = TextOf(word);
    } else if constexpr (std::is_enum_v<Type>) {
        value = static_cast<Type>(NumberOf<int>(word));
    } else {
        value = NumberOf<Type>(word);
    }
}

template <typename Type>
std::string WordFrom(const Type& value) {
    if constexpr (std::is_same_v<Type, bool>) {
        return TruthWord(value);
    } else if constexpr (std::is_same_v<Type, glo::Time_t>) {
        return TimeWord(value);
    } else if constexpr (std::is_same_v<Type, glo::TimeSpan_t>) {
        return NumberWord(value.Seconds());
    } else if constexpr (std::is_same_v<Type, std::wstring>) {
        return TextWord(value);
    } else if constexpr (std::is_enum_v<Type>) {
        return NumberWord(static_cast<int>(value));
    } else {
        return NumberWord(value);
    }
}

// Several values of one type: `1,2`.
template <typename Element>
void SetFromWord(const std::string& word, std::vector<Element>& elements) {
    for (std::size_t start = 0; start < word.size();) {
        const std::size_t end = std::min(word.find(',', start), word.size());
        Element element{};
        SetFromWord(word.substr(start, end - start), element);
        elements.push_back(element);
        start = end + 1;
    }
}

template <typename Element>
std::string WordFrom(const std::vector<Element>& elements) {
    std::string word;
    for (const Element& element : elements) {
        word += (word.empty() ? "" : ",") + WordFrom(element);
    }
    return word;
}

// The two halves of `u16:443`.
std::pair<std::string, std::string> TypeAndValue(const std::string& word);

// The row of a table that has this name. Throws without one.
template <typename Table>
const auto& RowOf(const Table& table, const std::string& name) {
    for (const auto& row : table) {
        if (row.name == name) {
            return row;
        }
    }
    throw WrongArguments_t();
}

}  // namespace probe
