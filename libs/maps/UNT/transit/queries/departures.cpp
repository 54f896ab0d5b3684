/*
 * Lists what leaves a stop, in three layers that each build on the one before. The first turns the
 * rides among a stop's adjacencies into departures, the second finds the stop of a map feature and
 * keeps the earliest departure for each stop and strand, and the third reduces those to distinct
 * lines. Each sets its count to 0 first and fills the caller's span from the front. Without a
 * start time, schedules are not consulted and the moments keep their defaults.
 */
#include "UNT/transit/queries/departures.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "UNT/route/restrictions/node_site.h"
#include "UNT/transit/moves/adjacencies.h"
#include "UNT/transit/tables/stops.h"
#include "UNT/transit/tables/strands.h"

namespace unt {
namespace {

using Departure_t = MDB_multi_departure_type;
using Line_t = MDB_multi_line_info_type;
using Tables_t = _MDB_multi_nod_wa_type;

_RTE_multi_adj_filter RidesFrom(const std::optional<Moment_t>& from) {
    _RTE_multi_adj_filter filter{.mode_mask = gcAllTransitModes, .read_segments = true};
    if (from) {
        filter.use_schedules = true;
        filter.time_of_day = static_cast<std::uint16_t>(MinuteOfDay(from->time));
        filter.day_of_week = static_cast<std::uint8_t>(mdb_get_day_of_week(from->date));
    }
    return filter;
}

// A stop may also be reached on foot.
bool IsRide(const _RTE_multimodal_adj_type& adj) {
    return adj.kind == TransitPlace_t::Stop && adj.link != gcNone;
}

// The key by which departures are both sorted and thinned out; the two must agree, since unique
// compares neighbours alone.
auto WayOf(const Departure_t& departure) {
    return std::tuple(departure.stop, departure.strand);
}

bool IsListedBefore(const Departure_t& a, const Departure_t& b) {
    return WayOf(a) == WayOf(b) ? a.moment.IsBefore(b.moment) : WayOf(a) < WayOf(b);
}

// Keeps `lines` ascending and without repeats. A known line gives Ok even when the span is full.
Status_t AddLine(const Line_t& line, std::span<Line_t> lines, std::uint8_t& count) {
    const auto known = lines.first(count);
    const auto place = std::ranges::lower_bound(known, line.line, {}, &Line_t::line);
    if (place != known.end() && place->line == line.line) {
        return Status_t::Ok;
    }
    if (count == lines.size()) {
        return Status_t::Full;
    }
    // With 3 and 7 known, adding 5 moves 7 to index 2, raises the count to 3 and writes 5 at index
    // 1.
    std::move_backward(place, known.end(), lines.begin() + ++count);
    *place = line;
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_multi_stop_adj(const Tables_t& tables, std::uint32_t stop,
                                TransitDepartures_t departures, std::uint8_t& count,
                                const std::optional<Moment_t>& from) {
    count = 0;
    const _RTE_multi_adj_filter filter = RidesFrom(from);
    std::array<_RTE_multimodal_adj_type, gcMaxTransitAdjacencies> adjs;
    std::uint8_t found = 0;
    UNT_TRY(RTE_get_multimodal_adjs({.multi_wa = &tables}, stop, &filter, nullptr, adjs, found));
    for (const _RTE_multimodal_adj_type& adj : std::span(adjs).first(found)) {
        if (!IsRide(adj)) {
            continue;
        }
        // Tested after the walks are skipped, so exactly as many rides as there is room for still
        // give Ok. With Full, the departures already written stay counted.
        if (count == departures.size()) {
            return Status_t::Full;
        }
        Departure_t& departure = departures[count++];
        departure = {adj.target, adj.map_id, adj.position, adj.link};
        if (from && adj.departure != gcNone) {
            // Seconds become whole minutes after midnight: 30630 gives 510, which is 8:30.
            departure.moment = Moment_t{from->date, {}} + adj.departure / 60;
        }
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
    std::ranges::sort(found, IsListedBefore);
    // The sort puts the earliest of each way first, and that one survives. The range returned is
    // the leftover tail: 8:10 and 8:20 on one way and 8:15 on another leave a tail of one, so 3
    // becomes 2.
    count -= std::ranges::unique(found, {}, WayOf).size();
    return Status_t::Ok;
}

Status_t MDB_get_multi_stop_poi_lines(const Tables_t& tables, MDB_work_area_type& map,
                                      std::uint32_t featureRef, std::span<Line_t> lines,
                                      std::uint8_t& count, const std::optional<Moment_t>& from) {
    count = 0;
    if (lines.empty()) {
        return Status_t::Full;
    }
    std::array<Departure_t, gcMaxTransitAdjacencies> departures;
    std::uint8_t found = 0;
    // A feature without a stop or without rides gives Ok and no lines here, whereas the departure
    // queries answer NotFound.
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
