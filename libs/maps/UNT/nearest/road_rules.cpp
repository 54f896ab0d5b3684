#include "UNT/nearest/road_rules.h"

#include "UNT/route/restrictions/applies.h"

namespace unt {

// A map that does not mark its roads of controlled access has them in class 4.
std::size_t RoadCategoryOf(const MDB_lnk_rte_info_ex_wa_t& link, const MDB_nod_wa_type& nod) {
    using namespace road_category;
    const bool marksControlledAccess = nod.HasFlag(nod_flag::gcKnowsControlledAccess);
    if (link.ri_b13 || (link.road_class == 4 && !marksControlledAccess)) {
        return gcInterstate;
    }
    return link.road_class == 0   ? gcResidential
           : link.road_class <= 2 ? gcStateHighway
                                  : gcMajorHighway;
}

bool IsOpenTo(const MDB_rte_cfg_type& cfg, std::uint16_t closedClasses,
              const MDB_nod_wa_type& nod) {
    return !IsVehicleAmong(cfg, closedClasses, nod.access_mask);
}

}  // namespace unt
