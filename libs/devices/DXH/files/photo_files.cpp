#include "DXH/files/photo_files.h"

#include "DXH/exception.h"
#include "DXH/files/device_cache.h"
#include "DXH/impl/reported_failures.h"
#include "DXH/impl/separate_paths.h"
#include "GLO/text.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "UDB/database/keys_of.h"
#include "UDB/files/copies.h"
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

// Not those that were received before, nor pictures on the web.
bool IsPhotoOnDevice(const std::wstring& link, const std::wstring& cacheFolder) {
    return IsJpeg(link) && link.find(L"://") == link.npos &&
           !NormalizePath(link).starts_with(NormalizePath(cacheFolder));
}

// Empty when there is no new copy, or it can't be read.
std::wstring DescriptionOfNewCopy(const DeviceXferIntf_t& files, const std::wstring& path,
                                  const std::wstring& copy, const TransferContext_t& context) {
    try {
        const bool isNew =
            SyncDeviceFileToCacheFile(files, path, copy, context.cancelRequested, context.progress);
        ThrowIfCancelled(context.cancelRequested);
        if (isNew) {
            return xif::Image_t(copy).Description();
        }
    } catch (const glo::Terminate_t&) {
        throw;
    } catch (const base::except::Exception_t&) {  // the link can wait for the next transfer
    }
    return {};
}

// Whether the photo would replace nothing there but a copy of itself.
bool MayTake(const DeviceXferIntf_t& files, const std::wstring& path, const std::wstring& photo,
             const TransferContext_t& context) {
    if (!files.FileExists(path) || IsSameFile(files, path, photo)) {
        return true;
    }
    if (files.FileSize(path) != win::FileSize(photo)) {
        return false;
    }
    bool isCopy = false;
    ReadEach(files, {path}, context,
             [&](const std::wstring& present) { isCopy = udb::HaveSameContent(present, photo); });
    ThrowIfCancelled(context.cancelRequested);
    return isCopy;
}

// The links that the device gets, with the photos sent.
udb::Links_t LinksForDevice(const DeviceXferIntf_t& files, const udb::Links_t& links,
                            SeparatePaths_t& places, const TransferContext_t& context) {
    udb::Links_t sent;
    for (const std::wstring& link : links) {
        const bool isFile = win::FileExists(link);
        if (isFile && IsJpeg(link)) {
            const std::wstring& path = places.For(link, [&](const std::wstring& place) {
                return MayTake(files, place, link, context);
            });
            SendPhotoFile(files, link, path, context);
            sent.push_back(path);
        } else if (isFile || IsVideo(link) || places.IsInFolder(link)) {  // sent before
            sent.push_back(link);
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
    udb::WaypointId_t key(udb::Name_t(name), udb::WaypointType_t::Photo);
    database.wpt_unique_key(key);
    database.wpt_insert(key, waypoint);
}

}  // namespace

bool SendPhotoFile(const DeviceXferIntf_t& files, const std::wstring& photo,
                   const std::wstring& path, const TransferContext_t& context) {
    return ReportingFailures([&] {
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
    for (const udb::WaypointId_t& key : KeysOf(database.Waypoints())) {
        udb::Waypoint_t waypoint = database.wpt_find(key)->second;
        udb::Links_t links = waypoint.Links();
        if (links.empty()) {
            continue;
        }
        for (std::wstring& link : links) {
            if (IsPhotoOnDevice(link, cacheFolder)) {
                const std::wstring& copy = places.For(link);
                const std::wstring description = DescriptionOfNewCopy(files, link, copy, context);
                if (!description.empty()) {  // or the user's own text would be lost
                    waypoint.Description(description);
                }
                link = copy;
            }
        }
        waypoint.Links(links);
        database.wpt_update(key, waypoint, true);
    }
}

void SendLinkedPhotos(const DeviceXferIntf_t& files, udb::Database_t& database,
                      const std::wstring& deviceFolder, const TransferContext_t& context) {
    context.progress.Phase(thr::TransferPhase_t::Data, 0);
    SeparatePaths_t places(deviceFolder, database);
    for (const udb::WaypointId_t& key : KeysOf(database.Waypoints())) {
        udb::Waypoint_t waypoint = database.wpt_find(key)->second;
        const udb::Links_t links = LinksForDevice(files, waypoint.Links(), places, context);
        if (!links.empty()) {
            waypoint.Links(links);
            database.wpt_update(key, waypoint, true);
        }
    }
}

void ReceiveGeotaggedPhotoFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                               const std::wstring& path, const std::wstring& cacheFolder,
                               const TransferContext_t& context) {
    context.progress.Phase(thr::TransferPhase_t::Data, 0);
    try {
        const std::wstring copy = SeparatePaths_t(cacheFolder, database).For(path);
        SyncDeviceFileToCacheFile(files, path, copy, context.cancelRequested, context.progress);
        ThrowIfCancelled(context.cancelRequested);
        AddPhotoWaypoint(base::file::PathComponents_t(path).base, copy, database);
    } catch (const CommunicationsError_t&) {  // this photo is skipped
    } catch (const xif::Exception_t&) {
    }
    ThrowIfCancelled(context.cancelRequested);
}

}  // namespace dxh
