/*
 * Decides whether a restriction with date and time modifiers is in force when the route gets to
 * it. The departure is moved on by an estimate of the minutes travelled, and the resulting moment,
 * or window around it, is matched against the modifiers. These are read in batches, with a verdict
 * carried from one to the next; it has a part for each of two days because a window may run past
 * midnight. DoConditionsHold adds the transport conditions once the time is right.
 */
#include "RTE/restrictions/in_force.h"

#include <algorithm>
#include <array>

#include "RTE/records/work_area.h"

namespace unt {
namespace {

constexpr std::size_t gcModsAtATime = 12;
constexpr std::uint32_t gcMinutesPerDay = 1440;

constexpr time_type gcMidnight{0, 0};
// Not 24:00: an exception for the whole day ends a minute before that, and must cover the span.
constexpr time_type gcEndOfDay{23, 59};

struct Moment_t {
    date_type date;
    time_type time;

    // The offset changes its arguments in place, so it is applied to a copy and the departure can
    // be used again for the next batch.
    Moment_t After(std::uint32_t minutes) const {
        Moment_t later = *this;
        if (minutes != 0) {
            mdb_offset_date_time(later.date, later.time, minutes);
        }
        return later;
    }
};

// The query keeps pointers, not copies, so the date and times passed in must outlive its use. A
// null end asks about a single moment.
DtmQuery_t WithSpan(DtmQuery_t query, const date_type& date, const time_type& start,
                    const time_type* end) {
    query.date = &date;
    query.start = &start;
    query.end = end;
    return query;
}

// Both days get the same state, so it is enough to carry on the first day's.
TimeVerdict_t ForOneDay(const DtmQuery_t& query, std::span<const MDB_dtm_type> mods,
                        TimeVerdict_t previous) {
    const DtmState_t state = mdb_is_time_in_dtm_range(query, mods, previous.first_day);
    return {state, state};
}

std::uint32_t MinutesTo(const RTE_wa_type* search, const scposn_type& position) {
    if (search == nullptr) {
        return 0;
    }
    const std::uint64_t metres =
        MetresOf(MDB_estimate_distance_sc(search->start_pos, position, search->pos_factor.cos_lat));
    // The larger factor counts, in 1024ths of a second per metre. At 37, 10000 metres give (370000
    // + 512) / 1024 = 361 seconds, and (361 + 30) / 60 = 6 minutes. The 64-bit types keep the
    // product from overflowing on long distances.
    const std::uint64_t pace =
        std::max<std::uint32_t>(search->heur_time_factor, search->min_time_factor);
    const std::uint64_t seconds = (metres * pace + 512) / 1024;
    return static_cast<std::uint32_t>((seconds + 30) / 60);
}

TimeVerdict_t VerdictAfter(std::uint32_t minutes, const DtmQuery_t& departure, bool windowed,
                           std::span<const MDB_dtm_type> mods, TimeVerdict_t previous) {
    // With no start time there is nothing to move on, so the query is used as it is and the
    // minutes are ignored. This test and the next must come before the rest, which dereferences
    // both pointers.
    if (departure.start == nullptr) {
        return ForOneDay(departure, mods, previous);
    }
    if (departure.date == nullptr) {
        return {DtmState_t::NoMatch, DtmState_t::NoMatch};
    }
    if (windowed) {
        return windowed_is_time_restricted(departure, mods, minutes, previous);
    }
    const Moment_t arrival = Moment_t{*departure.date, *departure.start}.After(minutes);
    return ForOneDay(WithSpan(departure, arrival.date, arrival.time, nullptr), mods, previous);
}

}  // namespace

// The departure must have both a date and a start time, as they are dereferenced unchecked.
TimeVerdict_t windowed_is_time_restricted(const DtmQuery_t& departure,
                                          std::span<const MDB_dtm_type> mods,
                                          std::uint32_t minutesLater, TimeVerdict_t previous) {
    const TimeWindow_t window = rte_calculate_time_estimate_window(minutesLater, gcMinutesPerDay);
    const Moment_t start = Moment_t{*departure.date, *departure.start}.After(window.lower);
    const Moment_t end = start.After(window.length);
    // A window from 12:50 to 13:10 is one span. One from 23:50 to 00:10 is split into 23:50 to
    // 23:59 on the first date and 00:00 to 00:10 on the second, each continuing its own day's
    // verdict. Two parts suffice only while the window crosses a single midnight.
    if (start.date == end.date) {
        return ForOneDay(WithSpan(departure, start.date, start.time, &end.time), mods, previous);
    }
    return {mdb_is_time_in_dtm_range(WithSpan(departure, start.date, start.time, &gcEndOfDay), mods,
                                     previous.first_day),
            mdb_is_time_in_dtm_range(WithSpan(departure, end.date, gcMidnight, &end.time), mods,
                                     previous.second_day)};
}

TimeVerdict_t check_time_restrictions(const RTE_wa_type* search, const DtmQuery_t& departure,
                                      const scposn_type& position, bool windowed,
                                      std::span<const MDB_dtm_type> mods, TimeVerdict_t previous) {
    return VerdictAfter(MinutesTo(search, position), departure, windowed, mods, previous);
}

Status_t rte_restriction_check_date_time_mods(const RTE_wa_type* search,
                                              const MDB_rte_nod_wa_type& map,
                                              const DtmQuery_t& departure,
                                              const scposn_type& position, std::uint32_t& pos,
                                              bool windowed, bool& inForce) {
    return CheckDateTimeModsAfter(MinutesTo(search, position), map, departure, pos, windowed,
                                  inForce);
}

// A true inForce stays true, so callers wanting just this verdict must pass false. As reading
// stops once the verdict is final, pos need not be at the end of the modifiers afterwards.
Status_t CheckDateTimeModsAfter(std::uint32_t minutes, const MDB_rte_nod_wa_type& map,
                                const DtmQuery_t& departure, std::uint32_t& pos, bool windowed,
                                bool& inForce) {
    TimeVerdict_t verdict;
    // Full means that the batch was filled and reading goes on from pos: 30 modifiers take batches
    // of 12, 12 and 6, unless the verdict is final sooner.
    for (Status_t status = Status_t::Full; status == Status_t::Full && !verdict.IsFinal();) {
        std::array<MDB_dtm_type, gcModsAtATime> mods;
        std::size_t count = 0;
        status = MDB_get_date_time_mods(map.nod_wa, pos, mods, count);
        if (status != Status_t::Full) {
            UNT_TRY(status);
        }
        verdict = VerdictAfter(minutes, departure, windowed, std::span(mods).first(count), verdict);
    }
    inForce = inForce || verdict.IsInForce();
    return Status_t::Ok;
}

Status_t IsRestrictionInForce(const RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                              const MDB_rte_nod_wa_type& map,
                              const MDB_rte_restriction_type& restriction,
                              const scposn_type& position, bool windowed, bool& inForce) {
    // The distance is estimated only where it can matter; in the other cases the function below
    // returns before it uses the minutes, so 0 does no harm.
    const bool isAsked = restriction.IsTimed() && cfg.depart_date != nullptr;
    const std::uint32_t minutes = isAsked ? MinutesTo(search, position) : 0;
    return IsRestrictionInForceAfter(minutes, cfg, map, restriction, windowed, inForce);
}

Status_t IsRestrictionInForceAfter(std::uint32_t minutes, const MDB_rte_cfg_type& cfg,
                                   const MDB_rte_nod_wa_type& map,
                                   const MDB_rte_restriction_type& restriction, bool windowed,
                                   bool& inForce) {
    // This overwrites what the caller passed. Untimed restrictions hold, and so do timed ones if
    // the configuration takes them without a date; otherwise a missing departure date means not in
    // force.
    inForce = !restriction.IsTimed() || cfg.undated_restrictions;
    if (inForce || cfg.depart_date == nullptr) {
        return Status_t::Ok;
    }
    std::uint32_t pos = restriction.restr_dtm_pos;
    return CheckDateTimeModsAfter(minutes, map, DepartureOf(cfg), pos, windowed, inForce);
}

Status_t DoConditionsHold(const RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                          const MDB_rte_nod_wa_type& map,
                          const MDB_rte_restriction_type& restriction, const scposn_type& position,
                          bool windowed, AdminSlot_t& slot, bool& hold) {
    UNT_TRY(IsRestrictionInForce(search, cfg, map, restriction, position, windowed, hold));
    // The transport modifiers are looked at only when the time fits, and then have the last word
    // on hold. Otherwise the slot is left alone and hold stays false.
    return hold ? get_transport_modifier_status(restriction, cfg, map, slot, hold) : Status_t::Ok;
}

}  // namespace unt
