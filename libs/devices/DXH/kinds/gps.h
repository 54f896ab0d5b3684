#pragma once

#include "DXH/device.h"
#include "IOA/packets.h"
#include "IOA/product_data.h"
#include "IOL/link.h"
#include "WIN/lock.h"

namespace bin {
class ifstream;
class istream;
}  // namespace bin
namespace ioa {
class Channel_t;
class Protocols_t;
}  // namespace ioa
namespace iox {
class Channel_t;
}
namespace tui {
class ProgressDlgIntf_t;
}
namespace win {
class DebugServer_t;
}

namespace dxh {

class CapabilitiesFinderList_t;

// A device that speaks the link protocol. A derived class opens the link.
//
// The device is asked for its identity once, in the constructor. Each operation after that opens a
// link of its own and closes it again; a device takes only one link at a time, so they wait for
// each other. Errors of the link pass to the caller, except where the user's data travels.
class Gps_t : public Device_t {
public:
    const Capabilities_t& Capabilities() const override { return mCapabilities; }
    // Also asks the device, and tells the user the reason if it takes no maps.
    bool SupportsMapXfer(tui::MessageBoxIntf_t& box) const override;
    void Rename(const std::wstring& name) const override;
    std::uint64_t ReceiveMapSpace() const override;
    ioa::ProductInventory_t ReceiveProductInventory() const override;
    // Sends each of the files that is an update file, and stops at the first that fails: then the
    // device keeps what it already has. A cancel takes effect between two regions: one that has
    // begun is finished. Only when the device isn't ready for it after ten minutes, it ends that
    // too.
    void SendUpdates(const std::vector<std::wstring>& updateFiles,
                     thr::CancelRequested_t& cancelRequested,
                     TransferProgress_t& progress) const override;

    // Maps. The device decides how many it takes, how large their image may be, and whether it
    // takes any now. An image replaces all that it has; one without maps clears them.
    void BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                       const TransferContext_t& context) const override;
    // Only the image counts, not the maps and the name.
    void SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& maps,
                      const std::wstring& name, const TransferContext_t& context) const override;
    void SendAdditionalFiles(const std::set<unsigned int>& /*files*/,
                             const TransferContext_t& /*context*/) const override {}
    void ReceiveSupplementalMaps(udb::Database_t& maps,
                                 const TransferContext_t& context) const override;
    // Like SendMapImage(), for an image from elsewhere, which starts at the stream's position.
    // Errors of the link are told to the user.
    void SendSupplementalMapImage(bin::istream& image, std::uint32_t size,
                                  tui::ProgressDlgIntf_t& dialog, tui::MessageBoxIntf_t& box,
                                  thr::CancelRequested_t& cancelRequested) const;

    // The user's data and maps: those of the types that the device knows. The user is told of what
    // one side has and the other can't take. After an error of the link or of a record, sending and
    // receiving tell the user, and throw glo::ExitThread_t. What came before it stays.
    using Device_t::ReceiveDatabase;
    using Device_t::SendDatabase;
    void SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                      const TransferContext_t& context) const override;
    // All routes of the database get the current profile, and all its tracks the device's name. A
    // cancel throws glo::ExitThread_t too.
    void ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                         const TransferContext_t& context) const override;
    void ReceiveWaypointCategoryNames(tui::ProgressDlgIntf_t& dialog, tui::MessageBoxIntf_t& box,
                                      thr::CancelRequested_t& cancelRequested) const;

    // The steps of sending and receiving the user's data. With `pausesFirst` the device gets a
    // pause before the first transfer too.
    virtual void SendUserData(const udb::Database_t& database, const XferTypes_t& types,
                              iox::Channel_t& channel, TransferProgress_t& progress,
                              bool pausesFirst) const;
    virtual void ReceiveUserData(udb::Database_t& database, const XferTypes_t& types,
                                 iox::Channel_t& channel, const TransferContext_t& context,
                                 bool pausesFirst) const;

    // Sends a map image into a region of the device. SendRegionData() does it for any other data.
    virtual void TransferMaps(iox::Channel_t& channel, std::uint16_t region, std::uint32_t size,
                              bin::ifstream& image, TransferProgress_t& progress) const;
    virtual void SendRegionData(iox::Channel_t& channel, std::uint16_t region, std::uint32_t size,
                                bin::istream& data, TransferProgress_t& progress) const;
    // Whether an image gets all the room that there is, not just what it needs.
    virtual bool UseEntireDisk() const { return false; }

    virtual std::uint32_t ReceiveDeviceDisconnectTimeout() const;
    virtual glo::AutoPtr<iol::Link_t> GetLink(thr::CancelRequested_t& cancelRequested) const = 0;
    virtual const ioa::ProductData_t& ProductData() const { return mProductData; }
    virtual ioa::InitFixData_t ReceiveInitFixData() const;  // all bits set when the device has none

    // A step of `SendUpdates`: sends the regions of a file whose header has been read.
    virtual void SendRegions(bin::ifstream& file, TransferProgress_t& progress,
                             thr::CancelRequested_t& cancelRequested) const;
    // A step of `SendUpdates`: sends one region, which starts at the stream's position.
    virtual bool TransferRegion(thr::CancelRequested_t& cancelRequested, bin::ifstream& file,
                                std::uint16_t region, std::uint32_t size,
                                TransferProgress_t& progress) const;

    std::wstring ModelDescription() const;
    std::wstring PartNumber() const;
    std::uint16_t ModelVersion() const;  // 305 is version 3.05

protected:
    // For constructors. The log may be null.
    void Init(const ioa::Protocols_t& protocols, const ioa::ProductData_t& product,
              const CapabilitiesFinderList_t& finders, win::DebugServer_t* log);

    // Calls the exchange with an open channel, while no other operation has a link.
    template <typename Channel = ioa::Channel_t, typename Exchange>
    auto OverChannel(thr::CancelRequested_t& cancelRequested, Exchange exchange) const;
    template <typename Exchange>
    auto OverChannel(Exchange exchange) const;

private:
    // The maps among the user's data. A device that gives none now is no reason to stop.
    void SendMaps(const udb::Database_t& maps, iox::Channel_t& channel,
                  const TransferContext_t& context) const;
    static void ReceiveMaps(udb::Database_t& maps, iox::Channel_t& channel,
                            const TransferContext_t& context);

    mutable win::CriticalSection_t mLinkLock;
    Capabilities_t mCapabilities;
    ioa::ProductData_t mProductData;
};

}  // namespace dxh
