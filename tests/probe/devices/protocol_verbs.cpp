// What units speak, and what some of their packets hold.
#include "GEO/position.h"
#include "IOA/candidates.h"
#include "IOA/pvt_data.h"
#include "IOA/region_packets.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using ioa::Protocols_t;

// The pointer is to a const member of Protocols_t without arguments, so one table can stand for
// all the questions.
struct Query_t {
    const char* name;
    bool (Protocols_t::*ask)() const;
};

// One word gives both the text to look up and the method: QUERY(PVT) becomes "PVT" and
// &Protocols_t::SupportsPVT. Names that begin with a digit work too, because the word is joined to
// "Supports" before it has to be an identifier.
#define QUERY(NAME) \
    { #NAME, &Protocols_t::Supports##NAME }
// A query can be asked only if it has a row here, so a new Supports method needs one.
constexpr Query_t cQueries[] = {
    QUERY(PCP),
    QUERY(Commands),
    QUERY(WaypointTransfer),
    QUERY(ProxWaypointTransfer),
    QUERY(RouteTransfer),
    QUERY(TrackTransfer),
    QUERY(TimeTransfer),
    QUERY(Naming),
    QUERY(FlightTransfer),
    QUERY(PVT),
    QUERY(SV),
    QUERY(MapInstallation),
    QUERY(AVDInfo),
    QUERY(TawsInfo),
    QUERY(IDReporting),
    QUERY(AutoRouting),
    QUERY(FitnessHistoryTransfer),
    QUERY(201FitnessHistoryTransfer),
    QUERY(301FitnessHistoryTransfer),
    QUERY(305FitnessHistoryTransfer),
    QUERY(405FitnessHistoryTransfer),
    QUERY(ImageTransfer),
    QUERY(RegionSizeQuery),
    QUERY(RegionChecksums),
    QUERY(DEM),
    QUERY(CompressedMaps),
    QUERY(CustomPoiTransfer),
    QUERY(ProductInventory),
    QUERY(InitFix),
    QUERY(WorkoutTransfer),
    QUERY(WorkoutSend),
    QUERY(UserProfileTransfer),
    QUERY(305UserProfileTransfer),
    QUERY(UserProfileSend),
    QUERY(405UserProfileSend),
    QUERY(FitnessCourseTransfer),
    QUERY(305FitnessCourseTransfer),
    QUERY(FitnessCourseSend),
    QUERY(405FitnessCourseSend),
    QUERY(CalorieBurnDataTransfer),
    QUERY(SendingNmea),
    QUERY(ReceivingNmea),
    QUERY(DeviceDisconnectTimeout),
    QUERY(SendActivityGoals),
    QUERY(BaseStationMode),
};
#undef QUERY

void ProtocolHas(const Arguments_t& arguments, Answer_t& answer) {
    // The row is looked up first, so an unknown query is dealt with before the list is read.
    const Query_t& query = RowOf(cQueries, arguments[1]);
    // The inner parentheses are needed, because a call binds more tightly than ".*". The protocols
    // are a temporary that lives until the whole expression is done.
    answer.Line(TruthWord((ProtocolsOf(arguments[0]).*query.ask)()));
}

void ProtocolCandidates(const Arguments_t& arguments, Answer_t& answer) {
    ioa::ProductData_t product;
    product.productId = NumberOf<unsigned short>(arguments[0]);
    // VersionOf takes both forms, so "3.05" and "305" give 305 here. The cast narrows its int to
    // the short that is assigned.
    product.softwareVersion = static_cast<short>(VersionOf(arguments[1]));
    Protocols_t protocols;
    // The list starts empty and this call fills it from product and version. If nothing is added,
    // the answer is "none".
    ioa::SynthesizeMissingPcp(product, protocols);
    answer.Line(ProtocolsWord(protocols));
}

void PacketChecksum(const Arguments_t& arguments, Answer_t& answer) {
    const ioa::RgnChecksumRqst_t request(NumberOf<unsigned short>(arguments[0]),
                                         NumberOf<std::uint64_t>(arguments[1]));
    // A copy of its own, so the bytes outlast the temporary frame until the line is written.
    const std::vector<char> data = request.ProduceFrame().Bytes();
    answer.Line(BytesWord(data.data(), data.size()));
}

void PacketPosition(const Arguments_t& arguments, Answer_t& answer) {
    const Bytes_t bytes = BytesOf(arguments[0]);
    // Made with zeros and then filled from the frame. The frame gets the packet's own id, so only
    // the bytes given as argument decide the result.
    ioa::PvtData_t packet(0, 0);
    packet.AcceptFrame(
        iol::Frame_t(packet.Id(), bytes.data(), static_cast<std::uint32_t>(bytes.size())));
    // Time, position and altitude are read only with a fix; without one a single "none" stands for
    // all three.
    if (packet.HasFix()) {
        answer.Line(TimeWord(packet.Time()), PositionWord(packet.Position()),
                    NumberWord(packet.Alt()));
    } else {
        answer.Line("none");
    }
}

// The names here are what a caller types, and the order of the arguments must match the indexes in
// the functions above.
constexpr Verb_t cVerbs[] = {
    {"protocol has", "LIST QUERY", "true or false; QUERY as in SupportsQUERY", ProtocolHas},
    {"protocol candidates", "PRODUCT VERSION", "list taken for a unit that sends none",
     ProtocolCandidates},
    {"packet checksum", "REGION SIZE", "the request's data", PacketChecksum},
    {"packet position", "BYTES", "time, position, altitude; none without a fix", PacketPosition},
};

}  // namespace

std::span<const Verb_t> ProtocolVerbs() {
    return cVerbs;
}

}  // namespace probe
