#pragma once

namespace udb {
class Database_t;
class Route_t;
}  // namespace udb

namespace adv {

// Calculates the routes of an adventure anew when one of their waypoints has moved. That takes
// maps, so it comes from a library above.
class RouteCalculatorIntf_t {
public:
    virtual ~RouteCalculatorIntf_t() = default;
    // All legs of a route whose waypoints are in that database, which it may move onto roads. False
    // when it was given up. Meanwhile the adventure may be edited.
    virtual bool Recalculate(udb::Route_t& route, udb::Database_t& database) = 0;
};

// The calculator must live as long as it is in use. Without one, routes keep their legs.
void UseRouteCalculator(RouteCalculatorIntf_t* calculator);

}  // namespace adv
