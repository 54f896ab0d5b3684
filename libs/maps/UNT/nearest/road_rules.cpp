#include "UNT/nearest/road_rules.h"

#include "UNT/road/graph/adjacencies.h"

namespace unt {

// A map that does not mark its roads of controlled access has them in class 4.
std::size_t RoadCategoryOf(const MDB_lnk_rte_info_ex_wa_t& link, const MDB_nod_wa_type& nod) {
    using namespace road_category;
    const bool marksControlledAccess = Bit(nod.nod_flags, 16);
    if (link.ri_b13 || (link.road_class == 4 && !marksControlledAccess)) {
        return gcInterstate;
    }
    return link.road_class == 0   ? gcResidential
           : link.road_class <= 2 ? gcStateHighway
                                  : gcMajorHighway;
}

bool IsOpenTo(const MDB_rte_cfg_type& cfg, std::uint16_t closedClasses,
              const MDB_nod_wa_type& nod) {
    // The access classes to which the two kinds of carpool lane are closed.
    constexpr std::uint16_t cCarpoolLane = 0xFDF1, cStrictCarpoolLane = 0xFDF5;
    const std::uint16_t stated = nod.access_mask, closed = closedClasses & stated;
    const std::uint16_t weight = cfg.weight_tenths != 0 ? cfg.weight_tenths : 10 * cfg.weight;
    if (!mdb_is_access_flag_set_with_weight(cfg.vehicle_type, weight, closedClasses, stated)) {
        return true;
    }
    return !cfg.avoid_carpool &&
           (closed == (cCarpoolLane & stated) || closed == (cStrictCarpoolLane & stated));
}

}  // namespace unt
