/*
 * Lists what leaves a stop, in three queries that build on one another. The first gathers the
 * rides of a stop in one pass, or in two when a time is given, since the timetable of the day
 * before can reach past midnight. The second finds the stop on a point, calls the first and keeps
 * one departure for each pair of stop and strand. The third takes that result and turns its
 * strands into a sorted list of lines. Results go into the caller's span, with a count that is set
 * to zero before anything can fail.
 */
#include "RTE/transit/queries/departures.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/tables/stops.h"
#include "RTE/transit/tables/strands.h"
#include "UNT/core/ok_if.h"

namespace unt {
namespace {

using Departure_t = MDB_multi_departure_type;
using Line_t = MDB_multi_line_info_type;
using Tables_t = _MDB_multi_nod_wa_type;

// A stop may also be reached on foot.
bool IsRide(const _RTE_multimodal_adj_type& adj) {
    return adj.kind == TransitPlace_t::Stop && adj.link != gcNone;
}

// Appends the rides that `filter` lets through, or only those with a timetable. Their departures
// count from `midnight`.
Status_t AddDepartures(const Tables_t& tables, std::uint32_t stop,
                       const _RTE_multi_adj_filter& filter, const Moment_t& midnight,
                       bool areAllWanted, TransitDepartures_t departures, std::uint8_t& count) {
    std::array<_RTE_multimodal_adj_type, gcMaxTransitAdjacencies> adjs;
    std::uint8_t found = 0;
    // NotFound only means an empty list here. It must not end the query, because the other pass
    // may still find rides.
    UNT_TRY(OkIfNotFound(
        RTE_get_multimodal_adjs({.multi_wa = &tables}, stop, &filter, nullptr, adjs, found)));
    for (const _RTE_multimodal_adj_type& adj : std::span(adjs).first(found)) {
        const bool isScheduled = adj.departure != gcNone;
        // The second pass asks for scheduled rides only. Those without a timetable came with the
        // first pass and would otherwise stand in the list twice.
        if (!IsRide(adj) || !(isScheduled || areAllWanted)) {
            continue;
        }
        // Tested before the write, so an exact fit is fine: five rides fill five entries, and only
        // a sixth answers Full.
        if (count == departures.size()) {
            return Status_t::Full;
        }
        Departure_t& departure = departures[count++];
        // Assigning the whole record also clears `moment`, so a ride without a timetable reads
        // zero even when the caller's span held old results.
        departure = {adj.target, adj.map_id, adj.position, adj.link};
        if (isScheduled) {
            // Seconds become the minutes that a moment counts in. 86400 gives 1440, which is 0:00
            // of the day after `midnight`.
            departure.moment = midnight + adj.departure / 60;
        }
    }
    return Status_t::Ok;
}

auto WayOf(const Departure_t& departure) {
    return std::tuple(departure.stop, departure.strand);
}

// The earliest departure of a way comes first, and that is the one that survives when duplicates
// are removed.
bool IsListedBefore(const Departure_t& a, const Departure_t& b) {
    return WayOf(a) == WayOf(b) ? a.moment.IsBefore(b.moment) : WayOf(a) < WayOf(b);
}

// Keeps `lines` sorted and free of duplicates at every step, which the binary search relies on. A
// known line is recognised before the room is tested, so a full list still takes it.
Status_t AddLine(const Line_t& line, std::span<Line_t> lines, std::uint8_t& count) {
    const auto known = lines.first(count);
    const auto place = std::ranges::lower_bound(known, line.line, {}, &Line_t::line);
    if (place != known.end() && place->line == line.line) {
        return Status_t::Ok;
    }
    if (count == lines.size()) {
        return Status_t::Full;
    }
    // Makes a gap of one entry. With 10 and 30 in the list and 20 to come, 30 moves to index 2 and
    // 20 goes to index 1.
    std::move_backward(place, known.end(), lines.begin() + ++count);
    *place = line;
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_multi_stop_adj(const Tables_t& tables, std::uint32_t stop,
                                TransitDepartures_t departures, std::uint8_t& count,
                                const std::optional<Moment_t>& from) {
    count = 0;
    _RTE_multi_adj_filter filter{.mode_mask = gcAllTransitModes, .read_segments = true};
    Moment_t midnight;
    if (from) {
        midnight.date = from->date;
        filter.use_schedules = true;
        filter.time_of_day = static_cast<std::uint16_t>(MinuteOfDay(from->time));
        filter.day_of_week = static_cast<std::uint8_t>(mdb_get_day_of_week(from->date));
    }
    UNT_TRY(AddDepartures(tables, stop, filter, midnight, true, departures, count));
    if (from) {
        // The same moment told by the day before: midnight goes back a day and the minutes go
        // forward by one. At 0:10 the filter asks for minute 1450, and a ride at 24:30, minute
        // 1470, is found as 0:30 of the new day.
        midnight = midnight - gcMinutesPerDay;
        filter.time_of_day += gcMinutesPerDay;
        filter.day_of_week = DayOfWeekAfter(filter.day_of_week, -1);
        UNT_TRY(AddDepartures(tables, stop, filter, midnight, false, departures, count));
    }
    return count != 0 ? Status_t::Ok : Status_t::NotFound;
}

Status_t MDB_get_multi_stop_poi_adj(const Tables_t& tables, MDB_work_area_type& map,
                                    std::uint32_t featureRef, TransitDepartures_t departures,
                                    std::uint8_t& count, const std::optional<Moment_t>& from) {
    count = 0;
    MDB_multi_node_info_type stop;
    UNT_TRY(MDB_get_multi_stop_for_poi(map, featureRef, tables, stop));
    UNT_TRY(MDB_get_multi_stop_adj(tables, stop.number, departures, count, from));
    const auto found = departures.first(count);
    // Removing duplicates compares neighbours only, so the sort has to come first.
    std::ranges::sort(found, IsListedBefore);
    count -= std::ranges::unique(found, {}, WayOf).size();
    return Status_t::Ok;
}

Status_t MDB_get_multi_stop_poi_lines(const Tables_t& tables, MDB_work_area_type& map,
                                      std::uint32_t featureRef, std::span<Line_t> lines,
                                      std::uint8_t& count, const std::optional<Moment_t>& from) {
    count = 0;
    // Without room the answer is Full even if no line leaves the stop.
    if (lines.empty()) {
        return Status_t::Full;
    }
    // A buffer of its own, since departures are far more numerous than lines before duplicates go.
    std::array<Departure_t, gcMaxTransitDepartures> departures;
    std::uint8_t found = 0;
    UNT_TRY(
        OkIfNotFound(MDB_get_multi_stop_poi_adj(tables, map, featureRef, departures, found, from)));
    for (const Departure_t& departure : std::span(departures).first(found)) {
        Line_t line;
        UNT_TRY(FindLineOf(departure.strand, tables, line));
        UNT_TRY(AddLine(line, lines, count));
    }
    return Status_t::Ok;
}

}  // namespace unt
