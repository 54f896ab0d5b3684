#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "GEO/position.h"
#include "GLO/optional.h"
#include "GPXEX/schemas.h"
#include "XML/string.h"

namespace fil {
class FileIntf_t;
}

namespace gpxex {

// What an element is called: a name as it stands, or one of a schema, whose prefix the root
// declares.
struct Tag_t {
    Tag_t(std::wstring_view name) : name(name) {}
    Tag_t(const wchar_t* name) : name(name) {}
    Tag_t(const Schema_t& schema, std::wstring_view name) : prefix(schema.prefix), name(name) {}

    std::wstring_view prefix;
    std::wstring_view name;
};

// Writes an XML document into a file as it goes, indented and in UTF-8. A tree of a long track
// would take many times the memory of its points.
//
// Attributes and declarations follow Open() at once. Any text may be given: what XML can't hold is
// replaced. The file has everything once the root is closed; its errors pass.
class Output_t {
public:
    explicit Output_t(fil::FileIntf_t& file);

    void Open(const Tag_t& tag);
    void OpenUnlessEmpty(const Tag_t& tag);  // appears only if it gets a child
    void Close();

    void Attribute(std::wstring_view name, const std::wstring& value);
    void Position(const geo::Position_t& position);  // as `lat` and `lon`
    // Does nothing where the prefix stands for that namespace already.
    void Declare(const std::wstring& prefix, const char16_t* uri);
    void Text(const std::wstring& text);

    // Writes a whole element with a text, unless that is empty, or with a number, unless that is
    // unknown.
    void Leaf(const Tag_t& tag, const std::wstring& text);
    template <typename Number>
    void Leaf(const Tag_t& tag, const glo::Optional_t<Number>& number);
    void Copy(const xercesc::DOMElement& element);

private:
    enum class State_t { Deferred, InStartTag, HasText, HasChildren };

    struct Level_t {
        std::size_t nameStart;  // in mOpenNames
        State_t state;
        std::size_t outerDeclarations;
    };

    std::string_view NameAt(std::size_t depth) const;
    void BeginStartTag(std::size_t depth);
    void NewLine(std::size_t depth);
    void Escape(const std::wstring& text, bool isAttribute);
    void CopyAttributes(const xercesc::DOMElement& element);

    fil::FileIntf_t& mFile;
    std::string mBuffer;
    std::string mOpenNames;  // one after the other
    std::vector<Level_t> mLevels;
    std::vector<std::pair<std::wstring, xml::XercesString_t>> mDeclarations;  // prefix, namespace
};

// The number as the types xs:double, xs:float and those of whole numbers are written in extensions.
template <typename Number>
std::wstring NumberText(Number number) {
    return std::to_wstring(number);
}
template <>
std::wstring NumberText(double number);
template <>
std::wstring NumberText(float number);

// The shortest xs:decimal that reads back as the same number. Empty when that is not finite.
std::wstring DecimalText(double number);

// Exact degrees, which the position's own are not in their last digit.
double DegreesOf(geo::Semicircle_t angle);

template <typename Number>
void Output_t::Leaf(const Tag_t& tag, const glo::Optional_t<Number>& number) {
    if (number.IsKnown()) {
        Leaf(tag, NumberText(number.GetValue()));
    }
}

}  // namespace gpxex
