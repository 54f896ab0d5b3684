/*
 * Gives readers of a parsed file simple access to its elements. Searches compare the local name
 * and the namespace, so the prefix that a file chooses has no effect, and they look at direct
 * children alone. Each step from a missing element yields another missing one or an empty text, so
 * that calls can be chained. Positions go from attribute text through numbers to a check of their
 * range.
 */
#include "GPXEX/impl/element.h"

#include <cmath>
#include <xercesc/dom/DOMElement.hpp>
#include <xercesc/util/XMLString.hpp>

#include "XML/string.h"

namespace gpxex {

namespace {

constexpr double cPoleDegrees = 90;
constexpr double cFullTurnDegrees = 360;

bool IsNamed(const xercesc::DOMElement& element, const char16_t* uri, const char16_t* name) {
    return xercesc::XMLString::equals(element.getLocalName(), name) &&
           xercesc::XMLString::equals(element.getNamespaceURI(), uri);
}

// That element, or the first of its later siblings that has the name.
const xercesc::DOMElement* Seek(const xercesc::DOMElement* element, const char16_t* uri,
                                const char16_t* name) {
    // Starts with the given element itself, so a caller that wants the next match has to step on
    // first.
    while (element != nullptr && !IsNamed(*element, uri, name)) {
        element = element->getNextElementSibling();
    }
    return element;
}

}  // namespace

bool Element_t::Is(const Schema_t& schema, const char16_t* name) const {
    return mElement != nullptr && IsNamed(*mElement, schema.uri, name);
}

Element_t Element_t::Child(const char16_t* name) const {
    if (mElement == nullptr) {
        return Element_t();
    }
    return Element_t(Seek(mElement->getFirstElementChild(), mElement->getNamespaceURI(), name));
}

std::vector<Element_t> Element_t::Children(const char16_t* name) const {
    // Without an element there is no namespace to ask for; the null is harmless, as the search
    // then has no child to start from.
    return Children(mElement != nullptr ? mElement->getNamespaceURI() : nullptr, name);
}

std::vector<Element_t> Element_t::Children(const Schema_t& schema, const char16_t* name) const {
    return Children(schema.uri, name);
}

std::vector<Element_t> Element_t::Children(const char16_t* uri, const char16_t* name) const {
    std::vector<Element_t> children;
    const xercesc::DOMElement* child = mElement ? mElement->getFirstElementChild() : nullptr;
    while ((child = Seek(child, uri, name)) != nullptr) {
        children.emplace_back(child);
        // Steps past the match, or Seek() would find the same child for ever.
        child = child->getNextElementSibling();
    }
    return children;
}

std::wstring Element_t::Text() const {
    return mElement != nullptr ? xml::XercesToWide(mElement->getTextContent()) : std::wstring();
}

std::wstring Element_t::Attribute(const char16_t* name) const {
    return mElement != nullptr ? xml::XercesToWide(mElement->getAttribute(name)) : std::wstring();
}

geo::Position_t Element_t::Position() const {
    // A missing attribute reads as 0, like an empty one.
    return PositionFromDegrees(NumberIn<double>(Attribute(u"lat")),
                               NumberIn<double>(Attribute(u"lon")));
}

geo::Position_t PositionFromDegrees(double latitude, double longitude) {
    // The limits themselves are allowed: 90 passes and 90.1 is refused.
    if (std::abs(latitude) > cPoleDegrees) {  // a position would take 350° for -10°
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"latitude beyond a pole");
    }
    if (std::abs(longitude) > cFullTurnDegrees) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"longitude beyond a full turn");
    }
    return geo::Position_t::FromDegrees(latitude, longitude);
}

}  // namespace gpxex
