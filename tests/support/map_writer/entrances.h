#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "support/map_writer/network.h"

namespace map_writer {

// How a tile's routing graph leads into stations. An entrance belongs to the nearest stretch of a
// road, or of the road that it names.
class Entrances_t {
public:
    Entrances_t(const Tile_t& tile, const Network_t& network);

    // A record for each entrance, with the ids that the nodes have at the time. Empty without
    // entrances.
    std::string Records() const;
    int RecordSize() const;
    int Layout() const { return mAsideSize | (mAlongSize - 1) << 2; }

    // The entrances that the node leads to, in the order of their records.
    std::vector<std::size_t> At(std::size_t node) const;
    std::string ReferencesTo(const std::vector<std::size_t>& entrances) const;

private:
    struct Entrance_t {
        const Line_t* line;
        std::size_t link, node, otherNode;  // at both ends of the stretch
        bool isAlong;                       // from the node to the entrance
        int along, aside;                   // metres from the node, and from the road
    };

    Entrance_t Place(const Line_t& line) const;

    const Network_t& mNetwork;
    std::vector<Entrance_t> mEntrances;
    int mAlongSize = 1, mAsideSize = 0;  // bytes
};

}  // namespace map_writer
