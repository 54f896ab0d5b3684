#pragma once

#include <string>
#include <vector>

#include "GLO/pointer_containers.h"
#include "MAP/nearest/nearest.h"
#include "MAP/results/nearest_result.h"

namespace map {

using NearestResults_t = glo::PointerQueue_t<NearestResultIntf_t>;

// The part of a map view that searches the maps it shows.
class DisplayIntf_t {
public:
    virtual ~DisplayIntf_t() = default;

    // Appends what lies in the circle, as FindNear() does for the position.
    virtual void FindNear(const geo::Circle_t& circle, const geo::Position_t& position,
                          NearestResults_t& results) const = 0;
};

// Appends what a user wants to know of a place: the nearest 25 points, the crossing, addresses and
// lines, and the areas around it. The roads that meet at the crossing are not listed again, and of
// contour lines only the nearest is. The filters are those of GenerateNearestFilters().
void FindNear(const Nearest_t& nearest, const geo::Position_t& position, NearestResults_t& results,
              const mpl::Filter_t& areas, const mpl::Filter_t& lines, const mpl::Filter_t& points);
// Appends only the points and the areas that FindNear() would.
void FindInArea(const Nearest_t& nearest, const geo::Position_t& position,
                NearestResults_t& results, const mpl::Filter_t& areas, const mpl::Filter_t& points);

// What a view finds in a circle, sorted by kind. Lines and addresses are left out, and areas that
// only describe the map.
void NearestResultsForSearchArea(const geo::Circle_t& circle, const DisplayIntf_t& display,
                                 std::vector<glo::SmartPtr_t<MapAreaNearestResult_t>>& areas,
                                 std::vector<glo::SmartPtr_t<MapPointNearestResult_t>>& points);

// The city in the circle, as the thread's base map has it; empty without one.
std::wstring BaseMapCityName(const geo::Circle_t& circle);

}  // namespace map
