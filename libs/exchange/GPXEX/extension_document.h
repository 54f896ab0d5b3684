#pragma once

#include <memory>
#include <type_traits>

#include "GPXEX/bindings/xml_schema.h"
#include "GPXEX/schemas.h"
#include "XML/string.h"

// Turns the object of a binding into a document. Whoever uses a binding holds an xml::Lib_t.
namespace gpxex {

using ExtensionDocument_t = xml_schema::dom::unique_ptr<xercesc::DOMDocument>;

template <typename Binding>
using RootFunction_t = ExtensionDocument_t (*)(const Binding&, const xml_schema::namespace_infomap&,
                                               xml_schema::flags);

// Makes a document with the schema's own prefix: MakeDocument(prsx1::PressureExtension, pressures,
// gcPrsx1).
template <typename Binding>
ExtensionDocument_t MakeDocument(std::type_identity_t<RootFunction_t<Binding>> root,
                                 const Binding& object, const Schema_t& schema) {
    xml_schema::namespace_infomap prefixes;
    prefixes[schema.prefix].name = xml::XercesToWide(schema.uri);
    return root(object, prefixes, 0);
}

}  // namespace gpxex
