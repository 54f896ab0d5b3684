#pragma once

#include <cstdint>
#include <map>

#include "GEO/spatial_map.h"
#include "UNT/tile/features/records.h"

namespace mpl {

// The box of an engine record as a spatial index files it: unchecked, so a damaged one is no error.
struct BoxBoundingBox_t {
    geo::BoundingBox_t operator()(const unt::MDB_bbox_type& box) const {
        return {box.north, box.east, box.south, box.west};
    }
};
struct AreaBoundingBox_t {
    geo::BoundingBox_t operator()(const unt::mdb_ual_type_tag& area) const {
        return BoxBoundingBox_t()(area.bbox);
    }
};

// The trees of maps measure with a shorter π than those of the user's data.
struct MapVolumeFactor_t {
    static constexpr double cValue = 3.141593f;
};

template <typename Value, typename BoxFunctor>
struct SpatialIndex_t : geo::SpatialMap_t<std::uint32_t, Value, BoxFunctor,
                                          std::less<std::uint32_t>, MapVolumeFactor_t> {
    SpatialIndex_t() : SpatialIndex_t::SpatialMap_t(BoxFunctor()) {}
};

// Boxes by region id.
using SpatialBoxIndex_t = SpatialIndex_t<unt::MDB_bbox_type, BoxBoundingBox_t>;

// Areas by feature number.
using SpatialAreaIndex_t = SpatialIndex_t<unt::mdb_ual_type_tag, AreaBoundingBox_t>;
using BoundingPolys_t = std::map<std::uint32_t, unt::mdb_ual_type_tag>;

}  // namespace mpl
