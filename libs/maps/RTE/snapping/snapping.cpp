/*
 * Finds the road on which a route starts or ends and fills in the goal from it. Candidates come
 * from the caller or from a search in growing circles, and roads with a preferred label may then
 * move forward among them. The first choice is made under all the rules of the start, and the
 * rules are dropped one after another only if no candidate passes. The search boxes and the level
 * of the caller's work area are put back at the end.
 */
#include "RTE/snapping/snapping.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "RTE/snapping/taking.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/restored.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Start_t = MDB_rte_start_info_type;
using Candidates_t = std::vector<MDB_nrst_linfo_type>;

constexpr std::size_t cCandidates = 4;
constexpr std::uint64_t cFirstRadius = 400 * gcMetre, cWideFirstRadius = 1000 * gcMetre;
constexpr std::uint64_t cGrowth = 5;
constexpr std::uint32_t cLabelBonus = 10 * gcMetre;
constexpr std::size_t cTunnelLevel = 3;  // among `surface_levels`

// The options of the search for a start, with what they point to. Not to be copied.
struct StartOptions_t : mdb_get_nrst_lines_options_type {
    // `activity` and `dsrd_id` point into this same object, so a copy would still refer to the
    // members of the first one. Other pointers lead into the start's configuration, which has to
    // outlive the options.
    Status_t Fill(MDB_work_area_type& wa, const Start_t& start) {
        const MDB_rte_cfg_type* const cfg = start.rte_cfg;
        if (MindsAccess(start)) {
            vehicle = {cfg->vehicle_type, cfg->vehicle_subtype};
            activity = &vehicle;
        }
        penalize_walkways =
            start.check_access && cfg && cfg->cfg_snap_relax && HasMotor(cfg->vehicle_type);
        street_name = start.street_name;
        prefer_addr_line = !street_name.empty();
        prefer_parking = start.dest_type == dest_type::gcPlace && !start.IsStart();
        FillAvoidances(start.dest_type, cfg);
        dsrd_id = start.link_ref ? &link : nullptr;
        return start.link_ref ? mdb_get_link_base_id(wa, start.link_ref->link_id, link.id)
                              : Status_t::Ok;
    }

    void FillAvoidances(std::uint8_t destType, const MDB_rte_cfg_type* cfg) {
        mdb_set_nrst_lines_tunnel_avoidance_from_dest_type(
            *this, destType, cfg ? &cfg->surface_levels[cTunnelLevel] : nullptr, tunnels);
        mdb_set_nrst_lines_feature_type_avoidance_from_dest_type(
            *this, destType, cfg ? &cfg->link_type_levels : nullptr, lineClasses);
        // Only this kind of destination takes the vehicle's own tables for road classes and
        // surfaces into the search.
        if (destType == dest_type::gcAsConfigured && cfg) {
            vehicle_type = &cfg->vehicle_type;
            road_class_avoid = &cfg->road_class_levels;
            surface_avoid = &cfg->surface_levels;
        }
    }

    _MDB_rte_link_activity_type vehicle;
    std::uint8_t tunnels = 0;
    LineClassLevels_t lineClasses{};
    mdb_dsrd_id_info_type link{mdb_dsrd_id_info_type::OfLink};
};

// Each round leaves out the square inside the circle of the round before. The corners of that
// round's box lie outside its circle: what it found there was refused, and must be found again.
Status_t SearchInGrowingCircles(MDB_work_area_type& wa, const Start_t& start, MDB_uline_type& line,
                                std::uint16_t mode, Candidates_t& candidates) {
    StartOptions_t options;
    UNT_TRY(options.Fill(wa, start));
    // Each round overwrites both boxes. This puts the caller's back on every way out, errors
    // included.
    const Restored_t restored(wa.srch_bbox, wa.skip_bbox);
    const bool isWide = options.prefer_addr_line || start.dest_type == dest_type::gcAsConfigured;
    const std::uint64_t widest = RadiusOf(start.max_dist);
    std::uint64_t radius = std::min(isWide ? cWideFirstRadius : cFirstRadius, widest);
    candidates.resize(cCandidates);
    // With a widest radius of 5 km and a first one of 400 m, the rounds use 400 m, 2 km and 5 km.
    // The radius is held at `widest`, so the test for equality below is sure to end the loop.
    for (std::uint32_t inner = 0;; radius = std::min(radius * cGrowth, widest)) {
        MDB_set_srch_bbox(wa, start.posn, radius, inner);
        Status_t status = mdb_get_nrst_lines_ex3(wa, start.posn, line, mode, candidates, options);
        // The corners of the box lie farther out than the radius. At 400 m a road found 500 m away
        // in a corner is no proof, as one 450 m due north lies outside the box. The next round
        // settles it.
        if (status == Status_t::Ok && candidates.front().dist > radius) {
            status = Status_t::NotFound;
        }
        if (status != Status_t::NotFound || radius == widest) {
            // Slots that were not filled keep the distance `gcNone`. Dropping them lets the
            // callers go by the size of the list.
            std::erase_if(candidates, [](const auto& slot) { return slot.dist == gcNone; });
            return status;
        }
        inner = HalfSideOfInnerSquare(radius);
    }
}

bool cmp_nrst_lines(const MDB_nrst_linfo_type& a, const MDB_nrst_linfo_type& b) {
    return a.dist < b.dist;
}

// Roads with the label count as nearer. Those that this brings to the position itself keep their
// order by the distances 1, 2, …; only they make the ranking give way to distance.
Status_t FavourLabel(MDB_work_area_type& wa, std::uint32_t label, Candidates_t& candidates) {
    std::uint32_t arrived = 0;
    for (MDB_nrst_linfo_type& candidate : candidates) {
        MDB_ulnk_hdr_type link;
        UNT_TRY(candidate.net_ofs != gcNone ? ReadLink(wa, candidate.net_ofs, link) : Status_t::Ok);
        if (std::ranges::count(link.lbl, label, &MDB_ulnk_hdr_type::Label_t::lbl_ref) > 0) {
            // The bonus is limited to the distance itself, as an unsigned subtraction would wrap.
            // Labelled roads at 4 m and 8 m both come to 0 and get the distances 1 and 2, while
            // one at 15 m keeps 5 m and counts as not arrived.
            candidate.dist -= std::min(candidate.dist, cLabelBonus);
            candidate.dist = candidate.dist <= arrived ? ++arrived : candidate.dist;
        }
    }
    if (arrived > 0) {
        // A stable sort leaves candidates at equal distances in the order of their ranking.
        // Without an arrival the distances change but the order does not.
        std::ranges::stable_sort(candidates, cmp_nrst_lines);
    }
    return Status_t::Ok;
}

Status_t FindCandidates(MDB_work_area_type& wa, const Start_t& start, MDB_uline_type& line,
                        std::uint16_t mode, Candidates_t& candidates) {
    // A road given by the caller is the only candidate, without a search and without regard to the
    // label.
    if (start.given_linfo) {
        candidates = {*start.given_linfo};
        return Status_t::Ok;
    }
    UNT_TRY(SearchInGrowingCircles(wa, start, line, mode, candidates));
    const bool hasLabel = start.pref_label != 0 && start.pref_label != gcNone;
    return hasLabel && candidates.size() > 1 ? FavourLabel(wa, start.pref_label, candidates)
                                             : Status_t::Ok;
}

}  // namespace

Status_t MDB_get_nrst_nodes(MDB_work_area_type& wa, const MDB_rte_start_info_type& start,
                            MDB_uline_type& line, std::uint16_t mode, MDB_nrst_linfo_type& nearest,
                            MDB_rte_goal_type& goal) {
    const Restored_t restored(wa.cur_lvl);
    wa.cur_lvl = wa.min_lvl;
    Candidates_t candidates;
    UNT_TRY(FindCandidates(wa, start, line, mode, candidates));

    // A copy, because the rules are switched off in it while the caller's start must stay as it
    // is.
    Start_t rules = start;
    Status_t status = nrst_lines_filter_take_one(wa, rules, line, mode, candidates, goal, nearest);
    for (bool* rule : {&rules.check_access, &rules.use_heading}) {
        // Rules stay off once dropped. With both set there are up to three tries: with both, with
        // the heading only, and with neither. The exchange skips a rule that was not set, since a
        // try without it would repeat the last one. Errors other than NotFound end the tries.
        if (status == Status_t::NotFound && std::exchange(*rule, false)) {
            status = nrst_lines_filter_take_one(wa, rules, line, mode, candidates, goal, nearest);
        }
    }
    UNT_TRY(status);
    goal.snap_dist = nearest.dist;
    return Status_t::Ok;
}

}  // namespace unt
