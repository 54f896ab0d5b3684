/*
 * Looks for roads that touch a circle and that the vehicle may use, and keeps the highest road
 * class among them. Both public functions run the same search and differ in their filters and in
 * the class that is enough to stop. It goes over the inner square first and then the rest of the
 * circle's box, each time with every filter in turn over the maps. One work area serves the whole
 * search and is reopened when the map changes.
 */
#include "RTE/snapping/fuzzy_regions.h"

#include <algorithm>
#include <optional>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/estimates.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/opening/open.h"

namespace unt {
namespace {

// Each type becomes a filter of its own, tried over all the maps before the next. An early find of
// a high class therefore spares the search for the later ones.
constexpr std::uint16_t search_line_types[] = {1, 2, 3, 9, 8};
constexpr std::uint8_t cHighestMinorClass = 3;

// First the square inside the circle, where every road counts, and then the rest of its box.
enum class Pass_t { Inner, Outer };

void set_up_search_bounding_box(MDB_work_area_type& wa, const MDB_rte_shape_point_type& region,
                                Pass_t pass) {
    const MDB_bbox_type inner =
        MDB_calc_bbox_around_position(region.posn, HalfSideOfInnerSquare(region.radius));
    wa.srch_bbox =
        pass == Pass_t::Inner ? inner : MDB_calc_bbox_around_position(region.posn, region.radius);
    // The outer pass leaves out the square that the inner pass has covered, so that area isn't
    // searched twice.
    wa.skip_bbox = pass == Pass_t::Inner ? MDB_invalid_bbox : inner;
}

Status_t is_road_valid_and_in_fuzzy_region(MDB_work_area_type& wa, const MDB_uline_type& line,
                                           const MDB_rte_cfg_type& cfg,
                                           const MDB_rte_shape_point_type& region,
                                           MDB_lnk_rte_info_ex_wa_t& road, bool& isValid) {
    const std::vector<scposn_type>& points = line.shape.points;
    const auto meetsCircle = [&](const scposn_type& from, const scposn_type& to) {
        return MDB_do_circle_and_line_intersect(from, to, region.posn, region.radius);
    };
    isValid = false;
    // The box reaches beyond the circle at its corners, so being found is not enough: some segment
    // must meet the circle. This comes before the link is read, which spares reading roads that
    // don't count. A line without a link is refused here too, with status Ok.
    if (line.net_ofs == gcNone || std::ranges::adjacent_find(points, meetsCircle) == points.end()) {
        return Status_t::Ok;
    }
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, line.net_ofs, link));
    UNT_TRY(MDB_get_lnk_rte_info_ex(wa, link, road));
    // A road of a category to be avoided strongly counts as unusable, just like one that is closed
    // to the vehicle or bars through traffic.
    isValid = !BarsThroughTraffic(road) && IsOpenTo(cfg, road.lnk_class, wa.nod_wa) &&
              cfg.road_class_levels[RoadCategoryOf(road, wa.nod_wa)] != avoidance::gcAvoidStrongly;
    return Status_t::Ok;
}

// Looks at the valid roads until it has one of the class `enough` or above.
struct Search_t {
    // An empty optional compares as less than any value. Even with an `enough` of 0 the search
    // therefore goes on until a first valid road is found, and a road of class 0 will do.
    bool IsDone() const { return highest >= enough; }

    Status_t Run(std::span<const mpl::Filter_t> filters) {
        for (const Pass_t pass : {Pass_t::Inner, Pass_t::Outer}) {
            for (const mpl::Filter_t& filter : filters) {
                UNT_TRY(SearchMaps(pass, filter));
            }
        }
        return Status_t::Ok;
    }

    Status_t SearchMaps(Pass_t pass, const mpl::Filter_t& filter) {
        for (const MDB_rte_map_info_type& map : maps) {
            if (IsDone() || (skipBaseMaps && map.is_base_map)) {
                continue;
            }
            // The open map is kept from one filter and pass to the next, so a list with a single
            // map opens it once. A map without a host handle ends the search with Failure.
            if (!wa.IsOpen() || wa.map_id != map.info.map_id) {
                UNT_TRY(map.user_hndl ? MDB_open(wa, map.map_name, "", *map.user_hndl)
                                      : Status_t::Failure);
            }
            wa.cur_lvl = wa.min_lvl;
            wa.line_fltr = filter;
            set_up_search_bounding_box(wa, region, pass);
            const Status_t status = SearchOpenMap();
            // Running out of lines is the normal end of a map, so NotFound must not keep the other
            // maps from being searched.
            UNT_TRY(status == Status_t::NotFound ? Status_t::Ok : status);
        }
        return Status_t::Ok;
    }

    Status_t SearchOpenMap() {
        // The first call starts the walk and the later ones continue it. When the lines run out,
        // the NotFound of `step` leaves through `UNT_TRY`, so the loop's own condition ends it
        // only once enough is found.
        for (auto step = MDB_get_1st_line; !IsDone(); step = MDB_get_nxt_line) {
            MDB_lnk_rte_info_ex_wa_t road;
            bool isValid = false;
            UNT_TRY(step(wa, line, shape_mode::gcAllPoints, nullptr));
            UNT_TRY(is_road_valid_and_in_fuzzy_region(wa, line, cfg, region, road, isValid));
            if (isValid) {
                highest = std::max(highest.value_or(0), road.road_class);
            }
        }
        return Status_t::Ok;
    }

    std::span<const MDB_rte_map_info_type> maps;
    const MDB_rte_cfg_type& cfg;
    bool skipBaseMaps;
    MDB_uline_type& line;
    const MDB_rte_shape_point_type& region;
    std::uint8_t enough;
    std::optional<std::uint8_t> highest{};
    MDB_work_area_type wa{};
};

}  // namespace

Status_t mdb_est_max_rte_lvl_in_fuzzy_region(std::span<const MDB_rte_map_info_type> maps,
                                             const MDB_rte_cfg_type& cfg, bool skipBaseMaps,
                                             MDB_uline_type& line,
                                             const MDB_rte_shape_point_type& region,
                                             std::uint8_t& highestClass) {
    std::vector<mpl::Filter_t> filters;
    for (const std::uint16_t type : search_line_types) {
        filters.emplace_back(mpl::Filter_t::Inclusive, type, type);
    }
    // The initialisers follow the order of the members in `Search_t`. Class 4 is enough here:
    // after roads of class 2 and 4 the result is 4, even if a road of class 5 would come later.
    Search_t search{maps, cfg, skipBaseMaps, line, region, cHighestMinorClass + 1};
    const Status_t status = region.radius > 0 ? search.Run(filters) : Status_t::Ok;
    // Set after an error as well, to the highest class found until then. A region without a radius
    // gives class 0 and Ok, while the function below returns Failure for it.
    highestClass = search.highest.value_or(0);
    return status;
}

Status_t mdb_does_fuzzy_region_contain_roads(std::span<const MDB_rte_map_info_type> maps,
                                             const MDB_rte_cfg_type& cfg, bool skipBaseMaps,
                                             MDB_uline_type& line,
                                             const MDB_rte_shape_point_type& region, bool& found) {
    const mpl::Filter_t roads = RoadFilter();
    // With 0 as enough, the first valid road of any class ends the search.
    Search_t search{maps, cfg, skipBaseMaps, line, region, 0};
    const Status_t status = region.radius > 0 ? search.Run({&roads, 1}) : Status_t::Failure;
    found = search.highest.has_value();
    return status;
}

}  // namespace unt
