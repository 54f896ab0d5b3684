#include "UDB/vehicles/boat.h"

#include <algorithm>
#include <cmath>

#include "DOC/input.h"
#include "DOC/output.h"

namespace udb {

namespace {

using Point_t = VehicleIntf_t::FuelFlowPoint_t;

constexpr double cDefaultCapacity = 100;
constexpr Point_t cDefaultPoint = {2.778, 0.0028};
constexpr double cOneKnot = 0.514444444;
constexpr double cIdleFlow = 2.0 / 3600;  // two units an hour

bool IsUnusable(const Point_t& point) {
    const auto isPositive = [](double value) { return std::isfinite(value) && value > 0; };
    return !isPositive(point.speed) || !isPositive(point.fuelFlow);
}

// An engine that runs uses fuel, however slow the boat is.
double Extrapolated(const Point_t& from, double speed) {
    const double ratio = (speed < from.speed ? std::max(speed, cOneKnot) : speed) / from.speed;
    return std::max(from.fuelFlow * ratio * ratio * ratio, std::min(from.fuelFlow, cIdleFlow));
}

double Interpolated(const Point_t& lower, const Point_t& upper, double speed) {
    const double share = (speed - lower.speed) / (upper.speed - lower.speed);
    return lower.fuelFlow * std::pow(upper.fuelFlow / lower.fuelFlow, share);
}

}  // namespace

Boat_t::Boat_t(const std::wstring& name) : Vehicle_t(name), mCruisingSpeed(cDefaultPoint.speed) {
    FuelCapacity(cDefaultCapacity);
    FuelFlowPoints({cDefaultPoint});
}

glo::SmartPtr_t<VehicleIntf_t> Boat_t::Clone() const {
    return new Boat_t(*this);
}

double Boat_t::CalculateFuelFlow(double speed) const {
    FuelFlowPoints_t points = FuelFlowPoints();
    std::erase_if(points, IsUnusable);
    if (points.empty()) {
        return Extrapolated(cDefaultPoint, speed);
    }
    const auto [exact, lower, upper] = Neighbours_t(points, speed);
    if (exact) {
        return exact->fuelFlow;
    }
    if (!lower || !upper) {
        return Extrapolated(upper ? points.front() : points.back(), speed);
    }
    return Interpolated(*lower, *upper, speed);
}

void Boat_t::Write(doc::Output_t& out) const {
    Vehicle_t::Write(out);
    out << mCruisingSpeed;
}

void Boat_t::Read(doc::Input_t& in) {
    Vehicle_t::Read(in);
    in >> mCruisingSpeed;
}

}  // namespace udb
