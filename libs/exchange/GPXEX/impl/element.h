#pragma once

#include <optional>
#include <string>
#include <vector>

#include "GEO/position.h"
#include "GPXEX/bindings/xml_schema.h"
#include "GPXEX/schemas.h"
#include "base/except.h"

namespace gpxex {

// A view of an element of a file that is being read, or of none. One that is not there has no
// children, attributes or text, so that optional parts need no test at each step.
class Element_t {
public:
    explicit Element_t(const xercesc::DOMElement* element = nullptr) : mElement(element) {}

    explicit operator bool() const { return mElement != nullptr; }
    const xercesc::DOMElement& Dom() const { return *mElement; }
    bool Is(const Schema_t& schema, const char16_t* name) const;

    // Children in the element's own namespace, or in that of a schema. Others are passed over.
    Element_t Child(const char16_t* name) const;
    std::vector<Element_t> Children(const char16_t* name) const;
    std::vector<Element_t> Children(const Schema_t& schema, const char16_t* name) const;

    std::wstring Text() const;
    std::wstring Attribute(const char16_t* name) const;
    // The position in `lat` and `lon`. Throws as PositionFromDegrees() does.
    geo::Position_t Position() const;

private:
    std::vector<Element_t> Children(const char16_t* uri, const char16_t* name) const;

    const xercesc::DOMElement* mElement;
};

// The number that a text begins with, else 0.
template <typename Number>
Number NumberIn(const std::wstring& text) {
    using Type_t = xsd::cxx::tree::schema_type;
    constexpr auto cType = std::is_same_v<Number, double> ? Type_t::decimal : Type_t::other;
    return xsd::cxx::tree::traits<Number, wchar_t, cType>::create(text, nullptr, 0, nullptr);
}

// Throws base::except::OutOfRange_t for a latitude beyond a pole, or a longitude beyond ±360°.
geo::Position_t PositionFromDegrees(double latitude, double longitude);

// The first child of `extensions` with that name from which a `Value` can be made. `Value` is the
// class of a binding, or is built on one.
template <typename Value>
std::optional<Value> FindExtension(Element_t extensions, const Schema_t& schema,
                                   const char16_t* name) {
    for (const Element_t& element : extensions.Children(schema, name)) {
        try {
            return std::optional<Value>(std::in_place, element.Dom());
        } catch (const xml_schema::exception&) {       // as if it were not there
        } catch (const base::except::OutOfRange_t&) {  // likewise
        }
    }
    return std::nullopt;
}

}  // namespace gpxex
