/*
 * Holds the steps that the searches have in common, from limiting a map query to naming, keying
 * and ranking what it finds. A MapSearch_t has to be set up before its map is queried, as the
 * query takes its circle and resolution from there.
 */
#pragma once

#include <algorithm>

#include "MAP/nearest/nearest.h"
#include "MPL/exception.h"
#include "MPL/map/search_criteria.h"
#include "UNT/core/lookup/map_id.h"
#include "base/resource.h"
#include "measurement/units.h"

// What the four searches share.
namespace map::impl {

inline constexpr base::string::TextTable_t Text("map");

// Searches one open map within a circle.
class MapSearch_t : public mpl::SearchCriteria_t {
public:
    MapSearch_t(const mpl::Map_t& map, const geo::Circle_t& circle, std::uint8_t resolution)
        : SearchCriteria_t(map) {
        Resolution(resolution);
        BoundingCircle(circle);
    }
};

inline std::wstring DepthText(double metres) {
    return measurement::Units().DepthConverter().AsString(metres, true, 1);
}
inline std::wstring HeightText(double metres, int decimals) {
    return measurement::Units().ElevationConverter().AsString(metres, true, decimals);
}

inline MDB_qmap_id_type MakeKey(std::uint8_t kind, const unt::MDB_bld_qmap_id_input_type& input) {
    MDB_qmap_id_type key;
    mpl::MdbCheck(MDB_bld_qmap_id(kind, key, input));
    return key;
}

// The first of the nearest; without any, an empty one.
template <typename Result>
Result NearestOf(const std::vector<Result>& found) {
    const auto nearest = std::ranges::min_element(found, {}, &Result::distance);
    // On a tie the earliest entry wins. For an empty list min_element returns the end, which must
    // not be dereferenced, so a default result stands in.
    return nearest != found.end() ? *nearest : Result();
}

}  // namespace map::impl
