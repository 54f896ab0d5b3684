#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "GEO/position.h"
#include "RTE/transit/moment.h"
#include "RTE/transit/tables/lines.h"

// What leaves a stop, for callers who don't want to go anywhere.
//
// With a time, only rides that leave from then on by that day's timetable count, or by that of the
// day before, which goes on after midnight. Each tells its next departure. Rides without a
// timetable always count. The functions answer Full when more is found than there is room for.
namespace unt {

struct MDB_work_area_type;

struct MDB_multi_departure_type {
    std::uint32_t stop = 0;  // to which the ride goes
    std::uint32_t map_id = 0;
    scposn_type position{};
    std::uint32_t strand = gcNone;
    Moment_t moment{};  // zero when it is not known
};
using TransitDepartures_t = std::span<MDB_multi_departure_type>;

// The most that a count of them can tell. Shortly after midnight a strand may leave by both
// timetables.
inline constexpr std::size_t gcMaxTransitDepartures = 255;

// The departures from a stop in the order of the file, those of the day before behind the others.
// NotFound when nothing leaves the stop.
Status_t MDB_get_multi_stop_adj(const _MDB_multi_nod_wa_type& tables, std::uint32_t stop,
                                TransitDepartures_t departures, std::uint8_t& count,
                                const std::optional<Moment_t>& from = {});

// The first departure of each strand to each stop, sorted by stop and strand. All departures need
// room at first. `map` is the open tile of the point that the stop stands on; NotFound also without
// a stop there.
Status_t MDB_get_multi_stop_poi_adj(const _MDB_multi_nod_wa_type& tables, MDB_work_area_type& map,
                                    std::uint32_t featureRef, TransitDepartures_t departures,
                                    std::uint8_t& count, const std::optional<Moment_t>& from = {});

// The lines that leave the stop on a point, sorted by their offsets. Ok when there is none.
Status_t MDB_get_multi_stop_poi_lines(const _MDB_multi_nod_wa_type& tables, MDB_work_area_type& map,
                                      std::uint32_t featureRef,
                                      std::span<MDB_multi_line_info_type> lines,
                                      std::uint8_t& count,
                                      const std::optional<Moment_t>& from = {});

}  // namespace unt
