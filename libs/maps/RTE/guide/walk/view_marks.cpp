/*
 * Compares the paths stored for junction views with the route's course, and flags a node when one
 * of them matches. `Visit` first brings the map and then the link up to date, in that order,
 * because a change of map discards the link. Both lookups are kept between calls, so successive
 * nodes on the same link reuse them. `Follows` then reads a path move by move beside the route's
 * nodes.
 */
#include "RTE/guide/walk/view_marks.h"

#include <utility>

#include "RTE/maps/map_cache.h"

namespace unt::guide {

namespace {

struct MapSource_t {
    RTE_wa_type& search;
    bool has_failed = false;
};

// The reader sees NotFound for a failed map just as at a path's end, so `has_failed` keeps the two
// apart for `Follows`.
Status_t jcv_open_nod(std::uint32_t mapId, MDB_rte_nod_wa_type& map, void* user) {
    MapSource_t& source = *static_cast<MapSource_t*>(user);
    source.has_failed |=
        Rte::GetMapFromRouteWorkAreaById(mapId, map, &source.search) != Status_t::Ok;
    return source.has_failed ? Status_t::NotFound : Status_t::Ok;
}

}  // namespace

Status_t ViewMarks_t::Visit(std::size_t index, const Link_t& arriving) {
    Node_t& node = mPass.nodes[index];
    UNT_TRY(update_jcv_map_wa(node.map_id));
    UNT_TRY(update_jcv_link_wa(arriving.link_id));
    MDB_jcv_path_type path;
    Status_t status = mPaths ? mdb_jcv_get_first_path_for_link(*mPaths, path) : Status_t::NotFound;
    for (; status == Status_t::Ok; status = mdb_jcv_get_next_path_for_link(*mPaths, path)) {
        bool follows = false;
        UNT_TRY(path.BeginsAt(node.node_id, arriving.direction) ? Follows(index, path, follows)
                                                                : Status_t::Ok);
        if (follows) {
            node.flags |= route_node_flag::gcJunctionView |
                          (path.is_special ? route_node_flag::gcSpecialView : 0);
            // The first path that fits settles it, and `status` is still Ok here.
            break;
        }
    }

    return OkIfNotFound(status);
}

Status_t ViewMarks_t::update_jcv_map_wa(std::uint32_t mapId) {
    // The id is kept whatever the lookup gives, so a map without views is not looked up again for
    // its next node.
    if (std::exchange(mMapId, mapId) == mapId) {
        return Status_t::Ok;
    }
    // The same link id in another map must be looked up anew.
    mLinkId.reset();
    MDB_jcv_map_wa_type map;
    const Status_t status = MDB_jcv_find_jcv_map_wa(mapId, mFile, map, mPass.mwa.search.jcv_cb);
    mMap = status == Status_t::Ok ? std::optional(map) : std::nullopt;
    return OkIfNotFound(status);
}

Status_t ViewMarks_t::update_jcv_link_wa(std::uint32_t linkId) {
    if (std::exchange(mLinkId, linkId) == linkId) {
        return Status_t::Ok;
    }
    LinkPaths_t paths;
    const Status_t status = mMap && linkId != gcNone
                                ? mdb_jcv_find_info_for_link(mFile, *mMap, linkId, paths)
                                : Status_t::NotFound;
    mPaths = status == Status_t::Ok ? std::optional(paths) : std::nullopt;
    return OkIfNotFound(status);
}

// A path may end before the route does, but not go on beyond it.
Status_t ViewMarks_t::Follows(std::size_t index, const MDB_jcv_path_type& path, bool& follows) {
    const RouteEditor_t& nodes = mPass.nodes;
    MapSource_t source{mPass.mwa.search};
    PathMoves_t moves;
    PathMove_t move;
    Status_t status =
        mdb_jcv_path_adj_read_init(mFile, *mMap, path, {jcv_open_nod, &source}, moves);
    while (status == Status_t::Ok &&
           (status = mdb_jcv_path_adj_read_next(moves, move)) == Status_t::Ok) {
        const Node_t& node = nodes[index];
        if (!move.Takes(HasLink(node) && CodeOf(node) != BeforeBorder ? node.link_id : gcNone,
                        DirectionOf(node))) {
            return Status_t::Ok;
        }
        // The route ends here, so the path must too: one more read has to give NotFound.
        if (nodes.IsLast(index)) {
            status = mdb_jcv_path_adj_read_next(moves, move);
            break;
        }
        // A move that ends short of the route's next node leaves `index` alone, so the following
        // move is held against the same link. If the next node is 15, a move to 12 stays and one
        // to 15 advances.
        index += move.node == nodes[index + 1].node_id;
    }

    // The route has no node in a map that the search does not know.
    follows = status == Status_t::NotFound && !source.has_failed;
    return OkIfNotFound(status);
}

}  // namespace unt::guide
