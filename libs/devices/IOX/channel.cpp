/*
 * Does what the transfers of waypoints, categories, routes and tracks have in common, and fetches
 * the unit's list of maps. Receive() sends a command, reads the announced count, hands each record
 * to the caller's function and ends on the closing packet. Send() puts a count before the caller's
 * records and a closing packet behind them. Both take their phase from cKinds and run inside
 * AbortingOnCancel(). Record layouts are looked up in the unit's protocol list, where the data
 * types stand right behind their transfer.
 */
#include "IOX/channel.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "BIN/fstream.h"
#include "BIN/record.h"
#include "IOA/exception.h"
#include "IOX/exception.h"
#include "IOX/impl/text.h"
#include "IOX/impl/timeouts.h"
#include "IOX/protocols.h"
#include "IOX/records/type_factory.h"
#include "IOX/records/waypoint.h"
#include "UDB/waypoints/category_names.h"

namespace iox {

namespace {

using ioa::Command_t;
using Phase_t = thr::TransferPhase_t;

constexpr wchar_t cMapListFile[] = L"KORVENDA.KVX";

struct Kind_t {
    Command_t command;
    Phase_t phase;
    const char* limitTextKey;  // tells the user that there are too many
    // Of more records the rest is passed over.
    std::uint32_t mostTaken = std::numeric_limits<std::uint32_t>::max();
};

constexpr Kind_t cKinds[] = {
    {Command_t::WaypointCategories, Phase_t::WaypointCategories, "IDS_UDB_494",
     udb::WaypointCategoryNames_t::gcCount},
    {Command_t::Waypoints, Phase_t::Waypoints, "IDS_UDB_494"},
    {Command_t::ProximityWaypoints, Phase_t::ProximityWaypoints, "IDS_UDB_495"},
    {Command_t::Routes, Phase_t::Routes, "IDS_UDB_496"},
    {Command_t::Tracks, Phase_t::Tracks, "IDS_UDB_497"},
};

// The result of the search is not checked, so the command must have a row in cKinds.
const Kind_t& KindOf(Command_t command) {
    return *std::ranges::find(cKinds, command, &Kind_t::command);
}

}  // namespace

void Channel_t::GetMaps(const std::wstring& path, TransferProgress_t& progress) {
    using Error_t = ioa::QftpError_t::ErrorType_t;
    try {
        QftpRead({.path = cMapListFile}, path);
    } catch (const ioa::QftpSilence_t&) {
        // Silence counts as success only if the file that was written holds whole records and the
        // unit still answers.
        if (!HasSentWholeList(path)) {
            throw;
        }
    } catch (const ioa::QftpTransferError_t& error) {
        if (Error_t{error.Type()} != Error_t::CannotRead) {
            throw;
        }
        // The total is read and set as completed under one lock, so that it can't change in
        // between.
        const win::SmartCriticalSection_t lock(progress.Lock());
        progress.Completed(progress.Total());
    } catch (const iol::Abort_t&) {
        SendPacket(ioa::QftpError_t(Error_t::Abandoned));
        throw;
    }
}

// A list that fills its last packet ends in silence. So does one whose unit is busy or unplugged:
// the first would go on with the list before it answers something else.
bool Channel_t::HasSentWholeList(const std::wstring& path) {
    // Reads the copied file back record by record. A list that was cut off within a record fails
    // the stream, and the unit is then not asked at all.
    bin::ifstream list(path);
    while (!list.fail() && list.RemainingSize() > 0) {
        bin::oldrecord_t record('\0');
        list >> record;
    }
    if (list.fail()) {
        return false;
    }
    ioa::QftpData_t more;
    return AnswersBefore(more);
}

// The layout of the transfer's first, second or third kind of record.
ioa::Protocol_t Channel_t::DataType(const ioa::Protocol_t& transfer, std::size_t index) const {
    // With A100 followed by D108 and then another A entry, index 0 gives D108 and index 1 throws.
    // The transfer itself must be in the list.
    auto entry = Protocols().find(transfer);
    base::Assert(entry != Protocols().entries.end());
    for (std::size_t i = 0; i <= index; ++i) {
        if (++entry == Protocols().entries.end() || entry->tag != 'D') {
            throw ioa::Exception_t(__FILE__, __LINE__);
        }
    }
    return *entry;
}

std::unique_ptr<Waypoint_t> Channel_t::MakeWaypointType(const ioa::Protocol_t& transfer,
                                                        std::size_t index) const {
    return MakeWaypoint(transfer, DataType(transfer, index), Protocols());
}

bool Channel_t::TellsAlarms(const Waypoint_t& record) const {
    return record.IsMapLayout() && !Protocols().Contains(gcA400);
}

void Channel_t::Receive(
    Command_t command, TransferProgress_t& progress, Packets_t expected,
    const std::function<void(const iol::Packet_t* record, Packets_t& expected)>& take,
    const std::function<void()>& finish) {
    const Kind_t& kind = KindOf(command);
    AbortingOnCancel([&] {
        SendCommand(command);
        // Capped, so that the closing packet is awaited as soon as the last record that is taken
        // has come.
        const std::uint32_t announced = std::min<std::uint32_t>(GetRecordCount(), kind.mostTaken);
        progress.Phase(kind.phase, announced);
        ioa::XferCmplt_t end;
        std::uint32_t count = 0;
        // With 3 announced, the first three waits accept records only, and from the fourth on the
        // closing packet too. Once mostTaken is reached, only the closing packet is awaited. The
        // expected kinds are captured by reference, so a change made by take holds from the next
        // wait.
        const auto next = [&] {
            Packets_t awaited = count < kind.mostTaken ? expected : Packets_t();
            if (count >= announced) {
                awaited.push_back(&end);
            }
            return GetAnyOf(awaited);
        };
        try {
            for (const iol::Packet_t* record; (record = next()) != &end; ++count) {
                if (count >= announced) {
                    if (Link().mCancelRequested()) {  // a faulty unit may never come to an end
                        throw glo::Terminate_t(__FILE__, __LINE__);
                    }
                    // The unit sends more than it announced, so the total grows along with the
                    // count.
                    progress.Total(count + 1);
                }
                take(record, expected);
                progress.Increment(1);
            }
        } catch (const glo::Timeout_t&) {
            // What has arrived is complete as far as the unit announced it, so it is finished
            // before the timeout goes on to the caller.
            if (count >= announced) {
                finish();
            }
            throw;
        }
        // Outside the try block, so that a timeout thrown in here can't run it a second time.
        finish();
        // The closing packet must name the command that it ends. A mismatch is reported only after
        // finish() has run.
        if (end.value != static_cast<unsigned short>(command)) {
            throw ioa::Exception_t(__FILE__, __LINE__);
        }
    });
}

void Channel_t::Send(Command_t command, std::size_t count, TransferProgress_t& progress,
                     const std::function<void()>& send) {
    if (count == 0) {
        return;
    }
    const Kind_t& kind = KindOf(command);
    AbortingOnCancel([&] {
        progress.Phase(kind.phase, static_cast<std::uint32_t>(count));
        SendRecordCount(count, kind.limitTextKey);
        send();
        // The closing packet follows the last point of a route, so it gets the long timeout as
        // well.
        Link().SendPacket(ioa::XferCmplt_t(static_cast<unsigned short>(command)),
                          command == Command_t::Routes ? gcRouteTimeout : Link().mTimeout);
    });
}

void Channel_t::SendRecordCount(std::size_t count, const char* limitTextKey) {
    // The count travels as an unsigned short: 65535 still fits, 65536 throws before any count or
    // record is sent.
    if (!std::in_range<unsigned short>(count)) {
        throw SendLimitExceeded_t(__FILE__, __LINE__, Text(limitTextKey));
    }
    SendPacket(ioa::RecordCount_t(static_cast<unsigned short>(count)));
}

void Channel_t::AbortingOnCancel(const std::function<void()>& transfer) {
    try {
        transfer();
    } catch (const glo::Terminate_t&) {
        AbortTransfer();
        throw;
    }
}

const iol::Packet_t* Channel_t::GetAnyOf(const Packets_t& packets) {
    return *Link().GetPacket(packets, Link().mTimeout);
}

}  // namespace iox
