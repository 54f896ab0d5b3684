#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <string>

#include "MTP/data/data_sets.h"
#include "MTP/devices/usb_device.h"
#include "MTP/objects/object.h"
#include "MTP/transport/transaction_manager.h"

namespace mtp {

// One device with its session. Any thread may use it, one at a time: the others wait. Once it is
// closed it stays so; a new object makes a new attempt.
class CachedDevice_t {
public:
    // Makes two attempts at opening, and is there even if both fail.
    explicit CachedDevice_t(const std::wstring& deviceKey);
    ~CachedDevice_t() { CloseDevice(); }

    // Does not wait for a running operation.
    Session_t Session() const { return mSession; }  // None when it is closed
    bool IsOpen() const { return Session() != Session_t::None; }

    // Waits for a running operation, ends the session and resets the device.
    void CloseDevice();

    // Appends the storages in the order of their ids, without those that the device does not
    // describe. False when it does not even tell the ids.
    bool GetStorages(std::list<Object_t>& storages);

    // Keeps the device for `work`, which gets its TransactionManager_t. When the device is closed,
    // or in another session than the one that the caller's handles come from, `otherwise` answers.
    template <typename Work, typename Otherwise>
    auto During(Session_t session, Work work, Otherwise otherwise) -> decltype(otherwise()) {
        const win::SmartCriticalSection_t lock(mLock);
        return IsOpen() && session == Session() ? work(mTransactions) : otherwise();
    }

private:
    std::error_code OpenDevice();
    void OpenSession();
    void CloseSession();

    const std::wstring mKey;
    win::CriticalSection_t mLock;
    UsbPipes_t mPipes;
    TransactionManager_t mTransactions;
    std::uint32_t mSessionId = 0;  // as the device knows it
    std::atomic<Session_t> mSession = Session_t::None;
};

}  // namespace mtp
