// The nearest points.

#include <algorithm>
#include <limits>
#include <utility>

#include "MAP/nearest/impl/results.h"
#include "MAP/types/kinds.h"
#include "UNT/tile/label_options.h"

namespace map {
namespace {

using impl::DepthText;
using impl::HeightText;
using impl::Text;
namespace lbl_option = unt::lbl_option;

// Keeps the case of the label, so "RED BUOY" stays as it is. With cAsTitle "THE INN" becomes "The
// Inn".
constexpr std::uint32_t cAsWritten =
    lbl_option::gcUserLanguage | lbl_option::gcGenericName | lbl_option::gcAbbreviated;
constexpr std::uint32_t cAsTitle = cAsWritten | lbl_option::gcTitleCase;

// Each round doubles the radius, so a crowded place is done after a few small searches. A radius
// of 2048 takes at most seven rounds: 46, 92, 184, 368, 736, 1472 and 2048.
constexpr std::uint32_t cFirstRing = 46;  // semicircles, half a metre
// NearestPoint keeps one point but asks for this many. The rounds go on until so many are found or
// the radius is used up, so a higher number costs searches.
constexpr std::uint16_t cMostForOne = 25;

// What kind of key a point gets.
constexpr struct {
    // Both ends belong to the range, and the first row that fits wins. The row for everything else
    // must therefore stay last.
    std::uint16_t first, last;
    std::uint8_t kind;
} cKeyKinds[] = {
    {0x01, 0x0D, 5},    {0x114, 0x114, 5},                      // cities
    {0x20, 0x27, 8},                                            // exits
    {0x12, 0x12, 20},   {0x29, 0x32, 20},  {0x10B, 0x111, 20},  // points of interest
    {0x1D, 0x1D, 32},                                           // tide stations
    {0x00, 0xFFFF, 18},
};

// The row is used without a check for the end, which relies on the last row taking whatever the
// others leave. Type 0x104, for example, falls between the ranges and gets 18.
MDB_qmap_id_type KeyOf(const mpl::Map_t& map, const mpl::Point_t& point) {
    const auto row = std::ranges::find_if(cKeyKinds, [&](const auto& types) {
        return types.first <= point.type && point.type <= types.last;
    });
    return impl::MakeKey(
        row->kind, unt::QmapFeature_t{
                       .map_id = map.Id(), .posn = point.posn, .feature_ref = point.feature_ref});
}

std::wstring LabelOf(const mpl::Map_t& map, const mpl::Point_t& point, int kind) {
    constexpr std::uint8_t cNamedByItsSecondPart = 1;
    switch (kind) {
        case MapPoints_t::Exit:
            return Text("IDS_MAP_35") + L' ' + map.GetLabel(point, cAsWritten);
        case MapPoints_t::Navaid:
        case MapPoints_t::Obstruction:
        case MapPoints_t::ChartLabel:
            return map.GetLabel(point, cAsWritten);
        case MapPoints_t::FishingSpot:
            return map.GetLabel(point, point.subtype == cNamedByItsSecondPart
                                           ? cAsWritten | lbl_option::gcSecondPart
                                           : cAsTitle);
        case MapPoints_t::FederalBlock:
            return Text("IDS_MAP_FED_MIN_BLK") + L" - " + map.GetLabel(point, cAsTitle);
        default:
            return map.GetLabel(point, cAsTitle);
    }
}

// Heights and depths are the names of some points, and a part of others'.
void AddMeasures(Nearest_t::NearestPoint_t& found, int kind) {
    // The names are bound by position, so a field added to NearestPoint_t breaks this line and a
    // reordering changes what the names mean. They refer to `found` itself, and only its name is
    // changed below.
    const auto& [name, distance, point, height, depth, info] = found;
    switch (kind) {
        case MapPoints_t::Sounding:
            found.name = depth.IsKnown() ? DepthText(depth.GetValue()) : Text("IDS_MAP_300");
            break;
        case MapPoints_t::SpotHeight:
            found.name = height.IsKnown() ? HeightText(height.GetValue(), 0) : Text("IDS_MAP_299");
            break;
        case MapPoints_t::ChartObstruction:
            // The height goes before the depth when both are known. With neither, the label stands
            // alone.
            if (height.IsKnown()) {
                found.name += L" - " + HeightText(height.GetValue(), 1);
            } else if (depth.IsKnown()) {
                found.name += L" - " + DepthText(depth.GetValue());
            }
            break;
        default:
            break;
    }
}

Nearest_t::NearestPoint_t Describe(const mpl::Map_t& map, const unt::MDB_nrst_pinfo_type& record) {
    Nearest_t::NearestPoint_t found;
    found.distance = record.dist;
    found.point = map.Point(record.pnt_ref);
    found.info = {.index = found.point.feature_ref,
                  .map = map,
                  .type = found.point.type,
                  .subtype = found.point.subtype,
                  .key = KeyOf(map, found.point)};

    const int kind = MapPoints().Lookup(found.point.type, found.point.subtype);
    found.name = LabelOf(map, found.point, kind);
    // The measures are read with the label's help, so the name must be set by now. AddMeasures
    // comes last because it may replace that name with the measure.
    found.depth = map.GetPointDepth(found.point, found.name);
    found.height = map.GetPointHeight(found.point, found.name);
    AddMeasures(found, kind);
    return found;
}

// Relies on the MapSearch_t that the caller holds: GetNrstPoints is given a centre but neither
// radius nor types. `most` limits each call, not the length of `found`.
void AppendPoints(const mpl::Map_t& map, const geo::Circle_t& circle, const std::wstring& name,
                  std::uint16_t most, std::vector<Nearest_t::NearestPoint_t>& found) {
    unt::MDB_upnt_type best;
    mpl::Map_t::PointResults_t records(most);
    if (!map.GetNrstPoints(circle.centre, best, records, name)) {
        return;
    }
    for (const unt::MDB_nrst_pinfo_type& record : records) {
        // Stopping here instead of skipping relies on the records coming nearest first, with the
        // unused ones, whose reference is 0, at the end.
        if (record.pnt_ref == 0 || record.dist > circle.radius.Semicircles()) {
            break;
        }
        found.push_back(Describe(map, record));
    }
}

}  // namespace

std::vector<Nearest_t::NearestPoint_t> Nearest_t::NearestPointList(const mpl::Filter_t& types,
                                                                   const std::wstring& name,
                                                                   std::uint16_t most) const {
    const std::uint32_t wholeRadius = mCircle.radius.Semicircles();
    // Keeps the doubling below from overflowing: `outer` is at most 2147483647, and twice that
    // still fits into 32 unsigned bits.
    base::Assert(wholeRadius <= std::numeric_limits<std::int32_t>::max());
    std::vector<NearestPoint_t> found;
    if (most == 0) {
        return found;
    }
    std::uint32_t inner = 0;
    std::uint32_t outer = std::min(wholeRadius, cFirstRing);
    // The list is not cut to `most`, since each map may add that many in each round. It is ordered
    // by round, then by map, and by distance only within a map.
    for (bool hadEnough = false;;) {
        for (const MapInfo_t& searched : mMaps) {
            if (searched.points && searched.map.IsOpen()) {
                // The search has to live until AppendPoints returns, because it holds the limits
                // of this ring.
                impl::MapSearch_t search(searched.map, {mCircle.centre, outer}, mResolution);
                if (inner != 0) {
                    // Leaves out what earlier rounds covered, or their points would be listed
                    // again.
                    search.ExclusionaryBoundingCircle(geo::Circle_t{mCircle.centre, inner});
                }
                search.PointTypes(types);
                AppendPoints(searched.map, mCircle, name, most, found);
            }
        }
        // The exchange yields the state of the round before, so one more ring is searched after
        // the first that had enough. A radius of 46 or less is done in one round.
        if (outer == wholeRadius || std::exchange(hadEnough, found.size() >= most)) {
            return found;
        }
        // The old outer edge becomes the inner one. With a radius of 100 the rings are 0 to 46, 46
        // to 92 and 92 to 100.
        inner = std::exchange(outer, std::min(2 * outer, wholeRadius));
    }
}

Nearest_t::NearestPoint_t Nearest_t::NearestPoint(const mpl::Filter_t& types,
                                                  const std::wstring& name) const {
    // The first in the list need not be the nearest: within a round, a later map can hold a closer
    // point.
    return impl::NearestOf(NearestPointList(types, name, cMostForOne));
}

}  // namespace map
