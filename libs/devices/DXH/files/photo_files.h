#pragma once

#include <string>

#include "DXH/device.h"

// Photos that travel to and from devices. Paths on the device are those of DeviceXferIntf_t, and
// folders end in "/". A file is copied only when it has changed (device_cache.h).
//
// Where we choose the name, a photo replaces no other one, neither on the device nor in the cache,
// where stored databases may show it: it gets a free name. So one that has changed stands beside
// its old copy.
//
// A cancel throws glo::Terminate_t. Every other failure to send is CommunicationsError_t, and has
// no reason when the user was told that the device is full. A photo that can't be received is
// skipped as long as the device answers, and the user is told of one that can't be read. The caller
// completes the transaction.
namespace dxh {

class DeviceXferIntf_t;

bool SendPhotoFile(const DeviceXferIntf_t& files, const std::wstring& photo,
                   const std::wstring& path, const TransferContext_t& context);

// ----- Photos that waypoints link to.

// Each link to a JPEG file on the device becomes that of its copy in the cache, even when there is
// none yet. The waypoint doesn't take the photo's description: where the device has no note, the
// user may have one here. Web addresses and the user's own photos on this computer stay.
void ReceiveLinkedPhotos(const DeviceXferIntf_t& files, udb::Database_t& database,
                         const std::wstring& cacheFolder, const TransferContext_t& context);

// Changes the links in the database: those to photos now name their copies on the device, and the
// device gets no others than those to files and videos. A waypoint that would have none left keeps
// them all. The user is told of photos that are missing on this computer.
void SendLinkedPhotos(const DeviceXferIntf_t& files, udb::Database_t& database,
                      const std::wstring& deviceFolder, const TransferContext_t& context);

// ----- Photos that know where they were taken.

// Adds a photo waypoint, if the photo knows where it was taken. It counts as older than any other
// state of that waypoint, so a merge keeps the user's note.
void ReceiveGeotaggedPhotoFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                               const std::wstring& path, const std::wstring& cacheFolder,
                               const TransferContext_t& context);

}  // namespace dxh
