#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <variant>

#include "UNT/core/box.h"
#include "UNT/core/math/dates.h"
#include "UNT/core/status.h"
#include "UNT/side/sql/sql.h"

// The roads that the user has driven before, which a route search may favour. A database names them
// either by stable segment ids or by their nodes; most functions exist for each way.
//
// A null handle, the wrong way of naming, and a statement that fails are a Failure.
namespace unt {

class HostIntf_t;
class Query_t;

struct MDB_ssid_direction_type {
    std::uint32_t low_ssid = 0;
    std::uint32_t high_ssid_dir = 0;  // the direction is its top bit
};

struct MDB_preferred_ssid_link_type {
    std::uint32_t low_ssid = 0, high_ssid_dir = 0;
    std::uint32_t route_cnt = 0, travel_cnt = 0;  // on how many routes, and how often in all
};

struct MDB_preferred_node_link_type {
    std::uint32_t map_id = 0, node_id = 0, from_node_id = 0, link_id = 0;
    std::uint32_t route_cnt = 0, travel_cnt = 0;
};

struct MDB_preferred_link_cache_type {
    MDB_bbox_type srch_box;  // for the cache's owner alone
    MDB_bbox_type cvrd_box;  // what the entries cover
    std::uint32_t cnt = 0;
    // The owner's array, with all its room.
    std::variant<std::monostate, std::span<MDB_preferred_ssid_link_type>,
                 std::span<MDB_preferred_node_link_type>>
        links;
};

struct MDB_preferred_link_filter_type {
    MDB_bbox_type box;
    const scposn_type* origin = nullptr;  // needed when a cache is too small
    const std::int32_t* min_travel_time = nullptr;
    const std::uint32_t* route_id = nullptr;  // asks for the links of this route, whatever else
    std::uint32_t min_travel_cnt = 0;
    std::int32_t start_tod = 0, end_tod = 0;  // seconds of the day; half an hour off is good enough
    std::uint8_t day_of_week = 0;
};

struct MDB_preferred_link_stats_type {
    std::uint32_t link_cnt = 0, max_route_cnt = 0, max_travel_cnt = 0;
};

struct MDB_pref_link_wa_type {
    SQL_dbhndl_struct* hndl = nullptr;  // borrowed from the host
    std::shared_ptr<Query_t> route_cnt_stmt, travel_cnt_stmt, link_cnt_stmt, route_link_cnt_stmt,
        link_list_stmt, route_link_list_stmt, link_posn_stmt;
    bool use_ssid = false;

    // Kept here for the route search.
    std::uint32_t cache_len = 0;
    MDB_preferred_link_cache_type first_cache, second_cache;
    MDB_preferred_link_stats_type stats;
    MDB_preferred_link_filter_type filter;
    bool all_cached = false;
};

// Opens the work area with the host's first database of driven routes. A Failure leaves it closed.
Status_t MDB_init_preferred_link_wa(MDB_pref_link_wa_type& wa, HostIntf_t& host,
                                    const std::uint32_t* routeId, bool useRouteId, bool useSsid);
Status_t MDB_close_preferred_link_wa(MDB_pref_link_wa_type& wa);

Status_t MDB_count_preferred_links(SQL_dbhndl_struct* db,
                                   const MDB_preferred_link_filter_type& filter,
                                   MDB_preferred_link_stats_type& stats, MDB_pref_link_wa_type& wa);

// All links that match; or when the cache is too small, those nearest to the origin.
Status_t MDB_find_preferred_ssid_links(SQL_dbhndl_struct* db,
                                       const MDB_preferred_link_filter_type& filter,
                                       MDB_preferred_link_cache_type& cache,
                                       MDB_pref_link_wa_type& wa);
Status_t MDB_find_preferred_node_links(SQL_dbhndl_struct* db,
                                       const MDB_preferred_link_filter_type& filter,
                                       MDB_preferred_link_cache_type& cache,
                                       MDB_pref_link_wa_type& wa);

Status_t MDB_count_preferred_ssid_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                  std::uint32_t& count);
Status_t MDB_count_preferred_node_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                  std::uint32_t& count);
// A cache that is too small gets the first links.
Status_t MDB_find_preferred_ssid_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                 MDB_preferred_link_cache_type& cache);
Status_t MDB_find_preferred_node_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                 MDB_preferred_link_cache_type& cache);

// -1, 0 or 1. No query gives this order, because SQL takes keys as signed.
int mdb_compare_preferred_ssid_links(const MDB_preferred_ssid_link_type& a,
                                     const MDB_preferred_ssid_link_type& b);
int mdb_compare_preferred_node_links(const MDB_preferred_node_link_type& a,
                                     const MDB_preferred_node_link_type& b);

// Fills in the counts for the link's key, from a cache that its owner has sorted by
// mdb_compare_preferred_ssid_links() or mdb_compare_preferred_node_links(). NotFound when the link
// is not there; Failure for a key that names no link.
Status_t MDB_get_preferred_ssid_link(const MDB_preferred_link_cache_type& cache,
                                     MDB_preferred_ssid_link_type& link);
Status_t MDB_get_preferred_node_link(const MDB_preferred_link_cache_type& cache,
                                     MDB_preferred_node_link_type& link);

// The route's id, or gcNone. A trip between the same places, on the same day of the week and within
// half an hour, is the same route again.
std::uint32_t MDB_add_preferred_route(SQL_dbhndl_struct* db, const scposn_type& start,
                                      const scposn_type& end, const date_type& date,
                                      const time_type& time, std::uint32_t minutes);
// Leaves the spatial index to the database's triggers.
Status_t MDB_add_preferred_ssid_segment(SQL_dbhndl_struct* db, const MDB_ssid_direction_type& ssid,
                                        const scposn_type& position, std::uint32_t routeId);
Status_t MDB_add_preferred_node_link_segment(SQL_dbhndl_struct* db, std::uint32_t mapId,
                                             std::uint32_t nodeId, std::uint32_t fromNodeId,
                                             std::uint32_t linkId, const scposn_type& position,
                                             std::uint32_t routeId);

}  // namespace unt
