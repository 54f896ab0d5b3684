#pragma once

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GLO/optional.h"
#include "GLO/time.h"
#include "GLO/time_span.h"
#include "XML/document.h"
#include "XML/string.h"

// The leaves of documents: values of the types that XML Schema has built in.
namespace xml {

class IStream_t;

// A converter turns the text of a type into a value (`Data_t`) and back. Texts come from documents
// that were validated, so a converter is not strict.

struct stringConverter_t {
    using Data_t = std::wstring;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};

struct booleanConverter_t {
    using Data_t = bool;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};

// Reads the number that the text begins with. One that is too large becomes the type's maximum, and
// a text without a number gives 0. Fractions are written with 7 digits after the point.
template <typename Number>
struct NumberConverter_t {
    using Data_t = Number;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};
using byteConverter_t = NumberConverter_t<std::int8_t>;
using unsignedByteConverter_t = NumberConverter_t<std::uint8_t>;
using unsignedShortConverter_t = NumberConverter_t<std::uint16_t>;
using unsignedIntConverter_t = NumberConverter_t<std::uint32_t>;
using unsignedLongConverter_t = NumberConverter_t<std::uint64_t>;
using floatConverter_t = NumberConverter_t<float>;
using decimalConverter_t = NumberConverter_t<double>;

struct positiveIntegerConverter_t : unsignedIntConverter_t {
    static void CheckData(const Data_t& data);  // throws base::except::OutOfRange_t for 0
};

// Whole seconds; fractions are dropped. A time that its zone moves to before 1970 is read as now.
struct dateTimeConverter_t {
    using Data_t = glo::Time_t;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};

// Years and months have no fixed length and count nothing.
struct durationConverter_t {
    using Data_t = glo::TimeSpan_t;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};

struct hexBinaryConverter_t {
    using Data_t = std::vector<std::uint8_t>;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};

// Lines of 76 characters. Throws xml::Exception_t for a text that is no Base64.
struct base64BinaryConverter_t {
    using Data_t = std::vector<std::uint8_t>;
    static void TextToData(const XercesString_t& text, Data_t& data);
    static XercesString_t DataToText(const Data_t& data);
};

class SchemaBuiltInBase_t {
protected:
    // The text that a value is read from, nothing for an empty element or attribute. Text and CDATA
    // children are joined, without the blanks around CDATA sections. Throws xml::Exception_t when
    // the first child is an element.
    static std::optional<XercesString_t> ReadText(const xercesc::DOMNode* node);
    // A new element for the parent, in its namespace and with its prefix; not appended yet.
    static DomElement_t MakeElement(const DomElement_t& parent, const std::wstring& name,
                                    const XercesString_t& text);
    static void WriteAttribute(DomElement_t& element, const std::wstring& name,
                               const XercesString_t& text);
};

// The value of an element or an attribute.
//
// A converter may restrict its values (`CheckData`). They are checked when a program makes one,
// never when it is read: what comes from a document was validated.
template <typename Converter>
class SchemaBuiltIn_t : public SchemaBuiltInBase_t {
public:
    using Data_t = typename Converter::Data_t;

    Data_t Value{};  // an empty element gives this default; for a time, now

    SchemaBuiltIn_t(const Data_t& value) : Value(value) {
        if constexpr (requires { Converter::CheckData(value); }) {
            Converter::CheckData(value);
        }
    }
    SchemaBuiltIn_t(const wchar_t* text) requires std::same_as<Data_t, std::wstring>
        : SchemaBuiltIn_t(Data_t(text)) {}
    SchemaBuiltIn_t(const xercesc::DOMNode* node, const IStream_t& /*input*/) {
        if (const auto text = ReadText(node)) {
            Converter::TextToData(*text, Value);
        }
    }
    SchemaBuiltIn_t(const SchemaBuiltIn_t&) = default;
    SchemaBuiltIn_t& operator=(const SchemaBuiltIn_t&) = default;
    virtual ~SchemaBuiltIn_t() = default;

    // Writes the value as the last child of the parent.
    virtual void AttachNodeTree(DomElement_t& parent, const std::wstring& name) const {
        DomElement_t element = MakeElement(parent, name, Converter::DataToText(Value));
        AttachChildNodes(element);
        parent.AppendChild(element);
    }
    virtual void MakeAttributeNode(DomElement_t& element, const std::wstring& name) const {
        WriteAttribute(element, name, Converter::DataToText(Value));
    }
    // For derived types that have attributes.
    virtual void AttachChildNodes(DomElement_t& /*element*/) const {}

    bool LessThan(const SchemaBuiltIn_t& other) const { return Value < other.Value; }
    friend bool operator==(const SchemaBuiltIn_t& a, const SchemaBuiltIn_t& b) {
        return !a.LessThan(b) && !b.LessThan(a);
    }
};

using string_t = SchemaBuiltIn_t<stringConverter_t>;
using boolean_t = SchemaBuiltIn_t<booleanConverter_t>;
using byte_t = SchemaBuiltIn_t<byteConverter_t>;
using unsignedByte_t = SchemaBuiltIn_t<unsignedByteConverter_t>;
using unsignedShort_t = SchemaBuiltIn_t<unsignedShortConverter_t>;
using unsignedInt_t = SchemaBuiltIn_t<unsignedIntConverter_t>;
using positiveInteger_t = SchemaBuiltIn_t<positiveIntegerConverter_t>;
using unsignedLong_t = SchemaBuiltIn_t<unsignedLongConverter_t>;
using float_t = SchemaBuiltIn_t<floatConverter_t>;
using decimal_t = SchemaBuiltIn_t<decimalConverter_t>;
using dateTime_t = SchemaBuiltIn_t<dateTimeConverter_t>;
using duration_t = SchemaBuiltIn_t<durationConverter_t>;
using hexBinary_t = SchemaBuiltIn_t<hexBinaryConverter_t>;
using base64Binary_t = SchemaBuiltIn_t<base64BinaryConverter_t>;

std::string NString(const string_t& value, unsigned int encoding);

// Throws base::except::OutOfRange_t unless the whole text matches.
void CheckPattern(const std::wstring& text, const std::wstring& pattern);

// A string literal as a template argument.
template <std::size_t Length>
struct Literal_t {
    wchar_t text[Length];
    constexpr Literal_t(const wchar_t (&literal)[Length]) { std::copy_n(literal, Length, text); }
};

// A text that must match a regular expression of XML Schema as a whole. Lists of allowed words are
// such expressions too. It is checked as `CheckData` is.
//
//     struct BuildType_t : xml::Pattern_t<L"Internal|Alpha|Beta|Release"> {
//         using Pattern_t::Pattern_t;
//     };
template <Literal_t Pattern>
class Pattern_t : public string_t {
public:
    Pattern_t(const string_t& text) : string_t(text) { CheckPattern(Value, Pattern.text); }
    Pattern_t(const std::wstring& text) : Pattern_t(string_t(text)) {}
    Pattern_t(const wchar_t* text) : Pattern_t(string_t(text)) {}
    Pattern_t(const xercesc::DOMNode* node, const IStream_t& input) : string_t(node, input) {}
};

// A member that may be absent.
template <typename Type>
class Optional_t : public glo::Optional_t<Type> {
public:
    Optional_t() = default;
    template <std::convertible_to<Type> Value>
    Optional_t(const Value& value) : glo::Optional_t<Type>(Type(value)) {}
    // A null pointer stands for an absent member.
    Optional_t(const xercesc::DOMNode* node, IStream_t& input) {
        if (node != nullptr) {
            this->SetValue(Type(node, input));
        }
    }
};

// A member that may be there several times, or not at all.
template <typename Type>
class Vector_t : public std::vector<Type> {
public:
    using std::vector<Type>::vector;
    Vector_t(const std::vector<Type>& items) : std::vector<Type>(items) {}
    Vector_t(const Nodes_t& nodes, IStream_t& input) {
        for (const xercesc::DOMNode* node : nodes) {
            this->emplace_back(node, input);
        }
    }
};

}  // namespace xml
