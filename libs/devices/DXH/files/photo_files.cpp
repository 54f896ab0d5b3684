#include "DXH/files/photo_files.h"

#include "DXH/exception.h"
#include "DXH/files/device_cache.h"
#include "DXH/impl/reported_failures.h"
#include "DXH/impl/separate_paths.h"
#include "DXH/impl/unreadable_files.h"
#include "GLO/text.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "UDB/database/keys_of.h"
#include "UDB/files/image_files.h"
#include "WIN/files/file_operations.h"
#include "XIF/image.h"
#include "base/files/path.h"
#include "plat/maker.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

using base::file::NormalizePath;

bool IsJpeg(const std::wstring& path) {
    const std::wstring extension = base::file::PathComponents_t(path).extension;
    const glo::WNoCaseEqualTo_t isSame;
    return isSame(extension, L".jpg") || isSame(extension, L".jpeg");
}

bool IsVideo(const std::wstring& link) {
    for (const char* host : plat::maker::gcVideoHosts) {
        if (link.find(plat::ReadableWide(host)) != link.npos) {
            return true;
        }
    }
    return false;
}

bool IsOwnFile(const DeviceXferIntf_t& files, const std::wstring& link) {
    const std::wstring path = NormalizePath(link);
    return base::file::PathComponents_t(path).IsAbsolute() && win::FileExists(path) &&
           files.AbsolutePath(path) != path;
}

// Not those that were received before, the user's own, nor pictures on the web.
bool IsPhotoOnDevice(const DeviceXferIntf_t& files, const std::wstring& link,
                     const SeparatePaths_t& places) {
    return IsJpeg(link) && link.find(L"://") == link.npos &&
           !places.IsInFolder(NormalizePath(link)) && !IsFromDevice(link) &&
           !IsOwnFile(files, link);
}

// Gives the path that the link becomes.
std::wstring ReceiveLinkedPhoto(const DeviceXferIntf_t& files, const std::wstring& link,
                                SeparatePaths_t& places, const TransferContext_t& context,
                                UnreadableFiles_t& unreadable) {
    std::wstring place;
    try {
        unreadable.PassOver(link, [&] { place = ReceiveApart(files, link, places, context); });
    } catch (const glo::Terminate_t&) {
        throw;
    } catch (const CommunicationsError_t&) {  // the device is gone
        throw;
    } catch (const base::except::Exception_t&) {
    }
    return place.empty() ? places.ForMissing(link) : place;  // it can wait for the next transfer
}

bool IsMissingPhoto(const std::wstring& link) {
    return IsJpeg(link) && base::file::PathComponents_t(NormalizePath(link)).IsAbsolute() &&
           !win::FileExists(link);
}

// The links that the device gets, with the photos sent. Adds those that are no longer here.
udb::Links_t LinksForDevice(const DeviceXferIntf_t& files, const udb::Links_t& links,
                            SeparatePaths_t& places, const TransferContext_t& context,
                            std::vector<std::wstring>& missing) {
    udb::Links_t sent;
    for (const std::wstring& link : links) {
        const bool isFile = win::FileExists(link);
        if (IsJpeg(link) && udb::IsPicture(link)) {
            const auto [path, needsFile] = places.ForSent(link, files, context);
            if (needsFile) {
                SendPhotoFile(files, link, path, context);
            }
            sent.push_back(path);
        } else if (isFile || IsVideo(link) || places.IsInFolder(link)) {  // sent before
            sent.push_back(link);
        } else if (IsMissingPhoto(link)) {
            missing.push_back(link);
        }
    }
    return sent;
}

void AddPhotoWaypoint(const std::wstring& name, const std::wstring& path,
                      udb::Database_t& database) {
    const xif::Image_t photo(path);
    if (!photo.Position().IsKnown()) {
        return;
    }
    udb::Waypoint_t waypoint = xif::PhotoWaypoint(photo.Position().GetValue(), photo.TimeCreated());
    if (!photo.Description().empty()) {
        waypoint.Description(photo.Description());
    }
    waypoint.ResetPhotoImage(path);
    waypoint.TimeStamp(glo::Time_t(1));  // or a merge would replace the user's note
    udb::WaypointId_t key(udb::Name_t(name), udb::WaypointType_t::Photo);
    database.wpt_unique_key(key);
    database.wpt_insert(key, waypoint);
}

}  // namespace

bool SendPhotoFile(const DeviceXferIntf_t& files, const std::wstring& photo,
                   const std::wstring& path, const TransferContext_t& context) {
    return ReportingFailures([&] {
        if (win::FileExists(photo) && !udb::IsPicture(photo)) {
            throw CommunicationsError_t(__FILE__, __LINE__, photo + L" is no photo");
        }
        try {
            const bool isNew = SyncCacheFileToDevice(files, photo, path, context);
            ThrowIfCancelled(context.cancelRequested);
            return isNew;
        } catch (const CommunicationsError_t&) {
            throw CommunicationsError_t(__FILE__, __LINE__, {});
        }
    });
}

void ReceiveLinkedPhotos(const DeviceXferIntf_t& files, udb::Database_t& database,
                         const std::wstring& cacheFolder, const TransferContext_t& context) {
    context.progress.Phase(thr::TransferPhase_t::Data, 0);
    SeparatePaths_t places(cacheFolder, database);
    UnreadableFiles_t unreadable(files);
    for (const udb::WaypointId_t& key : KeysOf(database.Waypoints())) {
        udb::Waypoint_t waypoint = database.wpt_find(key)->second;
        udb::Links_t links = waypoint.Links();
        if (links.empty()) {
            continue;
        }
        const udb::Waypoint_t::Time_t lastChange = waypoint.TimeStamp();
        for (std::wstring& link : links) {
            if (IsPhotoOnDevice(files, link, places)) {
                link = ReceiveLinkedPhoto(files, link, places, context, unreadable);
            }
        }
        waypoint.Links(links);
        waypoint.TimeStamp(lastChange);  // or a merge would prefer it to the user's later note
        database.wpt_update(key, waypoint, true);
    }
    unreadable.Tell(context.box);
}

void SendLinkedPhotos(const DeviceXferIntf_t& files, udb::Database_t& database,
                      const std::wstring& deviceFolder, const TransferContext_t& context) {
    context.progress.Phase(thr::TransferPhase_t::Data, 0);
    SeparatePaths_t places(deviceFolder, database);
    std::vector<std::wstring> missing;
    for (const udb::WaypointId_t& key : KeysOf(database.Waypoints())) {
        udb::Waypoint_t waypoint = database.wpt_find(key)->second;
        const udb::Links_t links =
            LinksForDevice(files, waypoint.Links(), places, context, missing);
        if (!links.empty()) {
            waypoint.Links(links);
            database.wpt_update(key, waypoint, true);
        }
    }
    TellOfFiles(context.box, "IDS_DXH_137", missing);
}

void ReceiveGeotaggedPhotoFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                               const std::wstring& path, const std::wstring& cacheFolder,
                               const TransferContext_t& context) {
    context.progress.Phase(thr::TransferPhase_t::Data, 0);
    UnreadableFiles_t unreadable(files);
    try {
        unreadable.PassOver(path, [&] {
            SeparatePaths_t places(cacheFolder, database);
            const std::wstring copy = ReceiveApart(files, path, places, context);
            AddPhotoWaypoint(base::file::PathComponents_t(NormalizePath(path)).base, copy,
                             database);
        });
    } catch (const xif::Exception_t&) {  // this photo is skipped
    }
    unreadable.Tell(context.box);
    ThrowIfCancelled(context.cancelRequested);
}

}  // namespace dxh
