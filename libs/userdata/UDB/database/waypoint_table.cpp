/*
 * Changes the table of waypoints and keeps the routes in step with it. Routes hold waypoints by
 * key, and mRoutesByWaypoint lists the routes for a key, even for one whose waypoint is gone, so a
 * new key has to reach the table, the via points and that index. A rename records the old state,
 * changes mWaypoints, lets RedirectVias rewrite via points and index, broadcasts the waypoint, and
 * lets FinishRedirect broadcast and rename the routes. Read-only waypoints stay, and a writable
 * copy takes the change.
 */
#include <algorithm>
#include <limits>
#include <utility>

#include "GLO/temporary_value.h"
#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/extensions/route_only_mark.h"
#include "UDB/impl/keys.h"
#include "UDB/registry.h"

namespace udb {

namespace {

constexpr std::size_t cNumberDigits = WaypointPreferences_t::gcMinNameLength;  // of a new name

// Stricter than ==, which can hold for keys that differ in type or in the case of the name.
bool IsSameInAllRespects(const WaypointId_t& a, const WaypointId_t& b) {
    return a.Name().Equals(b.Name()) && a.Type() == b.Type();
}

bool CoversSamePlace(const Waypoint_t& a, const Waypoint_t& b) {
    return a.Position() == b.Position() && a.Proximity() == b.Proximity();
}

bool BeginsOrEndsAt(const Route_t& route, const WaypointId_t& key) {
    // Both ends are dereferenced, so the route must have at least one via point.
    return route.via_begin()->key == key || std::prev(route.via_end())->key == key;
}

std::wstring PaddedNumber(std::uint32_t number) {
    const std::wstring digits = std::to_wstring(number);
    // The min keeps the unsigned difference from wrapping when the number has more digits than the
    // padding. With a width of 3, 7 would become 007 and 1234 would stay as it is.
    return std::wstring(cNumberDigits - std::min(cNumberDigits, digits.size()), L'0') + digits;
}

}  // namespace

wpt_iterator Database_t::wpt_insert(const WaypointId_t& key, Waypoint_t waypoint) {
    CheckIsFree(mWaypoints, key);
    StartTransaction();
    const wpt_iterator entry = WaypointInsert(Writable(key), std::move(waypoint));
    mBroadcaster.wpt_insert(entry->first, entry->second);
    // A route may have kept the name of an erased waypoint and now has it back, so its observers
    // are told.
    FinishRedirect(rte_find(entry->first), entry->first, false);
    return entry;
}

wpt_iterator Database_t::wpt_insert_new(const WaypointId_t& key, Waypoint_t& waypoint) {
    waypoint.UpdateTimeStamp();
    return wpt_insert(key, waypoint);
}

wpt_iterator Database_t::wpt_update(const WaypointId_t& key, const Waypoint_t& waypoint,
                                    bool isJournalled) {
    // A route-only waypoint that is not stored is no error here: nothing changes and the end comes
    // back.
    if (key.Type().IsRouteOnly() && !mWaypoints.contains(key)) {
        return wpt_end();
    }
    auto entry = Existing(mWaypoints, key);
    BeginChange(tables::Waypoints);
    if (entry->first.IsReadOnly()) {
        return UpdateAsCopy(entry->first, waypoint, isJournalled);
    }
    if (isJournalled) {
        Record<WptUpdate_t>(entry->first, entry->second);
    }
    const bool isMoved = !CoversSamePlace(entry->second, waypoint);
    const bool isRetyped = entry->first.Type() != key.Type();
    mWaypoints.assign(entry, waypoint);
    if (isMoved && !IsSameInAllRespects(entry->first, key)) {
        entry = mWaypoints.rekey(entry, Writable(key));
        RedirectVias(entry->first, entry->first);  // they hold its type and case too
    }
    if (mStackDistance && (isMoved || isRetyped)) {
        Restack(entry, *mStackDistance);
    }
    mBroadcaster.wpt_update(entry->first, entry->second);
    return entry;
}

std::size_t Database_t::wpt_erase(const WaypointId_t& key) {
    wpt_iterator entry = wpt_find(key);
    if (entry == wpt_end() || entry->first.IsReadOnly()) {
        return 0;
    }
    const WaypointId_t erased = key;  // `key` may be the stored one, or a via point's
    // This goes first, as it inserts copies for the routes and looks `entry` up again. The action
    // is then made from the entry before the erase removes it.
    RemoveWptFromRtes(entry);
    auto action = Prepare<WptErase_t>(entry->first, entry->second);
    PerformWaypointErase(erased);
    PushAfter(std::move(action), [&] {
        if (mStackDistance) {
            RemoveWaypointFromStacks(erased);
        }
        mBroadcaster.wpt_erase(erased);
    });
    return 1;
}

void Database_t::ClearNonRouteWaypoints() {
    // Collected first, because wpt_erase changes the table that this loop walks. Read-only
    // waypoints stay, since wpt_erase refuses them.
    std::vector<WaypointId_t> loose;
    for (const auto& [key, waypoint] : mWaypoints) {
        if (!mRoutesByWaypoint.contains(key)) {
            loose.push_back(key);
        }
    }
    for (const WaypointId_t& key : loose) {
        wpt_erase(key);
    }
}

void Database_t::wpt_change_key(WaypointId_t oldKey, const WaypointId_t& newKey) {
    if (!IsSameInAllRespects(oldKey, newKey)) {
        wpt_change_key_helper(oldKey, newKey, true);
    }
}

void Database_t::wpt_change_key_noAutoname(WaypointId_t oldKey, const WaypointId_t& newKey) {
    if (!IsSameInAllRespects(oldKey, newKey)) {
        wpt_change_key_helper(oldKey, newKey, false);
    }
}

void Database_t::wpt_change_key_helper(const WaypointId_t& oldKey, const WaypointId_t& newKey,
                                       bool renamesRoutes) {
    const auto entry = EntryToRename(mWaypoints, oldKey, newKey);
    const WaypointId_t from = entry->first;
    const WaypointId_t to = Writable(newKey);
    BeginChange(tables::Waypoints);
    // Routes may still name an erased waypoint called `to`. If the keys are equal, only type or
    // case changes, and there is no second name to note.
    if (from != to) {
        RecordRoutesNaming(to);
    }
    if (from.IsReadOnly()) {
        Record<WptInsert_t>(to);
        mWaypoints.insert({to, entry->second});
        // Only routes that already named `to` are touched. Those that name `from` keep the
        // read-only waypoint, which stays in the table.
        const std::set<RouteId_t> routes = RedirectVias(to, to);
        mBroadcaster.wpt_change_key(from, to);
        FinishRedirect(routes, to, false);
        return;
    }
    Record<WptChangeKey_t>(from, to);
    mWaypoints.rekey(entry, to);
    RedirectVias(from, to);  // before an observer can throw
    // After the first pass the index lists under `to` both the routes just moved and those that
    // named it before. If one route passes Camp, now renamed to Base, and another still names an
    // erased Base, this second pass returns both, so both are broadcast.
    const std::set<RouteId_t> routes = RedirectVias(to, to);
    mBroadcaster.wpt_change_key(from, to);
    const bool isOnlyRetyped = from == to && from.Type() != to.Type();
    FinishRedirect(routes, to, renamesRoutes && !isOnlyRetyped);
}

void Database_t::UpdateRouteWaypointName(WaypointId_t oldKey, const WaypointId_t& newKey) {
    if (!mRoutesByWaypoint.contains(oldKey)) {
        return;
    }
    const WaypointId_t to = newKey;
    const bool isOnlyRetyped = oldKey == to && oldKey.Type() != to.Type();
    BeginChange(tables::Routes);
    RecordRoutesNaming(oldKey);
    FinishRedirect(RedirectVias(oldKey, to), to, !isOnlyRetyped);
}

void Database_t::wpt_new_key(WaypointId_t& key) const {
    // Leaves room for the number: with a limit of 10 and 3 digits, 7 characters of the database
    // name are kept. The limit must not be below cNumberDigits, or the unsigned difference wraps.
    const std::wstring prefix = mName.Str().substr(0, mMaxNameLength - cNumberDigits);
    do {
        key.Name(Name_t(prefix + PaddedNumber(mNextWaypointNumber++)));
    } while (mWaypoints.contains(key) || mRoutesByWaypoint.contains(key));
}

void Database_t::wpt_new_autoroutenode_key(unsigned int maxNameLength, WaypointId_t& key) {
    base::Assert(maxNameLength >= WaypointPreferences_t::gcMinNameLength);
    // The limit holds for this call only; wpt_new_key reads it from the member.
    const glo::TemporaryValue_t length(mMaxNameLength, maxNameLength);
    wpt_new_key(key);
}

void Database_t::wpt_unique_key(WaypointId_t& key) const {
    GloballyUniqueWptKey(key, {this});
}

void Database_t::GloballyUniqueWptKey(WaypointId_t& key, const Databases_t& databases) {
    int lastNumber = 0;
    key = NextFreeWaypoint(key, databases, lastNumber);
}

WaypointId_t Database_t::NextFreeWaypoint(const WaypointId_t& key, const Databases_t& databases,
                                          int& lastNumber) {
    const auto isStored = TakenIn(databases, &Database_t::mWaypoints);
    const auto isPassed = TakenIn(databases, &Database_t::mRoutesByWaypoint);
    unsigned int maxLength = std::numeric_limits<unsigned int>::max();
    // A name has to fit all the databases, so the shortest limit counts.
    for (const Database_t* database : databases) {
        base::Assert(database != nullptr);
        maxLength = std::min(maxLength, database->mMaxNameLength);
    }
    WaypointId_t whole = key;
    if (key.Name().Str().empty()) {
        databases.front()->wpt_new_key(whole);
    }
    // A route may still name a waypoint that was erased. No number puts another in its place.
    const auto isTaken = [&](const WaypointId_t& candidate) {
        // The requested name itself is allowed even if a route names it, so an erased waypoint can
        // come back to its place. Numbered or shortened names must be free in the routes too.
        return isStored(candidate) || (candidate != whole && isPassed(candidate));
    };
    WaypointId_t candidate = whole;
    candidate.Name(Name_t(whole.Name().Str().substr(0, maxLength)));
    // lastNumber belongs to the caller, so a second call goes on after the last number used
    // instead of trying the low ones again.
    while (isTaken(candidate)) {
        candidate = NumberedWptKey(whole, ++lastNumber, maxLength);
    }
    return candidate;
}

wpt_iterator Database_t::WaypointInsert(const WaypointId_t& key, Waypoint_t waypoint) {
    TableChanges(tables::Waypoints);
    // Has to come before RedirectVias, because it notes the via points as they are now.
    RecordRoutesNaming(key);
    Record<WptInsert_t>(key);
    const auto [entry, isNew] = mWaypoints.try_emplace(key, std::move(waypoint));
    base::Assert(isNew);
    RedirectVias(key, key);
    if (mStackDistance) {
        StackForWaypoint(entry, *mStackDistance);
    }
    return entry;
}

void Database_t::RemoveWptFromRtes(wpt_iterator& waypoint) {
    const WaypointId_t key = waypoint->first;
    if (key.Type().IsRouteOnly() || PlaybackJournal()) {  // that brings back the routes itself
        return;
    }
    const WaypointId_t original(key.Name(), WaypointType_t::MapPoint);
    int lastNumber = 0;
    // Each passage gets a copy of its own: a route that passes the waypoint twice gets two. The
    // copies are stored before rte_redirect makes the route name them.
    for (const RouteId_t& routeKey : rte_find(key)) {
        std::vector<WaypointId_t> along = KeysAlong(mRoutes.find(routeKey)->second);
        for (WaypointId_t& via : along) {
            if (via == key) {
                via = NextFreeWaypoint(original, {this}, lastNumber);
                Waypoint_t copy = waypoint->second;
                copy.Symbol(Symbol_t::Dot);
                wpt_insert_new(via, copy);
            }
        }
        rte_redirect(routeKey, along);
    }
    // The inserts may have made the old iterator invalid.
    waypoint = wpt_find(key);
}

std::size_t Database_t::PerformWaypointErase(const WaypointId_t& key) {
    BeginChange(tables::Waypoints);
    return mWaypoints.erase(key);
}

void Database_t::wpt_block_redundant_copy(const WaypointId_t& key) {
    const auto entry = mWaypoints.find(key);
    if (entry != mWaypoints.end() && entry->first.IsReadOnly()) {
        // The mark is set in place, with no transaction and no recorded action.
        entry->second.Extensions().AddOrReplaceExtension(std::make_shared<RouteOnlyMark_t>(true),
                                                         0);
    }
}

void Database_t::rte_force_nonRedundant_wpt_copy() {
    for (const auto& [routeKey, route] : mRoutes) {
        if (routeKey.IsReadOnly()) {
            continue;
        }
        for (const RouteWaypoint_t& via : route.Vias()) {
            const wpt_iterator entry = wpt_find(via.key);
            if (entry != wpt_end() &&
                !entry->second.Extensions().GetExtension<RouteOnlyMark_t>(0)) {
                wpt_block_redundant_copy(via.key);
            }
        }
    }
}

wpt_iterator Database_t::UpdateAsCopy(const WaypointId_t& readOnlyKey, const Waypoint_t& waypoint,
                                      bool isJournalled) {
    WaypointId_t key = Writable(readOnlyKey);
    // The read-only waypoint still holds its name, so the copy needs another.
    wpt_unique_key(key);
    if (isJournalled) {
        Record<WptInsert_t>(key);
    }
    const wpt_iterator entry = mWaypoints.insert({key, waypoint}).first;
    mBroadcaster.wpt_change_key(readOnlyKey, key);
    if (mStackDistance) {
        StackForWaypoint(entry, *mStackDistance);
    }
    mBroadcaster.wpt_update(entry->first, entry->second);
    return entry;
}

// A route can name a waypoint that was erased. Before another takes that name, and with it a place
// in the route, this notes what the route named.
void Database_t::RecordRoutesNaming(const WaypointId_t& key) {
    if (PlaybackJournal()) {  // it holds these changes itself
        return;
    }
    for (const RouteId_t& routeKey : rte_find(key)) {
        TableChanges(tables::Routes);
        Record<RteRedirect_t>(routeKey, KeysAlong(mRoutes.find(routeKey)->second));
    }
}

// Gives the routes whose via points it changed.
std::set<RouteId_t> Database_t::RedirectVias(const WaypointId_t& oldKey,
                                             const WaypointId_t& newKey) {
    const std::set<RouteId_t> routes = rte_find(oldKey);
    // The index entry goes first and is built anew below, from the routes taken above. That also
    // works when both keys are equal, where the only effect is that the via points get the exact
    // type and case of newKey. Recording and broadcasting are left to the callers.
    mRoutesByWaypoint.erase(oldKey);
    for (const RouteId_t& routeKey : routes) {
        for (RouteWaypoint_t& via : Existing(mRoutes, routeKey)->second.Vias()) {
            if (via.key == oldKey) {
                via.key = newKey;
            }
        }
        InsertIntoWptToRouteTable(newKey, routeKey);
    }
    return routes;
}

void Database_t::FinishRedirect(const std::set<RouteId_t>& routes, const WaypointId_t& newKey,
                                bool renamesRoutes) {
    // Renamed only after the loop, since a rename changes the keys by which mRoutes is searched
    // here.
    std::vector<RouteId_t> misnamed;
    for (const RouteId_t& routeKey : routes) {
        const auto& [key, route] = *mRoutes.find(routeKey);
        if (key.IsAutoNamed() && !key.IsReadOnly() && BeginsOrEndsAt(route, newKey)) {
            misnamed.push_back(key);
        }
        mBroadcaster.rte_update(key, route);
    }
    // A journal that is played back holds the renames of the routes itself.
    if (renamesRoutes && !PlaybackJournal()) {
        for (const RouteId_t& key : misnamed) {
            RouteId_t renamed = key;
            rte_change_key(key, renamed);
        }
    }
}

}  // namespace udb
