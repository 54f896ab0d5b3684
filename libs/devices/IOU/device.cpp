/*
 * Opens a unit by its link name, checks that it is the maker's, claims it and puts the three pipes
 * on its endpoints. A failure in any of these steps becomes BadUsbDevice_t. From then on the pipes
 * report to the session, whose waits drive them through Pump.
 */
#include "IOU/impl/device.h"

#include <algorithm>

#include "IOU/devices.h"
#include "IOU/exception.h"
#include "IOU/impl/debug.h"
#include "IOU/session.h"
#include "base/log.h"

namespace iou {

namespace {

using Kind_t = plat::usb::Endpoint::Kind;

void TellAboutMissingRights(const std::string& linkName) {
    base::system::Log(base::system::LogLevel::Warning,
                      "No permission to open the device at USB " + linkName +
                          ". The rule 70-brelko.rules gives it; install it for udev.");
}

}  // namespace

Device_t::Device_t(const std::string& linkName, Session_t& session) {
    std::error_code error = mDevice.Open(linkName);
    // The exception carries no cause, so missing rights are also told in the general log.
    if (error == std::errc::permission_denied) {
        TellAboutMissingRights(linkName);
    }
    if (!error) {  // another device may have taken the socket since the name was found
        error = IsBrelkoDevice(mDevice.Who()) ? mDevice.Claim()
                                              : std::make_error_code(std::errc::no_such_device);
    }
    if (error) {
        DebugServer().PrintLine("Cannot open ", linkName, ": ", error.message());
        throw BadUsbDevice_t(__FILE__, __LINE__);
    }
    // The bulk pipe must exist first, since the interrupt pipe keeps a pointer to it and starts it
    // at each notice.
    mBulkIn = std::make_unique<InPipe_t>(session, mDevice, Find(Kind_t::Bulk, true), nullptr);
    mInterrupt =
        std::make_unique<InPipe_t>(session, mDevice, Find(Kind_t::Interrupt, true), mBulkIn.get());
    mBulkOut = std::make_unique<OutPipe_t>(session, mDevice, Find(Kind_t::Bulk, false));
    // The bulk pipe stays idle until the first notice. If this read can't start, nothing is thrown
    // here: the session keeps the error for its next call.
    mInterrupt->Read();
}

// The first endpoint that fits, in the unit's order. One whose packets hold nothing is of no use.
const plat::usb::Endpoint& Device_t::Find(Kind_t kind, bool isInput) const {
    const auto& endpoints = mDevice.Endpoints();
    const auto found = std::find_if(endpoints.begin(), endpoints.end(), [&](const auto& endpoint) {
        // OutPipe_t::CompleteWrite takes a remainder by the packet size, so a zero must not get
        // through.
        return endpoint.kind == kind && endpoint.isInput == isInput && endpoint.packetSize > 0;
    });
    if (found == endpoints.end()) {
        throw BadUsbDevice_t(__FILE__, __LINE__);
    }
    return *found;
}

void Device_t::Write(plat::usb::Bytes packet, unsigned int number) {
    mBulkOut->Write(std::move(packet), number);
}

}  // namespace iou
