/*
 * Works out what restrictions do to the moves from one node: they close directions, lower speeds,
 * and put costs and marks in a MoveRules_t per adjacency. TurnPass_t first applies the rules on
 * links, which must match the move and the path behind it, and then those of the block and the
 * map, which skip what a nearer level has settled. Administrative speeds are gathered on the way
 * and applied at the end. rte_apply_turn_restrictions does this for all adjacencies of a node and
 * adds the charges for groups and zones, while rte_is_turn_restricted tests one move without those
 * charges.
 */
#include "RTE/restrictions/turns.h"

#include <algorithm>
#include <array>
#include <bitset>

#include "RTE/restrictions/costs.h"
#include "RTE/restrictions/in_force.h"
#include "RTE/search/path_behind.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;
using Adjacency_t = MDB_adj_node_info_type;

constexpr MDB_rte_restr_type_mask_type gcTypesWithTrafficControl = [] {
    MDB_rte_restr_type_mask_type mask = MDB_rte_restr_type_mask_calc_only;
    mask.words[0] |= 1U << restr_type::gcTrafficControl;
    return mask;
}();

// Subtypes of a direction of travel.
enum Traffic_t { gcFirstToSecond = 0, gcSecondToFirst = 1, gcBothWays = 2 };
// A direction of travel that spares this access class leaves cars alone too.
constexpr unsigned gcThroughTrafficBit = 7;

// Kinds that give None are dropped by ApplyLinkRule.
TrafficControl_t ControlOf(const Restriction_t& restriction) {
    constexpr std::uint8_t cStopKind = 20, cYieldKind = 42;
    switch (restriction.ControlKind()) {
        case cStopKind:
            return TrafficControl_t::StopSign;
        case cYieldKind:
            return TrafficControl_t::YieldSign;
        default:
            return TrafficControl_t::None;
    }
}

void SetDirectionOfTravel(const Restriction_t& restriction, Adjacency_t& adj) {
    if (restriction.restr_subtype > gcBothWays) {
        return;
    }
    // Both flags are cleared first, so the restriction replaces the link's own direction and does
    // not add to it.
    adj.flags &= ~(adj_flag::gcClosedForward | adj_flag::gcClosedBackward);
    if (restriction.restr_subtype != gcBothWays) {
        // With nodes 5 and 9 and gcFirstToSecond, travel runs from 5 to 9. Seen from 5, the
        // adjacency leads to 9 and is closed backward; seen from 9, it leads to 5 and is closed
        // forward.
        const bool isReversed = restriction.restr_subtype == gcSecondToFirst;
        const std::uint32_t from = restriction.restr_nodes[isReversed ? 1 : 0];
        const std::uint32_t to = restriction.restr_nodes[isReversed ? 0 : 1];
        adj.flags |= (adj.first_node == to ? adj_flag::gcClosedBackward : 0) |
                     (adj.first_node == from ? adj_flag::gcClosedForward : 0);
    }
}

// A restriction's nodes and links, counted from the far end of a move back along the search's path.
struct Chain_t {
    const Restriction_t& restriction;
    bool isForward;

    std::size_t Size() const { return restriction.restr_node_cnt; }
    // For nodes A, B, C the forward search counts C, B, A, as its path came through A. The
    // backward search counts A, B, C, as its path came from C.
    std::uint32_t Node(std::size_t i) const {
        return restriction.restr_nodes[isForward ? Size() - 1 - i : i];
    }
    // Between that node and the one before it.
    std::uint32_t Link(std::size_t i) const {
        // `i` must be at least 1. For A, B, C in the forward search, Link(1) is the link from B to
        // C and Link(2) the one from A to B.
        return restriction.restr_links[isForward ? Size() - 1 - i : i - 1];
    }
};

// A restriction with what has been read of it.
struct Rule_t {
    const Restriction_t& restriction;
    RestrictionDetails_t details{};
    bool isKept = false;  // it is about propane, and the load keeps to it
};

// Goes through the restrictions of one node: those on its links, then its block's, then the map's.
class TurnPass_t {
public:
    // Keeps references and spans, so what is passed in must outlive the pass. `rules` needs an
    // entry for each adjacency.
    TurnPass_t(RTE_wa_type& wa, const TurnSite_t& at, Adjacencies_t adjs,
               std::span<MoveRules_t> rules)
        : mWa(wa), mCfg(*wa.cfg), mAt(at), mAdjs(adjs), mRules(rules) {}

    Status_t ApplyLinkRules() {
        // Traffic control is read only when the search wants extra information.
        const auto& types =
            mWa.ext_info_on ? gcTypesWithTrafficControl : MDB_rte_restr_type_mask_calc_only;
        return ForEachLinkRestriction(mAt.map, &mWa, mAt.site, types,
                                      [&](const Restriction_t& r) { return ApplyLinkRule(r); });
    }

    Status_t ApplyAreaRules() {
        // Spares the walk where neither the block nor the map has restrictions.
        if (mAt.site.block.blk_restr_len == 0 && mAt.map.nod_wa.nod_restr_len == 0) {
            return Status_t::Ok;
        }
        AreaRestrictionWalk_t walk;
        Restriction_t rule;
        // The block has to come before the map, because IsSettled goes by what earlier levels have
        // left.
        UNT_TRY(ApplyLevel(MDB_rte_get_first_block_level_restr(mAt.map, mAt.site.block, walk, rule),
                           walk, rule, MDB_rte_get_next_block_level_restr));
        return ApplyLevel(MDB_rte_get_first_nod_level_restr(mAt.map, walk, rule), walk, rule,
                          MDB_rte_get_next_nod_level_restr);
    }

    void ApplyAdminSpeeds() {
        for (std::size_t i = 0; i < mAdjs.size() && mHasAdminSpeed.any(); ++i) {
            const AdminSpeed_t limit = mAdminSpeeds[i].Effective();
            // Adjacencies without an administrative speed have an unset limit here, for which this
            // is false. The speed compared with is the one that the link's signs have already
            // lowered.
            if (is_admin_speed_less_than_adj_speed(limit.speed, limit.mph, mAdjs[i].SpeedPair())) {
                SetAdjacencySpeed(&mWa, mCfg,
                                  convert_admin_speed_to_speed_cat_lmt(limit.speed, limit.mph),
                                  mAdjs[i]);
            }
        }
    }

private:
    using PerAdjacency_t = std::bitset<gcMaxAdjacencies>;

    bool IsForward() const { return mWa.IsForward(mAt.search); }
    std::uint32_t Here() const { return mAt.site.node.node_id; }

    Status_t ReadDetails(Rule_t& rule) const {
        UNT_TRY(ReadRestrictionDetails(mCfg, mAt.map, rule.restriction, rule.details));
        bool isViolated = false;
        if (rule.details.propane) {
            UNT_TRY(rte_does_rte_config_violate_propane_restr(mCfg, mAt.map, *rule.details.propane,
                                                              isViolated));
        }
        // A propane rule that the load does not violate has no effect; ApplyIfInForce drops it.
        rule.isKept = rule.restriction.restr_type == restr_type::gcPropane && !isViolated;
        return Status_t::Ok;
    }

    bool Concerns(const Restriction_t& restriction, const Adjacency_t& adj) const {
        return adj.node != gcNone &&
               !rte_adj_disqualifies_restriction(mCfg, mAt.map, restriction, &adj);
    }

    Status_t ApplyLinkRule(const Restriction_t& restriction) {
        Rule_t rule{restriction};
        // The details must be there before the test that follows, which takes them into account.
        UNT_TRY(ReadDetails(rule));
        const bool isControl = restriction.restr_type == restr_type::gcTrafficControl;
        if (rte_config_ignores_restriction(mCfg, restriction, rule.details, mAt.map,
                                           &mWa.goal_pos) ||
            (isControl && ControlOf(restriction) == TrafficControl_t::None)) {
            return Status_t::Ok;
        }
        for (std::size_t i = 0; i < mAdjs.size(); ++i) {
            // One mark on a move is enough, so further ones are not matched again.
            if ((restriction.restr_type == restr_type::gcLinkMark && mRules[i].is_marked) ||
                !Concerns(restriction, mAdjs[i])) {
                continue;
            }
            // The control is noted whether or not the restriction matches the move or is in force.
            if (isControl && IsApproachedOver(restriction, mAdjs[i])) {
                mRules[i].control = ControlOf(restriction);
            }
            // Match may leave this as it is when there is no match, so it has to be reset for each
            // adjacency.
            bool matches = false;
            UNT_TRY(Match(restriction, mAdjs[i], matches));
            if (matches) {
                UNT_TRY(ApplyIfInForce(rule, i));
            }
        }
        return Status_t::Ok;
    }

    // A sign stands at the end of the first stretch of its restriction.
    bool IsApproachedOver(const Restriction_t& sign, const Adjacency_t& adj) const {
        // The backward search runs against the travel, so the vehicle comes to this node from the
        // adjacency's far end and not from the path.
        return sign.restr_node_cnt >= 2 && sign.restr_nodes[1] == Here() &&
               sign.restr_nodes[0] == (IsForward() ? PreviousNode() : adj.first_node);
    }

    std::uint32_t PreviousNode() const {
        const RTE_list_entry_base_type* parent = mAt.entry.parent;
        // The caller's previous node goes first. Otherwise the parent on the path serves, but only
        // in the same map, since its index would mean another node elsewhere.
        return mAt.previous_node == gcNone && parent != nullptr && IsInThisMap(parent->node_id)
                   ? mWa.IndexOf(parent->node_id)
                   : mAt.previous_node;
    }

    bool IsInThisMap(std::uint32_t nodeId) const {
        return nodeId != gcNone && mWa.MapOf(nodeId) == mWa.MapOf(mAt.entry.node_id);
    }

    Status_t Match(const Restriction_t& restriction, const Adjacency_t& adj, bool& matches) const {
        // Such a rule is about one link, so any number of nodes other than two makes the whole
        // pass fail.
        if (restriction.IsBothWays()) {
            matches = restriction.HoldsFromTo(Here(), adj.first_node, adj.link_id);
            return restriction.restr_node_cnt == 2 ? Status_t::Ok : Status_t::Failure;
        }
        const Chain_t chain{restriction, IsForward()};
        // The move itself is compared first, so that the path is walked back only for chains that
        // end with it.
        const bool endsWithMove = chain.Size() >= 2 && chain.Node(0) == adj.first_node &&
                                  chain.Node(1) == Here() && chain.Link(1) == adj.link_id;
        return endsWithMove ? MatchPathBehind(chain, matches) : Status_t::Ok;
    }

    // Node(0) and Node(1) are matched already, so the walk starts at 2, and a chain of two nodes
    // matches at once. A chain of three takes one step back.
    Status_t MatchPathBehind(const Chain_t& chain, bool& matches) const {
        PathBehind_t path(mAt.search, mAt.entry);
        for (std::size_t i = 2; i < chain.Size(); ++i) {
            const std::uint32_t nearer = mWa.IndexOf(path.NodeId());
            // The link is compared before StepBack, which moves the path on. A path that ends too
            // early or leaves the map is no match, and no error either.
            if (path.LinkId() != chain.Link(i) || !path.StepBack() || !IsInThisMap(path.NodeId())) {
                return Status_t::Ok;
            }
            std::uint32_t node = mWa.IndexOf(path.NodeId());
            // For the first step back the caller's previous node goes before the one on the path.
            if (i == 2 && mAt.previous_node != gcNone) {
                node = mAt.previous_node;
            } else if (i + 1 == chain.Size() && node != chain.Node(i)) {
                // The path may have passed the chain's end without stopping there.
                Adjacency_t back{.first_node = gcNone};
                // `back` starts at gcNone, so that a way back that is not found ends as no match
                // and not as a failure.
                UNT_TRY(OkIfNotFound(
                    ReadWayBackBetween(mWa, mAt.map, node, nearer, chain.Link(i), back)));
                node = back.first_node;
            }
            if (node != chain.Node(i)) {
                return Status_t::Ok;
            }
        }
        matches = true;
        return Status_t::Ok;
    }

    Status_t ApplyLevel(Status_t status, AreaRestrictionWalk_t& walk, Restriction_t& restriction,
                        const auto& readNext) {
        // A copy from before this level: two speeds of the same block must both reach the slots,
        // where the lowest stays, while a speed on the link shuts out the block's.
        const PerAdjacency_t hadAdminSpeed = mHasAdminSpeed;
        for (; status == Status_t::Ok; status = readNext(mAt.map, walk, restriction)) {
            Rule_t rule{restriction};
            // For the other types the details stay empty at this level.
            if (restriction.restr_type == restr_type::gcPropane) {
                UNT_TRY(ReadDetails(rule));
            }
            for (std::size_t i = 0; i < mAdjs.size(); ++i) {
                if (!IsSettled(restriction.restr_type, i, hadAdminSpeed) &&
                    Concerns(restriction, mAdjs[i])) {
                    UNT_TRY(ApplyIfInForce(rule, i));
                }
            }
        }
        // NotFound is how a level ends, or how an empty one begins.
        return OkIfNotFound(status);
    }

    // What a link says goes before what its block says, and that before the map.
    bool IsSettled(std::uint8_t type, std::size_t i, const PerAdjacency_t& hadAdminSpeed) const {
        // Zone and propane go by the current marks, so they are settled by the first rule that
        // sets them, even within one level. Only the administrative speed goes by the earlier
        // levels.
        return (type == restr_type::gcEnvironmentalZone && mRules[i].zone != Zone_t::None) ||
               (type == restr_type::gcPropane && mBarsPropane[i]) ||
               (type == restr_type::gcAdminSpeed && hadAdminSpeed[i]);
    }

    Status_t ApplyIfInForce(const Rule_t& rule, std::size_t i) {
        const Restriction_t& restriction = rule.restriction;
        AdminSlot_t slot{};
        bool holds = false;
        UNT_TRY(DoConditionsHold(&mWa, mCfg, mAt.map, restriction, mAt.site.node.posn, true, slot,
                                 holds));
        if (!holds || rule.isKept) {
            return Status_t::Ok;
        }
        // Gathered and not yet applied, so that the slots of all levels can be weighed together.
        if (restriction.restr_type == restr_type::gcAdminSpeed) {
            fetch_and_update_admin_speeds(restriction, mAdminSpeeds[i], slot);
            // Only a rule on a link can change direction or speed. Those of a block or the map are
            // charged straight away.
            mHasAdminSpeed.set(i);
        } else if (restriction.restr_level != RestrictionLevel_t::Link ||
                   !ChangeAdjacency(rule, mAdjs[i])) {
            Charge(rule, i);
        }
        return Status_t::Ok;
    }

    // False for a rule that sets neither a direction nor a speed.
    bool ChangeAdjacency(const Rule_t& rule, Adjacency_t& adj) const {
        const Restriction_t& restriction = rule.restriction;
        if (IsFirmDirectionOfTravel(mCfg, restriction)) {
            // A car that is spared keeps the link's own direction, but the rule still counts as
            // handled and is not charged.
            if (mCfg.vehicle_type != vehicle::gcCar ||
                !Bit(restriction.restr_flags, gcThroughTrafficBit)) {
                SetDirectionOfTravel(restriction, adj);
            }
            return true;
        }
        const auto limit = cnvrt_speed(restriction, rule.details, mCfg, mAt.map);
        if (limit) {
            const SpeedPair_t own = adj.SpeedPair();
            // The class is the adjacency's at this moment, so an earlier limit affects the mean
            // for an advised speed.
            const SpeedPair_t driven = SpeedAsDriven(restriction, *limit, own.speed_class);
            // A limit above the current speed changes nothing here, but the result is still true,
            // so that it is not charged.
            if (IsLowerPair(driven, own)) {
                SetAdjacencySpeed(&mWa, mCfg, driven, adj);
            }
        }
        return limit.has_value();
    }

    void Charge(const Rule_t& rule, std::size_t i) {
        const Restriction_t& restriction = rule.restriction;
        const std::uint8_t type = restriction.restr_type;
        MoveRules_t& move = mRules[i];
        // `move.zone` goes along to be set. IsSettled and ChargeZones read it later.
        const std::uint32_t cost =
            get_restriction_cost(mWa, restriction, rule.details, mAt.map,
                                 {&mAdjs[i], mAt.site.node.posn, mAt.mode, &move.zone});
        move.in_group |= restriction.IsInGroup();
        move.is_marked |= type == restr_type::gcLinkMark;
        move.has_vignette |= type == restr_type::gcToll && restriction.VignetteId() != 0;
        // A propane rule that the load keeps to does not get this far, so one that does bars the
        // move.
        mBarsPropane[i] = mBarsPropane[i] || type == restr_type::gcPropane;

        const bool isPricedAsGroup = restriction.IsInGroup() && mCfg.sol_penalty_on;
        // Costs do not add up: the highest rule counts. The cost of a group is left to
        // ChargeGroups, but a ban holds in a group as well.
        if (cost == gcForbidden || !isPricedAsGroup) {
            move.cost = std::max(move.cost, cost);
        }
        if (cost == gcForbidden) {
            Trace(mWa.trace, &RTE_trace_hook_type::refusals, TraceEvent_t::Restricted, mAdjs[i]);
        }
    }

    RTE_wa_type& mWa;
    const MDB_rte_cfg_type& mCfg;
    const TurnSite_t& mAt;
    Adjacencies_t mAdjs;
    std::span<MoveRules_t> mRules;

    std::array<admin_speeds_type, gcMaxAdjacencies> mAdminSpeeds;
    PerAdjacency_t mHasAdminSpeed, mBarsPropane;
};

// A group is paid for once. The forward search pays on entering it, and the backward search when it
// has got clear of it.
bool PaysForGroup(const MDB_rte_cfg_type& cfg, const RTE_olist_entry_type& entry, bool isForward,
                  const Adjacency_t& adj, bool isInGroup) {
    const bool wasInGroup = entry.link_attrs.restriction_group;
    if (isForward) {
        // A distance still running from an earlier group means that this entry has paid already.
        return isInGroup && !wasInGroup && entry.restr_group_dist == 0;
    }
    const std::uint32_t left = wasInGroup ? cfg.group_distances[0] : entry.restr_group_dist;
    // With 200 m left, an adjacency of 250 m pays and one of 150 m does not yet. Without the test
    // for 0, a path that met no group would pay on every link.
    return !isInGroup && (wasInGroup || left != 0) && adj.length_m >= left;
}

void ChargeGroups(const RTE_wa_type& wa, const TurnSite_t& at, Adjacencies_t adjs,
                  std::span<MoveRules_t> rules) {
    for (std::size_t i = 0; i < adjs.size(); ++i) {
        if (PaysForGroup(*wa.cfg, at.entry, wa.IsForward(at.search), adjs[i], rules[i].in_group)) {
            // The penalty does not add to a higher cost of the move.
            rules[i].cost = std::max(rules[i].cost, CostOfDelay(wa, wa.cfg->sol_penalty[0]));
        }
    }
}

void ChargeZones(const RTE_wa_type& wa, const TurnSite_t& at, std::span<MoveRules_t> rules) {
    const bool wasInside = at.entry.link_attrs.environmental_zone;
    for (MoveRules_t& move : rules) {
        const bool isInside = move.zone == Zone_t::Inside;
        // The forward search enters a zone when it goes from outside to inside. The backward
        // search runs against the travel, so there the vehicle enters when the path goes from
        // inside to outside. A move without a zone counts as outside.
        const bool vehicleEnters = isInside != wasInside && isInside == wa.IsForward(at.search);
        if (vehicleEnters && move.cost != gcForbidden) {
            // Unlike the group's penalty this is added, in 64 bits so that the sum cannot wrap. A
            // forbidden move is left out, to keep its exact value.
            move.cost = LimitedCost(std::uint64_t{move.cost} + CostOfDelay(wa, wa.cfg->sol_time));
        }
    }
}

}  // namespace

Status_t rte_apply_turn_restrictions(RTE_wa_type& wa, const TurnSite_t& at, Adjacencies_t adjs,
                                     std::span<MoveRules_t> rules) {
    // The pass has room for gcMaxAdjacencies and writes one entry of `rules` for each adjacency.
    if (adjs.size() > std::min(rules.size(), gcMaxAdjacencies)) {
        MDB_utl_assert_impl(false);
        return Status_t::Failure;
    }
    rules = rules.first(adjs.size());
    // Old contents are wiped, as costs are only ever raised from here. Entries beyond the
    // adjacencies stay as they were.
    std::ranges::fill(rules, MoveRules_t{});
    TurnPass_t pass(wa, at, adjs, rules);
    UNT_TRY(pass.ApplyLinkRules());
    if (wa.cfg->sol_penalty_on) {
        // Reads `in_group` as the rules on links have left it, before the area's rules run.
        ChargeGroups(wa, at, adjs, rules);
    }
    UNT_TRY(pass.ApplyAreaRules());
    if (wa.cfg->ChargesZones()) {
        // Has to wait for the area's rules, as they can set the zone too.
        ChargeZones(wa, at, rules);
    }
    pass.ApplyAdminSpeeds();
    return Status_t::Ok;
}

Status_t rte_is_turn_restricted(RTE_wa_type& wa, const TurnSite_t& at, Adjacency_t& adj,
                                std::uint32_t& cost) {
    // Starts from the caller's cost, so the result is never below it. After a failure `cost` is
    // unchanged, though `adj` may not be.
    MoveRules_t move{.cost = cost};
    TurnPass_t pass(wa, at, {&adj, 1}, {&move, 1});
    UNT_TRY(pass.ApplyLinkRules());
    UNT_TRY(pass.ApplyAreaRules());
    pass.ApplyAdminSpeeds();
    cost = move.cost;
    return Status_t::Ok;
}

}  // namespace unt
