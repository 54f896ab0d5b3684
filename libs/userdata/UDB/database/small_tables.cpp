// Visits of geocaches, vehicles, maps and the volume.
#include <algorithm>
#include <limits>
#include <utility>

#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/impl/keys.h"

namespace udb {

namespace {

// Callers look the key up here before they begin a change, so a missing one throws with nothing
// altered. The message joins `kind` and the number, as in "VehicleId 7".
template <typename Table>
auto ExistingNumber(Table& table, std::int64_t key, const wchar_t* kind) {
    const auto entry = table.find(key);
    if (entry == table.end()) {
        throw KeyNotFound_t(kind + std::to_wstring(key), __FILE__, __LINE__);
    }
    return entry;
}

// A file may hold the greatest number there is. After that comes 0.
std::int64_t NumberAfter(std::int64_t key) {
    // Adding 1 to the greatest number would be a signed overflow, which is undefined.
    return key == std::numeric_limits<std::int64_t>::max() ? 0 : key + 1;
}

template <typename IsTaken>
void AdvanceToFree(std::int64_t& key, IsTaken isTaken) {
    // The given key is tried first and stays as it is when free. With 5 and 6 taken, 5 becomes 7.
    // The loop ends only if some number is free.
    while (isTaken(key)) {
        key = NumberAfter(key);
    }
}

bool IsOfSameCacheAndType(const GeocacheVisit_t& a, const GeocacheVisit_t& b) {
    return a.cacheCode == b.cacheCode && a.type == b.type;
}

// Works on its own copy, so callers can compare the result with the stored volume before they
// change anything.
Volume_t Labelled(Volume_t volume, const Database_t::Maps_t& maps) {
    volume.AutoLabel(maps);
    return volume;
}

}  // namespace

// ----- Visits.

Database_t::Visits_t::const_iterator Database_t::visit_insert(std::int64_t key,
                                                              const GeocacheVisit_t& visit) {
    CheckIsFree(mVisits, key);
    BeginChange(tables::Visits);
    // An insertion is recorded by its key alone, while updates and erasures also hand over the old
    // record.
    Record<GeocacheVisitInsert_t>(key);
    const auto entry = mVisits.emplace(key, visit).first;
    mBroadcaster.visit_insert(key, visit);
    return entry;
}

Database_t::Visits_t::const_iterator Database_t::visit_update(std::int64_t key,
                                                              const GeocacheVisit_t& visit) {
    const auto entry = ExistingNumber(mVisits, key, L"VititId ");
    BeginChange(tables::Visits);
    // The old visit must be recorded before the next line overwrites it.
    Record<GeocacheVisitUpdate_t>(key, entry->second);
    entry->second = visit;
    mBroadcaster.visit_update(key, entry->second);
    return entry;
}

std::size_t Database_t::visit_erase(std::int64_t key) {
    // An absent key returns 0 before any change begins, so nothing is recorded or told.
    if (!mVisits.contains(key)) {
        return 0;
    }
    BeginChange(tables::Visits);
    // The visit is moved out of the table because both the journal and the observers still need it
    // once its entry is gone.
    const GeocacheVisit_t visit = std::move(mVisits.extract(key).mapped());
    PushAfter(Prepare<GeocacheVisitErase_t>(key, visit),
              [&] { mBroadcaster.visit_erase(key, visit); });
    return 1;
}

void Database_t::visit_clear() {
    if (ClearTable(mVisits, tables::Visits)) {
        mBroadcaster.visit_clear();
    }
}

std::int64_t Database_t::visit_new_key() const {
    // Starts at the greatest key, which is taken, and so moves on to the next: keys 3 and 9 give
    // 10. An empty table gives 0. After the greatest possible number the search goes on from 0 and
    // finds the first gap.
    std::int64_t key = mVisits.empty() ? 0 : mVisits.rbegin()->first;
    visit_unique_key(key);
    return key;
}

void Database_t::visit_unique_key(std::int64_t& key) const {
    GloballyUniqueGeocacheVisitKey(key, {this});
}

void Database_t::GloballyUniqueGeocacheVisitKey(std::int64_t& key, const Databases_t& databases) {
    // The number has to be free in all the given databases, not just in one.
    AdvanceToFree(key, TakenIn(databases, &Database_t::mVisits));
}

bool Database_t::newer_visit_of_same_type_exists(const GeocacheVisit_t& visit) const {
    return std::ranges::any_of(mVisits, [&](const auto& entry) {
        // An equal time counts as newer, so a visit that is itself in the table makes this true.
        return IsOfSameCacheAndType(entry.second, visit) && entry.second.time >= visit.time;
    });
}

Database_t::Visits_t::const_iterator Database_t::visit_needs_update(
    const GeocacheVisit_t& visit) const {
    // Gives the first older visit in the order of keys, which need not be the oldest, or the end
    // if there is none. An equal time does not count as older.
    return std::ranges::find_if(mVisits, [&](const auto& entry) {
        return IsOfSameCacheAndType(entry.second, visit) && entry.second.time < visit.time;
    });
}

Database_t::Visits_t::const_iterator Database_t::visit_find_latest_for_geocache(
    const std::wstring& cacheCode) const {
    auto latest = mVisits.end();
    for (auto entry = mVisits.begin(); entry != mVisits.end(); ++entry) {
        const GeocacheVisit_t& visit = entry->second;
        // Undecided visits are passed over. As the comparison is strict, the visit with the lowest
        // key wins among those of the same time.
        if (visit.cacheCode == cacheCode && visit.type != GeocacheVisit_t::VisitType_t::Undecided &&
            (latest == mVisits.end() || visit.time > latest->second.time)) {
            latest = entry;
        }
    }
    return latest;
}

Database_t::Visits_t::const_iterator Database_t::visit_find_latest_for_geocache(
    const WaypointId_t& cache) const {
    return visit_find_latest_for_geocache(cache.Name().Str());
}

Database_t::Visits_t::const_iterator Database_t::visit_find_for_status(
    const WaypointId_t& cache, GeocacheVisit_t::VisitType_t type) const {
    // Searches from the greatest key down, so the key decides here and not the time of the visit.
    const auto last = std::find_if(mVisits.rbegin(), mVisits.rend(), [&](const auto& entry) {
        return entry.second.cacheCode == cache.Name().Str() && entry.second.type == type;
    });
    // The base of a reverse iterator lies one past its element, hence the step back. Without a
    // match there is nothing to step back to, so that case is handled first.
    return last == mVisits.rend() ? mVisits.end() : std::prev(last.base());
}

bool Database_t::update_geocache_symbol(const GeocacheVisit_t& visit) {
    const wpt_iterator entry = wpt_find({Name_t(visit.cacheCode), WaypointType_t::User});
    const bool isFound = visit.type == GeocacheVisit_t::VisitType_t::Found;
    // Only the symbol that contradicts the visit is replaced. A Found visit turns Geocache into
    // GeocacheFound, and a visit of another type does the reverse. A waypoint with any other
    // symbol is left alone, and the result is false.
    const Symbol_t outdated = isFound ? Symbol_t::Geocache : Symbol_t::GeocacheFound;
    if (entry == wpt_end() || entry->second.Symbol() != outdated) {
        return false;
    }
    // The stored waypoint keeps its old state until wpt_update() gets the changed copy.
    Waypoint_t cache = entry->second;
    cache.Symbol(isFound ? Symbol_t::GeocacheFound : Symbol_t::Geocache);
    cache.UpdateTimeStamp();
    wpt_update(entry->first, cache, true);
    return true;
}

// ----- Vehicles.

Database_t::Vehicles_t::const_iterator Database_t::vehicle_insert(std::int64_t key,
                                                                  const VehiclePtr_t& vehicle) {
    CheckIsFree(mVehicles, key);
    BeginChange(tables::Vehicles);
    Record<VehicleInsert_t>(key);
    // The table keeps a clone, so later changes to the caller's vehicle don't reach it. `vehicle`
    // must not be null, as it is dereferenced here.
    const auto entry = mVehicles.emplace(key, vehicle->Clone()).first;
    mBroadcaster.vehicle_insert(key, *vehicle);
    return entry;
}

Database_t::Vehicles_t::const_iterator Database_t::vehicle_update(std::int64_t key,
                                                                  const VehiclePtr_t& vehicle) {
    const auto entry = ExistingNumber(mVehicles, key, L"VehicleId ");
    BeginChange(tables::Vehicles);
    // The journal gets its own clone of the old vehicle, since the next line replaces the stored
    // one.
    Record<VehicleUpdate_t>(key, entry->second->Clone());
    entry->second = vehicle->Clone();
    mBroadcaster.vehicle_update(key, *entry->second);
    return entry;
}

std::size_t Database_t::vehicle_erase(std::int64_t key) {
    if (!mVehicles.contains(key)) {
        return 0;
    }
    BeginChange(tables::Vehicles);
    const VehiclePtr_t vehicle = mVehicles.extract(key).mapped();
    PushAfter(Prepare<VehicleErase_t>(key, vehicle->Clone()),
              [&] { mBroadcaster.vehicle_erase(key); });
    return 1;
}

void Database_t::vehicle_clear() {
    if (ClearTable(mVehicles, tables::Vehicles)) {
        mBroadcaster.vehicle_clear();
    }
}

void Database_t::vehicle_unique_key(std::int64_t& key) const {
    GloballyUniqueVehicleKey(key, {this});
}

void Database_t::GloballyUniqueVehicleKey(std::int64_t& key, const Databases_t& databases) {
    AdvanceToFree(key, TakenIn(databases, &Database_t::mVehicles));
}

Database_t::Vehicles_t::const_iterator Database_t::DefaultVehicle() const {
    // The first vehicle marked as default wins. If none is marked it is the one with the least
    // key, and for an empty table the end, which callers must not dereference.
    const auto marked = std::ranges::find_if(
        mVehicles, [](const auto& entry) { return entry.second->IsDefault(); });
    return marked == mVehicles.end() ? mVehicles.begin() : marked;
}

void Database_t::UpdateInvalidVehicleIdsInRoutes(std::int64_t goneKey) {
    auto successor = DefaultVehicle();
    // The default vehicle takes over the routes unless it is the one that goes. If 5 is the
    // default and goes while 2 stays, the routes pass to 2. As there are at least two vehicles
    // here, the search finds one.
    if (mVehicles.size() > 1 && successor->first == goneKey) {  // it is yet to be erased
        successor = std::ranges::find_if(mVehicles,
                                         [&](const auto& entry) { return entry.first != goneKey; });
    }
    // The keys are gathered first, so that no route is updated while mRoutes is being walked.
    std::vector<RouteId_t> users;
    for (const auto& [key, route] : mRoutes) {
        if (route.VehicleKey().IsKnown() && route.VehicleKey().GetValue() == goneKey) {
            users.push_back(key);
        }
    }
    using Key_t = glo::Optional_t<std::int64_t>;
    for (const RouteId_t& key : users) {
        Route_t route = rte_find(key)->second;
        // Without vehicles the routes get an unknown key. The test also keeps `successor` from
        // being dereferenced when it is the end.
        route.VehicleKey(mVehicles.empty() ? Key_t() : Key_t(successor->first));
        rte_update_noAutoname(key, route);
    }
}

// ----- Maps and the volume.

Database_t::Maps_t::const_iterator Database_t::map_insert(const Map_t& map) {
    CheckIsFree(mMaps, map);
    BeginChange(tables::Maps);
    Record<MapInsert_t>(map);
    const auto entry = mMaps.insert(map).first;
    // The label is derived from the maps, so this must follow the insertion. It does nothing if
    // the label stays the same.
    vol_update(mVolume);
    mBroadcaster.map_insert(map);
    return entry;
}

std::size_t Database_t::map_erase(const Map_t& map) {
    const auto entry = mMaps.find(map);
    if (entry == mMaps.end()) {
        return 0;
    }
    const Map_t erased = map;  // `map` may be the stored one
    BeginChange(tables::Maps);
    // Prepare() is evaluated before PushAfter() can run the lambda, so the entry is still in the
    // table when it is read.
    PushAfter(Prepare<MapErase_t>(*entry), [&] {
        RemoveMap(erased);
        mBroadcaster.map_erase(erased);
    });
    return 1;
}

// Neither records a MapErase_t nor tells of the erased map, unlike map_erase(). The volume is
// still relabelled, and that may be recorded and told.
std::size_t Database_t::PerformMapErase(const Map_t& map) {
    BeginChange(tables::Maps);
    return RemoveMap(map);
}

void Database_t::map_clear() {
    if (ClearTable(mMaps, tables::Maps)) {
        mBroadcaster.map_clear();
    }
}

std::map<std::uint32_t, std::size_t> Database_t::map_counts() const {
    std::map<std::uint32_t, std::size_t> counts;
    for (const Map_t& map : mMaps) {
        // A product gets its entry with its first map, so no count is 0.
        ++counts[map.ProductId()];
    }
    return counts;
}

const Volume_t& Database_t::vol_update(const Volume_t& volume) {
    // `volume` may be mVolume itself, as it is when maps change, because the label is set on a
    // copy. An unchanged result begins no transaction and tells nobody.
    if (const Volume_t labelled = Labelled(volume, mMaps); labelled != mVolume) {
        BeginChange(tables::Volumes);
        Record<VolUpdate_t>(mVolume);
        mVolume = labelled;
        mBroadcaster.vol_update(mVolume);
    }
    return mVolume;
}

void Database_t::vol_clear() {
    // The cleared volume is still labelled from the maps there are, so it is compared and stored
    // with that label.
    if (const Volume_t labelled = Labelled({}, mMaps); labelled != mVolume) {
        BeginChange(tables::Volumes);
        mVolume = labelled;
        mBroadcaster.vol_clear();
    }
}

std::size_t Database_t::RemoveMap(const Map_t& map) {
    // The map has to be gone before vol_update() derives the label from those that remain.
    const std::size_t count = mMaps.erase(map);
    vol_update(mVolume);
    return count;
}

}  // namespace udb
