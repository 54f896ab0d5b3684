// The operations of Gps_t that move the user's data.
#include <functional>
#include <utility>

#include "DXH/exception.h"
#include "DXH/impl/over_channel.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/transfer/ioa_progress_adapter.h"
#include "DXH/transfer/received_data.h"
#include "DXH/transfer/xfer_types.h"
#include "IOL/exception.h"
#include "IOX/channel.h"
#include "IOX/exception.h"
#include "IOX/records/texts.h"

namespace dxh {

namespace {

// A unit may stop to write its memory.
constexpr win::Duration_t cSendTimeout = 15000;

XferTypes_t TypesThatCanTravel(const XferTypes_t& wanted, const ioa::Protocols_t& protocols) {
    return XferTypes_t::Intersection(
        wanted, {protocols.SupportsMapInstallation(), protocols.SupportsWaypointTransfer(),
                 protocols.SupportsProxWaypointTransfer(), protocols.SupportsRouteTransfer(),
                 protocols.SupportsTrackTransfer()});
}

void RefuseMaps(const XferTypes_t& types) {
    if (types.Maps()) {
        throw Exception_t(__FILE__, __LINE__, L"Maps can't travel over the link yet");
    }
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

std::wstring MessageFor(const iol::Abort_t& error) {
    switch (error.Cause()) {
        case iol::Abort_t::Cause_t::ByDevice:
            return Text("IDS_DXH_89");
        case iol::Abort_t::Cause_t::Refused:
            return Text("IDS_DXH_90");
        default:
            throw base::except::OutOfRange_t(__FILE__, __LINE__, L"cause of an abort");
    }
}

std::wstring MessageFor(const iox::InvalidUserData_t& error) {
    using enum iox::InvalidUserData_t::DataType_t;
    const std::wstring name = iox::TextFromUnit(error.Name());
    switch (error.DataType()) {
        case Waypoint:
            return Text("IDS_DXH_126", name);
        case Route:
            return Text("IDS_DXH_127", name);
        case Track:
            return Text("IDS_DXH_128", name);
        default:
            return Text("IDS_DXH_129");
    }
}

// The link is closed by the time the user is told.
void TellingOfErrors(tui::MessageBoxIntf_t& box, const std::function<void()>& transfer) {
    try {
        transfer();
    } catch (const iol::Abort_t& error) {
        TellAndExit(box, MessageFor(error));
    } catch (const glo::CommunicationsError_t&) {
        TellAndExit(box, Text("IDS_DXH_94"));
    } catch (const iox::SendLimitExceeded_t& error) {
        TellAndExit(box, error.Message());
    } catch (const iox::InvalidUserData_t& error) {
        TellAndExit(box, MessageFor(error));
    }
}

}  // namespace

void Gps_t::SendDatabase(const udb::Database_t& database, const XferTypes_t& types,
                         const TransferContext_t& context) const {
    const auto send = [&](iox::Channel_t& channel) {
        const XferTypes_t travelling = TypesThatCanTravel(types, channel.Protocols());
        RefuseMaps(travelling);
        if (travelling.Any()) {
            channel.Link().mTimeout = cSendTimeout;
            SendUserData(database, travelling, channel, context.progress, false);
        }
        context.progress.Phase(thr::TransferPhase_t::End, 0);
    };
    TellingOfErrors(context.box,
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
        TellingOfErrors(context.box,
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
    RefuseMaps(types);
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
