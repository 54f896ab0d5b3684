#pragma once

#include <string>

#include "support/map_writer/bytes.h"
#include "support/map_writer/map_writer.h"
#include "support/map_writer/network.h"
#include "support/map_writer/texts.h"

// Signs, landmarks and junction views.
namespace map_writer {

std::vector<std::string> GuidanceTexts(const Tile_t& tile);

// Gives the links their sign lists and text tables, with the ids that they have at the time.
void WriteSigns(Network_t& network, const Labels_t& labels);

inline constexpr int gcLandmarkWidths = 7 | 21 << 4;  // less one: of preposition and name
std::string LandmarkData(const Line_t& rule);
void AddPrepositions(const Tile_t& tile, const Labels_t& labels, Subfile_t& lbl);

std::string ViewsFile(const Group_t& views, const Recipe_t& recipe, const Ids_t& ids);

}  // namespace map_writer
