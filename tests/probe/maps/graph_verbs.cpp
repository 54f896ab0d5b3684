// The routing graph of a tile.
#include <array>
#include <set>

#include "RTE/maps/edge_nodes.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/labels.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

struct RoutedTile_t : Tile_t {
    explicit RoutedTile_t(const std::string& word) : Tile_t(word) {
        // This needs a complete `Tile_t`, which the base constructor has made before the body
        // runs.
        Check(MDB_open_rte_nod_work_area(*this, map), *this);
    }

    MDB_rte_nod_wa_type map;
};

// A tile has no list of its links, so they are gathered from their lines.
std::set<std::uint32_t> LinkIds(Tile_t& tile) {
    std::set<std::uint32_t> ids;
    MDB_uline_type line;
    // The first pass calls the getter of the first line and the later ones that of the next, as
    // `step` is changed in between; `Links` walks its nodes in the same way.
    for (auto step = MDB_get_1st_line;
         Found(step(tile, line, shape_mode::gcAllPoints, nullptr), tile.map_id);
         step = MDB_get_nxt_line) {
        // Several lines can belong to one link, so the set drops repeats. It also sorts, and
        // `Links` therefore prints by ascending id.
        ids.insert(line.net_ofs);
    }
    // Lines that belong to no link have left this value behind.
    ids.erase(gcNone);
    return ids;
}

std::string NameWord(Tile_t& tile, const MDB_ulnk_hdr_type& link) {
    std::array<char, 4096> text{};
    // The count is tested first, so that `lbl[0]` is read only for a link that has a label.
    const bool isNamed = link.LabelCount() > 0 &&
                         Found(mdb_get_lbl_offset(tile, link.lbl[0].lbl_ref, text, 0), tile.map_id);
    return isNamed ? TextWord(SystemTextIn(text)) : "none";
}

void Links(const Arguments_t& arguments, Answer_t& answer) {
    Tile_t tile(arguments[0]);
    for (const std::uint32_t id : LinkIds(tile)) {
        MDB_ulnk_hdr_type link;
        std::uint8_t roadClass = 0, speedClass = 0;
        Check(ReadLink(tile, id, link), tile);
        Check(MDB_get_lnk_rte_info(tile, link, &roadClass, &speedClass), tile);
        std::vector<std::string> fields{NumberWord(id), NameWord(tile, link), NumberWord(roadClass),
                                        NumberWord(speedClass)};
        mdb_lnk_node_ws_type walk{.lnk_hdr = &link};
        std::uint32_t node = gcNone;
        for (auto step = mdb_get_1st_lnk_node; Found(step(tile, walk, node), tile.map_id);
             step = mdb_get_nxt_lnk_node) {
            // A step can succeed without giving a node; the walk then goes on.
            if (node != gcNone) {
                fields.push_back(NumberWord(node));
            }
        }
        answer.Line(fields);
    }
}

void Node(const Arguments_t& arguments, Answer_t& answer) {
    MDB_rte_node_info_type node{.node_id = NumberOf<std::uint32_t>(arguments[1])};
    const bool all = arguments.size() > 2;
    // A third word other than `all` is refused before the tile is opened.
    RequireArguments(!all || arguments[2] == "all");
    const RoutedTile_t tile(arguments[0]);
    MDB_rte_node_block_type block;
    Check(MDB_get_node_info(tile.map, block, node), tile);
    answer.Line(PositionWord(node.posn));
    // As long as the highest value of the 8-bit count, so `first(count)` stays inside.
    std::array<MDB_adj_node_info_type, 255> adjs;
    std::uint8_t count = 0;
    // With all segments, nodes further along a link are listed too: from A in the test's town, B
    // at 956 metres and C at 1916.
    Check(RTE_get_node_adj_list(tile.map, node, block, adjs, count, nullptr, {.all_segments = all}),
          tile);
    for (const MDB_adj_node_info_type& adj : std::span(adjs).first(count)) {
        // An entry without a link is not open. In the test's town the one-way road from N to B is
        // not open either when it is seen from B.
        const bool isOpen = adj.HasLink() && (adj.flags & adj_flag::gcClosedForward) == 0;
        answer.Line(ReferenceWord(adj.node), ReferenceWord(adj.link_id), NumberWord(adj.length_m),
                    NumberWord(adj.heading), NumberWord(adj.RecordLevel()),
                    NumberWord(adj.Direction() ? 1 : 0), TruthWord(isOpen));
    }
}

void Edge(const Arguments_t& arguments, Answer_t& answer) {
    const scposn_type position = scposn_type::cvt(PositionOf(arguments[1]));
    const auto level = NumberOf<std::uint8_t>(arguments[2]);
    const RoutedTile_t tile(arguments[0]);
    std::uint32_t node = gcNone;
    // No match is no error: `node` keeps gcNone and the answer is `none`.
    Found(RTE_find_edge_node(tile.map, position, node, level), tile.map_id);
    answer.Line(ReferenceWord(node));
}

constexpr Verb_t cVerbs[] = {
    {"road links", "TILE", "a line each: id, name, road class, speed class, nodes", Links},
    {"road node", "TILE NODE [all]",
     "its position; then a line an adjacency: node, link, metres, heading, level, direction, open",
     Node},
    {"road edge", "TILE POS LEVEL", "the edge node there, or none", Edge},
};

}  // namespace

std::span<const Verb_t> GraphVerbs() {
    return cVerbs;
}

}  // namespace probe
