#pragma once

#include <cstdint>
#include <memory>
#include <set>

namespace mpl {

class MapDirectory_t;

// Records of the index's table of maps, not map ids. An empty set stands for all.
using MapSet_t = std::set<std::uint32_t>;

// What all searches of a directory have.
struct DirectorySearch_t {
    // Keeps a shared directory open while the search runs, also when its product is removed.
    std::shared_ptr<const MapDirectory_t> directory;
};

}  // namespace mpl
