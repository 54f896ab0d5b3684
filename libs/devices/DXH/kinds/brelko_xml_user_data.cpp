// The operations of BrelkoXmlDevice_t that move the user's data.
#include <algorithm>

#include "ADM/exception.h"
#include "DSK/error.h"
#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/exception.h"
#include "DXH/files/adm_image.h"
#include "DXH/files/fitness_files.h"
#include "DXH/files/photo_files.h"
#include "DXH/impl/recovered_file.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/impl/unreadable_files.h"
#include "DXH/kinds/brelko_xml_device.h"
#include "DXH/transfer/database_observer.h"
#include "DXH/transfer/received_data.h"
#include "FIL/error.h"
#include "FITEX/writer.h"
#include "GLO/blackbox.h"
#include "GLO/text.h"
#include "GPXEX/gpx_file.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/merge.h"
#include "WIN/debug_server.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/temp_file.h"
#include "XML/error.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

// Moves waypoints, routes, tracks, photos and fitness data between a device and a database. For
// user data the description tells which of GPX and ADM the device takes, and GPX wins where it has
// a place. Before a file is replaced that the device also keeps its own data in, Send merges the
// kinds that are not being sent from the old file into the new one. Fitness data is read file by
// file: unreadable files are passed over and told of at the end, and a cancel keeps what was read
// so far. Errors that concern the whole transfer are thrown, and MessageFor words communications
// errors for the user.
[[noreturn]] void ThrowUnknownFormats() {
    throw glo::CommunicationsError_t(__FILE__, __LINE__,
                                     L"Device does not support any known file formats");
}

// This is the error type of this namespace, so MessageFor adds the reason to what the user reads.
// The type thrown for unknown formats doesn't get that.
[[noreturn]] void ThrowNoPlace() {
    throw CommunicationsError_t(__FILE__, __LINE__, L"The device has no place for user data");
}

bool IsGpx(const std::wstring& path) {
    // The extension includes its dot, and letter case doesn't matter: "A.GPX" counts.
    return glo::WNoCaseEqualTo_t()(base::file::PathComponents_t(path).extension, L".gpx");
}

// False when the file is damaged.
bool ReadRecords(const std::wstring& path, bool isGpx, const XferTypes_t& types,
                 udb::Database_t& database, const TransferContext_t& context) {
    try {
        if (isGpx) {
            // The GPX reader takes no types, so the kinds not asked for are dropped afterwards.
            // That goes for the whole database, so callers must pass a fresh one.
            gpxex::ReadDatabaseFromDocument(path, context.cancelRequested, database);
            KeepOnly(types, database);
        } else {
            thr::Progress_t unwatched;
            ReadAdmFile(unwatched, context.cancelRequested, path, types, database);
        }
        return true;
    } catch (const gpxex::InvalidGpxFile_t&) {
    } catch (const xml::Exception_t&) {
    } catch (const dsk::BadStream_t&) {
    } catch (const fil::BadFilePosition_t&) {
    } catch (const adm::InvalidFileFormat_t&) {
    } catch (const adm::VersionMismatch_t&) {
        // A file of another version is not damaged, so it must not be reported as such and then
        // replaced. This ends the operation instead.
        TellAndExit(context.box, Text("IDS_DXH_74", base::system::AppMetaData().productName));
    }
    return false;
}

// Somebody may still get the tracks out of a damaged file that is about to be replaced.
void KeepDamagedFile(const std::wstring& copy, const std::wstring& path,
                     tui::MessageBoxIntf_t& box) {
    // The extension comes from the path on the device, as the copy is a temporary file with a name
    // of its own.
    RecoveredFile_t kept(base::file::PathComponents_t(path).BaseExtension());
    // Without a kept copy the operation ends here, before the file on the device is replaced.
    if (!win::CopyFile(copy, kept.Path())) {
        TellAndExit(box, Text("IDS_DXH_DAMAGED_NOT_KEPT"));
    }
    // Set only once the copy has been made; a failure leaves above with the flag unset.
    kept.isNeeded = true;
    box.Ask(Text("IDS_DXH_DAMAGED_KEPT", kept.Path()), tui::gcWarning);
}

// The reason may quote the user's data, so it goes into this log alone.
[[noreturn]] void RefuseGpxFile(const std::wstring& path, const std::wstring& device,
                                const std::wstring& reason, tui::MessageBoxIntf_t& box) {
    win::DebugServer_t log(L"GPXErrorLog", win::DefaultDebugToOn());
    log.PrintStr((L"Parsing File: " + path + L" on " + device + L"\n" + reason + L"\n").c_str());
    TellAndExit(box, Text("IDS_DXH_72"));
}

}  // namespace

std::optional<std::wstring> BrelkoXmlDevice_t::UserDataLocation(const wchar_t* format,
                                                                XferDirection_t direction) const {
    // Callers tell three answers apart: no value when the format is not supported, an empty path
    // when it is supported but has no place, and otherwise the path.
    if (!Description().SupportsFileFormat(gcGPSData, direction, format)) {
        return std::nullopt;
    }
    return LocationForXfer(gcGPSData, format, cFolder, cName, direction);
}

void BrelkoXmlDevice_t::SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                                     const TransferContext_t& context) const {
    if (!HoldsUserData(types)) {
        return;
    }
    const auto adm = UserDataLocation(gcADM, XferDirection_t::ToDevice);
    const auto gpx = UserDataLocation(gcGPX, XferDirection_t::ToDevice);
    if (!adm && !gpx) {
        ThrowUnknownFormats();
    }
    // ADM is the fallback for a missing or empty GPX place. With gpx empty and adm
    // "E:/Brelko/Temp.adm" the latter is taken; with gpx unknown and adm empty the path stays
    // empty, and the error is that of a missing place, not of an unknown format.
    const std::wstring path = gpx && !gpx->empty() ? *gpx : adm.value_or(L"");
    if (path.empty()) {
        ThrowNoPlace();
    }
    SendDatabaseFile(database, types, path, context);
}

bool BrelkoXmlDevice_t::IsAlsoReceived(const std::wstring& path) const {
    const auto isSame = [&](const std::wstring& place) {
        // The description gives its paths as the file has them, so both sides are made absolute
        // before they are compared.
        return glo::WNoCaseEqualTo_t()(Absolute(place), Absolute(path));
    };
    return std::ranges::any_of(std::initializer_list{gcADM, gcGPX}, [&](const wchar_t* format) {
        // The description may name several places for a format, and a match with one of them is
        // enough.
        return std::ranges::any_of(Description().LocationForXfer(gcGPSData, format, cFolder, cName,
                                                                 XferDirection_t::FromDevice),
                                   isSame);
    });
}

// Where the device keeps its own data in the file that it gets, a new one must not take away the
// kinds that are not sent.
void BrelkoXmlDevice_t::Send(const OutgoingData_t& data, const DeviceXferIntf_t::Paths_t& paths,
                             const TransferContext_t& context) const {
    const std::wstring& path = paths.front();
    // The opposite of what is sent. When only tracks are sent this is (false, true, true, true,
    // false): waypoints, which set two flags, and routes have to be kept.
    const XferTypes_t kept(false, !data.types.Waypoints(), !data.types.Waypoints(),
                           !data.types.Routes(), !data.types.Tracks());
    // Nothing needs keeping when all three kinds are sent. Data with a library that goes into a
    // GPX file counts as complete too, whatever its types say.
    const bool isOfAllKinds = kept.None() || (data.library != nullptr && IsGpx(path));
    if (isOfAllKinds || !IsAlsoReceived(path)) {
        FileDevice_t::Send(data, paths, context);
        return;
    }
    // The records may hold kinds that the user did not choose. They have to go before the old ones
    // are added: the types passed on below include the kept kinds, so they would be sent along,
    // and dropping them later would take the device's records too.
    udb::Database_t all(data.records);
    KeepOnly(data.types, all);
    Reporting(context.box, [&] { AddFromDevice(path, kept, all, context); });
    // The types now cover the kept kinds as well, or those would not be written. No library is
    // passed, as the merged records are no longer just what it holds.
    FileDevice_t::Send({all, XferTypes_t::Union(data.types, kept), nullptr}, paths, context);
}

void BrelkoXmlDevice_t::AddFromDevice(const std::wstring& path, const XferTypes_t& types,
                                      udb::Database_t& database,
                                      const TransferContext_t& context) const {
    // Without an old file there is nothing that could be lost.
    if (!GetFileXferIntf().FileExists(path)) {
        return;
    }
    const win::SmartTempFile_t copy(L"usr", 0);
    // Progress of this fetch goes nowhere, as the caller's progress is that of the sending.
    TransferProgress_t unwatched;
    Fetch(path, copy.Path(), {context.cancelRequested, unwatched, context.box});
    // A fetch cut short by a cancel could leave part of a file, which would then be reported as
    // damaged.
    ThrowIfCancelled(context.cancelRequested);
    udb::Database_t old;
    if (ReadRecords(copy.Path(), IsGpx(path), types, old, context)) {
        udb::MergeDatabase(old, database, false);
    } else {
        // Once the copy is kept, sending goes on with the chosen kinds alone. What was read into
        // the old database before the damage showed is not used.
        KeepDamagedFile(copy.Path(), path, context.box);
    }
}

void BrelkoXmlDevice_t::ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                                        const TransferContext_t& context) const {
    if (!HoldsUserData(types)) {
        return;
    }
    const auto adm = UserDataLocation(gcADM, XferDirection_t::FromDevice);
    const auto gpx = UserDataLocation(gcGPX, XferDirection_t::FromDevice);
    if (!adm && !gpx) {
        ThrowUnknownFormats();
    }
    // Having a place for GPX is not enough: as long as no file is there, the ADM data is looked
    // for instead.
    const bool hasGpx = gpx && !gpx->empty() && GetFileXferIntf().FileExists(*gpx);
    const std::wstring path = hasGpx ? *gpx : LatestUserData(adm.value_or(L""), {});
    if (!path.empty()) {
        ReceiveDatabaseFile(database, types, path, context);
    } else if (adm == L"" || gpx == L"") {  // there may be data all the same
        ThrowNoPlace();
    }
}

void BrelkoXmlDevice_t::WriteOtherFormat(const OutgoingData_t& data, const std::wstring& path,
                                         const std::wstring& localPath) const {
    const std::wstring extension = base::file::PathComponents_t(path).extension;
    // FIT is the one format written here. Another extension is logged and refused before anything
    // is written.
    if (!glo::WNoCaseEqualTo_t()(extension, L".fit")) {
        glo::Blackbox().Add("SendDatabase failed due to unknown path extension. Extension: " +
                            plat::ReadableUtf8(extension));
        glo::Blackbox().Add("\nFile: " + plat::ReadableUtf8(path));
        throw Exception_t(__FILE__, __LINE__, L"No user data can be written as " + extension);
    }
    fitex::UdbFitWriter_t().Write(data.records, localPath, true);
}

void BrelkoXmlDevice_t::FinishSending(const std::wstring& path, bool isNew,
                                      const thr::CancelRequested_t& cancelRequested) const {
    if (!cancelRequested()) {
        // Only a completed transfer is marked, so the device is not told to read a file that was
        // cut short.
        EnsureFileIsMarkedUnread(path);
    } else if (isNew) {  // an older file is still there, or can't be had back
        // A new file may be incomplete after a cancel, so it is removed. If that fails, the error
        // is dropped, since the user asked for the end and need not be told of it as a failure.
        try {
            RemoveFile(path);
        } catch (const base::except::Exception_t&) {
        }
    }
}

void BrelkoXmlDevice_t::ReadGuarded(const std::wstring& path, tui::MessageBoxIntf_t& box,
                                    const std::function<void()>& read) const {
    // Both kinds of parsing error end in the same refusal, which does not return; other exceptions
    // reach the caller unchanged.
    try {
        read();
    } catch (const gpxex::InvalidGpxFile_t& error) {
        RefuseGpxFile(path, DisplayName(), error.Reason(), box);
    } catch (const xml::Exception_t& error) {
        RefuseGpxFile(path, DisplayName(), error.Reason(), box);
    }
}

std::wstring BrelkoXmlDevice_t::MessageFor(const glo::CommunicationsError_t& error) const {
    if (dynamic_cast<const FileNotFound_t*>(&error) != nullptr) {
        return Text("IDS_DXH_132");
    }
    // Only errors of this namespace have their reason shown. For others the user gets the general
    // text alone.
    const bool isOfFile = dynamic_cast<const CommunicationsError_t*>(&error) != nullptr;
    return Text("IDS_DXH_133") + (isOfFile ? error.Reason() : std::wstring());
}

void BrelkoXmlDevice_t::SendLinkedPhotos(udb::Database_t& database,
                                         const TransferContext_t& context) const {
    // The name "temp" serves only to get a full path; the folder is what is used.
    const std::wstring place = GetFileLocationIntf().LocationForXfer(
        gcLinkedPhotos, gcJPG, cFolder, L"temp", XferDirection_t::ToDevice);
    if (!place.empty()) {
        dxh::SendLinkedPhotos(GetFileXferIntf(), database,
                              base::file::PathComponents_t(place).directory, context);
        return;
    }
    // A device that claims to take photos but names no place is an error. One that doesn't claim
    // it is tried with the usual folders below.
    if (Description().SupportsFileFormat(gcLinkedPhotos, XferDirection_t::ToDevice, gcJPG)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device has no place for photos");
    }
    // The first folder that exists gets all the photos, so the order matters. If none exists,
    // nothing is sent.
    for (const wchar_t* folder : {L"Pictures/", L"Brelko/JPEG/", L"JPEG/", L"DCIM/"}) {
        if (GetFileXferIntf().DirectoryExists(folder)) {
            dxh::SendLinkedPhotos(GetFileXferIntf(), database, folder, context);
            return;
        }
    }
}

void BrelkoXmlDevice_t::ReceiveLinkedPhotos(udb::Database_t& database,
                                            const TransferContext_t& context) const {
    dxh::ReceiveLinkedPhotos(GetFileXferIntf(), database, ReceiveLinkedPhotoLocation({}), context);
}

void BrelkoXmlDevice_t::ReceiveFitnessDatabase(udb::Database_t& database,
                                               std::map<udb::TrackId_t, std::wstring>& files,
                                               const XferTypes_t& types,
                                               const TransferContext_t& context) const {
    UnreadableFiles_t unreadable(GetFileXferIntf());
    try {
        if (types.Waypoints()) {
            for (const std::wstring& path : LocationFiles(context)) {
                unreadable.PassOver(path, [&] { ReceiveFitLocation(path, database, context); });
            }
        }
        if (types.Tracks()) {
            ReceiveTracks(database, files, types, context, unreadable);
        }
    } catch (const glo::Terminate_t&) {  // the user knows
    }
    unreadable.Tell(context.box);
}

void BrelkoXmlDevice_t::ReceiveTracks(udb::Database_t& database,
                                      std::map<udb::TrackId_t, std::wstring>& files,
                                      const XferTypes_t& types, const TransferContext_t& context,
                                      UnreadableFiles_t& unreadable) const {
    DatabaseObserver_t observer(database, files);
    const auto watch = [&](const std::wstring& path, const std::function<void()>& receive) {
        // The observer notes which tracks came from this file. It stands inside PassOver, so an
        // unreadable file leaves the observer first and is then passed over, and the loop goes on.
        unreadable.PassOver(path, [&] { observer.Watch(path, receive); });
    };
    // Histories come first because reading one drops unwanted kinds from the whole database; what
    // activities and courses add later is not touched by that.
    for (const std::wstring& path : FitnessFiles(gcFitnessData, gcSDX, cFolder, context)) {
        watch(path, [&] { ReceiveSdxFile(path, types, database, context); });
    }
    for (const std::wstring& path :
         FitnessFiles(gcFITActivities, gcFIT, L"Brelko/Activities", context)) {
        watch(path, [&] { ReceiveFitActivities(path, database, context); });
    }
    for (const std::wstring& path : FitnessFiles(gcFITCourses, gcFIT, L"Brelko/Courses", context)) {
        // Read without the observer, so tracks of courses do not get into the list of files.
        unreadable.PassOver(path, [&] { ReceiveFitCourses(path, database, context); });
    }
    // This has to follow the loops, since it goes over the tracks that are in the database by
    // then.
    AddDeviceInfoToTracksInDb(database, context.cancelRequested, ModelDescription(), PartNumber());
}

DeviceXferIntf_t::Paths_t BrelkoXmlDevice_t::FitnessFiles(const wchar_t* dataType,
                                                          const std::wstring& format,
                                                          const wchar_t* defaultFolder,
                                                          const TransferContext_t& context) const {
    // The name "*" makes the default a pattern for a whole folder, so one location can stand for
    // many files.
    const auto patterns = Description().LocationForXfer(dataType, format, defaultFolder, L"*",
                                                        XferDirection_t::FromDevice);
    // No pattern is an error only if the device claims the format. If it doesn't, the result is an
    // empty list and callers simply read nothing.
    if (patterns.empty() &&
        Description().SupportsFileFormat(dataType, XferDirection_t::FromDevice, format)) {
        ThrowNoPlace();
    }
    DeviceXferIntf_t::Paths_t files;
    for (const std::wstring& pattern : patterns) {
        ThrowIfCancelled(context.cancelRequested);
        GetFileXferIntf().FindFiles(pattern, files);
    }
    for (std::wstring& path : files) {
        path = GetFileXferIntf().AbsolutePath(path);
    }
    return files;
}

// Our own file has all places that we know of, so it stands for the others until the device writes
// one anew.
DeviceXferIntf_t::Paths_t BrelkoXmlDevice_t::LocationFiles(const TransferContext_t& context) const {
    const DeviceXferIntf_t& device = GetFileXferIntf();
    const auto found = FitnessFiles(gcFITLocations, gcFIT, L"Brelko/Locations", context);
    const std::wstring own = SupportsSendingFitLocations()
                                 ? LocationForXfer(gcFITLocations, gcFIT, cFolder, L"Waypoints",
                                                   XferDirection_t::ToDevice)
                                 : std::wstring();
    // The date below can be asked for only if the file exists.
    if (own.empty() || !device.FileExists(own)) {
        return found;
    }
    const glo::Time_t sent = device.ModificationDate(own);
    // With no files found this is true, and our own file is read alone. A file with the very same
    // date counts as newer: if both are of 10:00, the found ones are read.
    const bool isNewest = std::ranges::all_of(
        found, [&](const std::wstring& path) { return device.ModificationDate(path) < sent; });
    return isNewest ? DeviceXferIntf_t::Paths_t{own} : found;
}

void BrelkoXmlDevice_t::ReceiveSdxFile(const std::wstring& path, const XferTypes_t& types,
                                       udb::Database_t& database,
                                       const TransferContext_t& context) const {
    // The reader gets the path that ReadFile hands it, not the one on the device.
    ReadFile(path, context, [&](const std::wstring& file) {
        ReadSdxFile(context.progress, file, types, database, context.cancelRequested);
    });
}

void BrelkoXmlDevice_t::ReceiveFitCourses(const std::wstring& path, udb::Database_t& database,
                                          const TransferContext_t& context) const {
    ReadFile(path, context, [&](const std::wstring& file) {
        ReadFitCourses(context.cancelRequested, context.progress, file, database);
    });
}

std::list<Device_t::TelemetryFilePathPair_t> BrelkoXmlDevice_t::ReceiveFitnessActivities(
    const telemetry::TelemetryFactoryIntf_t& factory, const TransferContext_t& context) const {
    std::list<TelemetryFilePathPair_t> activities;
    const auto id = UniqueDeviceId().unitId;
    // Activities can be received without a unit ID; the text is then left unset instead of holding
    // a made-up number.
    const auto text = id.IsKnown() ? std::optional(std::to_wstring(id.GetValue())) : std::nullopt;
    try {
        // The search for files is inside the try block too, as a cancel can end it. The list is
        // filled in place, so activities made before a cancel are still returned.
        MakeTelemetry(FitnessFiles(gcFITActivities, gcFIT, L"Brelko/Activities", context), text,
                      factory, context, activities);
    } catch (const glo::Terminate_t&) {  // the user knows
    }
    return activities;
}

}  // namespace dxh
