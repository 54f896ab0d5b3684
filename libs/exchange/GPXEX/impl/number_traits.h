#pragma once

#include <charconv>
#include <concepts>
#include <string>
#include <xsd/cxx/config.hxx>
#include <xsd/cxx/tree/elements.hxx>
#include <xsd/cxx/tree/parsing/decimal.hxx>
#include <xsd/cxx/tree/parsing/double.hxx>
#include <xsd/cxx/tree/parsing/float.hxx>
#include <xsd/cxx/tree/parsing/int.hxx>
#include <xsd/cxx/tree/parsing/unsigned-byte.hxx>
#include <xsd/cxx/tree/parsing/unsigned-int.hxx>
#include <xsd/cxx/tree/parsing/unsigned-short.hxx>

// How the bindings read numbers, in all generated code. Their own way makes a stream for each,
// and gives uninitialised memory for an empty text and for "-0" as an unsigned number.
namespace xsd::cxx::tree {

// Leaves the texts that are no plain numbers to the runtime's own traits for narrow characters.
template <typename Number, schema_type::value Type = schema_type::other>
struct Number_t {
    using type = Number;

    static Number create(const xercesc::DOMElement& element, flags how, container* owner) {
        return create(text_content<wchar_t>(element), nullptr, how, owner);
    }
    static Number create(const xercesc::DOMAttr& attribute, flags how, container* owner) {
        return create(xml::transcode<wchar_t>(attribute.getValue()), nullptr, how, owner);
    }
    static Number create(const std::wstring& text, const xercesc::DOMElement* element, flags how,
                         container* owner) {
        std::string narrow;
        for (const wchar_t letter : trim(text)) {
            narrow += letter > L' ' && letter <= L'~' ? static_cast<char>(letter) : '?';
        }
        Number number{};
        if (narrow.empty() || (std::unsigned_integral<Number> && narrow.front() == '-')) {
            return number;
        }
        const char* const end = narrow.data() + narrow.size();
        const bool isPlain = narrow.find_first_not_of("0123456789+-.eE") == narrow.npos;
        const auto [rest, error] = std::from_chars(narrow.data(), end, number);
        return isPlain && rest == end && error == std::errc()
                   ? number
                   : traits<Number, char, Type>::create(narrow, element, how, owner);
    }
};

template <>
struct traits<double, wchar_t, schema_type::double_> : Number_t<double, schema_type::double_> {};
template <>
struct traits<double, wchar_t, schema_type::decimal> : Number_t<double, schema_type::decimal> {};
template <>
struct traits<float, wchar_t> : Number_t<float> {};
template <>
struct traits<int, wchar_t> : Number_t<int> {};
template <>
struct traits<unsigned char, wchar_t> : Number_t<unsigned char> {};
template <>
struct traits<unsigned short, wchar_t> : Number_t<unsigned short> {};
template <>
struct traits<unsigned int, wchar_t> : Number_t<unsigned int> {};

}  // namespace xsd::cxx::tree
