/*
 * Gives tests a card and a unit whose files lie in a folder, along with a cancel that comes at a
 * chosen moment and a telemetry factory that refuses certain files. Card_t and Unit_t both work
 * through a SmallVolume_t that the test shares, so setting its room changes what the device sees
 * as free. VolumeFixture_t supplies that volume and the context that transfers take.
 */
#pragma once

#include <memory>
#include <optional>

#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/testing.h"
#include "DXH/transfer/telemetry.h"
#include "UDB/database/testing.h"

// Devices whose files lie in a folder of the test.
namespace dxh::testing {

// A volume that may have little room.
class SmallVolume_t : public DeviceXfer_t {
public:
    using DeviceXfer_t::DeviceXfer_t;
    std::uint64_t FreeSpace() const override { return room ? *room : DeviceXfer_t::FreeSpace(); }
    // A file at the path would be replaced, so its size counts as free: room for 100 bytes and an
    // old file of 30 give 130.
    std::uint64_t FreeSpace(const std::wstring& path) const override {
        return FreeSpace() + SizeAt(path);
    }
    void SendFile(fil::FileIntf_t& source, const std::wstring& path, TransferProgress_t& progress,
                  thr::CancelRequested_t& cancelRequested) const override {
        // The old size has to be taken before the file is overwritten. With 100 bytes of room,
        // replacing 30 by 50 leaves 80; the unsigned difference wraps, but the sum comes out
        // right. If sending throws, the room is unchanged.
        const std::uint64_t replaced = SizeAt(path);
        DeviceXfer_t::SendFile(source, path, progress, cancelRequested);
        if (room) {
            *room += replaced - SizeAt(path);
        }
    }
    void RemoveFile(const std::wstring& path) const override {
        // Asked first, because after the removal the size would be 0.
        const std::uint64_t removed = SizeAt(path);
        DeviceXfer_t::RemoveFile(path);
        if (room) {
            *room += removed;
        }
    }

    // When unset, the real free space counts. Mutable, since files are sent and removed by const
    // methods.
    mutable std::optional<std::uint64_t> room;

private:
    std::uint64_t SizeAt(const std::wstring& path) const {
        return FileExists(path) ? FileSize(path) : 0;
    }
};

class Card_t : public RemovableMedia_t {
public:
    explicit Card_t(const std::shared_ptr<SmallVolume_t>& files)
        : RemovableMedia_t(files->AbsolutePath({}), L"Card", files, CommonCapabilities()) {}
};

class Unit_t : public BrelkoMassStorage_t {
public:
    explicit Unit_t(const std::shared_ptr<SmallVolume_t>& files)
        : BrelkoMassStorage_t(files->AbsolutePath({}),
                              files->AbsolutePath(L"Brelko/BrelkoDevice.xml"),
                              BrelkoDeviceFileFactory_t()) {
        // The base constructor has set up its own access to the files, so this must come after it.
        // The description is read before that, and its file must already be in the folder.
        ReachBy(files);
    }
};

// A request that comes when it is asked for the given time.
struct CancelAt_t : thr::CancelRequestedFunctor_t {
    // With questions at 2, the first two calls return false and the third true. At 0 the first
    // call already cancels.
    bool operator()() const override { return --questions < 0; }

    mutable int questions = 0;
};

// Uses the activities of one device, but for a file that is called "unusable.fit".
class TelemetryFactory_t : public telemetry::TelemetryFactoryIntf_t {
public:
    explicit TelemetryFactory_t(const std::wstring& deviceId) : mDeviceId(deviceId) {}
    std::unique_ptr<telemetry::Telemetry_t> CreateTelemetry(const std::wstring&,
                                                            const CancelTest_t&) const override {
        return nullptr;
    }
    std::unique_ptr<telemetry::Telemetry_t> CreateTelemetryForUnit(
        const std::wstring& deviceId, const std::wstring& path,
        const CancelTest_t& isCancelled) const override {
        // The cancel test is asked only when the device id matches, so a CancelAt_t doesn't count
        // the other calls.
        const bool isUsed =
            deviceId == mDeviceId && !isCancelled() && !path.ends_with(L"/unusable.fit");
        return isUsed ? std::make_unique<telemetry::Telemetry_t>() : nullptr;
    }

private:
    const std::wstring mDeviceId;
};

// The folder "volume" of the test as a volume, a database beside it, and what transfers need.
class VolumeFixture_t : public udb::testing::DatabaseFixture_t {
protected:
    const std::shared_ptr<SmallVolume_t> mFiles =
        std::make_shared<SmallVolume_t>(mFolder + L"volume/", L"My Volume");
    thr::CancelRequestedFunctor_t mCancel;
    TransferProgress_t mProgress;
    KeptMessages_t mBox;
    // Made from the three members above, so it has to stay below them.
    const TransferContext_t mContext{mCancel, mProgress, mBox};
};

}  // namespace dxh::testing
