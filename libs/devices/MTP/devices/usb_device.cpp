/*
 * Finds the maker's MTP devices on USB and moves bytes to and from the one that a key names. Open
 * goes to the place in the key, and can compare the serial number only once the device there is
 * open. It then claims the MTP interface and picks the two bulk endpoints that Read, Write and
 * ClearStalls use. Close resets the device only if the claim had succeeded.
 */
#include "MTP/devices/usb_device.h"

#include <optional>
#include <utility>

#include "GLO/text.h"
#include "MTP/data/data_stream.h"
#include "base/settings.h"
#include "plat/maker.h"
#include "plat/utf8.h"

namespace mtp {

namespace {

constexpr wchar_t cKeySeparator = L'#';

bool IsOfTheMaker(const plat::usb::Identity& device) {
    return device.vendor == base::settings::GetInt32("UsbVendorId", plat::maker::gcUsbVendorId);
}

std::wstring KeyOf(plat::usb::Device& device) {
    return plat::ReadableWide(device.Who().place) + cKeySeparator +
           WideFromUnits(device.SerialNumber());
}

std::optional<plat::usb::Interface> MtpInterfaceOf(plat::usb::Device& device) {
    std::vector<plat::usb::Interface> interfaces;
    device.ListInterfaces(interfaces);  // none after a failure
    for (const plat::usb::Interface& interface : interfaces) {
        // The whole name has to match, in any case: "mtp" does, "MTP1" does not. The first match
        // wins.
        if (glo::toupperstr(WideFromUnits(interface.name)) == L"MTP") {
            return interface;
        }
    }
    return std::nullopt;
}

}  // namespace

Drives_t GetMtpDrives() {
    std::vector<plat::usb::Identity> identities;
    plat::usb::List(identities);  // none on a machine without USB
    Drives_t drives;
    for (const plat::usb::Identity& identity : identities) {
        plat::usb::Device device;
        // The vendor is tested first, so that devices of other makers are not even opened. Open
        // gives an error code, hence the negation.
        if (IsOfTheMaker(identity) && !device.Open(identity.place) && MtpInterfaceOf(device)) {
            drives.emplace(KeyOf(device), WideFromUnits(device.ProductName()));
        }
    }
    return drives;
}

std::error_code UsbPipes_t::Open(const std::wstring& deviceKey) {
    Close();
    // "1-2.3#3A91" gives "1-2.3". Without a separator the whole key is taken as the place, and the
    // comparison below then fails.
    const std::wstring place = deviceKey.substr(0, deviceKey.find(cKeySeparator));
    if (const auto error = mDevice.Open(plat::ReadableUtf8(place))) {
        return error;
    }
    const bool isTheOne = IsOfTheMaker(mDevice.Who()) && KeyOf(mDevice) == deviceKey;
    const auto interface = isTheOne ? MtpInterfaceOf(mDevice) : std::nullopt;
    if (!interface) {
        return std::make_error_code(std::errc::no_such_device);
    }
    if (const auto error = mDevice.Claim(*interface)) {
        return error;
    }
    // Set only after the claim, since Close would otherwise reset a device that another program is
    // using. Failures from here on leave it set, so that Close still resets.
    mIsClaimed = true;
    if (const auto error = FindEndpoints()) {
        return error;
    }
    mDevice.ClearHalt(mIn);  // whatever the last program has left
    mDevice.ClearHalt(mOut);
    return {};
}

void UsbPipes_t::Close() {
    // The flag is cleared at once, so a second Close, such as the destructor's, does not reset
    // again. The reset needs the device still open.
    if (std::exchange(mIsClaimed, false)) {
        mDevice.Reset();
    }
    mDevice.Close();
}

std::error_code UsbPipes_t::Read(std::span<std::uint8_t> buffer, std::chrono::milliseconds limit,
                                 std::size_t& count) {
    return mDevice.Transfer(mIn, buffer, limit, count);
}

std::error_code UsbPipes_t::Write(std::span<std::uint8_t> bytes, std::chrono::milliseconds limit) {
    std::size_t count = 0;
    return mDevice.Transfer(mOut, bytes, limit, count);
}

void UsbPipes_t::ClearStalls() {
    for (const plat::usb::Endpoint& endpoint : {mIn, mOut}) {
        bool isHalted = false;
        // An endpoint that can't be asked, or is not halted, is left alone, because clearing a
        // halt also resets the endpoint's data toggle.
        if (!mDevice.IsHalted(endpoint, isHalted) && isHalted) {
            mDevice.ClearHalt(endpoint);
        }
    }
}

std::error_code UsbPipes_t::FindEndpoints() {
    // Endpoints of an earlier Open must not pass for those of this device. Of several bulk
    // endpoints in one direction, the last is taken.
    mIn = mOut = {};
    for (const plat::usb::Endpoint& endpoint : mDevice.Endpoints()) {
        if (endpoint.kind == plat::usb::Endpoint::Kind::Bulk) {
            (endpoint.isInput ? mIn : mOut) = endpoint;
        }
    }
    if (mIn.packetSize < gcSmallestPacket || mOut.packetSize < gcSmallestPacket) {
        return std::make_error_code(std::errc::no_such_device_or_address);
    }
    return {};
}

}  // namespace mtp
