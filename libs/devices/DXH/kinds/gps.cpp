/*
 * Keeps the identity of a device that speaks the link protocol, and carries out its short requests
 * and its software updates. Init() fills the product data and the capabilities, from which the
 * plain getters answer; the other requests go through OverChannel(), each over a link of its own.
 * For an update, SendUpdates() checks a whole file, rewinds it and hands it to SendRegions(),
 * which walks through the regions and gives each to TransferRegion(). Until a region begins, the
 * user's cancel counts at once; from then on it passes through LateCancel_t.
 */
#include "DXH/kinds/gps.h"

#include "BIN/fstream.h"
#include "DXH/description/capabilities_finder.h"
#include "DXH/files/rgn_file.h"
#include "DXH/impl/over_channel.h"
#include "GLO/text.h"
#include "IOA/candidates.h"
#include "THR/throw_if_cancelled.h"
#include "WIN/debug_server.h"
#include "WIN/timer.h"
#include "base/files/path.h"

namespace dxh {

namespace {

constexpr wchar_t cUpdateExtension[] = L".rgn";
// In milliseconds: 600000 / 60000 = 10 minutes.
constexpr win::Duration_t cLongestClearing = 600000;

// The user's cancel during a region. The device may be clearing it, and would be left without that
// part of its software: only one that stays silent for very long is given up.
class LateCancel_t : public thr::CancelRequestedFunctor_t {
public:
    explicit LateCancel_t(const thr::CancelRequested_t& users) : mUsers(users) {}
    // The user's cancel isn't even asked for until the time is over: at 600000 ms the answer is
    // still no, at 600001 ms it's the user's.
    bool operator()() const override { return mTimer.ElapsedTime() > cLongestClearing && mUsers(); }

private:
    const thr::CancelRequested_t& mUsers;
    // Starts with the object, so each region needs a LateCancel_t of its own.
    const win::Timer_t mTimer;
};

// A null log drops the line, but the caller's arguments are evaluated all the same.
template <typename... Parts>
void Log(win::DebugServer_t* log, const Parts&... parts) {
    if (log != nullptr) {
        log->PrintLine("dxh::Gps_t: ", parts...);
    }
}

}  // namespace

void Gps_t::Init(const ioa::Protocols_t& protocols, const ioa::ProductData_t& product,
                 const CapabilitiesFinderList_t& finders, win::DebugServer_t* log) {
    Log(log, "Inside Init start Find Capabilities");
    FindCapabilities(finders, protocols, mCapabilities);
    Log(log, "Inside Init done Find Capabilities");
    mProductData = product;
    Log(log, "Inside Init start Legacy Avd Products");
    // The product number alone decides here, whatever the finders have found. Capabilities are
    // only added in Init(), none is taken away.
    if (ioa::LegacyAvdProducts().contains(product.productId)) {
        mCapabilities.insert(Capability_t::AviationDatabase);
    }
    Log(log, "Inside Init done Legacy Avd Products Start bio::Screens test");
    mCapabilities.insert(Capability_t::SoftwareUpdate);
    Log(log, "done Init");
}

std::wstring Gps_t::ModelDescription() const {
    // Just the first description is the model's; a product without any gives an empty text.
    return mProductData.descriptions.empty() ? std::wstring() : mProductData.descriptions.front();
}

std::wstring Gps_t::PartNumber() const {
    return ioa::BrelkoPartNumberString(mProductData.productId);
}

std::uint16_t Gps_t::ModelVersion() const {
    return static_cast<std::uint16_t>(mProductData.softwareVersion);
}

void Gps_t::Rename(const std::wstring& name) const {
    OverChannel([&](ioa::Channel_t& channel) { channel.SetUnitName(name); });
}

ioa::ProductInventory_t Gps_t::ReceiveProductInventory() const {
    // The result is returned by value, because the channel ends with the exchange.
    return OverChannel([](ioa::Channel_t& channel) {
        ioa::ProductInventory_t inventory;
        channel.GetProductInventory(inventory);
        return inventory;
    });
}

std::uint32_t Gps_t::ReceiveDeviceDisconnectTimeout() const {
    return OverChannel(
        [](ioa::Channel_t& channel) { return channel.GetDeviceDisconnectTimeout(); });
}

ioa::InitFixData_t Gps_t::ReceiveInitFixData() const {
    ioa::InitFixData_t data;
    try {
        OverChannel([&](ioa::Channel_t& channel) { channel.GetInitFixData(data); });
    } catch (const glo::Exception_t&) {  // many devices have none
    }
    return data;
}

void Gps_t::SendUpdates(const std::vector<std::wstring>& updateFiles,
                        thr::CancelRequested_t& cancelRequested,
                        TransferProgress_t& progress) const {
    for (const std::wstring& path : updateFiles) {
        // Other files are passed over without an error. The extension is compared with its dot and
        // in any case, so "A.RGN" is sent too.
        if (!glo::WNoCaseEqualTo_t()(base::file::PathComponents_t(path).extension,
                                     cUpdateExtension)) {
            continue;
        }
        bin::ifstream file(path);
        if (!file.good()) {
            throw BadRegionFile_t(__FILE__, __LINE__);
        }
        ReadRgnForUnit(file);  // or the device would get the first part of a file that is cut short
        // The check has moved the stream. Reading the header again after the rewind puts it at the
        // first region, where SendRegions() expects it.
        file.seekg(0);
        ReadRgnHeader(file);
        SendRegions(file, progress, cancelRequested);
    }
}

void Gps_t::SendRegions(bin::ifstream& file, TransferProgress_t& progress,
                        thr::CancelRequested_t& cancelRequested) const {
    win::DebugServer_t* const log = &win::DebugServer();
    Log(log, "Start Send Regions");
    // Each round must leave the stream right behind the region's data, or the next header would be
    // read from the middle of them. Skipping and sending both use up `region.size` bytes.
    for (RgnRegion_t region; ReadRgnRegion(file, region);) {
        Log(log, "Read a Region: ", region.id, "\tDelay Value:", region.delay,
            "\tRegion Size: ", region.size);
        if (region.id == 0) {  // for devices with a volume
            file.ignore(region.size);
        } else if (region.size > file.RemainingSize()) {  // the device must not even begin
            // A region that claims 1000 bytes when 600 are left ends the update here, before it's
            // announced.
            throw BadRegionFile_t(__FILE__, __LINE__);
        } else {
            thr::ThrowIfCancelled(cancelRequested);
            Log(log, "Found a Region to Start Sending: ", region.id);
            // The implementation below returns true or throws; the result matters for an override
            // that reports failure with false.
            if (!TransferRegion(cancelRequested, file, region.id, region.size, progress)) {
                throw RegionTranferFailure_t(__FILE__, __LINE__);
            }
            Log(log, "Region Sent: ", region.id);
        }
        // Applies to a skipped region as well. A cancel ends the wait.
        if (region.delay != 0) {
            Log(log, "Enforcing a Delay for ", region.delay);
            progress.Phase(thr::TransferPhase_t::Delay, 0);
            thr::DelayUnlessCancelled(region.delay, cancelRequested);
        }
    }
    // Comes once per file, so a caller with several files sees this phase several times.
    progress.Phase(thr::TransferPhase_t::End, 0);
}

bool Gps_t::TransferRegion(thr::CancelRequested_t& cancelRequested, bin::ifstream& file,
                           std::uint16_t region, std::uint32_t size,
                           TransferProgress_t& progress) const {
    // Made anew for each region, so that the ten minutes start again, and outside the exchange, so
    // that it outlives the link that asks it.
    LateCancel_t lateCancel(cancelRequested);
    OverChannel(lateCancel, [&](ioa::Channel_t& channel) {
        channel.Link().mTimeout = gcSendTimeout;
        channel.SetRegion(region, size, file, progress);
    });
    return true;
}

}  // namespace dxh
