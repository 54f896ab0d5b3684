/*
 * Streams XML through a buffer into a file, with a stack of the elements that are open. A start
 * tag stays without its `>` until a text, a child or Close() decides how it ends, so attributes
 * and declarations have to come before those. Open names share one string and declarations one
 * list, and both shrink back when a level closes. The buffer reaches the file only in Close(),
 * once it is large enough or the root is done.
 */
#include "GPXEX/impl/output.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <xercesc/dom/DOM.hpp>

#include "FIL/file.h"
#include "plat/markup.h"
#include "plat/utf8.h"

namespace gpxex {

namespace {

constexpr std::size_t cBufferSize = 64 * 1024;
constexpr std::size_t cIndent = 2;
constexpr std::size_t cLongestDecimal = 400;  // the smallest double has 324 places
// This is 45 / 2^29, which a double holds exactly, as it does the product with a 32-bit angle:
// 2^30 semicircles give 90 degrees.
constexpr double cDegreesPerSemicircle = 180.0 / 0x80000000;

// With as many digits as the type surely holds.
template <typename Number>
std::wstring GeneralText(Number number) {
    // XML Schema spells these values its own way, while std::to_chars would write `nan` and `inf`.
    if (std::isnan(number)) {
        return L"NaN";
    }
    if (std::isinf(number)) {
        return number < 0 ? L"-INF" : L"INF";
    }
    char digits[32];
    // digits10 is 6 for float and 15 for double, so 0.1f becomes `0.1` and not `0.100000001`.
    return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::general,
                                  std::numeric_limits<Number>::digits10)
                        .ptr};
}

}  // namespace

// No line feed ends the declaration, because the root's start tag begins with one.
Output_t::Output_t(fil::FileIntf_t& file)
    : mFile(file), mBuffer(R"(<?xml version="1.0" encoding="UTF-8"?>)") {}

void Output_t::Open(const Tag_t& tag) {
    OpenUnlessEmpty(tag);
    BeginStartTag(mLevels.size() - 1);
}

// Until a child opens, nothing of this level is in the buffer, so it can't take attributes or text
// of its own. The two sizes stored here tell Close() how far to cut back.
void Output_t::OpenUnlessEmpty(const Tag_t& tag) {
    mLevels.push_back({mOpenNames.size(), State_t::Deferred, mDeclarations.size()});
    if (!tag.prefix.empty()) {
        mOpenNames.append(plat::ReadableUtf8(tag.prefix)).append(":");
    }
    mOpenNames += plat::ReadableUtf8(tag.name);
}

void Output_t::Close() {
    const Level_t& level = mLevels.back();
    if (level.state == State_t::InStartTag) {
        mBuffer += "/>";
    } else if (level.state != State_t::Deferred) {
        // Only after children does the end tag get its own line; after a text, the added white
        // space would become content.
        if (level.state == State_t::HasChildren) {
            NewLine(mLevels.size() - 1);
        }
        mBuffer.append("</").append(NameAt(mLevels.size() - 1)).append(">");
    }
    mDeclarations.resize(level.outerDeclarations);
    mOpenNames.resize(level.nameStart);
    // This comes last, since `level` refers to the entry that it removes.
    mLevels.pop_back();

    if (mLevels.empty()) {
        NewLine(0);
    }
    if (mLevels.empty() || mBuffer.size() >= cBufferSize) {
        mFile.Write(mBuffer.data(), mBuffer.size());
        mBuffer.clear();
    }
}

void Output_t::Attribute(std::wstring_view name, const std::wstring& value) {
    mBuffer.append(" ").append(plat::ReadableUtf8(name)).append("=\"");
    Escape(value, true);
    mBuffer += '"';
}

void Output_t::Position(const geo::Position_t& position) {
    Attribute(L"lat", DecimalText(DegreesOf(position.Lat())));
    Attribute(L"lon", DecimalText(DegreesOf(position.Lon())));
}

void Output_t::Declare(const std::wstring& prefix, const char16_t* uri) {
    const std::u16string_view wanted = uri != nullptr ? uri : u"";
    // The search runs backwards because the innermost declaration of a prefix counts: with `a`
    // bound to X outside and to Y inside, X has to be declared again.
    const auto inForce = std::find_if(mDeclarations.rbegin(), mDeclarations.rend(),
                                      [&](const auto& known) { return known.first == prefix; });
    if (inForce == mDeclarations.rend() || inForce->second != wanted) {
        mDeclarations.emplace_back(prefix, wanted);
        Attribute(prefix.empty() ? L"xmlns" : L"xmlns:" + prefix, xml::XercesToWide(uri));
    }
}

void Output_t::Text(const std::wstring& text) {
    if (mLevels.back().state == State_t::InStartTag) {
        mBuffer += '>';
    }
    // Even after children the state becomes HasText, so nothing that follows in this element is
    // indented and its text stays as given.
    mLevels.back().state = State_t::HasText;
    Escape(text, false);
}

void Output_t::Leaf(const Tag_t& tag, const std::wstring& text) {
    if (!text.empty()) {
        Open(tag);
        Text(text);
        Close();
    }
}

void Output_t::Copy(const xercesc::DOMElement& element) {
    using xercesc::DOMNode;
    Open(Tag_t(xml::XercesToWide(element.getTagName())));
    // The prefix may have been declared outside the copied element, so it is declared here if
    // needed. CopyAttributes() then finds it in force and doesn't repeat the attribute.
    Declare(xml::XercesToWide(element.getPrefix()), element.getNamespaceURI());
    CopyAttributes(element);
    for (const DOMNode* child = element.getFirstChild(); child; child = child->getNextSibling()) {
        const DOMNode::NodeType type = child->getNodeType();
        if (type == DOMNode::ELEMENT_NODE) {
            Copy(static_cast<const xercesc::DOMElement&>(*child));
        } else if (type == DOMNode::TEXT_NODE || type == DOMNode::CDATA_SECTION_NODE) {
            Text(xml::XercesToWide(child->getNodeValue()));
        }
    }
    Close();
}

std::string_view Output_t::NameAt(std::size_t depth) const {
    // A name ends where the next begins: `gpx`, `wpt` and `name` are kept as `gpxwptname` with
    // starts 0, 3 and 6, so depth 1 yields `wpt`.
    const std::size_t start = mLevels[depth].nameStart;
    const bool isInnermost = depth + 1 == mLevels.size();
    const std::size_t end = isInnermost ? mOpenNames.size() : mLevels[depth + 1].nameStart;
    return std::string_view(mOpenNames).substr(start, end - start);
}

void Output_t::BeginStartTag(std::size_t depth) {
    bool followsText = false;
    if (depth > 0) {
        State_t& parent = mLevels[depth - 1].state;
        // Deferred ancestors are written from the outermost inwards. The call leaves the parent
        // InStartTag, which the next condition sees through the reference and ends with `>`.
        if (parent == State_t::Deferred) {
            BeginStartTag(depth - 1);
        }
        if (parent == State_t::InStartTag) {
            mBuffer += '>';
            parent = State_t::HasChildren;
        }
        followsText = parent == State_t::HasText;
    }
    if (!followsText) {
        NewLine(depth);
    }
    mBuffer.append("<").append(NameAt(depth));
    mLevels[depth].state = State_t::InStartTag;
}

void Output_t::NewLine(std::size_t depth) {
    mBuffer += '\n';
    mBuffer.append(depth * cIndent, ' ');
}

void Output_t::Escape(const std::wstring& text, bool isAttribute) {
    // Going byte by byte is enough, as markup characters are ASCII and longer UTF-8 sequences have
    // no byte below 0x80.
    for (const char letter : plat::ReadableUtf8(xml::WritableText(text))) {
        const std::string_view markup = plat::MarkupFor(letter, isAttribute);
        if (markup.empty()) {
            mBuffer += letter;
        } else {
            mBuffer += markup;
        }
    }
}

void Output_t::CopyAttributes(const xercesc::DOMElement& element) {
    constexpr std::wstring_view cDeclaration = L"xmlns:";
    const xercesc::DOMNamedNodeMap& attributes = *element.getAttributes();
    for (XMLSize_t index = 0; index < attributes.getLength(); ++index) {
        const xercesc::DOMNode& attribute = *attributes.item(index);
        const std::wstring name = xml::XercesToWide(attribute.getNodeName());
        if (name == L"xmlns") {
            Declare({}, attribute.getNodeValue());
        } else if (name.starts_with(cDeclaration)) {
            Declare(name.substr(cDeclaration.size()), attribute.getNodeValue());
        } else {
            // An attribute without a prefix is in no namespace, whatever the default one is, so
            // only prefixed ones need a declaration.
            if (attribute.getPrefix() != nullptr) {
                Declare(xml::XercesToWide(attribute.getPrefix()), attribute.getNamespaceURI());
            }
            Attribute(name, xml::XercesToWide(attribute.getNodeValue()));
        }
    }
}

template <>
std::wstring NumberText(double number) {
    return GeneralText(number);
}

template <>
std::wstring NumberText(float number) {
    return GeneralText(number);
}

std::wstring DecimalText(double number) {
    if (!std::isfinite(number)) {
        return {};
    }
    char digits[cLongestDecimal];
    // Fixed notation, because xs:decimal allows no exponent: 1e-7 becomes `0.0000001`.
    return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr};
}

double DegreesOf(geo::Semicircle_t angle) {
    return angle * cDegreesPerSemicircle;
}

}  // namespace gpxex
