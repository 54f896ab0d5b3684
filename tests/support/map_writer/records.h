#pragma once

#include <string>

#include "support/map_writer/network.h"
#include "support/map_writer/recipe.h"
#include "support/map_writer/shape_codes.h"
#include "support/map_writer/texts.h"

namespace map_writer {

// What the features of one region come to in RGN.
struct RegionData_t {
    int kinds = 0;  // a bit for each section: points, indexed points, lines, areas, roads
    std::string standard;
    std::string extended[3];  // by kind
};

// What the records of a tile refer to.
struct RecordContext_t {
    const Tile_t& tile;
    const Labels_t& labels;
    const Network_t& network;
    ShapeCodes_t& codes;
};

// `unitShift`: a unit of the level is 2 to that power of the recipe's units.
RegionData_t WriteRegion(const RecordContext_t& context, const Region_t& region, Position_t centre,
                         int unitShift);

// The five words by which the RGN header declares the fields of a kind's extended records.
std::string FieldDeclarations(const Tile_t& tile, Kind_t kind);

}  // namespace map_writer
