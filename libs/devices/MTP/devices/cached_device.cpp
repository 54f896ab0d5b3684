/*
 * Opens a USB device and a session on it, lists its storages and shuts both down again. Opening
 * goes from the pipes over the transactions to the session, and closing goes the other way.
 * OpenSession turns its failures into log lines, so the constructor learns of success only through
 * IsOpen, which looks at mSession. Listing and closing hold mLock, so neither cuts into an
 * operation that is running.
 */
#include "MTP/devices/cached_device.h"

#include <algorithm>

#include "MTP/data/data_stream.h"
#include "MTP/exception.h"
#include "MTP/objects/file_operations.h"
#include "WIN/debug_server.h"
#include "plat/utf8.h"

namespace mtp {

namespace {

constexpr int cAttempts = 2;  // the reset after the first often brings a device to its senses
constexpr std::uint32_t cOurSessionId = 1;

// Counts through the whole process, not per device, so handles of an earlier session or of another
// device do not match a new one.
Session_t NewSession() {
    static std::atomic<std::uint64_t> count = 0;
    return Session_t{++count};
}

void Log(const char* text, const base::except::Exception_t& error) {
    win::DebugServer().PrintLine(text, plat::ReadableUtf8(error.Reason()));
}

Object_t StorageObject(const std::wstring& id, const StorageInfo_t& info) {
    Object_t storage;
    storage.objectId = id;
    storage.name = info.storageDescription;
    storage.parentId = L"DEVICE";
    storage.isStorage = true;
    storage.storageType = info.storageType;
    storage.capacity = info.maxCapacity;
    storage.volumeIdentifier = info.volumeIdentifier;
    return storage;
}

}  // namespace

CachedDevice_t::CachedDevice_t(const std::wstring& deviceKey) : mKey(deviceKey) {
    for (int attempt = 0; attempt < cAttempts; ++attempt) {
        const std::error_code error = OpenDevice();
        if (!error) {
            OpenSession();
        }
        if (IsOpen()) {
            return;
        }
        // Runs after a failed opening too; without a session it just shuts down the transactions
        // and closes the pipes before the next attempt.
        CloseDevice();
        if (error == std::errc::device_or_resource_busy) {
            win::DebugServer().PrintLine("MTP Device ", plat::ReadableUtf8(mKey),
                                         " is left out: another program holds it");
            return;
        }
    }
}

void CachedDevice_t::CloseDevice() {
    const win::SmartCriticalSection_t lock(mLock);
    if (IsOpen()) {
        CloseSession();
    }
    // Closing the session still needs the transactions, and these use the pipes, so the order
    // matters.
    mTransactions.Shutdown();
    mPipes.Close();
}

bool CachedDevice_t::GetStorages(std::list<Object_t>& storages) {
    const win::SmartCriticalSection_t lock(mLock);
    std::optional<Bytes_t> data;
    try {
        data = IsOpen() ? Ask(mTransactions, gcMtpOpGetStorageIds) : std::nullopt;
    } catch (const base::except::Exception_t&) {  // it has written itself to the log
    }
    if (!data) {
        return false;
    }
    std::vector<std::uint32_t> ids;
    ReadMtpArray(*data, ids);
    std::ranges::sort(ids);
    for (const std::uint32_t number : ids) {
        const std::wstring id = std::to_wstring(number);
        // Caught for each storage, so that one failure does not lose the others.
        try {
            storages.push_back(StorageObject(id, GetStorageInfo(mTransactions, id)));
        } catch (const base::except::Exception_t& error) {
            Log("mtp::CachedDevice_t: error attempting to get storage info for the device: ",
                error);
        }
    }
    return true;
}

std::error_code CachedDevice_t::OpenDevice() {
    const std::error_code error = mPipes.Open(mKey);
    if (!error) {
        mTransactions.Initialize(mPipes);
    }
    return error;
}

void CachedDevice_t::OpenSession() {
    try {
        DataTransaction_t opening(Direction_t::None, gcMtpOpOpenSession, {cOurSessionId});
        mTransactions.PerformTransaction(opening);
        const auto& response = opening.Response();
        if (opening.IsOk()) {
            mSessionId = cOurSessionId;
        } else if (response.code == gcMtpRespSessionAlreadyOpen && response.parameters[0] != 0) {
            // A session that is already open on the device is taken over under the id it reports,
            // which CloseSession later sends. An id of 0 counts as a failure.
            mSessionId = response.parameters[0];
        } else {
            throw Exception_t(__FILE__, __LINE__, L"response " + std::to_wstring(response.code));
        }
        // Comes last: from here on other threads, which read it without the lock, see the device
        // as open.
        mSession = NewSession();
    } catch (const base::except::Exception_t& error) {
        Log("MTP Device failed to intialize: ", error);
    }
}

void CachedDevice_t::CloseSession() {
    // Done first, so the device counts as closed even when the transaction below fails.
    mSession = Session_t::None;
    try {
        DataTransaction_t closing(Direction_t::None, gcMtpOpCloseSession, {mSessionId});
        mTransactions.PerformTransaction(closing);
    } catch (const base::except::Exception_t& error) {
        Log("MTP Device session failed to close: ", error);
    }
}

}  // namespace mtp
