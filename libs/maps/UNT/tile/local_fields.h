#pragma once

#include <cstdint>

#include "UNT/core/feature_ref.h"

namespace unt {

// Where the optional attributes of an extended feature lie. None are read yet.
struct MDB_lcl_field_type {
    FeatureKind_t kind = FeatureKind_t::Area;
};

inline void mdb_init_lcl_flds(MDB_lcl_field_type& fields, FeatureKind_t kind) {
    fields = {kind};
}

bool mdb_is_type_override_known(std::uint16_t code);

}  // namespace unt
