// The operations of MtpXferImpl_t that send files.
//
// MTP can't replace a file in one step. So the new file is sent beside the old one, and takes its
// name when that is gone: a cable that is pulled leaves one of them whole. The names on the way are
// explained in MTP/objects/arriving_file.h. Devices that can't rename, or take no such names, get
// the file under its own name at once, when this computer has a copy of the old one.
#include "DXH/exception.h"
#include "DXH/impl/recovered_file.h"
#include "DXH/mtp/mtp_xfer_impl.h"
#include "FIL/file.h"
#include "MTP/devices/controller.h"
#include "MTP/exception.h"
#include "MTP/objects/arriving_file.h"
#include "MTP/objects/file_operations.h"
#include "MTP/transport/transaction.h"
#include "WIN/files/temp_file.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace dxh {

namespace {

using base::file::PathComponents_t;
using base::file::SystemPath;
using mtp::Controller;

}  // namespace

void MtpXferImpl_t::SendFile(fil::File_t& source, const std::wstring& path,
                             TransferProgress_t& progress) {
    if (DirectoryExists(path)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"A folder has the name of the file");
    }
    RemoveUnfinished(path);
    if (!FileExists(path)) {
        SendNew(source, path, progress);
    } else if (mtp::RestOf(source) <= FreeSpace()) {
        Replace(source, path, progress);
    } else {
        ReplaceInPlace(source, path, progress);
    }
}

// All that lies in the folder of the path. A complete file stays unless its old one is seen.
void MtpXferImpl_t::RemoveUnfinished(const std::wstring& path) {
    const std::wstring place = PathComponents_t(AbsolutePath(path)).directory;
    if (!DirectoryExists(place)) {
        return;
    }
    const mtp::Object_t folder = Existing(place);
    for (const mtp::Object_t& object : mTree.ChildrenOf(folder)) {
        if (!object.IsFolder() && (mtp::IsUnfinishedName(object.name) ||
                                   mtp::IsOldFileThere(mTree, folder, object.name))) {
            Remove(object);
        }
    }
}

void MtpXferImpl_t::RenameFile(const std::wstring& from, const std::wstring& to) {
    const win::SmartTempFile_t copy(L"Renamed", 0);
    ReceiveWithDate(from, copy.Path());
    fil::File_t source(copy.Path());
    TransferProgress_t unwatched;
    const std::wstring oldPath = Existing(from).Path();
    const bool isReplaced = FileExists(to) && Existing(to).Path() == oldPath;
    SendFile(source, to, unwatched);
    if (!isReplaced) {
        RemoveFile(oldPath);
    }
}

void MtpXferImpl_t::Transmit(fil::File_t& source, const std::wstring& path,
                             TransferProgress_t& progress) {
    Confirm(path);
    Controller().SendFile(mDeviceKey, mTree, mStorage, source, AbsolutePath(path), progress);
}

// False when the device can't do it this way; then it has nothing of the file.
bool MtpXferImpl_t::TransmitUnfinished(fil::File_t& source, const std::wstring& path,
                                       const std::wstring& nextName, TransferProgress_t& progress) {
    const PathComponents_t parts(AbsolutePath(path));
    if (mSessionWithPlainNames == mTree.session || !mtp::HasArrivingNames(parts.BaseExtension())) {
        return false;
    }
    const std::uint64_t start = source.CurrentPosition();
    const std::uint32_t completed = progress.Completed();
    const std::wstring unfinished = parts.directory + mtp::UnfinishedName(parts.BaseExtension());
    try {
        Transmit(source, unfinished, progress);
    } catch (const mtp::NameRefused_t&) {
        mSessionWithPlainNames = mTree.session;
        return false;
    }
    Confirm(unfinished);
    if (Controller().RenameFile(mDeviceKey, mTree, mStorage, unfinished, nextName)) {
        return true;
    }
    if (!FileExists(parts.directory + nextName)) {  // or only the name is taken
        mSessionWithPlainNames = mTree.session;
    }
    RemoveFile(unfinished);
    source.AbsoluteSeek(start);
    progress.Completed(completed, false);
    return false;
}

void MtpXferImpl_t::SendNew(fil::File_t& source, const std::wstring& path,
                            TransferProgress_t& progress) {
    const std::wstring name = PathComponents_t(AbsolutePath(path)).BaseExtension();
    bool isDenied = false;
    try {
        if (TransmitUnfinished(source, path, name, progress)) {
            return;
        }
    } catch (const mtp::NewFileDenied_t&) {
        isDenied = true;
    }
    if (FileExists(path)) {  // the device made it, and nobody has seen its data
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device has made the file meanwhile");
    }
    Transmit(source, path, progress);
    if (isDenied) {  // only for the name, as we know now
        mSessionWithPlainNames = mTree.session;
    }
}

void MtpXferImpl_t::Replace(fil::File_t& source, const std::wstring& path,
                            TransferProgress_t& progress) {
    const mtp::Object_t old = Existing(path);
    const std::wstring completeName = mtp::CompleteName(old.name);
    if (!TransmitUnfinished(source, path, completeName, progress)) {
        ReplaceInPlace(source, path, progress);
        return;
    }
    // A listing without the old file gives its name to the complete one.
    const std::wstring complete = old.parentPath + L"/" + completeName;
    Confirm(old.Path());
    try {
        if (FileExists(complete)) {
            Controller().RemoveObject(mDeviceKey, mTree, old.Path());
        }
    } catch (const glo::CommunicationsError_t&) {
        ListAnew();  // it may be gone all the same
        if (FileExists(complete)) {
            RemoveFile(complete);
            throw;
        }
    }
    Confirm(complete);
    const std::wstring arrived = FileExists(complete) ? complete : old.Path();
    const std::wstring name = PathComponents_t(AbsolutePath(path)).BaseExtension();
    if (!Controller().RenameFile(mDeviceKey, mTree, mStorage, arrived, name)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device did not rename a new file");
    }
}

// The old file waits on this computer, and goes back if the device does not take the new one. Where
// it can't go back it stays, and the error names its place.
void MtpXferImpl_t::ReplaceInPlace(fil::File_t& source, const std::wstring& path,
                                   TransferProgress_t& progress) {
    const mtp::Object_t old = Existing(path);
    const mtp::Session_t session = mTree.session;
    if (mtp::RestOf(source) > FreeSpace(path)) {
        throw mtp::StorageFull_t(__FILE__, __LINE__);
    }
    mtp::RefuseTooLarge(mtp::RestOf(source));
    RecoveredFile_t copy(old.name);
    ReceiveWithDate(path, copy.Path());
    copy.isNeeded = true;
    bool isRemoved = false;
    try {
        Remove(old);
        isRemoved = true;
        SendNew(source, path, progress);
    } catch (const base::except::Exception_t&) {
        PutBack(old, isRemoved, session, copy.Path());
        copy.isNeeded = false;
        throw;
    }
    copy.isNeeded = false;
}

// A removal that failed may have been done all the same.
void MtpXferImpl_t::PutBack(const mtp::Object_t& old, bool isRemoved, mtp::Session_t session,
                            const std::wstring& copy) {
    try {
        ListAnew();
        const mtp::Object_t* const found = ScanFileSystem(old.Path());
        if (mTree.session != session) {
            throw CommunicationsError_t(__FILE__, __LINE__, L"The device was gone");
        }
        if (!isRemoved && found != nullptr && found->name == old.name) {
            return;
        }
        RemoveUnfinished(old.Path());
        RemoveFile(old.Path());  // some of the new one
        fil::File_t content(copy);
        TransferProgress_t unwatched;
        SendNew(content, old.Path(), unwatched);
    } catch (const base::except::Exception_t&) {
        throw CommunicationsError_t(__FILE__, __LINE__,
                                    L"The device may have lost its old file " + old.name +
                                        L". A copy of it is kept here: " + copy);
    }
}

void MtpXferImpl_t::ReceiveWithDate(const std::wstring& path, const std::wstring& localPath) {
    TransferProgress_t unwatched;
    ReceiveFile(path, localPath, unwatched);
    if (const long date = ModificationDate(path).Seconds()) {
        plat::fs::SetModified(SystemPath(localPath), static_cast<double>(date));
    }
}

}  // namespace dxh
