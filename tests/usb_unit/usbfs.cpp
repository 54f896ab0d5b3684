/*
 * Puts a gadget into umockdev's device tree and answers the usbfs calls that programs make to it.
 * Tick brings the tree in line with the gadget's address, while OnCall serves the programs from
 * umockdev's thread; mMutex guards the gadget, the requests and the owner between the two. A
 * submitted transfer becomes a Request_t in mRequests, is tried by Progress until it ends, and
 * stays there until its program fetches it. Progress runs only within calls, so a waiting transfer
 * moves on when a program calls again.
 */
#include "usb_unit/usbfs.h"

#include <errno.h>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <span>
#include <stdexcept>

namespace usb_unit {

namespace {

// The device stands behind a hub, as many do.
constexpr char cHubPath[] = "/devices/1-2";
constexpr char cUnitPath[] = "/devices/1-2/1-2.3";

// As for the unit, the configuration states its whole length: 9 + 9 + 7 = 25.
constexpr unsigned char cHubDescriptors[] = {
    18, 1, 0x00, 0x02, 9, 0, 0,  64,   0x6B, 0x1D, 2, 0, 0, 1, 0, 0, 0, 1,  // device
    9,  2, 25,   0,    1, 1, 0,  0xE0, 0,                                   // configuration
    9,  4, 0,    0,    1, 9, 0,  0,    0,                                   // interface
    7,  5, 0x81, 3,    1, 0, 12,                                            // endpoint
};

// Address 2 gives /dev/bus/usb/001/002. The 001 has to agree with the busnum in Record.
std::string NodeOf(int address) {
    char node[32];
    std::snprintf(node, sizeof node, "/dev/bus/usb/001/%03d", address);
    return node;
}

// The reverse of NodeOf. A program that opened the node before the unit was plugged in anew still
// has the old address here, which is how Answer tells that its device is gone.
int AddressOf(UMockdevIoctlClient* client) {
    const char* const node = umockdev_ioctl_client_get_devnode(client);
    return std::atoi(std::strrchr(node, '/') + 1);
}

// Writes a device in umockdev's text format: P is the path, N the node without "/dev/", E a
// property, A an attribute and H an attribute in hexadecimal. The doubled backslash leaves a
// written \n in the text, which umockdev turns into the line's end.
std::string Record(const char* path, int address, std::span<const unsigned char> descriptors) {
    std::string hex;
    for (const unsigned char byte : descriptors) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", byte);
        hex += digits;
    }
    const std::string node = NodeOf(address);
    return std::string("P: ") + path + "\nN: " + node.substr(5) + "\nE: DEVNAME=" + node +
           "\nE: DEVTYPE=usb_device\nE: SUBSYSTEM=usb\nA: busnum=1\\n\nA: devnum=" +
           std::to_string(address) + "\\n\nA: speed=12\\n\nA: bConfigurationValue=1\\n\n" +
           "H: descriptors=" + hex + "\n";
}

// The argument of a call as programs pass it: a number or an address.
unsigned long NumberOf(UMockdevIoctlClient* client) {
    // The data of the argument is the value that the program passed, not what it points to.
    unsigned long number = 0;
    std::memcpy(&number, umockdev_ioctl_client_get_arg(client)->data, sizeof number);
    return number;
}

// What the argument points to. It lives as long as the caller keeps it.
UMockdevIoctlData* Resolve(UMockdevIoctlData* pointer, std::size_t offset, std::size_t size) {
    GError* error = nullptr;
    UMockdevIoctlData* const data = umockdev_ioctl_data_resolve(pointer, offset, size, &error);
    // OnCall catches this and answers the call with ENODEV.
    if (error != nullptr) {
        throw std::runtime_error(error->message);
    }
    return data;
}

unsigned int PointedNumberOf(UMockdevIoctlClient* client) {
    unsigned int number = 0;
    UMockdevIoctlData* const data =
        Resolve(umockdev_ioctl_client_get_arg(client), 0, sizeof number);
    std::memcpy(&number, data->data, sizeof number);
    umockdev_ioctl_data_unref(data);
    return number;
}

// Gives a copy. Changes reach the program only when they are written back, as Finish does.
usbdevfs_urb UrbOf(const UMockdevIoctlData* block) {
    usbdevfs_urb urb;
    std::memcpy(&urb, block->data, sizeof urb);
    return urb;
}

}  // namespace

Usbfs_t::Usbfs_t(Gadget_t& gadget) : mGadget(gadget), mTestbed(umockdev_testbed_new()) {
    // The hub comes first, since the unit's path lies below it. It takes address 1, so the gadget
    // has to use others.
    AddRecord(Record(cHubPath, 1, cHubDescriptors));
    Tick();
}

Usbfs_t::~Usbfs_t() {
    g_object_unref(mTestbed);
}

void Usbfs_t::Tick() {
    int address = 0;
    {
        const std::lock_guard lock(mMutex);
        mGadget.Tick();
        address = mGadget.Address();
    }
    // A unit that has vanished and returned between two ticks shows up as a changed address, say 3
    // instead of 2, and is still taken out and put in again.
    if (address != mAddress) {  // outside of the lock, which the calls that this waits for may want
        if (mAddress != 0) {
            Unplug();
        }
        if (address != 0) {
            Plug(address);
        }
        mAddress = address;
    }
    // Tells the gadget which address the tree shows now. Calls may have moved it on in the
    // meantime; the next Tick follows.
    const std::lock_guard lock(mMutex);
    mGadget.ShownAt(address);
}

gboolean Usbfs_t::OnCall(UMockdevIoctlBase*, UMockdevIoctlClient* client, Usbfs_t* self) {
    Answer_t answer;
    {
        const std::lock_guard lock(self->mMutex);
        try {
            answer = self->Answer(client, AddressOf(client));
        } catch (const std::runtime_error&) {  // the program ended in the middle of its call
            answer = {-1, ENODEV};
        }
    }
    // Each path gets here, failed calls included, because the program waits until its call is
    // completed. The lock is released by then.
    umockdev_ioctl_client_complete(client, answer.result, answer.error);
    return TRUE;
}

Usbfs_t::Answer_t Usbfs_t::Answer(UMockdevIoctlClient* client, int node) {
    // Brings the gadget and the waiting transfers up to date, so that the call below sees what is
    // due by now.
    mGadget.Tick();
    Progress();
    const unsigned long call = umockdev_ioctl_client_get_request(client);
    if (call == USBDEVFS_REAPURBNDELAY) {  // also gives back the transfers of a unit that is gone
        return Fetch(client, node);
    }
    // Stands before the check of the address, so that programs can also cancel on a node whose
    // unit is gone.
    if (call == USBDEVFS_DISCARDURB) {
        return Cancel(client);
    }
    // An unplugged unit has address 0, which no node has. A unit that came back at 3 is likewise
    // gone for a program that opened 2.
    if (node != mGadget.Address()) {
        return {-1, ENODEV};
    }
    switch (call) {
        case USBDEVFS_GET_CAPABILITIES: {
            // No BULK_CONTINUATION: libusb would cut long transfers up, and rely on us to cancel
            // the pieces behind a short packet.
            unsigned int capabilities = USBDEVFS_CAP_ZERO_PACKET | USBDEVFS_CAP_NO_PACKET_SIZE_LIM |
                                        USBDEVFS_CAP_REAP_AFTER_DISCONNECT;
            UMockdevIoctlData* const target =
                Resolve(umockdev_ioctl_client_get_arg(client), 0, sizeof capabilities);
            umockdev_ioctl_data_update(target, 0, reinterpret_cast<guint8*>(&capabilities),
                                       sizeof capabilities);
            umockdev_ioctl_data_unref(target);
            return {};
        }
        case USBDEVFS_GETDRIVER:  // no driver of the system has it
            return {-1, ENODATA};
        case USBDEVFS_CLAIMINTERFACE:
        case USBDEVFS_DISCONNECT_CLAIM:  // after a reset; its argument begins with the interface
                                         // too
            return Claim(client, node);
        case USBDEVFS_RELEASEINTERFACE:
            mOwner = nullptr;
            mGadget.Note("released");
            return {};
        case USBDEVFS_SUBMITURB:
            return Start(client, node);
        case USBDEVFS_CLEAR_HALT:
            return ClearHalt(client);
        case USBDEVFS_RESET:
            mGadget.Reset();
            return {};
        case USBDEVFS_SETCONFIGURATION:
            return {};
        default:
            return {-1, ENOTTY};
    }
}

// Refuses a second program at the same node, or an interface that the gadget does not offer. An
// owner at an earlier address does not count: its claim on 2 leaves 3 free. The owner itself may
// claim again.
Usbfs_t::Answer_t Usbfs_t::Claim(UMockdevIoctlClient* client, int node) {
    if ((mOwner != nullptr && mOwner != client && mOwnersNode == node) ||
        !mGadget.MayBeClaimed(PointedNumberOf(client))) {
        return {-1, EBUSY};
    }
    mOwner = client;
    mOwnersNode = node;
    mGadget.Note("claimed");
    mGadget.Claimed();
    return {};
}

Usbfs_t::Answer_t Usbfs_t::ClearHalt(UMockdevIoctlClient* client) {
    mGadget.ClearHalt(PointedNumberOf(client));
    return {};
}

// Success means only that the transfer was accepted; how it ended is in the block that Fetch hands
// back. Block and buffer are kept until Forget, as the transfer may end in a much later call.
Usbfs_t::Answer_t Usbfs_t::Start(UMockdevIoctlClient* client, int node) {
    Request_t request;
    request.client = client;
    request.node = node;
    // Kept as a plain number because Cancel gets the same pointer from the program and compares
    // it.
    request.address = NumberOf(client);
    request.block = Resolve(umockdev_ioctl_client_get_arg(client), 0, sizeof(usbdevfs_urb));
    const usbdevfs_urb urb = UrbOf(request.block);
    if (urb.buffer_length > 0) {
        request.buffer = Resolve(request.block, offsetof(usbdevfs_urb, buffer), urb.buffer_length);
    }
    mRequests.push_back(request);
    // Data that is ready ends the transfer at once, and the program's next fetch finds it.
    Progress();
    return {};
}

// Gives back the client's finished transfer that was started first. With none left, EAGAIN tells
// the program to ask again later and ENODEV that the unit is gone.
Usbfs_t::Answer_t Usbfs_t::Fetch(UMockdevIoctlClient* client, int node) {
    for (auto request = mRequests.begin(); request != mRequests.end(); ++request) {
        if (request->client == client && request->isDone) {
            UMockdevIoctlData* const target =
                Resolve(umockdev_ioctl_client_get_arg(client), 0, sizeof(void*));
            // The program gets the address of its own block, by which it recognises the transfer.
            umockdev_ioctl_data_set_ptr(target, 0, request->block);
            umockdev_ioctl_data_unref(target);
            Forget(request);
            return {};
        }
    }
    return {-1, node == mGadget.Address() ? EAGAIN : ENODEV};
}

// Answer has called Progress before, so a transfer that could end has ended and is no longer
// cancelled but gives EINVAL. A cancelled one stays in the list with -ENOENT until it is fetched.
Usbfs_t::Answer_t Usbfs_t::Cancel(UMockdevIoctlClient* client) {
    for (Request_t& request : mRequests) {
        if (request.client == client && request.address == NumberOf(client) && !request.isDone) {
            Finish(request, -ENOENT, 0);
            return {};
        }
    }
    return {-1, EINVAL};
}

// Ends the transfers that can end, in the order in which they were started.
void Usbfs_t::Progress() {
    // The order matters when several reads wait at one endpoint: the first one started gets the
    // first bytes. Finished requests are passed over here and removed by Fetch.
    for (Request_t& request : mRequests) {
        if (!request.isDone) {
            Try(request);
        }
    }
}

void Usbfs_t::Try(Request_t& request) {
    const usbdevfs_urb urb = UrbOf(request.block);
    // Comes before the check for a freeze, so that transfers to a unit that is gone end even while
    // it is frozen.
    if (request.node != mGadget.Address()) {
        Finish(request, -ENODEV, 0);
        return;
    }
    if (mGadget.IsFrozen()) {
        return;
    }
    const std::size_t size = urb.buffer_length;
    // A transfer of length zero has no buffer, as Start leaves the pointer null.
    const Bytes_t::value_type* const bytes = size == 0 ? nullptr : request.buffer->data;
    if (urb.type == USBDEVFS_URB_TYPE_CONTROL) {  // the answer goes behind the request
        Setup_t setup;
        std::memcpy(&setup, bytes, sizeof setup);
        Outcome_t outcome = mGadget.Control(setup);
        // Cuts the answer to the room behind the 8 bytes of the request: a buffer of 26 bytes
        // takes 18 of a longer answer.
        outcome.bytes.resize(std::min(outcome.bytes.size(), size - sizeof setup));
        Deliver(request, sizeof setup, outcome);
    } else if ((urb.endpoint & Gadget_t::gcInput) == 0) {
        // The gadget takes the whole transfer or none of it, so the count is either the full size
        // or 0.
        const int error = mGadget.Take(Bytes_t(bytes, bytes + size));
        // If Give has nothing, no branch is taken, and the request waits for the next Progress.
        Finish(request, -error, error == 0 ? size : 0);
    } else if (const auto outcome = mGadget.Give(urb.endpoint, size)) {
        Deliver(request, 0, *outcome);
    }
}

// The count leaves out the offset, since actual_length covers only the data and not the control
// request before it. Without bytes the buffer is not touched, as it may be null.
void Usbfs_t::Deliver(Request_t& request, std::size_t offset, const Outcome_t& outcome) {
    if (!outcome.bytes.empty()) {
        umockdev_ioctl_data_update(request.buffer, offset,
                                   const_cast<guint8*>(outcome.bytes.data()), outcome.bytes.size());
    }
    Finish(request, -outcome.error, outcome.bytes.size());
}

// Status is 0 or a negative error number, as in the kernel. The request stays in the list, where
// isDone keeps Try away from it and lets Fetch find it.
void Usbfs_t::Finish(Request_t& request, int status, std::size_t count) {
    usbdevfs_urb urb = UrbOf(request.block);
    urb.status = status;
    urb.actual_length = static_cast<int>(count);
    umockdev_ioctl_data_update(request.block, 0, reinterpret_cast<guint8*>(&urb), sizeof urb);
    request.isDone = true;
}

void Usbfs_t::Forget(std::list<Request_t>::iterator request) {
    if (request->buffer != nullptr) {
        umockdev_ioctl_data_unref(request->buffer);
    }
    umockdev_ioctl_data_unref(request->block);
    // Has to be last, because it destroys the request that the lines above read.
    mRequests.erase(request);
}

void Usbfs_t::AddRecord(const std::string& record) {
    GError* error = nullptr;
    if (!umockdev_testbed_add_from_string(mTestbed, record.c_str(), &error)) {
        // Reaches whoever constructs the object or calls Tick, as records are added only from
        // there.
        throw std::runtime_error(error->message);
    }
}

// Programs may open the unit as soon as they see it, so it listens before.
void Usbfs_t::Plug(int address) {
    UMockdevIoctlBase* const handler = umockdev_ioctl_base_new();
    // The last argument comes back as `self` in OnCall, which is static and finds the object that
    // way.
    g_signal_connect(handler, "handle-ioctl", G_CALLBACK(OnCall), this);
    GError* error = nullptr;
    if (!umockdev_testbed_attach_ioctl(mTestbed, NodeOf(address).c_str(), handler, &error)) {
        throw std::runtime_error(error->message);
    }
    g_object_unref(handler);
    AddRecord(Record(cUnitPath, address, mGadget.Descriptors()));
}

void Usbfs_t::Unplug() {
    // Removing needs the full path with "/sys", which the record itself leaves out.
    umockdev_testbed_remove_device(mTestbed, (std::string("/sys") + cUnitPath).c_str());
}

}  // namespace usb_unit
