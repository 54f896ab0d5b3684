/*
 * Builds the road graph of a tile: nodes, links, rules and blocks, which refer to each other by
 * index. The constructor's order is fixed by what the steps read. Nodes are found first, by place;
 * links then look up their nodes there and enter themselves as visits; rules search those visits
 * for the link between two nodes; and blocks are cut from the list of nodes. The links of a block
 * come last, as they depend on visits, rules and the blocks of the nodes.
 */
#include "support/map_writer/network.h"

#include <cmath>
#include <map>
#include <numbers>
#include <set>
#include <utility>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

// About 107.17, so a stated length of 100 metres becomes some 10717 semicircles.
constexpr double cSemicirclesInAMetre = 4294967296.0 / 40076594;

using Place_t = std::pair<std::int64_t, std::int64_t>;
using NodesByPlace_t = std::map<Place_t, std::size_t>;

Place_t PlaceOf(Position_t position) {
    return {position.east, position.north};
}

// Nodes are where the recipe names one, where a road ends, and where roads share a position.
NodesByPlace_t AddNodes(const Tile_t& tile, std::vector<Node_t>& nodes) {
    NodesByPlace_t byPlace;
    const auto add = [&](const Line_t& line, const std::string& name, Position_t at) {
        // A place that is taken refuses the entry, so the first node there stays. The size before
        // the push is the index the new node gets.
        if (byPlace.emplace(PlaceOf(at), nodes.size()).second) {
            nodes.push_back({line, name, at, 0, {}});
        }
    };
    for (const Line_t& node : tile.nodes) {
        add(node, node.Word(0), node.positions.front());
    }
    // Fewer nodes than lines means that a place was refused above.
    Require(nodes.size() == tile.nodes.size(), "two nodes in one place");
    std::map<Place_t, int> uses;
    for (const Line_t& road : tile.roads) {
        for (std::size_t i = 0; i < road.positions.size() && !road.Has("unrouted"); ++i) {
            // An end counts double and so makes a node by itself. An inner position counts once
            // and needs a second use: two roads crossing there give 1 + 1 = 2, a mere bend stays
            // at 1. Unrouted roads add nothing.
            const bool isEnd = i == 0 || i + 1 == road.positions.size();
            uses[PlaceOf(road.positions[i])] += isEnd ? 2 : 1;
        }
    }
    for (const Line_t& road : tile.roads) {
        for (const Position_t& position : road.positions) {
            if (uses[PlaceOf(position)] >= 2) {
                add({}, "", position);
            }
        }
    }
    return byPlace;
}

// A road that states its length is stretched evenly.
std::vector<std::int64_t> DistancesAlong(const Line_t& road) {
    // Gives one distance from the start for each position, the first being 0.
    std::vector<double> drawn{0};
    for (std::size_t i = 1; i < road.positions.size(); ++i) {
        drawn.push_back(drawn.back() + Distance(road.positions[i - 1], road.positions[i]));
    }
    // A road whose positions all coincide cannot be stretched, as this would divide by zero; its
    // length stays 0.
    const bool isStretched = road.Has("length") && drawn.back() > 0;
    const double scale =
        isStretched ? road.Value("length", 0) * cSemicirclesInAMetre / drawn.back() : 1;
    std::vector<std::int64_t> along;
    for (const double distance : drawn) {
        // Rounds the running sums and not the single pieces, so errors do not add up. Drawn
        // distances of 0, 5000 and 20000 with a length of 100 metres become 0, 2679 and 10717.
        along.push_back(std::llround(distance * scale));
    }
    return along;
}

Link_t LinkOf(const Line_t& road, const NodesByPlace_t& nodes) {
    Link_t link;
    // Assigns just the recipe's part of the link and leaves its own fields alone.
    static_cast<Line_t&>(link) = road;
    link.name = road.Text("name");
    link.type = NumberOf(road.Word(0));
    link.roadClass = road.Value("class", 0);
    link.speedClass = road.Value("speed", 2);
    const std::vector<std::int64_t> along = DistancesAlong(road);
    const std::vector<std::int64_t> marks = road.Values("marks");
    link.length = along.back();
    for (std::size_t i = 0; i < along.size(); ++i) {
        const auto node = nodes.find(PlaceOf(road.positions[i]));
        const bool isNode = node != nodes.end() && !road.Has("unrouted");
        if (isNode) {
            // Must precede the push below: the size of `segmentPoints` is the index this position
            // is about to get there. With nodes at positions 0 and 3 and a mark at 2, the segment
            // points are 0, 2 and 3, and the second stop has point 3 and segment point 2.
            link.stops.push_back({node->second, i, link.segmentPoints.size(), along[i]});
        }
        if (isNode || i == 0 || i + 1 == along.size() || std::ranges::count(marks, i) > 0) {
            link.segmentPoints.push_back(i);
        }
    }
    return link;
}

// A block ends where its nodes would be too many, or too far apart for their stored offsets.
void FillBlocks(const Tile_t& tile, Network_t& network) {
    // Measured from the block's first node on each axis, so two later nodes on opposite sides of
    // it may lie almost twice as far apart.
    constexpr std::int64_t cWidest = 16000;
    const std::size_t most = tile.Value("blocknodes", 32);
    for (std::size_t i = 0; i < network.nodes.size(); ++i) {
        Node_t& node = network.nodes[i];
        const auto hasRoom = [&](const Block_t& block) {
            const Position_t first = network.nodes[block.nodes.front()].at;
            return block.nodes.size() < most && std::abs(first.east - node.at.east) < cWidest &&
                   std::abs(first.north - node.at.north) < cWidest;
        };
        // The test for the first node has to come first, since there is no last block to ask yet.
        // Nodes are taken in order and a closed block is not opened again, even if a later node
        // would fit.
        if (i == 0 || node.Has("new-block") || !hasRoom(network.blocks.back())) {
            network.blocks.emplace_back();
        }
        node.block = network.blocks.size() - 1;
        network.blocks.back().nodes.push_back(i);
    }
}

void ListLinks(const Network_t& network, Block_t& block) {
    // The set sorts by type, then by index, and drops the repeats of a link that has several nodes
    // in the block.
    std::set<std::pair<int, std::size_t>> byType;
    for (const std::size_t node : block.nodes) {
        for (const Node_t::Visit_t& visit : network.nodes[node].visits) {
            byType.emplace(network.links[visit.link].type, visit.link);
        }
    }
    for (const Rule_t& rule : network.rules) {
        for (const std::size_t link : rule.links) {
            // A rule brings all its links into each block that one of its nodes lies in, including
            // links without a node there. Any node of the block tells its index, and a block has
            // at least one.
            if (network.Touches(rule, network.nodes[block.nodes.front()].block)) {
                byType.emplace(network.links[link].type, link);
            }
        }
    }
    Require(byType.size() <= 255, "a block has too many links");
    for (const auto& [type, link] : byType) {
        block.links.push_back(link);
    }
}

std::size_t LinkBetween(const Node_t& a, const Node_t& b) {
    // Finds the first link that visits both nodes, which need not be neighbours on it. Visits are
    // entered in the recipe's order, so of several such roads the earliest is taken; `over` can
    // name another.
    const auto shared = std::ranges::find_first_of(a.visits, b.visits, {}, &Node_t::Visit_t::link,
                                                   &Node_t::Visit_t::link);
    Require(shared != a.visits.end(), "no road joins " + a.name + " and " + b.name);
    return shared->link;
}

Rule_t RuleOf(const Line_t& line, const Network_t& network) {
    Rule_t rule{line, static_cast<int>(NumberOf(line.Word(0))), {}, {}};
    // These words stand among the names of the nodes and must not be looked up as such.
    const std::set<std::string> switches = {"both-ways", "group", "imperial"};
    for (std::size_t i = 1; i < line.words.size(); ++i) {
        if (!switches.contains(line.words[i])) {
            rule.nodes.push_back(network.NodeNamed(line.words[i]));
        }
    }
    Require(rule.nodes.size() <= 32, "a rule has too many nodes");
    const std::vector<std::string> over = line.Texts("over");
    // A rule of n nodes has n - 1 links, one between each two that follow each other. The names in
    // `over` replace the first of them, and the rest are searched for. Without nodes the loop does
    // not run.
    for (std::size_t i = 0; i + 1 < rule.nodes.size(); ++i) {
        rule.links.push_back(i < over.size() ? network.LinkNamed(over[i])
                                             : LinkBetween(network.nodes[rule.nodes[i]],
                                                           network.nodes[rule.nodes[i + 1]]));
    }
    return rule;
}

template <typename Named>
std::size_t IndexByName(const std::vector<Named>& all, const std::string& name) {
    const auto found = std::ranges::find(all, name, &Named::name);
    // An empty name is refused because nodes that arise from roads have one and would match it.
    Require(found != all.end() && !name.empty(), "nothing is named " + name);
    return found - all.begin();
}

}  // namespace

std::size_t Block_t::IndexOf(std::size_t link) const {
    const auto found = std::ranges::find(links, link);
    Require(found != links.end(), "a link is not in its block");
    return found - links.begin();
}

Network_t::Network_t(const Tile_t& tile) : format(tile.Value("format", 1)) {
    Require(format == 1 || format == 2, "roads have format 1 or 2");
    const NodesByPlace_t byPlace = AddNodes(tile, nodes);
    for (const Line_t& road : tile.roads) {
        Require(format == 1 || !road.Has("unrouted"), "format 2 routes on every road");
        const Link_t& link = links.emplace_back(LinkOf(road, byPlace));
        for (std::size_t stop = 0; stop < link.stops.size(); ++stop) {
            nodes[link.stops[stop].node].visits.push_back({links.size() - 1, stop});
        }
    }
    for (const Line_t& rule : tile.rules) {
        rules.push_back(RuleOf(rule, *this));
    }
    FillBlocks(tile, *this);
    for (Block_t& block : blocks) {
        ListLinks(*this, block);
    }
}

std::size_t Network_t::NodeNamed(const std::string& name) const {
    return IndexByName(nodes, name);
}

std::size_t Network_t::LinkNamed(const std::string& name) const {
    return IndexByName(links, name);
}

bool Network_t::Touches(const Rule_t& rule, std::size_t block) const {
    // Gives a true answer only after FillBlocks(), as until then all nodes have block 0.
    return std::ranges::any_of(rule.nodes, [&](std::size_t n) { return nodes[n].block == block; });
}

double Distance(Position_t from, Position_t to) {
    // Positions have 2^24 units to the full circle, so 2^23 units make pi.
    constexpr double cRadiansInAUnit = std::numbers::pi / (1 << 23);
    // East-west distances shrink with the cosine of the mean latitude. One unit east is 256
    // semicircles at the equator and 128 at 60 degrees north; the factor 256 leads from 24-bit
    // units to 32-bit ones.
    const double shrinking = std::cos((from.north + to.north) * cRadiansInAUnit / 2);
    return 256 * std::hypot((to.east - from.east) * shrinking, to.north - from.north);
}

int MetresIn(double semicircles) {
    return std::lround(semicircles / cSemicirclesInAMetre);
}

}  // namespace map_writer
