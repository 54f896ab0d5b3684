#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "mtp_device/encoding.h"

namespace mtp_device {

struct Request_t {
    std::uint16_t code = 0;
    std::uint32_t id = 0;
    std::uint32_t parameters[5] = {};
    Bytes_t data;
};

struct Reply_t {
    std::uint16_t code = 0x2001;  // OK
    std::vector<std::uint32_t> parameters = {};
    std::optional<Bytes_t> data = {};
};

struct Storage_t {
    std::uint16_t type = 0;
    std::filesystem::path folder;
    std::string description;
    std::uint64_t capacity = 1'000'000'000;
    std::vector<std::string> phantoms = {};  // empty files in its root that no disk could hold
};

// What the device has, as its script says.
struct Contents_t {
    std::map<std::uint32_t, Storage_t> storages;
    std::set<std::string> hidden;  // names that only the maker's listing shows
    std::optional<std::string> date;
    std::optional<std::uint32_t> statedSize;
    std::optional<std::uint32_t> session;
    bool renumbers = false;                        // renamed files
    std::string takenEnding;                       // of new files
    std::pair<std::string, std::string> spelling;  // what it changes in names, and into what

    std::string Spelled(std::string name) const;
};

// Carries out operations on the folders that play the storages. It knows nothing of packets.
class Responder_t {
public:
    explicit Responder_t(Contents_t& contents) : mContents(contents) {}

    static std::string NameOf(std::uint16_t operation);
    static bool TakesData(std::uint16_t operation);

    Reply_t Answer(const Request_t& request);
    void EndSession();
    void Recount();  // gives all objects new handles

private:
    struct Object_t {
        std::uint32_t storage = 0;
        std::uint32_t parent = 0;
        std::filesystem::path path;  // empty for a phantom
        std::string name;
    };
    struct Operation_t {
        std::uint16_t code;
        const char* name;
        Reply_t (Responder_t::*run)(const Request_t&);
    };
    static const Operation_t cOperations[];

    Reply_t OpenSession(const Request_t& request);
    Reply_t CloseSession(const Request_t& request);
    Reply_t GetStorageIds(const Request_t& request);
    Reply_t GetStorageInfo(const Request_t& request);
    Reply_t GetObjectHandles(const Request_t& request);
    Reply_t GetAllObjectHandles(const Request_t& request);
    Reply_t GetObjectInfo(const Request_t& request);
    Reply_t GetObject(const Request_t& request);
    Reply_t GetPartialObject(const Request_t& request);
    Reply_t DeleteObject(const Request_t& request);
    Reply_t SendObjectInfo(const Request_t& request);
    Reply_t SendObject(const Request_t& request);
    Reply_t SetObjectPropValue(const Request_t& request);

    Reply_t Rename(std::uint32_t handle, const std::string& name);

    // Lookups throw the reply that refuses the operation.
    const Storage_t& StorageOf(std::uint32_t id) const;
    const Object_t& ObjectOf(std::uint32_t handle) const;
    std::filesystem::path FolderOf(std::uint32_t storage, std::uint32_t parent) const;
    std::uint32_t HandleOf(const Object_t& object);
    Reply_t List(std::uint32_t storage, std::uint32_t parent, bool withHidden);
    void ListAll(std::uint32_t storage, std::uint32_t parent);

    Contents_t& mContents;
    std::map<std::uint32_t, Object_t> mObjects;
    std::map<std::string, std::uint32_t> mHandles;  // by path
    // Each session begins one further on, so that an old handle names another object.
    std::uint32_t mFirstHandle = 1;
    std::uint32_t mNextHandle = 1;
    std::uint32_t mAnnounced = 0;  // the object whose content comes next
    std::uint32_t mAnnouncedSize = 0;
    std::string mAnnouncedDate;
};

}  // namespace mtp_device
