#pragma once

#include <list>

#include "UDB/tracks/track.h"
#include "base/location.h"

// What lies between the points of a track, for playing it back. Units are those of Trackpoint_t.
namespace udb {

struct InterpolatedTrackStats_t {
    geo::Position_t Position;
    double Heading = 0;  // degrees; it turns towards the next leg on the way
    glo::Optional_t<double> Speed;
    glo::Optional_t<double> Speed3D;
    glo::Optional_t<double> Altitude;
    glo::Optional_t<unsigned char> HeartRate;
    glo::Optional_t<unsigned char> Cadence;
    glo::Optional_t<Trackpoint_t::AccelerationVector_t> Acceleration;
    glo::Optional_t<unsigned short> Power;
    glo::Optional_t<double> Time;  // seconds since 1970
    glo::Optional_t<double> Grade;
    glo::Optional_t<double> Temperature;
    glo::Optional_t<double> AirTemperature;
    glo::Optional_t<double> WaterTemperature;
    // Counted from the reference, unless that comes later.
    glo::Optional_t<double> Distance;
    glo::Optional_t<glo::TimeSpan_t> ElapsedTime;
};

// The state at a fraction, 0 to 1, of the way between two points. The reference is a time since the
// track's start.
InterpolatedTrackStats_t InterpolatedTrackStats(const Track_t& track, Track_t::const_iterator first,
                                                Track_t::const_iterator second, float fraction,
                                                const glo::TimeSpan_t& reference);

// Rise over run, to the first later point with an altitude that is far enough away.
glo::Optional_t<double> CalculateGrade(const Track_t& track, Track_t::const_iterator point);

glo::Optional_t<geo::Position_t> InterpolatePositionFromElapsedTime(const Track_t& track,
                                                                    glo::TimeSpan_t elapsed);

// A polyline for each segment.
std::list<base::location::Polyline_t> LocationPolylines(const Track_t& track);

}  // namespace udb
