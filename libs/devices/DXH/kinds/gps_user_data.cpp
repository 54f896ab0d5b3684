// The operations of Gps_t that move the user's data.
#include <utility>

#include "DXH/impl/link_errors.h"
#include "DXH/impl/over_channel.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/transfer/ioa_progress_adapter.h"
#include "DXH/transfer/received_data.h"
#include "DXH/transfer/xfer_types.h"
#include "IOL/exception.h"
#include "IOX/channel.h"

namespace dxh {

namespace {

XferTypes_t TypesThatCanTravel(const XferTypes_t& wanted, const ioa::Protocols_t& protocols) {
    return XferTypes_t::Intersection(
        wanted, {protocols.SupportsMapInstallation(), protocols.SupportsWaypointTransfer(),
                 protocols.SupportsProxWaypointTransfer(), protocols.SupportsRouteTransfer(),
                 protocols.SupportsTrackTransfer()});
}

void PauseUnlessFirst(iox::Channel_t& channel, bool& needsPause) {
    if (std::exchange(needsPause, true)) {
        channel.DelayForUnit();
    }
}

void ThrowIfCancelled(const iox::Channel_t& channel) {
    if (channel.Link().mCancelRequested()) {
        throw glo::Terminate_t(__FILE__, __LINE__);
    }
}

}  // namespace

void Gps_t::SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                         const TransferContext_t& context) const {
    const auto send = [&](iox::Channel_t& channel) {
        const XferTypes_t travelling = TypesThatCanTravel(types, channel.Protocols());
        if (travelling.Any()) {
            channel.Link().mTimeout = gcSendTimeout;
            if (travelling.Maps()) {
                SendMaps(database, channel, context);
            }
            SendUserData(database, travelling, channel, context.progress, travelling.Maps());
        }
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    };
    TellingOfLinkErrors(context.box,
                        [&] { OverChannel<iox::Channel_t>(context.cancelRequested, send); });
}

void Gps_t::ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                            const TransferContext_t& context) const {
    const auto receive = [&](iox::Channel_t& channel) {
        const XferTypes_t travelling = TypesThatCanTravel(types, channel.Protocols());
        if (travelling.Any()) {
            ReceiveUserData(database, travelling, channel, context, false);
            AddDeviceInfoToTracksInDb(database, context.cancelRequested, ModelDescription(),
                                      PartNumber());
        }
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    };
    try {
        TellingOfLinkErrors(context.box,
                            [&] { OverChannel<iox::Channel_t>(context.cancelRequested, receive); });
    } catch (const glo::Terminate_t&) {
        throw glo::ExitThread_t();
    }
}

void Gps_t::ReceiveWaypointCategoryNames(tui::ProgressDlgIntf_t& dialog, tui::MessageBoxIntf_t& box,
                                         thr::CancelRequested_t& cancelRequested) const {
    try {
        OverChannel<iox::Channel_t>(cancelRequested, [&](iox::Channel_t& channel) {
            IOAProgressAdapter_t progress(dialog, XferDirection_t::FromDevice, DisplayName());
            channel.GetWaypointCategoryNames(progress);
            progress.Phase(thr::TransferPhase_t::End, 0);
        });
    } catch (const iol::Abort_t&) {
        throw glo::ExitThread_t();
    } catch (const glo::CommunicationsError_t&) {
        TellAndExit(box, Text("IDS_DXH_94"));
    }
}

void Gps_t::SendUserData(const udb::Database_t& database, const XferTypes_t& types,
                         iox::Channel_t& channel, TransferProgress_t& progress,
                         bool pausesFirst) const {
    bool needsPause = pausesFirst;
    if (types.Waypoints()) {
        PauseUnlessFirst(channel, needsPause);
        channel.SendAllWaypoints(database, progress);
    }
    if (types.Routes()) {
        PauseUnlessFirst(channel, needsPause);
        channel.SendRoutes(database, progress);
    }
    if (types.Tracks()) {
        PauseUnlessFirst(channel, needsPause);
        channel.SendTracks(database, progress);
    }
}

void Gps_t::ReceiveUserData(udb::Database_t& database, const XferTypes_t& types,
                            iox::Channel_t& channel, const TransferContext_t& context,
                            bool pausesFirst) const {
    bool needsPause = pausesFirst;
    if (types.Maps()) {
        PauseUnlessFirst(channel, needsPause);
        ReceiveMaps(database, channel, context);
    }
    ThrowIfCancelled(channel);
    if (types.Waypoints()) {
        PauseUnlessFirst(channel, needsPause);
        channel.GetAllWaypoints(database, context.progress);
    }
    ThrowIfCancelled(channel);
    if (types.Routes()) {
        PauseUnlessFirst(channel, needsPause);
        channel.GetRoutes(database, context.progress);
        GiveRoutesCurrentProfile(database);
    }
    ThrowIfCancelled(channel);
    if (types.Tracks()) {
        PauseUnlessFirst(channel, needsPause);
        channel.GetTracks(database, context.progress);
    }
}

}  // namespace dxh
