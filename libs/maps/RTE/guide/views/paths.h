#pragma once

#include <array>
#include <optional>

#include "RTE/guide/views/file.h"
#include "UNT/road/graph/adjacency.h"
#include "UNT/road/rte_work_area.h"

// The paths through a junction for which there are views. Every iteration ends with NotFound.
namespace unt {

struct MDB_jcv_path_type {
    struct Area_t {
        std::uint64_t first_bit = 0, end_bit = 0;
    };

    std::uint32_t node = gcNone;
    bool direction = false;  // on the link by which it is reached
    std::optional<scposn_type> position;
    std::uint8_t group = 0, move_count = 0, level_bits = 0;
    bool ends_with_link = false, is_last = false, is_special = false;
    Area_t moves, images;
    // More about each image: perhaps the index of its size, and then bits that begin with a tag.
    std::optional<Area_t> extras;
    bool has_sizes = false;
    std::uint8_t tag_bits = 0, extra_bits = 0;

    bool BeginsAt(std::uint32_t junction, bool arrivingDirection) const {
        return node == junction && direction == arrivingDirection && !position;
    }
};

struct LinkPaths_t {
    File_t file;
    FilePos_t first = 0, next = 0;
    std::uint8_t flags_size = 0;
    std::uint8_t first_group = 0, last_group = 0, group = 0;
};

Status_t mdb_jcv_find_info_for_link(const MDB_jcv_wa_type& wa, const MDB_jcv_map_wa_type& map,
                                    std::uint32_t link, LinkPaths_t& paths);
Status_t mdb_jcv_get_first_path_for_link(LinkPaths_t& paths, MDB_jcv_path_type& path);
Status_t mdb_jcv_get_next_path_for_link(LinkPaths_t& paths, MDB_jcv_path_type& path);

// A step into another map has no link, and the last move of some paths no node.
struct PathMove_t {
    std::uint32_t map_id = 0, node = gcNone, link = gcNone;
    bool direction = true;

    bool Takes(std::uint32_t itsLink, bool itsDirection) const {
        return link == itsLink && (link == gcNone || direction == itsDirection);
    }
};

using MapOpener_t = Hook_t<Status_t(std::uint32_t mapId, MDB_rte_nod_wa_type& map, void* user)>;

struct PathMoves_t {
    mdb_fbitbuf_tag_type in;
    std::uint64_t end_bit = 0;
    std::uint8_t moves_left = 0;
    bool ends_with_link = false, is_on_edge = false;
    MapOpener_t open;
    MDB_rte_nod_wa_type map;
    MDB_rte_node_block_type block;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
    std::uint8_t adj_count = 0;
};

Status_t mdb_jcv_path_adj_read_init(const MDB_jcv_wa_type& wa, const MDB_jcv_map_wa_type& map,
                                    const MDB_jcv_path_type& path, const MapOpener_t& open,
                                    PathMoves_t& moves);
Status_t mdb_jcv_path_adj_read_next(PathMoves_t& moves, PathMove_t& move);

// A place on a route that the caller keeps in a form of its own.
struct RoutePlace_t {
    struct Node_t {
        std::uint32_t map_id = 0, node = gcNone, entering_link = gcNone, leaving_link = gcNone;
        bool entering_direction = false, leaving_direction = false;
    };

    std::uint32_t position = 0;
    Hook_t<Status_t(std::uint32_t& position, void* user)> advance;  // NotFound at the route's end
    Hook_t<Status_t(std::uint32_t position, Node_t& node, void* user)> read;
    JunctionViewFiles_t files;
    MapOpener_t open;
    const MDB_jcv_img_cfg_tag_struct* wanted = nullptr;
};

// The path at the place that the route follows farthest. `wa` gets the file that has it.
Status_t mdb_jcv_get_path_for_rte_node(MDB_jcv_wa_type& wa, const RoutePlace_t& place,
                                       MDB_jcv_path_type& path);

}  // namespace unt
