/*
 * Collects what lies near a place on the map as a list of results, and names the city at a place
 * from the base map. FindNear adds points, a crossing, lines and areas in turn; the crossing is
 * looked for before the lines because it decides which roads are left out. FindInArea adds points
 * and areas only. NearestResultsForSearchArea sorts a display's results into areas and points by
 * their class, and BaseMapCityName takes the name of the first result of a search.
 */
#include "MAP/results/find_near.h"

#include <algorithm>
#include <limits>

#include "GEO/position.h"
#include "MAP/types/filters.h"
#include "MAP/types/kinds.h"
#include "MPL/exception.h"
#include "MPL/factory/map_factory.h"
#include "MPL/filters.h"
#include "WIN/system_info.h"

namespace map {
namespace {

using Line_t = Nearest_t::NearestLine_t;

constexpr std::size_t cMostPoints = 25;

// Driveways and small tracks say more than that they meet at the crossing.
bool IsNamedByCrossing(int kind) {
    // Relies on the order of the kinds: those from Interstate to Roundabout must stay together for
    // the range to hold.
    return MapLines_t::Interstate <= kind && kind <= MapLines_t::Roundabout &&
           kind != MapLines_t::Driveway;
}

bool IsContour(int kind) {
    return MapLines_t::MinorContour <= kind && kind <= MapLines_t::MajorContour;
}

bool IsDepthContour(int kind) {
    return (MapLines_t::MinorDepthContour <= kind && kind <= MapLines_t::MajorDepthContour) ||
           kind == MapLines_t::ChartDepthContour;
}

// The nearest of some lines; the first of equally near ones.
struct NearestOfKind_t {
    // Keeps a pointer to the offered line, so the list that it is in must outlive this object.
    void Offer(const Line_t& offered, const geo::Position_t& position) {
        const double itsDistance = geo::Distance(offered.position, position);
        if (itsDistance < distance) {
            distance = itsDistance;
            line = &offered;
        }
    }

    // Infinity lets the first line at a finite distance win.
    double distance = std::numeric_limits<double>::infinity();
    const Line_t* line = nullptr;
};

// Makes a result of the given class and hands its ownership to the list.
template <typename Result, typename... Arguments>
void Append(NearestResults_t& results, const Arguments&... arguments) {
    results.push(glo::AutoPtr<NearestResultIntf_t>(new Result(arguments...)));
}

void AppendLine(NearestResults_t& results, const Line_t& line) {
    const Nearest_t::FeatureInfo_t& info = line.info;
    Append<MapLineNearestResult_t>(results, info.map.GetValue(), line.name, line.line,
                                   line.position, line.height, line.depth, info.key);
}

void AppendPoints(const Nearest_t& nearest, const mpl::Filter_t& types, NearestResults_t& results) {
    auto points = nearest.NearestPointList(types, {}, cMostPoints);
    // Sorting has to come before the cut, or nearer points could be lost. Being stable, it leaves
    // equally near points in the order they were found.
    std::ranges::stable_sort(points, {}, &Nearest_t::NearestPoint_t::distance);
    // Of 30 points the nearest 25 stay. The minimum keeps a shorter list from being filled up with
    // empty points.
    points.resize(std::min(points.size(), cMostPoints));
    for (const auto& [name, distance, point, height, depth, info] : points) {
        Append<MapPointNearestResult_t>(results, info.map.GetValue(), name, point, height, depth,
                                        info.key);
    }
}

// Returns whether there is a crossing, which AppendLines needs to know.
bool AppendIntersection(const Nearest_t& nearest, NearestResults_t& results) {
    const Nearest_t::Intersection_t crossing = nearest.NearestIntersection();
    if (crossing.IsKnown()) {
        const Nearest_t::NearestIntersection_t& found = crossing.GetValue();
        Append<MapIntersectionNearestResult_t>(results, found.streets, found.position,
                                               found.info.key);
    }
    return crossing.IsKnown();
}

// Adds lines as they come, except for contours: of those only the nearest land contour and the
// nearest depth contour are added, after the other lines.
void AppendLines(const Nearest_t& nearest, const geo::Position_t& position,
                 const mpl::Filter_t& types, bool hasCrossing, NearestResults_t& results) {
    const std::vector<Line_t> lines = nearest.NearestLineList(true, types);
    NearestOfKind_t contour, depthContour;
    for (const Line_t& line : lines) {
        const int kind = MapLines().Lookup(line.info.type, line.info.subtype);
        // Comes before the test for an address, so a road that the crossing names does not turn up
        // as an address either.
        if (hasCrossing && IsNamedByCrossing(kind)) {
            continue;
        }
        if (line.IsAddress()) {
            Append<MapAddressNearestResult_t>(results, line.info.map.GetValue(), line.name,
                                              line.address.GetValue(), line.position,
                                              line.info.key);
        } else if (IsContour(kind)) {
            contour.Offer(line, position);
        } else if (!IsDepthContour(kind)) {
            // A depth contour whose depth is not known matches neither this branch nor the next,
            // and is left out.
            AppendLine(results, line);
        } else if (line.depth.IsKnown()) {
            depthContour.Offer(line, position);
        }
    }
    // The loop runs over copies, but their pointers lead into lines, which is still alive here.
    for (const NearestOfKind_t& nearestOfKind : {contour, depthContour}) {
        if (nearestOfKind.line != nullptr) {
            AppendLine(results, *nearestOfKind.line);
        }
    }
}

void AppendAreas(const Nearest_t& nearest, const geo::Position_t& position,
                 const mpl::Filter_t& types, NearestResults_t& results) {
    // The result gets the position that was asked about, as the list gives none for an area.
    for (const auto& [name, height, depth, info, area] : nearest.NearestAreaList(types)) {
        Append<MapAreaNearestResult_t>(results, info.map.GetValue(), name, area, position, height,
                                       depth, info.key);
    }
}

// Takes the result out as the class that it is, if it is that one.
template <typename Result>
Result* TakeAs(glo::AutoPtr<NearestResultIntf_t>& result) {
    // On a match the caller becomes the owner of the plain pointer. Without one the result stays
    // where it is, so another class can be tried.
    auto* const found = dynamic_cast<Result*>(result.Get());
    if (found != nullptr) {
        result.Release();
    }
    return found;
}

// The flags in baseMap choose whether areas or points are searched. The text in soughtKind is used
// for the log alone.
std::wstring NameOfFirst(const geo::Circle_t& circle, const Nearest_t::MapInfo_t& baseMap,
                         const wchar_t* soughtKind) {
    constexpr std::uint8_t cAllDetail = 32;
    try {
        NearestResults_t results;
        FindInArea({circle, {baseMap}, cAllDetail}, circle.centre, results, CityAreaFilter(),
                   mpl::CityPointFilter());
        return results.empty() ? L"" : results.pop()->Name();
    } catch (const mpl::MdbException_t&) {
        // A failed search ends like one that found nothing, with an empty name, so the caller can
        // go on to the next kind.
        win::Log(std::wstring(L"BaseMapCityName: MdbException thrown while trying to find ") +
                 soughtKind + L".");
        return {};
    }
}

}  // namespace

void FindNear(const Nearest_t& nearest, const geo::Position_t& position, NearestResults_t& results,
              const mpl::Filter_t& areas, const mpl::Filter_t& lines, const mpl::Filter_t& points) {
    AppendPoints(nearest, points, results);
    const bool hasCrossing = AppendIntersection(nearest, results);
    AppendLines(nearest, position, lines, hasCrossing, results);
    AppendAreas(nearest, position, areas, results);
}

void FindInArea(const Nearest_t& nearest, const geo::Position_t& position,
                NearestResults_t& results, const mpl::Filter_t& areas,
                const mpl::Filter_t& points) {
    AppendPoints(nearest, points, results);
    AppendAreas(nearest, position, areas, results);
}

// Adds to both lists without clearing them. Results of other classes are dropped.
void NearestResultsForSearchArea(const geo::Circle_t& circle, const DisplayIntf_t& display,
                                 std::vector<glo::SmartPtr_t<MapAreaNearestResult_t>>& areas,
                                 std::vector<glo::SmartPtr_t<MapPointNearestResult_t>>& points) {
    constexpr std::uint16_t cHighestAreaType = 142;
    NearestResults_t results;
    display.FindNear(circle, circle.centre, results);
    while (!results.empty()) {
        glo::AutoPtr<NearestResultIntf_t> result = results.pop();
        if (MapAreaNearestResult_t* area = TakeAs<MapAreaNearestResult_t>(result)) {
            // Owns the area before its type is checked, so one of type 143, which is not added, is
            // still released.
            const glo::SmartPtr_t<MapAreaNearestResult_t> shared(area);
            if (area->Type() <= cHighestAreaType) {
                areas.push_back(shared);
            }
        } else if (MapPointNearestResult_t* point = TakeAs<MapPointNearestResult_t>(result)) {
            points.push_back(point);
        }
    }
}

std::wstring BaseMapCityName(const geo::Circle_t& circle) {
    // One kind at a time, so that no other feature nearby names the city.
    const mpl::Map_t baseMap = mpl::MapFactory().BaseMap();
    // Areas come first. Points are searched only when this name is empty, be it for want of an
    // area, of a name, or because the search failed.
    const std::wstring ofArea =
        NameOfFirst(circle, {.map = baseMap, .lines = false, .points = false}, L"city area");
    return !ofArea.empty()
               ? ofArea
               : NameOfFirst(circle, {.map = baseMap, .areas = false, .lines = false}, L"area");
}

}  // namespace map
