#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <system_error>
#include <vector>

// USB devices of this machine.
//
// Errors are the system's own codes. Those that callers tell apart: `permission_denied` (the user
// may not open the device), `device_or_resource_busy` (another program has it), `no_such_device`
// (unplugged, or gone while it restarts), `broken_pipe` (the device halted the endpoint).
namespace plat::usb {

using Milliseconds = std::chrono::milliseconds;
using Bytes = std::vector<std::uint8_t>;

struct Identity {
    // The bus and the ports on the way, such as "1-2.3". It stays the same when the device restarts
    // in its socket, which is why devices are named by it.
    std::string place;
    std::uint16_t vendor = 0;
    std::uint16_t product = 0;
    std::uint16_t release = 0;  // of the hardware, as the device writes it
};

// Every device that is plugged in, also those that this user may not open.
std::error_code List(std::vector<Identity>& devices);

struct Endpoint {
    enum class Kind { Control, Isochronous, Bulk, Interrupt };
    std::uint8_t address = 0;
    Kind kind = Kind::Control;
    bool isInput = false;  // from the device to us
    std::uint16_t packetSize = 0;
};

// One function of a device, in one of its configurations.
struct Interface {
    int configuration = 0;
    int number = 0;
    int setting = 0;      // of several alternatives
    std::u16string name;  // empty when the device tells none
    std::vector<Endpoint> endpoints;
};

// One open device, for one thread at a time: transfers complete only while that thread waits in
// `Pump` or `Transfer` of the same object, so its user needs no locks.
class Device {
public:
    Device();
    ~Device();  // closes
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;

    // Does nothing to the device yet; `Claim` does.
    std::error_code Open(const std::string& place);
    const Identity& Who() const;

    // ProductName and SerialNumber ask the device, also while another program has claimed it. Texts
    // come in its first language, and are empty when it tells none.
    std::u16string ProductName();
    std::u16string SerialNumber();
    // The interfaces of all configurations, in the device's order. A damaged descriptor is an
    // error.
    std::error_code ListInterfaces(std::vector<Interface>& interfaces);

    // Sets the first configuration and takes its first interface for ourselves, from the system's
    // own driver if need be.
    std::error_code Claim();
    // Claims one of ListInterfaces. A configuration that is active already is left alone.
    std::error_code Claim(const Interface& interface);
    // The endpoints of the claimed interface, in the device's order.
    const std::vector<Endpoint>& Endpoints() const;

    // Called with the result of a transfer and the bytes that were transferred.
    using Completion = std::function<void(std::error_code, std::span<const std::uint8_t>)>;
    // Reads until the device ends its transfer or that many bytes are there, which must be a
    // multiple of the packet size.
    std::error_code StartRead(const Endpoint& endpoint, std::size_t count, Completion done);
    // An empty transfer is sent too: it ends a series of full packets.
    std::error_code StartWrite(const Endpoint& endpoint, Bytes bytes, Completion done);
    // Waits at most that long for transfers to end, and runs their completions. They may start new
    // transfers. `ended` tells how many there were.
    std::error_code Pump(Milliseconds limit, int& ended);

    // Reads into or writes from the buffer and waits for the end; `count` tells how far it came,
    // also after `timed_out`.
    std::error_code Transfer(const Endpoint& endpoint, std::span<std::uint8_t> buffer,
                             Milliseconds limit, std::size_t& count);
    // Asks the device whether it has halted the endpoint.
    std::error_code IsHalted(const Endpoint& endpoint, bool& isHalted);
    // Lets an endpoint go on after `broken_pipe`.
    std::error_code ClearHalt(const Endpoint& endpoint);
    // Makes the device start over as if it had just been plugged in. Close it afterwards.
    std::error_code Reset();

    // Ends all transfers. Their completions are not run, now or later.
    void Close();

private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};

}  // namespace plat::usb
