/*
 * Turns the rides and walks of a transit network into byte tables that list, stop by stop, the
 * segments that leave and those that arrive. The constructor files each ride under both of its
 * stops and each walk under one, then derives the field widths from what it has collected. The
 * widths must come last, since Write and Layout rely on them and on lists that no longer grow.
 */
#include "support/map_writer/segments.h"

#include <algorithm>

#include "support/map_writer/bytes.h"
#include "support/map_writer/timetables.h"

namespace map_writer {
namespace {

// Powers of two, so that one byte holds any mix. cIsLast is left to Write, which sees where a list
// ends.
constexpr int cToEntrance = 1, cWalk = 2, cHasTimetable = 4, cIsLast = 8, cInSeconds = 16,
              cStatesLength = 32;
constexpr std::int64_t cNone = -1;

}  // namespace

Segments_t::Segments_t(const Group_t& file, const TransitPlaces_t& places,
                       const TransitLines_t& lines)
    : mUnit(file.Value("unit", 1)), mLeaving(places.stops.size()), mArriving(places.stops.size()) {
    for (const Strand_t& strand : lines.strands) {
        AddRides(strand);
    }
    // Each end gets its own segment, so a walk can be taken both ways. Without "metres" the length
    // is 0 and cStatesLength stays off, which tells it from a stated 0.
    for (const Line_t& walk : file.All("walk")) {
        const std::size_t a = places.NumberOf(walk.Word(0)), b = places.NumberOf(walk.Word(1));
        const int flags = walk.Has("metres") ? cStatesLength : 0;
        AddWalk(a, flags, b, walk.Value("metres", 0));
        AddWalk(b, flags, a, walk.Value("metres", 0));
    }
    for (std::size_t i = 0; i < places.entrances.size(); ++i) {
        const TransitPlaces_t::Entrance_t& entrance = places.entrances[i];
        if (entrance.stop != 0) {
            // Here the target counts entrances from 1, not stops; cToEntrance tells the two apart.
            AddWalk(entrance.stop, cToEntrance | (entrance.isStated ? cStatesLength : 0), i + 1,
                    entrance.isStated ? entrance.metres : 0);
        }
    }

    // mLeaving is enough, as each segment in mArriving has a twin there with the same time.
    int longest = 0;
    for (const std::vector<Segment_t>& list : mLeaving) {
        for (const Segment_t& segment : list) {
            longest = std::max(longest, segment.time);
        }
    }
    const TransitWidths_t widths(file);
    // Stops and entrances share the target field, so the larger count decides.
    mTargetWidth = widths.For("target", std::max(places.stops.size(), places.entrances.size()));
    mStrandWidth = widths.For("strand", lines.strandTable.size());
    mTimeWidth = widths.For("time", longest);
    mTimetableWidth = widths.For("timetable", mTimetables.size());
}

// Widths of 2 for targets, 2 for times, 3 for timetables and 1 for strands give 1 | 4 | 64 | 0 =
// 69.
int Segments_t::Layout() const {
    return (mTargetWidth - 1) | (mTimeWidth - 1) << 2 | (mTimetableWidth - 1) << 5 |
           (mStrandWidth - 1) << 7;
}

void Segments_t::AddRides(const Strand_t& strand) {
    constexpr int cUsualMode = 4;
    for (std::size_t i = 0; i < strand.rides.size(); ++i) {
        const std::int64_t timetable = AddTimetable(strand, i);
        const std::size_t from = strand.stops[i], to = strand.stops[i + 1];
        Segment_t ride{
            (timetable != cNone ? cHasTimetable : 0) | (strand.IsInSeconds() ? cInSeconds : 0),
            static_cast<std::int64_t>(to),
            static_cast<std::int64_t>(strand.offset),
            static_cast<int>(strand.line->Value("mode", cUsualMode)),
            strand.rides[i],
            timetable};
        mLeaving[from - 1].push_back(ride);
        // The same ride from its far end: filed under `to`, it leads back to `from`.
        ride.target = from;
        mArriving[to - 1].push_back(ride);
    }
}

// Rides that leave at the same times share a timetable.
std::int64_t Segments_t::AddTimetable(const Strand_t& strand, std::size_t stop) {
    if (strand.departures.empty()) {
        return cNone;
    }
    const std::string record = Timetable(strand.departures, strand.MinutesTo(stop));
    // A known record keeps its old offset. A new one gets the length so far, which is where the
    // next line appends it.
    const auto [known, isNew] = mTimetablesAt.emplace(record, mTimetables.size());
    mTimetables += isNew ? record : "";
    return known->second;
}

void Segments_t::AddWalk(std::size_t stop, int flags, std::size_t target, int metres) {
    constexpr int cOnFoot = 1;
    const Segment_t walk{flags | cWalk, static_cast<std::int64_t>(target), cNone, cOnFoot, metres,
                         cNone};
    // Both lists are those of `stop`, because the caller adds the way back as a walk of its own.
    mLeaving[stop - 1].push_back(walk);
    mArriving[stop - 1].push_back(walk);
}

Segments_t::Table_t Segments_t::Write(const Lists_t& lists) const {
    Table_t table;
    for (const std::vector<Segment_t>& list : lists) {
        // Lists start at multiples of the unit. With a unit of 4 and 10 bytes written, the next
        // starts at 12 and its reference is 12 / 4 + 1 = 4; the 1 keeps 0 free for stops without
        // segments.
        table.bytes.resize((table.bytes.size() + mUnit - 1) / mUnit * mUnit);
        table.references.push_back(list.empty() ? 0 : table.bytes.size() / mUnit + 1);
        for (const Segment_t& segment : list) {
            // `segment` has to be a reference into the list: the address of a copy would never
            // match.
            const bool isLast = &segment == &list.back();
            table.bytes += Number(segment.flags | (isLast ? cIsLast : 0), 1) +
                           Number(segment.target, mTargetWidth) +
                           Number(segment.strand, mStrandWidth) + Number(segment.mode, 1) +
                           Number(segment.time, mTimeWidth) +
                           Number(segment.timetable, mTimetableWidth);
        }
    }
    return table;
}

}  // namespace map_writer
