#pragma once

#include <cstdint>
#include <string>

#include "GLO/optional.h"

namespace dsk {
class Disk_t;
}
namespace thr {
class CancelRequested_t;
class Progress_t;
}  // namespace thr
namespace tui {
class MessageBoxIntf_t;
}
namespace udb {
class Database_t;
}

// The user's data in a disk image with an .adm file (ADM/README.md) for each kind. The image
// may hold maps too, in a partition of their own.
namespace dxh {

class XferTypes_t;

// Told which kind of data comes next.
class AdmImagePhaseChangeIntf_t {
public:
    virtual ~AdmImagePhaseChangeIntf_t() = default;
    virtual void TransferringWaypoints() = 0;
    virtual void TransferringProximityWaypoints() = 0;
    virtual void TransferringRoutes() = 0;
    virtual void TransferringTracks() = 0;
};

// Merges the image's records of those kinds into the database; routes bring their waypoints. After
// an error the database is as it was. Damage is dsk::BadStream_t, fil::BadFilePosition_t or
// adm::InvalidFileFormat_t, and a newer format adm::VersionMismatch_t. The form with a message box
// tells the user about these before it passes them on.
void ReadAdmFile(tui::MessageBoxIntf_t& box, thr::Progress_t& progress,
                 const thr::CancelRequested_t& cancelRequested, const std::wstring& path,
                 const XferTypes_t& types, udb::Database_t& database);
void ReadAdmFile(thr::Progress_t& progress, const thr::CancelRequested_t& cancelRequested,
                 const std::wstring& path, const XferTypes_t& types, udb::Database_t& database);
void ReadAdmImage(thr::Progress_t& progress, AdmImagePhaseChangeIntf_t& phases, dsk::Disk_t& image,
                  const XferTypes_t& types, udb::Database_t& database);

// Makes a new image in place of the file, which is as long as what it holds. One that would not fit
// into the largest size is told to the user as a full device of that name, and ends the thread.
void WriteAdmFile(tui::MessageBoxIntf_t& box, const thr::CancelRequested_t& cancelRequested,
                  const udb::Database_t& database, const XferTypes_t& types,
                  const std::wstring& deviceName, const glo::Optional_t<std::uint64_t>& largestSize,
                  const std::wstring& path);
// Replaces the user data in an image and keeps its maps. The caller commits the image.
void WriteAdmImage(thr::Progress_t& progress, AdmImagePhaseChangeIntf_t& phases,
                   const udb::Database_t& database, const XferTypes_t& types, dsk::Disk_t& image);

}  // namespace dxh
