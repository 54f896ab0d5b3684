#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "GEO/position.h"
#include "XML/string.h"

namespace fil {
class FileIntf_t;
}

namespace gpxex {

// Writes an XML document into a file as it goes, indented and in UTF-8. A tree of a long track
// would take many times the memory of its points.
//
// Attributes and declarations follow Open() at once. Any text may be given: what XML can't hold is
// replaced. The file has everything once the root is closed; its errors pass.
class Output_t {
public:
    explicit Output_t(fil::FileIntf_t& file);

    void Open(std::wstring_view name);
    void OpenUnlessEmpty(std::wstring_view name);  // appears only if it gets a child
    void Close();

    void Attribute(std::wstring_view name, const std::wstring& value);
    void Position(const geo::Position_t& position);  // as `lat` and `lon`
    // Does nothing where the prefix stands for that namespace already.
    void Declare(const std::wstring& prefix, const char16_t* uri);
    void Text(const std::wstring& text);

    // A whole element with a text, unless that is empty.
    void Leaf(std::wstring_view name, const std::wstring& text);
    void Copy(const xercesc::DOMElement& element);

private:
    enum class State_t { Deferred, InStartTag, HasText, HasChildren };

    struct Level_t {
        std::string name;
        State_t state;
        std::size_t outerDeclarations;
    };

    void BeginStartTag(std::size_t depth);
    void NewLine(std::size_t depth);
    void Escape(const std::wstring& text, bool isAttribute);
    void CopyAttributes(const xercesc::DOMElement& element);

    fil::FileIntf_t& mFile;
    std::string mBuffer;
    std::vector<Level_t> mLevels;
    std::vector<std::pair<std::wstring, xml::XercesString_t>> mDeclarations;  // prefix, namespace
};

// The shortest xs:decimal that reads back as the same number. Empty when that is not finite.
std::wstring DecimalText(double number);

// Exact, which the position's own degrees are not in their last digit.
double DegreesOf(geo::Semicircle_t angle);

}  // namespace gpxex
