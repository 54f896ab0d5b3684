/*
 * Gathers the speed limits of a link: its own, and the advised and administrative ones from
 * restrictions at the node. Each starts as a SpeedPair_t, which gives an exact limit if it has a
 * step. Only the link's own limit falls back on the range of its speed class.
 */
#include "RTE/restrictions/speed_info.h"

#include <array>

#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/links/link_header.h"

namespace unt {
namespace {

// The highest speed of each class. The next begins just above it.
constexpr PerSpeedClass_t<std::uint8_t> gcTopsMph = {5, 20, 30, 40, 54, 64, 80, gcUnlimitedSpeed};
constexpr PerSpeedClass_t<std::uint8_t> gcTopsKph = {10, 30,  50,  70,
                                                     90, 100, 130, gcUnlimitedSpeed};

Status_t ReadSpeedOfLink(MDB_work_area_type& wa, std::uint32_t linkId, SpeedPair_t& pair) {
    MDB_ulnk_hdr_type link;
    MDB_lnk_rte_info_ex_wa_t attributes;
    UNT_TRY(ReadLink(wa, linkId, link));
    UNT_TRY(MDB_get_lnk_rte_info_ex(wa, link, attributes));
    pair = {attributes.spd_class, attributes.spd_cat_lmt, attributes.spd_cat_lmt_hi};
    return Status_t::Ok;
}

Status_t SetOwnLimit(SpeedPair_t pair, MDB_speed_lmt_info_type& info) {
    info.mph = pair.mph;
    if (!pair.HasSpeed()) {
        // A missing speed is fine only if the class says so too. The limits then stay at the 0
        // that the callers have set.
        return pair.speed_class == gcNoSpeedClass ? Status_t::Ok : Status_t::Failure;
    }
    if (pair.HasStep()) {
        UNT_TRY(MDB_get_speed_lmt(pair, info.high));
        info.low = pair.IsUnlimited() ? 0 : info.high;
        return Status_t::Ok;
    }
    const auto& tops = pair.mph ? gcTopsMph : gcTopsKph;
    // Class 3 is 31 to 40 in mph and 51 to 70 in km/h. Class 0 has none below it, and starts at 0.
    info.low = pair.speed_class != 0 ? tops[pair.speed_class - 1] + 1 : 0;
    info.high = tops[pair.speed_class];
    return Status_t::Ok;
}

Status_t SetFurtherLimit(SpeedPair_t pair, std::uint8_t& limit, bool& mph) {
    mph = pair.mph;
    // Without a step the limit remains 0, and only the unit is set.
    return pair.HasStep() ? MDB_get_speed_lmt(pair, limit) : Status_t::Ok;
}

}  // namespace

Status_t MDB_get_speed_lmt_info(MDB_work_area_type& wa, const MDB_rte_nod_wa_type& map,
                                const MDB_rte_cfg_type& cfg, const NodeSite_t& site,
                                MDB_adj_node_info_type adj, std::uint32_t linkId,
                                MDB_speed_lmt_info_type& info) {
    info = {};
    RestrictedSpeeds_t found;
    UNT_TRY(RTE_find_speed_restr(map, cfg, site, {}, adj, &found));
    SpeedPair_t own = adj.SpeedPair();
    if (!adj.HasLink()) {
        UNT_TRY(ReadSpeedOfLink(wa, linkId, own));
    }
    // This must follow the reading of the link, which overwrites the whole pair, step included.
    if (cfg.plain_class_speed) {
        own.step = gcClassSpeedStep;
    }
    UNT_TRY(SetOwnLimit(own, info));
    info.restriction_flag = found.admin_flag;
    UNT_TRY(SetFurtherLimit(found.advised, info.second, info.second_mph));
    return SetFurtherLimit(found.admin, info.third, info.third_mph);
}

Status_t MDB_get_link_speed_lmt_info(MDB_work_area_type& wa, std::uint32_t linkId,
                                     MDB_speed_lmt_info_type& info) {
    info = {};
    SpeedPair_t pair;
    UNT_TRY(ReadSpeedOfLink(wa, linkId, pair));
    return SetOwnLimit(pair, info);
}

}  // namespace unt
