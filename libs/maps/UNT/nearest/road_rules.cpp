#include "UNT/nearest/road_rules.h"

#include <algorithm>

#include "UNT/road/graph/adjacencies.h"

namespace unt {
namespace {

// A carpool lane is closed to all classes but those of one of these two sets.
constexpr std::uint16_t gcCarpoolClasses = 1 << 1 | 1 << vehicle::gcCarpool | 1 << 9;
constexpr std::uint16_t gcWiderCarpoolClasses = gcCarpoolClasses | 1 << 2;

}  // namespace

// A map that does not mark its roads of controlled access has them in class 4.
std::size_t RoadCategoryOf(const MDB_lnk_rte_info_ex_wa_t& link, const MDB_nod_wa_type& nod) {
    using namespace road_category;
    const bool marksControlledAccess = nod.HasFlag(graph_flag::gcKnowsControlledAccess);
    if (link.HasControlledAccess() || (link.road_class == 4 && !marksControlledAccess)) {
        return gcInterstate;
    }
    return link.road_class == 0   ? gcResidential
           : link.road_class <= 2 ? gcStateHighway
                                  : gcMajorHighway;
}

bool MakeCarpoolLane(std::uint16_t classes, std::uint16_t statedClasses) {
    const auto areAllBut = [&](std::uint16_t open) {
        return (classes & statedClasses) == (~open & statedClasses);
    };
    return areAllBut(gcCarpoolClasses) || areAllBut(gcWiderCarpoolClasses);
}

bool IsVehicleAmong(const MDB_rte_cfg_type& cfg, std::uint16_t classes,
                    std::uint16_t statedClasses) {
    const std::uint16_t weight = std::min<std::uint32_t>(WeightInTenths(cfg), 0xFFFF);
    return mdb_is_access_flag_set_with_weight(cfg.vehicle_type, weight, classes, statedClasses) &&
           (cfg.avoid_carpool || !MakeCarpoolLane(classes, statedClasses));
}

bool IsOpenTo(const MDB_rte_cfg_type& cfg, std::uint16_t closedClasses,
              const MDB_nod_wa_type& nod) {
    return !IsVehicleAmong(cfg, closedClasses, nod.access_mask);
}

}  // namespace unt
