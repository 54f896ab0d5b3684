#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>

// Turns a short recipe into the files of map tiles; README.md explains its wording. It shares no
// code and no constant with the map engine, so that each checks the other.
namespace map_writer {

using Files_t = std::map<std::string, std::string>;  // bytes by name

// The ids of what has a name in a tile, or in a transit file.
struct TileIds_t {
    using Named_t = std::map<std::string, std::uint32_t>;

    Named_t nodes = {}, links = {}, points = {};
    Named_t stops = {}, services = {}, strands = {};  // a strand is named `SERVICE STOP STOP…`
};
using Ids_t = std::map<std::string, TileIds_t>;  // by the name of the tile or file

// Throws std::invalid_argument for a recipe that is wrong, or asks for more than the format holds.
Files_t MakeFiles(const std::string& recipe, Ids_t* ids = nullptr);

// Turns a recipe into files in a folder, which is made if need be.
Files_t WriteFiles(const std::string& recipe, const std::filesystem::path& folder,
                   Ids_t* ids = nullptr);
void WriteFiles(const Files_t& files, const std::filesystem::path& folder);

}  // namespace map_writer
