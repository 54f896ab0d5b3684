/*
 * Finds the areas that hold a position, or those nearest to it, by walking the areas in the search
 * box of the work area. FindContaining hands out one area per call and passes on the status that
 * ended the walk, while Collect gathers several into slots and tells only how many. Both shrink
 * the search box to the position during the walk, except when Collect ranks by distance, and put
 * it back on return. The search for the clip polygon sets its own level, boxes and filter first
 * and then takes the same path through Collect.
 */
#include "UNT/nearest/areas.h"

#include <algorithm>
#include <vector>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/ranking.h"
#include "UNT/nearest/restored.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

constexpr std::uint32_t cFarAway = 0x7FFFFFFF;
constexpr std::uint16_t cBackground = 75, cExtendedBackground = 141;
constexpr std::uint8_t cExtendedBackgroundSubtype = 1;

// The defaults are what a caller sees in a slot that stayed free, since MDB_get_nrst_areas copies
// out all slots and not just those taken.
struct Hit_t {
    std::uint32_t ref = gcNone;
    std::uint32_t dist = cFarAway;
    MDB_aux_info_type aux{gcNoArea, {}};
};

// Whether the edge meets the ray that goes east from the position.
bool CrossesRay(const scposn_type& from, const scposn_type& to, const scposn_type& position) {
    // An end at the position's own latitude counts as north of it, so a corner on the ray isn't
    // counted twice where the line passes through. For latitude 4, the edge from 0 to 4 counts and
    // the next, from 4 to 10, doesn't. Level edges drop out here, which also keeps the divisor
    // below from being zero.
    if ((from.lat >= position.lat) == (to.lat >= position.lat)) {
        return false;
    }
    if ((from.lon >= position.lon) == (to.lon >= position.lon)) {
        return to.lon >= position.lon;
    }
    // The longitude of the edge at the position's latitude. For the position 9,7 (longitude first)
    // and the edge from 10,10 to 5,4 it is about 7.5, west of 9, so the edge doesn't count.
    return to.lon - MDB_scale_s32(to.lat - position.lat, from.lon - to.lon, from.lat - to.lat) >=
           position.lon;
}

bool Contains(const mdb_ual_type_tag& area, const scposn_type& position) {
    return MDB_pnt_in_polygon(area.points, area.bbox, position);
}

std::uint32_t DistanceTo(const mdb_ual_type_tag& area, const scposn_type& position,
                         std::int32_t cosLat) {
    std::uint32_t distance = Contains(area, position) ? 0 : cFarAway;
    // The index wraps round to join the last point to the first. Distance 0 ends the loop, as
    // nothing can be nearer. An area without points stays at cFarAway.
    for (std::size_t i = 0; i < area.points.size() && distance > 0; ++i) {
        const scposn_type& next = area.points[(i + 1) % area.points.size()];
        scposn_type nearest{};
        distance =
            std::min(distance, mdb_nearest_segpnt(area.points[i], next, position, nearest, cosLat));
    }
    return distance;
}

// So the walk reads only the regions and areas whose boxes hold the position.
bool ShrinkBoxTo(MDB_work_area_type& wa, const scposn_type& position) {
    // Has to be asked before the box is overwritten. The box shrinks even if the answer is no, so
    // callers must hold a Restored_t by then.
    const bool isInside = MDB_pnt_in_bbx(wa.srch_bbox, position);
    wa.srch_bbox = {position.lat, position.lon, position.lat, position.lon};
    return isInside;
}

Status_t FindContaining(MDB_work_area_type& wa, bool isFirst, const scposn_type& position,
                        mdb_ual_type_tag& area, std::uint16_t mode, MDB_aux_info_type* aux) {
    const Restored_t restored(wa.srch_bbox);
    if (!ShrinkBoxTo(wa, position)) {
        return Status_t::NotFound;
    }
    // The loop has no end of its own: it is left with an area that holds the position, or through
    // UNT_TRY with the status of the step that gave none.
    for (auto step = isFirst ? MDB_get_1st_area : MDB_get_nxt_area;; step = MDB_get_nxt_area) {
        if (!isFirst) {
            wa.IsCancelled();  // to show progress; this walk can't be cancelled
        }
        UNT_TRY(step(wa, area, mode, aux));
        if (Contains(area, position)) {
            return Status_t::Ok;
        }
    }
}

// Answers how many slots it filled.
std::size_t Collect(MDB_work_area_type& wa, const scposn_type& position, mdb_ual_type_tag& area,
                    std::uint16_t mode, std::span<Hit_t> hits) {
    const bool byDistance = (mode & gcByDistance) != 0;
    const Restored_t restored(wa.srch_bbox);
    if (!byDistance && !ShrinkBoxTo(wa, position)) {
        return 0;
    }
    const std::int32_t cosLat = CosOfLatitude(position.lat);
    std::size_t taken = 0;
    MDB_aux_info_type aux;
    // By distance, the whole box is walked, since a later area may be nearer than those in the
    // slots. Otherwise the walk stops as soon as the slots are full, before it reads another area
    // into `area`.
    for (auto step = MDB_get_1st_area; (byDistance || taken < hits.size()) && !wa.IsCancelled() &&
                                       step(wa, area, mode & ~gcByDistance, &aux) == Status_t::Ok;
         step = MDB_get_nxt_area) {
        if (byDistance || Contains(area, position)) {
            const std::uint32_t distance = byDistance ? DistanceTo(area, position, cosLat) : 0;
            InsertByDistance(hits, taken, {area.feature_ref, distance, aux});
        }
    }
    return taken;
}

}  // namespace

bool MDB_pnt_in_polygon(std::span<const scposn_type> points, const MDB_bbox_type& box,
                        const scposn_type& position) {
    // Moved so that its west edge is the westmost longitude, a polygon no longer wraps.
    const std::int32_t origin = box.east < box.west ? box.west - gcWestmost : 0;
    const auto moved = [=](const scposn_type& p) { return scposn_type{p.lat, p.lon - origin}; };
    bool isInside = false;
    // Each crossing flips the answer, so an odd number means inside. The first point pairs with
    // the last to close the ring; without points the loop doesn't run and the answer is false.
    for (std::size_t i = 0; i < points.size(); ++i) {
        const scposn_type& before = i > 0 ? points[i - 1] : points.back();
        isInside ^= CrossesRay(moved(before), moved(points[i]), moved(position));
    }
    return isInside;
}

Status_t MDB_get_1st_nrst_area(MDB_work_area_type& wa, const scposn_type& position,
                               mdb_ual_type_tag& area, std::uint16_t mode, MDB_aux_info_type* aux) {
    return FindContaining(wa, true, position, area, mode, aux);
}

Status_t MDB_get_nxt_nrst_area(MDB_work_area_type& wa, const scposn_type& position,
                               mdb_ual_type_tag& area, std::uint16_t mode, MDB_aux_info_type* aux) {
    return FindContaining(wa, false, position, area, mode, aux);
}

Status_t MDB_get_nrst_areas(MDB_work_area_type& wa, const scposn_type& position,
                            mdb_ual_type_tag& area, std::uint16_t mode,
                            std::span<std::uint32_t> ids, std::span<MDB_aux_info_type> aux) {
    std::vector<Hit_t> hits(ids.size());
    const std::size_t taken = Collect(wa, position, area, mode, hits);
    std::ranges::transform(hits, ids.begin(), &Hit_t::ref);
    std::ranges::transform(std::span(hits).first(std::min(hits.size(), aux.size())), aux.begin(),
                           &Hit_t::aux);
    return taken > 0 ? Status_t::Ok : Status_t::NotFound;
}

Status_t MDB_get_nrst_area(MDB_work_area_type& wa, const scposn_type& position,
                           mdb_ual_type_tag& area, std::uint16_t mode, MDB_aux_info_type* aux) {
    std::uint32_t id = gcNone;
    // With a single slot, Collect stops right at the first hit, which is how `area` still holds it
    // on return. A walk by distance would go on and overwrite it, so that flag is taken out.
    return MDB_get_nrst_areas(wa, position, area, mode & ~gcByDistance, {&id, 1},
                              {aux, aux ? 1u : 0u});
}

Status_t MDB_get_nrst_clip_poly(MDB_work_area_type& wa, const scposn_type& position,
                                mdb_ual_type_tag& area, std::uint16_t mode,
                                MDB_aux_info_type* aux) {
    const Restored_t restored(wa.cur_lvl, wa.srch_bbox, wa.skip_bbox, wa.area_fltr,
                              wa.bldg_hgt_fltr_on);
    MDB_set_rsltn(wa, wa.lvl_rsltn[wa.min_lvl], 0);
    // With the whole world as the box, the caller's own box can't rule the position out. Collect
    // then shrinks it to the position.
    wa.srch_bbox = gcWorldBox;
    wa.skip_bbox = MDB_invalid_bbox;
    wa.area_fltr = {mpl::Filter_t::Inclusive,
                    {mpl::FilterElement_t::Whole(cBackground),
                     {cExtendedBackground, cExtendedBackgroundSubtype}}};
    wa.bldg_hgt_fltr_on = false;
    return MDB_get_nrst_area(wa, position, area, mode, aux);
}

}  // namespace unt
