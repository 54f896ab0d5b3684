#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/adjacency_lists.h"
#include "support/map_writer/entrances.h"
#include "support/map_writer/network.h"
#include "support/map_writer/rules.h"

namespace map_writer {

// The NOD subfile. The links need their ids first; the nodes get theirs here.
class Graph_t {
public:
    Graph_t(const Tile_t& tile, Network_t& network);

    // Empty for a tile without routing nodes.
    std::string Nod(std::size_t base) const;

private:
    bool WriteNodeSection();
    std::string Format1Node(std::size_t node, const BlockRules_t& rules,
                            Externals_t& externals) const;
    std::string Format2Node(std::size_t node, const BlockRules_t& rules,
                            Externals_t& externals) const;
    std::string Format1Header(std::size_t block, const BlockRules_t& rules,
                              Externals_t& externals) const;
    std::string Format2Header(std::size_t block, const BlockRules_t& rules,
                              Externals_t& externals) const;
    std::string ExtendedInfo(std::size_t node) const;
    std::string ExternalIds(const Externals_t& externals) const;
    Position_t CentreOf(std::size_t block) const;
    void WriteLinkNodes();
    std::string EdgeNodes(int fromLevel) const;
    std::string Extension() const;
    bool HasRushHours() const { return (mFlags >> 14 & 1) != 0; }

    const Tile_t& mTile;
    Network_t& mNetwork;
    int mBlockShift, mNodeShift;
    std::int64_t mFlags;
    AdjacencyLists_t mLists;
    Entrances_t mEntrances;

    std::vector<std::size_t> mRoom;  // for each node: the most bytes that it has needed
    std::vector<std::int64_t> mHeadersAt;
    std::string mNodes, mLinkNodes;
};

}  // namespace map_writer
