// The operations of RemovableMedia_t that move the user's data.
#include "ADM/exception.h"
#include "DSK/error.h"
#include "DXH/exception.h"
#include "DXH/impl/text.h"
#include "DXH/impl/unreadable_files.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/transfer/database_observer.h"
#include "DXH/transfer/received_data.h"
#include "FIL/error.h"
#include "LBF/database.h"
#include "THR/throw_if_cancelled.h"
#include "WIN/error.h"
#include "WIN/files/file_error.h"
#include "WIN/system_info.h"

namespace dxh {

// Types without user data end here without a word to the progress, unlike in Send, which reports
// the end.
void RemovableMedia_t::SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                                    const TransferContext_t& context) const {
    if (HoldsUserData(types)) {
        Send({database, types, nullptr}, {AdmPath(), GpxPath()}, context);
    }
}

// Ends normally after a cancel too, so a caller can't tell from the return whether the files were
// sent.
void RemovableMedia_t::Send(const OutgoingData_t& data, const DeviceXferIntf_t::Paths_t& paths,
                            const TransferContext_t& context) const {
    if (!HoldsUserData(data.types)) {
        // The end is reported even though nothing is sent, so whoever follows the progress isn't
        // left waiting.
        context.progress.Phase(thr::TransferPhase_t::End, 0);
        return;
    }
    try {
        FileDevice_t::Send(data, paths, context);
    } catch (const glo::Terminate_t&) {  // the user knows
    }
}

// Throws instead of returning, so that a format that can't be written isn't taken for one that
// was.
void RemovableMedia_t::WriteOtherFormat(const OutgoingData_t&, const std::wstring& path,
                                        const std::wstring&) const {
    throw Exception_t(__FILE__, __LINE__, L"No user data can be written as " + path);
}

// Reads just one of the two files that SendDatabase writes, the newer one. When neither is there
// the path is empty, and the database stays as it was without an error.
void RemovableMedia_t::ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                                       const TransferContext_t& context) const {
    if (!HoldsUserData(types)) {
        return;
    }
    try {
        const std::wstring path = LatestUserData(AdmPath(), GpxPath());
        if (!path.empty()) {
            ReceiveDatabaseFile(database, types, path, context);
        }
    } catch (const win::FileError_t&) {
        // Errors of the system become the CommunicationsError_t of this namespace, which
        // MessageFor recognises as one that concerns a file.
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    } catch (const win::Error_t&) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

// The last value marks the data as the library's, which makes Receive pass over a missing file.
void RemovableMedia_t::ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                                       const std::wstring& path, const std::wstring& localPath,
                                       const TransferContext_t& context) const {
    Receive({library.UserData(), types, true}, path, localPath, context);
}

void RemovableMedia_t::Receive(const IncomingData_t& data, const std::wstring& path,
                               const std::wstring& localPath,
                               const TransferContext_t& context) const {
    // For a library a missing file is no error. This return comes before any report to the
    // progress, whereas the branch for types without user data does report the end.
    if (data.isOfLibrary && !GetFileXferIntf().FileExists(path)) {
        return;
    }
    if (HoldsUserData(data.types)) {
        FileDevice_t::Receive(data, path, localPath, context);
    } else {
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    }
}

// The user sees which files a volume has, so one that is missing is only logged.
void RemovableMedia_t::Fetch(const std::wstring& path, const std::wstring& localPath,
                             const TransferContext_t& context) const {
    try {
        FileDevice_t::Fetch(path, localPath, context);
    } catch (const CommunicationsError_t& error) {
        // Whether the file is there is asked only after the failure, so one that vanishes during
        // the copy counts as missing too. If it is still there, the original error goes on to the
        // caller.
        if (GetFileXferIntf().FileExists(path)) {
            throw;
        }
        win::Log(MessageFor(error));
        // Leaves by an exception, because a normal return would let the caller go on to read a
        // local file that wasn't fetched.
        throw glo::ExitThread_t();
    }
}

// After one of the four format errors this returns normally, and the caller goes on with whatever
// was read before it. Any other Exception_t is logged with the path and thrown on. The handlers
// are tried in order, so the general one has to stay last.
void RemovableMedia_t::ReadGuarded(const std::wstring& path, tui::MessageBoxIntf_t& /*box*/,
                                   const std::function<void()>& read) const {
    try {
        read();
    } catch (const dsk::BadStream_t&) {  // the user was told of this and the next three
    } catch (const fil::BadFilePosition_t&) {
    } catch (const adm::InvalidFileFormat_t&) {
    } catch (const adm::VersionMismatch_t&) {
    } catch (const base::except::Exception_t& error) {
        win::Log(L"Error reading file" + path + L": " + error.Reason());
        throw;
    }
}

std::wstring RemovableMedia_t::MessageFor(const glo::CommunicationsError_t& error) const {
    // The parameter has the wider type of glo, so the cast finds out whether it is really the one
    // of this namespace. Only then is the reason shown; other errors get a fixed text.
    const bool isOfFile = dynamic_cast<const CommunicationsError_t*>(&error) != nullptr;
    return isOfFile ? Text("IDS_DXH_124") + error.Reason() : Text("IDS_DXH_133");
}

// Places come first, then activities, and one UnreadableFiles_t gathers the failures of both, so
// the user is told once at the end. The transaction is completed only after the last test for a
// cancel.
void RemovableMedia_t::ReceiveFitnessDatabase(udb::Database_t& database,
                                              std::map<udb::TrackId_t, std::wstring>& files,
                                              const XferTypes_t& types,
                                              const TransferContext_t& context) const {
    Reporting(context.box, [&] {
        UnreadableFiles_t unreadable(GetFileXferIntf());
        if (types.Waypoints() && GetFileXferIntf().FileExists(FitLocationsPath())) {
            unreadable.PassOver(FitLocationsPath(),
                                [&] { ReceiveFitLocation(FitLocationsPath(), database, context); });
        }
        if (types.Tracks() && !ReceiveActivities(database, files, context, unreadable)) {
            // This leaves only the lambda. The user isn't told of unreadable files, and neither
            // the transaction nor the progress is brought to its end.
            return;
        }
        ThrowIfCancelled(context.cancelRequested);
        unreadable.Tell(context.box);
        database.transaction_complete();
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    });
}

// Each file is read under two wrappers: PassOver, which keeps a bad file from ending the loop, and
// inside it the observer, which links the tracks that arrive to the file's path.
bool RemovableMedia_t::ReceiveActivities(udb::Database_t& database,
                                         std::map<udb::TrackId_t, std::wstring>& files,
                                         const TransferContext_t& context,
                                         UnreadableFiles_t& unreadable) const {
    DatabaseObserver_t observer(database, files);
    DeviceXferIntf_t::Paths_t found;
    GetFileXferIntf().FindFiles(FitActivitiesPath(), found);
    for (const std::wstring& path : found) {
        // Asked before each file, so those already read stay in the database, but without the
        // device's name, which is added after the loop.
        if (context.cancelRequested()) {
            return false;
        }
        unreadable.PassOver(path, [&] {
            // The list gets the absolute path, while the file itself is read by the path as it was
            // found.
            observer.Watch(GetFileXferIntf().AbsolutePath(path),
                           [&] { ReceiveFitActivities(path, database, context); });
        });
    }
    // Done once, when all files are in. Without a parent the tracks stay as they were read.
    if (mParent) {
        AddDeviceInfoToTracksInDb(database, context.cancelRequested, mParent->ModelDescription(),
                                  mParent->PartNumber());
    }
    return true;
}

// The list is made outside the lambda and filled in place. When MakeTelemetry returns false, the
// end isn't reported and the list is returned as it stands.
std::list<Device_t::TelemetryFilePathPair_t> RemovableMedia_t::ReceiveFitnessActivities(
    const telemetry::TelemetryFactoryIntf_t& factory, const TransferContext_t& context) const {
    std::list<TelemetryFilePathPair_t> activities;
    Reporting(context.box, [&] {
        DeviceXferIntf_t::Paths_t found;
        GetFileXferIntf().FindFiles(FitActivitiesPath(), found);
        // An unset id is passed on as none, but a known empty one as an empty string.
        const auto id = mCardId.IsKnown() ? std::optional(mCardId.GetValue()) : std::nullopt;
        if (MakeTelemetry(found, id, factory, context, activities)) {
            ThrowIfCancelled(context.cancelRequested);
            context.progress.Phase(thr::TransferPhase_t::End, 0);
        }
    });
    return activities;
}

}  // namespace dxh
