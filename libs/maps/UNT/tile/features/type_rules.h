#pragma once

#include <cstdint>

#include "UNT/core/feature_ref.h"
#include "UNT/core/work_area.h"

// A tile may rename types, and hide them. It renames first: filters, the hiding and the caller all
// see the new type.
namespace unt {

void mdb_rgn_alias(const RgnFields_t& rgn, FeatureKind_t kind, std::uint16_t& type,
                   std::uint8_t& subtype);

// False for a type that the tile hides.
bool mdb_rgn_feature_filter(const RgnFields_t& rgn, FeatureKind_t kind, std::uint16_t type,
                            std::uint8_t subtype);

// Whether the filter in force, if any, and the tile both let the type through.
inline bool IsTypeWanted(const MDB_work_area_type& wa, FeatureKind_t kind, std::uint16_t type,
                         std::uint8_t subtype) {
    return (wa.fltr_ptr == nullptr || wa.fltr_ptr->has(type, subtype)) &&
           mdb_rgn_feature_filter(wa, kind, type, subtype);
}

}  // namespace unt
