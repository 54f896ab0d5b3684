/*
 * Answers requests by working on real folders. Answer looks the operation up in a table, runs it,
 * and turns what it throws into a response code. An object gets its handle when a listing or an
 * announcement first meets it, and later operations find it by that handle, so an object must be
 * known in this way before it can be read or changed. New content comes in two steps,
 * SendObjectInfo and then SendObject, tied together by mAnnounced. Ending the session forgets
 * handles and announcement, but the files stay in their folders.
 */
#include "mtp_device/responder.h"

#include <sys/stat.h>
#include <utime.h>

#include <algorithm>
#include <ctime>
#include <fstream>

namespace mtp_device {

namespace {

namespace fs = std::filesystem;

enum Response_t : std::uint16_t {
    cOk = 0x2001,
    cGeneralError = 0x2002,
    cSessionNotOpen = 0x2003,
    cNotSupported = 0x2005,
    cIncompleteTransfer = 0x2007,
    cInvalidStorage = 0x2008,
    cInvalidHandle = 0x2009,
    cStoreFull = 0x200C,
    cAccessDenied = 0x200F,
    cNoValidObjectInfo = 0x2015,
    cInvalidParameter = 0x201D,
    cSessionAlreadyOpen = 0x201E,
};

constexpr std::uint16_t cOpenSession = 0x1002;
constexpr std::uint32_t cRoot = 0xFFFFFFFF;
constexpr std::uint16_t cFileFormat = 0x3000;
constexpr std::uint16_t cFolderFormat = 0x3001;
constexpr char cDateFormat[] = "%Y%m%dT%H%M%S";

// Offsets in an ObjectInfo.
constexpr std::size_t cFormatOffset = 4;
constexpr std::size_t cSizeOffset = 8;
constexpr std::size_t cParentOffset = 38;
constexpr std::size_t cNameOffset = 52;

Reply_t With(Bytes_t data) {
    return {cOk, {}, std::move(data)};
}

Reply_t WithArray(const std::vector<std::uint32_t>& numbers) {
    Bytes_t data;
    PutNumber(data, numbers.size(), 4);
    for (const std::uint32_t number : numbers) {
        PutNumber(data, number, 4);
    }
    return With(std::move(data));
}

std::uint64_t SizeOf(const fs::path& path) {
    return fs::is_regular_file(path) ? fs::file_size(path) : 0;
}

std::uint64_t FreeBytes(const Storage_t& storage) {
    std::uint64_t used = 0;
    for (const auto& entry : fs::recursive_directory_iterator(storage.folder)) {
        used += SizeOf(entry);
    }
    // Files may outgrow the stated capacity; the smaller of the two keeps the difference from
    // wrapping. With 120 bytes used of 100, 0 are free.
    return storage.capacity - std::min(used, storage.capacity);
}

Bytes_t Read(const fs::path& path, std::uint64_t offset, std::uint64_t count) {
    const std::uint64_t size = SizeOf(path);
    // Cuts the range to what the file has: for 10 bytes, offset 8 and count 5 give 2, and offset
    // 12 gives none. The inner min keeps the subtraction from wrapping.
    Bytes_t bytes(std::min(count, size - std::min(offset, size)));
    std::ifstream(path).seekg(offset).read(reinterpret_cast<char*>(bytes.data()), bytes.size());
    return bytes;
}

// For a path that stat can't find, such as a phantom's, the zeroed status stays and the date is
// 19700101T000000.
std::string DateOf(const fs::path& path) {
    struct stat status {};
    stat(path.c_str(), &status);
    char text[32];
    std::strftime(text, sizeof text, cDateFormat, std::gmtime(&status.st_mtime));
    return text;
}

// Takes the text as UTC, as DateOf writes it, so a date survives the way there and back. A text in
// another form leaves the file's date as it is.
void SetDate(const fs::path& path, const std::string& text) {
    std::tm parts{};
    if (strptime(text.c_str(), cDateFormat, &parts) != nullptr) {
        const utimbuf times{timegm(&parts), timegm(&parts)};
        utime(path.c_str(), &times);
    }
}

}  // namespace

std::string Contents_t::Spelled(std::string name) const {
    // find would meet an empty text at place 0 and put the second spelling before the name, so an
    // empty one counts as not found. Otherwise only the first occurrence changes.
    const std::size_t place = spelling.first.empty() ? name.npos : name.find(spelling.first);
    return place == name.npos ? name : name.replace(place, spelling.first.size(), spelling.second);
}

// Answer, NameOf and TakesData all go by this table. TakesData looks at the beginning of the name,
// so an operation that receives data needs a name that starts with Send or Set.
const Responder_t::Operation_t Responder_t::cOperations[] = {
    {cOpenSession, "OpenSession", &Responder_t::OpenSession},
    {0x1003, "CloseSession", &Responder_t::CloseSession},
    {0x1004, "GetStorageIDs", &Responder_t::GetStorageIds},
    {0x1005, "GetStorageInfo", &Responder_t::GetStorageInfo},
    {0x1007, "GetObjectHandles", &Responder_t::GetObjectHandles},
    {0x1008, "GetObjectInfo", &Responder_t::GetObjectInfo},
    {0x1009, "GetObject", &Responder_t::GetObject},
    {0x100B, "DeleteObject", &Responder_t::DeleteObject},
    {0x100C, "SendObjectInfo", &Responder_t::SendObjectInfo},
    {0x100D, "SendObject", &Responder_t::SendObject},
    {0x101B, "GetPartialObject", &Responder_t::GetPartialObject},
    {0x9002, "GetAllObjectHandles", &Responder_t::GetAllObjectHandles},
    {0x9804, "SetObjectPropValue", &Responder_t::SetObjectPropValue},
};

std::string Responder_t::NameOf(std::uint16_t operation) {
    const auto found = std::ranges::find(cOperations, operation, &Operation_t::code);
    return found == std::end(cOperations) ? "Unknown" : found->name;
}

bool Responder_t::TakesData(std::uint16_t operation) {
    return NameOf(operation).starts_with("Send") || NameOf(operation).starts_with("Set");
}

Reply_t Responder_t::Answer(const Request_t& request) {
    const auto operation = std::ranges::find(cOperations, request.code, &Operation_t::code);
    if (operation == std::end(cOperations)) {
        return {cNotSupported};
    }
    if (!mContents.session && request.code != cOpenSession) {
        return {cSessionNotOpen};
    }
    // Lookups refuse by throwing a finished reply, which goes out unchanged. Other exceptions,
    // such as a failed file operation or data that ends too early, become a general error.
    try {
        return (this->*operation->run)(request);
    } catch (const Reply_t& refusal) {
        return refusal;
    } catch (const std::exception&) {
        return {cGeneralError};
    }
}

void Responder_t::EndSession() {
    // The first handle moves on only if objects were known: after a session that began at 1, the
    // next starts at 2.
    if (!mObjects.empty()) {
        mNextHandle = ++mFirstHandle;
    }
    mContents.session.reset();
    mObjects.clear();
    mHandles.clear();
    mAnnounced = 0;
}

// Numbers again from the session's first handle and walks every storage in full, hidden names too,
// so handles follow the walk and not the order in which the computer asked.
void Responder_t::Recount() {
    mObjects.clear();
    mHandles.clear();
    mNextHandle = mFirstHandle;
    for (const auto& [id, storage] : mContents.storages) {
        ListAll(id, cRoot);
    }
}

Reply_t Responder_t::OpenSession(const Request_t& request) {
    if (mContents.session) {
        return {cSessionAlreadyOpen, {*mContents.session}};
    }
    mContents.session = request.parameters[0];
    return {};
}

Reply_t Responder_t::CloseSession(const Request_t&) {
    EndSession();
    return {};
}

Reply_t Responder_t::GetStorageIds(const Request_t&) {
    std::vector<std::uint32_t> ids;
    for (const auto& [id, storage] : mContents.storages) {
        ids.insert(ids.begin(), id);  // no order is promised
    }
    return WithArray(ids);
}

Reply_t Responder_t::GetStorageInfo(const Request_t& request) {
    const Storage_t& storage = StorageOf(request.parameters[0]);
    Bytes_t info;
    PutNumber(info, storage.type, 2);
    PutNumber(info, 2, 2);  // has folders
    PutNumber(info, 0, 2);  // may be written
    PutNumber(info, storage.capacity, 8);
    PutNumber(info, FreeBytes(storage), 8);
    PutNumber(info, 0xFFFFFFFF, 4);  // no limit to the number of objects
    PutText(info, storage.description);
    PutText(info, "");
    return With(std::move(info));
}

Reply_t Responder_t::GetObjectHandles(const Request_t& request) {
    return List(request.parameters[0], request.parameters[2], false);
}

Reply_t Responder_t::GetAllObjectHandles(const Request_t& request) {
    return List(request.parameters[0], request.parameters[1], true);
}

Reply_t Responder_t::GetObjectInfo(const Request_t& request) {
    const Object_t& object = ObjectOf(request.parameters[0]);
    const bool isFolder = fs::is_directory(object.path);
    const std::string date = mContents.date.value_or(DateOf(object.path));
    Bytes_t info;
    PutNumber(info, object.storage, 4);
    PutNumber(info, isFolder ? cFolderFormat : cFileFormat, 2);
    // resize fills the fields left out with zeros and brings the next one to its fixed place: the
    // format ends at 6, the size starts at 8.
    info.resize(cSizeOffset);
    constexpr std::uint64_t cLargestStated = 0xFFFFFFFF;  // stands for all larger ones too
    PutNumber(info, mContents.statedSize.value_or(std::min(SizeOf(object.path), cLargestStated)),
              4);
    info.resize(cParentOffset);
    // An object in the root states parent 0, though requests and mObjects use cRoot for it.
    PutNumber(info, object.parent == cRoot ? 0 : object.parent, 4);
    PutNumber(info, isFolder, 2);
    info.resize(cNameOffset);
    for (const std::string& text : {object.name, date, date, std::string()}) {
        PutText(info, text);
    }
    return With(std::move(info));
}

Reply_t Responder_t::GetObject(const Request_t& request) {
    return With(Read(ObjectOf(request.parameters[0]).path, 0, UINT64_MAX));
}

Reply_t Responder_t::GetPartialObject(const Request_t& request) {
    const auto& parameters = request.parameters;
    Reply_t reply = With(Read(ObjectOf(parameters[0]).path, parameters[1], parameters[2]));
    reply.parameters.push_back(static_cast<std::uint32_t>(reply.data->size()));
    return reply;
}

Reply_t Responder_t::DeleteObject(const Request_t& request) {
    const fs::path path = ObjectOf(request.parameters[0]).path;
    fs::remove_all(path);
    mHandles.erase(path);
    mObjects.erase(request.parameters[0]);
    return {};
}

Reply_t Responder_t::SendObjectInfo(const Request_t& request) {
    const std::uint32_t storage = request.parameters[0];
    const std::uint32_t parent = request.parameters[1];
    // The texts stand one behind the other from here: the name and two dates. Each TextAt moves
    // offset on, so the unused date must be read as well.
    std::size_t offset = cNameOffset;
    const std::string name = mContents.Spelled(TextAt(request.data, offset));
    TextAt(request.data, offset);  // when it was made
    mAnnouncedDate = TextAt(request.data, offset);
    mAnnouncedSize = NumberAt(request.data, cSizeOffset, 4);
    const fs::path path = FolderOf(storage, parent) / name;
    if (fs::exists(path) || name.find('/') != name.npos) {
        return {cInvalidParameter};
    }
    if (mAnnouncedSize > FreeBytes(StorageOf(storage))) {
        return {cStoreFull};
    }
    const bool isFolder = NumberAt(request.data, cFormatOffset, 2) == cFolderFormat;
    if (!isFolder && !name.ends_with(mContents.takenEnding)) {
        return {cAccessDenied};
    }
    // The file is made at once, still empty, so that it has a path and a handle before its content
    // comes.
    if (isFolder ? !fs::create_directory(path) : !std::ofstream(path)) {
        return {cGeneralError};
    }
    const std::uint32_t handle = HandleOf({storage, parent, path, name});
    // Handles start at 1, so 0 can stand for nothing announced. A folder has no content to wait
    // for, and it also cancels an earlier announcement.
    mAnnounced = isFolder ? 0 : handle;
    return {cOk, {storage, parent, handle}};
}

Reply_t Responder_t::SendObject(const Request_t& request) {
    if (mAnnounced == 0) {
        return {cNoValidObjectInfo};
    }
    const fs::path path = ObjectOf(mAnnounced).path;
    // Cleared before the size is checked, so one announcement serves one try. After an incomplete
    // transfer the file stays empty, and its info is refused while that file is there.
    mAnnounced = 0;
    if (request.data.size() != mAnnouncedSize) {
        return {cIncompleteTransfer};
    }
    std::ofstream(path).write(reinterpret_cast<const char*>(request.data.data()), mAnnouncedSize);
    // Must follow the writing, which sets the date to now. The stream is a temporary, so it is
    // closed by then.
    SetDate(path, mAnnouncedDate);
    return {};
}

Reply_t Responder_t::SetObjectPropValue(const Request_t& request) {
    constexpr std::uint32_t cFileName = 0xDC07;
    constexpr std::uint32_t cDateModified = 0xDC09;
    const Object_t& object = ObjectOf(request.parameters[0]);
    std::size_t offset = 0;
    const std::string value = TextAt(request.data, offset);
    switch (request.parameters[1]) {
        case cFileName:
            return Rename(request.parameters[0], mContents.Spelled(value));
        case cDateModified:
            SetDate(object.path, value);
            return {};
        default:
            return {cInvalidParameter};
    }
}

Reply_t Responder_t::Rename(std::uint32_t handle, const std::string& name) {
    Object_t& object = mObjects.at(handle);
    const fs::path path = object.path.parent_path() / name;
    if (fs::exists(path) || name.find('/') != name.npos) {
        return {cInvalidParameter};
    }
    fs::rename(object.path, path);
    mHandles.erase(object.path);
    // A device that renumbers forgets the object; the next listing meets the new path and gives it
    // a new handle.
    if (mContents.renumbers) {
        mObjects.erase(handle);
        return {};
    }
    mHandles[path] = handle;
    object.path = path;
    object.name = name;
    return {};
}

const Storage_t& Responder_t::StorageOf(std::uint32_t id) const {
    if (!mContents.storages.contains(id)) {
        throw Reply_t{cInvalidStorage};
    }
    return mContents.storages.at(id);
}

const Responder_t::Object_t& Responder_t::ObjectOf(std::uint32_t handle) const {
    const auto found = mObjects.find(handle);
    // Knowing the handle isn't enough, as storages and files can go away in the meantime. A
    // phantom has no path and passes without a file.
    if (found == mObjects.end() || !mContents.storages.contains(found->second.storage) ||
        (!found->second.path.empty() && !fs::exists(found->second.path))) {
        throw Reply_t{cInvalidHandle};
    }
    return found->second;
}

fs::path Responder_t::FolderOf(std::uint32_t storage, std::uint32_t parent) const {
    return parent == cRoot ? StorageOf(storage).folder : ObjectOf(parent).path;
}

std::uint32_t Responder_t::HandleOf(const Object_t& object) {
    const std::string key = object.path.empty() ? "phantom " + object.name : object.path.string();
    // emplace leaves a known key alone, so listing a folder twice gives the same handles, and the
    // counter moves only for a new object.
    const auto [entry, isNew] = mHandles.emplace(key, mNextHandle);
    if (isNew) {
        mObjects[mNextHandle++] = object;
    }
    return entry->second;
}

Reply_t Responder_t::List(std::uint32_t storage, std::uint32_t parent, bool withHidden) {
    // The set sorts the paths, so handles don't depend on the order in which the disk gives them.
    const std::set<fs::path> paths(fs::directory_iterator(FolderOf(storage, parent)), {});
    std::vector<std::uint32_t> handles;
    for (const fs::path& path : paths) {
        if (withHidden || !mContents.hidden.contains(path.filename())) {
            handles.push_back(HandleOf({storage, parent, path, path.filename()}));
        }
    }
    if (parent == cRoot) {
        for (const std::string& name : StorageOf(storage).phantoms) {
            handles.push_back(HandleOf({storage, parent, {}, name}));
        }
    }
    return WithArray(handles);
}

void Responder_t::ListAll(std::uint32_t storage, std::uint32_t parent) {
    List(storage, parent, true);
    // The recursion adds to mObjects, so the loop walks a copy. Phantoms have an empty path and
    // don't count as folders.
    const std::map<std::uint32_t, Object_t> objects = mObjects;
    for (const auto& [handle, object] : objects) {
        if (object.storage == storage && object.parent == parent && fs::is_directory(object.path)) {
            ListAll(storage, handle);
        }
    }
}

}  // namespace mtp_device
