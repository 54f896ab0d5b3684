#pragma once

#include "GPXEX/schemas.h"
#include "XML/reader.h"

namespace gpxex {

// What an xml::Reader_t needs to validate a GPX 1.1 file with its extensions.
inline xml::SchemaList_t ValidationSchemas() {
    xml::SchemaList_t schemas;
    for (const Schema_t& schema : gcSchemas) {
        if (schema.resource != nullptr) {
            schemas.emplace_back(schema.uri, xml::Schema_t{L"gpxex", schema.resource});
        }
    }
    return schemas;
}

}  // namespace gpxex
