/*
 * Converts property list values to numbers, truth values and text, and looks up dictionary
 * entries. Each conversion visits the variant with one handler for every kind it can convert and a
 * generic one that supplies the empty result for the rest. Texts go through small parsers that
 * read only as far as they understand and never report an error.
 */
#include "plat/value.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <string_view>

namespace plat {

namespace {

// Merges lambdas into one visitor. A handler that names the exact kind wins over the generic
// `const auto&` one, so the latter gets only the kinds that have no handler of their own.
template <typename... Handlers>
struct Overloaded : Handlers... {
    using Handlers::operator()...;
};
template <typename... Handlers>
Overloaded(Handlers...) -> Overloaded<Handlers...>;

std::string_view WithoutLeadingBlanks(std::string_view text) {
    const auto first = text.find_first_not_of(" \t\r\n");
    return first == text.npos ? std::string_view() : text.substr(first);
}

template <typename Number>
Number LeadingNumber(std::string_view text) {
    text = WithoutLeadingBlanks(text);
    // std::from_chars accepts a minus sign but neither a plus sign nor leading blanks.
    if (text.starts_with('+')) {
        text.remove_prefix(1);
    }
    Number number{};
    // Stops at the first character that does not fit, so "12abc" gives 12. Without digits, or when
    // the number is out of range, `number` keeps its 0.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

std::int64_t Truncated(double number) {
    constexpr double cLimit = 9223372036854775808.0;  // 2^63
    if (std::isnan(number)) {
        return 0;
    }
    // Converting a double that does not fit is undefined, so such values are clamped. 2^63 itself
    // is already too large, hence >=, whereas -2^63 still fits and passes the check below.
    if (number >= cLimit) {
        return std::numeric_limits<std::int64_t>::max();
    }
    return number < -cLimit ? std::numeric_limits<std::int64_t>::min()
                            : static_cast<std::int64_t>(number);
}

bool MeansYes(std::string_view text) {
    text = WithoutLeadingBlanks(text);
    // Skips signs and zeros, so that the first character that matters decides: "007" is judged by
    // its 7, "-0" has nothing left and is false, and "no" fails on its "n".
    const auto first = text.find_first_not_of("+-0");
    return first != text.npos &&
           std::string_view("YyTt123456789").find(text[first]) != std::string_view::npos;
}

template <typename Number>
std::string Shortest(Number number) {
    // Large enough for both kinds in use: an integer needs at most 20 characters and the shortest
    // form of a double 24.
    char buffer[32];
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, number);
    // std::to_chars writes no terminating zero, so the end pointer sets the length. The shortest
    // form still reads back as the same number: 0.1 gives "0.1" and 5.0 gives "5".
    return std::string(buffer, end.ptr);
}

}  // namespace

std::int64_t Value::ToInteger() const {
    return std::visit(
        Overloaded{[](bool value) { return std::int64_t{value}; },
                   [](std::int64_t value) { return value; },
                   [](double value) { return Truncated(value); },
                   [](const std::string& text) { return LeadingNumber<std::int64_t>(text); },
                   [](const auto&) { return std::int64_t{0}; }},
        mValue);
}

double Value::ToDouble() const {
    return std::visit(
        Overloaded{[](bool value) { return value ? 1.0 : 0.0; },
                   [](std::int64_t value) { return static_cast<double>(value); },
                   [](double value) { return value; },
                   [](const std::string& text) { return LeadingNumber<double>(text); },
                   [](const auto&) { return 0.0; }},
        mValue);
}

bool Value::ToBool() const {
    return std::visit(
        Overloaded{[](bool value) { return value; }, [](std::int64_t value) { return value != 0; },
                   [](double value) { return value != 0; },
                   [](const std::string& text) { return MeansYes(text); },
                   [](const auto&) { return false; }},
        mValue);
}

std::string Value::ToText() const {
    return std::visit(Overloaded{[](bool value) { return std::string(value ? "1" : "0"); },
                                 [](std::int64_t value) { return Shortest(value); },
                                 [](double value) { return Shortest(value); },
                                 [](const std::string& text) { return text; },
                                 [](const auto&) { return std::string(); }},
                      mValue);
}

const Value* Value::Find(const std::string& name) const {
    const auto* dictionary = As<Dictionary>();
    if (dictionary == nullptr) {
        return nullptr;
    }
    const auto entry = dictionary->find(name);
    // Points into this value's own map, so it must not be used after the entry or the value is
    // gone.
    return entry == dictionary->end() ? nullptr : &entry->second;
}

}  // namespace plat
