#pragma once

#include <string>

#include "support/map_writer/recipe.h"

// Places with public transport, as recipes for the map writer. Link with `map_writer`.
//
//     const TransitTown_t town = TwoStations("from=06:00 every=10 count=5");
//     FolderHost_t host(map_writer::MakeFiles(town.recipe));
//
// Tiles are named by their ids, and the transit file is CITY.MMR.
struct TransitTown_t {
    std::string recipe;
    map_writer::Position_t start, goal;  // on a street
    int metres = 0;                      // from there to there on foot; unknown in the city
};

// A street with the stops WEST and EAST, 5 km apart. The trip begins and ends 100 m beyond their
// entrances. A ride takes seven minutes, both ways. `departures` are options of the strand, and
// `options` those of the file.
TransitTown_t TwoStations(const std::string& departures = "from=05:00 every=10 until=24:00",
                          const std::string& options = "");

// A winding street through the tiles 1 to 6, without any stops.
TransitTown_t SixTilesInARow();

// 100 by 100 junctions, some 215 m apart, in one tile. Ten lines run east and west, ten others
// north and south, with 25 stops each and 400 in all. The trip leads from corner to corner.
TransitTown_t CityOfTwentyLines();
