/*
 * Carries out the file operations on one storage of an MTP device, working on a listing of its
 * folders, mTree, and a mirror folder on this computer. ScanFileSystem is the way in for paths: it
 * checks the steps, builds the tree when it is empty or from another session, and has the folders
 * on the way listed. Where a handle is needed, Existing first lets Confirm compare the path with
 * the device, and Reference then joins the handle to the session of the tree. Since scanning can
 * rebuild the tree, pointers and references into it are short-lived, and longer work holds copies.
 * BeginFor and Require guard against a storage that was exchanged between operations.
 */
#include "DXH/mtp/mtp_xfer_impl.h"

#include <algorithm>

#include "DXH/exception.h"
#include "DXH/files/device_paths.h"
#include "DXH/impl/volume_paths.h"
#include "FIL/error.h"
#include "GLO/text.h"
#include "MTP/data/date.h"
#include "MTP/devices/controller.h"
#include "MTP/exception.h"
#include "MTP/objects/arriving_file.h"
#include "MTP/objects/file_operations.h"
#include "MTP/objects/mirror.h"
#include "MTP/reading/readers.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_search.h"
#include "WIN/files/folders.h"
#include "WIN/files/temp_file.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

using base::file::PathComponents_t;
using base::file::SystemPath;
using mtp::Controller;
using mtp::Object_t;

// Whatever a device calls itself becomes one step of a path.
std::wstring FolderName(const std::wstring& name) {
    return mtp::MirrorName(win::RemoveInvalidFilenameCharacters(name));
}

// Takes the storage by value, so the caller's object keeps its own name and parent. A storage
// without a name goes by its objectId; otherwise its step in the path would be empty.
Object_t PlacedIn(const std::wstring& folder, Object_t storage) {
    storage.parentPath = folder;
    storage.name = mtp::MirrorName(storage.name.empty() ? storage.objectId : storage.name);
    return storage;
}

// Something that is missing already counts as removed, so Remove can clear a mirror path that was
// never made.
void ThrowOn(const std::error_code& error) {
    if (error && error != std::errc::no_such_file_or_directory) {
        throw CommunicationsError_t(__FILE__, __LINE__, plat::ReadableWide(error.message()));
    }
}

[[noreturn]] void ThrowGone() {
    throw CommunicationsError_t(__FILE__, __LINE__, L"The device is gone");
}

[[noreturn]] void ThrowExchanged() {
    throw CommunicationsError_t(__FILE__, __LINE__, L"Another device is in its place");
}

// A pattern without an extension accepts every file that is not still arriving. With one, the
// comparison ignores case.
bool Fits(const SearchPattern_t& search, const Object_t& object) {
    return !object.IsFolder() && !mtp::IsArrivingName(object.name) &&
           (!search.extension ||
            glo::WNoCaseEqualTo_t()(*search.extension, PathComponents_t(object.name).extension));
}

}  // namespace

// The fields build on each other: mStorage needs mMirror, and mVolumePrefix needs mStorage. They
// are initialised in the order of their declaration in the class, so that order must stay.
MtpXferImpl_t::MtpXferImpl_t(const std::wstring& deviceKey, const std::wstring& productName,
                             const Object_t& storage)
    : mDeviceKey(deviceKey),
      mMirror(win::NormalizePath(mtp::MirrorRoot() + FolderName(deviceKey) + L"/" +
                                 FolderName(storage.objectId))),
      mStorage(PlacedIn(mMirror + L"/" + FolderName(productName), storage)),
      mVolumePrefix(mStorage.Path() + L"/") {
    RemoveFileSystem();
}

// Some work that lists folders. It begins again when the device has numbered its files anew.
template <typename Work>
auto MtpXferImpl_t::OnCurrentTree(Work work) {
    try {
        return work();
    } catch (const mtp::OutdatedTree_t&) {
        ListAnew();
        // A second OutdatedTree_t is not caught here and reaches the caller. As the work can run
        // twice, it must start from nothing each time, as ObjectsIn does with a vector made inside
        // its lambda.
        return work();
    }
}

std::wstring MtpXferImpl_t::AbsolutePath(const std::wstring& path) const {
    return AbsolutePathIn(mVolumePrefix, path);
}

std::wstring MtpXferImpl_t::RelativePath(const std::wstring& path) const {
    return RelativePathIn(mVolumePrefix, path);
}

std::uint64_t MtpXferImpl_t::FreeSpace() const {
    return Controller().BytesAvailable(mDeviceKey, mStorage.objectId);
}

std::uint64_t MtpXferImpl_t::TotalSpace() const {
    return Controller().TotalDiskSpace(mDeviceKey, mStorage.objectId);
}

void MtpXferImpl_t::BeginFor(const std::optional<MtpOwner_t>& owner, bool isToChange) {
    mTree.operationBegan = std::chrono::steady_clock::now();
    if (!owner) {
        // With the owner forgotten, the next call that names one asks the device again.
        mOwner.reset();
        return;
    }
    // An empty tree counts as unknown, so after ForgetListing or a failed ReceiveFile the owner is
    // checked again. A known owner who only reads gets by without a question; one who changes a
    // card does not.
    const bool isKnown =
        mOwner == owner && !mTree.empty() && mTree.session == Controller().Session(mDeviceKey);
    if (!isKnown || (isToChange && !mStorage.IsInternalStorage())) {
        Require(*owner);
    }
}

void MtpXferImpl_t::Require(const MtpOwner_t& owner) {
    // Has to come first. If a check below throws, no owner is left and the next BeginFor asks
    // again. It also ends a circle: Confirm may call ListAnew, which calls Require only while
    // mOwner is set.
    mOwner.reset();
    if (owner.known) {
        const std::wstring& path = owner.known->File();
        Confirm(path);
        const win::SmartTempFile_t copy(L"Owner", 0);  // tells nobody while it is empty
        // When the device lacks the file, the copy stays empty and RequireIn has to judge that.
        if (const Object_t* const file = ScanFileSystem(path)) {
            Controller().ReceiveFile(Reference(*file), 0, copy.Path());
        }
        owner.known->RequireIn(copy.Path());
    } else {
        const mtp::StorageInfo_t now = Controller().StorageInfo(mDeviceKey, mStorage.objectId);
        // Without a known file there are only these three values to go by, so a new session alone
        // is enough to refuse. The session is read after the storage info, which also catches one
        // that changed during that question.
        if (Controller().Session(mDeviceKey) != owner.session ||
            now.maxCapacity != owner.capacity || now.volumeIdentifier != owner.volumeIdentifier) {
            ThrowExchanged();
        }
    }
    // A locked device does not show its description, and passes for a card.
    if (mStorage.IsInternalStorage() && !owner.IsDescribed() &&
        FileExists(gcBrelkoDeviceXmlRelativePath)) {
        ThrowExchanged();
    }
    mOwner = owner;
}

// The folders on the way that the device has are made in the mirror too.
std::wstring MtpXferImpl_t::HostPath(const std::wstring& path) {
    ScanFileSystem(path);
    const std::wstring absolute = AbsolutePath(path);
    std::wstring spelled = mStorage.Path();
    const Object_t* folder = &mStorage;
    // Each step takes the spelling of the entry that the tree finds, or stays as given when there
    // is none. If the device has "Maps", and Find gives that for "maps", then "maps/new.img"
    // becomes "Maps/new.img". Meanwhile folder stops at the last folder that exists.
    for (const std::wstring& step : glo::StrTokenize(RelativePath(absolute), L"/")) {
        const Object_t* const object = mTree.Find(spelled + L"/" + step);
        spelled += L"/" + (object != nullptr ? object->name : step);
        folder = object != nullptr && object->IsFolder() ? object : folder;
    }
    mtp::CreateDummyFile(*folder);
    // The path was put together from its steps and has lost a closing slash, which marks it as a
    // folder.
    return mtp::MirrorPath(absolute.ends_with(L'/') ? spelled + L"/" : spelled);
}

mtp::ObjectRef_t MtpXferImpl_t::MtpFileId(const std::wstring& path) {
    return Reference(Existing(path));
}

// Uses no handle, so the path is scanned but not confirmed.
bool MtpXferImpl_t::FileExists(const std::wstring& path) {
    const Object_t* const object = ScanFileSystem(path);
    return object != nullptr && !object->IsFolder();
}

bool MtpXferImpl_t::DirectoryExists(const std::wstring& path) {
    const Object_t* const object = ScanFileSystem(path);
    return object != nullptr && object->IsFolder();
}

// Unlike DirectoryExists, this throws when nothing has that path.
bool MtpXferImpl_t::IsDirectory(const std::wstring& path) {
    return Existing(path).IsFolder();
}

std::uint64_t MtpXferImpl_t::FileSize(const std::wstring& path) {
    const std::uint32_t size = InfoOf(path).objectCompressedSize;
    // Zero can mean an empty file or a size that the device did not tell, so KnownSize is asked,
    // and 0 remains if that has no answer. A size such as 1200 is returned at once.
    const bool saysNothing = size == 0 || size == mtp::gcUnknownSize;  // perhaps
    return saysNothing ? Controller().KnownSize(MtpFileId(path)).value_or(0) : size;
}

std::uint64_t MtpXferImpl_t::DirectorySize(const std::wstring& path) {
    if (!IsDirectory(path)) {
        return FileSize(path);
    }
    std::uint64_t size = 0;
    // The list already holds the contents of subfolders, so a folder itself adds nothing: files of
    // 10 and 20 bytes, one of them in a subfolder, give 30.
    for (const Object_t& object : ObjectsIn(path, gcMaximumSearchDepth, true)) {
        size += object.IsFolder() ? 0 : Controller().ObjectSize(Reference(object));
    }
    return size;
}

std::uint64_t MtpXferImpl_t::FreeSpace(const std::wstring& replacedPath) {
    // What is free once the old file is gone: 100 bytes free and an old file of 30 make room for
    // 130. ReplaceInPlace relies on this, as it removes the old file before it sends.
    return FreeSpace() + (FileExists(replacedPath) ? FileSize(replacedPath) : 0);
}

void MtpXferImpl_t::FindFiles(const std::wstring& pattern, unsigned int depth, Paths_t& found) {
    const auto search = SearchPatternOf(RelativePath(pattern));
    if (!search) {
        // Without a search pattern this is a plain path, and is handed back as the caller spelled
        // it. The matches of a search are relative to the storage.
        if (FileExists(pattern)) {
            found.push_back(pattern);
        }
        return;
    }
    if (!AbsolutePath(search->folder).ends_with(L'/') || !DirectoryExists(search->folder)) {
        return;
    }
    for (const Object_t& object : ObjectsIn(search->folder, depth, false)) {
        if (Fits(*search, object)) {
            found.push_back(RelativePath(object.Path()));
        }
    }
}

glo::Time_t MtpXferImpl_t::ModificationDate(const std::wstring& path) {
    const auto date = mtp::TimeFromMtpDateString(InfoOf(path).dateModified);
    // Zero stands for an unknown date. ReceiveWithDate tests for it and then leaves the date of
    // the local file alone.
    return date.IsKnown() ? date.GetValue() : glo::Time_t(0);
}

bool MtpXferImpl_t::ModificationDate(const std::wstring& path, const glo::Time_t& time) {
    return Controller().ModificationDate(MtpFileId(path), time);
}

glo::Optional_t<glo::Time_t> MtpXferImpl_t::CreationDate(const std::wstring& path) {
    return mtp::TimeFromMtpDateString(InfoOf(path).dateCreated);
}

void MtpXferImpl_t::CreateDirectory(const std::wstring& path) {
    // Only the directory part is made: a last step without a closing slash passes for a file name,
    // so "a/b" makes just "a".
    const std::wstring folder = PathComponents_t(AbsolutePath(path)).directory;
    Confirm(folder);
    Controller().CreateFolder(mDeviceKey, mTree, mStorage, folder);
    ThrowOn(plat::fs::CreateFolders(SystemPath(HostPath(folder))));
}

void MtpXferImpl_t::RemoveFile(const std::wstring& path) {
    if (!FileExists(path)) {
        return;
    }
    // A copy, because removing the leftover changes the tree that Existing refers into.
    const Object_t file = Existing(path);
    const std::wstring complete = file.parentPath + L"/" + mtp::CompleteName(file.name);
    if (const Object_t* const leftover = mTree.Find(complete)) {  // or it would take the place
        Remove(*leftover);
    }
    Remove(file);
}

// Not every device removes a folder that holds something.
void MtpXferImpl_t::RemoveFolderAndContents(const std::wstring& path) {
    if (!DirectoryExists(path)) {
        return;
    }
    const Object_t folder = Existing(path);
    // Collect puts each folder behind its contents, so the loop below empties a folder before
    // removing it. The partition is stable and moves only files to the front, which keeps that
    // order.
    std::vector<Object_t> contents = ObjectsIn(path, gcMaximumSearchDepth, true);
    // These first, or they would take the places of removed files.
    std::ranges::stable_partition(contents, [](const Object_t& object) {
        return !object.IsFolder() && mtp::IsArrivingName(object.name);
    });
    for (const Object_t& object : contents) {
        Remove(object);
    }
    // The root of a storage can be emptied but not removed.
    if (!folder.isStorage) {
        Remove(folder);
    }
}

void MtpXferImpl_t::ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                                TransferProgress_t& progress) {
    const Object_t object = Existing(path);
    if (object.IsFolder()) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"A folder has the name of the file");
    }
    const mtp::ObjectRef_t file = Reference(object);
    try {
        const std::uint32_t size = Controller().KnownSize(file).value_or(0);
        progress.Phase(thr::TransferPhase_t::Data, size + gcStepsOfReading);
        win::EnsureValidPath(localPath);
        Controller().ReceiveFile(file, size, localPath);
        // The controller gets no progress object here, so the whole size is added in one step when
        // the file has arrived.
        progress.Increment(size);
    } catch (const glo::CommunicationsError_t&) {
        mTree.clear();  // the device may no longer have what the tree says
        throw;
    }
}

glo::AutoPtr<fil::FileIntf_t> MtpXferImpl_t::OpenReadOnlyFile(const std::wstring& path) {
    if (!FileExists(path)) {
        return {};
    }
    try {
        return std::make_unique<mtp::CachedReadFile_t>(MtpFileId(path), AbsolutePath(path));
    } catch (const fil::MediaUnavailable_t&) {
        // The caller gets the same empty pointer as for a missing file. Other errors pass through.
        return {};
    }
}

glo::SmartPtr_t<dsk::Media_t> MtpXferImpl_t::MediaPointer(const std::wstring& path,
                                                          const std::wstring& name) {
    if (!FileExists(path)) {
        throw FileNotFound_t(__FILE__, __LINE__);
    }
    const mtp::ObjectRef_t file = MtpFileId(path);
    mtp::RefuseTooLarge(Controller().KnownSize(file).value_or(0));  // its reader won't say why
    // Maps that came with the device are known by it.
    return new mtp::CardMedia_t(file, name.empty() ? path : name);
}

const Object_t* MtpXferImpl_t::ScanFileSystem(const std::wstring& path) {
    const std::wstring absolute = AbsolutePath(path);
    // Checked before anything else, because HostPath turns the same steps into a path on this
    // computer.
    for (const std::wstring& step : glo::StrTokenize(RelativePath(absolute), L"/")) {
        if (!mtp::IsObjectName(step)) {
            throw CommunicationsError_t(__FILE__, __LINE__,
                                        L"Path leads out of the device: " + path);
        }
    }
    if (mTree.empty() || mTree.session != Controller().Session(mDeviceKey)) {
        BuildTree();
    }
    const auto scan = [&] {
        return Controller().ScanFileSystemAt(mDeviceKey, mStorage, absolute, mTree);
    };
    if (OnCurrentTree(scan)) {
        return mTree.Find(absolute);
    }
    // A failed scan can mean a missing path or a lost device. They must be told apart, since
    // callers take null for a file that does not exist, and SendFile would then send a new one.
    if (mTree.session != Controller().Session(mDeviceKey)) {  // it ended just now
        ThrowGone();
    }
    return nullptr;
}

// The handles go too: another card in the same slot would give them to other files.
void MtpXferImpl_t::RemoveFileSystem() {
    mTree = {};
    plat::fs::RemoveAll(SystemPath(mMirror));
    plat::fs::Remove(SystemPath(PathComponents_t(mMirror).directory));  // with the last storage
}

void MtpXferImpl_t::BuildTree() {
    try {
        if (!Controller().ScanFileSystem(mDeviceKey, mStorage, mTree)) {
            ThrowGone();
        }
    } catch (const base::except::Exception_t&) {
        // A half-built tree would not be empty, and ScanFileSystem would take it for a finished
        // listing.
        mTree.clear();
        throw;
    }
}

// Another card may be there by now.
void MtpXferImpl_t::ListAnew() {
    BuildTree();
    // Has to be a copy: Require resets mOwner at its start, and still reads the owner it was given
    // after that.
    if (const auto owner = mOwner) {
        Require(*owner);
    }
}

// Lists the folders anew when the handles along the path have come to stand for other objects.
void MtpXferImpl_t::Confirm(const std::wstring& path) {
    // The path must be in the tree before it can be compared with the device.
    ScanFileSystem(path);
    if (!Controller().IsPathAsListed(mDeviceKey, mStorage, AbsolutePath(path), mTree)) {
        ListAnew();
    }
}

// Gives a reference into mTree, so callers that go on to scan or remove must copy the object
// first.
const Object_t& MtpXferImpl_t::Existing(const std::wstring& path) {
    Confirm(path);
    // Looked up after Confirm, which may have rebuilt the tree and with it the entries.
    const Object_t* const object = ScanFileSystem(path);
    if (object == nullptr) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"File did not exist");
    }
    return *object;
}

// What the device says of it now.
mtp::ObjectInfo_t MtpXferImpl_t::InfoOf(const std::wstring& path) {
    const Object_t* const listed = ScanFileSystem(path);
    auto info = listed != nullptr ? Controller().ObjectInfo(Reference(*listed)) : std::nullopt;
    // The listed handle is tried without confirming it, as the answer itself shows whether it
    // still belongs to this object. Only if it does not, MtpFileId confirms the path and gives a
    // fresh handle. An info is present only when listed is not null, so the second test can follow
    // the pointer.
    if (!info || !mtp::Describes(*info, *listed)) {
        info = Controller().ObjectInfo(MtpFileId(path));
    }
    if (!info) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device did not describe a file");
    }
    return *info;
}

// A storage has no handle, and its id could be mistaken for one.
mtp::ObjectRef_t MtpXferImpl_t::Reference(const Object_t& object) const {
    // The session is the one the tree was listed in, so a handle stays paired with the session it
    // came from.
    return {mDeviceKey, object.isStorage ? std::wstring() : object.objectId, mTree.session};
}

// False when the device has not described each object in the folder. The next call asks again.
bool MtpXferImpl_t::ListWhole(const Object_t& folder) {
    if (!Controller().ScanFileSystemAt(mDeviceKey, mStorage, folder.Path(), mTree)) {
        ThrowGone();
    }
    return mTree.EntryOf(folder).undescribed.empty();
}

std::vector<Object_t> MtpXferImpl_t::ObjectsIn(const std::wstring& path, unsigned int depth,
                                               bool withSystemFolders) {
    return OnCurrentTree([&] {
        std::vector<Object_t> objects;
        // Copied because listing the subfolders changes the tree while this folder is still in
        // use.
        Collect(Object_t(Existing(path)), depth, withSystemFolders, objects);
        return objects;
    });
}

// Appends what lies below the folder, each folder behind its contents. Throws rather than leave out
// a file, which would count as one that the device does not have.
void MtpXferImpl_t::Collect(const Object_t& folder, unsigned int depth, bool withSystemFolders,
                            std::vector<Object_t>& objects) {
    // The second call is made only when the first left objects undescribed, which gives the device
    // one more chance.
    if (!ListWhole(folder) && !ListWhole(folder)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device did not list all of a folder");
    }
    for (const Object_t& child : mTree.ChildrenOf(folder)) {
        // Depth 1 lists the folder alone, and depth 2 also enters its subfolders. A folder that is
        // not entered, for its depth or as a system folder, is still appended below.
        if (child.IsFolder() && depth > 1 &&
            (withSystemFolders || !win::SystemFolderNameIgnores().contains(child.name))) {
            Collect(child, depth - 1, withSystemFolders, objects);
        }
        objects.push_back(child);
    }
}

void MtpXferImpl_t::Remove(const Object_t& object) {
    const std::wstring path = object.Path();  // the object may be the entry that goes
    Confirm(path);
    const Object_t* const found = ScanFileSystem(path);
    if (found != nullptr && found->Path() == path) {  // and not another one that is spelled alike
        Controller().RemoveObject(mDeviceKey, mTree, path);
    }
    // The mirror is cleared even if the device no longer had the object. If RemoveObject throws,
    // this is not reached and the mirror keeps its entry.
    ThrowOn(plat::fs::RemoveAll(SystemPath(mtp::MirrorPath(path))));
}

}  // namespace dxh
