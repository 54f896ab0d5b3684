/*
 * Stores track points in documents of differing versions and compares them with differing
 * strictness. Reading and writing share one list of fields, VisitStoredFields, so they can't drift
 * apart in order or content. The comparisons build on FuzzyEquals: equality adds an exact
 * position, while Covers first adapts a copy to the other point.
 */
#include "UDB/tracks/trackpoint.h"

#include <cmath>
#include <utility>

#include "UDB/doc_info.h"
#include "UDB/impl/stored_form.h"
#include "UDB/values/tolerances.h"

namespace udb {

namespace {

// Changing one of these would shift the reading of all later fields in documents already stored. A
// new field needs a number of its own.
constexpr unsigned short cFirstVersionWithTemperature = 106;
constexpr unsigned short cFirstVersionWithFitness = 119;
constexpr unsigned short cFirstVersionWithMark = 155;
constexpr unsigned short cFirstVersionWithPressures = 157;
constexpr unsigned short cFirstVersionWithAccelerations = 181;
constexpr unsigned short cFirstVersionWithPower = 182;
constexpr unsigned short cFirstVersionWithSpeed = 186;

// Hands over the fields that a document of that version holds, in their order.
template <typename Point, typename Visitor>
void VisitStoredFields(Point& point, unsigned short version, Visitor visit) {
    // A document of version 118 ends with Temperature; one of 157 goes on to the pressures but has
    // no Accelerations.
    const auto from = [&](unsigned short firstVersion, auto&... fields) {
        if (version >= firstVersion) {
            (visit(fields), ...);
        }
    };
    if (version < gcOldestRecordVersion) {
        visit(point.Position);
    }
    from(0, point.Altitude, point.Time, point.Depth);
    from(cFirstVersionWithTemperature, point.Temperature);
    from(cFirstVersionWithFitness, point.WaterTemperature, point.AirTemperature, point.HeartRate,
         point.Cadence);
    from(cFirstVersionWithMark, point.NewSegment);
    from(cFirstVersionWithPressures, point.APressure, point.BPressure);
    from(cFirstVersionWithAccelerations, point.Accelerations);
    from(cFirstVersionWithPower, point.Power);
    from(cFirstVersionWithSpeed, point.Speed);
}

// Of two samples with one offset the first stays.
void operator>>(doc::Input_t& in, Trackpoint_t::Accelerations_t& samples) {
    // Testing Failed ends the loop early when a damaged count promises more samples than the data
    // holds.
    for (auto count = ReadValue<unsigned int>(in); count > 0 && !in.Failed(); --count) {
        // Read in its own statement, since the evaluation order of function arguments is not
        // fixed. A repeated offset still consumes its sample.
        const auto offset = ReadValue<short>(in);
        samples.emplace(offset, ReadValue<Trackpoint_t::AccelerationVector_t>(in));
    }
}

void operator<<(doc::Output_t& out, const Trackpoint_t::Accelerations_t& samples) {
    out << static_cast<unsigned int>(samples.size());  // there are only 2^16 offsets
    for (const auto& [offset, sample] : samples) {
        out << offset << sample;
    }
}

// Closeness does not carry over: 100000 matches 100001, and that matches 100002, but 100000 and
// 100002 do not match. Point equality inherits this.
bool IsAboutSamePressure(const Trackpoint_t::Number_t& a, const Trackpoint_t::Number_t& b) {
    constexpr double cPascals = 1;
    return a == b ||
           (a.IsKnown() && b.IsKnown() && std::abs(a.GetValue() - b.GetValue()) <= cPascals);
}

}  // namespace

void Trackpoint_t::AccelerationVector_t::Read(doc::Input_t& in) {
    in >> x >> y >> z;
}

void Trackpoint_t::AccelerationVector_t::Write(doc::Output_t& out) const {
    out << x << y << z;
}

// Many neighbouring parameters share a type, so swapped arguments compile unnoticed. NewSegment
// can't be given and stays false.
Trackpoint_t::Trackpoint_t(const geo::Position_t& position,
                           const glo::Optional_t<glo::Time_t>& time, const Number_t& altitude,
                           const Number_t& depth, const Number_t& temperature,
                           const Number_t& waterTemperature, const Number_t& airTemperature,
                           const Rate_t& heartRate, const Rate_t& cadence,
                           const Number_t& ambientPressure, const Number_t& barometricPressure,
                           const Accelerations_t& accelerations,
                           const glo::Optional_t<unsigned short>& power, const Number_t& speed)
    : Position(position),
      Altitude(altitude),
      Time(time),
      Depth(depth),
      Temperature(temperature),
      WaterTemperature(waterTemperature),
      AirTemperature(airTemperature),
      HeartRate(heartRate),
      Cadence(cadence),
      APressure(ambientPressure),
      BPressure(barometricPressure),
      Accelerations(accelerations),
      Power(power),
      Speed(speed) {}

// The reference is valid only while the point lives. With no temperature known it refers to an
// unknown number, so check IsKnown.
const Trackpoint_t::Number_t& Trackpoint_t::DisplayTemperature() const {
    if (Temperature.IsKnown()) {
        return Temperature;
    }
    return AirTemperature.IsKnown() ? AirTemperature : WaterTemperature;
}

bool Trackpoint_t::operator==(const Trackpoint_t& other) const {
    return Position == other.Position && FuzzyEquals(other);
}

bool Trackpoint_t::FuzzyEquals(const Trackpoint_t& other) const {
    return IsAboutSamePosition(Position, other.Position) &&
           IsAboutSameAltitude(Altitude, other.Altitude) && Time == other.Time &&
           Depth == other.Depth && Temperature == other.Temperature &&
           WaterTemperature == other.WaterTemperature && AirTemperature == other.AirTemperature &&
           HeartRate == other.HeartRate && Cadence == other.Cadence &&
           IsAboutSamePressure(APressure, other.APressure) &&
           IsAboutSamePressure(BPressure, other.BPressure) && Power == other.Power &&
           Speed == other.Speed;
}

bool Trackpoint_t::Covers(const Trackpoint_t& other) const {
    if (FuzzyEquals(other)) {
        return true;
    }
    Trackpoint_t returned = *this;
    if (!other.Speed.IsKnown()) {
        returned.Speed = {};
    }
    // Must precede the loop, which compares like fields: a plain 21.4 meets an air temperature of
    // 21.4 only after the swap. If our own air temperature is known, both stay put.
    if (!other.Temperature.IsKnown() && !AirTemperature.IsKnown()) {
        std::swap(returned.Temperature, returned.AirTemperature);
    }
    for (const auto field : {&Trackpoint_t::Depth, &Trackpoint_t::Temperature,
                             &Trackpoint_t::WaterTemperature, &Trackpoint_t::AirTemperature}) {
        const Number_t& ours = returned.*field;
        const Number_t& theirs = other.*field;
        if (ours.IsKnown() && theirs.IsKnown() &&
            IsAboutSameNumber(ours.GetValue(), theirs.GetValue())) {
            // FuzzyEquals compares these four exactly, so a close number is replaced by the
            // other's, while one too far off stays and fails there. Altitude and pressures have
            // their tolerance in FuzzyEquals itself.
            returned.*field = theirs;
        }
    }
    return returned.FuzzyEquals(other);
}

bool Trackpoint_t::HasOnlyPosition() const {
    // Equality ignores Accelerations, hence the second test. A set NewSegment does not make this
    // false.
    return *this == Trackpoint_t(Position) && Accelerations.empty();
}

void Trackpoint_t::Read(doc::Input_t& in) {
    // Starting from a fresh point leaves fields that the document's version lacks at their
    // defaults, not at this point's former values.
    Trackpoint_t read(Position);
    VisitStoredFields(read, in.DataVersion(), [&in](auto& field) { in >> field; });
    in.Deliver(std::move(read), *this);
}

void Trackpoint_t::Write(doc::Output_t& out) const {
    // Fields newer than the document's version are dropped silently: at 185 Power is written but
    // Speed is lost.
    VisitStoredFields(*this, out.DataVersion(), [&out](const auto& field) { out << field; });
}

}  // namespace udb
