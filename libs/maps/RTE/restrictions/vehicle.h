#pragma once

#include <cstdint>

#include "UNT/road/config/config.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/restrictions/transport.h"
#include "UNT/road/rte_work_area.h"

// The size, weight and load of a vehicle, held against what a restriction says of them.
namespace unt {

// A bit for each of ten hazards. Class 1 stands for all, 2 to 11 for one each, any other for none.
constexpr std::uint16_t MDB_rte_get_hazard_mask_from_type(std::uint32_t hazardClass) {
    constexpr unsigned cAll = 1, cFirst = 2, cCount = 10;
    if (hazardClass == cAll) {
        return (1 << cCount) - 1;
    }
    return hazardClass - cFirst < cCount ? 1 << (hazardClass - cFirst) : 0;
}

constexpr std::uint16_t MDB_rte_get_hazard_mask(const MDB_rte_cfg_type& cfg) {
    return cfg.restr_aux_b != 0 ? cfg.restr_aux_b
                                : MDB_rte_get_hazard_mask_from_type(cfg.hazmat_class);
}

constexpr bool IsTunnelCategory(std::uint32_t code) {
    return transport_subtype::gcFirstTunnelCategory <= code &&
           code <= transport_subtype::gcLastTunnelCategory;
}

// Whether a transport limit lets the vehicle pass. A size or weight that is not set exceeds every
// limit. Some limits spare a vehicle whose `destination`, which may be null, lies near their end.
bool KeepsTransportLimit(const MDB_rte_cfg_type& cfg, const MDB_nod_wa_type& nod,
                         const MDB_rte_restriction_type& restriction,
                         const MDB_rte_transport_type& limit, const scposn_type* destination);

// For whom an administrative speed is meant. A later one goes before an earlier one.
enum class AdminSlot_t : std::uint8_t { All = 0, Unapproved = 1, Approved = 2 };

// Whether all the restriction's transport modifiers hold for the vehicle; true without any.
Status_t get_transport_modifier_status(const MDB_rte_restriction_type& restriction,
                                       const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                       AdminSlot_t& slot, bool& applies);

}  // namespace unt
