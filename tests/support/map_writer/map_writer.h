#pragma once

#include <filesystem>
#include <map>
#include <string>

// Turns a short recipe into the files of map tiles; tests/README.md explains its wording. It shares
// no code and no constant with the map engine, so that each checks the other.
namespace map_writer {

using Files_t = std::map<std::string, std::string>;  // bytes by name

// Throws std::invalid_argument for a recipe that is wrong, or asks for more than the format holds.
Files_t MakeFiles(const std::string& recipe);

// The same into a folder, which is made if need be.
Files_t WriteFiles(const std::string& recipe, const std::filesystem::path& folder);

}  // namespace map_writer
