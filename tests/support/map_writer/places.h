#pragma once

#include <string>
#include <vector>

#include "support/map_writer/texts.h"

// A tile's countries, states, cities and postal codes, and its Japanese places.
namespace map_writer {

// The labels that a tile's places need.
std::vector<std::string> PlaceNames(const Tile_t& tile);

// The record of each `finder` line; they follow each other in their section.
std::vector<std::string> FinderRecords(const Tile_t& tile);
// The code of the finder's and the houses' numbers. Its table follows that of the labels, and is
// empty in a tile that has neither.
void PutSmallNumber(Bits_t& bits, std::int64_t number);
std::string SmallNumbersTable(const Tile_t& tile);

void AddPlaces(const Tile_t& tile, const Labels_t& labels, Subfile_t& lbl);

// The state that a line names, or with 0x4000 its nation.
int RegionOf(const Line_t& line);

}  // namespace map_writer
