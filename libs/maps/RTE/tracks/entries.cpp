/*
 * Builds the route as one growing array of entries, right behind its header in the caller's
 * memory, and thins out what it holds. Off the roads, a stretch of the track is reduced to the
 * points that give its shape. A run on roads is appended first, and can then be judged by
 * IsPlausibleRun() and shortened by TidyRun(); both take it as reaching from `first` to the last
 * entry. Finish() adds up the totals, so it comes last.
 */
#include "RTE/tracks/entries.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "UNT/core/math/geometry.h"
#include "UNT/road/config/config.h"
#include "UNT/road/estimates.h"

namespace unt::trk {
namespace {

using namespace entry_kind;

// Simplifying, after Douglas and Peucker, in units of 128 semicircles: about 1.2 m

constexpr unsigned gcUnitShift = 7;
// About 6 m. Deviations are cut to whole units, so a point counts from 6 units on.
constexpr std::int64_t gcTolerance = 5;

// Both ends belong to the piece, and neighbouring pieces share one. The last two fields mean
// something only after find_max_dev_pnts().
struct trk_pnts_segment_type {
    Index_t first = 0, last = 0;
    std::int64_t max_dev = 0;  // from the chord
    Index_t max_index = 0;
};

// Clears the seven low bits of both values first, so marks in the lowest bits of a latitude do not
// count as movement. From 255 to 300 gives (256 - 128) >> 7 = 1.
std::int64_t UnitsBetween(std::int32_t from, std::int32_t to) {
    constexpr std::int32_t cWhole = -(1 << gcUnitShift);
    return ((to & cWhole) - (from & cWhole)) >> gcUnitShift;
}

// The piece has a point between its ends. If they coincide, as those of a round trip do, the
// deviation is the distance from there.
void find_max_dev_pnts(Points_t points, trk_pnts_segment_type& piece) {
    const scposn_type& origin = points[piece.first];
    const std::int64_t north = UnitsBetween(origin.lat, points[piece.last].lat);
    const std::int64_t east = UnitsBetween(origin.lon, points[piece.last].lon);
    const std::int64_t chord = mdb_fxd_sqrt_u64(north * north + east * east);
    // Below zero, so that max_index is set even when all points lie on the chord. Of equal
    // deviations the first wins.
    std::int64_t largest = -1;
    for (Index_t i = piece.first + 1; i < piece.last; ++i) {
        const std::int64_t y = UnitsBetween(origin.lat, points[i].lat);
        const std::int64_t x = UnitsBetween(origin.lon, points[i].lon);
        // The cross product is the deviation times the chord, so one division after the loop is
        // enough. For a chord of 100 units due east and a point 7 units north of it, this is 700,
        // and 700 / 100 = 7.
        const std::int64_t deviation = chord != 0 ? std::abs(y * east - x * north) : x * x + y * y;
        if (deviation > largest) {
            largest = deviation;
            piece.max_index = i;
        }
    }
    piece.max_dev = chord != 0 ? largest / chord : mdb_fxd_sqrt_u64(largest);
}

// Marks the points between two that are kept. One at least stays.
void KeepShape(Points_t points, Index_t first, Index_t last, std::vector<bool>& isKept) {
    // A stack of its own instead of recursion, so the call stack does not grow with the track.
    std::vector<trk_pnts_segment_type> pieces = {{first, last}};
    for (bool isWhole = true; !pieces.empty(); isWhole = false) {
        trk_pnts_segment_type piece = pieces.back();
        pieces.pop_back();
        if (piece.last - piece.first < 2) {
            continue;
        }
        find_max_dev_pnts(points, piece);
        // Only the first split ignores the tolerance. The ends are not marked here; that is left
        // to the caller.
        if (isWhole || piece.max_dev > gcTolerance) {
            isKept[piece.max_index] = true;
            pieces.push_back({piece.first, piece.max_index});
            pieces.push_back({piece.max_index, piece.last});
        }
    }
}

// Tidying

constexpr std::uint32_t gcJitterMetres = 9;

// The entry stays in its place with its link and position, so indices hold while TidyRun() goes
// along the run.
void Blank(Entry_t& entry) {
    entry.maneuver = gcPlain;
    entry.distance = entry.travel_time = entry.cost = 0;
}

void RemoveJitter(Entry_t& before, Entry_t& entry, Entry_t& after) {
    if (KindOf(entry) != gcTurnBack || entry.distance > gcJitterMetres) {
        return;
    }
    // A few metres into a side road and out again. The marks of a via and of the run's ends stay.
    const bool isManeuver =
        KindOf(before) != gcPlain && KindOf(before) != gcOntoRoad && KindOf(before) != gcOffRoad;
    // Turning right into a side road and right again out of it amounts to going straight on. So
    // the same maneuver on both sides, with equal lengths in and out, cancels the detour.
    if (isManeuver && before.maneuver == after.maneuver && before.distance == entry.distance) {
        Blank(before);
        Blank(entry);
        after.maneuver = gcPlain;
    } else if (KindOf(after) == gcTurnBack) {
        // Two turns back in a row restore the direction. Of three short ones, the first two vanish
        // and the third stays.
        Blank(entry);
        Blank(after);
    }
}

// Such an entry tells nothing new on the same link: it is plain, or a mark without length. Coming
// onto the roads or leaving them is never merged away.
bool OnlyGoesOn(const Entry_t& before, const Entry_t& entry) {
    const std::uint8_t kind = KindOf(entry);
    return entry.map_id == before.map_id && entry.link_id == before.link_id &&
           (kind == gcPlain || (kind != gcOntoRoad && kind != gcOffRoad && entry.distance == 0));
}

std::size_t MostTurnsBackInARow(std::span<const Entry_t> entries) {
    std::size_t most = 0, inARow = 0;
    for (const Entry_t& entry : entries) {
        inARow = KindOf(entry) == gcTurnBack ? inARow + 1 : 0;
        most = std::max(most, inARow);
    }
    return most;
}

}  // namespace

void Extend(Entry_t& entry, const Entry_t& next) {
    entry.distance += next.distance;
    entry.travel_time += next.travel_time;
    entry.cost += next.cost;
}

// The memory must be aligned for an MDB_rte_type and have room for one, which is not checked here.
// The route stays in it, so it must outlive the route's use.
Entries_t::Entries_t(std::span<std::byte> memory)
    : mRoute(*std::construct_at(reinterpret_cast<MDB_rte_type*>(memory.data()))),
      mEnd(memory.data() + memory.size()) {
    mRoute.nodes = reinterpret_cast<Entry_t*>(&mRoute + 1);
}

// Holds until the next Append(), which writes to the same place. Empty when aligning would go past
// the end.
std::span<std::byte> Entries_t::FreeRoom() const {
    constexpr std::size_t cAlignment = 16;
    void* place = mRoute.nodes + size();
    std::size_t room = mEnd - static_cast<std::byte*>(place);
    return std::align(cAlignment, 0, place, room) ? std::span(static_cast<std::byte*>(place), room)
                                                  : std::span<std::byte>();
}

Status_t Entries_t::Append(const Entry_t& entry) {
    Entry_t* const place = mRoute.nodes + size();
    if (mEnd - reinterpret_cast<std::byte*>(place) < static_cast<std::ptrdiff_t>(sizeof entry)) {
        return Status_t::Full;
    }
    std::construct_at(place, entry);
    ++mRoute.node_count;
    return Status_t::Ok;
}

// The missing link is what MetresOffRoadBefore() recognizes. The position keeps the marks in its
// low bits.
Status_t Entries_t::build_off_road_segment(const scposn_type& position) {
    return Append(
        {.link_id = gcNoId24, .maneuver = gcOffRoad, .node_id = gcNoId24, .position = position});
}

Status_t Entries_t::save_off_road_segments(Points_t points, Index_t first, Index_t last) {
    if (last < first) {
        return Status_t::Ok;
    }
    const Points_t stretch = points.subspan(first, last - first + 1);
    const auto isVia = [&](Index_t i) { return KindOf(stretch[i]) == PointKind_t::Via; };
    std::vector<bool> isKept(stretch.size());
    isKept.front() = true;
    for (Index_t cut = 0, i = 1; i < std::ssize(stretch); ++i) {
        // Each via ends one piece and begins the next, so simplifying never drops it. With points
        // 0 to 9 and a via at 4, the pieces are 0 to 4 and 4 to 9.
        if (isVia(i) || i + 1 == std::ssize(stretch)) {
            isKept[i] = true;
            KeepShape(stretch, std::exchange(cut, i), i, isKept);
        }
    }
    for (Index_t i = 0; i < std::ssize(stretch); ++i) {
        // A via gets two entries. A straight stretch with one via inside gives 1 + 1 + 2 + 1 + 1 =
        // 6: the ends, one point kept on either side, and the via twice.
        for (int copies = isKept[i] + isVia(i); copies > 0; --copies) {
            UNT_TRY(build_off_road_segment(stretch[i]));
        }
    }
    return Status_t::Ok;
}

bool Entries_t::IsPlausibleRun(std::size_t first, bool beganAtSegmentStart) const {
    constexpr std::size_t cLongRun = 20;
    constexpr std::size_t cTooManyTurnsBack = 3;
    // The way off the road may be so many times as long as the run.
    constexpr std::uint64_t cRatioWithoutManeuvers = 2, cRatioWithTurnsBack = 8;

    const std::span<const Entry_t> run = All().subspan(first);
    std::uint64_t metres = 0;
    bool hasManeuvers = false;
    for (const Entry_t& entry : run) {
        const std::uint8_t kind = KindOf(entry);
        metres += entry.distance;
        hasManeuvers |=
            kind != gcPlain && kind != gcTurnBack && kind != gcOntoRoad && kind != gcOffRoad;
    }
    const std::size_t turnsBack = run.size() < cLongRun ? MostTurnsBackInARow(run) : 0;
    // The counting may stop beyond the larger limit, since both comparisons below are then
    // decided.
    const std::uint64_t offRoad = MetresOffRoadBefore(first, cRatioWithTurnsBack * metres);
    // A run of 100 m without maneuvers fails after 250 m off the roads, as 250 > 200, unless it
    // began at a segment's start. Two turns back in a row allow 800 m, even with maneuvers.
    return turnsBack < cTooManyTurnsBack &&
           (hasManeuvers || beganAtSegmentStart || offRoad <= cRatioWithoutManeuvers * metres) &&
           (turnsBack <= 1 || offRoad <= cRatioWithTurnsBack * metres);
}

void Entries_t::TidyRun(std::size_t first) {
    const std::span<Entry_t> run = All().subspan(first);
    if (run.size() < 3) {
        return;
    }
    for (std::size_t i = 1; i + 1 < run.size(); ++i) {
        RemoveJitter(run[i - 1], run[i], run[i + 1]);
    }
    std::size_t kept = 0;
    // `kept` stays behind `i`, so no entry is overwritten before it is read. The last entry is
    // never merged, which preserves the run's end.
    for (std::size_t i = 1; i < run.size(); ++i) {
        if (i + 1 < run.size() && OnlyGoesOn(run[kept], run[i])) {
            Extend(run[kept], run[i]);
        } else {
            run[++kept] = run[i];
        }
    }
    // Cutting the count is enough, because nothing follows the run.
    mRoute.node_count = first + kept + 1;
}

// Adds to the totals in the header, so a second call would count everything twice. The sums are
// made in 64 bits before they are limited.
MDB_rte_type* Entries_t::Finish() {
    for (const Entry_t& entry : All()) {
        mRoute.total_distance = LimitedCost(std::uint64_t{mRoute.total_distance} + entry.distance);
        mRoute.total_time = LimitedCost(std::uint64_t{mRoute.total_time} + entry.travel_time);
    }
    return &mRoute;
}

// Stops counting beyond `enough`.
std::uint64_t Entries_t::MetresOffRoadBefore(std::size_t entry, std::uint64_t enough) const {
    const std::span<const Entry_t> entries = All();
    std::uint64_t metres = 0;
    // Entries off the roads carry no length, so it is measured between positions, going backwards
    // to the first entry with a link. The step from that entry is included.
    for (std::size_t i = entry; i > 1 && entries[i - 1].link_id == gcNoId24 && metres <= enough;
         --i) {
        metres +=
            MDB_flat_dist(entries[i - 1].position, entries[i - 2].position) / gcSemicirclesPerMetre;
    }
    return metres;
}

}  // namespace unt::trk
