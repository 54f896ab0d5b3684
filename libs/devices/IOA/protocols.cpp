#include "IOA/protocols.h"

#include <algorithm>
#include <map>

#include "IOA/exception.h"

namespace ioa {

namespace {

using DataTypes_t = Protocols_t::DataTypes_t;

constexpr Protocol_t A(unsigned short number) {
    return {'A', number};
}

constexpr Protocol_t D(unsigned short number) {
    return {'D', number};
}

// The known layouts of a transfer's records, in the order in which units list them.
const std::vector<DataTypes_t>& LayoutsOf(const Protocol_t& transfer) {
    static const auto& layouts = *[] {
        const DataTypes_t waypoints{100, 101, 102, 103, 104, 105, 106, 107, 108,
                                    109, 110, 150, 151, 152, 154, 155, 400, 403};
        const DataTypes_t routeHeaders{200, 201, 202};
        const DataTypes_t trackHeaders{310, 311, 312};
        const DataTypes_t trackPoints{300, 301, 302, 303, 304};
        return new std::map<Protocol_t, std::vector<DataTypes_t>>{
            {A(100), {waypoints}},
            {A(101), {{120}}},
            {A(200), {routeHeaders, waypoints}},
            {A(201), {routeHeaders, waypoints, {210}}},
            {A(300), {trackPoints}},
            {A(301), {trackHeaders, trackPoints}},
            {A(302), {trackHeaders, trackPoints}},
            {A(400), {waypoints}},
        };
    }();
    return layouts.at(transfer);
}

}  // namespace

Protocols_t::Entries_t::const_iterator Protocols_t::find(const Protocol_t& protocol) const {
    return std::find(entries.begin(), entries.end(), protocol);
}

bool Protocols_t::Contains(const Protocol_t& protocol,
                           const std::vector<DataTypes_t>& dataTypes) const {
    auto entry = find(protocol);
    if (entry == entries.end()) {
        return false;
    }
    for (const DataTypes_t& allowed : dataTypes) {
        ++entry;
        if (entry == entries.end() || entry->tag != 'D') {
            throw Exception_t(__FILE__, __LINE__);
        }
        if (!allowed.contains(entry->number)) {
            return false;
        }
    }
    return true;
}

bool Protocols_t::SupportsPCP() const {
    return Contains(A(1));
}

bool Protocols_t::SupportsCommands() const {
    return Contains(A(10));
}

bool Protocols_t::SupportsTransfer(const Protocol_t& transfer) const {
    return Contains(transfer, LayoutsOf(transfer));
}

bool Protocols_t::SupportsWaypointTransfer() const {
    return SupportsTransfer(A(100));
}

bool Protocols_t::SupportsProxWaypointTransfer() const {
    return SupportsTransfer(A(400));
}

bool Protocols_t::SupportsRouteTransfer() const {
    return SupportsTransfer(A(200)) || SupportsTransfer(A(201));
}

bool Protocols_t::SupportsTrackTransfer() const {
    return SupportsTrackSend() || SupportsTransfer(A(302));
}

bool Protocols_t::SupportsTrackSend() const {
    return SupportsTransfer(A(300)) || SupportsTransfer(A(301));
}

bool Protocols_t::SupportsTimeTransfer() const {
    return Contains(A(600));
}

bool Protocols_t::SupportsNaming() const {
    return Contains(A(601));
}

bool Protocols_t::SupportsFlightTransfer() const {
    return Contains(A(650)) && Contains(D(650));
}

bool Protocols_t::SupportsPVT() const {
    return Contains(A(800));
}

bool Protocols_t::SupportsSV() const {
    return Contains(A(801));
}

bool Protocols_t::SupportsMapInstallation() const {
    return Contains(A(900));
}

bool Protocols_t::SupportsAVDInfo() const {
    return Contains(A(901), {{901, 902}});
}

bool Protocols_t::SupportsTawsInfo() const {
    return Contains(A(901), {{902}});
}

bool Protocols_t::SupportsIDReporting() const {
    return Contains(A(903));
}

bool Protocols_t::SupportsAutoRouting() const {
    return Contains(A(904));
}

bool Protocols_t::SupportsFitnessHistoryTransfer() const {
    return Supports201FitnessHistoryTransfer() || Supports301FitnessHistoryTransfer() ||
           Supports305FitnessHistoryTransfer() || Supports405FitnessHistoryTransfer();
}

bool Protocols_t::Supports201FitnessHistoryTransfer() const {
    return Contains(A(906), {{906}}) && Contains(A(302), {{311}, {301}});
}

bool Protocols_t::Supports301FitnessHistoryTransfer() const {
    return Contains(A(1000), {{1000, 1010}}) && Contains(A(906), {{1001}}) &&
           Contains(A(302), {{311}, {303}});
}

bool Protocols_t::Supports305FitnessHistoryTransfer() const {
    return Contains(A(1000), {{1009}}) && Contains(A(906), {{1011, 1015}}) &&
           Contains(A(302), {{311}, {304}});
}

bool Protocols_t::Supports405FitnessHistoryTransfer() const {
    return Contains(A(1000), {{1009}}) && Contains(A(906), {{1011, 1015}}) &&
           Contains(A(302), {{311}, {1018}});
}

bool Protocols_t::SupportsImageTransfer() const {
    return Contains(A(907), {{907, 908, 909, 910}});
}

bool Protocols_t::SupportsRegionSizeQuery() const {
    return Contains(A(908));
}

bool Protocols_t::SupportsRegionChecksums() const {
    return Contains(A(912), {{912}});
}

bool Protocols_t::SupportsDEM() const {
    return Contains(A(914));
}

bool Protocols_t::SupportsCompressedMaps() const {
    return Contains(A(916));
}

bool Protocols_t::SupportsCustomPoiTransfer() const {
    return Contains(A(917), {{917}});
}

bool Protocols_t::SupportsProductInventory() const {
    return Contains(A(918)) && Contains(D(918));
}

bool Protocols_t::SupportsInitFix() const {
    return Contains(A(921));
}

bool Protocols_t::SupportsWorkoutTransfer() const {
    return Contains(A(1002), {{1002, 1008}}) && Contains(A(1003), {{1003}}) &&
           Contains(A(1005), {{1005}});
}

bool Protocols_t::SupportsWorkoutSend() const {
    return Contains(A(1017), {{1002, 1008}}) && Contains(A(1003), {{1003}}) &&
           Contains(A(1005), {{1005}});
}

bool Protocols_t::SupportsUserProfileTransfer() const {
    return Supports305UserProfileTransfer();
}

bool Protocols_t::Supports305UserProfileTransfer() const {
    return Contains(A(1004), {{1004}});
}

bool Protocols_t::SupportsUserProfileSend() const {
    return Supports405UserProfileSend();
}

bool Protocols_t::Supports405UserProfileSend() const {
    return Contains(A(1016), {{1016}});
}

bool Protocols_t::SupportsFitnessCourseTransfer() const {
    return Supports305FitnessCourseTransfer();
}

bool Protocols_t::Supports305FitnessCourseTransfer() const {
    return Contains(A(1006), {{1006}}) && Contains(A(1007), {{1007}}) &&
           Contains(A(302), {{311}, {304}}) && Contains(A(1008), {{1012}});
}

bool Protocols_t::SupportsFitnessCourseSend() const {
    return Supports405FitnessCourseSend();
}

bool Protocols_t::Supports405FitnessCourseSend() const {
    return Contains(A(1018), {{1006}}) && Contains(A(1007), {{1007}}) &&
           Contains(A(302), {{311}, {1018}}) && Contains(A(1008), {{1012}});
}

bool Protocols_t::SupportsCalorieBurnDataTransfer() const {
    return Contains(A(1013), {{1014}});
}

bool Protocols_t::SupportsSendingNmea() const {
    return Contains(A(1010));
}

bool Protocols_t::SupportsReceivingNmea() const {
    return Contains(A(1011));
}

bool Protocols_t::SupportsDeviceDisconnectTimeout() const {
    return Contains(A(1015));
}

bool Protocols_t::SupportsSendActivityGoals() const {
    return Contains(A(1014)) && Contains(D(1017));
}

bool Protocols_t::SupportsBaseStationMode() const {
    return Contains(A(1100));
}

// A list may be cut off anywhere; what is whole counts.
void Protocols_t::Read(iol::FrameStream_t& in) {
    constexpr std::uint64_t cEntrySize = 3;
    while (in.RemainingSize() >= cEntrySize) {
        Protocol_t entry;
        in >> entry.tag >> entry.number;
        entries.push_back(entry);
    }
}

void Protocols_t::Write(iol::FrameStream_t& out) const {
    for (const Protocol_t& entry : entries) {
        out << entry.tag << entry.number;
    }
}

}  // namespace ioa
