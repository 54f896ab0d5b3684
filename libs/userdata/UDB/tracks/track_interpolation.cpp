/*
 * Works out what a track shows at a fraction of the way between two of its points, and finds
 * grades, positions by elapsed time and polylines. InterpolatedTrackStats() clamps the fraction
 * once and passes it to helpers that fill one result. Heading and derived speeds look past b to
 * the following leg, so they shift gradually along a leg. An end iterator means that there is no
 * such point.
 */
#include "UDB/tracks/track_interpolation.h"

#include <cmath>
#include <optional>

#include "UDB/impl/spans.h"
#include "WIN/system_info.h"

namespace udb {

namespace {

using Iterator_t = Track_t::const_iterator;
using Acceleration_t = Trackpoint_t::AccelerationVector_t;

double Between(double a, double b, double t) {
    return a + (b - a) * t;
}

// Whole numbers are cut, not rounded.
template <typename Value>
glo::Optional_t<Value> Between(const glo::Optional_t<Value>& a, const glo::Optional_t<Value>& b,
                               double t) {
    // One unknown end makes the result unknown. With a whole-number Value, 120 and 125 halfway
    // give 122.
    if (!a.IsKnown() || !b.IsKnown()) {
        return {};
    }
    return static_cast<Value>(Between(a.GetValue(), b.GetValue(), t));
}

geo::Position_t Between(const geo::Position_t& a, const geo::Position_t& b, double t) {
    // The signed cast lets the way run west as a negative number. The sum is kept in 64 bits since
    // it can leave the range of a longitude before the last cast.
    const auto east = static_cast<std::int32_t>(geo::EastwardDistance(a.Lon(), b.Lon()));
    // Beyond 180° the number wraps as the earth does.
    const auto longitude = geo::Rounded<std::int64_t>(a.Lon() + east * t);
    return {geo::Rounded(Between(a.Lat(), b.Lat(), t)), static_cast<geo::Semicircle_t>(longitude)};
}

double Clamped(float fraction) {
    // NaN fails both comparisons, so it is logged and becomes 0.
    if (fraction >= 0 && fraction <= 1) {
        return fraction;
    }
    win::Log(L"Interpolating outside of range 0 to 1: " + std::to_wstring(fraction));
    return fraction > 1 ? 1 : 0;
}

// The end behind the last point of a segment.
Iterator_t NextInSegment(Iterator_t point) {
    const Iterator_t next = std::next(point);
    return next.IsEnd() || next->NewSegment ? Iterator_t() : next;
}

double BearingOf(Iterator_t from, Iterator_t to) {
    return geo::Vector_t(geo::Line_t(from->Position, to->Position)).bearing;
}

// Turns from the bearing of this leg to that of the next as t grows; on a segment's last leg the
// bearing stays the same.
double HeadingBetween(Iterator_t a, Iterator_t b, double t) {
    constexpr double cEast = 90;
    constexpr double cWest = 270;
    constexpr double cTurn = 360;
    double from = BearingOf(a, b);
    const Iterator_t next = NextInSegment(b);
    double to = next.IsEnd() ? from : BearingOf(b, next);
    // Bearings on either side of north need one scale: 350 and 10 become 350 and 370, halfway 360,
    // which fmod() brings to 0. Unshifted they would give 180.
    if (from > cWest && to < cEast) {
        to += cTurn;
    } else if (from < cEast && to > cWest) {
        from += cTurn;
    }
    return std::fmod(Between(from, to, t), cTurn);
}

std::optional<LegSpeeds_t> SpeedsOf(Iterator_t from, Iterator_t to) {
    // No speed comes of a leg with no second point, an unknown time or a time that does not
    // advance.
    const double seconds = to.IsEnd() ? 0 : SecondsBetween(from->Time, to->Time).value_or(0);
    if (seconds <= 0) {
        return std::nullopt;
    }
    return LegSpeeds_t(*from, *to, geo::Distance(from->Position, to->Position), seconds);
}

// Recorded speeds count only when both points have one, and then serve for both fields. Otherwise
// speeds come from distance and time, blended towards the next leg, or held constant when that leg
// gives none.
void SetSpeeds(InterpolatedTrackStats_t& state, Iterator_t a, Iterator_t b, double t) {
    if (a->Speed.IsKnown() && b->Speed.IsKnown()) {
        state.Speed = state.Speed3D = Between(a->Speed, b->Speed, t);
    } else if (const auto leg = SpeedsOf(a, b)) {
        const LegSpeeds_t next = SpeedsOf(b, NextInSegment(b)).value_or(*leg);
        state.Speed = Between(leg->overGround, next.overGround, t);
        state.Speed3D = Between(leg->alongSlope, next.alongSlope, t);
    }
}

// The samples of a point, and the nearest of each neighbour, by milliseconds after its time.
Trackpoint_t::Accelerations_t SamplesAround(Iterator_t a, Iterator_t b) {
    Trackpoint_t::Accelerations_t samples = a->Accelerations;
    const auto borrow = [&](const Trackpoint_t& neighbour, const auto& sample) {
        if (const auto seconds = SecondsBetween(a->Time, neighbour.Time)) {
            // A neighbour's offsets are moved to count from a: a sample at 960 ms of a point one
            // second earlier lands at -40.
            const auto offset = static_cast<std::int64_t>(*seconds) * 1000 + sample.first;
            samples.emplace(static_cast<short>(offset), sample.second);
        }
    };
    if (const Iterator_t before = std::prev(a);
        before != a && !a->NewSegment && !before->Accelerations.empty()) {
        borrow(*before, *before->Accelerations.rbegin());
    }
    if (!b->Accelerations.empty()) {
        borrow(*b, *b->Accelerations.begin());
    }
    return samples;
}

glo::Optional_t<Acceleration_t> AccelerationBetween(Iterator_t a, Iterator_t b, double t) {
    const double milliseconds = SecondsBetween(a->Time, b->Time).value_or(0) * 1000;
    // A leg of 0 ms, which also stands for an unknown time, would divide by zero below.
    if (a->Accelerations.empty() || milliseconds == 0) {
        return {};
    }
    const Trackpoint_t::Accelerations_t samples = SamplesAround(a, b);
    for (auto from = samples.begin(), to = std::next(from); to != samples.end(); from = to++) {
        // Offsets become fractions of the leg to compare with t: over 2000 ms, samples at 500 and
        // 1000 lie at 0.25 and 0.5, so t = 0.4 is 0.6 of the way between them.
        const double start = from->first / milliseconds;
        const double end = to->first / milliseconds;
        if (start <= t && t < end) {
            const auto along = [&](float Acceleration_t::*axis) {
                return static_cast<float>(
                    Between(from->second.*axis, to->second.*axis, (t - start) / (end - start)));
            };
            return Acceleration_t{along(&Acceleration_t::x), along(&Acceleration_t::y),
                                  along(&Acceleration_t::z)};
        }
    }
    return samples.begin()->second;
}

// Distance and time run from the reference offset to the interpolated point: from before to a,
// plus t of the leg, less the share of the reference leg already gone. With 500 m, half of 40 m
// and a quarter of 20 m that is 515 m.
void SetProgress(InterpolatedTrackStats_t& state, const Track_t& track, Iterator_t a, Iterator_t b,
                 double t, const glo::TimeSpan_t& reference) {
    Iterator_t before;
    Iterator_t after;
    float share = 0;
    track.PointsSurroundingTimeOffset(reference, before, after, share);
    if (after.IsEnd() || Track_t::InOrder(a, before)) {
        return;
    }
    const auto through = [&](Iterator_t first, Iterator_t last) {
        return track.Stats(first, std::next(last));
    };
    const StretchStats_t referenceLeg = through(before, after);
    const StretchStats_t way = through(before, a);
    const StretchStats_t leg = Track_t::InOrder(b, a) ? StretchStats_t() : through(a, b);
    // A point short of the reference comes out negative; Distance is then left alone, while the
    // time below is held at 0.
    if (const double meters = way.distance + t * leg.distance - share * referenceLeg.distance;
        meters >= 0) {
        state.Distance = meters;
    }
    if (way.totalTime && leg.totalTime) {
        const double seconds = way.totalTime->Seconds() + t * leg.totalTime->Seconds() -
                               share * SecondsOf(referenceLeg.totalTime);
        state.ElapsedTime = glo::TimeSpan_t(std::max(seconds, 0.0));
    }
}

}  // namespace

InterpolatedTrackStats_t InterpolatedTrackStats(const Track_t& track, Iterator_t a, Iterator_t b,
                                                float fraction, const glo::TimeSpan_t& reference) {
    const double t = Clamped(fraction);
    InterpolatedTrackStats_t state;
    if (a.IsEnd() || b.IsEnd()) {
        return state;
    }
    state.Position = Between(a->Position, b->Position, t);
    state.Heading = HeadingBetween(a, b, t);
    SetSpeeds(state, a, b, t);
    state.Altitude = Between(a->Altitude, b->Altitude, t);
    state.Temperature = Between(a->Temperature, b->Temperature, t);
    state.AirTemperature = Between(a->AirTemperature, b->AirTemperature, t);
    state.WaterTemperature = Between(a->WaterTemperature, b->WaterTemperature, t);
    state.HeartRate = Between(a->HeartRate, b->HeartRate, t);
    state.Cadence = Between(a->Cadence, b->Cadence, t);
    state.Power = Between(a->Power, b->Power, t);
    if (const auto seconds = SecondsBetween(a->Time, b->Time)) {
        state.Time = static_cast<double>(a->Time.GetValue().Seconds()) + *seconds * t;
    }
    state.Acceleration = AccelerationBetween(a, b, t);
    state.Grade = Between(CalculateGrade(track, a), CalculateGrade(track, b), t);
    SetProgress(state, track, a, b, t, reference);
    return state;
}

// Rise over straight distance to a later point of the same segment; 3 m up over 60 m, if that is
// far enough, gives 0.05, and a descent is negative. Points without altitude count as 0 m away and
// are passed over. A segment that ends too soon gives no grade.
glo::Optional_t<double> CalculateGrade(const Track_t&, Iterator_t point) {
    if (point.IsEnd() || !point->Altitude.IsKnown()) {
        return {};
    }
    for (Iterator_t later = NextInSegment(point); !later.IsEnd(); later = NextInSegment(later)) {
        const double meters =
            later->Altitude.IsKnown() ? geo::Distance(point->Position, later->Position) : 0;
        if (meters >= scMinLengthForGrade) {
            const double rise = later->Altitude.GetValue() - point->Altitude.GetValue();
            return meters > scMinLengthForGrade ? rise / meters : glo::Optional_t<double>();
        }
    }
    return {};
}

glo::Optional_t<geo::Position_t> InterpolatePositionFromElapsedTime(const Track_t& track,
                                                                    glo::TimeSpan_t elapsed) {
    Iterator_t before;
    Iterator_t after;
    float fraction = 0;
    track.PointsSurroundingTimeOffset(elapsed, before, after, fraction);
    if (after.IsEnd()) {
        return {};
    }
    // The way keeps its bearing and only its length is scaled.
    geo::Vector_t way(geo::Line_t(before->Position, after->Position));
    way.distance *= fraction;
    return geo::Line_t(way).end;
}

std::list<base::location::Polyline_t> LocationPolylines(const Track_t& track) {
    std::list<base::location::Polyline_t> lines;
    for (const Trackpoint_t& point : track) {
        // The first point opens a line whether or not it is marked, so back() has a line to add
        // to.
        if (lines.empty() || point.NewSegment) {
            lines.emplace_back();
        }
        lines.back().emplace_back(point.Position.Lat(), point.Position.Lon());
    }
    return lines;
}

}  // namespace udb
