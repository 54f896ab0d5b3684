#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

// For tests only: a made tile with roads, whose nodes and links go by their names.
namespace unt::testing {

// The options of a tile that make each form of the graph.
inline constexpr const char* gcGraphForms[] = {"format=1", "format=2", "format=2 compact"};

struct Town_t : MDB_work_area_type {
    // `roads` are the lines of the recipe that follow its only region.
    Town_t(const std::string& tileOptions, const std::string& roads)
        : files(
              map_writer::MakeFiles("tile T " + tileOptions + "\nlevel 0\nregion\n" + roads, &ids)),
          host(files, 512) {
        EXPECT_EQ(Status_t::Ok, MDB_open(*this, "T", "", host));
        EXPECT_EQ(Status_t::Ok, MDB_open_rte_nod_work_area(*this, map));
    }

    std::uint32_t Node(const std::string& name) const { return ids.at("T").nodes.at(name); }
    std::uint32_t Link(const std::string& name) const { return ids.at("T").links.at(name); }

    // "-" for gcNone, and "?" for an id without a name.
    std::string NodeName(std::uint32_t id) const { return NameIn(ids.at("T").nodes, id); }
    std::string LinkName(std::uint32_t id) const { return NameIn(ids.at("T").links, id); }

    MDB_ulnk_hdr_type Header(const std::string& link) {
        MDB_ulnk_hdr_type header;
        EXPECT_EQ(Status_t::Ok, ReadLink(*this, Link(link), header));
        return header;
    }

    std::vector<MDB_adj_node_info_type> Adjacencies(const std::string& name,
                                                    const MDB_rte_adj_filter_type& filter = {},
                                                    const MDB_rte_cfg_type* cfg = nullptr) const {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = Node(name)};
        std::vector<MDB_adj_node_info_type> adjs(255);
        std::uint8_t count = 0;
        EXPECT_EQ(Status_t::Ok, MDB_get_node_info(map, block, node));
        EXPECT_EQ(Status_t::Ok, MDB_rte_get_node_adj_list(map, nullptr, cfg, node, block, adjs,
                                                          count, nullptr, filter));
        adjs.resize(count);
        return adjs;
    }

    map_writer::Ids_t ids;
    map_writer::Files_t files;
    FolderHost_t host;
    MDB_rte_nod_wa_type map;

private:
    static std::string NameIn(const std::map<std::string, std::uint32_t>& named, std::uint32_t id) {
        for (const auto& [name, each] : named) {
            if (each == id) {
                return name;
            }
        }
        return id == gcNone ? "-" : "?";
    }
};

}  // namespace unt::testing
