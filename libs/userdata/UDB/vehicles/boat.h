#pragma once

#include <string>

#include "UDB/vehicles/vehicle.h"

namespace udb {

// A vehicle whose flow grows geometrically between its points, and with the cube of the speed
// beyond them. It keeps every point, but computes only with those whose speed and flow are finite
// and above 0.
class Boat_t : public Vehicle_t {
public:
    static constexpr char gcRecordType = 'B';

    explicit Boat_t(const std::wstring& name = {});  // a small one: 10 units an hour at 10 km/h

    glo::SmartPtr_t<VehicleIntf_t> Clone() const override;
    double CalculateFuelFlow(double speed) const override;

    void Write(doc::Output_t& out) const override;
    void Read(doc::Input_t& in) override;
    char RecordType() const override { return gcRecordType; }

    virtual double CruisingSpeed() const { return mCruisingSpeed; }
    virtual void CruisingSpeed(double speed) { mCruisingSpeed = speed; }

private:
    double mCruisingSpeed;
};

}  // namespace udb
