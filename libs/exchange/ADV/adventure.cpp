/*
 * Builds adventures from a track, a recipe, a path or for a bulk import, copies and duplicates
 * them, and computes what is derived from the database, such as length, duration, extents and
 * score. These constructors set paths, fill in what they have, and end with FinishConstruction(),
 * which computes the derived values, empties the undo journal and only then starts to watch the
 * database. Duplicate() first takes a new id and new paths, and then copies the files there with
 * notifications and journal switched off.
 */
#include "ADV/adventure.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ADV/bundle.h"
#include "ADV/recipe.h"
#include "UDB/database/files_in_use.h"
#include "UDB/database/keys_of.h"
#include "UDB/files/image_files.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/system_info.h"
#include "XIF/geotagging.h"

namespace adv {

namespace {

std::wstring OrNone(const std::wstring& text) {
    return text.empty() ? L"none" : text;
}

// Such a file could not be copied in.
bool HasOverlayFileOutside(const std::wstring& folder, const udb::Database_t& database) {
    const auto isOutside = [&](const std::wstring& path) {
        return !win::NormalizePath(path).starts_with(folder) && udb::IsOverlayFile(path);
    };
    const auto namesOne = [&](const auto&... record) {
        return std::ranges::any_of(udb::FilesOf(record...), isOutside);
    };
    // An empty overlay goes along with the whole table of ground overlays, which one call then
    // checks; raster overlays are asked one by one.
    return namesOne(udb::KmlOverlayData_t(), database.GroundOverlays()) ||
           std::ranges::any_of(database.RasterOverlays(),
                               [&](const auto& entry) { return namesOne(entry.second); });
}

}  // namespace

Adventure_t::Adventure_t(const udb::TrackId_t& key, const udb::Track_t& track,
                         const std::wstring& deviceName, const std::string& id)
    : mId(id), mDeviceName(deviceName), mDirty(true) {
    InitializePaths(RoutalisAdventureBundlePath(id));
    AddTrack(key, track);
    mMetadata.MainTrackId(key);
    FinishConstruction();
}

Adventure_t::Adventure_t(const AdventureRecipe_t& recipe, const std::string& id)
    : mId(id), mDeviceName(recipe.DeviceName()) {
    InitializePaths(RoutalisAdventureBundlePath(id));
    // Known before Follow(), which places each waypoint by its way along the main track.
    mMetadata.MainTrackId(recipe.MainTrackId());
    // Must exist before Follow(), which copies photos and overlays into it.
    MakeBundleFolder(mPaths.root);
    Follow(recipe);
    mDirty = true;
    FinishConstruction();
}

Adventure_t::Adventure_t(const std::wstring& path) {
    if (win::IsDirectory(path)) {
        InitializePaths(path);
        // What the metadata tell of the main track is kept until the database is read, as only
        // then are there tracks to look for it among.
        const TrackProperties_t ofMainTrack = TakeMetadata(mPaths.metadata);
        ReadDatabaseFile();
        FindNamedRecords(ofMainTrack);
    } else {
        mPaths.metadata = path;
        ReadAdvFile(path);
        mDirty = true;
    }
    FinishConstruction();
}

Adventure_t::Adventure_t(const std::string& id, const std::wstring& folder)
    : mId(id), mJournalingEnabled(false) {
    InitializePaths(folder);
    SetPhotosPathForBulkImport();
    FinishConstruction();
}

// Lists its members by hand: a new one has to be added here, or copies get its default. The two
// journals are not in the list, so the copy starts with empty ones, its undo journal tied to its
// own database.
Adventure_t::Adventure_t(const Adventure_t& other)
    : ThreadSafeRefCounter_t(),
      SuperjournalDbIntf_t(),
      Forwarder_t(),
      mDatabase(other.mDatabase),
      mId(other.mId),
      mMetadata(other.mMetadata),
      mWaypointOrder(other.mWaypointOrder),
      mDatePosted(other.mDatePosted),
      mDeviceName(other.mDeviceName),
      mDeviceUserDataFiles(other.mDeviceUserDataFiles),
      mBrandedIconUrl(other.mBrandedIconUrl),
      mBrandedLinkUrl(other.mBrandedLinkUrl),
      mCoverArtBaseUrl(other.mCoverArtBaseUrl),
      mCoverArtImageName(other.mCoverArtImageName),
      mProperties(other.mProperties),
      mExtents(other.mExtents),
      mScore(other.mScore),
      mPaths(other.mPaths),
      mIsDeleted(other.mIsDeleted),
      mDirty(other.mDirty) {
    JournalingEnabled(other.mJournalingEnabled);
    mDatabase.Broadcaster().Attach(this);
}

std::wstring Adventure_t::Str() const {
    std::wstring tags;
    for (const std::wstring& tag : Tags()) {
        tags += (tags.empty() ? L"" : L", ") + tag;
    }
    std::wstring text = L"Title: " + Title() + L"\nDescription: " + Description() +
                        L"\nMainTrackId: " + MainTrackId().Name().Str() + L"\nType: " + Type() +
                        L"\nDifficulty: " + std::to_wstring(Difficulty()) + L"\nDeviceName: " +
                        OrNone(mDeviceName) + L"\nTags: " + OrNone(tags) + L"\n";
    if (mDatePosted.IsKnown()) {
        text += L"DatePosted: " +
                mDatePosted.GetValue().ToStringLocal(glo::Time_t::ShortDate, glo::Time_t::NoTime) +
                L"\n";
    }
    return text;
}

bool Adventure_t::IsComplete() const {
    return !TitleIsDefault() && !Description().empty() && !Type().empty();
}

bool Adventure_t::CanPlay() const {
    return IsComplete() && HasMainTrack() && MainTrack()->size() >= 2;
}

bool Adventure_t::HasPhotos() const {
    return !mDatabase.WaypointsOfType(udb::WaypointType_t::Photo).empty();
}

std::wstring Adventure_t::Synopsis() const {
    return DatabaseSynopsis(mDatabase, MainTrackId());
}

void Adventure_t::Duplicate() {
    ClearUndoJournal();  // what they hold belongs to the old bundle
    ClearRedoJournal();
    // New id and paths come first, because the copies are made into the folder that mPaths names.
    mId = win::CreateGUID();
    InitializePaths(RoutalisAdventureBundlePath(mId));
    mDirty = true;
    MakeRecordsIndependent();
    // Comes last, when journalling is on again, so this edit is what Undo finds. "Summit" becomes
    // "Summit1"; without a title, the default one gets the 1.
    Title(Title() + L"1");
}

const udb::Track_t* Adventure_t::MainTrack() const {
    const auto found = mDatabase.trk_find(MainTrackId());
    return found == mDatabase.trk_end() ? nullptr : &found->second;
}

bool Adventure_t::EnsureHasMainTrack() {
    if (!HasMainTrack() && mDatabase.Tracks().size() == 1) {
        MainTrackId(mDatabase.trk_begin()->first);
    }
    return HasMainTrack();
}

void Adventure_t::CalculateProperties() {
    CalculateTrackProperties();
    CalculateDatabaseProperties();
}

void Adventure_t::CalculateTrackProperties() {
    // Resets all but the start. Without a main track, or with an empty one, length is then 0 and
    // the optional values are unknown, while the start stays the last known.
    mProperties = {.start = mProperties.start};
    const udb::Track_t* const track = MainTrack();
    if (track == nullptr || track->empty()) {
        return;
    }
    constexpr double cLongest = std::numeric_limits<std::uint32_t>::max();
    mProperties.start = track->begin()->Position;
    // Limits before the cast, as a double outside the range has no defined conversion: 1234.6
    // gives 1235, -3 gives 0 and 5e9 gives 4294967295. fmax() also turns a NaN into 0.
    mProperties.length = static_cast<std::uint32_t>(
        std::fmin(std::fmax(std::round(track->Distance()), 0), cLongest));
    if (track->TotalTime().IsKnown()) {
        mProperties.duration =
            std::min(track->TotalTime().GetValue(), glo::TimeSpan_t(gcMaxDurationSeconds));
    }
    // Both stay unknown, rather than 0, when AscentDescent() returns false.
    if (double ascent = 0, descent = 0;
        track->AscentDescent(track->begin(), track->end(), ascent, descent)) {
        mProperties.ascent = ascent;
        mProperties.descent = descent;
    }
    mProperties.maxElevation = track->Stats().maxAltitude;
}

void Adventure_t::CalculateDatabaseProperties() {
    mExtents = mDatabase.Extents();
    mScore = DatabaseScore(mDatabase, MainTrackId());
}

// It does not watch its database yet, so order and cover photo are made here.
void Adventure_t::Follow(const AdventureRecipe_t& recipe) {
    const udb::Database_t& source = recipe.Database();
    for (const auto& [key, track] : source.Tracks()) {
        AddTrack(key, track);
    }
    // A waypoint may be stored under another key than in the source. Routes name the source's
    // keys, so they come after all waypoints and are redirected by this map.
    StoredKeys_t storedKeys;
    for (const auto& [key, waypoint] : source.Waypoints()) {
        const udb::WaypointId_t stored = AddWaypoint(key, waypoint);
        storedKeys.emplace(key, stored);
        OfferCoverPhoto(stored, waypoint);
        mWaypointOrder.insert({FindDistanceIntoMainTrack(waypoint), stored});
    }
    for (auto [key, route] : source.Routes()) {
        Redirect(route, storedKeys);
        // The waypoints are in mDatabase already, under the keys that the route now has, so it is
        // its own source.
        AddRoute(key, route, mDatabase);
    }
    for (const auto& [key, overlay] : source.KmlOverlays()) {
        udb::KmlGroundOverlays_t groundOverlays;
        source.GovlsFromKovl(overlay, groundOverlays);
        AddKmlOverlayData(key, overlay, groundOverlays);
    }
    for (const auto& [key, overlay] : source.RasterOverlays()) {
        AddJnxOverlayData(key, overlay);
    }
}

// What it was made of can't be undone.
void Adventure_t::FinishConstruction() {
    CalculateProperties();
    TransactionComplete();
    ClearUndoJournal();
    JournalingEnabled(mJournalingEnabled);
    mDatabase.Broadcaster().Attach(this);
}

// The records stay the same to whoever watches, so nothing is told or journalled.
void Adventure_t::MakeRecordsIndependent() {
    // Ends the silence on every way out, also by an exception. `journal` is initialised before the
    // constructor's body runs, so it sees the journal in use before record_to() takes it away.
    struct Unwatched_t {
        explicit Unwatched_t(udb::Database_t& database) : database(database), journal(database) {
            database.record_to(nullptr);
            database.Broadcaster().TurnNotifications(false);
        }
        ~Unwatched_t() { database.Broadcaster().TurnNotifications(true); }
        udb::Database_t& database;
        jnl::Database_t::Saver_t journal;
    } const unwatched(mDatabase);

    for (const udb::TrackId_t& key : KeysOf(mDatabase.Tracks())) {
        mDatabase.trk_update(key, udb::Duplicated(mDatabase.trk_find(key)->second));
    }
    for (const udb::WaypointId_t& key : KeysOf(mDatabase.Waypoints())) {
        udb::Waypoint_t waypoint = udb::Duplicated(mDatabase.wpt_find(key)->second);
        if (const std::wstring photo = waypoint.PhotoPath(); udb::IsPicture(photo)) {
            waypoint.PhotoPath(CopyPhoto(photo));
            // CopyPhoto() gives back the old path when it can't copy. Elsewhere that will do, but
            // here two adventures would share the file.
            if (waypoint.PhotoPath() == photo) {
                throw FailedWrite_t(__FILE__, __LINE__, mId, mPaths.photos);
            }
        }
        mDatabase.wpt_update(key, waypoint, false);
    }
    MoveOverlaysIn();
    // MoveOverlaysIn() returns nothing, so what is left outside is looked for afterwards.
    if (HasOverlayFileOutside(mPaths.root, mDatabase)) {
        throw FailedWrite_t(__FILE__, __LINE__, mId, mPaths.root);
    }
}

void GetPhotoPosition(const std::wstring& path, const Adventure_t& adventure,
                      glo::Optional_t<geo::Position_t>& position,
                      glo::Optional_t<double>& altitude) {
    // Read before the main track is looked for, so an unreadable photo throws even without one.
    const xif::Image_t photo(path);
    if (const udb::Track_t* const track = adventure.MainTrack()) {
        std::tie(position, altitude) = xif::GetPhotoPosition(photo, *track);
    }
}

}  // namespace adv
