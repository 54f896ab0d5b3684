#pragma once

#include <compare>
#include <set>
#include <vector>

#include "IOL/packet.h"

namespace ioa {

// One protocol or data type that a unit supports: "A100" is the transfer of waypoints, "D110" a
// layout of records.
struct Protocol_t {
    char tag = '\0';  // P, L, A or D
    unsigned short number = 0;
    auto operator<=>(const Protocol_t&) const = default;
};

// The protocol list that a unit sends when a channel opens. Each A entry is followed by the D
// entries for its kinds of records, in their order.
class Protocols_t : public iol::Packet_t {
public:
    using Entries_t = std::vector<Protocol_t>;
    using DataTypes_t = std::set<unsigned short>;

    Protocols_t() : Packet_t(253) {}

    Entries_t entries;

    Entries_t::const_iterator find(const Protocol_t& protocol) const;

    // Whether the entry is there, with data types of these sets right behind it. Only the first one
    // of equal entries counts. Throws Exception_t for a list that ends too early.
    bool Contains(const Protocol_t& protocol, const std::vector<DataTypes_t>& dataTypes = {}) const;

    bool SupportsPCP() const;
    bool SupportsCommands() const;
    // Whether a transfer of user data (A100 to A400) is there, with layouts that IOX knows.
    bool SupportsTransfer(const Protocol_t& transfer) const;
    bool SupportsWaypointTransfer() const;
    bool SupportsProxWaypointTransfer() const;
    bool SupportsRouteTransfer() const;
    bool SupportsTrackTransfer() const;
    bool SupportsTrackSend() const;  // units with A302 give tracks, and take none
    bool SupportsTimeTransfer() const;
    bool SupportsNaming() const;
    bool SupportsFlightTransfer() const;
    bool SupportsPVT() const;
    bool SupportsSV() const;
    bool SupportsMapInstallation() const;
    bool SupportsAVDInfo() const;
    bool SupportsTawsInfo() const;
    bool SupportsIDReporting() const;
    bool SupportsAutoRouting() const;
    bool SupportsFitnessHistoryTransfer() const;
    bool Supports201FitnessHistoryTransfer() const;
    bool Supports301FitnessHistoryTransfer() const;
    bool Supports305FitnessHistoryTransfer() const;
    bool Supports405FitnessHistoryTransfer() const;
    bool SupportsImageTransfer() const;
    bool SupportsRegionSizeQuery() const;
    bool SupportsRegionChecksums() const;
    bool SupportsDEM() const;
    bool SupportsCompressedMaps() const;
    bool SupportsCustomPoiTransfer() const;
    bool SupportsProductInventory() const;
    bool SupportsInitFix() const;
    bool SupportsWorkoutTransfer() const;
    bool SupportsWorkoutSend() const;
    bool SupportsUserProfileTransfer() const;
    bool Supports305UserProfileTransfer() const;
    bool SupportsUserProfileSend() const;
    bool Supports405UserProfileSend() const;
    bool SupportsFitnessCourseTransfer() const;
    bool Supports305FitnessCourseTransfer() const;
    bool SupportsFitnessCourseSend() const;
    bool Supports405FitnessCourseSend() const;
    bool SupportsCalorieBurnDataTransfer() const;
    bool SupportsSendingNmea() const;
    bool SupportsReceivingNmea() const;
    bool SupportsDeviceDisconnectTimeout() const;
    bool SupportsSendActivityGoals() const;
    bool SupportsBaseStationMode() const;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

}  // namespace ioa
