#pragma once

#include <map>

#include "DOC/fwd.h"
#include "GEO/position.h"
#include "GLO/optional.h"
#include "GLO/time.h"

namespace udb {

// Where a device was, when, and what its sensors measured there.
struct Trackpoint_t {
    struct AccelerationVector_t {
        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;

        float x = 0;
        float y = 0;
        float z = 0;
    };
    using Accelerations_t = std::map<short, AccelerationVector_t>;  // by milliseconds after Time
    using Number_t = glo::Optional_t<double>;
    using Rate_t = glo::Optional_t<unsigned char>;  // per minute

    Trackpoint_t() = default;
    explicit Trackpoint_t(const geo::Position_t& position,
                          const glo::Optional_t<glo::Time_t>& time = {},
                          const Number_t& altitude = {}, const Number_t& depth = {},
                          const Number_t& temperature = {}, const Number_t& waterTemperature = {},
                          const Number_t& airTemperature = {}, const Rate_t& heartRate = {},
                          const Rate_t& cadence = {}, const Number_t& ambientPressure = {},
                          const Number_t& barometricPressure = {},
                          const Accelerations_t& accelerations = {},
                          const glo::Optional_t<unsigned short>& power = {},
                          const Number_t& speed = {});

    // The plain temperature, else that of the air, else that of the water.
    const Number_t& DisplayTemperature() const;

    // Altitudes may differ by a metre, pressures by a pascal. NewSegment and Accelerations don't
    // count.
    bool operator==(const Trackpoint_t& other) const;
    bool FuzzyEquals(const Trackpoint_t& other) const;  // and positions by about 3 metres
    // Whether the other is this point, or what a GPX file or a unit gives back of it: without its
    // speed, with its plain temperature as that of the air, and with rounded numbers.
    bool Covers(const Trackpoint_t& other) const;
    bool HasOnlyPosition() const;

    // From gcOldestRecordVersion on the position is stored in the track's line instead, and reading
    // keeps it.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    geo::Position_t Position;
    Number_t Altitude;  // metres
    glo::Optional_t<glo::Time_t> Time;
    Number_t Depth;
    Number_t Temperature;  // degrees Celsius, where the source does not tell water from air
    Number_t WaterTemperature;
    Number_t AirTemperature;
    Rate_t HeartRate;
    Rate_t Cadence;
    bool NewSegment = false;  // the mark: recording was interrupted before this point
    Number_t APressure;       // ambient, in pascals
    Number_t BPressure;       // barometric
    Accelerations_t Accelerations;
    glo::Optional_t<unsigned short> Power;  // watts
    Number_t Speed;                         // metres a second
};

}  // namespace udb
