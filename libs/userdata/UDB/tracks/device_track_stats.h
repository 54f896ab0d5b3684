#pragma once

#include "DOC/fwd.h"
#include "GLO/optional.h"

namespace udb {

// What a device or an imported file reports for a whole track. Nothing here computes it.
struct DeviceTrackStats_t {
    void Read(doc::Input_t& in);  // keeps what it read before a failure
    void Write(doc::Output_t& out) const;

    glo::Optional_t<double> Distance;         // metres
    glo::Optional_t<unsigned int> TimerTime;  // seconds
    glo::Optional_t<unsigned int> TotalElapsedTime;
    glo::Optional_t<unsigned int> MovingTime;
    glo::Optional_t<unsigned int> StoppedTime;
    glo::Optional_t<double> MovingSpeed;  // metres a second
    glo::Optional_t<double> MaxSpeed;
    glo::Optional_t<double> MaxElevation;  // metres
    glo::Optional_t<double> MinElevation;
    glo::Optional_t<double> Ascent;
    glo::Optional_t<double> Descent;
    glo::Optional_t<double> AvgAscentRate;  // in the device's unit
    glo::Optional_t<double> MaxAscentRate;
    glo::Optional_t<double> AvgDescentRate;
    glo::Optional_t<double> MaxDescentRate;
    glo::Optional_t<unsigned int> Calories;  // kilocalories
    glo::Optional_t<double> AvgHeartRate;    // per minute
    glo::Optional_t<double> AvgCadence;
};

}  // namespace udb
