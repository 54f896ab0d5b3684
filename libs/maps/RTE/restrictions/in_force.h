#pragma once

#include <cstdint>
#include <span>

#include "RTE/restrictions/vehicle.h"
#include "UNT/road/config/config.h"
#include "UNT/road/restrictions/date_time_mods.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/rte_work_area.h"

// Whether a timed restriction is in force when the vehicle gets to it.
//
// That time is the departure plus what the search estimates for the straight line from its start;
// without a search it is the departure. The estimate is rough, so a `windowed` test asks about a
// span around it.
namespace unt {

struct RTE_wa_type;

// A span may reach into the next day, and then has an answer for each. Otherwise both are alike.
struct TimeVerdict_t {
    DtmState_t first_day = DtmState_t::AtStart;
    DtmState_t second_day = DtmState_t::AtStart;

    bool IsInForce() const {
        return first_day == DtmState_t::InRange || second_day == DtmState_t::InRange;
    }
    // No further modifier can change it.
    bool IsFinal() const {
        return first_day == DtmState_t::Excluded && second_day == DtmState_t::Excluded;
    }
};

constexpr DtmQuery_t DepartureOf(const MDB_rte_cfg_type& cfg) {
    return {cfg.depart_date, cfg.depart_time, nullptr, cfg.window_date, cfg.window_time};
}

// For a list that comes in pieces, `previous` is the answer for the piece before. `departure` must
// have a date and a time.
TimeVerdict_t windowed_is_time_restricted(const DtmQuery_t& departure,
                                          std::span<const MDB_dtm_type> mods,
                                          std::uint32_t minutesLater, TimeVerdict_t previous = {});
// Takes `previous` as windowed_is_time_restricted() does. A time of departure without a date
// matches nothing.
TimeVerdict_t check_time_restrictions(const RTE_wa_type* search, const DtmQuery_t& departure,
                                      const scposn_type& position, bool windowed,
                                      std::span<const MDB_dtm_type> mods,
                                      TimeVerdict_t previous = {});

// Judges the stored list at `pos`, and moves `pos` behind it. Sets `inForce`, and never clears it.
Status_t rte_restriction_check_date_time_mods(const RTE_wa_type* search,
                                              const MDB_rte_nod_wa_type& map,
                                              const DtmQuery_t& departure,
                                              const scposn_type& position, std::uint32_t& pos,
                                              bool windowed, bool& inForce);
Status_t CheckDateTimeModsAfter(std::uint32_t minutes, const MDB_rte_nod_wa_type& map,
                                const DtmQuery_t& departure, std::uint32_t& pos, bool windowed,
                                bool& inForce);

// As the search takes it for any restriction: with `undated_restrictions` a timed one is always in
// force, and otherwise never without a date of departure.
Status_t IsRestrictionInForce(const RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                              const MDB_rte_nod_wa_type& map,
                              const MDB_rte_restriction_type& restriction,
                              const scposn_type& position, bool windowed, bool& inForce);
// The same for who knows how many minutes after the departure the vehicle gets there.
Status_t IsRestrictionInForceAfter(std::uint32_t minutes, const MDB_rte_cfg_type& cfg,
                                   const MDB_rte_nod_wa_type& map,
                                   const MDB_rte_restriction_type& restriction, bool windowed,
                                   bool& inForce);

// Whether the restriction is in force, and its transport modifiers hold too.
Status_t DoConditionsHold(const RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                          const MDB_rte_nod_wa_type& map,
                          const MDB_rte_restriction_type& restriction, const scposn_type& position,
                          bool windowed, AdminSlot_t& slot, bool& hold);

}  // namespace unt
