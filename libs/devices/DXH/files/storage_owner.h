#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

namespace dxh {

class BrelkoDeviceFileIntf_t;

// The card or unit that a storage belongs to. Cards are changed and cables pulled while programs
// run, and the next device often appears in the same place. So whoever is to change the storage
// first has this compared with what is there now.
//
// The owner is known by an id in a file on the storage: it is still the same one when it was only
// taken out and put back. Any thread may ask.
class StorageOwner_t {
public:
    // Reads the id from the storage's file, or from a copy of it on this computer. Empty when it
    // tells none.
    using ReadId_t = std::wstring (*)(const std::wstring& localPath);

    StorageOwner_t(const std::wstring& id, const std::wstring& file, ReadId_t readId)
        : mId(id), mFile(file), mReadId(readId) {}

    const std::wstring& Id() const { return mId; }
    const std::wstring& File() const { return mFile; }  // relative to the storage

    // Throws CommunicationsError_t when the file is missing, can't be read or tells another id.
    void RequireIn(const std::wstring& localPath) const;

private:
    const std::wstring mId;
    const std::wstring mFile;
    const ReadId_t mReadId;
    mutable std::mutex mLock;
    mutable std::optional<std::string> mKnownContent;  // of the file when it last told the id
};

using StorageOwnerPtr_t = std::shared_ptr<const StorageOwner_t>;

// The unit with that description file. One that tells no unit id is known by its part number.
StorageOwnerPtr_t UnitAsOwner(const BrelkoDeviceFileIntf_t& description,
                              const std::wstring& descriptionFile);
// The unit with a damaged description file, which tells no more than the model.
StorageOwnerPtr_t DamagedUnitAsOwner(const std::wstring& partNumber,
                                     const std::wstring& descriptionFile);
// Null for a card without an id.
StorageOwnerPtr_t CardAsOwner(const std::wstring& cardId);

}  // namespace dxh
