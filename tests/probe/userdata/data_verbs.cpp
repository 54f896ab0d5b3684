// The user's database: opening and saving it, and what it holds.
#include "UDB/database/database_file.h"
#include "UDB/database/route_queries.h"
#include "UDB/doc_info.h"
#include "probe/maps/route_points.h"
#include "probe/userdata/data_edits.h"
#include "probe/userdata/data_session.h"
#include "probe/userdata/record_file.h"
#include "probe/userdata/record_keys.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using udb::Database_t;

// The file is opened before BeginSession() is entered, so if opening it throws, the current
// session and its undo journal remain. Once it succeeds, the old session is gone, with any changes
// that were not saved.
void Open(const Arguments_t& arguments, Answer_t& answer) {
    BeginSession(arguments.empty() ? std::make_unique<Database_t>()
                                   : udb::OpenDatabase(TextOf(arguments[0])));
    answer.Ok();
}

void Save(const Arguments_t& arguments, Answer_t& answer) {
    // If no session has begun yet, Session() begins one, and a new database is what gets saved.
    udb::SaveDatabase(Session().Database(), TextOf(arguments[0]));
    answer.Ok();
}

// The overloads of LineOf are picked by the types of key and record, which lets ListAll and
// ListSome serve all five tables. The first word is the kind, spelt as `data do` expects it. A new
// table needs an overload of its own here.
Arguments_t LineOf(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    return {"waypoint", NameWord(key), WordFrom(key.Type().Type()),
            PositionWord(waypoint.Position()), WordFrom(waypoint.Symbol())};
}

Arguments_t LineOf(const udb::RouteId_t& key, const udb::Route_t& route) {
    // The vias follow the name in the order of travel, so the line's length varies: a route R over
    // A and B gives route, R, A, B.
    Arguments_t line{"route", NameWord(key)};
    for (const udb::RouteWaypoint_t& via : route.Vias()) {
        line.push_back(NameWord(via.key));
    }
    return line;
}

Arguments_t LineOf(const udb::TrackId_t& key, const udb::Track_t& track) {
    return {"track", NameWord(key), NumberWord(track.size())};
}

Arguments_t LineOf(const udb::KmlOverlayDataId_t& key, const udb::KmlOverlayData_t& overlay) {
    return {"kml", NameWord(key), TextWord(overlay.FolderPath())};
}

Arguments_t LineOf(const udb::JnxOverlayDataId_t& key, const udb::JnxOverlayData_t& overlay) {
    const auto& file = overlay.JnxFilePath();
    // The value is fetched only if the path is known; otherwise the word none stands in its place.
    return {"raster", NameWord(key), file.IsKnown() ? TextWord(file.GetValue()) : "none"};
}

template <typename Table>
void ListAll(const Table& table, Answer_t& answer) {
    for (const auto& [key, record] : table) {
        answer.Line(LineOf(key, record));
    }
}

// Every key must be in the table, because the result of find() is used unchecked. That holds for
// ListInBox, which gets the keys from the same database and changes nothing before they are looked
// up.
template <typename Table, typename Key>
void ListSome(const Table& table, const std::set<Key>& keys, Answer_t& answer) {
    for (const Key& key : keys) {
        answer.Line(LineOf(key, table.find(key)->second));
    }
}

void ListInBox(const Database_t& database, const geo::Box_t& box, Answer_t& answer) {
    // Left as constructed, so it adds no condition of the caller's to the box. The searches for
    // overlays take none.
    const udb::Filter_t all;
    ListSome(database.Waypoints(), database.wpt_find(box, all), answer);
    ListSome(database.Routes(), database.rte_find(box, all), answer);
    ListSome(database.Tracks(), database.trk_find(box, all), answer);
    ListSome(database.KmlOverlays(), database.kovl_find(box), answer);
    ListSome(database.RasterOverlays(), database.jovl_find(box), answer);
}

void List(const Arguments_t& arguments, Answer_t& answer) {
    const Database_t& database = Session().Database();
    // With a box the answer ends after the records found in it; the active route, the maps and the
    // volume are listed only without one.
    if (!arguments.empty()) {
        ListInBox(database, BoxOf(arguments[0]), answer);
        return;
    }
    ListAll(database.Waypoints(), answer);
    ListAll(database.Routes(), answer);
    ListAll(database.Tracks(), answer);
    ListAll(database.KmlOverlays(), answer);
    ListAll(database.RasterOverlays(), answer);
    // Null while no route is active, and then the line is left out.
    if (const udb::Route0_t* active = database.Route0()) {
        answer.Line("active", NameWord(active->key), TruthWord(active->hasStoredTwin));
    }
    for (const udb::Map_t& map : database.Maps()) {
        answer.Line("map", NumberWord(map.ProductId()), NumberWord(map.MapId()), NameWord(map));
    }
    answer.Line("volume", TextWord(database.Volume().Label()));
}

// Works on a copy of the entry, so neither Duplicate() nor the writing touches the database or its
// journals.
template <typename Table, typename Key>
void WriteCopy(const Table& table, const Key& wanted, const std::string& to, Answer_t& answer) {
    auto [key, record] = CopyOfEntry(table, wanted);
    // Decided at compile time for each record type: one that has Duplicate() gets the call, and
    // for any other the branch is dropped, so it need not have that method.
    if constexpr (requires { record.Duplicate(); }) {
        record.Duplicate();
    }
    WriteRecordFile(to, udb::DatabaseInfo(), answer, key, record);
}

void Extract(const Arguments_t& arguments, Answer_t& answer) {
    const Database_t& database = Session().Database();
    const std::string& kind = arguments[0];
    if (kind == "waypoint") {
        WriteCopy(database.Waypoints(), WaypointKey(arguments[1]), arguments[2], answer);
    } else if (kind == "route") {
        WriteCopy(database.Routes(), RouteKey(arguments[1]), arguments[2], answer);
    } else if (kind == "track") {
        WriteCopy(database.Tracks(), TrackKey(arguments[1]), arguments[2], answer);
    } else {
        // Overlays end up here too: `data list` shows them, but they can't be extracted.
        throw WrongArguments_t();
    }
}

void Directions(const Arguments_t& arguments, Answer_t& answer) {
    const Database_t& database = Session().Database();
    const udb::Route_t route = CopyOfEntry(database.Routes(), RouteKey(arguments[0])).second;
    // The vias refer to waypoints by key, so the positions are looked up in the database that the
    // route came from.
    ListRoutePoints(route, udb::DatabaseWaypointPosition_t(database), answer);
}

constexpr Verb_t cVerbs[] = {
    {"data open", "[PATH]", "ok; goes on with that database, or with a new one", Open},
    {"data save", "PATH", "ok", Save},
    {"data list", "[BOX]", "a line a record: its kind, its name and more; or those in the box",
     List},
    {"data do", "STEP ARG…",
     "the notifications heard; steps are insert NAME POS [TYPE], route NAME VIA…, "
     "follow NAME PRODUCT PROFILE (a route, along the roads), color NAME NUMBER (a route's), "
     "active NAME, reorder NAME, simplify NAME LIMIT, rename KIND OLD NEW, erase KIND NAME, "
     "bulk KIND:NAME…, duplicate KIND:NAME…, merge PATH, copy PATH, gather, undo, redo, forget",
     EditData},
    {"data directions", "NAME", "the points of a route, as `route directions` lists them",
     Directions},
    {"data extract", "KIND NAME TO",
     "ok; writes a copy of a waypoint, route or track as a record file", Extract},
};

}  // namespace

// The table has static storage, so the span stays valid for as long as the program runs.
std::span<const Verb_t> DataVerbs() {
    return cVerbs;
}

}  // namespace probe
