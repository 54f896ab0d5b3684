#include "UDB/vehicles/vehicle.h"

#include <algorithm>
#include <cmath>

#include "DOC/list.h"
#include "UDB/values/string.h"

namespace udb {

namespace {

constexpr double cSameSpeed = 1e-5;  // points so close are not interpolated

// A damaged file may hold speeds that are no number. They come last.
bool IsSlower(const VehicleIntf_t::FuelFlowPoint_t& a, const VehicleIntf_t::FuelFlowPoint_t& b) {
    return std::isnan(b.speed) ? !std::isnan(a.speed) : a.speed < b.speed;
}

}  // namespace

void VehicleIntf_t::FuelFlowPoint_t::Read(doc::Input_t& in) {
    in >> speed >> fuelFlow;
}

void VehicleIntf_t::FuelFlowPoint_t::Write(doc::Output_t& out) const {
    out << speed << fuelFlow;
}

glo::SmartPtr_t<VehicleIntf_t> Vehicle_t::Clone() const {
    return new Vehicle_t(*this);
}

void Vehicle_t::FuelFlowPoints(const FuelFlowPoints_t& points) {
    mPoints = points;
    std::ranges::stable_sort(mPoints, IsSlower);
}

double Vehicle_t::CalculateFuelFlow(double speed) const {
    if (mPoints.empty()) {
        return 0;
    }
    const auto [exact, lower, upper] = Neighbours_t(mPoints, speed);
    if (exact) {
        return exact->fuelFlow;
    }
    if (!lower || !upper) {
        return (upper ? mPoints.front() : mPoints.back()).fuelFlow;
    }
    const double span = upper->speed - lower->speed;
    if (span < cSameSpeed) {
        return lower->fuelFlow;
    }
    return lower->fuelFlow + (upper->fuelFlow - lower->fuelFlow) * (speed - lower->speed) / span;
}

void Vehicle_t::Write(doc::Output_t& out) const {
    out << String_t(mName) << mFuelCapacity << mIsDefault << mPoints;
}

void Vehicle_t::Read(doc::Input_t& in) {
    String_t name;
    FuelFlowPoints_t points;
    in >> name >> mFuelCapacity >> mIsDefault >> points;
    if (!in.Failed()) {
        mName = name;
        FuelFlowPoints(points);
    }
}

char Vehicle_t::RecordType() const {
    base::Unreachable();
}

Vehicle_t::Neighbours_t::Neighbours_t(const FuelFlowPoints_t& sortedPoints, double speed) {
    for (const FuelFlowPoint_t& point : sortedPoints) {
        if (point.speed < speed) {
            lower = &point;
        } else if (point.speed >= speed) {
            (point.speed == speed ? exact : upper) = &point;
            return;
        }
    }
}

}  // namespace udb
