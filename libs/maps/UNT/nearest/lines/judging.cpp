/*
 * Judges one line against the wishes of a search and notes the result in the fields by which
 * candidates are ranked. Avoidance comes from the line and its link's road data, access from the
 * graph around the nearest point, and the name from the labels of the link and those chained to
 * it. Each part runs only as far as the options call for it, and the first that fails ends the
 * judging. `info` must already have its nearest point, because the access test makes a goal of it.
 */
#include "UNT/nearest/lines/judging.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "UNT/core/text/encoding.h"
#include "UNT/nearest/goals.h"
#include "UNT/nearest/restored.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/graph/link_types.h"
#include "UNT/road/links/link_records.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/names/road_names.h"

namespace unt {
namespace {

using Options_t = mdb_get_nrst_lines_options_type;

// Guards the index into surface_avoid: a surface class of 3 or more is treated as unknown.
constexpr std::size_t cSurfaces = 3;

// Values of `vehicle_type`.
constexpr std::uint8_t cOtherMotorVehicles[] = {vehicle::gcCar, vehicle::gcCarpool,
                                                vehicle::gcTruck, vehicle::gcLocalAccess,
                                                vehicle::gcMotorHome};
// The one kind for which an open way is also checked against the activities allowed on its link.
constexpr std::uint8_t cVehicleWithActivities = 10;

template <typename Levels>
bool Avoids(const Levels* levels, std::size_t index) {
    // No table means nothing is avoided, and any level other than gcAvoidStrongly counts as not
    // avoided.
    return levels && (*levels)[index] == avoidance::gcAvoidStrongly;
}

Status_t JudgeAvoidance(MDB_work_area_type& wa, const MDB_uline_type& line,
                        const Options_t& options, bool& avoided) {
    MDB_lnk_rte_info_ex_wa_t road;
    // Line class and tunnel are known from the line itself, so the link is read only for the other
    // wishes. A search without those never fails here for want of a link.
    if (options.vehicle_type || options.road_class_avoid || options.surface_avoid) {
        MDB_ulnk_hdr_type link;
        UNT_TRY(ReadLink(wa, line.net_ofs, link));
        UNT_TRY(MDB_get_lnk_rte_info_ex(wa, link, road));
    }
    const bool hasSurface = road.KnowsSurface() && road.SurfaceClass() < cSurfaces;
    avoided = (options.line_class_avoid &&
               Avoids(options.line_class_avoid, LinkTypeOf(line.shape.type))) ||
              (options.road_class_avoid &&
               Avoids(options.road_class_avoid, RoadCategoryOf(road, wa.nod_wa))) ||
              (hasSurface && Avoids(options.surface_avoid, road.SurfaceClass())) ||
              (line.IsTunnel() && options.tunnel_avoid &&
               *options.tunnel_avoid == avoidance::gcAvoidStrongly) ||
              (options.vehicle_type && HasMotor(*options.vehicle_type) && BarsThroughTraffic(road));
    return Status_t::Ok;
}

// Who may use a goal's road: in each direction one way out must be open to them.
class AccessTest_t {
public:
    AccessTest_t(MDB_work_area_type& wa, const MDB_rte_goal_type& goal, std::uint16_t lineType,
                 const _MDB_rte_link_activity_type& activity)
        : mWa(wa),
          mGoal(goal),
          mActivity(activity),
          mHasOneNode((goal.node_a == gcNone) != (goal.node_b == gcNone)),
          mIsWalkway(lineType == line_type::gcWalkway) {}

    // Both directions start as open, and each can only take that away. A direction the map can't
    // tell about (NotFound) changes nothing, so with both unknown the line counts as open. A goal
    // without any node has no ways out and ends as closed.
    Status_t Run(std::uint8_t& match) {
        MDB_rte_nod_wa_type map;
        UNT_TRY(MDB_open_rte_nod_work_area(mWa, map));
        for (const bool towardsB : {true, false}) {
            WaysOut_t ways;
            Status_t status = ways.Read(map, mGoal, towardsB);
            // With one node, a single way out can only be the goal's own link, so the road leads
            // nowhere else and the line is no candidate.
            if (status == Status_t::Ok && mHasOneNode && ways.All().size() == 1) {
                return Status_t::NotFound;
            }
            status = status == Status_t::Ok ? JudgeDirection(ways) : status;
            UNT_TRY(status == Status_t::NotFound ? Status_t::Ok : status);
        }
        match = mIsOpen           ? access_match::gcOpen
                : mIsOpenToOthers ? access_match::gcOpenToOthers
                                  : access_match::gcClosed;
        return Status_t::Ok;
    }

private:
    // NotFound when the map can't tell.
    Status_t JudgeDirection(const WaysOut_t& ways) {
        bool anyIsOpen = false, anyIsOpenToOthers = false;
        for (const MDB_adj_node_info_type& way : ways.All()) {
            bool isOpen = false;
            // An error or NotFound leaves before the members are touched, so a direction judged
            // halfway has no effect.
            UNT_TRY(JudgeWay(way, isOpen));
            anyIsOpen |= isOpen;
            // Asked only for vehicles with a motor; for others a road is either open or closed.
            anyIsOpenToOthers |= HasMotor(mActivity.vehicle_type) &&
                                 !IsClosedToAll(way, cOtherMotorVehicles, mWa.nod_wa);
        }
        mIsOpen &= anyIsOpen;
        mIsOpenToOthers &= anyIsOpenToOthers;
        return Status_t::Ok;
    }

    // The ways out of a walkway's only node say nothing of the walkway itself.
    Status_t JudgeWay(const MDB_adj_node_info_type& way, bool& isOpen) const {
        const std::uint8_t type = mActivity.vehicle_type, subtype = mActivity.vehicle_subtype;
        isOpen = !IsClosedToAll(way, {&type, 1}, mWa.nod_wa) &&
                 !(mIsWalkway && mHasOneNode && HasMotor(type));
        if (!isOpen || type != cVehicleWithActivities || subtype == vehicle::gcNoSubtype ||
            way.node == gcNone || !way.HasLink()) {
            return Status_t::Ok;
        }
        MDB_rte_link_activity_info_type activities;
        UNT_TRY(MDB_rte_get_link_activities(mWa, way.link_id, activities));
        const auto& counts = _MDB_rte_vehicle_subtype_count;
        // The table is flat, with the subtypes of each kind after those of the kinds before it. If
        // the earlier kinds have 12 in all, subtype 1 stands at 13. Without the check against the
        // count, a subtype out of range would read an entry of a later kind.
        isOpen = subtype < counts[type] &&
                 activities.allowed[std::accumulate(&counts[0], &counts[type], subtype)];
        return Status_t::Ok;
    }

    MDB_work_area_type& mWa;
    const MDB_rte_goal_type& mGoal;
    const _MDB_rte_link_activity_type mActivity;
    const bool mHasOneNode, mIsWalkway;
    bool mIsOpen = true, mIsOpenToOthers = true;
};

Status_t FillVehicleAccessMatchTypeForLinfo(MDB_work_area_type& wa, MDB_nrst_linfo_type& info,
                                            const _MDB_rte_link_activity_type& activity,
                                            std::uint16_t mode) {
    // Set first, so that a failure on the way leaves the line closed.
    info.access_match = access_match::gcClosed;
    const Restored_t restored(wa.cur_lvl);
    // Goals can be made only on the most detailed level. The caller's level has to be saved in the
    // line above before it is overwritten.
    wa.cur_lvl = wa.min_lvl;
    MDB_uline_type line;
    MDB_rte_goal_type goal;
    MDB_ulnk_hdr_type link;
    UNT_TRY(mdb_fill_goal_from_linfo(wa, nullptr, line, mode, info, goal, link));
    UNT_TRY(mdb_fill_goal_nodes_from_address_segment(wa, link, line, mode, goal));
    return AccessTest_t(wa, goal, info.line_type, activity).Run(info.access_match);
}

// The body of a name is what its abbreviated form keeps: MAIN of N MAIN ST.
Status_t LinkHasLabelBodyContainedWithinString(MDB_work_area_type& wa, std::uint32_t linkId,
                                               std::wstring_view street, bool& isContained) {
    using namespace lbl_option;
    MDB_ulnk_hdr_type link;
    Status_t status = ReadLink(wa, linkId, link);
    // One street may run under several links, so the labels of the whole chain are tried until one
    // fits; the end of the chain comes as NotFound.
    for (LinkChain_t chain; status == Status_t::Ok; status = chain.Next(wa, link)) {
        for (const auto& name : std::span(link.lbl).first(link.LabelCount())) {
            std::array<char, gcLabelBufferSize> body{};
            UNT_TRY(MDB_get_lbl_id_ex(wa, name.lbl_ref, body,
                                      gcRaw | gcAbbreviated | gcShieldAsIcon | gcSecondIconForm));
            // The body is looked for in the wanted street and not the other way round, so MAIN
            // fits 12 Main Street, whatever the case.
            if (ustrstr_ignorecase(street, Widened(TextIn(body), wa.code_page)) != street.npos) {
                isContained = true;
                return Status_t::Ok;
            }
        }
    }
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

// Nobody has an address on a road of controlled access.
Status_t FillAddressPreferenceForLinfo(MDB_work_area_type& wa, const MDB_uline_type& line,
                                       std::wstring_view street, MDB_nrst_linfo_type& info) {
    bool isContained = false;
    // Such a road is a mismatch straight away, without its labels being read.
    if (!line.HasControlledAccess()) {
        UNT_TRY(LinkHasLabelBodyContainedWithinString(wa, line.net_ofs, street, isContained));
    }
    info.name_mismatch = !isContained;
    return Status_t::Ok;
}

}  // namespace

Status_t JudgeLine(MDB_work_area_type& wa, const MDB_uline_type& line, std::uint16_t mode,
                   const Options_t& options, MDB_nrst_linfo_type& info) {
    // Runs first, so that a line without a needed link is dropped before a goal is built for it.
    UNT_TRY(JudgeAvoidance(wa, line, options, info.avoided));
    if (options.activity) {
        UNT_TRY(FillVehicleAccessMatchTypeForLinfo(wa, info, *options.activity, mode));
    }
    // Without a street name, name_mismatch is left as it came in.
    return options.street_name.empty()
               ? Status_t::Ok
               : FillAddressPreferenceForLinfo(wa, line, options.street_name, info);
}

}  // namespace unt
