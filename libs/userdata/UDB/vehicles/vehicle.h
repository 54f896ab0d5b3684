#pragma once

#include <string>

#include "UDB/vehicles/vehicle_intf.h"

namespace udb {

// A vehicle whose flow is linear between its points, and that of the nearest point beyond them.
class Vehicle_t : public VehicleIntf_t {
public:
    explicit Vehicle_t(const std::wstring& name = {}) : mName(name) {}

    glo::SmartPtr_t<VehicleIntf_t> Clone() const override;

    const std::wstring& Name() const override { return mName; }
    void Name(const std::wstring& name) override { mName = name; }
    bool IsDefault() const override { return mIsDefault; }
    void IsDefault(bool isDefault) override { mIsDefault = isDefault; }
    double FuelCapacity() const override { return mFuelCapacity; }
    void FuelCapacity(double capacity) override { mFuelCapacity = capacity; }

    const FuelFlowPoints_t& FuelFlowPoints() const override { return mPoints; }
    void FuelFlowPoints(const FuelFlowPoints_t& points) override;
    double CalculateFuelFlow(double speed) const override;  // 0 without points

    void Write(doc::Output_t& out) const override;
    void Read(doc::Input_t& in) override;
    char RecordType() const override;  // ends the process: only boats are stored

protected:
    // The points next to a speed; null where there is none.
    struct Neighbours_t {
        Neighbours_t(const FuelFlowPoints_t& sortedPoints, double speed);

        const FuelFlowPoint_t* exact = nullptr;
        const FuelFlowPoint_t* lower = nullptr;
        const FuelFlowPoint_t* upper = nullptr;
    };

private:
    std::wstring mName;
    double mFuelCapacity = 0;
    bool mIsDefault = false;
    FuelFlowPoints_t mPoints;
};

}  // namespace udb
