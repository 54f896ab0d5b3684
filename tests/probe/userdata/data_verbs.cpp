// One database of the user's, which lives from command to command.
#include <memory>
#include <ranges>
#include <utility>

#include "JNL/superjournal.h"
#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "UDB/database/route_queries.h"
#include "UDB/doc_info.h"
#include "probe/commands.h"
#include "probe/userdata/record_file.h"
#include "support/notification_log.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using udb::Database_t;

// The database with its journals, as a program with an Undo menu would keep it.
class Session_t : public jnl::SuperjournalDbIntf_t, private jnl::JournalPlaybackListener_t {
public:
    explicit Session_t(std::unique_ptr<Database_t> database) : mDatabase(std::move(database)) {
        mDatabase->record_to(&mUndoJournal);
        mDatabase->Broadcaster().Attach(&mLog);
        mUndoJournal.AddPlaybackListener(this);
        jnl::Superjournal().AddDb(this);
    }
    ~Session_t() override { jnl::Superjournal().RemoveDb(this); }

    Database_t& Database() { return *mDatabase; }
    Arguments_t TakeNotifications() { return mLog.Take(); }

    void Complete() { mDatabase->transaction_complete(); }

    void Undo() override { Play(mUndoJournal, mRedoJournal); }
    void Redo() override { Play(mRedoJournal, mUndoJournal); }
    void ClearUndoJournal() override { mUndoJournal.clear(); }
    void ClearRedoJournal() override { mRedoJournal.clear(); }
    jnl::Journal_t& UndoJournal() override { return mUndoJournal; }
    jnl::Journal_t& RedoJournal() override { return mRedoJournal; }

private:
    // A new change ends what could be redone.
    void PlaybackTransactionRecorded() override {
        if (!mDatabase->PlaybackJournal()) {
            ClearRedoJournal();
        }
    }
    void JournalCleared(jnl::Journal_t*) override {}

    void Play(jnl::Journal_t& from, jnl::Journal_t& into) {
        const Database_t::Saver_t saver(*mDatabase);
        mDatabase->record_to(&into);
        mDatabase->playback_from(from);
    }

    std::unique_ptr<Database_t> mDatabase;
    jnl::Journal_t mUndoJournal;
    jnl::Journal_t mRedoJournal;
    udb::testing::NotificationLog_t mLog;
};

// It lives until the process ends.
Session_t*& CurrentSession() {
    static Session_t* session = nullptr;
    return session;
}

void BeginSession(std::unique_ptr<Database_t> database) {
    delete std::exchange(CurrentSession(), nullptr);
    CurrentSession() = new Session_t(std::move(database));
}

Session_t& Session() {
    if (!CurrentSession()) {
        BeginSession(std::make_unique<Database_t>());
    }
    return *CurrentSession();
}

// ----- Keys.

udb::Name_t NameOf(const std::string& word) {
    return udb::Name_t(TextOf(word));
}

std::string NameWord(const udb::Key_t& key) {
    return TextWord(key.Name().Str());
}

udb::WaypointId_t WaypointKey(const std::string& name) {
    return {NameOf(name), udb::WaypointType_t::User};
}

udb::RouteId_t RouteKey(const std::string& name) {
    return {NameOf(name), false};
}

udb::TrackId_t TrackKey(const std::string& name) {
    return {NameOf(name), udb::TrackType_t::User};
}

udb::KmlOverlayDataId_t KmlKey(const std::string& name) {
    return udb::KmlOverlayDataId_t(NameOf(name));
}

udb::JnxOverlayDataId_t RasterKey(const std::string& name) {
    return udb::JnxOverlayDataId_t(NameOf(name));
}

// The keys of words that read "KIND:NAME".
struct Selection_t {
    explicit Selection_t(const Arguments_t& words) {
        for (const std::string& word : words) {
            const auto [kind, name] = TypeAndValue(word);
            Add(kind, name);
        }
    }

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
    return table.contains(key) ? table.find(key)->first : key;
}

template <typename Key>
Key Renamed(Key key, const std::string& name) {
    key.Name(NameOf(name));
    return key;
}

template <typename Table, typename Key>
auto CopyOfEntry(const Table& table, const Key& key) {
    if (!table.contains(key)) {
        throw udb::KeyNotFound_t(key.String(), __FILE__, __LINE__);
    }
    return *table.find(key);
}

// ----- The steps. Each gets the words behind its name.

void Insert(Database_t& database, const Arguments_t& words) {
    using Type_t = udb::WaypointType_t::Type_t;
    const auto type = words.size() > 2 ? UnsignedOf(words[2], Type_t::Last) : 0;
    database.wpt_insert({NameOf(words[0]), static_cast<Type_t>(type)},
                        udb::Waypoint_t(PositionOf(words[1])));
}

void Route(Database_t& database, const Arguments_t& words) {
    udb::Route_t route;
    for (const std::string& name : words | std::views::drop(1)) {
        const udb::WaypointId_t key = Stored(database.Waypoints(), WaypointKey(name));
        const udb::Path_t leg = route.empty()
                                    ? udb::Path_t()
                                    : udb::Path_t(std::prev(route.via_end())->key, key, database);
        route.push_back({key, {}}, leg, false);
    }
    route.UpdateRouteStats();
    udb::RouteId_t key = RouteKey(words[0]);
    key.IsAutoNamed(key.Name().Str().empty());
    database.rte_insert(key, route);
}

void Active(Database_t& database, const Arguments_t& words) {
    const udb::Route0_t entry{Stored(database.Routes(), RouteKey(words[0]))};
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
    const Selection_t chosen(words);
    database.bulk_erase(chosen.waypoints, chosen.routes, chosen.tracks, chosen.kmlOverlays,
                        chosen.rasterOverlays);
}

void Duplicate(Database_t& database, const Arguments_t& words) {
    const Selection_t chosen(words);
    Selection_t copies(Arguments_t{});
    database.bulk_duplicate(chosen.waypoints, chosen.routes, chosen.tracks, copies.waypoints,
                            copies.routes, copies.tracks, false);
}

void Merge(Database_t& database, const Arguments_t& words) {
    udb::MergeDatabase(*udb::OpenDatabase(TextOf(words[0])), database, false);
}

void Copy(Database_t& database, const Arguments_t& words) {
    udb::CopyDbIntoDestination(*udb::OpenDatabase(TextOf(words[0])), database, false);
}

void Gather(Database_t& database, const Arguments_t&) {
    database.MergeOverlayImagesFromTemp();
    database.MergeGeoTaggedPhotosFromTemp();
}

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

constexpr std::size_t cAny = SIZE_MAX;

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
};

// ----- The verbs.

void Open(const Arguments_t& arguments, Answer_t& answer) {
    BeginSession(arguments.empty() ? std::make_unique<Database_t>()
                                   : udb::OpenDatabase(TextOf(arguments[0])));
    answer.Ok();
}

void Save(const Arguments_t& arguments, Answer_t& answer) {
    udb::SaveDatabase(Session().Database(), TextOf(arguments[0]));
    answer.Ok();
}

void Do(const Arguments_t& arguments, Answer_t& answer) {
    const auto& step = RowOf(cSteps, arguments[0]);
    const Arguments_t words(arguments.begin() + 1, arguments.end());
    if (words.size() < step.fewestWords || words.size() > step.mostWords) {
        throw WrongArguments_t();
    }
    Session_t& session = Session();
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
    const Arguments_t heard = session.TakeNotifications();
    answer.Line(heard.empty() ? Arguments_t{"none"} : heard);
}

Arguments_t LineOf(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    return {"waypoint", NameWord(key), WordFrom(key.Type().Type()),
            PositionWord(waypoint.Position()), WordFrom(waypoint.Symbol())};
}

Arguments_t LineOf(const udb::RouteId_t& key, const udb::Route_t& route) {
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
    return {"raster", NameWord(key), file.IsKnown() ? TextWord(file.GetValue()) : "none"};
}

template <typename Table>
void ListAll(const Table& table, Answer_t& answer) {
    for (const auto& [key, record] : table) {
        answer.Line(LineOf(key, record));
    }
}

template <typename Table, typename Key>
void ListSome(const Table& table, const std::set<Key>& keys, Answer_t& answer) {
    for (const Key& key : keys) {
        answer.Line(LineOf(key, table.find(key)->second));
    }
}

void ListInBox(const Database_t& database, const geo::Box_t& box, Answer_t& answer) {
    const udb::Filter_t all;
    ListSome(database.Waypoints(), database.wpt_find(box, all), answer);
    ListSome(database.Routes(), database.rte_find(box, all), answer);
    ListSome(database.Tracks(), database.trk_find(box, all), answer);
    ListSome(database.KmlOverlays(), database.kovl_find(box), answer);
    ListSome(database.RasterOverlays(), database.jovl_find(box), answer);
}

void List(const Arguments_t& arguments, Answer_t& answer) {
    const Database_t& database = Session().Database();
    if (!arguments.empty()) {
        ListInBox(database, BoxOf(arguments[0]), answer);
        return;
    }
    ListAll(database.Waypoints(), answer);
    ListAll(database.Routes(), answer);
    ListAll(database.Tracks(), answer);
    ListAll(database.KmlOverlays(), answer);
    ListAll(database.RasterOverlays(), answer);
    if (const udb::Route0_t* active = database.Route0()) {
        answer.Line("active", NameWord(active->key), TruthWord(active->hasStoredTwin));
    }
    for (const udb::Map_t& map : database.Maps()) {
        answer.Line("map", NumberWord(map.ProductId()), NumberWord(map.MapId()), NameWord(map));
    }
    answer.Line("volume", TextWord(database.Volume().Label()));
}

template <typename Table, typename Key>
void WriteCopy(const Table& table, const Key& wanted, const std::string& to, Answer_t& answer) {
    auto [key, record] = CopyOfEntry(table, wanted);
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
        throw WrongArguments_t();
    }
}

constexpr Verb_t cVerbs[] = {
    {"data open", "[PATH]", "ok; goes on with that database, or with a new one", Open},
    {"data save", "PATH", "ok", Save},
    {"data list", "[BOX]", "a line a record: its kind, its name and more; or those in the box",
     List},
    {"data do", "STEP ARG…",
     "the notifications heard; steps are insert NAME POS [TYPE], route NAME VIA…, active NAME, "
     "reorder NAME, simplify NAME LIMIT, rename KIND OLD NEW, erase KIND NAME, "
     "bulk KIND:NAME…, duplicate KIND:NAME…, merge PATH, copy PATH, gather, undo, redo, forget",
     Do},
    {"data extract", "KIND NAME TO",
     "ok; writes a copy of a waypoint, route or track as a record file", Extract},
};

}  // namespace

std::span<const Verb_t> DataVerbs() {
    return cVerbs;
}

}  // namespace probe
