#include "IOA/pvt_data.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "GLO/gps_time.h"

namespace ioa {

namespace {

constexpr int cLeastFix = 2;
constexpr int cFixWithAltitude = 3;
constexpr int cHighestFix = 5;  // has an altitude too

// Products that report each fix one too high, up to that software version.
constexpr struct {
    unsigned short productId;
    short softwareVersion;
} gcBadUnits[] = {
    {9301, 210}, {9302, 210}, {9303, 220}, {9304, 220}, {9305, 230},
    {9306, 230}, {9307, 240}, {9308, 240}, {9309, 250}, {9310, 250},
    {9311, 260}, {9312, 270}, {9313, 280}, {9314, 290}, {9315, 300},
};

bool ReportsFixTooHigh(unsigned short productId, short softwareVersion) {
    return std::any_of(std::begin(gcBadUnits), std::end(gcBadUnits), [&](const auto& unit) {
        return unit.productId == productId && softwareVersion <= unit.softwareVersion;
    });
}

}  // namespace

bool PvtData_t::HasFix() const {
    return fix >= cLeastFix;
}

geo::Position_t PvtData_t::Position() const {
    CheckHasFix();
    geo::Position_t position;
    position.LatRadians(latitude);
    position.LonRadians(longitude);
    return position;
}

double PvtData_t::Alt() const {
    CheckHasFix();
    const bool hasAltitude = fix == cFixWithAltitude || fix == cHighestFix;
    return hasAltitude ? altitude + heightCorrection : std::numeric_limits<double>::quiet_NaN();
}

glo::Time_t PvtData_t::Time() const {
    CheckHasFix();
    constexpr double cSecondsPerDay = 86400;
    const double seconds = weekDays * cSecondsPerDay + timeOfWeek - leapSeconds;
    const auto stored = static_cast<unsigned int>(std::llround(seconds));
    return glo::Time_t(glo::GpsEpoch().Seconds() + stored);
}

void PvtData_t::Read(iol::FrameStream_t& in) {
    unsigned short reportedFix = 0;
    in >> altitude;
    for (float& value : firstValues) {
        in >> value;
    }
    in >> reportedFix >> timeOfWeek >> latitude >> longitude;
    for (float& value : secondValues) {
        in >> value;
    }
    in >> heightCorrection >> leapSeconds >> weekDays;

    fix = reportedFix - (ReportsFixTooHigh(mProductId, mSoftwareVersion) ? 1 : 0);
    if (fix < 0 || fix > cHighestFix) {
        in.setstate(bin::ios::failbit);
    }
}

void PvtData_t::Write(iol::FrameStream_t& out) const {
    out << altitude;
    for (const float value : firstValues) {
        out << value;
    }
    out << static_cast<unsigned short>(fix) << timeOfWeek << latitude << longitude;
    for (const float value : secondValues) {
        out << value;
    }
    out << heightCorrection << leapSeconds << weekDays;
}

void PvtData_t::CheckHasFix() const {
    base::Assert(HasFix());
}

}  // namespace ioa
