/*
 * Fills a Database_t from a stream of typed records. read() leaves data older than the record
 * format to a separate importer and gives the rest to a reader that takes one record after
 * another, decodes its content and inserts it into the table for its type. Keys that are taken are
 * either renamed or refused, depending on the table, and references in later records are led to
 * the new names. That needs an order in the file: waypoints before the routes that name them,
 * ground overlays before their KML overlays, and routes before the Route0 record. Whatever breaks
 * a rule ends the reading with BadStream_t.
 */
#include <functional>
#include <utility>

#include "BIN/record.h"
#include "GLO/blackbox.h"
#include "UDB/database/database.h"
#include "UDB/database/numbering.h"
#include "UDB/doc_info.h"
#include "UDB/impl/record_types.h"
#include "UDB/impl/stored_form.h"
#include "UDB/legacy/database_100to143.h"
#include "UDB/vehicles/boat.h"
#include "WIN/system_info.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// Before it, geocaches had no type of their own, and a thumbnail was a way to show any waypoint.
constexpr unsigned short cFirstVersionWithPresentTypes = 160;

void Require(bool isSound) {
    if (!isSound) {
        throw BadStream_t(__FILE__, __LINE__);
    }
}

// Finds free keys for the records of one table of a file, and remembers which have moved.
template <typename Table>
class Renamer_t {
public:
    using Key_t = typename Table::Map_t::key_type;

    // `numbered` spells a key with a number, and `makeUnique` is the database's own rule. Names are
    // cut to the length before they are numbered.
    Renamer_t(const Table& table, std::function<Key_t(const Key_t&, int)> numbered,
              std::function<void(Key_t&)> makeUnique, std::size_t maxLength = std::wstring::npos)
        : mTable(table),
          mNumbered(std::move(numbered)),
          mMakeUnique(std::move(makeUnique)),
          mMaxLength(maxLength) {
        // This copy is made before the first record is read, so it holds the keys that the file
        // did not bring. The keys come in the order of the table, which is why the end is a good
        // hint for each insertion.
        for (const auto& [key, record] : table) {
            mTakenByOthers.insert(mTakenByOthers.end(), key);
        }
    }

    // False only when a derived database has given a key that is taken too.
    bool MakeFree(Key_t& key) {
        // The table is looked at as it is now, so records stored since the last call count too.
        // MakeFree() reserves nothing there: the caller has to store the record before it asks for
        // the next key.
        if (!mTable.contains(key)) {
            return true;
        }
        const Key_t inFile = key;
        SkipTakenNumbers(key);
        mMakeUnique(key);
        // If the database had A and the file brings A twice, both are renamed, and A then means
        // the first of them, because try_emplace leaves an existing entry alone. If only the file
        // has A, its first record keeps the name, the second is renamed, and nothing is
        // remembered: A still means the first.
        if (mTakenByOthers.contains(inFile)) {
            mFirstOfName.try_emplace(inFile, key);
        }
        // The new name belongs to a record that was called something else in the file. Should a
        // later record have exactly this name, it is moved as well, and references to it must
        // follow it rather than end here.
        mTakenByOthers.insert(key);
        return !mTable.contains(key);
    }

    // What a key means where another record of the file names it.
    const Key_t& Follow(const Key_t& key) const {
        const auto entry = mFirstOfName.find(key);
        return entry == mFirstOfName.end() ? key : entry->second;
    }

private:
    void SkipTakenNumbers(Key_t& key) {
        if (key.Name().Str().empty() && !IsAutoNamed(key)) {
            return;  // for these it has a counter
        }
        // The numbered spellings are made from the whole name, while the key handed to FreeKey has
        // the shortened one. With the default length of npos, substr() cuts nothing.
        const Key_t whole = key;
        key.Name(Name_t(whole.Name().Str().substr(0, mMaxLength)));
        key = mNumbering.FreeKey(key, mTable, [&](int number) { return mNumbered(whole, number); });
    }

    // The qualifier is needed, since Key_t alone means the key type of the table in this class.
    // Routes pick the closer overload below, so an auto-named route is numbered here even if its
    // name is empty.
    static bool IsAutoNamed(const udb::Key_t&) { return false; }
    static bool IsAutoNamed(const RouteId_t& key) { return key.IsAutoNamed(); }

    // A reference and not a copy, so that keys stored while the file is read are seen as taken.
    const Table& mTable;
    std::function<Key_t(const Key_t&, int)> mNumbered;
    std::function<void(Key_t&)> mMakeUnique;
    std::size_t mMaxLength;
    Numbering_t<Key_t> mNumbering;
    std::set<Key_t> mTakenByOthers;  // than the file's first record of that name
    std::map<Key_t, Key_t> mFirstOfName;
};

// For the report of the crash that follows.
void ReportDuplicate(const WaypointId_t& key, const Waypoint_t& read, const Waypoint_t& stored) {
    const auto place = [](const Waypoint_t& waypoint) {
        return std::to_wstring(waypoint.Position().Lat()) + L", " +
               std::to_wstring(waypoint.Position().Lon()) + L"\n";
    };
    // Types from Photo on are reported by their number instead of a text.
    const bool hasText = key.Type() < WaypointType_t::Photo;
    const std::wstring report =
        key.String() + L", Type: " +
        (hasText ? key.Type().String() : std::to_wstring(key.Type().Type())) +
        L", already exists in database\nNew Waypoint Position: " + place(read) +
        L"Old Waypoint Position: " + place(stored);
    glo::Blackbox().Update(plat::ReadableUtf8(report));
    win::Log(report);
}

void ModernizeDisplay(Waypoint_t& waypoint) {
    if (!waypoint.PhotoPath().empty()) {
        waypoint.RefreshThumbnail();
    }
    // Only the way the symbol is shown changes, and whether the name is shown stays:
    // ThumbnailAndName becomes SymbolAndName. The time stamp is touched only if the mode was one
    // of these two.
    const DisplayMode_t mode = waypoint.DisplayMode();
    if (mode == DisplayMode_t::Thumbnail || mode == DisplayMode_t::ThumbnailAndName) {
        waypoint.DisplayMode(mode == DisplayMode_t::Thumbnail ? DisplayMode_t::SymbolOnly
                                                              : DisplayMode_t::SymbolAndName);
        waypoint.UpdateTimeStamp();
    }
}

void Modernize(WaypointId_t& key, Waypoint_t& waypoint) {
    // Known geocache data outweighs the stored type. The early return leaves the display mode of
    // such a waypoint as the file has it.
    if (waypoint.GeocacheData().IsKnown() && key.Type() != WaypointType_t::Geocache) {
        key.Type(WaypointType_t::Geocache);
        return;
    }
    if (key.Type() == WaypointType_t::Photo) {
        key.Type(WaypointType_t::User);
    }
    ModernizeDisplay(waypoint);
}

}  // namespace

// Puts the records of one file straight into the tables: no journal, observer or stack hears of
// them.
class Database_t::FileReader_t {
public:
    FileReader_t(Database_t& database, doc::Input_t& file)
        : mDatabase(database), mFile(file), mContent(mRecord, file) {}

    void ReadAll() {
        // The loop ends at the first record that can't be extracted, and the end of the stream
        // looks the same as damage here. The checks after it tell them apart. An end record does
        // not stop the loop.
        while (!(mFile.Stream() >> mRecord).fail()) {
            ReadRecord(RecordType_t{mRecord.type});
        }
        Require(mHasEnd);
        // This has to wait for the end of the loop, when the KML overlays and their ground
        // overlays are all in the tables.
        if (mFile.DataVersion() < KmlOverlayData_t::mcFirstVersionWithDrawOrder) {
            TakeDrawOrdersFromGroundOverlays();
        }
        mDatabase.mVolume.AutoLabel(mDatabase.mMaps);
        // Only ReadContent() sets mHasContent, so a file with nothing but an end record is
        // refused, and extensions alone don't count as content either.
        Require(mHasContent && !mFile.Stream().bad());
    }

private:
    void ReadRecord(RecordType_t type) {
        switch (type) {
            case RecordType_t::Waypoint:
                return ReadWaypoint();
            case RecordType_t::Route:
                return ReadRoute();
            case RecordType_t::Track:
                return ReadNamed(mDatabase.mTracks, tables::Tracks, mTrackKeys);
            case RecordType_t::RasterOverlay:
                return ReadNamed(mDatabase.mRasterOverlays, tables::RasterOverlays, mRasterKeys);
            case RecordType_t::GroundOverlay:
                return ReadUnique(mDatabase.mGroundOverlays, tables::GroundOverlays);
            case RecordType_t::KmlOverlay:
                return ReadKmlOverlay();
            case RecordType_t::Visit:
                return ReadUnique(mDatabase.mVisits, tables::Visits);
            case RecordType_t::Boat:
                return ReadBoat();
            case RecordType_t::Route0:
                return ReadRoute0();
            case RecordType_t::Map:
                // Maps have no key that could be renamed, so one that is already there makes the
                // file unreadable.
                return Require(mDatabase.mMaps.insert(ReadOne<Map_t>(tables::Maps)).second);
            case RecordType_t::Volume:
                return ReadContent(mDatabase.mVolume);
            case RecordType_t::Extensions:
                return mDatabase.mExtensions.Read(mContent);
            case RecordType_t::End:
                mHasEnd = ReadValue<std::string>(mContent) == gcEndOfFile;
                return;
        }
        // Other letters are skipped.
    }

    // Reads the parts from left to right and checks once after the last. It has to throw before
    // the caller stores anything, or a half-read record would get into a table.
    template <typename... Parts>
    void ReadContent(Parts&... parts) {
        (mContent >> ... >> parts);
        Require(!mContent.Failed());
        mHasContent = true;
    }

    template <typename Record>
    Record ReadOne(tables table) {
        Record record;
        ReadContent(record);
        mDatabase.TableChanges(table);
        return record;
    }

    // The value type of a map has a const key. The pair built here has the same types without that
    // const, so that the key can still be renamed before the entry is stored. The table is passed
    // only for its type.
    template <typename Table>
    auto ReadEntry(const Table&, tables table) {
        using Entry_t = typename Table::value_type;
        std::pair<std::remove_const_t<typename Entry_t::first_type>, typename Entry_t::second_type>
            entry;
        ReadContent(entry.first, entry.second);
        mDatabase.TableChanges(table);
        return entry;
    }

    template <typename Table>
    void ReadNamed(Table& table, tables number, Renamer_t<Table>& keys) {
        auto entry = ReadEntry(table, number);
        keys.MakeFree(entry.first);
        Store(table, std::move(entry));
    }

    // For records whose keys are not renamed: one that is taken, by the file or before it, ends
    // the reading.
    template <typename Table>
    void ReadUnique(Table& table, tables number) {
        Require(table.insert(ReadEntry(table, number)).second);
    }

    // The key has been made free.
    template <typename Table, typename Entry>
    static auto Store(Table& table, Entry&& entry) {
        // insert() does not overwrite. If the key were taken, `stored` would be the older record,
        // and callers would go on to link that one.
        const auto [stored, isNew] = table.insert(std::move(entry));
        base::Assert(isNew);
        return stored;
    }

    void ReadWaypoint() {
        auto entry = ReadEntry(mDatabase.mWaypoints, tables::Waypoints);
        auto& [key, waypoint] = entry;
        // When this is false the key is in the table, so the lookup for the report finds an entry.
        // The report has to be written before Store() comes to its assertion.
        if (!mWaypointKeys.MakeFree(key)) {
            ReportDuplicate(key, waypoint, mDatabase.wpt_find(key)->second);
        }
        if (mFile.DataVersion() < cFirstVersionWithPresentTypes) {
            Modernize(key, waypoint);
        }
        // This holds for files of any version: a waypoint keeps the type Geocache only together
        // with known geocache data.
        if (key.Type() == WaypointType_t::Geocache && !waypoint.GeocacheData().IsKnown()) {
            key.Type(WaypointType_t::User);
        }
        Store(mDatabase.mWaypoints, std::move(entry));
    }

    void ReadRoute() {
        auto entry = ReadEntry(mDatabase.mRoutes, tables::Routes);
        mRouteKeys.MakeFree(entry.first);
        // Must come before the next two steps with the via points, which would otherwise work with
        // the names from the file. If the database had a waypoint A and the file's own A was
        // renamed, the route has to lead to the renamed one.
        for (RouteWaypoint_t& via : entry.second.Vias()) {
            via.key = mWaypointKeys.Follow(via.key);
        }
        mDatabase.RestoreWaypointsOf(entry.second);
        // The entry has been moved from, so linking uses the key and the route that are in the
        // table now.
        auto& [key, route] = *Store(mDatabase.mRoutes, std::move(entry));
        mDatabase.LinkVias(key, route);
    }

    void ReadKmlOverlay() {
        auto entry = ReadEntry(mDatabase.mKmlOverlays, tables::KmlOverlays);
        mKmlKeys.MakeFree(entry.first);
        const auto& [key, overlay] = *Store(mDatabase.mKmlOverlays, std::move(entry));
        mDatabase.PerformPathKovlInsert(overlay.FolderPath(), key);
        for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
            // An overlay that names a ground overlay not yet in the table is refused, which is why
            // those records have to come first.
            Require(mDatabase.mGroundOverlays.contains(id));
            mDatabase.mGroundOverlayOwners.Add(id, key);
        }
    }

    void ReadBoat() {
        std::int64_t key = 0;
        const VehiclePtr_t boat(new Boat_t);
        ReadContent(key, *boat);
        mDatabase.TableChanges(tables::Vehicles);
        Require(mDatabase.mVehicles.try_emplace(key, boat).second);
    }

    void ReadRoute0() {
        auto entry = ReadOne<Route0_t>(tables::Route0);
        entry.key = mRouteKeys.Follow(entry.key);
        // There can be one such entry at most, counting one that the database had before, and its
        // route must already be stored under the key it has now.
        Require(!mDatabase.mRoute0 && mDatabase.mRoutes.contains(entry.key));
        mDatabase.mRoute0 = entry;
    }

    void TakeDrawOrdersFromGroundOverlays() {
        for (auto& [key, overlay] : mDatabase.mKmlOverlays) {
            for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
                const auto part = mDatabase.mGroundOverlays.find(id);
                if (part != mDatabase.mGroundOverlays.end() && part->second.DrawOrder().IsKnown()) {
                    // The first ground overlay with a known draw order decides for the whole KML
                    // overlay. Missing parts and unknown orders are passed over, and if none is
                    // known the overlay keeps what it has.
                    overlay.DrawOrder(part->second.DrawOrder().GetValue());
                    break;
                }
            }
        }
    }

    Database_t& mDatabase;
    doc::Input_t& mFile;
    // Must stay declared before mContent, whose constructor takes it: members are initialized in
    // the order of their declaration.
    bin::record_t mRecord{'\0'};
    doc::Input_t mContent;  // of that record
    bool mHasContent = false;
    bool mHasEnd = false;

    // The renamers read the tables through mDatabase when they are constructed, so they have to be
    // declared after it. Being members, they last for one file, and renamings are not carried over
    // to the next.
    Renamer_t<Waypoints_t> mWaypointKeys{
        mDatabase.mWaypoints,
        [this](const WaypointId_t& key, int number) {
            return NumberedWptKey(key, number, mDatabase.mMaxNameLength);
        },
        std::bind_front(&Database_t::wpt_unique_key, &mDatabase), mDatabase.mMaxNameLength};
    Renamer_t<Routes_t> mRouteKeys{mDatabase.mRoutes, NumberedRteKey,
                                   std::bind_front(&Database_t::rte_unique_key, &mDatabase)};
    Renamer_t<Tracks_t> mTrackKeys{mDatabase.mTracks, NumberedTrkKey,
                                   std::bind_front(&Database_t::trk_unique_key, &mDatabase)};
    Renamer_t<KmlOverlays_t> mKmlKeys{mDatabase.mKmlOverlays, NumberedKovlKey,
                                      std::bind_front(&Database_t::kovl_unique_key, &mDatabase)};
    Renamer_t<RasterOverlays_t> mRasterKeys{
        mDatabase.mRasterOverlays, NumberedJovlKey,
        std::bind_front(&Database_t::jovl_unique_key, &mDatabase)};
};

void Database_t::read(doc::Input_t& in) {
    Require(!in.Failed());
    // Versions below this limit don't go through the record loop, so the volume has to be labelled
    // here as ReadAll() would do it.
    if (in.DataVersion() < gcOldestRecordVersion) {
        Import100to143_t(*this).read(in);
        mVolume.AutoLabel(mMaps);
        return;
    }
    FileReader_t(*this, in).ReadAll();
}

}  // namespace udb
