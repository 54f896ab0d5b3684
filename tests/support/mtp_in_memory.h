#pragma once

#include <filesystem>
#include <sstream>
#include <string>
#include <utility>

#include "MTP/transport/transaction_manager.h"
#include "mtp_device/device.h"

// The emulated MTP device (mtp_device/device.h) without USB in between. A read that would have to
// wait times out at once. Link with `mtp_model`.
class MtpInMemory_t : public mtp::BulkPipes_t {
public:
    MtpInMemory_t(const std::filesystem::path& folder, const std::string& script)
        : mDevice(folder, mTranscript) {
        Tell("session 1\n" + script);
        manager.Initialize(*this, std::chrono::milliseconds(50));
    }

    void Tell(const std::string& lines) {
        std::istringstream script(lines);
        mDevice.Follow(script);
    }
    // What the device has seen since the last call of this or of Operations().
    std::string Transcript() { return std::exchange(mTranscript, {}).str(); }
    // The names of the operations that the device has seen since the last call of this or of
    // Transcript().
    std::string Operations() {
        std::istringstream lines(Transcript());
        std::string names;
        for (std::string line; std::getline(lines, line);) {
            if (line.starts_with("> ") && !line.starts_with("> data")) {
                names += (names.empty() ? "" : " ") + line.substr(2, line.find(' ', 2) - 2);
            }
        }
        return names;
    }

    std::size_t InPacketSize() const override { return mDevice.PacketSize(); }
    std::size_t OutPacketSize() const override { return mDevice.PacketSize(); }
    std::error_code Read(std::span<std::uint8_t> buffer, std::chrono::milliseconds,
                         std::size_t& count) override {
        const auto outcome = mDevice.Give(mtp_device::Device_t::gcInEndpoint, buffer.size())
                                 .value_or(usb_unit::Outcome_t{ETIMEDOUT, {}});
        std::ranges::copy(outcome.bytes, buffer.begin());
        count = outcome.bytes.size();
        return {outcome.error, std::generic_category()};
    }
    std::error_code Write(std::span<std::uint8_t> bytes, std::chrono::milliseconds) override {
        return {mDevice.Take({bytes.begin(), bytes.end()}), std::generic_category()};
    }
    void ClearStalls() override { mDevice.ClearHalt(mtp_device::Device_t::gcInEndpoint); }

    mtp::TransactionManager_t manager;

private:
    std::ostringstream mTranscript;
    mtp_device::Device_t mDevice;
};
