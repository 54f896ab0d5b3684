#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/recipe.h"

// The roads of a tile as a graph. NET and NOD are both written from it.
namespace map_writer {

// A node of the roads. Its line is the recipe's `node`, or empty for a node that only arises from
// the roads.
struct Node_t : Line_t {
    // A link's stop at this node.
    struct Visit_t {
        std::size_t link, stop;
    };

    std::string name;
    Position_t at;
    std::size_t block = 0;
    std::vector<Visit_t> visits;

    std::uint32_t id = 0;  // set by the writer of NOD
};

// A road. Its line is the recipe's `road`, with all its options and positions.
struct Link_t : Line_t {
    // A routing node on the link.
    struct Stop_t {
        std::size_t node;
        std::size_t point;         // among `positions`
        std::size_t segmentPoint;  // among `segmentPoints`
        std::int64_t along;        // from the link's start, in semicircles
    };

    std::string name;
    int type = 0;
    int roadClass = 0, speedClass = 0;
    std::vector<std::size_t> segmentPoints;  // among `positions`: the ends, the nodes, the marks
    std::vector<Stop_t> stops;               // none on a link that is `unrouted`
    std::int64_t length = 0;                 // in semicircles

    // Set by the writer of NET, before NOD is written.
    std::uint32_t id = 0;
    std::string signList, textTable;  // each with its length, or empty
    int shapeBits = 0;                // format 2: bits 9 to 11 of its record's head, shifted down

    std::uint32_t nodesAt = 0;  // format 1, set by the writer of NOD: the link's record of nodes
};

// A restriction. Its line is the recipe's `rule`.
struct Rule_t : Line_t {
    int type = 0;
    std::vector<std::size_t> nodes, links;  // none for a rule of a block or of the map
};

struct Block_t {
    std::vector<std::size_t> nodes;
    std::vector<std::size_t>
        links;  // all that its nodes and their rules lie on, by type; 255 at most

    std::size_t IndexOf(std::size_t link) const;
};

struct Network_t {
    explicit Network_t(const Tile_t& tile);

    std::size_t NodeNamed(const std::string& name) const;
    std::size_t LinkNamed(const std::string& name) const;
    // The block of the link's first node.
    std::size_t BlockOf(const Link_t& link) const { return nodes[link.stops.front().node].block; }
    bool Touches(const Rule_t& rule, std::size_t block) const;

    int format = 1;
    std::vector<Node_t> nodes;  // the named ones, then the others as the roads reach them
    std::vector<Link_t> links;  // in the recipe's order
    std::vector<Rule_t> rules;
    std::vector<Block_t> blocks;
};

// The distance in semicircles of a great circle.
double Distance(Position_t from, Position_t to);
int MetresIn(double semicircles);  // the nearest number

}  // namespace map_writer
