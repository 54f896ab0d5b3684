/*
 * Hands the adventure code a calculator that regenerates a route through AutoRouter_t and reports
 * a cancelled calculation as false; other exceptions pass through.
 */
#include "ART/routers/adventure_routes.h"

#include "ADV/route_calculator.h"
#include "ART/exception.h"
#include "ART/routers/auto_router.h"

namespace art {

namespace {

class Calculator_t : public adv::RouteCalculatorIntf_t {
public:
    bool Recalculate(udb::Route_t& route, udb::Database_t& database) override {
        try {
            AutoRouter_t(route, mpl::MapFactory(), database).regenerate();
            return true;
        } catch (const RouteAborted_t&) {
            return false;
        }
    }
};

}  // namespace

void CalculateRoutesOfAdventures() {
    // Never destroyed, so the registered pointer stays good until the program ends.
    static auto& calculator = *new Calculator_t;
    adv::UseRouteCalculator(&calculator);
}

}  // namespace art
