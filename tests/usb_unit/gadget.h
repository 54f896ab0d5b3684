#pragma once

#include <cerrno>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace usb_unit {

using Bytes_t = std::vector<std::uint8_t>;

// How a transfer from the device ends: with EPIPE when the endpoint is halted.
struct Outcome_t {
    int error = 0;
    Bytes_t bytes;
};

// A request to the control endpoint, as it lies in the memory of a little-endian machine.
struct Setup_t {
    std::uint8_t type;
    std::uint8_t request;
    std::uint16_t value;
    std::uint16_t index;
    std::uint16_t length;
};

// An emulated device as the bus sees it. It is called by one thread at a time.
class Gadget_t {
public:
    static constexpr unsigned int gcInput = 0x80;  // in the address of an endpoint

    virtual ~Gadget_t() = default;

    // The descriptor of the device, then its configuration with all that belongs to it.
    virtual Bytes_t Descriptors() const = 0;

    // Does what has become due. To be called now and then, and before the device is asked anything.
    virtual void Tick() = 0;
    // 0 while unplugged. Every return to the socket gives a new one.
    virtual int Address() const = 0;
    // Tells where the system's device tree has it now, which follows a moment later.
    virtual void ShownAt(int /*address*/) {}
    virtual bool IsFrozen() const { return false; }
    virtual bool MayBeClaimed(unsigned int /*interface*/) { return true; }
    virtual void Claimed() {}

    // Takes a transfer to the device's one output endpoint; gives the error.
    virtual int Take(const Bytes_t& transfer) = 0;
    // What is there for a read of that size; nothing while the read has to wait.
    virtual std::optional<Outcome_t> Give(unsigned int endpoint, std::size_t size) = 0;
    virtual Outcome_t Control(const Setup_t& /*setup*/) { return {EPIPE, {}}; }
    virtual void ClearHalt(unsigned int /*endpoint*/) {}
    virtual void Reset() {}

    // Writes a line into its transcript.
    virtual void Note(const std::string& event) = 0;
};

}  // namespace usb_unit
