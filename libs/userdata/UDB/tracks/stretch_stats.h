#pragma once

#include <cstdint>
#include <optional>

#include "GEO/box.h"
#include "GLO/time_span.h"
#include "UDB/tracks/trackpoint.h"

namespace udb {

inline constexpr double scMinLengthForGrade = 3;  // metres

// The statistics of consecutive trackpoints, in the units of Trackpoint_t; known to callers as
// TrackSegment_t::Stats_t. They are summed leg by leg, a leg being two neighbouring points. Every
// leg counts the sensors of both its ends.
//
// Nothing in it is on the heap, since every appended point updates one.
struct StretchStats_t {
    using Number_t = Trackpoint_t::Number_t;
    using Rate_t = Trackpoint_t::Rate_t;
    using Span_t = std::optional<glo::TimeSpan_t>;
    using Count_t = glo::Optional_t<unsigned int>;
    using Sum_t = glo::Optional_t<unsigned long long>;

    StretchStats_t() = default;
    StretchStats_t(const Trackpoint_t& from, const Trackpoint_t& to);  // of one leg

    // Sums up with a stretch that follows, and keeps its own first and last point.
    StretchStats_t& operator+=(const StretchStats_t& other);
    // Sums up with a neighbouring stretch, and takes over its far end.
    StretchStats_t& add_back(const StretchStats_t& other);
    StretchStats_t& add_front(const StretchStats_t& other);
    // add_back() for a leg that begins at the last point, without making its statistics first.
    void AddLeg(const Trackpoint_t& from, const Trackpoint_t& to);

    Number_t Grade() const;  // rise over run, from end to end
    double Area() const;     // square metres inside the points, with both ends joined
    Number_t AverageSpeed() const;
    Number_t MovingSpeed() const;       // the whole distance in the moving time
    Number_t AverageHeartRate() const;  // these three are cut to whole numbers
    Number_t AverageCadence() const;
    Number_t AveragePower() const;
    Number_t AverageAmbientPressure() const;
    Number_t AverageBarometricPressure() const;

    geo::Box_t box;
    double distance = 0;
    std::uint64_t pointCount = 0;
    Span_t totalTime;
    Span_t movingTime;  // at Registry_t::MovingSpeedThreshold() or faster
    Span_t stoppedTime;
    Number_t maxSpeed;
    Number_t minSpeed;
    Number_t maxSpeed3D;  // along the slope
    Number_t minSpeed3D;
    Number_t maxAltitude;
    Number_t minAltitude;
    Sum_t heartRateSum;
    Count_t heartRateCount;
    Rate_t maxHeartRate;
    Rate_t minHeartRate;
    Sum_t cadenceSum;
    Count_t cadenceCount;
    Rate_t maxCadence;
    Rate_t minCadence;
    std::optional<Trackpoint_t> firstPoint;
    std::optional<Trackpoint_t> lastPoint;
    Number_t ambientPressureSum;
    Count_t ambientPressureCount;
    Number_t maxAmbientPressure;
    Number_t minAmbientPressure;
    Number_t barometricPressureSum;
    Count_t barometricPressureCount;
    Number_t maxBarometricPressure;
    Number_t minBarometricPressure;
    Number_t maxGrade;
    Number_t minGrade;
    Number_t gradeSum;
    Count_t gradeCount;
    Number_t minTemperature;
    Number_t maxTemperature;
    Number_t minAirTemperature;
    Number_t maxAirTemperature;
    Number_t minWaterTemperature;
    Number_t maxWaterTemperature;
    glo::Optional_t<unsigned short> maxPower;
    glo::Optional_t<unsigned short> minPower;
    Count_t powerSum;
    Count_t powerCount;
    double areaSum = 0;  // of the shoelace formula, in square semicircles

private:
    void AddTimes(const Trackpoint_t& from, const Trackpoint_t& to, double meters);
    void AddSensors(const Trackpoint_t& point);
    void Combine(const StretchStats_t& other);
};

// Metres a second from one point to another, by their times and positions.
struct LegSpeeds_t {
    LegSpeeds_t(const Trackpoint_t& from, const Trackpoint_t& to, double meters, double seconds);

    double overGround;
    double alongSlope;  // the same, unless both have an altitude
};

}  // namespace udb
