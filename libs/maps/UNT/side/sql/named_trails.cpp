#include "UNT/side/sql/named_trails.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "UNT/core/text/encoding.h"
#include "UNT/side/sql/db_lookup.h"
#include "UNT/side/sql/query.h"
#include "UNT/side/sql/sql_files.h"

namespace unt {
namespace {

using WorkArea_t = MDB_named_trail_wa_type;

constexpr unsigned cNumberBits = 24;
constexpr double cKilometre = 107173.18796639713;  // in semicircles, on the equator

constexpr char cTrailRow[] =
    "SELECT id, difficult, color, name, description, icon   FROM trails  WHERE id = ? ";
enum TrailColumn_t { Id, Difficulty, Colour, Name, Description, Icon };

std::uint32_t NumberOf(std::uint32_t trailId) {
    return Bits(trailId, 0, cNumberBits);
}

// Null for a slot that is not in use, which makes a query fail.
SQL_dbhndl_struct* DatabaseOf(const WorkArea_t& wa, std::uint32_t trailId) {
    const std::uint32_t slot = trailId >> cNumberBits;
    return slot < wa.db_cnt ? wa.db[slot].hndl : nullptr;
}

struct Hit_t {
    std::uint32_t id = 0;
    std::int64_t squaredDistance = 0;
};
using Hits_t = std::vector<Hit_t>;

// `search` appends the trails of one database by their numbers, and they get their slot here.
template <typename Search>
Status_t SearchAll(const WorkArea_t& wa, Hits_t& hits, Search search) {
    Status_t status = Status_t::Failure;
    for (std::uint32_t slot = 0; slot < wa.db_cnt; ++slot) {
        Hits_t own;
        const Status_t searched = search(wa.db[slot].hndl, own);
        if (searched == Status_t::Cancelled) {
            return searched;
        }
        if (searched == Status_t::Ok) {
            status = Status_t::Ok;
            for (const Hit_t& hit : own) {
                hits.push_back({slot << cNumberBits | NumberOf(hit.id), hit.squaredDistance});
            }
        }
    }
    return status;
}

std::size_t PutIds(const Hits_t& hits, std::span<std::uint32_t> ids) {
    const std::size_t count = std::min(hits.size(), ids.size());
    std::ranges::transform(std::span(hits).first(count), ids.begin(), &Hit_t::id);
    return count;
}

template <typename... Values>
Status_t ListIds(const WorkArea_t& wa, std::span<std::uint32_t> ids, std::size_t& count,
                 const char* text, Values... values) {
    Hits_t hits;
    const Status_t status = SearchAll(wa, hits, [&](SQL_dbhndl_struct* db, Hits_t& own) {
        Query_t query(db, text);
        query.Bind(values...);
        while (hits.size() + own.size() < ids.size() && query.Next()) {
            own.push_back({query.U32(0)});
        }
        return query.Status();
    });
    count = PutIds(hits, ids);
    return status;
}

// The stored boxes spare most trails the query over their segments.
Status_t FindInBox(SQL_dbhndl_struct* db, const MDB_bbox_type& box, const scposn_type& origin,
                   Hits_t& hits) {
    Query_t trails(
        db, "SELECT DISTINCT id, min_lat, max_lat, min_lon, max_lon     FROM trails            ");
    Query_t distance(
        db,
        "SELECT MIN( ( org_pnt_lon - @ORI_LON_TRAIL_DIST )*( org_pnt_lon - @ORI_LON_TRAIL_DIST ) + "
        "( org_pnt_lat - @ORI_LAT_TRAIL_DIST )*( org_pnt_lat - @ORI_LAT_TRAIL_DIST ) )  FROM "
        "trail_segs              WHERE   trail_id = ?       AND     org_pnt_lon BETWEEN ? AND ?    "
        "AND     org_pnt_lat BETWEEN ? AND ? ");
    double stepsLeft = SQL_most_steps_of_pairs(db);
    while (distance.Status() == Status_t::Ok && trails.Next()) {
        const std::uint32_t number = NumberOf(trails.U32(0));
        const MDB_bbox_type its{.north = trails.S32(2),
                                .east = trails.S32(4),
                                .south = trails.S32(1),
                                .west = trails.S32(3)};
        if (!MDB_bbxs_ovrlp(its, box)) {
            continue;
        }
        distance.Bind(origin.lon, origin.lat, number, box.west, box.east, box.south, box.north);
        if (distance.Next() && !distance.IsNull(0)) {
            hits.push_back({number, distance.S64(0)});
        }
        stepsLeft -= static_cast<double>(distance.Steps());
        if (stepsLeft < 0) {
            return Status_t::Failure;
        }
    }
    UNT_TRY(trails.Status());
    return distance.Status();
}

// Answers the length of the whole text.
std::uint32_t CopyWholeCharacters(const char* stored, std::span<char> buffer) {
    const std::string_view text = stored ? stored : "";
    PutText(buffer, WholeCharacters(text, buffer.size() - 1, gcCodePageUtf8));
    return text.size();
}

std::int32_t Moved(std::int32_t coordinate, double by) {
    return static_cast<std::int32_t>(std::clamp<double>(coordinate + by, gcWestmost, gcEastmost));
}

}  // namespace

Status_t MDB_init_named_trail(WorkArea_t& wa, HostIntf_t& host) {
    using mdb::db_class::gcNamedTrails;
    wa = {};
    std::uint32_t count = 0, index = 0;
    if (!SQL_get_num_db_by_class(host, gcNamedTrails, count) || count == 0) {
        return Status_t::NotFound;
    }
    while (wa.db_cnt < wa.db.size() && SQL_get_next_db_by_class(host, gcNamedTrails, index)) {
        WorkArea_t::Slot_t& slot = wa.db[wa.db_cnt++];
        slot.db_idx = index;
        if (!MDB_open_db_idx(host, index, slot.hndl)) {
            wa = {};
            return Status_t::Failure;
        }
    }
    return MDB_named_trail_is_open(wa) ? Status_t::Ok : Status_t::NotFound;
}

Status_t MDB_close_named_trail(WorkArea_t& wa) {
    bool wasSound = true;
    for (std::size_t slot = 0; slot < wa.db.size(); ++slot) {
        wasSound = wasSound && (wa.db[slot].hndl != nullptr) == (slot < wa.db_cnt);
    }
    wa = {};
    return wasSound ? Status_t::Ok : Status_t::Failure;
}

Status_t MDB_find_named_trail_ids(const WorkArea_t& wa, const MDB_bbox_type& box,
                                  const scposn_type& origin, std::span<std::uint32_t> ids,
                                  std::size_t& count) {
    Hits_t hits;
    const Status_t status = SearchAll(wa, hits, [&](SQL_dbhndl_struct* db, Hits_t& own) {
        return FindInBox(db, box, origin, own);
    });
    std::ranges::stable_sort(hits, {}, &Hit_t::squaredDistance);
    count = PutIds(hits, ids);
    return status;
}

Status_t MDB_find_trails_by_name(const WorkArea_t& wa, const std::string& pattern,
                                 std::span<std::uint32_t> ids, std::size_t& count) {
    return ListIds(wa, ids, count, "SELECT DISTINCT id FROM trails WHERE name LIKE ? ",
                   pattern.c_str());
}

Status_t MDB_find_trails_by_link(const WorkArea_t& wa, std::uint32_t mapId, std::uint32_t linkId,
                                 std::uint32_t orgNodeId, std::uint32_t dstNodeId,
                                 std::span<std::uint32_t> ids, std::size_t& count) {
    if (!ids.empty()) {
        return ListIds(wa, ids, count,
                       "SELECT DISTINCT trail_id FROM trail_segs WHERE map_id = ?   AND link_id = "
                       "?   AND org_node_id = ?   AND dst_node_id = ? ",
                       mapId, linkId, orgNodeId, dstNodeId);
    }
    count = 0;
    Hits_t none;
    return SearchAll(wa, none, [&](SQL_dbhndl_struct* db, Hits_t&) {
        Query_t query(db,
                      "SELECT COUNT(DISTINCT trail_id) FROM trail_segs WHERE map_id = ?   AND "
                      "link_id = ?   AND org_node_id = ?   AND dst_node_id = ? ");
        count += query.Bind(mapId, linkId, orgNodeId, dstNodeId).Next() ? query.U32(0) : 0;
        return query.Status();
    });
}

Status_t MDB_find_trail_adjs(const WorkArea_t& wa, const MDB_bbox_type& box, std::uint32_t trailId,
                             std::span<MDB_trail_adj_type> links, std::size_t& count) {
    Query_t query(
        DatabaseOf(wa, trailId),
        "SELECT map_id, link_id, org_node_id, dst_node_id   FROM trail_segs  WHERE org_pnt_lat >= "
        "?    AND org_pnt_lon >= ?    AND org_pnt_lat <= ?    AND org_pnt_lon <= ?    AND trail_id "
        "= ?  ORDER BY map_id, link_id, org_node_id, dst_node_id ");
    query.Bind(box.south, box.west, box.north, box.east, NumberOf(trailId));
    for (count = 0; count < links.size() && query.Next(); ++count) {
        links[count] = {query.U32(0), query.U32(1), query.U32(2), query.U32(3)};
    }
    return query.Status();
}

Status_t MDB_get_trail_info(const WorkArea_t& wa, std::uint32_t trailId, MDB_trail_type& trail) {
    trail.name_len = trail.desc_len = 0;
    Query_t query(DatabaseOf(wa, trailId), cTrailRow);
    if (query.Bind(NumberOf(trailId)).Next()) {
        trail.id = query.U32(Id);
        trail.difficulty = query.U32(Difficulty);
        trail.color = query.U32(Colour);
        trail.name_len = CopyWholeCharacters(query.Text(Name), trail.name);
        trail.desc_len = CopyWholeCharacters(query.Text(Description), trail.desc);
    }
    return query.Status();
}

Status_t MDB_get_trail_icon(const WorkArea_t& wa, std::uint32_t trailId,
                            std::span<std::uint8_t> buffer, std::uint32_t& size) {
    Query_t query(DatabaseOf(wa, trailId), cTrailRow);
    const bool isThere = trailId != 0 && query.Bind(NumberOf(trailId)).Next();
    const Bytes_t icon = isThere ? query.Blob(Icon) : Bytes_t();
    size = icon.size();
    if (buffer.size() < icon.size()) {
        return buffer.empty() ? Status_t::Ok : Status_t::Full;
    }
    std::ranges::copy(icon, buffer.begin());
    return query.Status();
}

Status_t MDB_get_trail_bbox(const WorkArea_t& wa, std::uint32_t trailId, MDB_bbox_type& box) {
    Query_t query(DatabaseOf(wa, trailId),
                  "SELECT min_lat, min_lon, max_lat, max_lon   FROM trails  WHERE id = ? ");
    if (!query.Bind(NumberOf(trailId)).Next()) {
        return Status_t::Failure;
    }
    box = {
        .north = query.S32(2), .east = query.S32(3), .south = query.S32(0), .west = query.S32(1)};
    return Status_t::Ok;
}

Status_t MDB_iterate_trail_segs(const WorkArea_t& wa, std::uint32_t trailId,
                                const std::function<bool(const MDB_trail_seg_type&)>& visit,
                                const MDB_bbox_type& box) {
    Query_t query(DatabaseOf(wa, trailId),
                  "SELECT map_id, link_id, trail_id, org_node_id, dst_node_id      , org_pnt_lat, "
                  "org_pnt_lon, dst_pnt_lat, dst_pnt_lon   FROM trail_segs  WHERE trail_id = ?    "
                  "AND     org_pnt_lon BETWEEN ? AND ?    AND     org_pnt_lat BETWEEN ? AND ? ");
    query.Bind(NumberOf(trailId), Moved(box.west, -cKilometre), Moved(box.east, cKilometre),
               Moved(box.south, -cKilometre), Moved(box.north, cKilometre));
    while (query.Next()) {
        const scposn_type from{query.S32(5), query.S32(6)}, to{query.S32(7), query.S32(8)};
        if (!visit(
                {query.U32(0), query.U32(1), query.U32(2), query.U32(3), query.U32(4), from, to})) {
            break;
        }
    }
    return query.Status();
}

}  // namespace unt
