// The operations of Gps_t that move maps.
#include <limits>

#include "BIN/fstream.h"
#include "DXH/files/kvx_file.h"
#include "DXH/impl/excess_text.h"
#include "DXH/impl/link_errors.h"
#include "DXH/impl/over_channel.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/maps/build_image.h"
#include "DXH/transfer/ioa_progress_adapter.h"
#include "IOX/channel.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "WIN/files/temp_file.h"

namespace dxh {

namespace {

using Direction_t = XferDirection_t;
using MapRegion_t = ioa::QmapRgnInfo_t;

// Also serves as a whole exchange for OverChannel(), where the answer is all that's needed.
MapRegion_t AskForMapRegion(ioa::Channel_t& channel) {
    MapRegion_t region;
    channel.GetQmapRgnInfo(region);
    return region;
}

// Whether the device's maps can be replaced, or read, now. If not, the user is told why. Before
// maps that came with the device are replaced, the user is asked.
bool IsAvailable(const MapRegion_t& region, Direction_t direction, tui::MessageBoxIntf_t& box) {
    using Status_t = MapRegion_t::Status_t;
    if (region.status == Status_t::Ready) {
        return true;
    }
    // Reading leaves the device's maps as they are, so the user is asked only before sending. A
    // "no" gives false without a further message.
    if (region.status == Status_t::AskUser) {
        return direction == Direction_t::FromDevice || Confirms(box, Text("IDS_DXH_43"));
    }
    // Each status that isn't handled above or named here counts as a device that takes no maps.
    box.Ask(Text(region.status == Status_t::NotNow ? "IDS_DXH_45" : "IDS_DXH_44"), tui::gcWarning);
    return false;
}

MapRegion_t AvailableMapRegion(ioa::Channel_t& channel, Direction_t direction,
                               tui::MessageBoxIntf_t& box) {
    const MapRegion_t region = AskForMapRegion(channel);
    if (!IsAvailable(region, direction, box)) {
        // The user has already been told, or has refused, so nothing is left to report. Where the
        // rest of a transfer should go on, use IsAvailable() instead.
        throw glo::ExitThread_t();
    }
    return region;
}

void RequireMapInstallation(const ioa::Channel_t& channel, tui::MessageBoxIntf_t& box) {
    if (!channel.Protocols().SupportsMapInstallation()) {
        TellAndExit(box, Text("IDS_DXH_44"));
    }
}

void RequirePlaces(const udb::Database_t& maps, const MapRegion_t& region,
                   tui::MessageBoxIntf_t& box) {
    // As many maps as the limit are allowed. With 3 maps and a limit of 2 the user is told to
    // leave out 3 - 2 = 1; the condition keeps the subtraction from going below zero.
    if (const std::size_t count = maps.Maps().size(); count > region.mapLimit) {
        TellAndExit(box, Text("IDS_DXH_81", count - region.mapLimit));
    }
}

// `isWholeDisk` isn't set here: BuildMapImage() does that itself, and SendMaps() leaves it at its
// default.
mic::ImageOptions_t ImageOptionsFor(const ioa::Channel_t& channel, const MapRegion_t& region) {
    mic::ImageOptions_t options;
    options.withElevation = channel.Protocols().SupportsDEM();
    options.sizeLimit = region.mapSpace;
    return options;
}

// Calls `send` with the open file and its size, which a region counts in 32 bits.
template <typename Send>
void SendFile(const win::SmartTempFile_t& image, Send send) {
    bin::ifstream file(image.Path());
    if (!file.isopen()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"the map image can't be opened");
    }
    // Must come before the conversion: a file of 4294967296 bytes would turn into a size of 0.
    if (file.size() > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"no region takes such an image");
    }
    send(file, static_cast<std::uint32_t>(file.size()));
}

// Ends an upload between two packets when the user cancels. An upload asks only its progress.
class CancellableProgress_t : public TransferProgress_t {
public:
    CancellableProgress_t(TransferProgress_t& shown, const thr::CancelRequested_t& cancelRequested)
        : mShown(shown), mCancelRequested(cancelRequested) {}

    using TransferProgress_t::Completed;
    using TransferProgress_t::Phase;
    // Overriding one overload hides the others of the same name; the using-declarations above
    // bring them back.
    void Phase(const thr::TransferPhase_t& phase, std::uint32_t total) override {
        mShown.Phase(phase, total);
    }
    void Completed(std::uint32_t count) override {
        // The packet is shown before the cancel is looked at, since it has already been sent. The
        // exception then leaves through SetRegion().
        mShown.Completed(count);
        thr::ThrowIfCancelled(mCancelRequested);
    }

private:
    TransferProgress_t& mShown;
    const thr::CancelRequested_t& mCancelRequested;
};

void FillRegion(iox::Channel_t& channel, std::uint16_t region, std::uint32_t size,
                bin::istream& data, TransferProgress_t& progress) {
    // From the announcement on, the device may clear the maps that it has.
    thr::ThrowIfCancelled(channel.Link().mCancelRequested);
    // The cancel is that of the link, so it's the one that the caller gave to OverChannel(), and
    // needs no parameter here.
    CancellableProgress_t cancellable(progress, channel.Link().mCancelRequested);
    channel.SetRegion(region, size, data, cancellable);
}

void ReceiveMapList(iox::Channel_t& channel, udb::Database_t& maps, TransferProgress_t& progress) {
    // The total must match the two increments below, or the display wouldn't end at its full
    // length.
    constexpr std::uint32_t cSteps = 2;  // copying it, and reading it
    const win::SmartTempFile_t list(L"kvx", 0);
    progress.Phase(thr::TransferPhase_t::Data, cSteps);
    channel.GetMaps(list.Path(), progress);
    progress.Increment(1);
    // Damage is reported by the result alone. As an exception it ends the operation in the same
    // way as an error of the link.
    if (!ReadKvxFile(list.Path(), maps)) {
        throw glo::Exception_t(__FILE__, __LINE__, L"the device's list of maps is damaged");
    }
    progress.Increment(1);
}

}  // namespace

bool Gps_t::SupportsMapXfer(tui::MessageBoxIntf_t& box) const {
    // A device that the base class rules out isn't asked, so no link is opened for it. For the
    // others the link is closed again before a message waits for the user.
    return Device_t::SupportsMapXfer(box) &&
           IsAvailable(OverChannel(AskForMapRegion), Direction_t::ToDevice, box);
}

std::uint64_t Gps_t::ReceiveMapSpace() const {
    // The status isn't looked at: the space is reported even when the device takes no maps now.
    return OverChannel(AskForMapRegion).mapSpace;
}

// The device is free while the image is built, which can take minutes.
void Gps_t::BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                          const TransferContext_t& context) const {
    // All that the building needs from the device is gathered in this one exchange. The link is
    // closed when it returns.
    mic::ImageOptions_t options =
        OverChannel(context.cancelRequested, [&](ioa::Channel_t& channel) {
            RequireMapInstallation(channel, context.box);
            channel.Link().mTimeout = gcSendTimeout;
            const MapRegion_t region =
                AvailableMapRegion(channel, Direction_t::ToDevice, context.box);
            // Availability comes first, so a user isn't told to leave out maps for a device that
            // takes none.
            RequirePlaces(maps, region, context.box);
            return ImageOptionsFor(channel, region);
        });
    options.isWholeDisk = UseEntireDisk();
    BuildImage(maps, image, DisplayName(), options, context);
}

void Gps_t::SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& /*maps*/,
                         const std::wstring& /*name*/, const TransferContext_t& context) const {
    OverChannel<iox::Channel_t>(context.cancelRequested, [&](iox::Channel_t& channel) {
        channel.Link().mTimeout = gcSendTimeout;
        // The region is asked for again, because the image was built without a link and the
        // device's state may have changed since.
        const MapRegion_t region = AvailableMapRegion(channel, Direction_t::ToDevice, context.box);
        SendFile(image, [&](bin::ifstream& file, std::uint32_t size) {
            TransferMaps(channel, region.mapRegion, size, file, context.progress);
        });
        // Reached only after a complete upload; a cancel or an error leaves the phase as it was.
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    });
}

void Gps_t::ReceiveSupplementalMaps(udb::Database_t& maps, const TransferContext_t& context) const {
    OverChannel<iox::Channel_t>(context.cancelRequested, [&](iox::Channel_t& channel) {
        RequireMapInstallation(channel, context.box);
        // A device without map installation leaves the caller's maps untouched. From here on
        // they're gone, even if the next step ends with glo::ExitThread_t.
        maps.clear();
        AvailableMapRegion(channel, Direction_t::FromDevice, context.box);
        ReceiveMapList(channel, maps, context.progress);
        maps.transaction_complete();
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    });
}

void Gps_t::SendSupplementalMapImage(bin::istream& image, std::uint32_t size,
                                     tui::ProgressDlgIntf_t& dialog, tui::MessageBoxIntf_t& box,
                                     thr::CancelRequested_t& cancelRequested) const {
    const auto send = [&](iox::Channel_t& channel) {
        IOAProgressAdapter_t progress(dialog, Direction_t::ToDevice, DisplayName());
        if (!channel.Protocols().SupportsMapInstallation()) {
            throw glo::ExitThread_t();
        }
        channel.Link().mTimeout = gcSendTimeout;
        const MapRegion_t region = AvailableMapRegion(channel, Direction_t::ToDevice, box);
        // Checked before the region is announced, while the device still has its maps. An image of
        // 500 bytes fits into 500, but not into 499.
        if (region.mapSpace < size) {
            TellAndExit(box, ExcessText(size, region.mapSpace));
        }
        SendRegionData(channel, region.mapRegion, size, image, progress);
        progress.Phase(thr::TransferPhase_t::End, 0);
    };
    // The wrapper encloses OverChannel() and not just the exchange, so a link that can't be opened
    // is told to the user too.
    TellingOfLinkErrors(box, [&] { OverChannel<iox::Channel_t>(cancelRequested, send); });
}

void Gps_t::SendMaps(const udb::Database_t& maps, iox::Channel_t& channel,
                     const TransferContext_t& context) const {
    const MapRegion_t region = AvailableMapRegion(channel, Direction_t::ToDevice, context.box);
    RequirePlaces(maps, region, context.box);
    const win::SmartTempFile_t image(L"img", 0);
    // Unlike in BuildMapImage(), the link stays open during the building, because the channel
    // belongs to the caller's transfer.
    BuildImage(maps, image, DisplayName(), ImageOptionsFor(channel, region), context);
    SendFile(image, [&](bin::ifstream& file, std::uint32_t size) {
        // No end phase follows, since this is one step of a larger transfer.
        SendRegionData(channel, region.mapRegion, size, file, context.progress);
    });
}

void Gps_t::ReceiveMaps(udb::Database_t& maps, iox::Channel_t& channel,
                        const TransferContext_t& context) {
    // A refusal merely skips the maps, so the caller can go on to the user's other data.
    if (IsAvailable(AskForMapRegion(channel), Direction_t::FromDevice, context.box)) {
        ReceiveMapList(channel, maps, context.progress);
    }
}

void Gps_t::TransferMaps(iox::Channel_t& channel, std::uint16_t region, std::uint32_t size,
                         bin::ifstream& image, TransferProgress_t& progress) const {
    // SendMapImage() comes through here, while SendMaps() and SendSupplementalMapImage() use
    // SendRegionData(). An override of one of the two doesn't reach the callers of the other.
    FillRegion(channel, region, size, image, progress);
}

void Gps_t::SendRegionData(iox::Channel_t& channel, std::uint16_t region, std::uint32_t size,
                           bin::istream& data, TransferProgress_t& progress) const {
    FillRegion(channel, region, size, data, progress);
}

}  // namespace dxh
