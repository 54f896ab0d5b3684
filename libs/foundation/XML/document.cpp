/*
 * Wraps the DOM tree of Xerces-C++. An element is a bare pointer into a tree, while a document
 * also knows whether it has to release that tree. Calls that the library may refuse, such as one
 * with an invalid name, go through CallParser, which turns its errors into our exceptions; Checked
 * stops at pointers that have to be there. New nodes come from a document and enter the tree only
 * when appended. Schema locations are first collected by namespace and then written to the root in
 * one go.
 */
#include "XML/document.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>
#include <xercesc/dom/DOM.hpp>
#include <xercesc/util/regx/RegularExpression.hpp>
#include <xercesc/validators/schema/SchemaSymbols.hpp>

#include "WIN/encoding.h"
#include "XML/error.h"
#include "XML/impl/parser_call.h"
#include "base/except.h"

namespace xml {

namespace {

template <typename Object>
Object* Checked(Object* object) {
    base::Assert(object != nullptr);
    return object;
}

// The caller has to release the result; both callers hand it to a DomDocument_t that owns it.
xercesc::DOMDocument* NewDocument(const OptXercesString_t& nameSpace,
                                  const OptXercesString_t& prefix,
                                  const XercesString_t& localName) {
    auto* implementation = Checked(xercesc::DOMImplementation::getImplementation());
    auto* document = CallParser([&] {
        return implementation->createDocument(nameSpace.Pointer(),
                                              QualifiedName(prefix, localName).c_str(), nullptr,
                                              xercesc::XMLPlatformUtils::fgMemoryManager);
    });
    if (document == nullptr) {
        throw ParseException_t(__FILE__, __LINE__, L"");
    }
    return document;
}

// The names of encodings that XML declarations use, with their Windows code pages.
struct EncodingName_t {
    std::wstring_view name;
    unsigned int codePage;
};
// Names are compared exactly, so "UTF-8" is found and "utf-8" is not. Several names share a code
// page, so the table cannot be read backwards.
constexpr EncodingName_t cEncodingNames[] = {
    {L"US-ASCII", 20127},  {L"USASCII", 20127},    {L"ASCII", 20127},       {L"US_ASCII", 20127},
    {L"UTF8", 65001},      {L"UTF-8", 65001},      {L"ISO8859-1", 1252},    {L"ISO-8859-1", 1252},
    {L"ISO_8859-1", 1252}, {L"IBM-819", 1252},     {L"IBM819", 1252},       {L"LATIN1", 1252},
    {L"LATIN-1", 1252},    {L"LATIN_1", 1252},     {L"CP819", 1252},        {L"CSISOLATIN1", 1252},
    {L"ISO-IR-100", 1252}, {L"L1", 1252},          {L"WINDOWS-1252", 1252}, {L"UTF-16 (LE)", 1200},
    {L"UTF-16LE", 1200},   {L"IBM1200", 1200},     {L"IBM-1200", 1200},     {L"UCS-4 (LE)", 12000},
    {L"UCS-4LE", 12000},   {L"UTF-16 (BE)", 1201}, {L"UTF-16BE", 1201},     {L"UCS-4 (BE)", 12001},
    {L"UCS-4BE", 12001},
};

// Where there is no location, nothing is said.
void AddLocation(DomElement_t& root, const wchar_t* attribute, const std::wstring& location) {
    if (location.empty()) {
        return;
    }
    // Locations are written once. A second call for the same root and attribute would stop here.
    base::Assert(!root.HasAttributeWithName(attribute));
    // Without it the prefix of the attribute would be undeclared in the output. With both kinds of
    // location this runs twice, which AddAttribute permits as the value is the same.
    DeclareSchemaInstance(root);
    root.AddAttribute(attribute, location);
}

}  // namespace

DomElement_t::DomElement_t(xercesc::DOMElement* element) : mElement(Checked(element)) {}

xercesc::DOMDocument* DomElement_t::GetOwnerDocument() const {
    return mElement->getOwnerDocument();
}

XercesString_t DomElement_t::NodeName() const {
    return mElement->getNodeName();
}

OptXercesString_t DomElement_t::Namespace() const {
    return mElement->getNamespaceURI();
}

OptXercesString_t DomElement_t::Prefix() const {
    return mElement->getPrefix();
}

void DomElement_t::AppendChild(DomElement_t& child) {
    AppendChild(child.Get());
}

// The node must belong to the same document; DOM refuses others, for which ImportNode makes a
// copy. A node that already has a parent is moved.
void DomElement_t::AppendChild(xercesc::DOMNode* child) {
    CallParser([&] { mElement->appendChild(child); });
}

void DomElement_t::SetAttribute(const XercesString_t& name, const XercesString_t& value) {
    CallParser([&] { mElement->setAttribute(name.c_str(), value.c_str()); });
}

void DomElement_t::SetAttributeNode(xercesc::DOMAttr* attribute) {
    CallParser([&] { mElement->setAttributeNode(attribute); });
}

void DomElement_t::AddAttribute(const std::wstring& name, const std::wstring& value) {
    if (!HasAttributeWithName(name)) {
        SetAttribute(WideToXerces(name), WideToXerces(value));
    } else if (GetAttributeWithName(name) != value) {
        // A second value for the same name is an error here rather than a replacement, as it would
        // be with SetAttribute.
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
}

bool DomElement_t::HasAttributeWithName(const std::wstring& name) const {
    return mElement->hasAttribute(WideToXerces(name).c_str());
}

std::wstring DomElement_t::GetAttributeWithName(const std::wstring& name) const {
    return XercesToWide(
        Checked(mElement->getAttributeNode(WideToXerces(name).c_str()))->getValue());
}

// The element keeps only the pointer and, without a handler, nothing is called when it goes away.
// The caller keeps the locations alive as long as they can be asked for.
void DomElement_t::UserData(const std::wstring& key, SchemaLocations_t* locations) {
    mElement->setUserData(WideToXerces(key).c_str(), locations, nullptr);
}

SchemaLocations_t* DomElement_t::UserData(const std::wstring& key) const {
    return static_cast<SchemaLocations_t*>(mElement->getUserData(WideToXerces(key).c_str()));
}

DomDocument_t::DomDocument_t(const OptXercesString_t& nameSpace, const OptXercesString_t& prefix,
                             const XercesString_t& localName)
    : mDocument(NewDocument(nameSpace, prefix, localName)), mIsOwned(true) {}

DomDocument_t::DomDocument_t(xercesc::DOMDocument* document)
    : mDocument(document), mIsOwned(true) {}

// mIsOwned stays false, so the destructor leaves the document alone.
DomDocument_t::DomDocument_t(const DomElement_t& element) : mDocument(element.GetOwnerDocument()) {}

DomDocument_t::~DomDocument_t() {
    if (xercesc::DOMDocument* document = Release()) {
        document->release();
    }
}

xercesc::DOMDocument* DomDocument_t::Get() const {
    return Checked(mDocument);
}

// Release() empties the object first, so it holds no released document if the call throws. The new
// document must not be the one already owned, since that is released before.
void DomDocument_t::Reset(xercesc::DOMDocument* document) {
    if (xercesc::DOMDocument* old = Release()) {
        CallParser([&] { old->release(); });
    }
    mDocument = document;
    mIsOwned = true;
}

// For an owned document both members are cleared, and a second call gives null. For a borrowed one
// the flag is false already, and mDocument stays untouched.
xercesc::DOMDocument* DomDocument_t::Release() {
    return std::exchange(mIsOwned, false) ? std::exchange(mDocument, nullptr) : nullptr;
}

DomElement_t DomDocument_t::RootElement() const {
    return DomElement_t(Get()->getDocumentElement());
}

void DomDocument_t::ReplaceRoot(const xercesc::DOMNode* node) {
    if (!IsInitialized()) {
        // A document needs a root before one can be replaced, so a first one is made with the
        // node's name.
        Reset(NewDocument(node->getNamespaceURI(), node->getPrefix(), node->getLocalName()));
    }
    // The copy is made before the old root is released, so the node may itself lie in the old
    // tree.
    xercesc::DOMNode* root = ImportNode(node);
    // replaceChild returns the old root, which is released here. Views of it or of its children
    // are invalid from then on.
    CallParser([&] { mDocument->replaceChild(root, mDocument->getDocumentElement())->release(); });
}

xercesc::DOMText* DomDocument_t::CreateTextNode(const XercesString_t& text) const {
    return CallParser([&] { return Get()->createTextNode(text.c_str()); });
}

DomElement_t DomDocument_t::CreateElement(const OptXercesString_t& prefix,
                                          const XercesString_t& name) const {
    return CallParser(
        [&] { return DomElement_t(Get()->createElement(QualifiedName(prefix, name).c_str())); });
}

DomElement_t DomDocument_t::CreateElementNS(const OptXercesString_t& nameSpace,
                                            const OptXercesString_t& prefix,
                                            const XercesString_t& name) const {
    if (!nameSpace.IsKnown()) {
        return CreateElement(prefix, name);
    }
    return CallParser([&] {
        return DomElement_t(
            Get()->createElementNS(nameSpace.Pointer(), QualifiedName(prefix, name).c_str()));
    });
}

xercesc::DOMAttr* DomDocument_t::CreateAttribute(const XercesString_t& name) const {
    return CallParser([&] { return Get()->createAttribute(name.c_str()); });
}

xercesc::DOMNode* DomDocument_t::ImportNode(const xercesc::DOMNode* node) const {
    return CallParser([&] { return Get()->importNode(node, true); });
}

glo::Optional_t<unsigned int> DomDocument_t::Encoding() const {
    const std::wstring name = XercesToWide(Get()->getXmlEncoding());
    const auto* entry = std::find_if(std::begin(cEncodingNames), std::end(cEncodingNames),
                                     [&](const auto& known) { return known.name == name; });
    // Unknown comes about in two ways: the name is not in the table, or the code page has no
    // encoding.
    const auto encoding = entry == std::end(cEncodingNames)
                              ? std::nullopt
                              : win::EncodingFromCodePage(entry->codePage);
    return encoding ? glo::Optional_t<unsigned int>(*encoding) : glo::Optional_t<unsigned int>();
}

// The temporary document only borrows, so the element stays valid after it. Under s:Item, the name
// L"Name" gives s:Name.
DomElement_t MakeChild(const DomElement_t& parent, const std::wstring& name) {
    return DomDocument_t(parent).CreateElementNS(parent.Namespace(), parent.Prefix(),
                                                 WideToXerces(name));
}

XercesString_t QualifiedName(const OptXercesString_t& prefix, const XercesString_t& name) {
    return prefix.IsKnown() ? prefix.GetValue() + u':' + name : name;
}

// Looks at direct children only and keeps their order. Under p:a, the name b means p:b; a q:b is
// passed over even when q stands for the same namespace.
Nodes_t FindElementsByName(const xercesc::DOMNode* parent, const std::wstring& name) {
    const XercesString_t wanted = QualifiedName(Checked(parent)->getPrefix(), WideToXerces(name));
    Nodes_t found;
    for (const auto* child = parent->getFirstChild(); child != nullptr;
         child = child->getNextSibling()) {
        if (child->getNodeType() == xercesc::DOMNode::ELEMENT_NODE &&
            child->getNodeName() == wanted) {
            found.push_back(child);
        }
    }
    return found;
}

const xercesc::DOMNode* FindElementByName(const xercesc::DOMNode* parent,
                                          const std::wstring& name) {
    const Nodes_t found = FindElementsByName(parent, name);
    return found.empty() ? nullptr : found.front();
}

const xercesc::DOMNode* FindAttributeByName(const xercesc::DOMNode* element,
                                            const std::wstring& name) {
    const auto* attributes = Checked(element)->getAttributes();
    // Nodes other than elements have no attribute map; that counts as not found.
    return attributes == nullptr ? nullptr : attributes->getNamedItem(WideToXerces(name).c_str());
}

bool MatchesPattern(const std::wstring& text, const std::wstring& pattern) {
    const Lib_t hold;
    return CallParser([&] {
        // The X option selects the syntax of XML Schema, in which a pattern covers the whole text:
        // a does not match ab. An invalid pattern throws here.
        const xercesc::RegularExpression expression(WideToXerces(pattern).c_str(),
                                                    xercesc::SchemaSymbols::fgRegEx_XOption);
        return expression.matches(WideToXerces(text).c_str());
    });
}

void DeclareSchemaInstance(DomElement_t& root) {
    root.AddAttribute(L"xmlns:xsi", XercesToWide(xercesc::SchemaSymbols::fgURI_XSI));
}

void SchemaLocations_t::Add(const OptXercesString_t& nameSpace, const OptXercesString_t& location) {
    if (!location.IsKnown()) {
        return;
    }
    const std::wstring place = XercesToWide(location.GetValue());
    if (nameSpace.IsKnown()) {
        mLocations[XercesToWide(nameSpace.GetValue())] = place;
    } else {
        mNoNamespaceLocation = place;
    }
}

void SchemaLocations_t::AddLocationsToElement(DomElement_t& root) const {
    std::wstring pairs;
    for (const auto& [nameSpace, location] : mLocations) {
        // Sorted by namespace, as the map is. Entries urn:b at b.xsd and urn:a at a.xsd give
        // "urn:a a.xsd urn:b b.xsd".
        pairs += (pairs.empty() ? L"" : L" ") + nameSpace + L" " + location;
    }
    AddLocation(root, L"xsi:schemaLocation", pairs);
    AddLocation(root, L"xsi:noNamespaceSchemaLocation", mNoNamespaceLocation);
}

}  // namespace xml
