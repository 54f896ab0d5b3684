#pragma once

#include <optional>

#include "GPXEX/bindings/gpxx3.h"
#include "UDB/maps/map_ids.h"

// The map feature of a route point or road link, in the 18 bytes that devices have for it:
//
//     0   u16  feature class in bits 0 to 10, subclass in bits 11 to 15
//     2   u32  map id
//     6   u32  link id, else feature id; it is always read as the link id
//     10       the 8 bytes of the extended feature id
namespace gpxex {

gpxx3::Subclass_t SubclassOf(const udb::MapIds_t& ids);
std::optional<udb::MapIds_t> MapIdsOf(const gpxx3::Subclass_t& subclass);  // none for other lengths

}  // namespace gpxex
