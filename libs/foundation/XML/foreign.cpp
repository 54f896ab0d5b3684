/*
 * Keeps elements for which the program has no binding, so that they can be written back.
 * KeptWildcards_t asks the input stream for a binding of each child element and makes a
 * ForeignElement_t where there is none. That one copies the node recursively into strings and
 * child objects, and AttachNodeTree later builds new nodes from them in the document of the given
 * parent.
 */
#include "XML/foreign.h"

#include <xercesc/dom/DOM.hpp>

#include "XML/impl/parser_call.h"

namespace xml {

using xercesc::DOMNode;

ForeignElement_t::ForeignElement_t(const DOMNode* element)
    : Wildcard_t(element), mLocalName(element->getLocalName()) {
    CopyAttributes(element);
    for (const DOMNode* child = element->getFirstChild(); child != nullptr;
         child = child->getNextSibling()) {
        const auto type = child->getNodeType();
        if (type == DOMNode::ELEMENT_NODE) {
            // Recursive: each level of elements in the document takes a level of the stack, here
            // and again in writing.
            mChildren.emplace_back(WildcardPtr_t(new ForeignElement_t(child)));
        } else if (type == DOMNode::TEXT_NODE || type == DOMNode::CDATA_SECTION_NODE ||
                   type == DOMNode::ENTITY_REFERENCE_NODE) {
            // An entity reference is flattened to the text it stands for. Node types not named
            // here, such as comments, are dropped.
            mChildren.emplace_back(XercesString_t(child->getTextContent()));
        }
    }
}

void ForeignElement_t::CopyAttributes(const DOMNode* element) {
    const xercesc::DOMNamedNodeMap& attributes = *element->getAttributes();
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        const DOMNode& attribute = *attributes.item(i);
        mAttributes.push_back(
            {attribute.getNamespaceURI(), attribute.getNodeName(), attribute.getNodeValue()});
        // The lookup starts at the element itself, so a declaration there wins over one on an
        // ancestor.
        DeclarePrefixIn(attribute.getNodeValue(), element);
    }
}

// The writer declares the prefixes of names by itself, but not the one in xsi:type="p:Type", whose
// declaration may stand on an ancestor that we don't copy.
void ForeignElement_t::DeclarePrefixIn(const XercesString_t& value, const DOMNode* element) {
    const std::size_t colon = value.find(u':');
    if (colon == value.npos || colon == 0) {
        return;
    }
    const XercesString_t prefix = value.substr(0, colon);
    if (const XMLCh* nameSpace = element->lookupNamespaceURI(prefix.c_str())) {
        mAttributes.push_back({xercesc::XMLUni::fgXMLNSURIName, u"xmlns:" + prefix, nameSpace});
    }
}

// Always made with a namespace, even with none, so that it does not take that of its new parent.
void ForeignElement_t::AttachNodeTree(DomElement_t& parent) const {
    DomElement_t element(CallParser([&] {
        return parent.GetOwnerDocument()->createElementNS(
            Namespace().Pointer(), QualifiedName(Prefix(), mLocalName).c_str());
    }));
    parent.AppendChild(element);
    AttachChildNodes(element);
}

void ForeignElement_t::AttachChildNodes(DomElement_t& element) const {
    for (const StoredAttribute_t& attribute : mAttributes) {
        CallParser([&] {
            // If the element carried the declaration itself, it is stored twice with the same
            // value; the second call then just sets the same attribute again.
            element.Get()->setAttributeNS(attribute.nameSpace.Pointer(),
                                          attribute.qualifiedName.c_str(), attribute.value.c_str());
        });
    }
    for (const Child_t& child : mChildren) {
        if (const auto* text = std::get_if<XercesString_t>(&child)) {
            element.AppendChild(DomDocument_t(element).CreateTextNode(*text));
        } else {
            std::get<WildcardPtr_t>(child)->AttachNodeTree(element);
        }
    }
}

KeptWildcards_t::KeptWildcards_t(const DOMNode* parent, IStream_t& input) {
    std::vector<WildcardPtr_t> elements;
    for (const DOMNode* child = parent->getFirstChild(); child != nullptr;
         child = child->getNextSibling()) {
        if (child->getNodeType() != DOMNode::ELEMENT_NODE) {
            continue;
        }
        const WildcardPtr_t bound = input.Wildcard(child);
        // The stream marks an element without a binding by an UnknownWildcard_t, so a failed cast
        // means that a real binding was found. Either way one entry is added, which keeps the
        // document's order.
        const bool hasBinding = dynamic_cast<const UnknownWildcard_t*>(&*bound) == nullptr;
        elements.push_back(hasBinding ? bound : WildcardPtr_t(new ForeignElement_t(child)));
    }
    Elements(std::move(elements));
}

}  // namespace xml
