#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "ADV/exception.h"
#include "ADV/impl/forwarder.h"
#include "ADV/metadata.h"
#include "ADV/waypoint_order.h"
#include "JNL/superjournal.h"
#include "UDB/database/database.h"

namespace adv {

class AdventureRecipe_t;

// An outing to be shown: a main track with its photos, notes, videos, routes and overlays, in a
// database and a folder of its own. It watches that database, and keeps its length, the order of
// its waypoints and its cover photo in step with every change.
//
// Edits join the open transaction or open one, and the caller completes it:
//
//     adventure.AddPhoto(L"Summit", position, path, L"At last");
//     adventure.Title(L"Up and down");
//     adventure.TransactionComplete();  // one step for Undo
//
// What is added becomes its own: photos and overlays are copied into its folder, and a name that is
// taken gets a number. An edit of a record that is not there is logged and does nothing. It never
// deletes a photo, nor any file outside its folder.
//
// One thread uses it at a time; only its reference count is safe for several.
class Adventure_t : public glo::ThreadSafeRefCounter_t,
                    public jnl::SuperjournalDbIntf_t,
                    private impl::Forwarder_t {
public:
    using DeviceFile_t = std::pair<std::wstring, std::wstring>;  // kind (bundle.h) and location
    using Number_t = glo::Optional_t<double>;

    // A new adventure, whose bundle is named by the id.
    Adventure_t(const udb::TrackId_t& key, const udb::Track_t& track,
                const std::wstring& deviceName, const std::string& id);
    // A new adventure, whose bundle is named by the id and made at once.
    Adventure_t(const AdventureRecipe_t& recipe, const std::string& id);
    // Opens a bundle, or a metadata file alone: such an adventure has no folder, and can't be
    // written. Throws FailedRead_t or xml::Exception_t. A bundle with any track has a main track,
    // whatever its metadata say (named_records.cpp).
    explicit Adventure_t(const std::wstring& path);
    // An empty adventure for a bulk import. It journals nothing, and shares a folder of photos.
    Adventure_t(const std::string& id, const std::wstring& folder);
    // A copy with the same id and bundle, but no observers and nothing to undo. See Duplicate().
    Adventure_t(const Adventure_t& other);

    // ----- The adventure as a whole (adventure.cpp).

    const std::string& Id() const { return mId; }
    bool Equals(const Adventure_t& other) const { return mId == other.mId; }
    const udb::Database_t& Database() const { return mDatabase; }
    std::wstring Str() const;  // for the log

    void Attach(udb::Observer_t& observer) { mBroadcaster.Attach(&observer); }
    void Detach(udb::Observer_t& observer) { mBroadcaster.Detach(&observer); }

    bool IsComplete() const;  // it has a title, a description and an activity
    bool CanPlay() const;     // and a main track to run along
    bool HasPhotos() const;
    bool HasRoutes() const { return !mDatabase.Routes().empty(); }
    std::wstring Synopsis() const;

    // Makes it another adventure: with a new id, a "1" behind its title, and a bundle with copies
    // of all its files. Only the title can be undone. Throws FailedWrite_t.
    void Duplicate();

    // ----- What is computed from the adventure's database. Lengths are metres.

    const udb::Track_t* MainTrack() const;  // or null
    bool HasMainTrack() const { return MainTrack() != nullptr; }
    bool EnsureHasMainTrack();  // takes the only track, if need be

    // Length, duration, climbs, highest elevation and start stay as they were when the main track
    // is erased.
    std::uint32_t Length() const { return mProperties.length; }
    const glo::Optional_t<glo::TimeSpan_t>& Duration() const { return mProperties.duration; }
    const Number_t& Ascent() const { return mProperties.ascent; }
    const Number_t& Descent() const { return mProperties.descent; }
    const Number_t& MaxElevation() const { return mProperties.maxElevation; }
    const geo::Position_t& StartPosition() const { return mProperties.start; }
    // Extents and score are as of the last complete transaction.
    const geo::Box_t& Extents() const { return mExtents; }
    std::uint32_t Score() const { return mScore; }

    void CalculateProperties();
    void CalculateTrackProperties();
    void CalculateDatabaseProperties();

    // ----- The order of the waypoints (waypoint_order.cpp), by whole metres along a track.

    const WaypointOrder_t& WaypointOrder() const { return mWaypointOrder; }
    WaypointOrder_t CalculateWaypointOrder(const udb::Track_t& track) const;
    std::uint64_t OrderForWaypoint(const udb::WaypointId_t& key) const;  // 0 when it has none
    WaypointOrderById_t::iterator FindWaypoint(const udb::WaypointId_t& key);

    // Finds the waypoint's place by its time, or by its position if that gives 0. Far from the
    // track it comes at the end.
    std::uint64_t FindDistanceIntoMainTrack(const udb::Waypoint_t& waypoint) const;
    static std::uint64_t FindDistanceIntoTrack(const udb::Waypoint_t& waypoint,
                                               const udb::Track_t& track);
    static std::uint64_t FindDistanceIntoTrackByTime(const udb::Waypoint_t& waypoint,
                                                     const udb::Track_t& track);
    static std::uint64_t FindDistanceIntoTrackByLocation(const geo::Position_t& position,
                                                         const udb::Track_t& track);

    // For a player that runs along the main track. None beyond its end.
    Number_t FindDistanceIntoMainTrackByTime(const glo::TimeSpan_t& offset) const;
    glo::Optional_t<glo::TimeSpan_t> FindTimeIntoMainTrackByDistance(double meters) const;

    // ----- Metadata (metadata_edits.cpp). A setter with the value that it has does nothing.

    const AdventureMetadata_t& Metadata() const { return mMetadata; }
    // For Undo: replaces all metadata, and records the way back.
    void Metadata(const AdventureMetadata_t& metadata, const MetadataType_t& type);

    std::wstring Title() const;  // a default in the user's language while it has none
    bool TitleIsDefault() const { return mMetadata.Title().empty(); }
    void Title(const std::wstring& title);
    const udb::TrackId_t& MainTrackId() const { return mMetadata.MainTrackId(); }
    void MainTrackId(const udb::TrackId_t& key);
    const std::wstring& Description() const { return mMetadata.Description(); }
    void Description(const std::wstring& description);
    const std::wstring& Type() const { return mMetadata.Type(); }
    void Type(const std::wstring& type);
    void SetTypeForLocalizedString(const std::wstring& text);
    const std::vector<std::wstring>& Tags() const { return mMetadata.Tags(); }
    void Tags(const std::vector<std::wstring>& tags);
    std::uint32_t Difficulty() const { return mMetadata.Difficulty(); }
    void Difficulty(std::uint32_t difficulty);  // with 0 it can't be written
    const glo::Optional_t<udb::WaypointId_t>& CoverPhotoId() const {
        return mMetadata.CoverPhotoId();
    }
    void CoverPhotoId(const glo::Optional_t<udb::WaypointId_t>& key);

    // A deleted adventure is only kept so that this can be undone. Completes the transaction.
    bool IsDeleted() const { return mIsDeleted; }
    void IsDeleted(bool isDeleted);

    // Device name and branding can't be undone, and don't make the adventure dirty. The addresses
    // of the branding are not stored.
    const std::wstring& DeviceName() const { return mDeviceName; }
    void DeviceName(const std::wstring& name) { Change(mDeviceName, name, MetadataDeviceName); }
    const std::wstring& BrandedIconUrl() const { return mBrandedIconUrl; }
    void BrandedIconUrl(const std::wstring& url) { Change(mBrandedIconUrl, url, MetadataBranding); }
    const std::wstring& BrandedLinkUrl() const { return mBrandedLinkUrl; }
    void BrandedLinkUrl(const std::wstring& url) { Change(mBrandedLinkUrl, url, MetadataBranding); }

    // The locations come from a file: whoever makes a path of one must first make it safe.
    const std::vector<DeviceFile_t>& DeviceUserDataFiles() const { return mDeviceUserDataFiles; }
    void DeviceUserDataFiles(const std::vector<DeviceFile_t>& files) {
        mDeviceUserDataFiles = files;
    }
    void AddUserDataFilePath(const DeviceFile_t& file) { mDeviceUserDataFiles.push_back(file); }
    bool RemoveUserDataFilePath(const std::wstring& path);  // the first, in whatever case

    const glo::Optional_t<glo::Time_t>& DatePosted() const { return mDatePosted; }
    std::wstring TypeImageName() const;
    std::wstring TypeSmallImageName() const;
    std::wstring CoverArtImageUrl() const;

    // ----- Waypoints (waypoint_edits.cpp). Adding gives the key that it is stored under.

    // Adds the waypoint as a video, photo or annotation if it is one.
    udb::WaypointId_t AddWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint);
    // A photo that can't be copied is named where it lies. Videos always are. A time that is not
    // given is read from the photo, as one of the present time zone.
    udb::WaypointId_t AddPhoto(const std::wstring& name, const geo::Position_t& position,
                               const std::wstring& path, const std::wstring& description,
                               const udb::Waypoint_t::Time_t& timeTaken = {});
    udb::WaypointId_t AddAnnotation(const std::wstring& name, const geo::Position_t& position,
                                    const std::wstring& description);
    udb::WaypointId_t AddVideo(const std::wstring& name, const geo::Position_t& position,
                               const std::wstring& path, const std::wstring& description);
    udb::WaypointId_t AddVideo(const udb::Waypoint_t& waypoint, const std::wstring& name);

    void RemoveWaypoint(const udb::WaypointId_t& key);
    void RenameWaypoint(const udb::WaypointId_t& from,
                        const udb::WaypointId_t& to);  // if it is free
    // If the waypoint moves, its routes are calculated anew (route_calculator.h).
    void UpdateWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint);

    // Takes the waypoint of that name, whatever its kind. A new name that is taken throws
    // udb::KeyExists_t.
    void RemovePhoto(const std::wstring& name);
    void RemoveAnnotation(const std::wstring& name);
    void RemoveVideo(const std::wstring& name);
    void RenamePhoto(const std::wstring& from, const std::wstring& to);
    void RenameAnnotation(const std::wstring& from, const std::wstring& to);
    void RenameVideo(const std::wstring& from, const std::wstring& to);
    // The present photo stays in the bundle, for Undo and until the adventure is written. A file
    // that is missing, or no picture by its name, leaves the waypoint the photo that it has.
    void UpdatePhoto(const std::wstring& name, const std::wstring& path,
                     const std::wstring& description);
    void UpdateAnnotation(const std::wstring& name, const std::wstring& description);
    void UpdateVideo(const std::wstring& name, const std::wstring& path,
                     const std::wstring& description);

    // ----- Other records (record_edits.cpp). A rename to a key that is taken does nothing.

    void AddTrack(const udb::TrackId_t& key, const udb::Track_t& track);
    void RemoveTrack(const udb::TrackId_t& key);  // throws CannotRemoveMainTrack_t
    void RenameTrack(const udb::TrackId_t& from, const udb::TrackId_t& to);
    void UpdateTrack(const udb::TrackId_t& key, const udb::Track_t& track);

    // Adds a route with its waypoints from the source; udb::KeyNotFound_t when one is missing
    // there.
    void AddRoute(const udb::RouteId_t& key, const udb::Route_t& route,
                  const udb::Database_t& source);
    // Like the other AddRoute(), but may give the route an automatic name. `key` gets the one that
    // it has then.
    void AddRoute(udb::RouteId_t& key, const udb::Route_t& route, const udb::Database_t& source);
    void RemoveRoute(const udb::RouteId_t& key);
    void RenameRoute(const udb::RouteId_t& from, udb::RouteId_t& to);
    // Takes the waypoints that the adventure lacks from the source.
    void UpdateRoute(udb::RouteId_t key, const udb::Route_t& route, const udb::Database_t& source);

    void AddKmlOverlayData(const udb::KmlOverlayDataId_t& key, const udb::KmlOverlayData_t& overlay,
                           const udb::KmlGroundOverlays_t& groundOverlays);
    void RemoveKmlOverlayData(const udb::KmlOverlayDataId_t& key);
    void RenameKmlOverlayData(const udb::KmlOverlayDataId_t& from,
                              const udb::KmlOverlayDataId_t& to);
    void UpdateKmlOverlayData(const udb::KmlOverlayDataId_t& key,
                              const udb::KmlOverlayData_t& overlay);

    void AddJnxOverlayData(const udb::JnxOverlayDataId_t& key,
                           const udb::JnxOverlayData_t& overlay);
    void RemoveJnxOverlayData(const udb::JnxOverlayDataId_t& key);
    void RenameJnxOverlayData(const udb::JnxOverlayDataId_t& from,
                              const udb::JnxOverlayDataId_t& to);
    void UpdateJnxOverlayData(const udb::JnxOverlayDataId_t& key,
                              const udb::JnxOverlayData_t& overlay);

    // Removes the main track too, and no other follows it.
    void Remove(const std::set<udb::WaypointId_t>& waypoints,
                const std::set<udb::RouteId_t>& routes, const std::set<udb::TrackId_t>& tracks,
                const std::set<udb::KmlOverlayDataId_t>& kmlOverlays,
                const std::set<udb::JnxOverlayDataId_t>& rasterOverlays);

    // Adds all records that the adventure does not have yet. When something throws, those added
    // before stay.
    void Merge(const udb::Database_t& source);

    // ----- Transactions (undo.cpp). Changes of metadata are undone only for an adventure that the
    // manager has.

    void StartTransaction() { mDatabase.StartTransaction(); }
    void TransactionComplete() { mDatabase.transaction_complete(); }
    void RollbackTransaction() { mUndoJournal.rollback(); }

    void Undo() override { PlayBack(mUndoJournal, mRedoJournal); }
    void Redo() override { PlayBack(mRedoJournal, mUndoJournal); }
    bool IsUndoEmpty() const { return mUndoJournal.IsEmpty(); }
    bool IsRedoEmpty() const { return mRedoJournal.IsEmpty(); }
    void ClearUndoJournal() override { mUndoJournal.clear(); }
    void ClearRedoJournal() override;  // not while a journal is played back
    jnl::Journal_t& UndoJournal() override { return mUndoJournal; }
    jnl::Journal_t& RedoJournal() override { return mRedoJournal; }
    bool JournalingEnabled() const { return mJournalingEnabled; }
    void JournalingEnabled(bool isEnabled);

    // ----- The adventure's files (files.cpp). Writing throws FailedWrite_t, and leaves the old
    // files; or doc::SavedInPart_t, when a new one lacks what can't be read elsewhere.

    const std::wstring& RootFolderPath() const { return mPaths.root; }
    const std::wstring& PhotosFolderPath() const { return mPaths.photos; }
    void InitializePaths(const std::wstring& folder);
    void SetPhotosPathForBulkImport();

    bool Dirty() const { return mDirty; }  // it differs from its bundle
    void Dirty(bool isDirty) const { mDirty = isDirty; }
    void Write() const;
    // Writes, then packs the bundle as a zip: all that is in it but for half-written files, and
    // photos and side files that nothing names any more (archive.cpp).
    void WriteArchive(const std::wstring& path) const;

    void WriteAdvFile() const { WriteAdvFile(mPaths.metadata); }
    void WriteAdvFile(const std::wstring& path) const { WriteAdvFile(path, mWaypointOrder); }
    void WriteAdvFile(const std::wstring& path, const WaypointOrder_t& order) const;
    void WriteDatabaseFile() const;
    // What only a server writes into the metadata is dropped, and makes the adventure dirty.
    void ReadAdvFile(const std::wstring& path);
    // Photos and overlays are found again when the bundle has another name or place. That makes it
    // dirty too.
    void ReadDatabaseFile();

private:
    friend class Manager_t;
    using StoredKeys_t = std::map<udb::WaypointId_t, udb::WaypointId_t>;  // by those in a source

    // Records that wait for Undo may still name the files that they were copied from.
    class OwnDatabase_t : public udb::Database_t {
        bool OwnsFiles() const override { return false; }
    };

    struct TrackProperties_t {
        geo::Position_t start;
        std::uint32_t length = 0;
        glo::Optional_t<glo::TimeSpan_t> duration = {};
        Number_t ascent = {};
        Number_t descent = {};
        Number_t maxElevation = {};
    };

    struct Paths_t {
        std::wstring root;
        std::wstring photos;
        std::wstring metadata;
        std::wstring database;
    };

    // What the database tells (observation.cpp). It must not be changed from there.
    void trk_change_key(const udb::TrackId_t& from, const udb::TrackId_t& to) override;
    void trk_erase(const udb::TrackId_t& key) override;
    void trk_insert(const udb::TrackId_t& key, const udb::Track_t& track) override;
    void trk_update(const udb::TrackId_t& key, const udb::Track_t& track) override;
    void wpt_change_key(const udb::WaypointId_t& from, const udb::WaypointId_t& to) override;
    void wpt_clear() override;
    void wpt_erase(const udb::WaypointId_t& key) override;
    void wpt_insert(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void wpt_update(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void start_transaction() override;
    void transaction_complete(const udb::ChangedTables_t& tables) override;
    void bulk_erase(const std::set<udb::WaypointId_t>& waypoints,
                    const std::set<udb::RouteId_t>& routes, const std::set<udb::TrackId_t>& tracks,
                    const std::set<udb::KmlOverlayDataId_t>& kmlOverlays,
                    const std::set<udb::JnxOverlayDataId_t>& rasterOverlays,
                    const std::set<udb::KmlGroundOverlayId_t>& groundOverlays) override;
    void Tell(MetadataType_t type) { mBroadcaster.MetadataUpdated(*this, type); }
    void Adopt(AdventureMetadata_t changed, MetadataType_t type);
    void MeasureMainTrack();  // and the way of each waypoint along it
    void FollowMainTrack(const udb::TrackId_t& key);
    void FollowCoverPhoto(const glo::Optional_t<udb::WaypointId_t>& key);
    void OfferCoverPhoto(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint);
    bool IsCoverPhoto(const udb::WaypointId_t& key) const;
    WaypointOrderById_t& OrderById() { return mWaypointOrder.get<WaypointOrderByIdTag_t>(); }

    TrackProperties_t TakeMetadata(const std::wstring& path);  // gives what they tell of its track
    void FindNamedRecords(const TrackProperties_t& ofMainTrack);
    void FindMainTrack(const TrackProperties_t& described);
    void FindCoverPhoto();
    void FindWaypointsOfOrder();

    void Follow(const AdventureRecipe_t& recipe);
    void FinishConstruction();
    void MakeRecordsIndependent();

    template <typename Value>
    void Change(void (AdventureMetadata_t::*set)(Value), std::type_identity_t<Value> value,
                MetadataType_t type);
    void Change(std::wstring& field, const std::wstring& value, MetadataType_t type);
    void Record(std::unique_ptr<jnl::Action_t> action);
    void PlayBack(jnl::Journal_t& from, jnl::Journal_t& to);

    udb::WaypointId_t Insert(udb::WaypointId_t key, const udb::Waypoint_t& waypoint);
    std::wstring CopyPhoto(const std::wstring& path) const;
    void RemoveByName(const std::wstring& name, const wchar_t* kind);
    void RenameByName(const std::wstring& from, const std::wstring& to, const wchar_t* kind);
    template <typename Function>
    void UpdateByName(const std::wstring& name, const wchar_t* kind, Function change);
    void RecalculateRoutesThrough(const udb::WaypointId_t& key);

    udb::WaypointId_t FindOrAddWaypoint(const udb::WaypointId_t& key,
                                        const udb::Waypoint_t& waypoint,
                                        const udb::Database_t& source);
    std::unique_ptr<udb::Database_t> MergeRecords(const udb::Database_t& source,
                                                  bool renamesRoutes);
    udb::RouteId_t MergeRoute(udb::RouteId_t key, const udb::Route_t& route,
                              const udb::Database_t& source, bool mayBeRenamed);
    static bool Redirect(udb::Route_t& route, const StoredKeys_t& keys);
    void MoveOverlaysIn();

    OwnDatabase_t mDatabase;
    std::string mId;
    AdventureMetadata_t mMetadata;
    WaypointOrder_t mWaypointOrder;
    glo::Optional_t<glo::Time_t> mDatePosted;
    std::wstring mDeviceName;
    std::vector<DeviceFile_t> mDeviceUserDataFiles;
    std::wstring mBrandedIconUrl;
    std::wstring mBrandedLinkUrl;
    std::wstring mCoverArtBaseUrl;  // these two are empty: no file holds them
    std::wstring mCoverArtImageName;
    TrackProperties_t mProperties;
    geo::Box_t mExtents;
    std::uint32_t mScore = 0;
    Paths_t mPaths;
    bool mIsDeleted = false;
    mutable bool mDirty = false;

    jnl::UndoJournal_t mUndoJournal{mDatabase};
    jnl::Journal_t mRedoJournal;
    bool mInPlayback = false;
    bool mJournalingEnabled = true;
};

// Where a photo was taken: by its own data, else by its time on the main track. Without a main
// track both stay as they are. Throws xif::Exception_t.
void GetPhotoPosition(const std::wstring& path, const Adventure_t& adventure,
                      glo::Optional_t<geo::Position_t>& position,
                      glo::Optional_t<double>& altitude);

}  // namespace adv
