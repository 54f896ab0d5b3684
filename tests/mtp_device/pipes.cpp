/*
 * Queues containers as the packets they travel in and hands them out read by read. Add fills the
 * queue; HaltAfter and EmptyAfter cut it short and settle what follows the last packet.
 */
#include "mtp_device/pipes.h"

#include <algorithm>
#include <cstdio>

namespace mtp_device {

std::string Packed_t::Description() const {
    const bool isData = NumberAt(bytes, 4, 2) == 2;
    std::string text;
    for (std::size_t i = 0; i < (isData ? 12 : bytes.size()); ++i) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", bytes[i]);
        text += (i > 0 && (i % 4 == 0 || i == 6) ? " " : "") + std::string(digits);
    }
    if (isData) {
        text += " packets";
        for (auto run = packets.begin(); run != packets.end();) {
            const auto end =
                std::find_if(run, packets.end(), [&](auto size) { return size != *run; });
            text +=
                " " + (end - run > 1 ? std::to_string(end - run) + "*" : "") + std::to_string(*run);
            run = end;
        }
    }
    return text;
}

void InPipe_t::Add(const Packed_t& container) {
    auto next = container.bytes.begin();
    for (const std::size_t size : container.packets) {
        mPackets.emplace_back(next, next + size);
        next += size;
    }
}

void InPipe_t::HaltAfter(std::size_t packets) {
    KeepOnly(packets);
    mThen = Then_t::Halt;
}

void InPipe_t::EmptyAfter(std::size_t packets) {
    KeepOnly(packets);
    mThen = Then_t::Empty;
}

void InPipe_t::KeepOnly(std::size_t packets) {
    // The smaller count can only cut; resize alone could also add empty packets.
    mPackets.resize(std::min(packets, mPackets.size()));
}

std::optional<usb_unit::Outcome_t> InPipe_t::Read(std::size_t size, std::size_t packetSize) {
    usb_unit::Outcome_t outcome;
    outcome.bytes.reserve(size);
    auto next = mPackets.begin();
    bool hasEnded = false;
    for (; next != mPackets.end() && !hasEnded; ++next) {
        // A packet that doesn't fit is dropped whole, and the read ends with an error.
        if (outcome.bytes.size() + next->size() > size) {
            outcome.error = EOVERFLOW;
        } else {
            outcome.bytes.insert(outcome.bytes.end(), next->begin(), next->end());
        }
        // With packets of up to 512 bytes and a buffer of 1024, packets of 512 and 37 end the read
        // at 549 bytes.
        hasEnded = outcome.error != 0 || next->size() < packetSize || outcome.bytes.size() == size;
    }
    // Nothing is erased yet, so the next read starts over with the same packets.
    if (!hasEnded && mThen == Then_t::Wait) {
        return std::nullopt;
    }
    if (!hasEnded && mThen == Then_t::Halt) {
        // Full packets gathered so far go out together with the error.
        outcome.error = EPIPE;
    }
    mPackets.erase(mPackets.begin(), next);
    return outcome;
}

}  // namespace mtp_device
