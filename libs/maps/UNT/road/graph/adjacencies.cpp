/*
 * Turns the link records of a node's block into adjacencies, the steps a route can take from that
 * node, and finds single ones by link, target or direction. MDB_rte_get_node_adj_list() hands a
 * request to the reader for the map's format. DescribeLink() fills one adjacency from its link's
 * record and then adapts it to the rush hour and the vehicle, if there is a configuration. The
 * lookups of a single adjacency go through FirstAdjacency(), which asks for a list with room for
 * one.
 */
#include "UNT/road/graph/adjacencies.h"

#include "UNT/road/config/config.h"
#include "UNT/road/graph/adjacency_request.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_records.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Block_t = MDB_rte_node_block_type;
using Link_t = MDB_rte_link_info_frmt2_type;

// `count` bits of a link's record, from their place there to that in the adjacency.
constexpr std::uint32_t Moved(std::uint32_t word, unsigned from, unsigned count, unsigned to) {
    return Bits(word, from, count) << to;
}

// A one-way link sets just one of the two closed bits, and the direction of the adjacency decides
// which: the backward one when it is true, else the forward one.
std::uint32_t FlagsOf(const Link_t& link, const Block_t& block, bool direction) {
    const std::uint32_t attrs = link.lnk_attrs;
    const std::uint32_t closed = direction ? adj_flag::gcClosedBackward : adj_flag::gcClosedForward;
    // Some blocks store attribute bit 20 the other way round. Comparing it with the block's flag
    // undoes that: a 1 in an inverting block gives 0, and a 0 gives 1.
    const bool isInverted = (block.blk_flags2 & blk_flag2::gcInvertsAttr20) != 0;
    return ((attrs & lnk_attr::gcOneWay) != 0 ? closed : 0) |
           Moved(attrs, lnk_attr::gcSpeedClassAt, adj_flag::gcFieldBits, adj_flag::gcSpeedClassAt) |
           Moved(attrs, lnk_attr::gcRoadClassAt, adj_flag::gcFieldBits, adj_flag::gcLinkLevelAt) |
           ((attrs & lnk_attr::gcToll) != 0 ? adj_flag::gcToll : 0) |
           Moved(link.lnk_class, 0, adj_flag::gcAccessClassesBits, adj_flag::gcAccessClassesAt) |
           Moved(link.lnk_attrs2, 0, 2, 3) | Moved(Bit(attrs, 20) != isInverted, 0, 1, 6);
}

// Most of these bits are only carried, for the costs and the guidance.
void CopyAttributes(const Link_t& link, Adjacency_t& adj) {
    // Of the classes in the mask, all are shut out but pedestrians.
    constexpr std::uint16_t cFootpathMask = 0xDDF, cFootpathClasses = 0xDCF;

    const std::uint32_t attrs = link.lnk_attrs;
    adj.link_id = link.lnk_id;
    adj.access = Moved(attrs, 8, 7, 0) | Moved(attrs, 23, 2, 7) | Moved(attrs, 26, 1, 9);
    // FlagsOf() keeps the low bits of `lnk_class`, and the remaining ones go here, so both fields
    // are needed to get the whole of it back.
    adj.level_ext = link.lnk_class >> adj_flag::gcAccessClassesBits | Moved(attrs, 30, 1, 6) |
                    Moved(link.lnk_attrs2, 2, 1, 7) | Moved(link.lnk_attrs2, 3, 1, 12) |
                    Moved(attrs, 29, 1, 15);
    // The mask and the value differ in bit 4 only, so bit 2 is set when that class is admitted no
    // more and all others in the mask are set. Bits outside the mask, such as 5 and 9, have no
    // say.
    adj.adj_lnk_byte2 = Moved(attrs, 21, 2, 0) |
                        Moved((link.lnk_class & cFootpathMask) == cFootpathClasses, 0, 1, 2);
    adj.adj_flags3 = static_cast<std::int16_t>(Moved(link.lnk_attrs2, 4, 1, 0));
    adj.adj_prfrd_mask = link.prfrd_mask;
    adj.adj_lnk_byte = link.lnk_byte;
    adj.adj_lnk_extra = static_cast<std::int16_t>(link.lnk_extra);
    adj.adj_popularity_no = link.popularity_no;
}

// The rush hour's speed class takes the place of the link's, and of its speed limit.
Status_t ApplyRushHour(const MDB_nod_wa_type& nod, const Block_t& block, const Link_t& link,
                       std::uint8_t rushHour, Adjacency_t& adj) {
    // Seven in the step field is gcClassSpeedStep: only the class is known.
    constexpr std::uint32_t cClassMask = 0b111, cNoSpeedLimit = 0b111;

    // Without a rush hour, or in a map that has none, the link's own class and limit stay.
    if (rushHour == 0 || !nod.HasFlag(graph_flag::gcRushHours)) {
        return Status_t::Ok;
    }
    std::uint8_t first = 0, second = 0;
    UNT_TRY(mdb_get_rushhour_cats(nod, block, link.lnk_ndx, first, second));
    // The old class has to go first, since or-ing would mix the two: 5 and 3 would become 7. The
    // step below needs no clearing because all its bits are set.
    adj.flags &= ~(cClassMask << adj_flag::gcSpeedClassAt);
    // 1 takes the first category, and any other value that gets here takes the second.
    adj.flags |= (rushHour == 1 ? first : second) << adj_flag::gcSpeedClassAt;
    adj.access |= cNoSpeedLimit << adj_access::gcSpeedStepAt;
    return Status_t::Ok;
}

// A link may be closed to one activity of a vehicle that it otherwise admits.
Status_t ApplyVehicleModifier(const MDB_nod_wa_type& nod, const Block_t& block, const Link_t& link,
                              const MDB_rte_cfg_type& cfg, Adjacency_t& adj) {
    // Index 0 means that the link has no modifier. The closed activities are a mask of 32 bits, so
    // a subtype from 32 on has no bit in it.
    if (link.veh_mod_ndx == 0 || cfg.vehicle_subtype >= 32) {
        return Status_t::Ok;
    }
    std::uint32_t closed = 0;
    UNT_TRY(
        mdb_get_node_block_veh_mod_frmt2(nod, block, link.veh_mod_ndx, cfg.vehicle_type, closed));
    adj.access |= Bit(closed, cfg.vehicle_subtype) ? adj_access::gcClosedToActivity : 0;
    return Status_t::Ok;
}

}  // namespace

// `adj` must already hold its direction, because FlagsOf() depends on it. The flags are added to
// those already there, while CopyAttributes() overwrites its fields.
Status_t DescribeLink(const MDB_rte_adj_wa_type& request, const Block_t& block,
                      std::uint8_t linkIndex, Adjacency_t& adj) {
    // The index counts within this block, so it has to be checked against this block's number of
    // links before the record is read.
    if (linkIndex >= block.lnk_info_cnt) {
        return Status_t::Failure;
    }
    Link_t link{.blk_id = block.blk_id, .lnk_ndx = linkIndex};
    UNT_TRY(MDB_rte_get_link_info_by_index(request.map, link, &block, request.cache, false));
    adj.flags |= FlagsOf(link, block, adj.Direction());
    CopyAttributes(link, adj);
    // Without a configuration the adjacency keeps the link's plain attributes.
    if (request.cfg == nullptr) {
        return Status_t::Ok;
    }
    // Has to come after CopyAttributes(), which assigns `access` and would wipe out the bits that
    // these two steps add to it.
    UNT_TRY(ApplyRushHour(request.map.nod_wa, block, link, request.cfg->rush_hour, adj));
    return ApplyVehicleModifier(request.map.nod_wa, block, link, *request.cfg, adj);
}

Status_t MDB_rte_get_node_adj_list(const MDB_rte_nod_wa_type& map,
                                   MDB_rte_adj_link_cache_type* cache, const MDB_rte_cfg_type* cfg,
                                   const MDB_rte_node_info_type& node, const Block_t& block,
                                   Adjacencies_t adjs, std::uint8_t& count, FilePos_t* end,
                                   const MDB_rte_adj_filter_type& filter) {
    // The request passes the count on to the reader, which starts from zero even if the caller
    // reuses the variable.
    count = 0;
    const MDB_rte_adj_wa_type request{map, cache, cfg, node, block, filter, adjs, count};
    FilePos_t behind = 0;
    const Status_t status = map.nod_wa.IsFormat2()
                                ? MDB_rte_get_node_adj_list_frmt2(request, behind)
                                : mdb_rte_get_node_adj_list_frmt1(request, behind);
    // Written whatever the status is, so after a failure it may still be 0.
    if (end != nullptr) {
        *end = behind;
    }
    return status;
}

Status_t MDB_get_node_adj_list(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                               Adjacencies_t adjs, std::uint8_t& count, FilePos_t* end,
                               std::optional<std::uint32_t> link, bool allSegments) {
    // Cleared here too, since finding the node's block can fail before the list is begun.
    count = 0;
    Block_t block;
    MDB_rte_node_info_type info{.node_id = node};
    UNT_TRY(MDB_get_node_info(map, block, info));
    return RTE_get_node_adj_list(map, info, block, adjs, count, end,
                                 {.all_segments = allSegments, .link_id = link});
}

// Gives the first adjacency that passes the filter. If several pass, the rest are dropped without
// notice, so the filter has to be narrow enough for the caller.
Status_t FirstAdjacency(const MDB_rte_nod_wa_type& map, MDB_rte_adj_link_cache_type* cache,
                        const MDB_rte_cfg_type* cfg, std::uint32_t node,
                        const MDB_rte_adj_filter_type& filter, Adjacency_t& adj) {
    Block_t block;
    MDB_rte_node_info_type info{.node_id = node};
    UNT_TRY(MDB_get_node_info(map, block, info, cache));
    std::uint8_t count = 0;
    const Status_t status =
        MDB_rte_get_node_adj_list(map, cache, cfg, info, block, {&adj, 1}, count, nullptr, filter);
    // Full is no failure here: with room for one, it only says that there was more to store.
    if (status != Status_t::Ok && status != Status_t::Full) {
        return status;
    }
    // An empty list is reported as NotFound, which keeps it apart from a map that could not be
    // read.
    return count > 0 ? Status_t::Ok : Status_t::NotFound;
}

// `link` is an id, or with `byIndex` the link's index in the node's block, which is cut to 8 bits
// and turned into an id first.
Status_t RTE_get_node_adjacency(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                std::uint32_t target, std::uint32_t link, bool byIndex,
                                Adjacency_t& adj, MDB_rte_adj_link_cache_type* cache,
                                const MDB_rte_cfg_type* cfg) {
    if (byIndex) {
        link = RTE_get_link_id_from_node(cache, map, node, static_cast<std::uint8_t>(link));
        // Stops here because gcNone would otherwise go into the filter as if it were the id of a
        // link.
        if (link == gcNone) {
            return Status_t::Failure;
        }
    }
    return FirstAdjacency(map, cache, cfg, node,
                          {.all_segments = true, .node = target, .link_id = link}, adj);
}

// Here the direction picks one of the two ways along the link, where RTE_get_node_adjacency()
// picks by the target node.
Status_t RTE_get_node_adjacency_along_link(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                           std::uint32_t link, bool direction, Adjacency_t& adj,
                                           MDB_rte_adj_link_cache_type* cache,
                                           const MDB_rte_cfg_type* cfg) {
    return FirstAdjacency(map, cache, cfg, node, {.link_id = link, .direction = direction}, adj);
}

// With the first byte at hand the block's id is worked out directly and only its header is read.
// Otherwise the block is looked up by the node. Every failure comes back as gcNone.
std::uint32_t RTE_get_link_id_from_node(MDB_rte_adj_link_cache_type* cache,
                                        const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                        std::uint8_t linkIndex, std::uint8_t firstByte,
                                        bool hasFirstByte) {
    Block_t block;
    if (hasFirstByte) {
        block.blk_id = MDB_rte_get_node_blk_id(map, node, firstByte);
    }
    const Status_t status = hasFirstByte ? MDB_rte_get_node_block_header(map, block, cache)
                                         : RTE_get_cached_node_blk_by_node(node, map, block, cache);
    Link_t link{.blk_id = block.blk_id, .lnk_ndx = linkIndex};
    // The order matters: the block's link count means something only once the block was read, and
    // the record may be read only for an index below that count.
    const bool isFound =
        status == Status_t::Ok && linkIndex < block.lnk_info_cnt &&
        MDB_rte_get_link_info_by_index(map, link, &block, cache, true) == Status_t::Ok;
    return isFound ? link.lnk_id : gcNone;
}

// Looks up the vehicle's own bit if its class is among the stated ones. For a class that is not
// stated, the answer comes from a fixed rule or from the bit of another class.
bool mdb_is_access_flag_set_with_weight(std::uint8_t vehicleType, std::uint16_t weight,
                                        std::uint16_t accessBits, std::uint16_t statedClasses) {
    constexpr std::uint8_t cEmergency = 9, cClassCount = 16;
    constexpr std::uint16_t cHeavy = 350, cAsHeavyAsATruck = 750;

    // A weight of 0 counts as unknown and is taken for the heavy case. This comes before the
    // lookup, so such a motor home is judged by the truck's bit if that is stated.
    if (vehicleType == vehicle::gcMotorHome && (weight == 0 || weight >= cAsHeavyAsATruck)) {
        vehicleType = vehicle::gcTruck;
    }
    // The masks have 16 bits, so a higher type has none and goes on to the rules below.
    if (vehicleType < cClassCount && Bit(statedClasses, vehicleType)) {
        return Bit(accessBits, vehicleType);
    }
    switch (vehicleType) {
        case vehicle::gcPedestrian:
        case cEmergency:
            return false;
        case vehicle::gcOffRoad:
            return true;
        case vehicle::gcMotorHome:
            // Only weights from 1 to 749 get here: 349 asks for the car's bit and 350 for the
            // truck's.
            return Bit(accessBits, weight >= cHeavy ? vehicle::gcTruck : vehicle::gcCar);
        default:
            return Bit(accessBits, vehicle::gcCar);
    }
}

}  // namespace unt
