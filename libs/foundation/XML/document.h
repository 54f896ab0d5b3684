#pragma once

#include <map>
#include <string>
#include <vector>

#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "XML/library.h"
#include "XML/string.h"

// Documents as trees, for what is not worth a binding (XML/binding.h), and for bindings themselves.
//
// A document and all that was taken from it belong to one thread at a time. Elements are views,
// valid as long as their document. What the parser library refuses, such as an invalid name, comes
// as xml::DomException_t; using a document or element that is not there ends the process.
namespace xml {

class SchemaLocations_t;

class DomElement_t {
public:
    explicit DomElement_t(xercesc::DOMElement* element);

    xercesc::DOMElement* Get() const { return mElement; }
    xercesc::DOMDocument* GetOwnerDocument() const;

    XercesString_t NodeName() const;  // as written, with its prefix
    OptXercesString_t Namespace() const;
    OptXercesString_t Prefix() const;

    void AppendChild(DomElement_t& child);
    void AppendChild(xercesc::DOMNode* child);

    // Replaces an attribute of that name, if there is one.
    void SetAttribute(const XercesString_t& name, const XercesString_t& value);
    void SetAttributeNode(xercesc::DOMAttr* attribute);
    // The attribute may be there already if it has that value.
    void AddAttribute(const std::wstring& name, const std::wstring& value);
    bool HasAttributeWithName(const std::wstring& name) const;
    std::wstring GetAttributeWithName(const std::wstring& name) const;  // it must be there

    // Data attached to the element in memory only; null when there is none.
    void UserData(const std::wstring& key, SchemaLocations_t* locations);
    SchemaLocations_t* UserData(const std::wstring& key) const;

private:
    xercesc::DOMElement* mElement;
};

// Holds no document, borrows one, or owns one and releases it in the destructor.
class DomDocument_t : public glo::NonCopyable_t {
public:
    DomDocument_t() = default;
    // A new document with a root element.
    DomDocument_t(const OptXercesString_t& nameSpace, const OptXercesString_t& prefix,
                  const XercesString_t& localName);
    explicit DomDocument_t(xercesc::DOMDocument* document);  // owns it
    explicit DomDocument_t(const DomElement_t& element);     // borrows the element's document
    ~DomDocument_t();

    bool IsInitialized() const { return mDocument != nullptr; }
    xercesc::DOMDocument* Get() const;
    void Reset(xercesc::DOMDocument* document);  // owns the new one
    // Hands an owned document to the caller; a borrowed one stays, and the answer is null.
    xercesc::DOMDocument* Release();

    DomElement_t RootElement() const;
    // Puts a copy of the node, which may come from another document, in the root's place.
    void ReplaceRoot(const xercesc::DOMNode* node);

    // New nodes are not in the tree until the caller appends them.
    xercesc::DOMText* CreateTextNode(const XercesString_t& text) const;
    DomElement_t CreateElement(const OptXercesString_t& prefix, const XercesString_t& name) const;
    DomElement_t CreateElementNS(const OptXercesString_t& nameSpace,
                                 const OptXercesString_t& prefix, const XercesString_t& name) const;
    xercesc::DOMAttr* CreateAttribute(const XercesString_t& name) const;
    xercesc::DOMNode* ImportNode(const xercesc::DOMNode* node) const;

    // The encoding that the XML declaration names, as a number of WIN/encoding.h; unknown when it
    // names none that we know.
    glo::Optional_t<unsigned int> Encoding() const;

private:
    Lib_t mHold;
    xercesc::DOMDocument* mDocument = nullptr;
    bool mIsOwned = false;
};

// A new element in the parent's namespace and with its prefix. It is not appended yet.
DomElement_t MakeChild(const DomElement_t& parent, const std::wstring& name);

XercesString_t QualifiedName(const OptXercesString_t& prefix, const XercesString_t& name);

using Nodes_t = std::vector<const xercesc::DOMNode*>;

// Children are found by their name as written, and only with the prefix of their parent. Null when
// there is none.
const xercesc::DOMNode* FindElementByName(const xercesc::DOMNode* parent, const std::wstring& name);
Nodes_t FindElementsByName(const xercesc::DOMNode* parent, const std::wstring& name);
// The name is that of the attribute as written, with its prefix.
const xercesc::DOMNode* FindAttributeByName(const xercesc::DOMNode* element,
                                            const std::wstring& name);

// Whether the whole text matches a regular expression of XML Schema.
bool MatchesPattern(const std::wstring& text, const std::wstring& pattern);

// Makes the prefix "xsi" known, which XML Schema's own attributes carry in any document.
void DeclareSchemaInstance(DomElement_t& root);

// Collects where the schemas of a document lie, for the attributes in which its root says so.
class SchemaLocations_t {
public:
    // No location, no entry. A later location for the same namespace replaces the earlier one.
    void Add(const OptXercesString_t& nameSpace, const OptXercesString_t& location);
    void AddLocationsToElement(DomElement_t& root) const;

private:
    std::map<std::wstring, std::wstring> mLocations;  // by namespace
    std::wstring mNoNamespaceLocation;
};

}  // namespace xml
