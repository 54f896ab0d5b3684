// The operations of Gps_t that move the user's data.
#include <utility>

#include "DXH/impl/link_errors.h"
#include "DXH/impl/over_channel.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/transfer/ioa_progress_adapter.h"
#include "DXH/transfer/left_out.h"
#include "DXH/transfer/received_data.h"
#include "DXH/transfer/xfer_types.h"
#include "IOL/exception.h"
#include "IOX/channel.h"

namespace dxh {

namespace {

// Of the wanted types, those that the device exchanges in that direction.
XferTypes_t TypesThatCanTravel(const XferTypes_t& wanted, const ioa::Protocols_t& protocols,
                               XferDirection_t direction) {
    // Starts with nothing allowed, so a unit without commands can end up with maps at most.
    XferTypes_t exchanged(false);
    if (protocols.SupportsCommands()) {
        const bool hasAlarms = protocols.SupportsProxWaypointTransfer();
        // The flags stand for maps, waypoints, proximity alarms, routes and tracks. Alarms have no
        // step of their own in SendUserData and ReceiveUserData, so a unit that exchanges only
        // alarms must still get the waypoint flag, or that step would be skipped.
        exchanged = {false, protocols.SupportsWaypointTransfer() || hasAlarms, hasAlarms,
                     protocols.SupportsRouteTransfer(),
                     direction == XferDirection_t::ToDevice ? protocols.SupportsTrackSend()
                                                            : protocols.SupportsTrackTransfer()};
    }
    exchanged.Maps(protocols.SupportsMapInstallation());
    return XferTypes_t::Intersection(wanted, exchanged);
}

// It is no success when all that there was has been left out.
void TellOfLeftOut(const std::wstring& text, bool isAll, tui::MessageBoxIntf_t& box) {
    // This check has to come first: isAll can also be true when there was nothing to leave out,
    // and then nobody is to be told.
    if (text.empty()) {
        return;
    }
    if (isAll) {
        TellAndExit(box, text);
    }
    box.Ask(text, tui::gcWarning);
}

// The exchange returns the old flag and leaves it true. With false at the start, the first call
// goes straight on and each later one waits; with true, the first one waits as well.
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
    // Measured by what the database holds, not only by what was asked for. With all types asked,
    // waypoints alone in the database and a unit that takes only routes, wanted and travelling
    // share nothing, so isAll becomes true although routes could travel.
    const XferTypes_t wanted = XferTypes_t::Intersection(types, XferTypes_t(database));
    std::wstring leftOut;
    bool isAll = false;
    const auto send = [&](iox::Channel_t& channel) {
        const XferTypes_t travelling =
            TypesThatCanTravel(types, channel.Protocols(), XferDirection_t::ToDevice);
        if (travelling.Any()) {
            channel.Link().mTimeout = gcSendTimeout;
            if (travelling.Maps()) {
                SendMaps(database, channel, context);
            }
            // Maps that were just sent have used the channel already, so the first kind after them
            // needs a pause too.
            SendUserData(database, travelling, channel, context.progress, travelling.Maps());
        }
        // Worked out while the channel is there to be asked, but told only after OverChannel has
        // returned.
        leftOut = LeftOutOfSending(database, types, channel);
        isAll = XferTypes_t::Intersection(wanted, travelling).None();
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    };
    TellingOfLinkErrors(context.box,
                        [&] { OverChannel<iox::Channel_t>(context.cancelRequested, send); });
    TellOfLeftOut(leftOut, isAll, context.box);
}

void Gps_t::ReceiveDatabase(udb::Database_t& database, const XferTypes_t& types,
                            const TransferContext_t& context) const {
    std::wstring leftOut;
    bool isAll = false;
    const auto receive = [&](iox::Channel_t& channel) {
        const XferTypes_t travelling =
            TypesThatCanTravel(types, channel.Protocols(), XferDirection_t::FromDevice);
        if (travelling.Any()) {
            // Nothing is sent before this call, as ReceiveUserData fetches the maps itself, so its
            // first kind needs no pause.
            ReceiveUserData(database, travelling, channel, context, false);
            AddDeviceInfoToTracksInDb(database, context.cancelRequested, ModelDescription(),
                                      PartNumber());
        }
        leftOut = LeftOutOfReceiving(types, channel);
        isAll = travelling.None();
        context.progress.Phase(thr::TransferPhase_t::End, 0);
        channel.SaveWaypointCategoryNames();  // a reception that fails changes no setting
    };
    // A cancelled reception leaves as ExitThread_t. SendDatabase has no such step and lets
    // Terminate_t through to its caller, so callers of the two must expect different exceptions.
    try {
        TellingOfLinkErrors(context.box,
                            [&] { OverChannel<iox::Channel_t>(context.cancelRequested, receive); });
    } catch (const glo::Terminate_t&) {
        throw glo::ExitThread_t();
    }
    TellOfLeftOut(leftOut, isAll, context.box);
}

// Handles link errors itself instead of through TellingOfLinkErrors: an abort ends the thread
// without a message, while a communication error is told first.
void Gps_t::ReceiveWaypointCategoryNames(tui::ProgressDlgIntf_t& dialog, tui::MessageBoxIntf_t& box,
                                         thr::CancelRequested_t& cancelRequested) const {
    std::wstring leftOut;
    try {
        OverChannel<iox::Channel_t>(cancelRequested, [&](iox::Channel_t& channel) {
            IOAProgressAdapter_t progress(dialog, XferDirection_t::FromDevice, DisplayName());
            leftOut = CategoriesLeftOut(channel);
            if (leftOut.empty()) {
                channel.GetWaypointCategoryNames(progress);
            }
            progress.Phase(thr::TransferPhase_t::End, 0);
        });
    } catch (const iol::Abort_t&) {
        throw glo::ExitThread_t();
    } catch (const glo::CommunicationsError_t&) {
        TellAndExit(box, Text("IDS_DXH_94"));
    }
    // The names are all that was asked for, so if they are left out nothing has arrived, and the
    // message ends the thread.
    TellOfLeftOut(leftOut, true, box);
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

// Fetches the kinds in a fixed order and looks for a cancel between them, so a cancel during the
// routes keeps the tracks from being requested. Kinds already received stay in the database.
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
        // Gets the whole database, so routes that were there before the reception are included.
        GiveRoutesCurrentProfile(database);
    }
    ThrowIfCancelled(channel);
    if (types.Tracks()) {
        PauseUnlessFirst(channel, needsPause);
        channel.GetTracks(database, context.progress);
    }
}

}  // namespace dxh
