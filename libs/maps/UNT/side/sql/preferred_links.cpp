#include "UNT/side/sql/preferred_links.h"

#include <algorithm>
#include <array>
#include <tuple>
#include <vector>

#include "UNT/core/math/geometry.h"
#include "UNT/side/sql/db_lookup.h"
#include "UNT/side/sql/preferred_statements.h"
#include "UNT/side/sql/query.h"
#include "UNT/side/sql/sql_files.h"

namespace unt {
namespace {

using SsidLink_t = MDB_preferred_ssid_link_type;
using NodeLink_t = MDB_preferred_node_link_type;
using Cache_t = MDB_preferred_link_cache_type;
using LinkFilter_t = MDB_preferred_link_filter_type;
using WorkArea_t = MDB_pref_link_wa_type;

constexpr std::int64_t cTimeTolerance = 30 * 60;

std::array<std::uint32_t, 2> KeyOf(const SsidLink_t& link) {
    return {link.low_ssid, link.high_ssid_dir};
}

std::array<std::uint32_t, 4> KeyOf(const NodeLink_t& link) {
    return {link.map_id, link.node_id, link.from_node_id, link.link_id};
}

// A row of a list is the key, the travel count, the route count, and maybe the position.
void TakeRow(const Query_t& row, SsidLink_t& link) {
    link = {row.U32(0), row.U32(1), row.U32(3), row.U32(2)};
}

void TakeRow(const Query_t& row, NodeLink_t& link) {
    link = {row.U32(0), row.U32(1), row.U32(2), row.U32(3), row.U32(5), row.U32(4)};
}

template <typename Link>
scposn_type PositionInRow(const Query_t& row) {
    const int column = KeyOf(Link()).size() + 2;
    return {row.S32(column), row.S32(column + 1)};
}

template <typename Link>
int Compare(const Link& a, const Link& b) {
    return (KeyOf(a) > KeyOf(b)) - (KeyOf(a) < KeyOf(b));
}

// Binds the leading values, then the link's key.
template <typename Link, typename... Leading>
Query_t& BindKey(Query_t& query, const Link& link, Leading... leading) {
    std::apply([&](auto... key) { query.Bind(leading..., key...); }, KeyOf(link));
    return query;
}

Query_t& BindFilter(Query_t& query, const LinkFilter_t& filter) {
    if (filter.route_id) {
        return query.Bind(*filter.route_id);
    }
    const MDB_bbox_type& box = filter.box;
    return query.Bind(filter.end_tod + cTimeTolerance, filter.start_tod - cTimeTolerance,
                      filter.day_of_week, filter.min_travel_time ? *filter.min_travel_time : 0,
                      box.south, box.west, box.north, box.east, filter.min_travel_cnt);
}

// The first value of the first row; 0 without one.
Status_t ReadNumber(Query_t& query, std::uint32_t& number) {
    const std::uint32_t value = query.Next() ? query.U32(0) : 0;
    query.Rewind();
    UNT_TRY(query.Status());
    number = value;
    return Status_t::Ok;
}

template <typename Link>
Status_t CopyRows(Query_t& list, const MDB_bbox_type& box, std::span<Link> room, Cache_t& cache) {
    UNT_TRY(list.Status());
    for (cache.cnt = 0; cache.cnt < room.size() && list.Next(); ++cache.cnt) {
        TakeRow(list, room[cache.cnt]);
    }
    list.Rewind();
    cache.cvrd_box = box;
    return list.Status();
}

// Nearest first; at the same distance the later row comes first. Answers how many it kept.
template <typename Link>
std::size_t KeepNearest(Query_t& list, const scposn_type& origin, std::span<Link> room) {
    std::vector<std::uint32_t> distances;
    while (list.Next()) {
        const std::uint32_t distance = MDB_flat_dist(origin, PositionInRow<Link>(list));
        const std::size_t place = std::ranges::lower_bound(distances, distance) - distances.begin();
        if (place < room.size()) {
            distances.insert(distances.begin() + place, distance);
            distances.resize(std::min(distances.size(), room.size()));
            std::shift_right(room.begin() + place, room.begin() + distances.size(), 1);
            TakeRow(list, room[place]);
        }
    }
    list.Rewind();
    return distances.size();
}

template <typename Link>
Status_t CoverLinks(Query_t& position, std::span<Link> links, MDB_bbox_type& box) {
    for (const Link& link : links) {
        if (BindKey(position, link).Next()) {
            const std::int32_t lat = position.S32(0), lon = position.S32(1);
            box = MDB_add_bbxs(box, {lat, lon, lat, lon});
        }
        position.Rewind();
        UNT_TRY(position.Status());
    }
    return Status_t::Ok;
}

template <typename Link>
Status_t FindLinks(const LinkFilter_t& filter, Cache_t& cache, WorkArea_t& wa) {
    const auto* room = std::get_if<std::span<Link>>(&cache.links);
    if (!room || !wa.hndl) {
        return Status_t::Failure;
    }
    cache.cnt = 0;
    Query_t& counting = filter.route_id ? *wa.route_link_cnt_stmt : *wa.link_cnt_stmt;
    Query_t& list = filter.route_id ? *wa.route_link_list_stmt : *wa.link_list_stmt;
    std::uint32_t count = 0;
    UNT_TRY(ReadNumber(BindFilter(counting, filter), count));
    if (count <= room->size()) {
        return CopyRows(BindFilter(list, filter), filter.box, *room, cache);
    }
    if (!filter.origin) {
        return Status_t::Failure;
    }
    const scposn_type& origin = *filter.origin;
    cache.cvrd_box = {origin.lat, origin.lon, origin.lat, origin.lon};
    cache.cnt = KeepNearest(BindFilter(list, filter), origin, *room);
    UNT_TRY(list.Status());
    return CoverLinks(*wa.link_posn_stmt, room->first(cache.cnt), cache.cvrd_box);
}

Status_t CountInBox(SQL_dbhndl_struct* db, const PreferredTexts_t& texts, const MDB_bbox_type& box,
                    std::uint32_t& count) {
    return ReadNumber(
        Query_t(db, texts.count_in_box).Bind(box.south, box.west, box.north, box.east), count);
}

template <typename Link>
Status_t FindInBox(SQL_dbhndl_struct* db, const PreferredTexts_t& texts, const MDB_bbox_type& box,
                   Cache_t& cache) {
    const auto* room = std::get_if<std::span<Link>>(&cache.links);
    Query_t list(db, texts.list_in_box);
    list.Bind(box.south, box.west, box.north, box.east);
    return room ? CopyRows(list, box, *room, cache) : Status_t::Failure;
}

template <typename Link>
Status_t LookUp(const Cache_t& cache, Link& link) {
    if (cache.cnt == 0) {
        return Status_t::NotFound;
    }
    const auto* room = std::get_if<std::span<Link>>(&cache.links);
    if (!room || cache.cnt > room->size()) {
        return Status_t::Failure;
    }
    const auto links = room->first(cache.cnt);
    const auto found =
        std::ranges::lower_bound(links, KeyOf(link), {}, [](const Link& l) { return KeyOf(l); });
    if (found == links.end() || KeyOf(*found) != KeyOf(link)) {
        return Status_t::NotFound;
    }
    link = *found;
    return Status_t::Ok;
}

Status_t NextId(SQL_dbhndl_struct* db, const char* askForHighest, std::uint32_t& id) {
    Query_t query(db, askForHighest);
    UNT_TRY(ReadNumber(query, id));
    ++id;
    return Status_t::Ok;
}

struct Trip_t {
    scposn_type from, to;
    std::int32_t start, end;  // seconds of the day
    std::uint32_t dayOfWeek, when;
};

// A route that is driven again starts at the average of its trips.
Status_t RecordTrip(SQL_dbhndl_struct* db, const Trip_t& trip, std::uint32_t& id) {
    Query_t same(
        db,
        "SELECT _id, start_tod,driven_count FROM route WHERE start_lat = ? AND start_lon = ? AND "
        "end_lat = ? AND end_lon = ? AND start_tod  >= ? AND start_tod <= ? AND day_of_week = ?");
    same.Bind(trip.from.lat, trip.from.lon, trip.to.lat, trip.to.lon, trip.start - cTimeTolerance,
              trip.start + cTimeTolerance, trip.dayOfWeek);
    if (!same.Next()) {
        UNT_TRY(same.Status());
        UNT_TRY(NextId(db, "SELECT MAX(_id) FROM route", id));
        return Query_t(db, "INSERT INTO route VALUES(?,?,?,?,?,?,?,?,?,'1')")
            .Bind(id, trip.start, trip.end, trip.from.lat, trip.from.lon, trip.to.lat, trip.to.lon,
                  trip.dayOfWeek, trip.when)
            .Run();
    }
    id = same.U32(0);
    const std::int64_t driven = same.U32(2);
    const std::int64_t start = (same.S32(1) * driven + trip.start) / (driven + 1);
    same.Rewind();  // or else the update would be committed later, and unchecked
    return Query_t(
               db,
               "UPDATE route SET start_tod=?,end_tod=?,driven_count=?,last_time = ? WHERE _id = ?")
        .Bind(start, start + trip.end - trip.start, driven + 1, trip.when, id)
        .Run();
}

template <typename Link>
Status_t RecordSegment(SQL_dbhndl_struct* db, const PreferredTexts_t& texts, const Link& link,
                       const scposn_type& position, std::uint32_t routeId) {
    Query_t same(db, texts.find_segment);
    if (BindKey(same, link, routeId).Next()) {
        Query_t update(db, "UPDATE route_segment SET travel_count=? WHERE _id = ?");
        update.Bind(same.U32(1) + 1, same.S64(0));
        same.Rewind();
        return update.Run();
    }
    UNT_TRY(same.Status());
    std::uint32_t id = 0;
    UNT_TRY(NextId(db, "SELECT MAX(_id) FROM route_segment", id));
    Query_t insert(db, texts.insert_segment);
    return BindKey(insert, link, id, routeId, position.lat, position.lon).Run();
}

SQL_dbhndl_struct* BorrowFirstDatabase(HostIntf_t& host) {
    using mdb::db_class::gcDrivenRoutes;
    SQL_dbhndl_struct* db = nullptr;
    std::uint32_t count = 0, index = 0;
    const bool isThere = SQL_get_num_db_by_class(host, gcDrivenRoutes, count) && count > 0 &&
                         SQL_get_next_db_by_class(host, gcDrivenRoutes, index) &&
                         MDB_open_db_idx(host, index, db);
    return isThere ? db : nullptr;
}

constexpr struct {
    std::shared_ptr<Query_t> WorkArea_t::*holder;
    const char* PreferredTexts_t::*text;
} cKeptStatements[] = {
    {&WorkArea_t::route_cnt_stmt, &PreferredTexts_t::route_cnt},
    {&WorkArea_t::travel_cnt_stmt, &PreferredTexts_t::travel_cnt},
    {&WorkArea_t::link_cnt_stmt, &PreferredTexts_t::link_cnt},
    {&WorkArea_t::route_link_cnt_stmt, &PreferredTexts_t::route_link_cnt},
    {&WorkArea_t::route_link_list_stmt, &PreferredTexts_t::route_link_list},
    {&WorkArea_t::link_list_stmt, &PreferredTexts_t::link_list},
    {&WorkArea_t::link_posn_stmt, &PreferredTexts_t::link_posn},
};

}  // namespace

Status_t MDB_init_preferred_link_wa(WorkArea_t& wa, HostIntf_t& host, const std::uint32_t* routeId,
                                    bool useRouteId, bool useSsid) {
    wa.stats.link_cnt = 0;
    wa.all_cached = false;
    wa.filter.route_id = useRouteId ? routeId : nullptr;
    wa.use_ssid = useSsid;
    wa.hndl = BorrowFirstDatabase(host);
    for (const auto& [holder, text] : cKeptStatements) {
        wa.*holder =
            std::make_shared<Query_t>(wa.hndl, (useSsid ? gcSsidTexts : gcNodeLinkTexts).*text);
        if ((wa.*holder)->Status() != Status_t::Ok) {
            UNT_TRY(MDB_close_preferred_link_wa(wa));
            return Status_t::Failure;
        }
    }
    return Status_t::Ok;
}

Status_t MDB_close_preferred_link_wa(WorkArea_t& wa) {
    for (const auto& statement : cKeptStatements) {
        wa.*statement.holder = nullptr;
    }
    SQL_close(wa.hndl);
    return Status_t::Ok;
}

Status_t MDB_count_preferred_links(SQL_dbhndl_struct* db, const LinkFilter_t& filter,
                                   MDB_preferred_link_stats_type& stats, WorkArea_t& wa) {
    if (!db || !wa.hndl) {
        return Status_t::Failure;
    }
    if (filter.route_id) {
        stats.max_route_cnt = stats.max_travel_cnt = 1;
        return ReadNumber(BindFilter(*wa.route_link_cnt_stmt, filter), stats.link_cnt);
    }
    UNT_TRY(ReadNumber(BindFilter(*wa.route_cnt_stmt, filter), stats.max_route_cnt));
    UNT_TRY(ReadNumber(BindFilter(*wa.travel_cnt_stmt, filter), stats.max_travel_cnt));
    return ReadNumber(BindFilter(*wa.link_cnt_stmt, filter), stats.link_cnt);
}

Status_t MDB_find_preferred_ssid_links(SQL_dbhndl_struct* db, const LinkFilter_t& filter,
                                       Cache_t& cache, WorkArea_t& wa) {
    return db && wa.use_ssid ? FindLinks<SsidLink_t>(filter, cache, wa) : Status_t::Failure;
}

Status_t MDB_find_preferred_node_links(SQL_dbhndl_struct* db, const LinkFilter_t& filter,
                                       Cache_t& cache, WorkArea_t& wa) {
    return db && !wa.use_ssid ? FindLinks<NodeLink_t>(filter, cache, wa) : Status_t::Failure;
}

Status_t MDB_count_preferred_ssid_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                  std::uint32_t& count) {
    return CountInBox(db, gcSsidTexts, box, count);
}

Status_t MDB_count_preferred_node_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                  std::uint32_t& count) {
    return CountInBox(db, gcNodeLinkTexts, box, count);
}

Status_t MDB_find_preferred_ssid_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                 Cache_t& cache) {
    return FindInBox<SsidLink_t>(db, gcSsidTexts, box, cache);
}

Status_t MDB_find_preferred_node_links_wo_filter(SQL_dbhndl_struct* db, const MDB_bbox_type& box,
                                                 Cache_t& cache) {
    return FindInBox<NodeLink_t>(db, gcNodeLinkTexts, box, cache);
}

int mdb_compare_preferred_ssid_links(const SsidLink_t& a, const SsidLink_t& b) {
    return Compare(a, b);
}

int mdb_compare_preferred_node_links(const NodeLink_t& a, const NodeLink_t& b) {
    return Compare(a, b);
}

Status_t MDB_get_preferred_ssid_link(const Cache_t& cache, SsidLink_t& link) {
    const bool isNone = link.low_ssid == 0 && Bits(link.high_ssid_dir, 0, 31) == 0;
    return isNone ? Status_t::Failure : LookUp(cache, link);
}

Status_t MDB_get_preferred_node_link(const Cache_t& cache, NodeLink_t& link) {
    return std::ranges::count(KeyOf(link), gcNone) > 0 ? Status_t::Failure : LookUp(cache, link);
}

std::uint32_t MDB_add_preferred_route(SQL_dbhndl_struct* db, const scposn_type& start,
                                      const scposn_type& end, const date_type& date,
                                      const time_type& time, std::uint32_t minutes) {
    date_type endDate = date;
    time_type endTime = time;
    mdb_offset_date_time(endDate, endTime, minutes);
    const std::int32_t seconds = utl_cnvt_time_type(time);
    const Trip_t trip{start,
                      end,
                      seconds,
                      utl_cnvt_time_type(endTime),
                      mdb_get_day_of_week(date),
                      mdb_cnvt_date_to_internal(date) + seconds};
    std::uint32_t id = 0;
    return RecordTrip(db, trip, id) == Status_t::Ok ? id : gcNone;
}

Status_t MDB_add_preferred_ssid_segment(SQL_dbhndl_struct* db, const MDB_ssid_direction_type& ssid,
                                        const scposn_type& position, std::uint32_t routeId) {
    return RecordSegment(db, gcSsidTexts, SsidLink_t{ssid.low_ssid, ssid.high_ssid_dir}, position,
                         routeId);
}

Status_t MDB_add_preferred_node_link_segment(SQL_dbhndl_struct* db, std::uint32_t mapId,
                                             std::uint32_t nodeId, std::uint32_t fromNodeId,
                                             std::uint32_t linkId, const scposn_type& position,
                                             std::uint32_t routeId) {
    return RecordSegment(db, gcNodeLinkTexts, NodeLink_t{mapId, nodeId, fromNodeId, linkId},
                         position, routeId);
}

}  // namespace unt
