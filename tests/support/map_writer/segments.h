#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/transit_lines.h"
#include "support/map_writer/transit_places.h"

namespace map_writer {

// What leads on from each stop of a transit file: rides to the next stop, with their timetables,
// and walks.
class Segments_t {
public:
    Segments_t(const Group_t& file, const TransitPlaces_t& places, const TransitLines_t& lines);

    struct Table_t {
        std::string bytes;
        std::vector<std::int64_t> references;  // of each stop; 0 for none
    };
    Table_t Leaving() const { return Write(mLeaving); }
    // The segments as they are read from the far end.
    Table_t Arriving() const { return Write(mArriving); }

    const std::string& Timetables() const { return mTimetables; }
    int Layout() const;
    int Unit() const { return mUnit; }  // of the references

private:
    struct Segment_t {
        int flags;
        std::int64_t target;  // counts from 1
        std::int64_t strand;
        int mode;
        int time;  // of a walk: metres
        std::int64_t timetable;
    };
    using Lists_t = std::vector<std::vector<Segment_t>>;

    void AddRides(const Strand_t& strand);
    std::int64_t AddTimetable(const Strand_t& strand, std::size_t stop);
    void AddWalk(std::size_t stop, int flags, std::size_t target, int metres);
    Table_t Write(const Lists_t& lists) const;

    const int mUnit;
    Lists_t mLeaving, mArriving;
    std::string mTimetables;
    std::map<std::string, std::size_t> mTimetablesAt;  // by their bytes
    int mTargetWidth = 1, mStrandWidth = 1, mTimeWidth = 1, mTimetableWidth = 1;
};

}  // namespace map_writer
