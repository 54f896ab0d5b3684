#pragma once

#include <umockdev-1.0/umockdev.h>

#include <list>
#include <mutex>
#include <string>

#include "usb_unit/gadget.h"

namespace usb_unit {

// Lets programs find an emulated device in the system's device tree and talk to it through the
// calls that they would make to the kernel. umockdev catches these calls, in the programs, and asks
// us from a thread of its own.
class Usbfs_t {
public:
    explicit Usbfs_t(Gadget_t& gadget);
    ~Usbfs_t();
    Usbfs_t(const Usbfs_t&) = delete;
    Usbfs_t& operator=(const Usbfs_t&) = delete;

    // Lets time pass for the device, and follows it in and out of its socket.
    void Tick();

private:
    // A transfer that a program has started and not yet fetched.
    struct Request_t {
        UMockdevIoctlClient* client = nullptr;
        UMockdevIoctlData* block = nullptr;  // the kernel's `usbdevfs_urb` in the program
        UMockdevIoctlData* buffer = nullptr;
        unsigned long address = 0;  // of the block, by which programs name the transfer
        int node = 0;
        bool isDone = false;
    };
    struct Answer_t {
        long result = 0;
        int error = 0;
    };

    static gboolean OnCall(UMockdevIoctlBase* handler, UMockdevIoctlClient* client, Usbfs_t* self);
    Answer_t Answer(UMockdevIoctlClient* client, int node);
    Answer_t Claim(UMockdevIoctlClient* client, int node);
    Answer_t ClearHalt(UMockdevIoctlClient* client);
    Answer_t Start(UMockdevIoctlClient* client, int node);
    Answer_t Fetch(UMockdevIoctlClient* client, int node);
    Answer_t Cancel(UMockdevIoctlClient* client);
    void Progress();
    void Try(Request_t& request);
    static void Deliver(Request_t& request, std::size_t offset, const Outcome_t& outcome);
    static void Finish(Request_t& request, int status, std::size_t count);
    void Forget(std::list<Request_t>::iterator request);

    void AddRecord(const std::string& record);
    void Plug(int address);
    void Unplug();

    std::mutex mMutex;
    Gadget_t& mGadget;
    UMockdevTestbed* mTestbed;
    int mAddress = 0;                       // as the device tree shows it
    UMockdevIoctlClient* mOwner = nullptr;  // of the interface
    int mOwnersNode = 0;
    std::list<Request_t> mRequests;
};

}  // namespace usb_unit
