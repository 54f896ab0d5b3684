/*
 * Runs the steps that change the user's database, one for each call. EditData finds the step in
 * cSteps by its first word, checks how many words follow and passes them with the session's
 * database to the step's function. That function turns names into keys and calls the database,
 * whose notifications the session logs. A change is then completed as one transaction, and what
 * was logged since the step began becomes the answer. Undo, redo and forget go to the superjournal
 * instead, which the session joined when it was built.
 */
#include "probe/userdata/data_edits.h"

#include <ranges>

#include "ART/routers/auto_router.h"
#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "UDB/database/route_queries.h"
#include "probe/maps/map_words.h"
#include "probe/userdata/data_session.h"
#include "probe/userdata/record_file.h"
#include "probe/userdata/record_keys.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using udb::Database_t;

// The keys of words that read "KIND:NAME".
struct Selection_t {
    explicit Selection_t(const Arguments_t& words) {
        for (const std::string& word : words) {
            const auto [kind, name] = TypeAndValue(word);
            Add(kind, name);
        }
    }

    // The sets swallow duplicates, so "track:A track:A" selects one track.
    void Add(const std::string& kind, const std::string& name) {
        if (kind == "waypoint") {
            waypoints.insert(WaypointKey(name));
        } else if (kind == "route") {
            routes.insert(RouteKey(name));
        } else if (kind == "track") {
            tracks.insert(TrackKey(name));
        } else if (kind == "kml") {
            kmlOverlays.insert(KmlKey(name));
        } else if (kind == "raster") {
            rasterOverlays.insert(RasterKey(name));
        } else {
            throw WrongArguments_t();
        }
    }

    std::set<udb::WaypointId_t> waypoints;
    std::set<udb::RouteId_t> routes;
    std::set<udb::TrackId_t> tracks;
    std::set<udb::KmlOverlayDataId_t> kmlOverlays;
    std::set<udb::JnxOverlayDataId_t> rasterOverlays;
};

// With the type and flags that it has in the table, if it is there.
template <typename Table, typename Key>
Key Stored(const Table& table, const Key& key) {
    // The lookup works with a key made from a name alone, and the table's own key is what comes
    // back. A key that isn't there is returned as given, which leaves it to the database call that
    // follows to deal with it.
    return table.contains(key) ? table.find(key)->first : key;
}

// Takes the key by value and changes just its name, so a key that came from Stored() keeps its
// type and flags.
template <typename Key>
Key Renamed(Key key, const std::string& name) {
    key.Name(NameOf(name));
    return key;
}

// ----- The steps. Each gets the words behind its name.

void Insert(Database_t& database, const Arguments_t& words) {
    using Type_t = udb::WaypointType_t::Type_t;
    // Without a third word the type is 0. Type_t::Last is handed over as the limit for the number,
    // which is then cast to the enumeration.
    const auto type = words.size() > 2 ? UnsignedOf(words[2], Type_t::Last) : 0;
    database.wpt_insert({NameOf(words[0]), static_cast<Type_t>(type)},
                        udb::Waypoint_t(PositionOf(words[1])));
}

void Route(Database_t& database, const Arguments_t& words) {
    udb::Route_t route;
    for (const std::string& name : words | std::views::drop(1)) {
        const udb::WaypointId_t key = Stored(database.Waypoints(), WaypointKey(name));
        // Each via carries the path that leads to it from the one before. For the vias A, B and C,
        // A gets an empty path, B the path from A, and C the path from B. The key is pushed only
        // after its leg is made, so via_end() still stands behind the previous via here.
        const udb::Path_t leg = route.empty()
                                    ? udb::Path_t()
                                    : udb::Path_t(std::prev(route.via_end())->key, key, database);
        route.push_back({key, {}}, leg, false);
    }
    route.UpdateRouteStats();
    udb::RouteId_t key = RouteKey(words[0]);
    // An empty name word marks the route as one that was named automatically.
    key.IsAutoNamed(key.Name().Str().empty());
    database.rte_insert(key, route);
}

// The change is made to a copy, and the table hears of it through rte_update(). If the change
// throws, as a failing route calculation may, the update is not reached and the stored route stays
// as it was.
template <typename Change>
void ChangeRoute(Database_t& database, const std::string& name, Change change) {
    udb::RouteId_t key = Stored(database.Routes(), RouteKey(name));
    udb::Route_t route = CopyOfEntry(database.Routes(), key).second;
    change(route);
    database.rte_update(key, route);
}

void Follow(Database_t& database, const Arguments_t& words) {
    ChangeRoute(database, words[0], [&](udb::Route_t& route) {
        // Set before the router is built, so that the profile is in the route by the time
        // regenerate() works on it.
        route.ProfileId(NumberOf<int>(words[2]));
        const mpl::MapFactory_t factory = FactoryOf(words[1], route.BoundingBox().Center());
        art::AutoRouter_t(route, factory, database).regenerate();
    });
}

void Color(Database_t& database, const Arguments_t& words) {
    const auto color = UnsignedOf(words[1], static_cast<int>(udb::Color_t::Transparent));
    ChangeRoute(database, words[0],
                [&](udb::Route_t& route) { route.Color(static_cast<udb::Color_t>(color)); });
}

void Active(Database_t& database, const Arguments_t& words) {
    const udb::Route0_t entry{Stored(database.Routes(), RouteKey(words[0]))};
    // There is one entry for the active route, not a table, so it is inserted the first time and
    // updated from then on.
    if (database.Route0()) {
        database.rt0_update(entry);
    } else {
        database.rt0_insert(entry);
    }
}

void Reorder(Database_t& database, const Arguments_t& words) {
    udb::OptimizeRoute(Stored(database.Routes(), RouteKey(words[0])), database, true);
}

void Simplify(Database_t& database, const Arguments_t& words) {
    auto [key, track] = CopyOfEntry(database.Tracks(), TrackKey(words[0]));
    SimplifyTrack(track, NumberOf<std::size_t>(words[1]));
    database.trk_update(key, track);
}

void Rename(Database_t& database, const Arguments_t& words) {
    const std::string& kind = words[0];
    if (kind == "waypoint") {
        const auto key = Stored(database.Waypoints(), WaypointKey(words[1]));
        database.wpt_change_key(key, Renamed(key, words[2]));
    } else if (kind == "route") {
        // Made from the new name alone, not from the stored key as for waypoints and tracks.
        udb::RouteId_t newKey = RouteKey(words[2]);
        database.rte_change_key(Stored(database.Routes(), RouteKey(words[1])), newKey);
    } else if (kind == "track") {
        const auto key = Stored(database.Tracks(), TrackKey(words[1]));
        database.trk_change_key(key, Renamed(key, words[2]));
    } else if (kind == "kml") {
        database.kovl_change_key(Stored(database.KmlOverlays(), KmlKey(words[1])),
                                 KmlKey(words[2]));
    } else if (kind == "raster") {
        database.jovl_change_key(Stored(database.RasterOverlays(), RasterKey(words[1])),
                                 RasterKey(words[2]));
    } else {
        throw WrongArguments_t();
    }
}

void Erase(Database_t& database, const Arguments_t& words) {
    const std::string& kind = words[0];
    if (kind == "waypoint") {
        database.wpt_erase(WaypointKey(words[1]));
    } else if (kind == "route") {
        database.rte_erase(RouteKey(words[1]));
    } else if (kind == "track") {
        database.trk_erase(TrackKey(words[1]));
    } else if (kind == "kml") {
        database.kovl_erase(KmlKey(words[1]));
    } else if (kind == "raster") {
        database.jovl_erase(RasterKey(words[1]), true);
    } else {
        throw WrongArguments_t();
    }
}

void Bulk(Database_t& database, const Arguments_t& words) {
    // All the words are parsed before the database is touched, so an unknown kind among them
    // erases nothing.
    const Selection_t chosen(words);
    database.bulk_erase(chosen.waypoints, chosen.routes, chosen.tracks, chosen.kmlOverlays,
                        chosen.rasterOverlays);
}

void Duplicate(Database_t& database, const Arguments_t& words) {
    const Selection_t chosen(words);
    // Built from no words, this just supplies empty sets for the call's parameters; nothing reads
    // them afterwards.
    Selection_t copies(Arguments_t{});
    database.bulk_duplicate(chosen.waypoints, chosen.routes, chosen.tracks, copies.waypoints,
                            copies.routes, copies.tracks, false);
}

void Merge(Database_t& database, const Arguments_t& words) {
    // The opened database is a temporary that lives to the end of this statement, and so for the
    // whole merge.
    udb::MergeDatabase(*udb::OpenDatabase(TextOf(words[0])), database, false);
}

void Copy(Database_t& database, const Arguments_t& words) {
    udb::CopyDbIntoDestination(*udb::OpenDatabase(TextOf(words[0])), database, false);
}

void Gather(Database_t& database, const Arguments_t&) {
    database.MergeOverlayImagesFromTemp();
    database.MergeGeoTaggedPhotosFromTemp();
}

// The database goes unused, as in Redo and Forget; the parameter is there to fit the signature in
// cSteps. The superjournal knows the session because EditData calls Session() before it runs a
// step.
void Undo(Database_t&, const Arguments_t&) {
    jnl::Superjournal().Undo();
}

void Redo(Database_t&, const Arguments_t&) {
    jnl::Superjournal().Redo();
}

void Forget(Database_t&, const Arguments_t&) {
    jnl::Superjournal().ClearUndoJournal();
    jnl::Superjournal().ClearRedoJournal();
}

// As an upper bound it never refuses anything, since no size exceeds SIZE_MAX.
constexpr std::size_t cAny = SIZE_MAX;

// The bounds count the words behind the step's name and are what makes the indexing in the steps
// valid: insert may use words[0] and words[1] freely, but has to look at the size before words[2].
// A new step needs a fewestWords that covers each word it reads unasked.
constexpr struct {
    const char* name;
    std::size_t fewestWords;
    std::size_t mostWords;
    void (*run)(Database_t&, const Arguments_t&);
    bool isChange = true;  // whose transaction is to be completed
} cSteps[] = {
    {"insert", 2, 3, Insert},    {"route", 1, cAny, Route},    {"active", 1, 1, Active},
    {"reorder", 1, 1, Reorder},  {"simplify", 2, 2, Simplify}, {"rename", 3, 3, Rename},
    {"erase", 2, 2, Erase},      {"bulk", 0, cAny, Bulk},      {"duplicate", 0, cAny, Duplicate},
    {"merge", 1, 1, Merge},      {"copy", 1, 1, Copy},         {"gather", 0, 0, Gather},
    {"undo", 0, 0, Undo, false}, {"redo", 0, 0, Redo, false},  {"forget", 0, 0, Forget, false},
    {"follow", 3, 3, Follow},    {"color", 2, 2, Color},
};

}  // namespace

void EditData(const Arguments_t& arguments, Answer_t& answer) {
    const auto& step = RowOf(cSteps, arguments[0]);
    const Arguments_t words(arguments.begin() + 1, arguments.end());
    if (words.size() < step.fewestWords || words.size() > step.mostWords) {
        throw WrongArguments_t();
    }
    Session_t& session = Session();
    // Empties the log of whatever came earlier, such as the notifications of a step that threw, so
    // the answer holds those of this step alone.
    session.TakeNotifications();
    try {
        step.run(session.Database(), words);
    } catch (...) {
        session.Complete();  // what it did before it failed can be undone by itself
        throw;
    }
    if (step.isChange) {
        session.Complete();
    }
    // Taken after Complete(), so that anything the completion broadcasts is included.
    const Arguments_t heard = session.TakeNotifications();
    answer.Line(heard.empty() ? Arguments_t{"none"} : heard);
}

}  // namespace probe
