/*
 * Opens the map of a node, reads the node's branches and describes their links, keeping the
 * results in one shared work area. The map has to be open before a node is read, and the node read
 * before its branches or the roads beyond it are asked for; GoTo does the first two in that order.
 * At a map's edge, the roads that neighbouring maps have at the same place are added under link
 * numbers and name references that fit the open map. The last functions read guidance attributes
 * and signs for one stretch of a link.
 */
#include "RTE/guide/junction/work_area.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "RTE/guide/signs/signs.h"
#include "RTE/maps/map_cache.h"
#include "RTE/maps/transitions.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/node_extras.h"
#include "UNT/tile/labels.h"

namespace unt::guide {

namespace {

Status_t ReadLinkInfo(const rte_maneuver_wa_type& mwa, MDB_work_area_type& tile, std::uint32_t id,
                      rte_maneuver_wa_type::ReadLink_t& read) {
    // The kind and the ends are written straight into the result through these pointers, so they
    // are set once the info call below returns.
    Link_t& link = read.link;
    MDB_lnk_rte_info_ex_wa_t info{.lnk_kind_out = &link.kind,
                                  .both_ends_out = &link.ends_are_nodes};
    UNT_TRY(ReadLink(tile, id, read.header));
    UNT_TRY(MDB_get_lnk_rte_info_ex(tile, read.header, info));
    // Rush hour 1 takes the first speed class and any other nonzero value the second; with 0 the
    // link's ordinary class stays.
    if (mwa.cfg.rush_hour != 0) {
        std::uint8_t first = 0, second = 0;
        UNT_TRY(MDB_get_lnk_rush_hour_info(tile, read.header, first, second));
        info.spd_class = mwa.cfg.rush_hour == 1 ? first : second;
    }

    // A pedestrian gets a roundabout as a plain link, so whatever tests the kind later does not
    // see a roundabout.
    if (mwa.IsPedestrian() && link.IsRoundabout()) {
        link.kind = link_kind::gcPlain;
    }
    link.link_id = id;
    link.name = read.header.lbl.front().lbl_ref;
    link.speed_class = info.spd_class;
    link.road_class = info.road_class;
    link.is_tunnel = info.IsTunnel();
    link.is_toll = info.IsToll();
    link.is_carriageway = info.IsOneWay();
    link.allows_sharp_turns = info.AllowsSharpTurns();
    return Status_t::Ok;
}

// Gives a name of another map the reference that it has here. Those that no road at the node has
// are only told apart.
class NamesAtEdge_t {
public:
    // Needs the open map's node to be read already, as its branches supply the texts that later
    // names are compared with.
    explicit NamesAtEdge_t(rte_maneuver_wa_type& mwa) {
        for (const Adj_t& adj : mwa.Adjs()) {
            if (Link_t link;
                DescribeLink(mwa, adj.link_id, false, link) == Status_t::Ok && link.IsNamed()) {
                mNames.emplace_back(TextOf(*mwa.tile, link.name), link.name);
            }
        }
    }

    // Matches by text, since a reference means something only in its own map. With three names
    // stored, an unknown one gets 2^30 + 3 and the next 2^30 + 4, and a repeat of either finds the
    // number given before. Empty texts are never matched, so two unreadable names do not pass for
    // the same road.
    std::uint32_t Translate(MDB_work_area_type& tile, std::uint32_t name) {
        constexpr std::uint32_t cNowhereHere = 1 << 30;
        const std::wstring text = TextOf(tile, name);
        const auto known = std::ranges::find(mNames, text, &Name_t::first);
        return known != mNames.end() && !text.empty()
                   ? known->second
                   : mNames.emplace_back(text, cNowhereHere + mNames.size()).second;
    }

private:
    using Name_t = std::pair<std::wstring, std::uint32_t>;

    static std::wstring TextOf(MDB_work_area_type& tile, std::uint32_t name) {
        std::array<char, gcLabelBufferSize> text{};
        (void)MDB_get_lbl_id_ex(tile, name, text, 0);
        return SystemTextIn(text);
    }

    std::vector<Name_t> mNames;
};

Status_t ReadRoadsFrom(rte_maneuver_wa_type& mwa, const MDB_rte_nod_wa_type& map,
                       std::uint32_t node, NamesAtEdge_t& names, std::vector<RoadBeyond_t>& roads) {
    MDB_work_area_type tile;
    NodeSite_t site;
    std::array<Adj_t, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    UNT_TRY(RTE_open_series_map(map, tile));
    UNT_TRY(ReadNodeSite(map, &mwa.search, node, {}, site, adjs, count));
    for (const Adj_t& adj : std::span(adjs).first(count)) {
        rte_maneuver_wa_type::ReadLink_t read;
        // Goes around the cache in the work area, which is keyed by the link numbers of the open
        // map alone.
        UNT_TRY(ReadLinkInfo(mwa, tile, adj.link_id, read));
        (void)get_guidance_seg(tile, node, adj.node, adj.link_id, gcGuidanceMask,
                               read.link.guidance);
        if (read.link.IsNamed()) {
            read.link.name = names.Translate(tile, read.link.name);
        }
        roads.push_back({map.map_id, adj.link_id, adj, read.link});
    }
    return Status_t::Ok;
}

}  // namespace

// Compares cache indexes rather than map numbers, and is false if the search has no fallback map.
bool rte_maneuver_wa_type::IsBaseMap(std::uint32_t mapId) const {
    return search.fallback_map_wa != nullptr &&
           RTE_get_map_cache_idx(search.map_cache, mapId) == search.fallback_map_index;
}

Status_t open_maneuver_map(rte_maneuver_wa_type& mwa, std::uint32_t mapId) {
    if (mwa.tile != nullptr && mwa.map.map_id == mapId) {
        return Status_t::Ok;
    }
    // Cleared before anything can fail, so that a failed opening is not taken for an open map next
    // time. Branches and cached links go too, because their numbers belong to the old map.
    mwa.tile = nullptr;
    mwa.adjs_valid = false;
    mwa.links.count = 0;
    if (Rte::GetMapFromRouteWorkAreaById(mapId, mwa.map, &mwa.search) != Status_t::Ok) {
        return Status_t::Failure;
    }
    MDB_work_area_type& tile = mwa.IsBaseMap(mapId) ? *mwa.search.fallback_map_wa : mwa.own_tile;
    UNT_TRY(RTE_open_series_map(mwa.map, tile));
    mwa.tile = &tile;
    return Status_t::Ok;
}

Status_t get_maneuver_adj(rte_maneuver_wa_type& mwa, std::uint32_t node) {
    if (!mwa.adjs_valid || mwa.site.node.node_id != node) {
        // Marked invalid first: if the read fails halfway, the next call reads again instead of
        // trusting mixed data.
        mwa.adjs_valid = false;
        UNT_TRY(ReadNodeSite(mwa.map, &mwa.search, node, {}, mwa.site, mwa.adjs, mwa.adj_count));
        mwa.beyond.reset();
        mwa.adjs_valid = true;
    }

    return Status_t::Ok;
}

Status_t GoTo(rte_maneuver_wa_type& mwa, const Node_t& node) {
    UNT_TRY(open_maneuver_map(mwa, node.map_id));
    return get_maneuver_adj(mwa, node.node_id);
}

std::span<const RoadBeyond_t> RoadsBeyond(rte_maneuver_wa_type& mwa) {
    if (mwa.beyond) {
        return *mwa.beyond;
    }
    // The empty list is in place before any reading, so a nested call, as through DescribeLink,
    // returns at once instead of recursing.
    std::vector<RoadBeyond_t>& all = mwa.beyond.emplace();
    if (!mwa.site.node.Has(node_flag::gcOnEdge) || mwa.IsBaseMap(mwa.map.map_id)) {
        return all;
    }
    NamesAtEdge_t names(mwa);
    VisitEdgeNodes(mwa.search, mwa.map, mwa.site.node.posn,
                   [&](const MDB_rte_nod_wa_type& map, std::uint32_t node) {
                       std::vector<RoadBeyond_t> roads;
                       // A map's roads are taken all together or not at all: a failed read or too
                       // many roads drops that map, while others may still be added.
                       if (ReadRoadsFrom(mwa, map, node, names, roads) == Status_t::Ok &&
                           all.size() + roads.size() <= gcMaxAdjacencies) {
                           all.insert(all.end(), roads.begin(), roads.end());
                       }
                   });
    // Numbers from another map could clash with those here, so the third road, for instance,
    // becomes gcFirstLinkBeyond + 2, and DescribeLink subtracts the base to find it again. The far
    // node is unknown to this map and becomes gcNone.
    for (std::size_t i = 0; i < all.size(); ++i) {
        all[i].adj.node = all[i].adj.first_node = gcNone;
        all[i].adj.link_id = all[i].link.link_id = gcFirstLinkBeyond + i;
    }
    return all;
}

std::vector<Adj_t> AllAdjs(rte_maneuver_wa_type& mwa) {
    std::vector<Adj_t> all(mwa.Adjs().begin(), mwa.Adjs().end());
    std::ranges::transform(RoadsBeyond(mwa), std::back_inserter(all), &RoadBeyond_t::adj);
    return all;
}

Status_t ReadElevation(const rte_maneuver_wa_type& mwa, Node_t& node) {
    return mwa.search.elev_on
               ? OkIfNotFound(MDB_get_node_elev(mwa.map, node.node_id, mwa.cfg.elevation_source,
                                                node.elevation))
               : Status_t::Ok;
}

// `header` is filled only for links of the open map, not for gcNone or a road beyond the edge. The
// direction is set on the returned copy, so one cached record serves both ways.
Status_t DescribeLink(rte_maneuver_wa_type& mwa, std::uint32_t id, bool direction, Link_t& link,
                      MDB_ulnk_hdr_type* header) {
    if (id == gcNone) {
        link = {};
        return Status_t::Ok;
    }
    if (id >= gcFirstLinkBeyond && id - gcFirstLinkBeyond < RoadsBeyond(mwa).size()) {
        link = RoadsBeyond(mwa)[id - gcFirstLinkBeyond].link;
        link.direction = direction;
        return Status_t::Ok;
    }
    if (mwa.links.Find([&](const auto& known) { return known.link.link_id == id; }) == nullptr) {
        rte_maneuver_wa_type::ReadLink_t read;
        UNT_TRY(ReadLinkInfo(mwa, *mwa.tile, id, read));
        mwa.links.Add(read);
    }

    // Relies on both Find and Add leaving the wanted record at the front.
    link = mwa.links.records.front().link;
    link.direction = direction;
    if (header != nullptr) {
        *header = mwa.links.records.front().header;
    }
    return Status_t::Ok;
}

// The result points into the caller's array and lasts only as long as that does.
const Adj_t* FindAdjacency(Adjs_t adjs, std::uint32_t link, bool direction) {
    const auto found = std::ranges::find_if(adjs, [&](const Adj_t& adj) {
        return adj.HasLink() && adj.link_id == link && adj.Direction() == direction;
    });
    return found == adjs.end() ? nullptr : &*found;
}

bool MayEnter(const MDB_rte_cfg_type& cfg, const Adj_t& adj) {
    return cfg.vehicle_type == vehicle::gcPedestrian ||
           (adj.flags & adj_flag::gcClosedForward) == 0;
}

Status_t is_guidance_seg(MDB_work_area_type& tile, MDB_ulnk_hdr_type& link, std::uint32_t node,
                         std::uint32_t next, std::uint8_t mask, SegmentGuidance_t& found) {
    found = {};
    FilePos_t pos = 0;
    std::uint8_t form = 0;
    bool hasSigns = false;
    UNT_TRY(MDB_get_seg_guidance_offset(tile, link, pos, form, &hasSigns));
    if (form == 0 && !hasSigns) {
        return Status_t::Ok;
    }
    UNT_TRY(MDB_get_node_segpoint_idx(tile, node, link, found.point));
    UNT_TRY(MDB_get_node_segpoint_idx(tile, next, link, found.next_point));
    // Both names refer to the fields of `found`, not to copies, so those must not change below.
    const auto [low, high] = std::minmax(found.point, found.next_point);
    if (form != 0) {
        std::uint8_t atLow = 0, atHigh = 0;
        UNT_TRY(MDB_get_seg_guidance_attrs(tile, pos, form, low, atLow));
        // Attributes belong to the segments between points: from point 2 to 5 these are 2, 3 and
        // 4, so the last is high - 1. If both points are the same, the maximum keeps the index
        // from falling below low.
        UNT_TRY(MDB_get_seg_guidance_attrs(tile, pos, form, std::max<int>(low, high - 1), atHigh));
        const bool isAlong = found.point <= found.next_point;
        // Going from point 5 to 2, the segment at the node is the high one, so the two values
        // swap.
        found.at_node = (isAlong ? atLow : atHigh) & mask;
        found.at_next = (isAlong ? atHigh : atLow) & mask;
    }

    MDB_rte_sign_sws_type signs{.lower = low, .upper = high, .link_id = link.lnk_id};
    const Status_t status = hasSigns ? MDB_get_1st_road_sign(tile, signs) : Status_t::NotFound;
    found.has_sign = status == Status_t::Ok;
    return OkIfNotFound(status);
}

// `attributes` is written only on success, so a caller that ignores the status keeps its earlier
// value.
Status_t get_guidance_seg(MDB_work_area_type& tile, std::uint32_t node, std::uint32_t farNode,
                          std::uint32_t linkId, std::uint8_t mask, std::uint8_t& attributes) {
    MDB_ulnk_hdr_type link;
    SegmentGuidance_t found;
    UNT_TRY(ReadLink(tile, linkId, link));
    UNT_TRY(is_guidance_seg(tile, link, node, farNode, mask, found));
    attributes = found.at_node;
    return Status_t::Ok;
}

}  // namespace unt::guide
