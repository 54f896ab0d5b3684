#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/bytes.h"
#include "support/map_writer/network.h"

namespace map_writer {

// The nodes of other blocks that one block refers to, in the order of its table.
struct Externals_t {
    std::size_t IndexOf(std::size_t node);  // adds one that is new

    std::vector<std::size_t> nodes;
};

// Writes the nodes' adjacency lists, with the ids that the nodes have at the time.
class AdjacencyLists_t {
public:
    struct List_t {
        std::string bytes;
        bool isCompact = false, hasExternals = false;  // format 2
    };

    AdjacencyLists_t(const Tile_t& tile, const Network_t& network, std::int64_t nodFlags);

    List_t ListOf(std::size_t node, Externals_t& externals) const;

    // The highest level of the roads that meet at the node.
    int HighestLevel(std::size_t node) const;

private:
    // The way from a node to another of the same link.
    struct Arc_t {
        std::size_t link, target;
        bool isAlong;
        bool continues;  // it passes the target of the arc before
        int level;
        std::int64_t length, straight;  // in semicircles
        int heading, straightHeading;
        bool isBent;
    };
    using Arcs_t = std::vector<Arc_t>;

    int LevelOfStop(const Link_t& link, std::size_t stop) const;
    void AddArcs(const Node_t::Visit_t& visit, bool isAlong, Arcs_t& arcs) const;
    bool CanBeRelative(std::size_t node) const;
    bool IsExternal(std::size_t node, const Arc_t& arc) const;
    std::size_t LinkIndex(std::size_t node, const Arc_t& arc) const;
    std::int64_t Units(std::int64_t semicircles) const;
    std::int64_t AddedUnits(const Arcs_t& arcs, std::size_t i) const;
    int Heading(const Arc_t& arc) const;
    std::string Curve(const Arc_t& arc) const;
    std::string OptionalData() const;

    std::string Format1(std::size_t node, Externals_t& externals) const;
    std::string Compact(std::size_t node, bool isWide, Externals_t& externals) const;
    std::string Relative(std::size_t node, bool isWide, Externals_t& externals) const;
    int RelativeCode(const Arcs_t& arcs, std::size_t i) const;
    void PutTarget(Bits_t& bits, std::size_t node, const Arc_t& arc, bool isWide,
                   Externals_t& externals) const;

    const Network_t& mNetwork;
    std::int64_t mNodFlags;
    bool mHalfHeadings;
    std::vector<Arcs_t> mArcs;  // of each node; those along their links first
    std::vector<bool> mIsRelative;
};

}  // namespace map_writer
