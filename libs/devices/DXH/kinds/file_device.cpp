#include "DXH/kinds/file_device.h"

#include <vector>

#include "DXH/description/device_file.h"
#include "DXH/exception.h"
#include "DXH/files/adm_image.h"
#include "DXH/files/device_cache.h"
#include "DXH/files/fitness_files.h"
#include "DXH/files/gpx_file.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/impl/unreadable_files.h"
#include "DXH/transfer/received_data.h"
#include "DXH/transfer/telemetry.h"
#include "GLO/text.h"
#include "GLO/xslt.h"
#include "LBF/database.h"
#include "THR/throw_if_cancelled.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/temp_file.h"
#include "base/files/path.h"

namespace dxh {

namespace {

constexpr wchar_t cTemporaryName[] = L"usr";

bool HasExtension(const std::wstring& path, const wchar_t* extension) {
    return glo::WNoCaseEqualTo_t()(base::file::PathComponents_t(path).extension, extension);
}

void TurnPhotosIntoMapPoints(udb::Database_t& database) {
    for (const udb::WaypointId_t& photo : database.WaypointsOfType(udb::WaypointType_t::Photo)) {
        udb::WaypointId_t key = photo;
        key.Type(udb::WaypointType_t::MapPoint);
        database.wpt_change_key(photo, key);
    }
}

}  // namespace

void FileDevice_t::SendDatabase(const lbf::Database_t& library, const XferTypes_t& types,
                                const std::wstring& path, const TransferContext_t& context) const {
    Send({library.UserData(), types, &library}, {path}, context);
}

void FileDevice_t::SendDatabaseFile(const udb::Database_t& database, const XferTypes_t& types,
                                    const std::wstring& path,
                                    const TransferContext_t& context) const {
    if (HoldsUserData(types)) {
        Send({database, types, nullptr}, {path}, context);
    } else {
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    }
}

void FileDevice_t::Send(const OutgoingData_t& data, const DeviceXferIntf_t::Paths_t& paths,
                        const TransferContext_t& context) const {
    Reporting(context.box, [&] {
        std::vector<Written_t> files;
        for (const std::wstring& path : paths) {
            files.push_back({path, new win::SmartTempFile_t(cTemporaryName, 0)});
            Write(data, path, files.back().local->Path(), context);
        }
        if (context.cancelRequested()) {
            return;
        }
        if (files.size() > 1) {  // a single one is checked when it is sent
            RequireRoomFor(files, context.box);
        }
        for (const auto& [path, local] : files) {
            const bool isNew = !mFiles->FileExists(path);
            SendLocalFile(*mFiles, DisplayName(), local->Path(), path, context);
            FinishSending(path, isNew, context.cancelRequested);
        }
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    });
}

// Each has to fit beside the old one, which then makes room for the next.
void FileDevice_t::RequireRoomFor(const std::vector<Written_t>& files,
                                  tui::MessageBoxIntf_t& box) const {
    for (const Written_t& file : files) {
        mFiles->RemoveUnfinished(file.path);
    }
    std::uint64_t room = mFiles->FreeSpace({});
    for (const auto& [path, local] : files) {
        const std::uint64_t size = win::FileSize(local->Path());
        if (size > room) {
            TellAndExit(box, Text("IDS_DXH_48", DisplayName()));
        }
        room += (mFiles->FileExists(path) ? mFiles->FileSize(path) : 0) - size;
    }
}

void FileDevice_t::Write(const OutgoingData_t& data, const std::wstring& path,
                         const std::wstring& localPath, const TransferContext_t& context) const {
    using Mode_t = gpxex::WriteExtensionMode_t;
    if (HasExtension(path, L".gpx")) {
        const BrelkoDeviceFileIntf_t* const reader = Reader();
        if (data.library != nullptr) {
            WriteGpxFile(*data.library, reader ? GpxExtensionMode(*reader) : Mode_t::Version3,
                         localPath, context.cancelRequested);
        } else {
            WriteGpxFile(data.records, data.types,
                         reader ? GpxExtensionMode(*reader) : Mode_t::Both, localPath,
                         context.cancelRequested);
        }
    } else if (HasExtension(path, L".adm")) {
        WriteAdmFile(context.box, context.cancelRequested, data.records, data.types, DisplayName(),
                     mFiles->FreeSpace(path), localPath);
    } else {
        WriteOtherFormat(data, path, localPath);
    }
}

void FileDevice_t::ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                                   const std::wstring& path,
                                   const TransferContext_t& context) const {
    const win::SmartTempFile_t local(cTemporaryName, 0);
    Receive({library.UserData(), types, true}, path, local.Path(), context);
}

void FileDevice_t::ReceiveDatabaseFile(udb::Database_t& database, const XferTypes_t& types,
                                       const std::wstring& path,
                                       const TransferContext_t& context) const {
    const win::SmartTempFile_t local(cTemporaryName, 0);
    Receive({database, types, false}, path, local.Path(), context);
}

void FileDevice_t::Receive(const IncomingData_t& data, const std::wstring& path,
                           const std::wstring& localPath, const TransferContext_t& context) const {
    try {
        Reporting(context.box, [&] {
            Fetch(path, localPath, context);
            ThrowIfCancelled(context.cancelRequested);  // or a part of the file would be read
            ReadGuarded(path, context.box, [&] { Read(data, path, localPath, context); });
            ThrowIfCancelled(context.cancelRequested);
            if (const BrelkoDeviceFileIntf_t* const recorder = Recorder(data)) {
                AddDeviceInfoToTracksInDb(data.records, context.cancelRequested,
                                          recorder->ModelDescription(), recorder->PartNumber());
            }
            data.records.transaction_complete();
            context.progress.Phase(thr::TransferPhase_t::End, 0);
        });
    } catch (const glo::Terminate_t&) {  // the user knows
    }
}

void FileDevice_t::Read(const IncomingData_t& data, const std::wstring& path,
                        const std::wstring& localPath, const TransferContext_t& context) const {
    if (HasExtension(path, L".gpx")) {
        ReadGpxFile(context.progress, localPath, data.types, data.records, context.cancelRequested);
        if (data.isOfLibrary) {
            TurnPhotosIntoMapPoints(data.records);
        }
    } else if (HasExtension(path, L".adm")) {
        ReadAdmFile(context.box, context.progress, context.cancelRequested, localPath, data.types,
                    data.records);
    }
}

void FileDevice_t::ReceiveFitLocation(const std::wstring& path, udb::Database_t& database,
                                      const TransferContext_t& context) const {
    ReadFile(path, context, [&](const std::wstring& file) {
        ReadFitLocations(context.cancelRequested, context.progress, file, database);
    });
}

void FileDevice_t::ReceiveFitActivities(const std::wstring& path, udb::Database_t& database,
                                        const TransferContext_t& context) const {
    ReadFile(path, context, [&](const std::wstring& file) {
        ReadFitActivities(context.cancelRequested, context.progress, file, database);
    });
}

void FileDevice_t::ReceiveFitnessDatabase(udb::Database_t& database, const XferTypes_t& types,
                                          const TransferContext_t& context) const {
    std::map<udb::TrackId_t, std::wstring> unused;
    ReceiveFitnessDatabase(database, unused, types, context);
}

std::wstring FileDevice_t::LatestUserData(const std::wstring& admPath,
                                          const std::wstring& gpxPath) const {
    const bool hasAdm = !admPath.empty() && mFiles->FileExists(admPath);
    const bool hasGpx = !gpxPath.empty() && mFiles->FileExists(gpxPath);
    if (hasAdm && hasGpx) {
        const bool isAdmLater =
            mFiles->ModificationDate(gpxPath) < mFiles->ModificationDate(admPath);
        return isAdmLater ? admPath : gpxPath;
    }
    return hasAdm ? admPath : hasGpx ? gpxPath : std::wstring();
}

void FileDevice_t::Fetch(const std::wstring& path, const std::wstring& localPath,
                         const TransferContext_t& context) const {
    mFiles->ReceiveFile(path, localPath, context.progress, context.cancelRequested);
    TakeOverDate(localPath, mFiles->ModificationDate(path));  // a merge keeps what is newer
}

void FileDevice_t::Reporting(tui::MessageBoxIntf_t& box,
                             const std::function<void()>& transfer) const {
    try {
        transfer();
    } catch (const glo::XsltException_t&) {
        TellAndExit(box, Text("IDS_DXH_XSLT_ERROR"));
    } catch (const glo::CommunicationsError_t& error) {
        TellAndExit(box, MessageFor(error));
    }
}

void FileDevice_t::ReadFile(const std::wstring& path, const TransferContext_t& context,
                            const std::function<void(const std::wstring& hostPath)>& read) const {
    if (!ReadEach(*mFiles, {path}, context, read)) {
        throw glo::Terminate_t(__FILE__, __LINE__);
    }
}

bool FileDevice_t::MakeTelemetry(const DeviceXferIntf_t::Paths_t& activityFiles,
                                 const std::optional<std::wstring>& unitId,
                                 const telemetry::TelemetryFactoryIntf_t& factory,
                                 const TransferContext_t& context,
                                 std::list<TelemetryFilePathPair_t>& telemetry) const {
    const auto isCancelled = [&context] { return context.cancelRequested(); };
    const auto make = [&](const std::wstring& path) {
        auto made = unitId ? factory.CreateTelemetryForUnit(*unitId, path, isCancelled)
                           : factory.CreateTelemetry(path, isCancelled);
        if (made) {
            telemetry.push_back({std::move(made), path});
        }
    };
    UnreadableFiles_t unreadable(*mFiles);
    bool isCancelledBetween = false;
    for (const std::wstring& path : activityFiles) {
        unreadable.PassOver(
            path, [&] { isCancelledBetween = !ReadEach(*mFiles, {path}, context, make); });
        if (isCancelledBetween) {
            return false;
        }
    }
    unreadable.Tell(context.box);
    return true;
}

}  // namespace dxh
