/*
 * Turns DOM trees into objects and back. Reading looks up a factory by namespace and local name,
 * and the stream goes along to it for use on nested content. Writing builds a new document from
 * the root object, whose parts append their nodes in turn. Schema locations are gathered on the
 * way through user data of the root element, and put on it once all parts have been attached.
 */
#include "XML/binding.h"

#include <xercesc/dom/DOM.hpp>

#include "XML/error.h"
#include "XML/members.h"
#include "base/except.h"

namespace xml {

namespace {

constexpr wchar_t cLocationsKey[] = L"SchemaLocations";

}  // namespace

WildcardPtr_t IStream_t::Wildcard(glo::Optional_t<unsigned int>& encoding) {
    const Reader_t reader(InputSource(), mNamespaces);
    encoding = reader.Encoding();
    return Wildcard(reader.Node().Get());
}

// Elements without a namespace are looked up under the empty one. An unregistered namespace, a
// missing local name or an unregistered name gives an UnknownWildcard_t, so unfamiliar content
// does not stop the reading.
WildcardPtr_t IStream_t::Wildcard(const xercesc::DOMNode* element) {
    const OptXercesString_t nameSpace(element->getNamespaceURI());
    const auto classes = mNamespaces.find(nameSpace.IsKnown() ? nameSpace.GetValue() : u"");
    if (classes == mNamespaces.end() || element->getLocalName() == nullptr) {
        return new UnknownWildcard_t(element);
    }
    const auto factory = classes->second.factories.find(element->getLocalName());
    if (factory == classes->second.factories.end()) {
        return new UnknownWildcard_t(element);
    }
    return factory->second->Make(element, *this);
}

Wildcard_t::Wildcard_t(const xercesc::DOMNode* element)
    : mNamespace(element->getNamespaceURI()), mPrefix(element->getPrefix()) {}

void Wildcard_t::Write(OStream_t& output) const {
    const DomDocument_t document(mNamespace, mPrefix, LocalName());
    DomElement_t root = document.RootElement();
    // The root element keeps a pointer to this local object, so it has to live until all child
    // nodes are attached.
    SchemaLocations_t locations;
    locations.Add(mNamespace, mSchemaLocation);
    root.UserData(cLocationsKey, &locations);  // where the elements within add theirs
    AttachChildNodes(root);
    // Has to come after the child nodes, as they may still add locations.
    locations.AddLocationsToElement(root);
    Writer_t().Write(output, document);
}

void Wildcard_t::AttachNodeTree(DomElement_t& parent) const {
    const DomDocument_t document(parent);
    // Without a collection on the root, the element is attached all the same and its location is
    // not recorded.
    if (SchemaLocations_t* locations = document.RootElement().UserData(cLocationsKey)) {
        locations->Add(mNamespace, mSchemaLocation);
    }
    DomElement_t element = document.CreateElementNS(mNamespace, mPrefix, LocalName());
    parent.AppendChild(element);
    AttachChildNodes(element);
}

Wildcards_t::Wildcards_t(const xercesc::DOMNode* parent, IStream_t& input) {
    for (const auto* child = parent->getFirstChild(); child != nullptr;
         child = child->getNextSibling()) {
        // Text and comments between the elements are passed over.
        if (child->getNodeType() == xercesc::DOMNode::ELEMENT_NODE) {
            mElements.push_back(input.Wildcard(child));
        }
    }
}

void Wildcards_t::MakeWildcardNodes(DomElement_t& parent) const {
    for (const WildcardPtr_t& element : mElements) {
        element->AttachNodeTree(parent);
    }
}

// Keeps each piece of text apart and in order. CDATA sections are stored like plain text and so
// are written back as text nodes.
Text_t::Text_t(const xercesc::DOMNode* parent) {
    for (const auto* child = parent->getFirstChild(); child != nullptr;
         child = child->getNextSibling()) {
        if (child->getNodeType() == xercesc::DOMNode::TEXT_NODE ||
            child->getNodeType() == xercesc::DOMNode::CDATA_SECTION_NODE) {
            mTexts.emplace_back(child->getNodeValue());
        }
    }
}

void Text_t::MakeTextNodes(DomElement_t& parent) const {
    const DomDocument_t document(parent);
    for (const XercesString_t& text : mTexts) {
        parent.AppendChild(document.CreateTextNode(text));
    }
}

// The name comes from the caller, whereas a wildcard supplies its own.
void Element_t::AttachNodeTree(DomElement_t& parent, const std::wstring& name) const {
    DomElement_t element = MakeChild(parent, name);
    AttachChildNodes(element);
    parent.AppendChild(element);
}

void Document_t::Read(IStream_t& input) {
    // The call also fills in Encoding, which it takes by reference.
    Root = input.Wildcard(Encoding);
}

// Needs a Root, either read or set beforehand.
void Document_t::Write(OStream_t& output) const {
    Root->Write(output);
}

// Passes the member through, so that a lookup can be checked within an expression. A null one
// throws a message such as: a:b has no c.
const xercesc::DOMNode* Required(const xercesc::DOMNode* member, const xercesc::DOMNode* element,
                                 const wchar_t* name) {
    if (member == nullptr) {
        throw Exception_t(__FILE__, __LINE__,
                          XercesToWide(element->getNodeName()) + L" has no " + name);
    }
    return member;
}

}  // namespace xml
