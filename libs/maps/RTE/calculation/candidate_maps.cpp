/*
 * Walks through the maps that a caller offers, ranks them and opens their roads.
 * ForEachRoutableMap() clears the fields that influence the rank, its visitor or a later step
 * fills them in, and cmp_maps() reads them. The result of a sort therefore depends on what
 * `sort_point` and `preferred_family` point to at that time.
 */
#include "RTE/calculation/candidate_maps.h"

#include <algorithm>
#include <limits>
#include <tuple>

#include "UNT/nearest/road_types.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

// Of two families, the first of these comes first.
constexpr std::uint16_t gcBestFamily = 17;
constexpr std::uint16_t gcSecondFamily = 22;

// A map's index shares a node's id with the node's own.
void LimitMapCount(MDB_rte_cfg_type& cfg) {
    // With 20 bits for the node, 12 are left and the limit is 4095 maps. The clamp keeps the shift
    // within 0 to 15, so 32 or more node bits give a limit of 0.
    const unsigned indexBits =
        std::clamp(32 - cfg.node_id_bits, 0, std::numeric_limits<std::int16_t>::digits);
    cfg.map_cache_max = std::min<unsigned>(cfg.map_cache_max, (1U << indexBits) - 1);
}

// The lower comes first.
auto RankOf(const MDB_rte_map_info_type& map) {
    const std::uint16_t family = map.info.map_family;
    const bool isPreferred = map.preferred_family != nullptr && *map.preferred_family == family;
    // False sorts before true, hence the negations, and a higher draw priority goes first through
    // its minus sign. Other things being equal, family 17 comes before 22, and 22 before 5.
    return std::tuple(!map.caller_preferred, map.is_base_map, -map.info.DrawPriority(),
                      !isPreferred, family != gcBestFamily, family != gcSecondFamily, family);
}

bool HoldsSortPoint(const MDB_rte_map_info_type& map) {
    return map.sort_point != nullptr && MDB_pnt_in_bbx(map.info.bbox, *map.sort_point);
}

}  // namespace

Status_t ForEachRoutableMap(const MDB_rte_srch_wa_type& request, const MDB_bbox_type& startBox,
                            const MDB_bbox_type& goalBox, const MapVisitor_t& visit) {
    Status_t status = Status_t::Ok;
    for (bool first = true; status == Status_t::Ok; first = false) {
        MDB_rte_map_info_type map;
        // Any answer but Ok ends the enumeration and isn't passed on: the caller still gets Ok.
        if (request.map_enum_cb(first, map, &startBox, &goalBox, request.cfg,
                                request.map_enum_user) != Status_t::Ok) {
            break;
        }
        if (map.IsRoutable()) {
            map.sort_point = nullptr;
            map.preferred_family = nullptr;
            map.caller_preferred = false;
            status = visit(map);
        }
    }
    // Has to follow the loop, since a visitor may count maps in this very field.
    LimitMapCount(*request.cfg);
    return status;
}

const MDB_rte_map_info_type* FindMap(std::span<const MDB_rte_map_info_type> maps,
                                     std::uint32_t mapId) {
    const auto found = std::ranges::find(maps, mapId, [](auto& map) { return map.info.map_id; });
    return found != maps.end() ? &*found : nullptr;
}

bool cmp_maps(const MDB_rte_map_info_type& a, const MDB_rte_map_info_type& b) {
    if (RankOf(a) != RankOf(b)) {
        return RankOf(a) < RankOf(b);
    }
    // Equal ranks include equal families, so the series can differ here only by `map_kind`.
    if (!AreOfOneSeries(a.info, b.info)) {
        return std::tie(a.info.date_code, a.info.map_kind) >
               std::tie(b.info.date_code, b.info.map_kind);
    }
    return HoldsSortPoint(a) && !HoldsSortPoint(b);
}

Status_t OpenRoadsOf(const MDB_rte_map_info_type& map, MDB_work_area_type& tile) {
    if (tile.IsOpen() && tile.map_id == map.info.map_id) {
        return Status_t::Ok;
    }
    if (map.user_hndl == nullptr) {
        return Status_t::Failure;
    }
    UNT_TRY(MDB_open(tile, map.map_name, "", *map.user_hndl));
    tile.line_fltr = RoadFilter();
    return Status_t::Ok;
}

bool IsClipped(const MDB_work_area_type& tile) {
    constexpr unsigned cClipKindBits = 2, cHasClipPolygon = 1;
    return Bits(tile.map_props, 0, cClipKindBits) == cHasClipPolygon;
}

}  // namespace unt
