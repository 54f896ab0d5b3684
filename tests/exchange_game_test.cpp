// Two computers and a device exchange the user's data on all ways, in random order, while people go
// on editing. Each merge is judged by what the records told before it.
#include <deque>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <random>

#include "ADV/adventure.h"
#include "ADV/bundle.h"
#include "FITEX/reader.h"
#include "FITEX/writer.h"
#include "GPXEX/gpx_file.h"
#include "IOX/testing.h"
#include "KML/imagery.h"
#include "THR/cancel.h"
#include "UDB/data_folders.h"
#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "UDB/database/route_queries.h"
#include "XIF/image.h"
#include "ZIP/zip_file.h"
#include "support/told_records.h"

namespace {

using namespace udb::testing;
using udb::Database_t;
using DatabasePtr_t = std::unique_ptr<Database_t>;

// Gives the first line, in the order of the set, that is in wanted but not in there. An empty
// string means that none is missing, which is just what Expect() takes as no fault, so the result
// can be handed on unchecked. Swapping the arguments asks for news instead of losses.
std::string FirstMissing(const std::set<std::string>& wanted, const std::set<std::string>& there) {
    const auto missing = std::ranges::find_if(
        wanted, [&](const std::string& line) { return !there.contains(line); });
    return missing == wanted.end() ? "" : *missing;
}

// One side of the exchange. The database writes its changes into the undo journal through a
// pointer, so a Computer_t has to stay where it was made for as long as it lives.
class Computer_t {
public:
    Computer_t(const std::string& name, const std::wstring& folder) : name(name), folder(folder) {
        std::filesystem::create_directories(folder);
        database->record_to(&undo);
    }

    // Saves the data, and starts anew with them.
    void Restart() {
        // What counts after this is only what the file gave back. The journals are emptied because
        // they belong to the old database, and the new one has to be told again where to record.
        // References to the old database are dead afterwards.
        udb::SaveDatabase(*database, folder + L"mine");
        undo.clear();
        redo.clear();
        database = udb::OpenDatabase(folder + L"mine");
        database->record_to(&undo);
    }

    const std::string name;
    const std::wstring folder;
    // The journals stand before the database, so they are destroyed after it and the pointer it
    // records to stays valid to the end.
    jnl::Journal_t undo;
    jnl::Journal_t redo;
    DatabasePtr_t database = std::make_unique<Database_t>();
};

// Each move has a seed of its own, so it stays the same when others are left out.
class Game_t {
public:
    // The seed also decides on the names, and by which way the computers exchange their data in the
    // end.
    Game_t(std::wstring folder, unsigned seed) : mFolder(std::move(folder)), mSeed(seed) {
        // ShortestStory() plays many games in the same folder, and each has to begin without the
        // files of the one before.
        std::filesystem::remove_all(mFolder);
        for (const char* name : {"laptop", "desktop"}) {
            // The slash at the end is needed, since file names are simply appended to the folder,
            // as in folder + L"mine".
            mComputers.emplace_back(name, mFolder + plat::ReadableWide(name) + L"/");
        }
    }

    // Gives the first fault, with all that led to it.
    std::string Play(const std::vector<unsigned>& moves) {
        // An exception counts as a fault like any other, so it also comes with its story and can
        // be shortened by leaving out moves.
        try {
            for (const unsigned move : moves) {
                mRandom.seed(move);
                mNow += 60;
                Move();
            }
            // The ending draws from the game's own seed, so its choices do not depend on how many
            // numbers the last move has used up.
            mRandom.seed(mSeed);
            // The lowest bit of the seed already decides on the names, so it is divided away
            // first. Seed 9 gives 9 / 2 = 4 and 4 % 4 = 0, so adventures are shared; seed 10 gives
            // 5 and 5 % 4 = 1, so data are shared, by cWays[5], which is "FIT".
            mSeed / 2 % 4 == 0 ? ShareAdventures() : ShareData();
        } catch (const std::exception& error) {
            Expect("thrown: ", error.what());
        }
        return mFault.empty() ? "" : mStory + "  " + mFault + "\n";
    }

private:
    // From 0 up to limit - 1; the limit must not be 0. Each call uses up one number, so one call
    // more or less within a move changes all that follows in that move, and a seed known to fail
    // may then tell another story.
    std::size_t Below(std::size_t limit) { return mRandom() % limit; }
    template <typename Value, std::size_t Count>
    Value OneOf(const Value (&values)[Count]) {
        return values[Below(Count)];
    }
    // Gives end() for an empty table, where Below() would divide by zero. Callers have to compare
    // with the end before they look at the entry.
    template <typename Table>
    auto Any(const Table& table) {
        return table.empty() ? table.end() : std::next(table.begin(), Below(table.size()));
    }
    // Of three digits, so that none is the beginning of another.
    int Number() { return 100 + static_cast<int>(Below(900)); }
    std::wstring Numbered(const std::wstring& text) { return std::to_wstring(Number()) + text; }

    // Not all formats keep that many digits.
    double Measured() { return Number() + 0.4 * Below(997) / 997; }

    void Tell(const std::string& what) { mStory += "  " + what + "\n"; }
    // Names the computer of the current move, so it needs mHere, which Move() sets. What happens
    // in the endings is told by the other overload.
    void Tell(const std::string& what, const udb::Key_t& key) {
        Tell(mHere->name + ": " + what + " " + plat::ReadableUtf8(key.Name().Str()));
    }

    // Half of the games have names that fit all units.
    std::wstring Name() {
        static const wchar_t* const cShort[] = {L"LAKE", L"HUT", L"PORT", L"SHOP", L"PEAK"};
        static const wchar_t* const cLong[] = {L"Lake", L"Hütte", L"Straßer", L"Home",
                                               L"Gasthaus zur schönen Aussicht am See"};
        // There are only five names to choose from, so both computers soon have different places
        // of the same name, and the merge has to keep them apart.
        return mSeed % 2 == 0 ? OneOf(cShort) : OneOf(cLong);
    }
    geo::Position_t Place() {
        // One of 20 rows and 20 columns of cells. The added fraction keeps the place off the edge
        // of its cell. Two calls can give exactly the same place. This is drawn in a statement of
        // its own, as the order in which arguments are evaluated is not fixed.
        const double north = (Below(20) + 0.123456) / gcCellsPerDegree;
        return At(47 + north, 8 + (Below(20) + 0.234567) / gcCellsPerDegree);
    }

    void Move() {
        using Move_t = void (Game_t::*)();
        // An entry that stands here several times comes up more often: Exchange has 5 of the 24.
        // Exchange and ReadTour are overloaded, and the type Move_t selects the ones without
        // parameters. Any change of this list gives the known seeds other games.
        static constexpr Move_t cMoves[] = {
            &Game_t::AddPlace,         &Game_t::AddPlace,     &Game_t::EditPlace,
            &Game_t::EditPlace,        &Game_t::RenamePlace,  &Game_t::MovePlace,
            &Game_t::AddRoute,         &Game_t::AddRoute,     &Game_t::AddTrack,
            &Game_t::EditTrackOrRoute, &Game_t::AddGeocache,  &Game_t::Erase,
            &Game_t::TakePhoto,        &Game_t::BuyMap,       &Game_t::RecordLog,
            &Game_t::HideTrack,        &Game_t::WriteCaption, &Game_t::ReadTour,
            &Game_t::ReadTour,         &Game_t::Exchange,     &Game_t::Exchange,
            &Game_t::Exchange,         &Game_t::Exchange,     &Game_t::Exchange};
        // After a fault the remaining moves do nothing, so ShortestStory() can drop them and still
        // gets the same fault.
        if (!mFault.empty()) {
            return;
        }
        mHere = &mComputers[Below(2)];
        (this->*OneOf(cMoves))();
        Here().transaction_complete();
    }
    Database_t& Here() { return *mHere->database; }

    // ----- What people do.

    void Edit(udb::Waypoint_t& waypoint) {
        static const int cSymbols[] = {10, 37, 56, 150};
        // The numbers in the texts make it likely that two edits differ, so a lost one can be told
        // from a kept one. Case 8 empties fields, so that merges also meet a later state that has
        // less than an earlier one.
        switch (Below(10)) {
            case 0:
                waypoint.Description(
                    Numbered(L" Straße am Fluß,\nsonntags erst ab zehn Uhr, im Winter nie, und für "
                             L"Gäste gibt es keinen Platz"));
                break;
            case 1:
                waypoint.Description(Numbered(L" steps"));
                break;
            case 2:
                waypoint.Altitude(Measured());
                break;
            case 3:
                waypoint.Symbol(udb::Symbol_t(OneOf(cSymbols)));
                break;
            case 4:
                waypoint.Address(Numbered(L" Main Street"));
                waypoint.City(Numbered(L" Bavaria"));
                waypoint.PostalCode(Numbered(L""));
                break;
            case 5:
                waypoint.Links(udb::Links_t({L"http://example.com/" + Numbered(L"")}));
                break;
            case 6:
                waypoint.ContactInfos({{Numbered(L" 555"), std::nullopt}});
                break;
            case 7:
                waypoint.UserCategories({Numbered(L" huts")});
                waypoint.Categories(1 << Below(16));
                break;
            case 8:
                waypoint.Description(L"");
                waypoint.ContactInfos({});
                waypoint.Proximity({});
                break;
            default:
                waypoint.Proximity(Measured());
        }
        // Set with each edit, since the time of the last change is what tells the newer of two
        // states of a place.
        waypoint.TimeStamp(glo::Time_t(mNow));
    }

    void Add(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
        // A name that is taken leaves the old place as it is, and nothing is told.
        if (!Here().Waypoints().contains(key)) {
            Tell("new place", key);
            Here().wpt_insert(key, waypoint);
        }
    }

    void AddPlace() {
        const udb::WaypointId_t key = Wpt(Name());
        udb::Waypoint_t waypoint(Place());
        // Up to eleven edits, where a later one may replace what an earlier one has set. With a
        // count of 0 Edit() never runs, so the time stamp is set once more below.
        for (std::size_t count = Below(12); count > 0; --count) {
            Edit(waypoint);
        }
        waypoint.CreationTime(glo::Time_t(mNow));
        waypoint.TimeStamp(glo::Time_t(mNow));
        Add(key, waypoint);
    }

    void AddGeocache() {
        udb::Waypoint_t cache(Place());
        cache.GeocacheData(udb::GeocacheData_t());
        cache.Symbol(udb::Symbol_t::Geocache);
        // The number grows by one with each move, so no two of a game's few dozen moves make the
        // same listing. In the first move mNow is 1700000060, which gives 28333334 and the name
        // GC334.
        Add(Wpt(L"GC" + std::to_wstring(mNow / 60 % 1000), Type_t::Geocache), cache);
    }

    // Listings stay as their site wrote them, also where a unit has made plain places of them.
    static bool IsListing(const udb::WaypointId_t& key) {
        return key.Name().Str().starts_with(L"GC");
    }

    template <typename Change>
    void ChangePlace(const std::string& what, Change change) {
        const auto entry = Any(Here().Waypoints());
        if (entry != Here().wpt_end() && !IsListing(entry->first)) {
            // Key and waypoint are copied, since entry points into the very table that the update
            // changes.
            const udb::WaypointId_t key = entry->first;
            udb::Waypoint_t waypoint = entry->second;
            Tell(what, key);
            change(waypoint);
            Here().wpt_update(key, waypoint, true);
            // The legs of these routes still lead to where the place was before. Without this a
            // moved place and its routes would contradict each other, and merges would be judged
            // by data that no program leaves behind.
            for (const udb::RouteId_t& route : Here().rte_find(key)) {
                StraightenLegs(route);
            }
        }
    }
    // As the programs calculate the routes of a changed place anew.
    void StraightenLegs(udb::RouteId_t key) {
        udb::Route_t route = Here().rte_find(key)->second;
        const udb::DatabaseWaypointPosition_t places(Here());
        // std::next() needs at least one point, and there is one, as the route was found by a
        // place in it. A point holds the way to the one after it, so of three points the first two
        // get a new path and the last one keeps what it has.
        for (auto point = route.begin(), next = std::next(point); next != route.end();
             point = next++) {
            point->Path({point->Position(places), next->Position(places)});
        }
        Here().rte_update_noAutoname(key, route);
    }
    void EditPlace() {
        ChangePlace("edits", [this](udb::Waypoint_t& waypoint) { Edit(waypoint); });
    }
    void MovePlace() {
        ChangePlace("moves", [this](udb::Waypoint_t& waypoint) {
            waypoint.Position(Place());
            waypoint.TimeStamp(glo::Time_t(mNow));
        });
    }
    void RenamePlace() {
        const auto entry = Any(Here().Waypoints());
        udb::WaypointId_t name = Wpt(Name());
        if (entry != Here().wpt_end() && !Here().Waypoints().contains(name) &&
            !IsListing(entry->first)) {
            // The new key takes over the type, so a renamed photo still counts as a photo.
            name.Type(entry->first.Type());
            Tell("renames to " + plat::ReadableUtf8(name.Name().Str()), entry->first);
            Here().wpt_change_key(entry->first, name);
        }
    }

    // Along a road, or straight.
    void AddRoute() {
        udb::Route_t route;
        geo::Position_t last;
        // Gives the leg from the last point to this one, and then makes this one the last. So it
        // has to be called exactly once for each point, in the order of the route.
        const auto legTo = [&last](const geo::Position_t& next) {
            return udb::Path_t(std::exchange(last, next), next);
        };
        for (std::size_t count = 2 + Below(2); count > 0; --count) {
            const auto place = Any(Here().Waypoints());
            // Gives up the whole route when there is no place, or when the same place would follow
            // itself. via_end() leads to the last place even if a plain point has been put after
            // it. With a single place in the data no route can come about.
            if (place == Here().wpt_end() ||
                (!route.empty() && std::prev(route.via_end())->key == place->first)) {
                return;
            }
            if (!route.empty() && Below(2) == 0) {
                udb::RouteNode_t node;
                node.position = Place();
                route.push_back(node, legTo(node.position));
            }
            udb::RouteWaypoint_t via(place->first, {});
            // Never for the first place. The others get a layover or a stop duration in one case
            // of three, but not both.
            if (!route.empty() && Below(3) == 0) {
                (Below(2) == 0 ? via.layover : via.stopDuration) = glo::TimeSpan_t(Number());
            }
            route.push_back(via, legTo(place->second.Position()), true);
        }
        if (Below(3) == 0) {
            route.Description(Numbered(L" bends"));
        }
        if (Below(3) == 0) {
            route.Color(udb::Color_t::Red);
        }
        udb::RouteId_t key = Rte(Below(3) == 0 ? Numbered(L" miles") : L"");
        if (!Here().Routes().contains(key)) {
            Here().rte_insert(key, route);
            Tell("new route", key);
        }
    }

    udb::Track_t Recorded() {
        udb::Track_t track;
        // Decided once for the whole track, so all its points have a speed or none has, and
        // likewise for the depth.
        const bool hasSpeed = Below(2) == 0, hasDepth = Below(3) == 0;
        for (int index = 0; index < 4; ++index) {
            // The last point is at mNow + 30 and the next move begins at mNow + 60, so tracks of
            // different moves never overlap in time.
            udb::Trackpoint_t point(Place(), glo::Time_t(mNow + 10 * index), Measured());
            point.Temperature = 10 + 0.1 * Below(200);
            if (hasDepth) {
                point.Depth = 0.1 * Below(400);
            }
            if (hasSpeed) {
                point.Speed = 1.0 + Below(9);
            }
            point.NewSegment = index > 0 && Below(3) == 0;
            track.push_back(point);
        }
        return track;
    }
    void AddTrack() {
        udb::TrackId_t key = Trk(L"Walk");
        // All begin with the same name. If it is taken, the key itself is changed to a free one,
        // so it has to be told and inserted only after this.
        if (Here().Tracks().contains(key)) {
            Here().trk_unique_key(key);
        }
        Tell("new track", key);
        Here().trk_insert(key, Recorded());
    }
    void HideTrack() {
        const auto entry = Any(Here().Tracks());
        if (entry != Here().trk_end()) {
            udb::Track_t track = entry->second;
            track.IsDisplayed(!track.IsDisplayed());
            Tell(track.IsDisplayed() ? "shows" : "hides", entry->first);
            Here().trk_update(udb::TrackId_t(entry->first), track);
        }
    }

    void EditTrackOrRoute() {
        const auto track = Any(Here().Tracks());
        const auto route = Any(Here().Routes());
        // With no tracks a route is always edited. With tracks but no routes, nothing happens in
        // half of the cases.
        if (track != Here().trk_end() && Below(2) == 0) {
            udb::Track_t edited = track->second;
            edited.Description(Numbered(L" stones"));
            Tell("edits", track->first);
            Here().trk_update(udb::TrackId_t(track->first), edited);
        } else if (route != Here().rte_end()) {
            udb::Route_t edited = route->second;
            edited.Description(Numbered(L" curves"));
            Tell("edits", route->first);
            Here().rte_update_noAutoname(udb::RouteId_t(route->first), edited);
        }
    }

    // Somebody's tour, as a file without waypoints. Many call their places alike, and people read
    // such files again and again.
    void ReadTour() {
        if (mTours.empty() || Below(2) == 0) {
            MakeTour();
        }
        // Draws among all tours so far, so even after MakeTour() an old one may be read again,
        // perhaps by the same computer.
        ReadTour(mTours[Below(mTours.size())], *mHere);
    }
    // Some are earlier ones with another note.
    void MakeTour() {
        std::string gpx;
        if (!mTours.empty() && Below(3) == 0) {
            // The route keeps its name and its places. Its old note is cut out, so a tour never
            // has more than one, and below it gets a new one or stays without.
            gpx = ContentOf(mTours.back());
            Cut(gpx, "<desc>", "</desc>");
        } else {
            gpx = R"(<gpx version="1.1" creator="club" xmlns="http://www.topografix.com/GPX/1/1">)";
            gpx += "<rte><name>" + std::to_string(Number()) + " km</name>";
            for (const std::wstring& name :
                 {std::wstring(L"START"), Name(), std::wstring(L"GOAL")}) {
                const geo::Position_t place = Place();
                gpx += "<rtept lat=\"" + std::to_string(place.LatDegrees()) + "\" lon=\"" +
                       std::to_string(place.LonDegrees()) + "\"><name>" + plat::ReadableUtf8(name) +
                       "</name></rtept>";
            }
            gpx += "</rte></gpx>";
        }
        if (Below(2) == 0) {
            // rfind() gives the start of the last end tag, and the search begins somewhere before
            // that, so it always finds one. The note goes in front of the tag, and so inside one
            // of the three points.
            const std::size_t end = gpx.find("</rtept>", Below(gpx.rfind("</rtept>")));
            gpx.insert(end, "<desc>" + std::to_string(Number()) + " steps</desc>");
        }
        mTours.push_back(PutOnCard(L"tour.gpx", gpx));
    }
    void ReadTour(const std::wstring& path, Computer_t& computer) {
        // The file is read into a database of its own, so that it arrives by Merge() with all its
        // checks, like everything else.
        Database_t tour;
        gpxex::ReadDatabaseFromDocument(path, thr::CancelRequestedFunctor_t(), tour);
        Tell(computer.name + ": reads the tour of " +
             plat::ReadableUtf8(tour.rte_begin()->first.Name().Str()));
        Merge(tour, computer);
    }

    // But no photos: here both computers have them in one folder, and it would go for both.
    void Erase() {
        // All three are drawn before the choice, and each may be the end of its table, so each
        // branch checks its own.
        const auto place = Any(Here().Waypoints());
        const auto route = Any(Here().Routes());
        const auto track = Any(Here().Tracks());
        if (Below(3) == 0 && place != Here().wpt_end() && place->first.Type().IsUser() &&
            place->second.PhotoPath().empty()) {
            Tell("erases", place->first);
            // A copy of the key, since the reference would lead into the entry that is being
            // erased.
            Here().wpt_erase(udb::WaypointId_t(place->first));
        } else if (Below(2) == 0 && route != Here().rte_end()) {
            Tell("erases", route->first);
            Here().rte_erase(udb::RouteId_t(route->first));
        } else if (track != Here().trk_end()) {
            Tell("erases", track->first);
            Here().trk_erase(udb::TrackId_t(track->first));
        }
    }

    // ----- A device with a card, which keeps its photos and maps when they have been received.

    std::wstring PutOnCard(const std::wstring& name, const std::string& content) {
        // Each file gets a folder of its own, so several pictures called DSC1.jpg can lie side by
        // side. ThroughFile() uses the same counter, so no number comes twice in a game.
        const std::wstring folder = mFolder + L"card/" + std::to_wstring(++mFolders) + L"/";
        std::filesystem::create_directories(folder);
        // The stream is a temporary and closes at the end of this statement, so the file is
        // complete when its path is handed on.
        std::ofstream(plat::ReadableUtf8(folder + name)) << content;
        return folder + name;
    }

    void TakePhoto() {
        const std::wstring name = Below(2) == 0 ? L"DSC1" : L"DSC2";
        udb::Waypoint_t photo = xif::PhotoWaypoint(Place(), glo::Time_t(mNow));
        photo.PhotoPath(PutOnCard(name + L".jpg", std::to_string(Number())));
        // Kept as a list and not in a database, because two photos may have the same key. Nothing
        // reaches a computer before ReceiveCard().
        mPhotos.emplace_back(Wpt(name, Type_t::Photo), photo);
        Tell("the device takes the photo " + plat::ReadableUtf8(name));
    }

    void WriteCaption() {
        const auto photo = std::ranges::find_if(Here().Waypoints(), [](const auto& entry) {
            return !entry.second.PhotoPath().empty() && entry.second.Description().empty();
        });
        if (photo != Here().Waypoints().end()) {
            const udb::WaypointId_t key = photo->first;
            // Worked on as a copy, so that the table changes only through wpt_update(), which the
            // journal can record.
            udb::Waypoint_t waypoint = photo->second;
            waypoint.Description(Numbered(L" friends"));
            waypoint.TimeStamp(glo::Time_t(mNow));
            Tell("writes a caption for", key);
            Here().wpt_update(key, waypoint, true);
        }
    }

    // All have one name. The oldest is deleted when the device is full.
    void RecordLog() {
        mLogs.push_back(Recorded());
        Tell("the device records a log");
        if (mLogs.size() > 3) {
            mLogs.pop_front();
        }
    }

    void BuyMap() {
        const int number = Number();
        const std::string north = std::to_string(number / 10.0);
        const std::wstring picture = PutOnCard(L"map.png", std::to_string(number));
        const std::wstring document = PutOnCard(
            L"map.kml", "<kml><GroundOverlay><Icon><href>map.png</href></Icon><LatLonBox><north>" +
                            north + "</north><south>0</south><east>8</east><west>7</west>" +
                            "</LatLonBox></GroundOverlay></kml>");
        // Only the path and its new folder are wanted here. The empty file is removed again before
        // the archive is made in its place. The names inside the archive have to match the link in
        // the document, which asks for map.png.
        mMaps.push_back(PutOnCard(Below(2) == 0 ? L"Alps.kmz" : L"Coast.kmz", ""));
        std::filesystem::remove(mMaps.back());
        zip::ZipFile_t archive(mMaps.back());
        archive.AddFile(picture, L"map.png");
        archive.AddFile(document, L"map.kml");
        archive.Zip();
        Tell("the device gets the map " + plat::ReadableUtf8(mMaps.back()));
    }

    // Takes all that it holds, and moves it into the user's own folders.
    void ReceiveCard(Computer_t& computer) {
        // Copies of the entries, so the new time stamp does not reach what the device keeps. Each
        // photo comes in a database of its own, as one database cannot hold two with the same key.
        for (auto [key, photo] : mPhotos) {
            Database_t arrived;
            photo.TimeStamp(glo::Time_t(mNow));
            arrived.wpt_insert(key, photo);
            Merge(arrived, computer);
        }
        for (const std::wstring& path : mMaps) {
            Database_t arrived;
            kml::ImportImagery(path, udb::gcKmlOverlaysFolder, arrived, {}, {path});
            Merge(arrived, computer);
        }
        Database_t logs;
        for (const udb::Track_t& log : mLogs) {
            udb::TrackId_t key = Trk(L"Log");
            if (logs.Tracks().contains(key)) {
                logs.trk_unique_key(key);
            }
            logs.trk_insert(key, log);
        }
        Merge(logs, computer);
        Database_t& database = *computer.database;
        const std::set<std::string> before = LinesOf(database);
        // Empties the journal after the last merge, so that the Undo below takes back the
        // gathering alone.
        computer.undo.clear();
        database.MergeGeoTaggedPhotosFromTemp();
        database.MergeOverlayImagesFromTemp();
        Expect("lost by gathering: ", FirstMissing(before, LinesOf(database)));
        PlayBack(database, computer.undo, computer.redo);
        Expect("lost by gathering and Undo: ", FirstMissing(before, LinesOf(database)));
        PlayBack(database, computer.redo, computer.undo);
    }

    // ----- The ways that data take. Each gives what arrives.

    // People often send the one file that they see, without the folders beside it.
    DatabasePtr_t ThroughFile(Computer_t& from, bool hasFolders) {
        const ToldRecords_t before = RecordsIn(*from.database);
        // The file is written from the memory and read again at once, so this also checks that
        // saving loses nothing. The sender goes on with what was read.
        from.Restart();
        Expect("by a restart, ", FirstLoss(before, {}, RecordsIn(*from.database)));
        const std::wstring mail = mFolder + std::to_wstring(++mFolders) + L"/";
        std::filesystem::create_directory(mail);
        // From a folder, copy() takes over what is in it; a single file goes under its own name
        // into the target, which therefore has to exist. As the mail folder is new each time,
        // nothing is left there from an earlier mail that could hide a missing picture.
        std::filesystem::copy(from.folder + (hasFolders ? L"" : L"mine"), mail,
                              std::filesystem::copy_options::recursive);
        return udb::OpenDatabase(mail + L"mine");
    }

    // Other programs drop our extensions, and may not know heights.
    DatabasePtr_t ThroughGpx(const Database_t& from, bool isOurs) const {
        const std::wstring path = mFolder + L"all.gpx";
        const thr::CancelRequestedFunctor_t never;
        gpxex::WriteDocument(path, from, never, gpxex::WriteExtensionMode_t::Both, true, true);
        if (!isOurs) {
            std::string text = ContentOf(path);
            Cut(text, "<extensions>", "</extensions>");
            Cut(text, "<ele>", "</ele>");
            std::ofstream(plat::ReadableUtf8(path)) << text;
        }
        auto arrived = std::make_unique<Database_t>();
        gpxex::ReadDatabaseFromDocument(path, never, *arrived);
        return arrived;
    }

    static void Cut(std::string& text, const std::string& from, const std::string& to) {
        // Takes out each stretch together with its end mark, and looks on from the same spot, to
        // which the rest has moved up. Each start needs an end after it. Of "a<ele>5</ele>b" the
        // 12 characters from position 1 go, and "ab" is left.
        for (std::size_t at = text.find(from); at != text.npos; at = text.find(from, at)) {
            text.erase(at, text.find(to, at) + to.size() - at);
        }
    }

    DatabasePtr_t ThroughFit(const Database_t& from) const {
        fitex::UdbFitWriter_t().Write(from, mFolder + L"all.fit", true);
        auto arrived = std::make_unique<Database_t>();
        fitex::ReadFitFiles_t().ReadLocationFitFile(mFolder + L"all.fit", *arrived);
        return arrived;
    }

    // Some units take waypoints alone.
    static DatabasePtr_t ThroughUnit(const Database_t& from, const std::string& layout) {
        const std::string protocols =
            "A100 " + layout + (layout == "D110" ? " A201 D202 D110 D210 A301 D312 D302" : "");
        iox::TransferProgress_t progress;
        // One unit takes down the frames that are sent, and a second one says the same frames
        // again. So what arrives is just what the layout can carry. Both need the same protocols,
        // or the frames would be read differently from how they were written.
        iox::testing::ScriptedUnit_t takes(protocols);
        iox::Channel_t& sending = takes.Channel();
        sending.SendAllWaypoints(from, progress);
        sending.SendRoutes(from, progress);
        sending.SendTracks(from, progress);
        iox::testing::ScriptedUnit_t gives(protocols);
        std::ranges::for_each(takes.Received(), [&](const auto& frame) { gives.Says(frame); });
        iox::Channel_t& receiving = gives.Channel();
        auto arrived = std::make_unique<Database_t>();
        // Asks only for the kinds that were really sent, since the second unit has nothing to
        // answer for others. The order is that of sending.
        const std::string kinds = takes.Heard();
        if (kinds.find("12=7") != kinds.npos) {
            receiving.GetAllWaypoints(*arrived, progress);
        }
        if (kinds.find("12=4") != kinds.npos) {
            receiving.GetRoutes(*arrived, progress);
        }
        if (kinds.find("12=6") != kinds.npos) {
            receiving.GetTracks(*arrived, progress);
        }
        return arrived;
    }

    // What a device or another program gives counts as of now. There, every second geocache is
    // found.
    void ComeFromElsewhere(Database_t& arrived) const {
        for (const auto& [key, stored] : arrived.Waypoints()) {
            udb::Waypoint_t waypoint = stored;
            // The character of a digit is even when the digit is, so GC334 comes back as found and
            // GC335 does not.
            if (waypoint.Symbol() == udb::Symbol_t::Geocache && key.Name().Str().back() % 2 == 0) {
                waypoint.Symbol(udb::Symbol_t::GeocacheFound);
            }
            waypoint.TimeStamp(glo::Time_t(mNow));
            arrived.wpt_update(key, waypoint, false);
        }
    }

    // The strings steer the code: Send() looks at how they begin or end, and what is left goes to
    // ThroughUnit() as the name of a layout. ShareData() chooses by position, so a new entry
    // changes which seeds play which way.
    static constexpr const char* cWays[] = {"file", "file alone", "GPX",  "foreign GPX",
                                            "card", "FIT",        "D103", "D107",
                                            "D108", "D109",       "D110"};

    DatabasePtr_t Send(Computer_t& computer, const std::string& way) {
        if (way.starts_with("file")) {
            // Returns before the time stamps are changed, as a file from the other computer still
            // knows when each place was edited. Must not be called for "card", which Exchange()
            // handles, as it would be taken for a layout.
            return ThroughFile(computer, way == "file");
        }
        const Database_t& from = *computer.database;
        DatabasePtr_t arrived = way.ends_with("GPX") ? ThroughGpx(from, way == "GPX")
                                : way == "FIT"       ? ThroughFit(from)
                                                     : ThroughUnit(from, way);
        ComeFromElsewhere(*arrived);
        return arrived;
    }

    // Old units have short names.
    static bool Fits(const Database_t& database, const std::string& way) {
        return (way != "D103" && way != "D107") ||
               std::ranges::all_of(database.Waypoints(), [](const auto& entry) {
                   return entry.first.Name().Str().size() <= 6;
               });
    }

    // Sender and receiver may be the same computer. Data that come home again are a case of their
    // own, judged in the other overload. Names that do not fit the way make it do nothing, though
    // the exchange has been told.
    void Exchange() {
        Computer_t& from = mComputers[Below(2)];
        const std::string way = OneOf(cWays);
        Tell(from.name + " to " + mHere->name + " by " + way);
        Exchange(from, way, *mHere);
    }

    void Exchange(Computer_t& from, const std::string& way, Computer_t& to) {
        if (way == "card") {
            ReceiveCard(to);
        } else if (Fits(*from.database, way)) {
            const DatabasePtr_t arrived = Send(from, way);
            // Taken only after Send(), since the way by file gives the sender a new database, and
            // the sender may be the receiver too.
            const std::set<std::string> before = LinesOf(*to.database);
            if (way == "GPX") {
                Expect("on the way, ", FirstLoss({}, RoutesIn(*from.database), RoutesIn(*arrived)));
            }
            Merge(*arrived, to);
            const std::set<std::string> after = LinesOf(*to.database);
            // One's own data must add nothing when they come back whole. The sizes are compared
            // first, as a line may also be new because a record has changed. The other ways drop
            // or round too much for this rule.
            if (&from == &to && after.size() > before.size() &&
                (way == "GPX" || way.starts_with("file"))) {
                Expect("its own data as news: ", FirstMissing(after, before));
            }
        }
    }

    // The heart of the game: nothing that either side told before may be missing afterwards, and
    // Undo and Redo must give back the same bytes. The source may be emptied by this, so callers
    // must not use it again.
    void Merge(Database_t& theirs, Computer_t& computer) {
        Database_t& ours = *computer.database;
        const ToldRecords_t oursBefore = RecordsIn(ours);
        // Both sides are noted before the merge, as in half of the cases the source is moved from
        // and can no longer be asked. In the other half it has to come through unchanged.
        const ToldRecords_t theirsBefore = RecordsIn(theirs);
        const std::string before = BytesOf(ours);
        computer.undo.clear();
        if (Below(2) == 0) {
            udb::MergeDatabase(std::move(theirs), ours, true);
        } else {
            udb::MergeDatabase(theirs, ours, true);
            Expect("in the source, ", FirstLoss({}, theirsBefore, RecordsIn(theirs)));
        }
        Expect("", FirstLoss(oursBefore, theirsBefore, RecordsIn(ours)));
        const std::string merged = BytesOf(ours);
        // Undo first, while the steps back are recorded into redo; then the same with the journals
        // exchanged, which fills undo again. The database ends with the merge in place, as callers
        // expect.
        PlayBack(ours, computer.undo, computer.redo);
        Expect("Undo", BytesOf(ours) == before ? "" : " does not give back what was there");
        PlayBack(ours, computer.redo, computer.undo);
        Expect("Redo", BytesOf(ours) == merged ? "" : " does not give back the merge");
    }

    static void PlayBack(Database_t& database, jnl::Journal_t& from, jnl::Journal_t& into) {
        const Database_t::Saver_t saver(database);
        database.record_to(&into);
        // A merge that changes nothing leaves an empty journal, and there is nothing to play back.
        if (!from.IsEmpty()) {
            database.playback_from(from);
        }
    }

    // Six weeks without an edit. After that nothing changes any more.
    void ComeToRest(const std::function<const Database_t&(int side)>& databaseOf,
                    const std::function<void(int to)>& exchange) {
        std::string news;
        // Seven rounds, of which the news of the last alone are left to be judged, since they are
        // cleared at the start of each. So the data have six rounds to settle. A fault ends the
        // loop early, and what is expected below can then no longer replace it.
        for (int week = 0; week <= 6 && mFault.empty(); ++week) {
            mNow += 60;
            news.clear();
            for (int to = 0; to < 2; ++to) {
                const std::set<std::string> before = LinesOf(databaseOf(to));
                // The receiver of the second turn already gets what the first turn has brought.
                exchange(to);
                // A record that has changed counts too, as its line was not there before. Lines
                // that merely vanish do not.
                news += FirstMissing(LinesOf(databaseOf(to)), before);
            }
        }
        Expect("still new: ", news);
        for (int side = 0; side < 2; ++side) {
            ExpectFewCopies(databaseOf(side));
        }
    }

    // Some ways leave a copy, but none of that again.
    void ExpectFewCopies(const Database_t& database) {
        std::map<std::pair<std::string, std::map<std::string, std::string>>, int> counts;
        for (const ToldRecord_t& record : RecordsIn(database)) {
            // Tracks alike in identity and in all fields are counted together. Three of them pass,
            // the fourth is a fault.
            if (record.identity.starts_with("track") &&
                ++counts[{record.identity, record.fields}] > 3) {
                Expect("too often there: ", record.name);
            }
        }
    }

    // In the end both have the same.
    void ShareData() {
        const std::string way = cWays[mSeed / 2 % std::size(cWays)];
        const std::string back = Below(2) == 0 ? way : OneOf(cWays);
        Tell("six weeks without an edit, by " + way + " and back by " + back);
        const auto databaseOf = [this](int side) -> const Database_t& {
            return *mComputers[side].database;
        };
        ComeToRest(databaseOf, [&](int to) {
            // All tours are read again each week, so reading a known one must bring no news
            // either, whatever has become of its route meanwhile.
            for (const std::wstring& tour : mTours) {
                ReadTour(tour, mComputers[to]);
            }
            Exchange(mComputers[1 - to], to == 0 ? way : back, mComputers[to]);
        });
        // But for what a newer copy lacks, since an older one changes nothing there.
        for (int here = 0; here < 2 && way == "file" && back == way; ++here) {
            const ToldRecords_t there = RecordsIn(databaseOf(1 - here));
            // Takes the other side as if it were the result of a merge of both: whatever this side
            // has must already be found there.
            Expect("only one has all, ", FirstLoss(there, RecordsIn(databaseOf(here)), there));
        }
    }

    // Each makes an adventure of its data, and takes what the other one's has.
    void ShareAdventures() {
        Tell("both make adventures, and share them for six weeks");
        // Adventures of an earlier game must not turn up in this one, as ShortestStory() plays
        // many in a row.
        std::filesystem::remove_all(adv::RootAdventuresFolderPath());
        udb::Track_t walk;
        walk.push_back(udb::Trackpoint_t(Place(), glo::Time_t(mNow)));
        adv::Adventure_t laptop(Trk(L"Main"), walk, L"", "laptop");
        adv::Adventure_t desktop(Trk(L"Main"), walk, L"", "desktop");
        adv::Adventure_t* const adventures[] = {&laptop, &desktop};
        for (int to = 0; to < 2; ++to) {
            Merge(*mComputers[to].database, *adventures[to]);
        }
        const auto databaseOf = [&](int side) -> const Database_t& {
            return adventures[side]->Database();
        };
        ComeToRest(databaseOf, [&](int to) { Merge(databaseOf(1 - to), *adventures[to]); });
        Tell("then each takes its adventure back into its data, week by week");
        ComeToRest([this](int side) -> const Database_t& { return *mComputers[side].database; },
                   [&](int to) {
                       // A copy, because the merge may move out of its source, and the adventure
                       // is needed again the next week.
                       Database_t copy(databaseOf(to));
                       Merge(copy, mComputers[to]);
                   });
    }

    void Merge(const Database_t& theirs, adv::Adventure_t& adventure) {
        // Both sides are cut down to what an adventure promises to keep, and the result is then
        // searched for that.
        const ToldRecords_t oursBefore = InAdventure(RecordsIn(adventure.Database()));
        const ToldRecords_t theirsBefore = InAdventure(RecordsIn(theirs));
        const std::string before = BytesOf(adventure.Database());
        adventure.Merge(theirs);
        adventure.TransactionComplete();
        Expect("", FirstLoss(oursBefore, theirsBefore, RecordsIn(adventure.Database())));
        const std::string merged = BytesOf(adventure.Database());
        // If the merge has changed nothing there may be no step of its own to take back, and
        // Undo() could reach an earlier one.
        if (merged != before) {
            adventure.Undo();
            Expect("Undo", BytesOf(adventure.Database()) == before ? "" : " leaves a change");
            adventure.Redo();
            Expect("Redo", BytesOf(adventure.Database()) == merged ? "" : " is no merge");
        }
    }

    // There a newer waypoint replaces no other. A photo has a note and nothing else.
    static ToldRecords_t InAdventure(ToldRecords_t records) {
        for (ToldRecord_t& record : records) {
            // With the same time everywhere no record counts as the newer one, so none may be
            // excused as replaced.
            record.changed = 0;
            if (record.identity.find("photo") != record.identity.npos) {
                std::erase_if(record.fields,
                              [](const auto& entry) { return entry.first != "note"; });
            }
        }
        return records;
    }

    void Expect(const std::string& what, const std::string& fault) {
        // Only the first fault is kept, since later ones may just follow from it. An empty string
        // means that all is well.
        if (mFault.empty() && !fault.empty()) {
            mFault = what + fault;
        }
    }

    const std::wstring mFolder;
    const unsigned mSeed;
    std::mt19937 mRandom;
    long mNow = 1'700'000'000;
    int mFolders = 0;
    std::vector<std::pair<udb::WaypointId_t, udb::Waypoint_t>> mPhotos;
    std::vector<std::wstring> mMaps;
    std::vector<std::wstring> mTours;
    std::deque<udb::Track_t> mLogs;
    // A deque leaves its elements in place when more are appended. mHere points to them, and each
    // database to the journals beside it, so a vector that moves its elements would not do.
    std::deque<Computer_t> mComputers;
    Computer_t* mHere = nullptr;
    std::string mStory;
    std::string mFault;
};

class ExchangeGame : public TestFolder_t {
protected:
    // Plays again and again with a move less, as long as a fault is left.
    std::string ShortestStory(std::vector<unsigned> moves, unsigned seed) const {
        std::string story = Game_t(mFolder, seed).Play(moves);
        // Goes from the last move to the first, so the positions still to be tried stay valid when
        // a move is dropped. Any fault counts, even another than at first. Thirty moves take at
        // most 31 games, and a seed without a fault takes one.
        for (std::size_t at = moves.size(); !story.empty() && at-- > 0;) {
            std::vector<unsigned> fewer = moves;
            fewer.erase(fewer.begin() + at);
            const std::string shorter = Game_t(mFolder, seed).Play(fewer);
            if (!shorter.empty()) {
                moves = std::move(fewer);
                story = shorter;
            }
        }
        return story;
    }
};

TEST_F(ExchangeGame, LosesNothingAndComesToRest) {
    // EXCHANGE_SEED=7 with EXCHANGE_GAMES=1 plays seed 7 alone. Without them the seeds from 0 to
    // 19 are played. A text that is no number makes std::stoi throw.
    const char* const from = getenv("EXCHANGE_SEED");
    const char* const count = getenv("EXCHANGE_GAMES");
    const unsigned first = from != nullptr ? std::stoi(from) : 0;
    for (unsigned seed = first; seed < first + (count != nullptr ? std::stoi(count) : 20); ++seed) {
        std::vector<unsigned> moves(30);
        // The moves depend on nothing but the seed, so a seed named in a failure brings the same
        // list of moves again.
        std::ranges::generate(moves, std::mt19937(seed));
        const std::string story = ShortestStory(moves, seed);
        EXPECT_TRUE(story.empty()) << "seed " << seed << ":\n" << story;
    }
}

}  // namespace
