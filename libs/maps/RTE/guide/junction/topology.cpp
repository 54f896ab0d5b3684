/*
 * Counts what surrounds a route at one node: how many branches there are, how they lie to the
 * route and to straight on, which of them compete with it, and what the restrictions that it
 * follows say. The node's adjacencies are loaded into the work area, and a survey goes over them
 * in a fixed order: it finds the two branches of the route, heeds restrictions, parts equal
 * bearings and then counts. Later steps use what earlier ones left, such as bans and the bearing
 * of straight on. Angles are bytes of 1/256 of a circle, clockwise, and their differences wrap
 * around.
 */
#include "RTE/guide/junction/topology.h"

#include <algorithm>
#include <array>

#include "RTE/graph/access.h"
#include "RTE/guide/landmarks.h"
#include "RTE/restrictions/in_force.h"
#include "UNT/nearest/goals.h"
#include "UNT/nearest/road_rules.h"

namespace unt::guide {

namespace {

// Deviations. Between the second and the third a branch goes off at about a right angle.
constexpr int gcNearlyStraight = 16, gcNear = 48, gcAhead = 80;
constexpr std::size_t gcMostLandmarks = 10;

// A branch of a node, as one of a divided road that ends at another.
struct Crossing_t {
    bool qualifies = false;
    bool is_reference_plain = true;  // that branch is not itself the connector
    // An index into the list that was examined, of use only if `qualifies` is set.
    std::size_t connector = 0;       // the branch that joins the two carriageways
};

// Looks for a branch to come by, two that go off crosswise and a connector. `reference` must be an
// element of `adjs`, not a copy, as it is recognized by its address.
Crossing_t is_qualified_for_doubly_digitized_t_junc(rte_maneuver_wa_type& mwa, std::uint32_t node,
                                                    Adjs_t adjs, const Adj_t& reference) {
    constexpr int cNearlyBack = 112;
    Crossing_t crossing;
    bool found = false, hasTwin = false;
    int perpendicular = 0;
    for (const Adj_t& adj : adjs) {
        std::uint8_t isConnector = 0;
        if (get_guidance_seg(*mwa.tile, node, adj.node, adj.link_id, gcConnector, isConnector) !=
            Status_t::Ok) {
            // Such a branch adds nothing to the shape but still counts in the size of the list,
            // which is compared below.
            continue;
        }
        // Seen when coming from `reference`: 0 is straight on and 128 leads back along it.
        const int off = Deviation(adj.heading - Reversed(reference.heading));
        const bool isOpen = MayEnter(mwa.cfg, adj);
        if (&adj == &reference) {
            if (isConnector) {
                crossing.is_reference_plain = false;
                crossing.connector = &adj - adjs.data();
                found = true;
            }
        } else if ((isOpen || adj.IsMarked()) && Within(off, gcNear + 1, gcAhead)) {
            ++perpendicular;
        } else if (adj.IsMarked() && off >= cNearlyBack) {
            // A marked branch that leads back nearly along the reference is its twin, provided the
            // reference is marked too. It allows for one arm more.
            hasTwin |= reference.IsMarked();
        } else if (off <= gcNearlyStraight && isOpen && isConnector) {
            // Two connectors straight on cancel each other, so a node where it is unclear which
            // one counts does not qualify.
            found = !found;
            crossing.connector = found ? &adj - adjs.data() : crossing.connector;
        }
    }

    // The four are the reference, the two crosswise branches and the connector. Three remain if
    // the reference is the connector itself.
    const std::size_t arms = crossing.is_reference_plain ? 4 : 3;
    crossing.qualifies = perpendicular == 2 && found &&
                         (adjs.size() == arms || (hasTwin && adjs.size() == arms + 1));
    return crossing;
}

bool NothingGoesOn(Adjs_t adjs, const Adj_t& back) {
    // `back` needs no exception, since it is 128 off itself.
    return std::ranges::all_of(adjs, [&](const Adj_t& adj) {
        return Deviation(adj.heading - Reversed(back.heading)) > gcNear;
    });
}

// Follows a restriction of four nodes or more along the route, which may have skipped nodes.
Status_t FollowFurther(const MDB_rte_nod_wa_type& map, const RouteEditor_t& route, std::size_t i,
                       const MDB_rte_restriction_type& rule, bool& follows) {
    // The caller has matched the first three nodes, so route[i] stands at restr_nodes[1].
    // restr_links[g] joins the nodes g and g + 1. The last node of the rule is not looked up in
    // the route; the link to it and its direction are enough.
    follows = false;
    for (std::size_t g = 1; g + 1 < rule.restr_node_cnt;) {
        if (route[i].link_id != rule.restr_links[g]) {
            return Status_t::Ok;
        }
        Adj_t adj;
        const Status_t status = RTE_get_node_adjacency(
            map, rule.restr_nodes[g], rule.restr_nodes[g + 1], rule.restr_links[g], false, adj);
        // A link of the rule that its own node lacks is an error of the data, not a route that
        // goes elsewhere.
        UNT_TRY(status == Status_t::NotFound ? Status_t::Failure : status);
        ++g;
        // A route that ends before the rule does not follow it. Leaving here also keeps route[i +
        // 1] below within the route.
        if (adj.Direction() != DirectionOf(route[i]) ||
            (route.IsLast(i) && g + 1 != rule.restr_node_cnt)) {
            return Status_t::Ok;
        }
        // A node may be missing from the route where the link stays the same, so `g` then moves on
        // alone. With links 7, 7 and 9 the node between the two 7s may be missing. The one before
        // the 9 may not: the loop ends with `i` unmoved, and the next round finds 7 where it wants
        // 9.
        for (; g + 1 < rule.restr_node_cnt; ++g) {
            if (route[i + 1].node_id == rule.restr_nodes[g]) {
                ++i;
                break;
            }
            if (rule.restr_links[g - 1] != rule.restr_links[g]) {
                break;
            }
        }
    }

    follows = true;
    return Status_t::Ok;
}

// Works out one topology, on a copy of the node's adjacencies.
class Survey_t {
public:
    Survey_t(rte_maneuver_wa_type& mwa, const Passage_t& passage, rte_topology_type& topology,
             Annotations_t& notes)
        : mWa(mwa),
          mPassage(passage),
          mOut(topology),
          mNotes(notes),
          mRoom(AllAdjs(mwa)),
          mAdjs(mRoom) {}

    Status_t Run() {
        find_maneuver_adj_indices();
        if (!IsTrail(mBack) && !IsTrail(mOnward)) {
            // Taking trails out shortens the list and may move the branches in it, so both
            // pointers must be found again. If the route itself uses a trail here, the list stays
            // whole.
            std::uint8_t count = mAdjs.size();
            rte_remove_inaccessible_trails(mWa.cfg.vehicle_type, mAdjs, count);
            mAdjs = mAdjs.first(count);
            find_maneuver_adj_indices();
        }

        mOut.adjacency_count = mAdjs.size();
        if (mPassage.arriving.kind != link_kind::gcPlain) {
            UNT_TRY(ForEachLinkRestriction(
                mWa.map, &mWa.search, mWa.site, MDB_rte_restr_type_mask_all,
                [&](const MDB_rte_restriction_type& rule) { return Heed(rule); }));
        }

        // Must come before `mAhead` and the counts, which rest on the headings. These change in
        // place, so mBack and mOnward remain valid.
        UNT_TRY(SeparateEqualBearings());
        // Without the onward branch there is nothing to measure from. That is no error, and the
        // counts that follow keep their defaults.
        if (mOnward == nullptr) {
            return Status_t::Ok;
        }
        // If the branch by which one came is not found, straight on is worked back from the turn:
        // a route that leaves at 100 after a turn of 64 was heading for 36.
        mAhead = mBack != nullptr ? Reversed(mBack->heading) : mOnward->heading - mPassage.turn;
        Crossing_t crossing;
        // PreviousNode() is gcNone whenever mBack is null, so the pointer can be followed here.
        if (mPassage.natural_guidance && PreviousNode() != gcNone) {
            crossing = is_qualified_for_doubly_digitized_t_junc(mWa, mPassage.node, mAdjs, *mBack);
        }
        CountBranches(crossing.qualifies);
        UNT_TRY(CountOthers());
        // Has to follow CountOthers, because it looks at wider angles only if no competitor was
        // found there.
        UNT_TRY(CheckRampFork());
        mOut.is_t_junction = crossing.qualifies && IsTJunction(crossing);
        return Status_t::Ok;
    }

private:
    struct TopologySegment {
        std::uint32_t link, node;

        static TopologySegment CreateFromAdjacentNode(const Adj_t& adj) {
            return {adj.link_id, adj.node};
        }
        friend bool operator==(const TopologySegment&, const TopologySegment&) = default;
    };

    static bool IsTrail(const Adj_t* adj) {
        return adj != nullptr && adj->LinkType() == link_type::gcTrail;
    }
    std::uint32_t PreviousNode() const { return mBack != nullptr ? mBack->node : gcNone; }
    // The counting uses two measures: this one starts from straight on, OffRoute from the branch
    // that the route takes.
    int OffStraight(const Adj_t& adj) const { return Deviation(adj.heading - mAhead); }
    bool IsToRight(const Adj_t& adj) const {
        return static_cast<std::uint8_t>(adj.heading - mAhead) < 128;
    }
    int OffRoute(const Adj_t& adj) const { return Deviation(adj.heading - mOnward->heading); }
    bool IsOther(const Adj_t& adj) const {
        return &adj != mBack && &adj != mOnward && MayEnter(mWa.cfg, adj);
    }

    void find_maneuver_adj_indices() {
        mBack = FindAdjacency(mAdjs, mPassage.arriving.link_id, !mPassage.arriving.direction);
        mOnward = FindAdjacency(mAdjs, mPassage.leaving.link_id, mPassage.leaving.direction);
        mOut.arriving_found = mBack != nullptr;
        // Copies, so they outlast the survey, while the pointers do not.
        mOut.arriving_branch = mBack != nullptr ? *mBack : Adj_t();
        mOut.leaving_branch = mOnward != nullptr ? *mOnward : Adj_t();
    }

    Status_t Heed(const MDB_rte_restriction_type& rule) {
        constexpr std::uint16_t cAccessClasses = 0x1FFF;
        const MDB_rte_cfg_type& cfg = mWa.cfg;
        // Without a route or a date, or if the configuration wants restrictions undated, a timed
        // one is heeded as if it were in force.
        if (mPassage.route != nullptr && rule.IsTimed() && cfg.depart_date != nullptr &&
            !cfg.undated_restrictions) {
            std::uint32_t pos = rule.restr_dtm_pos;
            bool inForce = false;
            UNT_TRY(rte_restriction_check_date_time_mods(&mWa.search, mWa.map, DepartureOf(cfg),
                                                         mWa.site.node.posn, pos, false, inForce));
            if (!inForce) {
                return Status_t::Ok;
            }
        }

        if (rule.restr_type == restr_type::gcAccess) {
            // The classes that the flags leave out, cut to thirteen bits. CountCompetitor adds
            // them to the branch's own before it asks for a carpool lane.
            mShutOut = ~rule.restr_flags & cAccessClasses;
        } else if (IsLaneType(rule, restr_type::gcLaneStretch, restr_type::gcGuidanceValue)) {
            mNotes.lanes.matched |= HasArrivingStretch(rule);
        } else if (mPassage.route != nullptr) {
            bool follows = false;
            std::uint32_t further = 0;
            UNT_TRY(route_follows_restriction(mWa.map, mPassage, PreviousNode(),
                                              mOnward != nullptr ? mOnward->node : gcNone, rule,
                                              follows, further));
            if (follows) {
                HeedFollowed(rule, further);
            } else if (rule.restr_type == restr_type::gcBannedMove && rule.restr_node_cnt == 3 &&
                       IsArrivingStretch(rule, 0, 1)) {
                // A ban on some other way out of the arriving link. CountOthers uses these to tell
                // whether all other branches are banned; bans over more than three nodes are
                // passed over.
                mBanned.push_back({rule.restr_links[1], rule.restr_nodes[2]});
            }
        }

        return Status_t::Ok;
    }

    bool IsLaneType(const MDB_rte_restriction_type& rule, std::uint8_t ofFlavour0,
                    std::uint8_t ofFlavour1) const {
        return mWa.cfg.lane_flavour <= 1 &&
               rule.restr_type == (mWa.cfg.lane_flavour == 0 ? ofFlavour0 : ofFlavour1);
    }

    bool IsArrivingStretch(const MDB_rte_restriction_type& rule, std::size_t from,
                           std::size_t to) const {
        // restr_links[k] joins the nodes k and k + 1, so the smaller of both indices names the
        // link in either direction.
        return rule.restr_nodes[from] == PreviousNode() && rule.restr_nodes[to] == mPassage.node &&
               rule.restr_links[std::min(from, to)] == mPassage.arriving.link_id;
    }

    bool HasArrivingStretch(const MDB_rte_restriction_type& rule) const {
        // Written with k + 1 so that a count of 0 or 1 ends the loop at once.
        for (std::size_t k = 0; k + 1 < rule.restr_node_cnt; ++k) {
            if (IsArrivingStretch(rule, k, k + 1) ||
                (rule.IsBothWays() && IsArrivingStretch(rule, k + 1, k))) {
                return true;
            }
        }

        return false;
    }

    void HeedFollowed(const MDB_rte_restriction_type& rule, std::uint32_t further) {
        switch (rule.restr_type) {
            case restr_type::gcTollBooth:
                mOut.toll_booth |= Bit(rule.restr_subtype, 0);
                break;
            case restr_type::gcForcedManeuver:
                // A subtype of 0 forces a maneuver only if the configuration says so.
                mOut.forced |= rule.restr_subtype != 0 || mWa.cfg.plain_forced;
                break;
            case restr_type::gcNoManeuver:
                mOut.suppressed = true;
                break;
            case restr_type::gcManeuverSpan:
                NoteSpan(Bits(rule.restr_subtype, 4, 6), further);
                break;
            case restr_type::gcTrafficControl:
                NoteSign(rule.ControlKind());
                break;
            case restr_type::gcGuidanceCue:
                NoteLandmark(rule, further);
                break;
            default:
                if (IsLaneType(rule, restr_type::gcLaneConnections, restr_type::gcGuidanceLanes)) {
                    mNotes.lanes = {true, further};
                }
        }
    }

    void NoteSpan(std::uint8_t code, std::uint32_t further) {
        // The first span with a code that fits wins, and later ones at this node are ignored. For
        // a rule of five nodes `further` is 2, so a span from index 5 gets 7 as its end.
        if (mWa.cfg.HeedsManeuverSpans() && !mOut.span &&
            (code < BeforeBorder || Within(code, KeepLeft, TollBooth))) {
            mOut.span = true;
            mOut.span_code = code;
            mOut.span_end = mPassage.index + further;
        }
    }

    void NoteSign(std::uint8_t signClass) {
        constexpr std::uint8_t cStopClass = 20, cYieldClass = 42, cStopFeature = 2,
                               cYieldFeature = 3;
        // The first stop or yield sign wins. Class 20 gives feature 2 and class 42 gives 3; any
        // other leaves 0, so that a later sign can still be noted.
        if ((mWa.search.ext_info_on || mWa.cfg.natural_guidance) && mNotes.junction_feature == 0) {
            mNotes.junction_feature = signClass == cStopClass    ? cStopFeature
                                      : signClass == cYieldClass ? cYieldFeature
                                                                 : 0;
        }
    }

    // One that can't be spoken of in the user's language is passed over.
    void NoteLandmark(const MDB_rte_restriction_type& rule, std::uint32_t further) {
        std::uint8_t language = 0;
        MDB_rte_natural_guidance_preposition_type preposition;
        // The order matters, as the language must be read before the preposition is looked up in
        // it. Only the success of that lookup counts; the preposition itself is not kept.
        if (mPassage.natural_guidance && mNotes.landmarks.size() < gcMostLandmarks &&
            MDB_get_language(*mWa.tile->user_hndl, language) == Status_t::Ok &&
            mdb_rte_get_natural_guidance_preposition(*mWa.tile, rule.PrepositionNumber(), language,
                                                     preposition) == Status_t::Ok) {
            mNotes.landmarks.push_back({{rule.restr_ofs, mPassage.node, rule.LandmarkDistance(),
                                         LandmarkFlagsOf(rule), LandmarkTypeOf(rule), true},
                                        further});
        }
    }

    Status_t BearingToFarNode(const Adj_t& adj, std::uint8_t& bearing) const {
        // Stays the answer for a branch without a far node. Otherwise it is the direct line from
        // this node to the far one, whatever way the link sets out.
        bearing = adj.heading;
        if (adj.node != gcNone) {
            MDB_rte_node_block_type block;
            MDB_rte_node_info_type far{.node_id = adj.node};
            UNT_TRY(rte_get_node_info_ex(mWa.map, block, far, &mWa.search));
            bearing = mdb_rte_calc_seg_angle(mWa.site.node.posn, far.posn);
        }

        return Status_t::Ok;
    }

    // Of the first two branches that set out alike, one is moved to the side to which it leads.
    Status_t SeparateEqualBearings() {
        for (auto first = mAdjs.begin(); first != mAdjs.end(); ++first) {
            const auto second =
                std::ranges::find(first + 1, mAdjs.end(), first->heading, &Adj_t::heading);
            if (second != mAdjs.end()) {
                std::uint8_t a = 0, b = 0;
                UNT_TRY(BearingToFarNode(*first, a));
                UNT_TRY(BearingToFarNode(*second, b));
                // Equal bearings would put a branch neither left nor right of the other. With far
                // nodes at 70 and 60 the difference is 10 and the first moves by +1; at 60 and 70
                // it wraps to 246 and gives -1. If these are equal too, nothing moves.
                first->heading += a == b ? 0 : static_cast<std::uint8_t>(a - b) < 128 ? 1 : -1;
                break;
            }
        }

        return Status_t::Ok;
    }

    void CountBranches(bool countMarked) {
        const Adj_t* straightest = nullptr;
        // A branch at exactly 128 leads straight back and so can't become the straightest.
        int least = 128;
        for (const Adj_t& adj : mAdjs) {
            if (&adj == mBack) {
                continue;
            }
            const bool isOpen = MayEnter(mWa.cfg, adj);
            const int off = OffStraight(adj);
            // Includes branches that may not be entered, unlike enterable_count.
            ++mOut.branch_count;
            mOut.enterable_count += isOpen;
            mOut.ahead_count += isOpen && off <= gcAhead;
            if (isOpen || (countMarked && adj.IsMarked())) {
                // A branch that goes exactly straight on is at 0 and counts as neither near nor
                // wide, but it is in ahead_count if it is open.
                mOut.ahead_near_count += Within(off, 1, gcNear);
                mOut.ahead_wide_count += Within(off, gcNear + 1, gcAhead);
            }

            if (isOpen && off < least) {
                straightest = &adj;
                least = off;
                mOut.tie_count = 0;
            } else if (isOpen && off == least && straightest != nullptr) {
                // Among equals the route's own branch is preferred, whatever its place in the
                // list, so that the route counts as straightest.
                straightest = &adj == mOnward ? &adj : straightest;
                ++mOut.tie_count;
            }
        }

        if (straightest != nullptr) {
            // With the straightest at 64, a route at 70 gives 6 and lies right of it, and one at
            // 58 wraps to 250 and lies left. From 32 to 224 the route is not near it, and all
            // three flags stay false.
            const std::uint8_t beside = mOnward->heading - straightest->heading;
            mOut.has_alternative = true;
            mOut.straightest_branch = *straightest;
            mOut.route_is_straightest = beside == 0;
            mOut.route_right_of_straightest = Within(beside, 1, 31);
            mOut.route_left_of_straightest = Within(beside, 225, 255);
        }
    }

    Status_t CountOthers() {
        const Link_t& leaving = mPassage.leaving;
        const bool leavesRoundabout = mPassage.arriving.IsRoundabout() && !leaving.IsRoundabout();
        // How far from the route a branch may lie and still compete: 45° for roads, 67.5° for
        // ramps. Out of a roundabout it is nearly all around, so that the ring's continuation is
        // counted, by which the side of the exit is told.
        const int window = leavesRoundabout ? 128 : leaving.IsRamp() ? gcNear : 32;
        // The other branches can only clear these two, so both also hold at a node where there is
        // no other branch to enter.
        mOut.no_other_entry = mOut.others_restricted = true;
        mOut.ramp_fork = leaving.IsRamp();
        mOut.ramp_fork_count = leaving.IsRamp();
        for (const Adj_t& adj : mAdjs) {
            if (!IsOther(adj)) {
                continue;
            }
            mOut.no_other_entry = false;
            mOut.others_restricted &=
                std::ranges::count(mBanned, TopologySegment::CreateFromAdjacentNode(adj)) > 0;
            mOut.max_speed_category =
                std::max(mOut.max_speed_category, adj.SpeedPair().speed_class);
            mOut.max_road_class = std::max(mOut.max_road_class, adj.LinkLevel());
            mOut.min_road_class = std::min(mOut.min_road_class, adj.LinkLevel());
            // The smallest margin over all others, so a single straighter branch makes it
            // negative: the route at 10 and another at 4 give -6.
            mOut.lead = std::min(mOut.lead, OffStraight(adj) - OffStraight(*mOnward));
            UNT_TRY(LookForName(adj));
            const bool isStraight = OffStraight(adj) <= gcNearlyStraight;
            // Near reaches farther than competing. Beside a road, a branch that is 40 off the
            // route and not straight on counts for the near road class, as 40 is below 48, but
            // does not compete, as it is not below 32.
            if (isStraight || OffRoute(adj) < window + gcNearlyStraight) {
                mHasNearBranch = true;
                mOut.max_near_road_class = std::max(mOut.max_near_road_class, adj.LinkLevel());
            }

            if (isStraight || OffRoute(adj) < window) {
                UNT_TRY(CountCompetitor(adj));
            } else if (std::min(OffRoute(adj), OffStraight(adj)) <= gcNear) {
                // The side is taken from the route here, but from straight on in the case after
                // it.
                const std::uint8_t beside = adj.heading - mOnward->heading;
                (beside < 128 ? mOut.right : mOut.left).goes_farther = true;
            } else if (OffStraight(*mOnward) >= 2 * gcNearlyStraight &&
                       IsToRight(adj) != IsToRight(*mOnward)) {
                // One who turns off by so much and is told to keep to that side would take it.
                (IsToRight(adj) ? mOut.right : mOut.left).goes_farther = true;
            }
        }

        return Status_t::Ok;
    }

    // Beside a road that goes straight on, nobody takes one that turns off for it.
    Status_t LookForName(const Adj_t& adj) {
        const bool isPlain = OffStraight(*mOnward) <= gcNearlyStraight / 2 &&
                             OffStraight(adj) > 2 * gcNearlyStraight;
        // Nothing is read from the map unless there is a name to look for.
        if (Link_t link; mPassage.arriving.IsNamed() && !isPlain) {
            UNT_TRY(DescribeLink(mWa, adj.link_id, adj.Direction(), link));
            mOut.others_keep_name |= link.name == mPassage.arriving.name;
        }
        return Status_t::Ok;
    }

    Status_t CountCompetitor(const Adj_t& adj) {
        Link_t link;
        UNT_TRY(DescribeLink(mWa, adj.link_id, adj.Direction(), link));
        // The branch must bear the name of both links of the route, for only then does the name
        // fail to tell them apart.
        mOut.same_name_competitors += adj.HasLink() && link.name == mPassage.arriving.name &&
                                      link.name == mPassage.leaving.name;
        mOut.access_competitors +=
            MakeCarpoolLane(adj.AccessClasses() | mShutOut, mWa.map.nod_wa.access_mask);
        // Closest to straight on, not to the route. Of several at the same angle the first one
        // stays.
        if (OffStraight(adj) < mOut.closest_competitor_deviation) {
            mOut.closest_competitor_deviation = OffStraight(adj);
            mOut.closest_competitor_node = adj.node;
            mOut.closest_competitor_link = adj.link_id;
            mOut.closest_competitor_road_type = adj.LinkType();
            // Left empty for links below gcFirstLinkBeyond; the classification then reads the
            // attributes from the tile, and only if it needs them.
            mOut.closest_competitor_guidance = adj.HasLink() && adj.link_id >= gcFirstLinkBeyond
                                                   ? std::optional(link.guidance)
                                                   : std::nullopt;
        }

        CountOnItsSide(adj, link.kind);
        return Status_t::Ok;
    }

    void CountOnItsSide(const Adj_t& adj, std::uint8_t kind) {
        const std::uint8_t beside = adj.heading - mOnward->heading;
        // 1 to 127 is right of the route and 128 to 255 left. An equal bearing belongs to neither
        // side and is kept apart.
        Side_t& side = beside == 0 ? mOut.same_bearing : beside < 128 ? mOut.right : mOut.left;
        ++mOut.competitors;
        mOut.ramp_competitors += kind == link_kind::gcRamp;
        ++side.all;
        side.ramps += kind == link_kind::gcRamp;
        side.roundabouts += kind == link_kind::gcRoundabout;
    }

    // Ramps are confused with each other at wider angles than roads are.
    Status_t CheckRampFork() {
        if (!mPassage.leaving.IsRamp()) {
            return Status_t::Ok;
        }
        for (const Adj_t& adj : mAdjs) {
            if (Link_t link; &adj != mBack && &adj != mOnward) {
                UNT_TRY(DescribeLink(mWa, adj.link_id, adj.Direction(), link));
                // Looks at closed branches too: a single one that is not a ramp ends the fork.
                mOut.ramp_fork &= link.IsRamp();
                mOut.ramp_fork_count += link.IsRamp();
            }
        }

        // Some branch was near but outside the window, as one at exactly 48 from the route is. If
        // all branches are ramps, those within slightly wider limits are counted after all. Only
        // the counts change by this; the fields of the closest competitor stay as they were.
        if (mHasNearBranch && mOut.ramp_fork && mOut.competitors == 0) {
            for (const Adj_t& adj : mAdjs) {
                if (IsOther(adj) &&
                    (OffStraight(adj) <= 2 * gcNearlyStraight || OffRoute(adj) <= gcNear)) {
                    CountOnItsSide(adj, link_kind::gcRamp);
                }
            }
        }

        return Status_t::Ok;
    }

    // At the near carriageway, it is the far one that tells whether the road ends.
    bool IsTJunction(const Crossing_t& crossing) {
        if (!crossing.is_reference_plain) {
            // One has come over the connector and is at the far carriageway already, so this node
            // decides.
            return NothingGoesOn(mAdjs, *mBack);
        }
        const std::uint32_t farNode = mAdjs[crossing.connector].node;
        std::array<Adj_t, gcMaxAdjacencies> room;
        std::uint8_t count = 0;
        if (MDB_get_node_adj_list(mWa.map, farNode, room, count) != Status_t::Ok) {
            // If the far node can't be read, it is just not taken for a T junction, and the survey
            // goes on.
            return false;
        }
        const Adjs_t adjs(room.data(), count);
        // The far node must have the same shape when seen from here, so the branch that leads back
        // to this node serves as its reference.
        const auto back = std::ranges::find(adjs, mPassage.node, &Adj_t::node);
        return back != adjs.end() &&
               is_qualified_for_doubly_digitized_t_junc(mWa, farNode, adjs, *back).qualifies &&
               NothingGoesOn(adjs, *back);
    }

    rte_maneuver_wa_type& mWa;
    const Passage_t& mPassage;
    rte_topology_type& mOut;
    Annotations_t& mNotes;
    // mAdjs is a view of this, and mBack and mOnward point into it. So it must be declared before
    // mAdjs and must not grow.
    std::vector<Adj_t> mRoom;
    std::span<Adj_t> mAdjs;
    const Adj_t* mBack = nullptr;
    const Adj_t* mOnward = nullptr;
    std::uint8_t mAhead = 0;
    std::uint16_t mShutOut = 0;  // access classes
    bool mHasNearBranch = false;
    std::vector<TopologySegment> mBanned;
};

}  // namespace

Status_t get_maneuver_topology(rte_maneuver_wa_type& mwa, const Passage_t& passage,
                               rte_topology_type& topology, Annotations_t& notes) {
    topology = {};
    topology.node_id = passage.node;
    // Has to come before the survey is built, as its constructor copies the adjacencies. `notes`,
    // unlike `topology`, is not cleared here but added to.
    UNT_TRY(get_maneuver_adj(mwa, passage.node));
    return Survey_t(mwa, passage, topology, notes).Run();
}

Status_t route_follows_restriction(const MDB_rte_nod_wa_type& map, const Passage_t& passage,
                                   std::uint32_t previous, std::uint32_t next,
                                   const MDB_rte_restriction_type& rule, bool& follows,
                                   std::uint32_t& furtherNodes) {
    furtherNodes = 0;
    // A rule of fewer than three nodes says nothing about the way on, so arriving over its stretch
    // is enough.
    if (rule.restr_node_cnt < 3) {
        follows = rule.HoldsFromTo(previous, passage.node, passage.arriving.link_id);
        return Status_t::Ok;
    }

    follows = rule.restr_nodes[0] == previous && rule.restr_nodes[1] == passage.node &&
              rule.restr_nodes[2] == next && rule.restr_links[0] == passage.arriving.link_id &&
              rule.restr_links[1] == passage.leaving.link_id;
    // Five nodes leave 2. The number is set even if the rule is not followed, so `follows` must be
    // checked first. For rules of more than three nodes `passage.route` must not be null.
    furtherNodes = rule.restr_node_cnt - 3;
    return follows && furtherNodes > 0
               ? FollowFurther(map, *passage.route, passage.index, rule, follows)
               : Status_t::Ok;
}

}  // namespace unt::guide
