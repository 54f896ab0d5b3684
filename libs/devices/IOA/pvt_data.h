#pragma once

#include <array>

#include "GEO/position.h"
#include "GLO/time.h"
#include "IOL/packet.h"

namespace ioa {

// A unit's position and time.
class PvtData_t : public iol::Packet_t {
public:
    // Some units report their fix one too high; product and version identify them.
    PvtData_t(unsigned short productId, short softwareVersion)
        : Packet_t(51), mProductId(productId), mSoftwareVersion(softwareVersion) {}

    // Without a fix the unit does not know the rest, and asking for it ends the process.
    bool HasFix() const;
    geo::Position_t Position() const;
    double Alt() const;  // metres; not a number when the unit does not know it
    glo::Time_t Time() const;

    float altitude = 0;                  // metres, in two parts: see heightCorrection
    std::array<float, 3> firstValues{};  // carried, not interpreted
    int fix = 0;                         // 0 to 5: none below 2, with altitude for 3 and 5
    double timeOfWeek = 0;
    double latitude = 0;  // radians
    double longitude = 0;
    std::array<float, 3> secondValues{};  // carried, not interpreted
    float heightCorrection = 0;
    short leapSeconds = 0;
    int weekDays = 0;  // from the GPS epoch to the start of the week

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;

private:
    void CheckHasFix() const;

    unsigned short mProductId;
    short mSoftwareVersion;
};

}  // namespace ioa
