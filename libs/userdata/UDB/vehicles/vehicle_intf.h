#pragma once

#include <string>
#include <vector>

#include "DOC/fwd.h"
#include "GLO/smart_ptr.h"

namespace udb {

// How much fuel a vehicle of the user's holds and uses. Speeds are in metres per second, and flows
// in the unit of the capacity per second.
class VehicleIntf_t : public glo::RefCounter_t {
public:
    struct FuelFlowPoint_t {
        double speed = 0;
        double fuelFlow = 0;

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;
        bool operator==(const FuelFlowPoint_t&) const = default;
    };
    using FuelFlowPoints_t = std::vector<FuelFlowPoint_t>;

    virtual glo::SmartPtr_t<VehicleIntf_t> Clone() const = 0;

    virtual const std::wstring& Name() const = 0;
    virtual void Name(const std::wstring& name) = 0;
    virtual bool IsDefault() const = 0;
    virtual void IsDefault(bool isDefault) = 0;
    virtual double FuelCapacity() const = 0;
    virtual void FuelCapacity(double capacity) = 0;

    // Kept in the order of their speeds; points of one speed stay in the order that they came in.
    virtual const FuelFlowPoints_t& FuelFlowPoints() const = 0;
    virtual void FuelFlowPoints(const FuelFlowPoints_t& points) = 0;
    virtual double CalculateFuelFlow(double speed) const = 0;

    virtual void Write(doc::Output_t& out) const = 0;
    // Unlike other records, a vehicle whose stream fails may have changed in part.
    virtual void Read(doc::Input_t& in) = 0;
    virtual char RecordType() const = 0;  // in the database's file
};

}  // namespace udb
