#pragma once

#include "UDB/database/merge.h"
#include "UDB/impl/keys.h"

// What the steps of a merge share. merge.cpp calls one after the other; "ours" is the destination's
// record everywhere, "theirs" the source's.
namespace udb {

void MergeTracks(Database_t& source, Database_t& destination, bool movesThem);
// Notes where theirs lie now, for the routes that pass them.
void MergeWaypoints(const Database_t& source, Database_t& destination, WaypointRenames_t& renames);
// Can discard the files of theirs that ours has already.
void MergeOverlays(Database_t& source, Database_t& destination, bool discardsFiles);

void InsertKmlOverlay(const Database_t& source, const KmlOverlayData_t& overlay,
                      Database_t& destination, const KmlOverlayDataId_t& key);

// Gives a waypoint of the destination a number that is free there, and in the source too unless its
// duplicate has it. Its routes follow. Gives the new key.
WaypointId_t MoveAside(const WaypointId_t& ourKey, const Database_t& source,
                       Database_t& destination);

bool HaveSameShape(const Route_t& a, const Route_t& b);  // their legs, not all of their nodes

// A waypoint of the user's would be lost in one that goes with its last route.
inline bool CanStandFor(const WaypointId_t& ours, const WaypointId_t& theirs) {
    return !ours.Type().IsRouteOnly() || !theirs.Type().IsUser();
}

inline bool CanStandFor(const RouteId_t&, const RouteId_t&) {
    return true;
}

// Routes name their waypoints, so a key that theirs takes over may not mean another one there.
inline bool IsNamedByOthers(const WaypointId_t&) {
    return true;
}

inline bool IsNamedByOthers(const RouteId_t&) {
    return false;
}

// The first of key, numbered(key, 1), numbered(key, 2) and so on that is free in both tables, or
// under which the destination has a duplicate of the record. Where others name the record, the
// source may have nothing else there, unless that duplicate stands for it as well.
template <typename Key, typename Record, typename Table, typename Numbered, typename IsSame>
Place_t<Key> FindPlace(const Key& key, const Record& record, const Table& source,
                       const Table& destination, Numbered numbered, IsSame isSame) {
    Key candidate = key;
    for (int number = 1;; ++number) {
        const auto ours = destination.find(candidate);
        const bool isFree = ours == destination.end();
        if (isFree || (CanStandFor(ours->first, key) && isSame(ours->second, record))) {
            const auto theirs = source.find(candidate);  // of any type, since it becomes ours too
            const auto isSameThere = [&] {
                return !IsNamedByOthers(key) || isSame(theirs->second, record) ||
                       isSame(ours->second, theirs->second);
            };
            if (theirs == source.end() || (!isFree && isSameThere())) {
                return {isFree ? Writable(candidate) : ours->first, !isFree};
            }
        }
        candidate = numbered(key, number);
    }
}

}  // namespace udb
