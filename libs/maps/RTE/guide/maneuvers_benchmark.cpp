// The maneuver pass over long routes, against a walk that only reads the same nodes and links.
#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>
#include <string>

#include "RTE/guide/route_maneuvers.h"
#include "RTE/maps/map_cache.h"
#include "RTE/memory/list_memory.h"
#include "RTE/travel/speeds.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"
#include "support/print_time.h"

namespace {

using namespace unt;

// Stops on failure in every build, unlike assert, so a run that broke off early can't pass for a
// fast one.
void Require(Status_t status) {
    if (status != Status_t::Ok) {
        std::abort();
    }
}

// The least processor time of some runs.
double Milliseconds(const auto& run) {
    double least = 1e9;
    // Disturbances tend to lengthen a run, so the least of five is the steadiest figure.
    for (int i = 0; i < 5; ++i) {
        const std::clock_t began = std::clock();
        run();
        least = std::min(least, 1000.0 * (std::clock() - began) / CLOCKS_PER_SEC);
    }
    return least;
}

std::string Name(int index) {
    return "n" + std::to_string(index);
}

// A road of links with three nodes. A side street leaves the middle one, which the route lacks.
std::string Recipe(int nodes) {
    // `nodes` must be even: the last road then starts at nodes - 2 and ends at the node numbered
    // `nodes`, which the first loop still declares. An odd count would name a node one beyond
    // that.
    std::string text = "tile T id=1 kinds format=2\nlevel 0\n";
    for (int i = 0; i <= nodes; ++i) {
        text += "node " + Name(i) + " " + std::to_string(40 * i) + ",0\n";
    }
    for (int i = 0; i < nodes; i += 2) {
        // A region starts at every fiftieth road, since i goes up by two.
        text += i % 100 == 0 ? "region\n" : "";
        // The main road is named after its first node, by which Measure finds its link. The side
        // street gets no name.
        text += "road 6 " + Name(i) + " " + Name(i + 1) + " " + Name(i + 2) +
                " label=MAIN name=" + Name(i) + "\nroad 6 " + Name(i + 1) + " " +
                std::to_string(40 * i + 40) + ",40\n";
    }
    return text;
}

void Measure(int count) {
    map_writer::Ids_t allIds;
    FolderHost_t host(map_writer::MakeFiles(Recipe(count), &allIds));
    const map_writer::TileIds_t& ids = allIds.at("T");
    MDB_work_area_type tile;
    MDB_rte_nod_wa_type map;
    Require(MDB_open(tile, "T", "", host));
    Require(MDB_open_rte_nod_work_area(tile, map));

    MDB_rte_cfg_type cfg;
    const auto wa = std::make_unique<RTE_wa_type>();
    std::vector<std::byte> heap(1 << 16);
    std::array<MDB_rte_nod_wa_type*, 1> maps{};
    // The work area of the maneuver pass takes its configuration through this pointer, so it must
    // be set before the pass runs.
    wa->cfg = &cfg;
    (void)rte_create_list_mem(wa->list_mem, heap.data(), heap.size());
    wa->map_cache.maps = maps;
    wa->map_cache.max_maps = wa->map_cache.max_open = 1;
    rte_fill_speed_tables(*wa);
    Require(RTE_add_map(*wa, map, nullptr, false));

    std::vector<std::uint32_t> all;
    std::vector<MDB_rte_node_id_type> found, room(2 * count);
    // `all` gets the middle nodes too, while the route gets just the even ones, where the main
    // links meet. For a count of 2000 that is 1997 nodes against 999.
    for (int i = 2; i < count - 1; ++i) {
        all.push_back(ids.nodes.at(Name(i)));
        if (i % 2 == 0) {
            found.push_back({.map_id = 1,
                             .link_id = ids.links.at(Name(i)),
                             .node_id = all.back(),
                             .flags = route_node_flag::gcAlongLink,
                             .distance = 80 * 256,
                             .speed_category = 2,
                             .elevation = gcUnknownElevation});
        }
    }
    // The start lies on the road from node 0 to node 2, so the route's first node is the far end
    // of that road. The end lies on the road that leaves the last node.
    const MDB_rte_goal_type start{
        .node_b = all.front(), .net_ofs = ids.links.at(Name(0)), .map_id = 1};
    const MDB_rte_goal_type end{.node_a = all.back(), .net_ofs = found.back().link_id, .map_id = 1};
    const double pass = Milliseconds([&] {
        // The pass works on the nodes in place, so each run needs a fresh copy. The copying is
        // timed with it.
        std::ranges::copy(found, room.begin());
        MDB_rte_type route{.node_count = static_cast<std::uint32_t>(found.size()),
                           .nodes = room.data()};
        // The end of `room` goes along, which leaves space behind the route's nodes: 4000 places
        // for 999 of them when the count is 2000.
        Require(RTE_get_route_maneuvers(*wa, route, start, end, all.front(),
                                        reinterpret_cast<std::byte*>(room.data() + room.size()),
                                        nullptr));
    });
    const double walk = Milliseconds([&] {
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
        for (const std::uint32_t node : all) {
            std::uint8_t branches = 0;
            Require(MDB_get_node_adj_list(map, node, adjs, branches));
            for (std::uint8_t i = 0; i < branches; ++i) {
                MDB_ulnk_hdr_type link;
                MDB_lnk_rte_info_ex_wa_t info;
                // Compares with the adjacency before, so a link that has two in a row is read
                // once.
                if (i == 0 || adjs[i].link_id != adjs[i - 1].link_id) {
                    Require(ReadLink(tile, adjs[i].link_id, link));
                    Require(MDB_get_lnk_rte_info_ex(tile, link, info));
                }
            }
        }
    });
    PrintTime("Pass/" + std::to_string(count), pass);
    PrintTime("PlainWalk/" + std::to_string(count), walk);
}

}  // namespace

int main() {
    // Both counts are even, as Recipe needs. A cost per node that stays the same shows as a
    // tenfold time.
    Measure(2000);
    Measure(20000);
}
