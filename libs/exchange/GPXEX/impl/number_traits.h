#pragma once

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

// How the bindings read numbers. Their runtime gives uninitialised memory for an empty text; with
// this header, which all generated code includes, it gives 0.
namespace xsd::cxx::tree {

// Leaves every other text to the runtime's own traits for narrow characters.
template <typename Number, schema_type::value Type = schema_type::other>
struct ZeroWhenEmpty_t {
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
        return narrow.empty() ? Number()
                              : traits<Number, char, Type>::create(narrow, element, how, owner);
    }
};

template <>
struct traits<double, wchar_t, schema_type::double_>
    : ZeroWhenEmpty_t<double, schema_type::double_> {};
template <>
struct traits<double, wchar_t, schema_type::decimal>
    : ZeroWhenEmpty_t<double, schema_type::decimal> {};
template <>
struct traits<float, wchar_t> : ZeroWhenEmpty_t<float> {};
template <>
struct traits<int, wchar_t> : ZeroWhenEmpty_t<int> {};
template <>
struct traits<unsigned char, wchar_t> : ZeroWhenEmpty_t<unsigned char> {};
template <>
struct traits<unsigned short, wchar_t> : ZeroWhenEmpty_t<unsigned short> {};
template <>
struct traits<unsigned int, wchar_t> : ZeroWhenEmpty_t<unsigned int> {};

}  // namespace xsd::cxx::tree
