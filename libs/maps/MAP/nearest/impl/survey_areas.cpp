#include "MAP/nearest/impl/survey_areas.h"

#include <algorithm>
#include <memory>

#include "GEO/region.h"
#include "MAP/types/filters.h"
#include "MPL/factory/map_caching.h"

namespace map::impl {
namespace {

constexpr auto cMaps = mpl::ContentCategory_t::Maps;
constexpr std::size_t cMostOpenMaps = 40;

// How near to the edge of its map an area ends when it may go on beyond, and how far beyond that is
// looked for, in semicircles.
constexpr std::int32_t cEdgeWidth = 2000;
constexpr std::int32_t cReach = 5000;

// 1 is north or east, -1 south or west, and 0 neither.
struct Side_t {
    int northward, eastward;
};
constexpr Side_t cSides[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {-1, 1}, {-1, -1}, {1, -1}};

// A strip along one side of a box, or a square at a corner. It lies between two distances from the
// edge, which count outwards.
geo::Box_t Strip(const geo::Box_t& box, Side_t side, std::int32_t inner, std::int32_t outer) {
    geo::Semicircle_t north = box.North(), east = box.East(), south = box.South(),
                      west = box.West();
    const auto moved = [](geo::Semicircle_t latitude, std::int32_t distance) {
        return std::clamp(latitude + distance, geo::gcMinLat, geo::gcMaxLat);
    };
    if (side.northward > 0) {
        south = moved(north, inner);
        north = moved(north, outer);
    } else if (side.northward < 0) {
        north = moved(south, -inner);
        south = moved(south, -outer);
    }
    if (side.eastward > 0) {
        west = geo::East(east, inner);
        east = geo::East(east, outer);
    } else if (side.eastward < 0) {
        east = geo::West(west, inner);
        west = geo::West(west, outer);
    }
    return {{north, east}, {south, west}};
}

bool ReachesEdge(const geo::Box_t& area, const geo::Box_t& map, Side_t side) {
    const auto reaches = [&](Side_t edge) {
        return area.Overlaps(Strip(map, edge, -cEdgeWidth, 0));
    };
    return (side.northward == 0 || reaches({side.northward, 0})) &&
           (side.eastward == 0 || reaches({0, side.eastward}));
}

// Where the map counts: in the clip area around the feature, or else everywhere.
geo::Box_t PieceOfMap(const Nearest_t::FeatureInfo_t& info, const geo::Box_t& area,
                      std::uint8_t resolution) {
    const mpl::Map_t& map = info.map.GetValue();
    mpl::SpatialAreaIndex_t clipAreas;
    if (info.clipRegion != unt::gcNone) {
        mpl::MapsDataFactory().LoadProductClipRegion(map.ProductId(), resolution, map, cMaps,
                                                     info.clipRegion, clipAreas);
    }
    const auto around = clipAreas.find(area);
    return around.empty() ? map.Extents() : mpl::ToBox(around.front()->second.bbox);
}

// Null for a region that is not installed, or damaged.
mpl::MapReference_t* OpenRegion(std::uint32_t region, std::uint8_t resolution,
                                mpl::MapCaching_t& cache) {
    try {
        return &mpl::UseRegion(cache, cMaps, region, resolution, true);
    } catch (const base::except::Exception_t&) {
        return nullptr;
    }
}

bool AddSibling(const Nearest_t::NearestArea_t& area, const geo::Box_t& box,
                std::uint8_t resolution, const mpl::Map_t& map, geo::Region_t& region) {
    const mpl::Filter_t sameType(mpl::Filter_t::Inclusive,
                                 mpl::FilterElement_t(area.area.type, area.area.subtype));
    for (const mpl::Area_t& sibling : map.FindAreas({resolution, box, sameType})) {
        if (AreaName(sibling, map) == area.name) {
            region += geo::Region_t(sibling.points);
            return true;
        }
    }
    return false;
}

// Adds what the first of the other maps there has of the same area. The boxes of regions are
// coarse, so that the area's own map may be among them.
void AddSibling(const Nearest_t::NearestArea_t& area, const geo::Box_t& box,
                std::uint8_t resolution, mpl::MapCaching_t& cache, geo::Region_t& region) {
    const geo::Position_t middle = box.Center();
    for (const std::uint32_t id : cache.MapFactory().FindRegions({middle, middle}, cMaps)) {
        mpl::MapReference_t* const neighbour = OpenRegion(id, resolution, cache);
        if (neighbour != nullptr && neighbour->MapId() != area.info.map.GetValue().Id() &&
            AddSibling(area, box, resolution, neighbour->Map(), region)) {
            return;
        }
    }
}

void Complete(Nearest_t::NearestArea_t& area, std::uint8_t resolution, mpl::MapCaching_t& cache) {
    const geo::Box_t box = mpl::ToBox(area.area.bbox);
    if (box.empty()) {
        return;
    }
    const geo::Box_t piece = PieceOfMap(area.info, box, resolution);
    geo::Region_t region(area.area.points);
    for (const Side_t side : cSides) {
        if (ReachesEdge(box, piece, side)) {
            AddSibling(area, Strip(box, side, 0, cReach), resolution, cache, region);
        }
    }
    if (const auto outlines = region.CreateMdbPolylineList(); !outlines.empty()) {
        area.area.points = outlines.front();
    }
}

}  // namespace

void CompleteSurveyAreas(std::vector<Nearest_t::NearestArea_t>& areas, std::uint8_t resolution) {
    std::unique_ptr<mpl::MapCaching_t> cache;  // made only for those who need it
    for (Nearest_t::NearestArea_t& area : areas) {
        if (PublicLandSurveyFilter().has(area.area.type, area.area.subtype)) {
            if (!cache) {
                cache = std::make_unique<mpl::MapCaching_t>(mpl::MapFactory(), cMostOpenMaps);
            }
            Complete(area, resolution, *cache);
        }
    }
}

}  // namespace map::impl
