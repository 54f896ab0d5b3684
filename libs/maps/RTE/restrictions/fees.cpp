/*
 * Charges the tolls of one stretch of road at a time. RTE_get_goal_money_restrs finds the link
 * between a goal's two nodes and hands it to RTE_get_money_restrs, which picks the tolls that hold
 * in the direction of travel and passes them to AddToll. There the amount comes from the fee
 * database or from the toll's date and time modifiers. What is carried from one toll to the next
 * lies in the search's money record, including the systems entered so far, which exit tolls look
 * up.
 */
#include "RTE/restrictions/fees.h"

#include <algorithm>
#include <limits>

#include "RTE/maps/map_cache.h"
#include "RTE/records/work_area.h"
#include "RTE/restrictions/in_force.h"
#include "RTE/search/first_entries.h"
#include "UNT/side/sql/toll_fees.h"

namespace unt {
namespace {

using Money_t = MDB_rte_monetary_cost_wa_type;
using Restriction_t = MDB_rte_restriction_type;

// In the low two bits of a toll's subtype. Each of its date and time modifiers names an amount,
// and for the first two the toll system.
enum class Payment_t { None = 0, AtExit = 1, NoteEntry = 2, AtOnce = 3 };

// Two bits hold only 0 to 3, so the cast gives one of the four enumerators whatever else the
// subtype carries: 6, binary 110, is NoteEntry.
Payment_t PaymentOf(const Restriction_t& toll) {
    return static_cast<Payment_t>(Bits(toll.restr_subtype, 0, 2));
}

// The count stops at the 16-bit maximum instead of wrapping, and a record marked cNotCounted keeps
// that mark.
void CountFee(Money_t& money) {
    if (money.fee_count != Money_t::cNotCounted &&
        money.fee_count < std::numeric_limits<std::int16_t>::max()) {
        ++money.fee_count;
    }
}

// The amount is filed under money.currency as it stands at the call, so a caller with another
// currency must set that first.
void AddFee(Money_t& money, FeeKind_t kind, std::uint32_t amount) {
    money.total += amount;
    set_detailed_fee_info(money.detailed_fees, money.currency, kind, amount);
    CountFee(money);
}

// The items are two sorted runs, split at count_at_entry. The minimum keeps the iterator in range
// when there are fewer items than that.
auto SecondRunOf(Money_t& money) {
    return money.items.begin() + std::min<std::size_t>(money.count_at_entry, money.items.size());
}

// Each run is sorted only in itself, so one binary search over all the items could miss a system.
bool WasEntered(Money_t& money, std::uint32_t system) {
    return std::binary_search(money.items.begin(), SecondRunOf(money), system) ||
           std::binary_search(SecondRunOf(money), money.items.end(), system);
}

// A toll whose amount is not known is counted all the same.
void AddFeeFromDatabase(const MDB_rte_nod_wa_type& map, RTE_wa_type& search,
                        const Restriction_t& toll, const scposn_type& position) {
    Money_t& money = *search.money_ids;
    std::int32_t fee = 0;
    std::int16_t currency = 0;
    if (map.user_hndl == nullptr || MDB_dtf_get_fee(*map.user_hndl, *search.cfg, toll.FeeId(),
                                                    position, fee, currency) != Status_t::Ok) {
        return CountFee(money);
    }
    money.currency = currency;
    AddFee(money, FeeKind_t::Database, fee);
}

// AtOnce adds its amount with no regard to entries, and even an amount of 0 raises the count.
// NoteEntry costs nothing but records the system; a later AtExit of the same system, say 12 with
// an amount of 350, then adds 350. Without the entry, AtExit adds and counts nothing.
void AddFeeOfModifier(Money_t& money, Payment_t payment, const MDB_dtm_type& mod) {
    const std::uint32_t system = mod.FeeSystem();
    const std::uint32_t amount = mod.FeeAmount();
    if (payment == Payment_t::AtOnce) {
        return AddFee(money, FeeKind_t::Fixed, amount);
    }
    if (!mod.HasFee()) {
        return;
    }
    const bool wasEntered = WasEntered(money, system);
    if (payment == Payment_t::AtExit && wasEntered) {
        AddFee(money, FeeKind_t::ByEntry, amount);
    } else if (payment == Payment_t::NoteEntry && !wasEntered) {
        // Inserting in the second run leaves count_at_entry valid and both runs sorted: with 3, 9
        // before the split and 5, 12 after it, 7 goes between 5 and 12.
        money.items.insert(std::upper_bound(SecondRunOf(money), money.items.end(), system), system);
    }
}

// Without a departure date the modifier counts as in force, unlike in IsRestrictionInForceAfter.
// Each modifier is judged alone, with no verdict carried over from the one before.
bool IsInForceAt(const RTE_wa_type& search, const scposn_type& position, const MDB_dtm_type& mod) {
    const MDB_rte_cfg_type& cfg = *search.cfg;
    return cfg.undated_restrictions || cfg.depart_date == nullptr ||
           check_time_restrictions(&search, DepartureOf(cfg), position, true, {&mod, 1})
               .IsInForce();
}

Status_t AddToll(const MDB_rte_nod_wa_type& map, RTE_wa_type& search, const Restriction_t& toll,
                 const scposn_type& position) {
    const bool isInDatabase = PaymentOf(toll) == Payment_t::AtOnce && toll.HasFeeId();
    // An untimed toll skips the loop, and so is charged only if its fee is in the database. A
    // timed one from the database ends the loop at the first modifier in force, and is charged
    // once. For other timed tolls isDue stays false, so that every modifier in force gets its
    // turn.
    bool isDue = !toll.IsTimed();
    std::uint32_t pos = toll.restr_dtm_pos;
    for (Status_t status = Status_t::Full; status == Status_t::Full && !isDue;) {
        MDB_dtm_type mod;
        std::size_t count = 0;
        status = MDB_get_date_time_mods(map.nod_wa, pos, {&mod, 1}, count);
        if (status != Status_t::Full) {
            UNT_TRY(status);
        }
        if (isInDatabase) {
            isDue = IsInForceAt(search, position, mod);
        } else if (IsInForceAt(search, position, mod)) {
            AddFeeOfModifier(*search.money_ids, PaymentOf(toll), mod);
        }
    }
    if (isInDatabase && isDue) {
        AddFeeFromDatabase(map, search, toll, position);
    }
    return Status_t::Ok;
}

// A goal that lies on a node of its own accord has no stretch to pay for.
bool HasStretchTo(const MDB_rte_goal_type& goal, std::uint32_t node) {
    const bool wasMoved = (goal.goal_flags & goal_flag::gcMovedOntoNode) != 0;
    return wasMoved || (node == goal.node_a   ? goal.dist_a != 0
                        : node == goal.node_b ? goal.dist_b != 0
                                              : true);
}

}  // namespace

Status_t RTE_get_money_restrs(const MDB_rte_nod_wa_type& map, RTE_wa_type& search,
                              const NodeSite_t& site, const MDB_adj_node_info_type& adj,
                              bool forwardHalf) {
    if (search.cfg->ped_restrictions) {
        return Status_t::Ok;
    }
    // The nodes are put in the order of travel. With the site at node 7 and the adjacency at node
    // 5, the forward half drives from 5 to 7 and the backward half from 7 to 5.
    const std::uint32_t from = forwardHalf ? adj.first_node : site.node.node_id;
    const std::uint32_t to = forwardHalf ? site.node.node_id : adj.first_node;
    constexpr auto cTolls = MDB_rte_restr_type_mask_create_for_single_type(restr_type::gcToll);
    return ForEachLinkRestriction(map, &search, site, cTolls, [&](const Restriction_t& toll) {
        const bool isDue =
            PaymentOf(toll) != Payment_t::None && toll.HoldsFromTo(from, to, adj.link_id) &&
            !rte_ignore_restriction(*search.cfg, toll, {}, &adj, map, &search.goal_pos);
        return isDue ? AddToll(map, search, toll, site.node.posn) : Status_t::Ok;
    });
}

Status_t RTE_get_goal_money_restrs(RTE_wa_type& search, std::uint32_t node, bool forwardHalf) {
    // Each half ends at the goal that the opposite search set out from, which is the target of its
    // own search's counterpart; hence bwd for the forward half.
    const MDB_rte_goal_type& goal = *(forwardHalf ? search.bwd : search.fwd).target_goal;
    if (!HasStretchTo(goal, node)) {
        return Status_t::Ok;
    }
    const MDB_rte_nod_wa_type* const map =
        rte_get_map_by_id(search.map_cache, goal.map_id, true, search.stats);
    if (map == nullptr) {
        return Status_t::Failure;
    }
    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    UNT_TRY(OkIfNotFound(
        ReadNodeSite(*map, &search, node, {.link_id = goal.net_ofs}, site, adjs, count)));
    // The road may come by this node several times.
    const bool isA = IsEndA(goal, node);
    for (const MDB_adj_node_info_type& adj : std::span(adjs).first(count)) {
        // Both the direction and the far node must fit, to tell the goal's own link from other
        // passes of the road. Returning at the first match keeps the stretch from being charged
        // twice.
        if (adj.Direction() == isA && adj.first_node == goal.NodeAt(!isA)) {
            return RTE_get_money_restrs(*map, search, site, adj, forwardHalf);
        }
    }
    return Status_t::Ok;
}

void set_detailed_fee_info(std::span<MDB_detailed_fee_info_t> fees, std::uint16_t currency,
                           FeeKind_t kind, std::uint32_t amount) {
    // The search stops at the first empty entry, so used entries must stay together at the front.
    // If none fits, the amount is missing from the breakdown although AddFee has put it in the
    // total.
    const auto entry = std::ranges::find_if(fees, [&](const MDB_detailed_fee_info_t& fee) {
        return (fee.currency == currency && fee.kind == kind) ||
               (fee.currency == 0 && fee.kind == FeeKind_t::None);
    });
    if (entry != fees.end()) {
        *entry = {entry->amount + amount, currency, kind};
    }
}

}  // namespace unt
