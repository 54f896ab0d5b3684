/*
 * Adds, edits and removes the waypoints of an adventure, with special care for photos, notes and
 * videos. AddWaypoint() sorts a waypoint by its content and passes it on, and the new ones end in
 * Insert(), which finds a free key. Changes by name work on a copy that is then written back. When
 * an update moves a waypoint, the routes through it are calculated anew, if a calculator has been
 * set with UseRouteCalculator().
 */
#include <atomic>

#include "ADV/adventure.h"
#include "ADV/bundle.h"
#include "ADV/impl/edits.h"
#include "ADV/route_calculator.h"
#include "UDB/files/image_files.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "XIF/geotagging.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace adv {

namespace {

using Type_t = udb::WaypointType_t;
using Time_t = udb::Waypoint_t::Time_t;

constexpr wchar_t cWaypoint[] = L"waypoint";
constexpr wchar_t cPhoto[] = L"photo waypoint";
constexpr wchar_t cAnnotation[] = L"annotation waypoint";
constexpr wchar_t cVideo[] = L"video waypoint";

constexpr udb::Symbol_t cInformationSymbol{44};

// Atomic, so that one thread can set it while another reads it.
constinit std::atomic<RouteCalculatorIntf_t*> gRouteCalculator = nullptr;

// Keys go by their names alone, so the default type finds any kind.
udb::WaypointId_t Key(const std::wstring& name, Type_t type = {}) {
    return {udb::Name_t(name), type};
}

udb::Waypoint_t Marker(const geo::Position_t& position, const std::wstring& description,
                       udb::Symbol_t symbol) {
    return {position, description, {}, udb::DisplayMode_t::SymbolAndName, symbol};
}

// The file has the camera's clock, which is read in the present time zone: only a time that is not
// known yet is taken from there. A photo without one gets the present one.
void SetPhoto(udb::Waypoint_t& waypoint, const std::wstring& path, const std::wstring& description,
              const Time_t& timeTaken) {
    // The path must be set before the thumbnail is refreshed, which depends on it.
    waypoint.PhotoPath(path);
    waypoint.RefreshThumbnail();
    waypoint.CreationTime(timeTaken.IsKnown() ? timeTaken : xif::GetPhotoCreationTime(path));
    waypoint.Description(description);
}

// Tells whether a waypoint still refers to the stored one's files and so can be written back
// without duplicating them. Two waypoints without geocache data count as having the same logs.
bool HasSideFilesOf(const udb::Waypoint_t& a, const udb::Waypoint_t& b) {
    const auto logs = [](const udb::Waypoint_t& of) {
        return of.GeocacheData().IsKnown() ? of.GeocacheData().GetValue().LogsFile()
                                           : udb::SideFile_t();
    };
    return a.Thumbnail().ImageFile() == b.Thumbnail().ImageFile() && logs(a) == logs(b);
}

}  // namespace

void UseRouteCalculator(RouteCalculatorIntf_t* calculator) {
    gRouteCalculator = calculator;
}

// The content decides before the type does: a video comes first, then a photo, then a note. A
// geocache with a photo thus becomes a photo waypoint. The result is the key it was stored under,
// which may differ from the given one.
udb::WaypointId_t Adventure_t::AddWaypoint(const udb::WaypointId_t& key,
                                           const udb::Waypoint_t& waypoint) {
    const std::wstring name = key.Name().Str();
    if (!waypoint.VideoPath().empty()) {
        return AddVideo(waypoint, name);
    }
    if (waypoint.HasPhoto()) {
        // Others have the time of their note, and a photo from a file that doesn't tell its time
        // has that of its last change.
        const bool isTimeTaken =
            key.Type() == Type_t::Photo && waypoint.CreationTime() != waypoint.TimeStamp();
        return AddPhoto(name, waypoint.Position(), waypoint.PhotoPath(), waypoint.Description(),
                        isTimeTaken ? waypoint.CreationTime() : Time_t());
    }
    if (key.Type() == Type_t::Annotation) {
        return AddAnnotation(name, waypoint.Position(), waypoint.Description());
    }
    return Insert(impl::Writable(key), udb::Duplicated(waypoint));
}

udb::WaypointId_t Adventure_t::AddPhoto(const std::wstring& name, const geo::Position_t& position,
                                        const std::wstring& path, const std::wstring& description,
                                        const Time_t& timeTaken) {
    udb::Waypoint_t waypoint = xif::PhotoWaypoint(position, {});
    // The picture is copied first, so that the waypoint refers to the adventure's own file if that
    // worked.
    SetPhoto(waypoint, CopyPhoto(path), description, timeTaken);
    return Insert(Key(name, Type_t::Photo), waypoint);
}

udb::WaypointId_t Adventure_t::AddAnnotation(const std::wstring& name,
                                             const geo::Position_t& position,
                                             const std::wstring& description) {
    udb::Waypoint_t waypoint = Marker(position, description, cInformationSymbol);
    waypoint.UpdateTimeStamp();
    return Insert(Key(name, Type_t::Annotation), waypoint);
}

udb::WaypointId_t Adventure_t::AddVideo(const std::wstring& name, const geo::Position_t& position,
                                        const std::wstring& path, const std::wstring& description) {
    udb::Waypoint_t waypoint = Marker(position, description, udb::Symbol_t::BlueFlag);
    waypoint.VideoPath(path);
    return AddVideo(waypoint, name);
}

udb::WaypointId_t Adventure_t::AddVideo(const udb::Waypoint_t& waypoint, const std::wstring& name) {
    return Insert(Key(name, Type_t::Video), udb::Duplicated(waypoint));
}

void Adventure_t::RemoveWaypoint(const udb::WaypointId_t& key) {
    RemoveByName(key.Name().Str(), cWaypoint);
}

void Adventure_t::RenameWaypoint(const udb::WaypointId_t& from, const udb::WaypointId_t& to) {
    impl::TryToRename(cWaypoint, [&] { mDatabase.wpt_change_key(from, to); });
}

void Adventure_t::UpdateWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    const auto stored = mDatabase.wpt_find(key);
    if (stored == mDatabase.wpt_end()) {
        impl::LogMissing(L"update", cWaypoint);
        return;
    }
    // These three are settled before the update, which replaces the stored waypoint: afterwards
    // its old position and files could no longer be compared.
    const udb::WaypointId_t ownKey = key;  // the given one may be the stored one
    const bool isMoved = stored->second.Position() != waypoint.Position();
    const bool isOurs = HasSideFilesOf(waypoint, stored->second);
    impl::TryTo(L"update", cWaypoint, [&] {
        mDatabase.wpt_update(ownKey, isOurs ? waypoint : udb::Duplicated(waypoint), true);
        // After the update, because the calculator gets the database and must find the new
        // position there. A change of text alone leaves the routes as they are.
        if (isMoved) {
            RecalculateRoutesThrough(ownKey);
        }
    });
}

template <typename Function>
void Adventure_t::UpdateByName(const std::wstring& name, const wchar_t* kind, Function change) {
    const auto stored = mDatabase.wpt_find(Key(name));
    if (stored == mDatabase.wpt_end()) {
        impl::LogMissing(L"update", kind);
        return;
    }
    // A copy of both, so the stored waypoint stays untouched until wpt_update() gets the finished
    // one. The change may look at the old values in the copy, as UpdatePhoto() does.
    auto [key, waypoint] = *stored;
    change(waypoint);
    mDatabase.wpt_update(key, waypoint, true);
}

void Adventure_t::RemovePhoto(const std::wstring& name) {
    RemoveByName(name, cPhoto);
}

void Adventure_t::RemoveAnnotation(const std::wstring& name) {
    RemoveByName(name, cAnnotation);
}

void Adventure_t::RemoveVideo(const std::wstring& name) {
    RemoveByName(name, cVideo);
}

void Adventure_t::RenamePhoto(const std::wstring& from, const std::wstring& to) {
    RenameByName(from, to, cPhoto);
}

void Adventure_t::RenameAnnotation(const std::wstring& from, const std::wstring& to) {
    RenameByName(from, to, cAnnotation);
}

void Adventure_t::RenameVideo(const std::wstring& from, const std::wstring& to) {
    RenameByName(from, to, cVideo);
}

void Adventure_t::UpdatePhoto(const std::wstring& name, const std::wstring& path,
                              const std::wstring& description) {
    UpdateByName(name, cPhoto, [&](udb::Waypoint_t& waypoint) {
        // Without a usable picture just the caption changes, and the present photo stays.
        if (!udb::IsSupportedImageFile(path)) {
            waypoint.Description(description);
            return;
        }
        // Both paths are normalized, so that another spelling of the same path doesn't lead to a
        // second copy. The same photo keeps its time, while a new one gets an unknown time, which
        // makes SetPhoto() read it from the file.
        const bool isTheSame = win::NormalizePath(path) == win::NormalizePath(waypoint.PhotoPath());
        SetPhoto(waypoint, isTheSame ? waypoint.PhotoPath() : CopyPhoto(path), description,
                 isTheSame ? waypoint.CreationTime() : Time_t());
    });
}

void Adventure_t::UpdateAnnotation(const std::wstring& name, const std::wstring& description) {
    UpdateByName(name, cAnnotation,
                 [&](udb::Waypoint_t& waypoint) { waypoint.Description(description); });
}

void Adventure_t::UpdateVideo(const std::wstring& name, const std::wstring& path,
                              const std::wstring& description) {
    UpdateByName(name, cVideo, [&](udb::Waypoint_t& waypoint) {
        waypoint.Description(description);
        waypoint.VideoPath(path);
    });
}

// Changes its own copy of the key if the name is taken, so nothing is overwritten. Callers must go
// on with the returned key and not with the one they gave.
udb::WaypointId_t Adventure_t::Insert(udb::WaypointId_t key, const udb::Waypoint_t& waypoint) {
    if (mDatabase.Waypoints().contains(key)) {
        mDatabase.wpt_unique_key(key);
    }
    mDatabase.wpt_insert(key, waypoint);
    return key;
}

// The path of a copy under a free name, or else the given one.
std::wstring Adventure_t::CopyPhoto(const std::wstring& path) const {
    // With no photos folder, or with a file that isn't a picture, the waypoint refers to the file
    // where it is.
    if (mPaths.photos.empty() || !udb::IsPicture(path)) {
        return path;
    }
    MakeBundleFolder(mPaths.root);
    plat::fs::CreateFolder(base::file::SystemPath(mPaths.photos));
    // Just the file's own name is used, made fit for a path component, and not the folders it came
    // from.
    const std::wstring name =
        base::file::SafeComponent(base::file::PathComponents_t(path).BaseExtension());
    // A free name, so that two photos called alike from different folders don't overwrite each
    // other.
    const std::wstring copy =
        mPaths.photos + win::UniqueFileName(name, mPaths.photos, gcMaxFileNameByteLength);
    // A failed copy isn't an error here: the photo still shows from its old place.
    return win::CopyFile(path, copy) ? copy : path;
}

void Adventure_t::RemoveByName(const std::wstring& name, const wchar_t* kind) {
    impl::TryToRemove(kind, [&] { return mDatabase.wpt_erase(Key(name)); });
}

void Adventure_t::RenameByName(const std::wstring& from, const std::wstring& to,
                               const wchar_t* kind) {
    const auto stored = mDatabase.wpt_find(Key(from));
    if (stored == mDatabase.wpt_end()) {
        impl::LogMissing(L"rename", kind);
        return;
    }
    // Starts from the stored key, which has the real type. Key(from) has the default one, and
    // renaming with that would lose the kind of the waypoint.
    udb::WaypointId_t newKey = stored->first;
    newKey.Name(udb::Name_t(to));
    mDatabase.wpt_change_key(stored->first, newKey);
}

void Adventure_t::RecalculateRoutesThrough(const udb::WaypointId_t& key) {
    // Read once, so that the whole loop uses the same calculator even if another is set meanwhile.
    RouteCalculatorIntf_t* const calculator = gRouteCalculator;
    for (const udb::RouteId_t& routeKey : mDatabase.rte_find(key)) {
        // Looked up again for each route, because the adventure may be edited while an earlier one
        // is calculated and this one may be gone.
        const auto stored = mDatabase.rte_find(routeKey);
        if (stored == mDatabase.rte_end()) {
            continue;
        }
        // Copies, since the stored route may change during the calculation. One stays as it was
        // for the comparison below, and the other is given to the calculator.
        const auto [storedKey, before] = *stored;
        udb::Route_t route = before;
        if (calculator == nullptr || !calculator->Recalculate(route, mDatabase)) {
            // Giving up ends it for the remaining routes as well, not just for this one. Those
            // finished before keep their new legs.
            return;
        }
        const auto now = mDatabase.rte_find(routeKey);
        // Stored only if the route is still there and nobody has changed it meanwhile. Otherwise
        // the result belongs to an old version and would undo that edit.
        if (now != mDatabase.rte_end() && now->second.Equals(before)) {
            // Source and target are the same database here, so no waypoints are copied, and the
            // update goes through the same steps as one by the user.
            UpdateRoute(storedKey, route, mDatabase);
        }
    }
}

}  // namespace adv
