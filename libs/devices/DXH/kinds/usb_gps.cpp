/*
 * Opens a link to the USB device for one operation at a time. The constructor uses the first one
 * to read the unit id, display name, protocols and product data, and hands the latter two to
 * Init() with the capability finders. Later operations find the device again by the stored link
 * name.
 */
#include "DXH/kinds/usb_gps.h"

#include "DXH/exception.h"
#include "DXH/impl/over_channel.h"
#include "IOU/exception.h"
#include "IOU/usb_link.h"
#include "WIN/resource.h"

namespace dxh {

namespace {

// For whoever uses devices it does not matter that the wire was USB.
template <typename Step>
auto AsDeviceError(Step step) {
    // FutureApi_t passes through unchanged, so a caller can still tell a device that needs a newer
    // program. Other iou exceptions lose their type and details here.
    try {
        return step();
    } catch (const iou::FutureApi_t&) {
        throw;
    } catch (const iou::Exception_t&) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

}  // namespace

UsbGps_t::UsbGps_t(const std::string& linkName, const CapabilitiesFinderList_t& finders)
    : mLinkName(linkName) {
    AsDeviceError([&] {
        // The constructor has no cancel object to pass on, so the link gets one that is never set.
        // Link and channel end with this block.
        thr::CancelRequestedFunctor_t nobodyCancels;
        iou::UsbLink_t link(nobodyCancels, linkName, iol::gcDefaultTimeout);
        ioa::Channel_t channel(link);
        mUnitId = link.UnitId();
        const std::wstring label =
            win::ResourceString(L"xfr", L"IDS_XFR_UNITID", __FILE__, __LINE__);
        mDisplayName = channel.DisplayName(label + L" " + std::to_wstring(mUnitId));
        Init(channel.Protocols(), channel.ProductData(), finders, nullptr);
    });
}

glo::AutoPtr<iol::Link_t> UsbGps_t::GetLink(thr::CancelRequested_t& cancelRequested) const {
    return GetLinkWithTimeout(cancelRequested, iol::gcDefaultTimeout);
}

glo::AutoPtr<iol::Link_t> UsbGps_t::GetLinkWithTimeout(thr::CancelRequested_t& cancelRequested,
                                                       win::Duration_t timeout) const {
    // Only failures while the link is being opened are translated. What the caller does with the
    // link later happens outside AsDeviceError().
    return AsDeviceError([&]() -> glo::AutoPtr<iol::Link_t> {
        return std::make_unique<iou::UsbLink_t>(cancelRequested, mLinkName, timeout);
    });
}

glo::Time_t UsbGps_t::ReceiveTime() const {
    return AsDeviceError([&] {
        return OverChannel([](ioa::Channel_t& channel) {
            const ioa::TimeData_t time = channel.GetTimeData();
            return glo::Time_t(time.year, time.month, time.day, time.hour, time.minute,
                               time.second);
        });
    });
}

glo::Optional_t<unsigned long long> UsbGps_t::ReceiveRegionSize(
    std::uint8_t region, thr::CancelRequested_t& cancelRequested) const {
    return OverChannel(cancelRequested, [&](ioa::Channel_t& channel) {
        // Checked before the query is sent, so that an empty result is left to mean a region that
        // the device lacks.
        if (!channel.Protocols().SupportsRegionSizeQuery()) {
            throw Exception_t(__FILE__, __LINE__, {});
        }
        return channel.GetRgnSize(region);
    });
}

}  // namespace dxh
