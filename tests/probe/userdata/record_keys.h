/*
 * Turns the names that commands use into the typed keys of the database, and keys back into words.
 * Waypoint and track keys made here are of type User. Lookups give copies, and a missing key is an
 * exception rather than an empty result.
 */
#pragma once

#include <string>

#include "UDB/database/database.h"
#include "probe/words.h"

// How commands and answers name the records of a user's database.
namespace probe {

inline udb::Name_t NameOf(const std::string& word) {
    return udb::Name_t(TextOf(word));
}

inline std::string NameWord(const udb::Key_t& key) {
    return TextWord(key.Name().Str());
}

inline udb::WaypointId_t WaypointKey(const std::string& name) {
    return {NameOf(name), udb::WaypointType_t::User};
}

inline udb::RouteId_t RouteKey(const std::string& name) {
    return {NameOf(name), false};
}

inline udb::TrackId_t TrackKey(const std::string& name) {
    return {NameOf(name), udb::TrackType_t::User};
}

inline udb::KmlOverlayDataId_t KmlKey(const std::string& name) {
    return udb::KmlOverlayDataId_t(NameOf(name));
}

inline udb::JnxOverlayDataId_t RasterKey(const std::string& name) {
    return udb::JnxOverlayDataId_t(NameOf(name));
}

// Throws udb::KeyNotFound_t when the table has none.
template <typename Table, typename Key>
auto CopyOfEntry(const Table& table, const Key& key) {
    if (!table.contains(key)) {
        throw udb::KeyNotFound_t(key.String(), __FILE__, __LINE__);
    }
    // A copy stays valid when the table changes or the entry is erased later. The check above is
    // needed because the end of a table can't be dereferenced.
    return *table.find(key);
}

}  // namespace probe
