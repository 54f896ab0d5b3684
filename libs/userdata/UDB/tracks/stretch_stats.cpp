/*
 * Keeps running statistics of a stretch of trackpoints, so that stretches can grow or be merged
 * without walking their points again. AddLeg() takes in one leg: its length, box, times, speeds,
 * grade and the sensors of both ends. Combine() merges two finished sums, and the operators around
 * it add what lies between the two and settle the end points. Sums and counts are stored, while
 * averages, the overall grade and the area are worked out when asked for. The end points matter
 * for that: the area needs them at each merge and again to close the ring.
 */
#include "UDB/tracks/stretch_stats.h"

#include <cmath>

#include "UDB/impl/running_values.h"
#include "UDB/impl/spans.h"
#include "UDB/registry.h"

namespace udb {

namespace {

using Number_t = StretchStats_t::Number_t;
using Span_t = StretchStats_t::Span_t;
using Count_t = StretchStats_t::Count_t;

template <typename Optional>
void Widen(Optional& least, Optional& most, const Optional& low, const Optional& high) {
    KeepLeast(least, low);
    KeepMost(most, high);
}

template <typename Optional>
void Widen(Optional& least, Optional& most, const Optional& value) {
    Widen(least, most, value, value);
}

// An unknown value leaves sum and count alone, so a sensor that drops out doesn't pull the average
// towards 0.
template <typename Optional, typename Sum>
void Sample(const Optional& value, Optional& least, Optional& most, Sum& sum, Count_t& count) {
    if (value.IsKnown()) {
        Widen(least, most, value);
        Add(sum, value);
        Add(count, Count_t(1));
    }
}

// An unknown span changes nothing, but a known one of 0 seconds turns an unknown sum into a known
// 0.
void AddSpan(Span_t& sum, const Span_t& span) {
    if (span) {
        sum = glo::TimeSpan_t(span->Seconds() + (sum ? sum->Seconds() : 0));
    }
}

// Divides in the type of the sum and converts afterwards. Whole-number sums therefore lose the
// fraction: 301 over 2 samples gives 150. The pressures are summed as Number_t and keep it.
template <typename Sum>
Number_t Average(const Sum& sum, const Count_t& count) {
    if (!sum.IsKnown() || !count.GreaterThan(0)) {
        return {};
    }
    return static_cast<double>(sum.GetValue() / count.GetValue());
}

// Unknown rather than infinite when no time has passed, as for the moving speed of a stretch that
// never moved.
Number_t SpeedOf(double meters, const Span_t& time) {
    return time && time->Seconds() != 0 ? meters / time->Seconds() : Number_t();
}

// A rise of 2 metres over 50 gives 0.04, a descent is negative. Short ways give nothing, because a
// single metre of altitude would already make a grade of 1 over a metre of way.
Number_t GradeOf(const Trackpoint_t& from, const Trackpoint_t& to, double meters) {
    if (!from.Altitude.IsKnown() || !to.Altitude.IsKnown() ||
        std::abs(meters) < scMinLengthForGrade) {
        return {};
    }
    return (to.Altitude.GetValue() - from.Altitude.GetValue()) / meters;
}

// Twice the signed area of the triangle that both points form with the origin. Swapping the points
// flips the sign, and equal points give 0. The products are made in double, since coordinates such
// as 500,000,000 and 100,000,000 multiply to 5e16, far beyond 32 bits.
double ShoelaceTerm(const geo::Position_t& from, const geo::Position_t& to) {
    return static_cast<double>(from.Lon()) * to.Lat() - static_cast<double>(to.Lon()) * from.Lat();
}

// The term of the line from the end of one stretch to the start of the next. It is 0 when they
// share that point, so stretches that touch and stretches with a gap are treated alike.
double JoiningTerm(const StretchStats_t& earlier, const StretchStats_t& later) {
    return earlier.lastPoint && later.firstPoint
               ? ShoelaceTerm(earlier.lastPoint->Position, later.firstPoint->Position)
               : 0;
}

}  // namespace

StretchStats_t::StretchStats_t(const Trackpoint_t& from, const Trackpoint_t& to) {
    AddLeg(from, to);
}

StretchStats_t& StretchStats_t::operator+=(const StretchStats_t& other) {
    Combine(other);
    // Combine() leaves the end points alone, so this still sees where this stretch ended before
    // the merge.
    areaSum += JoiningTerm(*this, other);
    return *this;
}

StretchStats_t& StretchStats_t::add_back(const StretchStats_t& other) {
    *this += other;
    if (!firstPoint) {
        firstPoint = other.firstPoint;
    }
    if (other.lastPoint) {
        lastPoint = other.lastPoint;
    }
    return *this;
}

// The mirror of add_back(): the line runs from the other's last point to this first one, so it
// must be added before firstPoint is replaced.
StretchStats_t& StretchStats_t::add_front(const StretchStats_t& other) {
    Combine(other);
    areaSum += JoiningTerm(other, *this);
    if (other.firstPoint) {
        firstPoint = other.firstPoint;
    }
    if (!lastPoint) {
        lastPoint = other.lastPoint;
    }
    return *this;
}

void StretchStats_t::AddLeg(const Trackpoint_t& from, const Trackpoint_t& to) {
    geo::Box_t legBox(from.Position, to.Position);
    legBox.Minimize();
    box = box.Union(legBox);
    const double meters = geo::Distance(from.Position, to.Position);
    distance += meters;
    // Goes up once a leg, so five points in a row add 4.
    ++pointCount;
    AddTimes(from, to, meters);
    // Inner points are sampled by two legs and the outermost by one. Heart rates of 100, 160 and
    // 100 thus sum to 520 over 4 samples, an average of 130.
    AddSensors(from);
    AddSensors(to);
    Sample(GradeOf(from, to, meters), minGrade, maxGrade, gradeSum, gradeCount);
    areaSum += ShoelaceTerm(from.Position, to.Position);
    if (!firstPoint) {
        firstPoint = from;
    }
    lastPoint = to;
}

// The run is the length along the legs, not the straight way between the ends.
Number_t StretchStats_t::Grade() const {
    return firstPoint && lastPoint ? GradeOf(*firstPoint, *lastPoint, distance) : Number_t();
}

double StretchStats_t::Area() const {
    if (!firstPoint || !lastPoint) {
        return 0;
    }
    // Joining the stretch to itself adds the line from its last point back to its first, which
    // closes the ring.
    const double squareSemicircles = (JoiningTerm(*this, *this) + areaSum) / 2;
    // The middle latitude of the box stands for the whole area. It is added up in 64 bits, so that
    // the sum can't overflow before it is halved.
    const auto latitude =
        static_cast<geo::Semicircle_t>((std::int64_t{box.South()} + box.North()) / 2);
    // Longitudes shrink with the cosine of the latitude. The sign only tells which way round the
    // points go, so it is dropped.
    return std::abs(std::cos(geo::RadiansFromSemicircles(latitude)) * squareSemicircles *
                    geo::gcMetersPerSemicircle * geo::gcMetersPerSemicircle);
}

Number_t StretchStats_t::AverageSpeed() const {
    return SpeedOf(distance, totalTime);
}

Number_t StretchStats_t::MovingSpeed() const {
    return SpeedOf(distance, movingTime);
}

Number_t StretchStats_t::AverageHeartRate() const {
    return Average(heartRateSum, heartRateCount);
}

Number_t StretchStats_t::AverageCadence() const {
    return Average(cadenceSum, cadenceCount);
}

Number_t StretchStats_t::AveragePower() const {
    return Average(powerSum, powerCount);
}

Number_t StretchStats_t::AverageAmbientPressure() const {
    return Average(ambientPressureSum, ambientPressureCount);
}

Number_t StretchStats_t::AverageBarometricPressure() const {
    return Average(barometricPressureSum, barometricPressureCount);
}

void StretchStats_t::AddTimes(const Trackpoint_t& from, const Trackpoint_t& to, double meters) {
    const std::optional<double> between = SecondsBetween(from.Time, to.Time);
    if (!between) {
        return;
    }
    // Times that run backwards count by their size, so the sums never shrink.
    const double seconds = std::abs(*between);
    bool isMoving = true;
    if (seconds != 0) {
        LegSpeeds_t speeds(from, to, meters, seconds);
        // A recorded speed beats both computed ones, and so also decides whether the leg counts as
        // moving.
        if (from.Speed.IsKnown()) {
            speeds.overGround = speeds.alongSlope = from.Speed.GetValue();
        }
        Widen(minSpeed, maxSpeed, Number_t(speeds.overGround));
        Widen(minSpeed3D, maxSpeed3D, Number_t(speeds.alongSlope));
        isMoving = speeds.overGround >= Registry().MovingSpeedThreshold();
    }
    AddSpan(totalTime, glo::TimeSpan_t(seconds));
    // Both get a span, if only of 0 seconds, so that both are known once a leg had times, and
    // together make up the total.
    AddSpan(movingTime, glo::TimeSpan_t(isMoving ? seconds : 0));
    AddSpan(stoppedTime, glo::TimeSpan_t(isMoving ? 0 : seconds));
}

void StretchStats_t::AddSensors(const Trackpoint_t& point) {
    Widen(minAltitude, maxAltitude, point.Altitude);
    Widen(minTemperature, maxTemperature, point.Temperature);
    Widen(minAirTemperature, maxAirTemperature, point.AirTemperature);
    Widen(minWaterTemperature, maxWaterTemperature, point.WaterTemperature);
    Sample(point.HeartRate, minHeartRate, maxHeartRate, heartRateSum, heartRateCount);
    Sample(point.Cadence, minCadence, maxCadence, cadenceSum, cadenceCount);
    Sample(point.Power, minPower, maxPower, powerSum, powerCount);
    Sample(point.APressure, minAmbientPressure, maxAmbientPressure, ambientPressureSum,
           ambientPressureCount);
    Sample(point.BPressure, minBarometricPressure, maxBarometricPressure, barometricPressureSum,
           barometricPressureCount);
}

// Must not touch firstPoint and lastPoint, which the callers still need for the joining term.
void StretchStats_t::Combine(const StretchStats_t& other) {
    box = box.Union(other.box);
    distance += other.distance;
    pointCount += other.pointCount;
    areaSum += other.areaSum;
    AddSpan(totalTime, other.totalTime);
    AddSpan(movingTime, other.movingTime);
    AddSpan(stoppedTime, other.stoppedTime);
    Widen(minSpeed, maxSpeed, other.minSpeed, other.maxSpeed);
    Widen(minSpeed3D, maxSpeed3D, other.minSpeed3D, other.maxSpeed3D);
    Widen(minAltitude, maxAltitude, other.minAltitude, other.maxAltitude);
    Widen(minHeartRate, maxHeartRate, other.minHeartRate, other.maxHeartRate);
    Widen(minCadence, maxCadence, other.minCadence, other.maxCadence);
    Widen(minPower, maxPower, other.minPower, other.maxPower);
    Widen(minAmbientPressure, maxAmbientPressure, other.minAmbientPressure,
          other.maxAmbientPressure);
    Widen(minBarometricPressure, maxBarometricPressure, other.minBarometricPressure,
          other.maxBarometricPressure);
    Widen(minGrade, maxGrade, other.minGrade, other.maxGrade);
    Widen(minTemperature, maxTemperature, other.minTemperature, other.maxTemperature);
    Widen(minAirTemperature, maxAirTemperature, other.minAirTemperature, other.maxAirTemperature);
    Widen(minWaterTemperature, maxWaterTemperature, other.minWaterTemperature,
          other.maxWaterTemperature);
    Add(heartRateSum, other.heartRateSum);
    Add(heartRateCount, other.heartRateCount);
    Add(cadenceSum, other.cadenceSum);
    Add(cadenceCount, other.cadenceCount);
    Add(powerSum, other.powerSum);
    Add(powerCount, other.powerCount);
    Add(ambientPressureSum, other.ambientPressureSum);
    Add(ambientPressureCount, other.ambientPressureCount);
    Add(barometricPressureSum, other.barometricPressureSum);
    Add(barometricPressureCount, other.barometricPressureCount);
    Add(gradeSum, other.gradeSum);
    Add(gradeCount, other.gradeCount);
}

// The seconds must not be 0. With 40 metres of way, 30 of rise and 10 seconds, it is 4 over ground
// and 5 along the slope.
LegSpeeds_t::LegSpeeds_t(const Trackpoint_t& from, const Trackpoint_t& to, double meters,
                         double seconds)
    : overGround(meters / seconds), alongSlope(overGround) {
    if (from.Altitude.IsKnown() && to.Altitude.IsKnown()) {
        const double rise = to.Altitude.GetValue() - from.Altitude.GetValue();
        alongSlope = std::sqrt(rise * rise + meters * meters) / seconds;
    }
}

}  // namespace udb
