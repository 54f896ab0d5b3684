/*
 * Keeps the table of routes and what hangs on it: the index mRoutesByWaypoint, the numbers free
 * for names, and the single entry mRoute0. A change such as rte_update checks its input, calls
 * BeginChange, alters the table through a helper, records an action for undo and then tells
 * mBroadcaster. The index must match the via points, so UnlinkVias runs before these change and
 * LinkVias after. At the end, waypoints that exist for routes alone are erased if no route passes
 * them any longer.
 */
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

#include "GLO/blackbox.h"
#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/impl/keys.h"
#include "UDB/impl/texts.h"
#include "WIN/system_info.h"

namespace udb {

namespace {

// The key of a geocache is only its code; the listing has the name that people know.
std::wstring NameOfEnd(const WaypointId_t& key, const Database_t::Databases_t& databases) {
    // The databases are asked in their order, and the first that has the listing wins. If none has
    // it, the code in the key has to serve as the name.
    if (key.Type() == WaypointType_t::Geocache) {
        for (const Database_t* database : databases) {
            const wpt_iterator entry = database->wpt_find(key);
            if (entry != database->wpt_end() && entry->second.GeocacheData().IsKnown()) {
                return entry->second.GeocacheData().GetValue().name;
            }
        }
    }
    return key.Name().Str();
}

RouteId_t UnnumberedAutoKey(const Route_t& route, const Database_t::Databases_t& databases) {
    // The name is made from the two ends alone, so routes with the same ends but different via
    // points between them get the same one here. FirstFreeRoute tells them apart by a number.
    const std::wstring name =
        route.empty() ? Text("IDS_UDB_390")
                      : Text("IDS_UDB_391", NameOfEnd(route.via_begin()->key, databases),
                             NameOfEnd(std::prev(route.via_end())->key, databases));
    return {Name_t(name), true};
}

// A waypoint that the route passes twice is in the set once. Callers take this set before a route
// is changed or erased, to know afterwards which waypoints it may have left behind.
std::set<WaypointId_t> ViaKeys(const Route_t& route) {
    std::set<WaypointId_t> keys;
    for (const RouteWaypoint_t& via : route.Vias()) {
        keys.insert(via.key);
    }
    return keys;
}

// Where the leg of a via point begins, or else the one before ends.
std::optional<geo::Position_t> PlaceByLegs(const Route_t& route, Route_t::const_via_iterator via) {
    if (const geo::Polyline_t& leg = via->path.Polyline(); !leg.empty()) {
        return leg.front();
    }
    // The start has no leg before it, so std::prev must not be reached for it.
    if (via != route.via_begin()) {
        const geo::Polyline_t& before = std::prev(Route_t::const_iterator(via))->Path().Polyline();
        if (!before.empty()) {
            return before.back();
        }
    }
    return std::nullopt;
}

// Decides whether a rename has anything to do. A change of the automatic flag alone counts as one,
// even if the name stays.
bool IsSameInAllRespects(const RouteId_t& a, const RouteId_t& b) {
    return a.Name().Equals(b.Name()) && a.IsAutoNamed() == b.IsAutoNamed();
}

}  // namespace

rte_iterator Database_t::rte_insert(RouteId_t& key, const Route_t& route) {
    key.IsReadOnly(false);
    if (key.IsAutoNamed()) {
        // The name is written to the caller's key, which so tells under what key the route was
        // stored.
        key = MakeAutoName(route, nullptr);
    }
    return rte_insert_noAutoname(key, route);
}

rte_iterator Database_t::rte_insert_noAutoname(const RouteId_t& key, const Route_t& route) {
    // The stored key is the writable form of the given one, so the action and the broadcast use
    // entry->first instead of `key`.
    const rte_iterator entry = RouteInsertNoAutoname(Writable(key), route);
    Record<RteInsert_t>(entry->first);
    mBroadcaster.rte_insert(entry->first, route);
    return entry;
}

rte_iterator Database_t::rte_update(RouteId_t& key, const Route_t& route) {
    return rte_update_helper(key, route, true);
}

rte_iterator Database_t::rte_update_noAutoname(const RouteId_t& key, const Route_t& route) {
    // The helper writes the final key back, and the copy keeps that from the caller's constant
    // key.
    RouteId_t copy = key;
    return rte_update_helper(copy, route, false);
}

rte_iterator Database_t::rte_update_helper(RouteId_t& key, const Route_t& route, bool isNaming) {
    const auto stored = Existing(mRoutes, key);
    // If the caller passed a reference to the key inside the table, the result must not be written
    // back through it further down: the table changes its keys itself, in ReplaceRoute.
    const bool isStoredKey = &key == &stored->first;
    if (isStoredKey) {
        win::Log(L"WARNING: unsafe modification of aKey");
        glo::Blackbox().Add("Unsafe modification of aKey");
    }
    if (!stored->second.empty() || !route.empty()) {  // a file may have brought it without any
        ValidateVias(key, route);
    }
    // These are copies, since ReplaceRoute overwrites the stored route and may change its key,
    // while the undo action, the broadcast and the search for left-over waypoints still need the
    // old ones.
    const auto [oldKey, oldRoute] = *stored;
    BeginChange(tables::Routes);

    RouteId_t newKey = key;
    Route_t newRoute = route;
    // A read-only route stays as it is, and the change goes to a writable copy beside it. Its
    // read-only waypoints are copied too, and it needs a key of its own because the original keeps
    // the old one.
    if (oldKey.IsReadOnly()) {
        for (RouteWaypoint_t& via : newRoute.Vias()) {
            const wpt_iterator waypoint = wpt_find(via.key);
            if (waypoint != wpt_end() && waypoint->first.IsReadOnly()) {
                CopyViaWaypoint(via);
            }
        }
        rte_unique_key(newKey);
    }
    // An empty route has no ends, so it keeps the wanted key even if that is marked as automatic.
    const bool hasEnds = !newRoute.empty();  // to be named after
    newKey = KeyToStoreUnder(newKey, newRoute, isNaming && hasEnds, oldKey);
    const rte_iterator entry = ReplaceRoute(oldKey, newKey, newRoute);
    if (!isStoredKey) {
        key = newKey;
    }

    if (newKey == oldKey) {
        Record<RteUpdate_t>(oldKey, oldRoute);
    } else {
        // The new key is recorded first and the old content second, under the new key. Undo runs
        // backwards: it finds the route by its new key, restores the content, and then gives back
        // the old key.
        RecordNewKey(oldKey, newKey);
        Record<RteUpdate_t>(newKey, oldRoute);
        mBroadcaster.rte_change_key(oldKey, newKey);
    }
    mBroadcaster.rte_update(newKey, entry->second);
    // This must follow the replacement, since a waypoint counts as left over by what the index
    // says now. One that the new route still passes stays.
    EraseLeftOvers(ViaKeys(oldRoute));
    return entry;
}

void Database_t::rte_change_key(const RouteId_t& oldKey, RouteId_t& newKey) {
    rte_change_key_helper(oldKey, newKey, true);
}

void Database_t::rte_change_key_noAutoname(const RouteId_t& oldKey, const RouteId_t& newKey) {
    // The helper writes to the new key while it still reads the old one, so they must not be the
    // same object.
    base::Assert(&oldKey != &newKey);
    RouteId_t copy = newKey;
    rte_change_key_helper(oldKey, copy, false);
}

void Database_t::rte_change_key_helper(const RouteId_t& oldKey, RouteId_t& newKey, bool isNaming) {
    base::Assert(&oldKey != &newKey);
    // An automatic key goes on even if it is the same, because the names of the ends may have
    // changed since and give another name.
    if (!newKey.IsAutoNamed() && IsSameInAllRespects(oldKey, newKey)) {
        return;
    }
    auto [from, route] = *Existing(mRoutes, oldKey);
    if (!isNaming || !newKey.IsAutoNamed()) {
        EntryToRename(mRoutes, from, newKey);
    }
    BeginChange(tables::Routes);

    // Renaming a read-only route stores a writable copy under the new key. Here the waypoints of
    // its via points are copied whether or not they are read-only themselves.
    if (from.IsReadOnly()) {
        for (RouteWaypoint_t& via : route.Vias()) {
            CopyViaWaypoint(via);
        }
    }
    const RouteId_t to = KeyToStoreUnder(newKey, route, isNaming, from);
    ReplaceRoute(from, to, route);
    newKey = to;
    // An automatic name may come out as it was. Then there is nothing to undo or to announce.
    if (!IsSameInAllRespects(from, to)) {
        RecordNewKey(from, to);
        mBroadcaster.rte_change_key(from, to);
    }
}

void Database_t::rte_redirect(const RouteId_t& key, const std::vector<WaypointId_t>& waypoints) {
    auto& [storedKey, route] = *Existing(mRoutes, key);
    // There must be one waypoint for each via point, in the order of the route, as the loop below
    // steps through both together without a check of its own.
    base::Assert(waypoints.size() == route.via_size());
    BeginChange(tables::Routes);
    // The old keys are recorded and unlinked while the route still holds them. Once the loop has
    // overwritten them, UnlinkVias would look under the new waypoints and leave the old index
    // entries behind.
    Record<RteRedirect_t>(storedKey, KeysAlong(route));
    UnlinkVias(storedKey, route);
    auto next = waypoints.begin();
    for (RouteWaypoint_t& via : route.Vias()) {
        via.key = *next++;
    }
    LinkVias(storedKey, route);
    mBroadcaster.rte_update(storedKey, route);
}

std::size_t Database_t::rte_erase(const RouteId_t& key) {
    const auto entry = mRoutes.find(key);
    if (entry == mRoutes.end()) {
        return 0;
    }
    BeginChange(tables::Routes);
    if (entry->first.IsReadOnly()) {
        return 0;
    }
    const RouteId_t erased = key;  // `key` may be the stored one
    // Once the route is erased, its via points can no longer be read, so their keys are gathered
    // first.
    const std::set<WaypointId_t> passed = ViaKeys(entry->second);
    // The action is prepared while the route still exists but pushed after the erasure. So an
    // action that RouteErase records for mRoute0 comes before it in the journal.
    PushAfter(Prepare<RteErase_t>(entry->first, entry->second), [&] {
        RouteErase(erased);
        mBroadcaster.rte_erase(erased);
    });
    EraseLeftOvers(passed);
    return 1;
}

void Database_t::RestoreWaypointsOf(Route_t& route) {
    // Holds the place of the via point before. One that is missing and has no leg to tell its
    // place is put there, and a missing start without a leg gets the default position.
    geo::Position_t position;
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        wpt_iterator stored = wpt_find(via->key);
        if (stored == wpt_end()) {
            win::Log(L"missing route via waypoint " + via->key.Name().Str() +
                     L", attempting recovery...");
            position = PlaceByLegs(route, via).value_or(position);
            stored =
                wpt_insert(via->key, {position, {}, {}, DisplayMode_t::SymbolOnly, Symbol_t::Dot});
        }
        position = stored->second.Position();
        // The via point takes the key as it is stored, which may differ in details from the one it
        // was looked up by.
        via->key = stored->first;
    }
}

void Database_t::RestoreRouteWaypoints() {
    for (auto& [key, route] : mRoutes) {
        RestoreWaypointsOf(route);
    }
}

void Database_t::rte_clear() {
    // The numbering starts over in either case, also when the function returns just below.
    mNextRouteNumber = 1;
    mFreeRouteNumbers.ReleaseAll();
    if (!ClearTable(mRoutes, tables::Routes)) {
        return;
    }
    std::set<WaypointId_t> passed;
    // The exchange empties the index but keeps its keys for the loop. EraseLeftOvers needs it
    // empty, because a waypoint that is still in the index does not count as left over.
    for (const auto& [key, routes] : std::exchange(mRoutesByWaypoint, {})) {
        passed.insert(passed.end(), key);
    }
    mRoute0.reset();
    mBroadcaster.rte_clear();
    EraseLeftOvers(passed);
}

void Database_t::rte_new_key(RouteId_t& key) const {
    NameByNumber(mRoutes, mNextRouteNumber, key);
    key.IsAutoNamed(false);
}

void Database_t::rte_unique_key(RouteId_t& key) const {
    GloballyUniqueRteKey(key, {this});
}

void Database_t::GloballyUniqueRteKey(RouteId_t& key, const Databases_t& databases) {
    const auto isTaken = TakenIn(databases, &Database_t::mRoutes);
    // An empty name without the automatic flag asks for a numbered one. It comes from the first
    // database, and is then checked against the whole list like another key.
    if (key.Name().Str().empty() && !key.IsAutoNamed()) {
        databases.front()->rte_new_key(key);
    }
    key = FirstFreeRoute(key, databases, isTaken);
}

RouteId_t Database_t::MakeAutoName(const Route_t& route, const RouteId_t* current) const {
    return MakeGloballyUniqueAutoName(route, {this}, current);
}

RouteId_t Database_t::MakeGloballyUniqueAutoName(const Route_t& route, const Databases_t& databases,
                                                 const RouteId_t* current) {
    const RouteId_t key = UnnumberedAutoKey(route, databases);
    // A route that already has the plain name keeps it and does not get a number because of
    // itself. Without databases there is nothing that the name could clash with.
    if (databases.empty() || (current && *current == key)) {
        return key;
    }
    return FirstFreeRoute(key, databases, TakenIn(databases, &Database_t::mRoutes));
}

// Gives the key itself if it is free, or else a numbered form of it. `without` names a key whose
// own number is to count as free, as when its route is about to be renamed.
RouteId_t Database_t::FirstFreeRoute(const RouteId_t& key, const Databases_t& databases,
                                     const std::function<bool(const RouteId_t&)>& isTaken,
                                     const RouteId_t* without) {
    if (!isTaken(key)) {
        return key;
    }
    int number = 1;
    // The search starts at the highest of the numbers that the databases propose. If they propose
    // 3 and 5, it starts at 5, and if 5 and 6 are taken it ends at 7.
    for (const Database_t* database : databases) {
        const FreeNumbers_t& numbers = database->mFreeRouteNumbers;
        number = std::max(number, without ? numbers.LowestWithout(without->Name(), key.Name())
                                          : numbers.LowestOf(key.Name()));
    }
    while (isTaken(NumberedRteKey(key, number))) {
        ++number;
    }
    // What was learned is kept for the next search, but only with a single database. With several,
    // a number may be taken in one and free in another.
    if (databases.size() == 1) {
        databases.front()->mFreeRouteNumbers.AreTakenBelow(number, key.Name());
    }
    return NumberedRteKey(key, number);
}

void Database_t::ValidateRoute(const RouteId_t& key, const Route_t& route) const {
    CheckIsFree(mRoutes, key);
    ValidateVias(key, route);
}

rte_iterator Database_t::RouteInsert(RouteId_t& key, const Route_t& route) {
    if (key.IsAutoNamed()) {
        key = MakeAutoName(route, nullptr);
    }
    return RouteInsertNoAutoname(key, route);
}

// Stores the route and its index entries, but records no action and tells no listener. The
// rte_insert functions add both.
rte_iterator Database_t::RouteInsertNoAutoname(const RouteId_t& key, const Route_t& route) {
    // The check comes before BeginChange, so that a route that is refused leaves the table as it
    // was.
    ValidateRoute(key, route);
    BeginChange(tables::Routes);
    const auto entry = mRoutes.insert({key, route}).first;
    // It is the stored route that is linked, not the argument, as LinkVias may replace the keys of
    // its via points.
    LinkVias(key, entry->second);
    return entry;
}

void Database_t::InsertIntoWptToRouteTable(const WaypointId_t& waypoint, const RouteId_t& route) {
    mRoutesByWaypoint[waypoint].insert(route);
}

std::size_t Database_t::RouteErase(const RouteId_t& key) {
    const auto entry = mRoutes.find(key);
    if (entry == mRoutes.end() || entry->first.IsReadOnly()) {
        return 0;
    }
    if (mRoute0 && mRoute0->key == key) {
        Record<Rt0Erase_t>(*mRoute0);  // before the route's action, so it is undone after that
    }
    // Both the index and the free numbers are updated while the entry still exists. `key` is read
    // here for the last time before the erasure and so may not refer to the entry after it.
    UnlinkVias(entry->first, entry->second);
    mFreeRouteNumbers.Release(key.Name());
    mRoutes.erase(entry);
    // This has to follow the erasure, since it clears mRoute0 when its route is no longer in the
    // table.
    ValidateRoute0();
    return 1;
}

std::size_t Database_t::PerformRouteErase(const RouteId_t& key, const Route_t& route,
                                          std::set<WaypointId_t>& leftOver) {
    const std::set<WaypointId_t> passed = ViaKeys(route);
    BeginChange(tables::Routes);
    const std::size_t count = RouteErase(key);
    // The index must no longer hold the route here, or its own waypoints would seem to be in use.
    // They are gathered for the caller and not erased.
    std::ranges::copy_if(passed, std::inserter(leftOver, leftOver.end()),
                         [this](const WaypointId_t& waypoint) { return IsLeftOver(waypoint); });
    return count;
}

const Route0_t* Database_t::rt0_insert(const Route0_t& entry) {
    // There is room for one entry, so a second insertion is refused with the key of the first.
    if (mRoute0) {
        throw KeyExists_t(mRoute0->key, __FILE__, __LINE__);
    }
    Existing(mRoutes, entry.key);
    BeginChange(tables::Route0);
    Record<Rt0Insert_t>();
    mRoute0 = entry;
    mBroadcaster.rt0_insert(entry);
    return Route0();
}

const Route0_t* Database_t::rt0_update(const Route0_t& entry) {
    if (!mRoute0) {
        throw KeyNotFound_t(entry.key.String(), __FILE__, __LINE__);
    }
    BeginChange(tables::Route0);
    // The action takes the old entry, so it must be recorded before the assignment.
    Record<Rt0Update_t>(*mRoute0);
    mRoute0 = entry;
    mBroadcaster.rt0_update(entry);
    return Route0();
}

void Database_t::rt0_erase() {
    if (mRoute0) {
        BeginChange(tables::Route0);
        Record<Rt0Erase_t>(*mRoute0);
        mRoute0.reset();
        mBroadcaster.rt0_erase();
    }
}

// Unlike rt0_erase, this records no action. When a route is erased, RouteErase has already
// recorded one for mRoute0.
void Database_t::rt0_clear() {
    if (mRoute0) {
        BeginChange(tables::Route0);
        mRoute0.reset();
        mBroadcaster.rt0_clear();
    }
}

void Database_t::ValidateRoute0() {
    if (mRoute0 && !mRoutes.contains(mRoute0->key)) {
        rt0_clear();
    }
}

void Database_t::ValidateVias(const RouteId_t& key, const Route_t& route) const {
    // Undo brings a route back as it was: also an empty one from a file, or one whose waypoint had
    // been erased or is yet to come back.
    if (PlaybackJournal()) {
        return;
    }
    if (route.empty()) {
        throw InvalidRoute_t(key, __FILE__, __LINE__);
    }
    // A via point is accepted if some route already passes its waypoint or if the waypoint is
    // stored.
    for (const RouteWaypoint_t& via : route.Vias()) {
        if (!mRoutesByWaypoint.contains(via.key)) {  // those may also name one that was erased
            Existing(mWaypoints, via.key);
        }
    }
}

// The old key counts as free, unless its route is read-only and stays.
RouteId_t Database_t::KeyToStoreUnder(const RouteId_t& wanted, const Route_t& route, bool isNaming,
                                      const RouteId_t& oldKey) const {
    // A key that is not to be named automatically is used as wanted, without a search for a free
    // number.
    if (!isNaming || !wanted.IsAutoNamed()) {
        return Writable(wanted);
    }
    const auto isTaken = [&](const RouteId_t& key) {
        return mRoutes.contains(key) && (key != oldKey || oldKey.IsReadOnly());
    };
    // The old key is passed on too, so that its number can be used again. A route whose ends are
    // unchanged need not move to the next number.
    return FirstFreeRoute(UnnumberedAutoKey(route, {this}), {this}, isTaken, &oldKey);
}

// Stores the route in the place of the old one, or beside it if that is read-only.
rte_iterator Database_t::ReplaceRoute(const RouteId_t& oldKey, const RouteId_t& newKey,
                                      const Route_t& route) {
    BeginChange(tables::Routes);
    if (oldKey.IsReadOnly()) {
        const auto copy = mRoutes.insert({newKey, route}).first;
        LinkVias(newKey, copy->second);
        return copy;
    }
    auto entry = mRoutes.find(oldKey);
    // The stored via points are needed to find the index entries, so they are unlinked before the
    // assignment replaces them.
    UnlinkVias(oldKey, entry->second);
    mRoutes.assign(entry, route);
    LinkVias(newKey, entry->second);
    if (IsSameInAllRespects(oldKey, newKey)) {
        return entry;
    }
    // mRoute0 refers to its route by key and has to follow the rename, or ValidateRoute0 would
    // later find no such route and clear it.
    if (mRoute0 && mRoute0->key == oldKey) {
        mRoute0->key = newKey;
        TableChanges(tables::Route0);
    }
    mFreeRouteNumbers.Release(oldKey.Name());
    return mRoutes.rekey(entry, newKey);
}

void Database_t::RecordNewKey(const RouteId_t& oldKey, const RouteId_t& newKey) {
    // The read-only original is still there under its key. To undo this means to remove the copy,
    // not to rename it back.
    if (oldKey.IsReadOnly()) {
        Record<RteInsert_t>(newKey);
    } else {
        Record<RteChangeKey_t>(oldKey, newKey);
    }
}

// Lets the via point name a new, writable copy of its waypoint, if that was not erased.
void Database_t::CopyViaWaypoint(RouteWaypoint_t& via) {
    const wpt_iterator original = wpt_find(via.key);
    if (original != wpt_end()) {
        via.key = Writable(original->first);
        // The original stays in the table, so the copy needs a key of its own before it is
        // inserted.
        wpt_unique_key(via.key);
        WaypointInsert(via.key, original->second);
    }
}

// The via points take the stored keys, as they do when a file is read. One that differed in type or
// case would not get that back when a rename of its waypoint is undone.
void Database_t::LinkVias(const RouteId_t& key, Route_t& route) {
    for (RouteWaypoint_t& via : route.Vias()) {
        if (const wpt_iterator waypoint = wpt_find(via.key); waypoint != wpt_end()) {
            via.key = waypoint->first;
        }
        // A via point without a stored waypoint is indexed under the key it has. ValidateVias
        // relies on that to accept a waypoint that was erased.
        InsertIntoWptToRouteTable(via.key, key);
    }
}

void Database_t::UnlinkVias(const RouteId_t& key, const Route_t& route) {
    for (const WaypointId_t& waypoint : ViaKeys(route)) {
        std::set<RouteId_t>& routes = mRoutesByWaypoint[waypoint];
        routes.erase(key);
        // No empty set may stay behind: ValidateVias and IsLeftOver take the mere presence of a
        // waypoint in the index to mean that a route passes it.
        if (routes.empty()) {
            mRoutesByWaypoint.erase(waypoint);
        }
    }
}

// Unlike ViaKeys, this keeps the order and the repetitions, so the result has one key for each via
// point, as rte_redirect requires.
std::vector<WaypointId_t> Database_t::KeysAlong(const Route_t& route) {
    std::vector<WaypointId_t> keys;
    for (const RouteWaypoint_t& via : route.Vias()) {
        keys.push_back(via.key);
    }
    return keys;
}

bool Database_t::IsLeftOver(const WaypointId_t& key) const {
    const wpt_iterator entry = wpt_find(key);
    // A waypoint of another type stays even if no route passes it.
    return entry != wpt_end() && entry->first.Type().IsRouteOnly() &&
           !mRoutesByWaypoint.contains(key);
}

void Database_t::EraseLeftOvers(const std::set<WaypointId_t>& candidates) {
    if (PlaybackJournal()) {  // it holds those erasures itself
        return;
    }
    for (const WaypointId_t& key : candidates) {
        if (IsLeftOver(key)) {
            wpt_erase(key);
        }
    }
}

}  // namespace udb
