// The height of the ground.

#include <algorithm>
#include <limits>

#include "MPL/exception.h"
#include "MPL/filters.h"
#include "MPL/map/map.h"
#include "MPL/map/search_criteria.h"
#include "UNT/side/elevation/dem.h"

namespace mpl {
namespace {

constexpr double cUnitsPerMetre = 256;

std::uint8_t LevelWithBits(const unt::MDB_work_area_type& wa, std::uint8_t bits) {
    for (std::uint8_t level = wa.min_lvl; level <= wa.max_lvl; ++level) {
        if (wa.lvl_bits[level] == bits) {
            return level;
        }
    }
    // When no level has exactly these bits, the lowest level number of the map stands in.
    return wa.min_lvl;
}

struct Range_t {
    int low;
    int high;
};

// In the unit of the file.
std::optional<Range_t> RangeOfRasters(const unt::MDB_work_area_type& wa) {
    constexpr int cLowestValue = -32766;  // those below stand for "no data"
    std::optional<Range_t> whole;
    for (std::uint8_t level = wa.min_lvl; level <= wa.max_lvl; ++level) {
        const unt::MDB_dem_layer_info_t& layer = wa.dem_wa.layers[0][level];
        // A layer with both limits at 0 counts as one without values, so it does not pull the
        // range towards 0.
        if (!layer.HasRaster() || (layer.lowest == 0 && layer.highest == 0)) {
            continue;
        }
        // The limits are widened by near and then kept out of the "no data" values: a lowest of
        // -32760 with near 10 would give -32770 and becomes -32766.
        const int low = std::max(layer.lowest - layer.near, cLowestValue);
        const int high = std::max(layer.highest + layer.near, cLowestValue);
        whole = whole ? Range_t{std::min(whole->low, low), std::max(whole->high, high)}
                      : Range_t{low, high};
    }
    return whole;
}

}  // namespace

bool Map_t::HaveElevationData() const {
    constexpr std::uint16_t cSpotHeight = 0x63;
    SearchCriteria_t criteria(*this);
    criteria.LineTypes(AllContourLineFilter());
    criteria.PointTypes(Filter_t(Filter_t::Inclusive, FilterElement_t::Whole(cSpotHeight)));
    // Stops at the first level that has a contour line or a spot height. The criteria must be
    // moved to the level's resolution before the two questions, which take no arguments of their
    // own.
    return std::ranges::any_of(CountingLevels(), [&](std::uint8_t level) {
        criteria.Resolution(WorkArea().lvl_bits[level]);
        return HaveLineData() || HavePointData();
    });
}

void Map_t::InitializeDem(std::uint8_t resolution) const {
    if (!HaveDemData()) {
        return;
    }
    unt::MDB_work_area_type& wa = WorkArea();
    // The level that fits the resolution is tried first and level 0 second. A memory size of 0
    // means that a level can't serve, and the first one that can ends the search.
    for (const std::uint8_t level : {LevelWithBits(wa, resolution), std::uint8_t{0}}) {
        if (const std::uint32_t memory = MDB_dem_get_min_mem_size(wa, level); memory != 0) {
            std::uint32_t used = 0;
            MdbCheck(MDB_dem_init_read(wa, level, memory, used), Id());
            return;
        }
    }
    MDB_dem_clr_read(wa.dem_wa);  // no raster serves, so no elevation is found
}

double Map_t::GetDemElevation(const geo::Position_t& position) const {
    constexpr bool cInterpolate = true;
    constexpr std::int32_t cHighestNoDataCode = unt::gcNoElevation + 1;
    // Done for each position, since the map's resolution may have changed since the last call.
    InitializeDem(Resolution());
    std::int32_t elevation = unt::gcNoElevation;
    const unt::Status_t status =
        MDB_dem_get_pnt(WorkArea(), scposn_type::cvt(position), cInterpolate, elevation);
    // The two lowest codes both stand for no data, hence the strict comparison with the higher
    // one. The division is by a double and keeps fractions: 384 gives 1.5. Callers must test the
    // result with std::isnan, as NaN equals nothing, not even itself.
    return status == unt::Status_t::Ok && elevation > cHighestNoDataCode
               ? elevation / cUnitsPerMetre
               : std::numeric_limits<double>::quiet_NaN();
}

void Map_t::GetDemElevationRange(glo::Optional_t<int>& minimum, glo::Optional_t<int>& maximum,
                                 bool reset) const {
    if (reset) {
        minimum = maximum = std::nullopt;
    }
    // A map without a usable raster leaves the limits as they are at this point, so it does not
    // disturb a range gathered from other maps.
    const std::optional<Range_t> stored = RangeOfRasters(WorkArea());
    if (!stored) {
        return;
    }
    const int low = ElevationOf(WorkArea().dem_wa, stored->low);
    const int high = ElevationOf(WorkArea().dem_wa, stored->high);
    // Only a pair of known limits is widened; otherwise both are replaced. Known limits of 10 and
    // 50 with 5 and 30 from this map become 5 and 50.
    const bool widens = minimum.IsKnown() && maximum.IsKnown();
    minimum = widens ? std::min(minimum.GetValue(), low) : low;
    maximum = widens ? std::max(maximum.GetValue(), high) : high;
}

}  // namespace mpl
