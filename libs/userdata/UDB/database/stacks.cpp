/*
 * Groups waypoints that lie close together into stacks, for one current distance at a time. The
 * stacks of earlier distances stay in mStacks, so going back to one only hands out the roles again
 * and runs the checks queued for it. A new distance is built in three steps: clusters from the
 * spatial index, then the merging of stacks that are near each other, then the waypoints left
 * over. A waypoint knows only its stack and role for the current distance, so stacks and waypoints
 * must be changed together. Several steps rely on mStacks being ordered by id, with new stacks
 * last.
 */
#include <algorithm>
#include <iterator>

#include "UDB/database/database.h"
#include "UDB/impl/keys.h"
#include "UDB/impl/projection.h"
#include "UDB/impl/search.h"
#include "WIN/system_info.h"

namespace udb {

namespace {

// `distance` must not be negative, as the conversion to unsigned would make it huge.
geo::Semidiff_t Radius(geo::Semicircle_t distance) {
    return static_cast<std::uint32_t>(distance);
}

// The distance is limited before it is doubled, so the result lies between 0 and gcMaxLon: 100
// gives 200, and -5 gives 0.
geo::Semicircle_t Twice(geo::Semicircle_t distance) {
    return 2 * std::clamp(distance, 0, geo::gcMaxLon / 2);
}

}  // namespace

void Database_t::WptStackDist(const geo::Semicircle_t& distance) {
    if (mStackDistance == distance) {
        return;
    }
    mStackDistance = distance;
    // A distance that yielded no stack at all is not recognised here and is built anew.
    if (HasWptStacksForStackDist(distance)) {
        UpdateWptsForBuiltStackDist(distance);
        RunQueuedWptStackChecks(distance);
        return;
    }
    // Stack ids of the former distance would make StackForWaypoint() take these waypoints for
    // stacked.
    for (auto& [key, waypoint] : mWaypoints) {
        waypoint.ClearStackInfo();
    }
    // Most stacks are nodes of the index. Only what those leave is measured.
    for (const Waypoints_t::Found_t& cluster : mWaypoints.GroupByMinDistance(Twice(distance))) {
        StackCluster(cluster, distance);
    }
    // Merging comes first, so that the waypoints left over are measured against the final stacks.
    CombineWptStacks(distance);
    StackUnstackedWpts(distance);
}

bool Database_t::HasWptStacksForStackDist(geo::Semicircle_t distance) const {
    return std::ranges::any_of(
        mStacks, [&](const auto& entry) { return entry.second.StackDistance == distance; });
}

// A waypoint with a known proximity is never stacked, whatever its type.
bool Database_t::WptIsStackedType(const WaypointId_t& key, const Waypoint_t& waypoint) const {
    return !waypoint.Proximity().IsKnown() && mStackedTypes.contains(key.Type());
}

std::set<std::uint32_t> Database_t::stk_find(const geo::Circle_t& circle,
                                             geo::Semicircle_t distance) const {
    // The box only narrows the candidates. The lambda then demands the same stack distance and a
    // centre strictly within the radius. Stacks with an empty box are ruled out before their
    // centre is asked for.
    return KeysNear(mStacks, BoxAround(circle), [&](std::uint32_t, const WaypointStack_t& stack) {
        return stack.StackDistance == distance && !stack.Box.empty() &&
               geo::Distance(circle.centre, stack.Box.Center()) < circle.radius.Meters();
    });
}

Database_t::Stacks_t::const_iterator Database_t::stk_insert(std::uint32_t id,
                                                            const WaypointStack_t& stack) {
    CheckIsFree(mStacks, id);
    return mStacks.insert({id, stack}).first;
}

Database_t::Stacks_t::const_iterator Database_t::stk_update(std::uint32_t id,
                                                            const WaypointStack_t& stack) {
    const auto entry = mStacks.find(id);
    if (entry == mStacks.end()) {
        throw KeyNotFound_t(L"Waypoint stack", __FILE__, __LINE__);
    }
    mStacks.assign(entry, stack);
    return entry;
}

void Database_t::stk_clear() {
    for (auto& [key, waypoint] : mWaypoints) {
        waypoint.ClearStackInfo();
    }
    mStacks.clear();
    // Without this, asking for the same distance again would return at once and build no stacks.
    mStackDistance.reset();
}

std::uint32_t Database_t::NextWptStackId() const {
    // One past the greatest id, so a new stack comes last: ids 0 and 4 give 5. The id of an erased
    // last stack is given out again.
    return mStacks.empty() ? 0 : std::prev(mStacks.end())->first + 1;
}

void Database_t::UpdateWptsForBuiltStackDist(geo::Semicircle_t distance) {
    for (auto& [key, waypoint] : mWaypoints) {
        if (WptIsStackedType(key, waypoint)) {
            waypoint.ClearStackInfo();
        }
    }
    for (const auto& [id, stack] : mStacks) {
        if (stack.StackDistance == distance) {
            AssignRoles(id, stack);
        }
    }
}

// Nothing queues waypoints that change: restacking one takes it out of the stacks of all other
// distances.
void Database_t::RunQueuedWptStackChecks(geo::Semicircle_t distance) {
    const auto [first, last] = mStackChecks.equal_range(distance);
    for (auto check = first; check != last; ++check) {
        // The waypoint may have been erased since its check was queued.
        if (const auto entry = mWaypoints.find(check->second); entry != mWaypoints.end()) {
            Restack(entry, distance);
        }
    }
    mStackChecks.erase(first, last);
}

void Database_t::CombineWptStacks(geo::Semicircle_t distance) {
    for (const auto& [id, stack] : mStacks) {  // only later ones are erased on the way
        if (stack.StackDistance == distance && !stack.Combined) {
            // `id` refers to the key in the map and stays valid, because the parent's entry is
            // replaced in place and not erased. If 1 absorbs 2, the loop goes on with 3.
            AbsorbNeighbours(id, distance);
        }
    }
}

void Database_t::StackUnstackedWpts(geo::Semicircle_t distance) {
    for (wpt_iterator entry = wpt_begin(); entry != wpt_end(); ++entry) {
        StackForWaypoint(entry, distance);
    }
}

glo::Optional_t<std::uint32_t> Database_t::StackForWaypoint(wpt_iterator entry,
                                                            geo::Semicircle_t distance) {
    const auto& [key, waypoint] = *entry;
    // Waypoints that are already stacked, or can't be, keep what they have. The others join a
    // stack that is near enough, or else found one with their unstacked neighbours. The result is
    // unknown if there are none.
    if (waypoint.StackId().IsKnown() || !WptIsStackedType(key, waypoint)) {
        return waypoint.StackId();
    }
    if (const auto id = StackToJoin(waypoint.Position(), distance)) {
        WaypointStack_t stack = stk_find(*id)->second;
        stack.AddWaypoint(key, waypoint);
        stk_update(*id, stack);
        mWaypoints.find(key)->second.MakeStackChild(*id);
        return id.value();
    }
    // The waypoint itself goes first, which makes it the top of a new stack.
    std::vector<WaypointId_t> members{key};
    for (const WaypointId_t& near :
         wpt_find({waypoint.Position(), Radius(distance)}, {}, Filter_t())) {
        const Waypoint_t& neighbour = wpt_find(near)->second;
        // The search also finds the waypoint itself. Neighbours that belong to a stack are not
        // taken out of it.
        if (near != key && WptIsStackedType(near, neighbour) && !neighbour.StackId().IsKnown()) {
            members.push_back(near);
        }
    }
    FoundStack(members, distance);
    // `waypoint` refers to the stored record, so it shows the id that FoundStack() may just have
    // set.
    return waypoint.StackId();
}

void Database_t::RemoveWaypointFromStacks(const WaypointId_t& key) {
    for (auto next = mStacks.begin(); next != mStacks.end();) {
        // Moves on before the entry is used, since it may be erased below.
        const auto entry = next++;
        if (entry->second.Members.contains(key)) {
            WaypointStack_t stack = entry->second;
            stack.RemoveWaypoint(key);
            mStacks.assign(entry, stack);
        }
        // A stack needs two members, so the last one is released and the stack goes.
        if (entry->second.Members.size() == 1) {
            const auto last = mWaypoints.find(entry->second.Members.begin()->first);
            // The stack may belong to another distance than the current one. The last member then
            // carries the id of a different stack, which must stay.
            if (last != mWaypoints.end() && last->second.StackId() == entry->first) {
                last->second.ClearStackInfo();
            }
            mStacks.erase(entry);
        }
    }
}

void Database_t::StackCluster(const Waypoints_t::Found_t& cluster, geo::Semicircle_t distance) {
    std::vector<WaypointId_t> members;
    for (const auto& entry : cluster) {
        if (WptIsStackedType(entry->first, entry->second)) {
            members.push_back(entry->first);
        }
    }
    FoundStack(members, distance);
}

// The first member is the top. One alone makes no stack.
void Database_t::FoundStack(const std::vector<WaypointId_t>& members, geo::Semicircle_t distance) {
    if (members.size() < 2) {
        return;
    }
    const std::uint32_t id = NextWptStackId();
    WaypointStack_t stack(distance);
    for (const WaypointId_t& key : members) {
        AddChild(id, stack, key);
    }
    // Must follow the loop, which makes every member a child, the first included.
    mWaypoints.find(members.front())->second.MakeStackTop(id);
    stack.RebuildBoundingBox();
    stk_insert(id, stack);
}

// Leaves the box to the caller: rebuilding it for each of thousands of photos would take long.
void Database_t::AddChild(std::uint32_t id, WaypointStack_t& stack, const WaypointId_t& key) {
    if (const auto entry = mWaypoints.find(key); entry != mWaypoints.end()) {
        stack.Members.emplace(entry->first, entry->second.Position());
        entry->second.MakeStackChild(id);
    }
}

// The later stacks whose centres are near that of the parent become part of it.
void Database_t::AbsorbNeighbours(std::uint32_t parentId, geo::Semicircle_t distance) {
    const auto parent = mStacks.find(parentId);
    WaypointStack_t combined = parent->second;
    // The centre is taken once, so the reach does not shift as stacks are absorbed. With a
    // distance of 100 and centres at 0, 80 and 160 on a line, the first takes the second but not
    // the third.
    const geo::Position_t centre = combined.Box.Center();
    for (auto next = std::next(parent); next != mStacks.end();) {
        const auto entry = next++;
        const WaypointStack_t& stack = entry->second;
        if (stack.StackDistance == distance && !stack.Combined &&
            geo::Semidiff_t(centre, stack.Box.Center()) <= Radius(distance)) {
            for (const auto& [key, position] : stack.Members) {
                // The former top of an absorbed stack becomes a child too. The parent's own top
                // keeps its role.
                AddChild(parentId, combined, key);
            }
            mStacks.erase(entry);
        }
    }
    combined.RebuildBoundingBox();
    // From now on the stack neither absorbs others nor is absorbed.
    combined.Combined = true;
    stk_update(parentId, combined);
}

// The newest of those that are near enough.
std::optional<std::uint32_t> Database_t::StackToJoin(const geo::Position_t& position,
                                                     geo::Semicircle_t distance) const {
    std::optional<std::uint32_t> found;
    // The set is in ascending order, so the last match is the one with the greatest id.
    for (const std::uint32_t id : stk_find({position, Radius(distance)}, distance)) {
        if (geo::Semidiff_t(stk_find(id)->second.Box.Center(), position) <
            Radius(Twice(distance))) {
            found = id;
        }
    }
    return found;
}

// The member with the least key becomes the top.
void Database_t::AssignRoles(std::uint32_t id, const WaypointStack_t& stack) {
    // Becomes true at the first member that exists. A missing one is only logged and does not use
    // up the place of the top.
    bool hasTop = false;
    for (const auto& [key, position] : stack.Members) {
        const auto entry = mWaypoints.find(key);
        if (entry == mWaypoints.end()) {
            win::Log(L"WARNING: found a nonexistent wpt ID in UpdateWptsForBuiltStackDist().");
        } else if (std::exchange(hasTop, true)) {
            entry->second.MakeStackChild(id);
        } else {
            entry->second.MakeStackTop(id);
        }
    }
}

void Database_t::Restack(Waypoints_t::iterator entry, geo::Semicircle_t distance) {
    // Both steps must precede StackForWaypoint(). It would return at once for a waypoint with a
    // stack id, and could otherwise let it join a stack that still lists it.
    entry->second.ClearStackInfo();
    RemoveWaypointFromStacks(entry->first);
    StackForWaypoint(entry, distance);
}

}  // namespace udb
