// A record of a format-1 adjacency list:
//
//     u16  bits 0-2: level; 3-4: high bits of the length; 5: it is curved; 6: direction;
//          7: a link index follows; 8-13: high bits of the target; 14: that is external; 15: last
//      u8  low bits of the target's distance from the node; or the external node's index, if the
//          six bits are all set
//      u8  link index; the first record has one anyway, and its bit 7 halves the headings' width
//          the length: a byte, or with bits 3 to 5 all set the long form
//          the heading, unless the record continues the one before
//          the curve, and optional data
#include "UNT/road/config/config.h"
#include "UNT/road/graph/adjacency_request.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

constexpr unsigned cLevelBits = 3;
constexpr unsigned cLengthAt = 3, cCurvedBit = 5, cDirectionBit = 6, cNewLinkBit = 7;
constexpr unsigned cTargetAt = 8, cTargetBits = 6, cExternalBit = 14, cLastBit = 15;

constexpr unsigned cSemicirclesShift = 8;  // of a unit of length

// The block's link table begins with the links of three types. Their counts lie in bytes that the
// header has to spare.
std::uint8_t LinkType(const MDB_rte_node_block_type& block, std::uint8_t linkIndex) {
    const unsigned roundabouts = Bits(block.posn.lon, 0, 8);
    const unsigned unpaved = roundabouts + Bits(block.posn.lat, 0, 8);
    const unsigned ferries = unpaved + block.frmt1_attr;
    return linkIndex < roundabouts ? link_type::gcRoundabout
           : linkIndex < unpaved   ? link_type::gcUnpaved
           : linkIndex < ferries   ? link_type::gcFerry
                                   : 0;
}

// Gives each record as an adjacency that lacks what its link's record says.
class ListReader_t {
public:
    ListReader_t(const MDB_rte_adj_wa_type& request, FilePos_t pos)
        : mRequest(request), mNod(request.map.nod_wa), mPos(pos) {}

    Status_t Next(MDB_adj_node_info_type& adj);

    bool IsAtEnd() const { return Bit(mHead, cLastBit); }
    FilePos_t Pos() const { return mPos; }

private:
    Status_t Fetch(std::uint8_t& byte) {
        const Bytes_t ready = mdb_get_fbuf(mNod.nod_file, mPos++);
        if (ready.empty()) {
            return Status_t::Failure;
        }
        byte = ready.front();
        return Status_t::Ok;
    }

    Status_t ReadTarget(std::uint32_t& target);
    Status_t ReadLength(std::uint32_t& length, bool& isCurved);
    Status_t BeginLink(std::uint32_t target);
    std::uint32_t Semicircles() const;

    const MDB_rte_adj_wa_type& mRequest;
    const MDB_nod_wa_type& mNod;
    FilePos_t mPos;

    unsigned mRecords = 0, mLinks = 0;
    bool mHasHalfHeadings = false;
    std::uint8_t mHeadingByte = 0;

    // Of the record that was read last.
    std::uint16_t mHead = 0;
    std::uint8_t mLinkIndex = 0, mHeading = 0;
    std::uint32_t mFirstNode = gcNone;
    std::uint32_t mLength = 0;
};

Status_t ListReader_t::Next(MDB_adj_node_info_type& adj) {
    if (mRecords == gcLongestAdjacencyList) {
        return Status_t::Failure;
    }
    const bool isFirst = mRecords == 0;
    const bool directionBefore = Bit(mHead, cDirectionBit);
    const std::uint8_t linkBefore = mLinkIndex;
    std::uint8_t low = 0, high = 0;
    UNT_TRY(Fetch(low));
    UNT_TRY(Fetch(high));
    mHead = static_cast<std::uint16_t>(high << 8 | low);
    const bool direction = Bit(mHead, cDirectionBit);
    mHasHalfHeadings = isFirst ? Bit(mHead, cNewLinkBit) : mHasHalfHeadings;

    adj = {};
    UNT_TRY(ReadTarget(adj.node));
    if (isFirst || Bit(mHead, cNewLinkBit)) {
        UNT_TRY(Fetch(mLinkIndex));
    }
    std::uint32_t length = 0;
    bool isCurved = false;
    UNT_TRY(ReadLength(length, isCurved));
    const bool continues = !isFirst && mLinkIndex == linkBefore && direction == directionBefore;
    if (!continues) {
        UNT_TRY(BeginLink(adj.node));
    }
    mLength += length;
    const auto nextByte = [this](std::uint8_t& byte) { return Fetch(byte); };
    Curve_t curve{.heading = mHeading};
    if (isCurved) {
        UNT_TRY(ReadCurve(nextByte, curve));
    }
    UNT_TRY(read_opt_adj_data(mNod, nextByte));

    SetLength(adj, Semicircles());
    adj.flags = Bits(mHead, 0, cLevelBits) << adj_flag::gcRecordLevelAt |
                (direction ? adj_flag::gcDirection : 0) |
                (continues ? adj_flag::gcContinuation : 0) | (isCurved ? adj_flag::gcCurved : 0);
    adj.first_node = mFirstNode;
    adj.link_idx = mLinkIndex;
    adj.heading = mHeading;
    adj.end_heading = curve.heading;
    adj.curve = curve.ratio;
    adj.list_pos = mRecords++;
    adj.link_pos = mLinks - 1;
    return Status_t::Ok;
}

Status_t ListReader_t::ReadTarget(std::uint32_t& target) {
    constexpr std::uint8_t cIndexFollows = (1 << cTargetBits) - 1;

    const std::uint8_t high = Bits(mHead, cTargetAt, cTargetBits);
    std::uint8_t low = high;
    if (!Bit(mHead, cExternalBit)) {
        UNT_TRY(Fetch(low));
        target = mRequest.node.node_id + SignExtended(high << 8 | low, cTargetBits + 8);
        return Status_t::Ok;
    }
    if (high == cIndexFollows) {
        UNT_TRY(Fetch(low));
    }
    return mdb_get_extern_node_id_frmt2(mNod, mRequest.block, low, target);
}

// The first byte of the long form, from its highest bit:
//
//     0.......   and a byte above those bits; curved
//     10......   and a byte; straight
//     11......   and two bytes; curved
Status_t ListReader_t::ReadLength(std::uint32_t& length, bool& isCurved) {
    constexpr std::uint32_t cLongForm = 0b111;

    std::uint8_t first = 0;
    UNT_TRY(Fetch(first));
    if (Bits(mHead, cLengthAt, 3) != cLongForm) {
        length = Bits(mHead, cLengthAt, 2) << 8 | first;
        isCurved = Bit(mHead, cCurvedBit);
        return Status_t::Ok;
    }
    const unsigned lowBits = Bit(first, 7) ? 6 : 7;
    const std::size_t size = Bit(first, 7) && Bit(first, 6) ? 2 : 1;
    UNT_TRY(mdb_fread_number(mNod.nod_file, mPos, length, size));
    mPos += size;
    length = length << lowBits | Bits(first, 0, lowBits);
    isCurved = !Bit(first, 7) || Bit(first, 6);
    return Status_t::Ok;
}

// Half headings share a byte, the first in its low half.
Status_t ListReader_t::BeginLink(std::uint32_t target) {
    const bool isSecondHalf = mHasHalfHeadings && mLinks % 2 == 1;
    if (!isSecondHalf) {
        UNT_TRY(Fetch(mHeadingByte));
    }
    mHeading = mHasHalfHeadings ? Bits(mHeadingByte, isSecondHalf ? 4 : 0, 4) << 4 : mHeadingByte;
    mFirstNode = target;
    mLength = 0;
    ++mLinks;
    return Status_t::Ok;
}

// What was rounded down to nothing counts as a quarter of a stored unit.
std::uint32_t ListReader_t::Semicircles() const {
    const unsigned shift =
        Bits(mNod.nod_flags, graph_flag::gcLengthShiftAt, graph_flag::gcLengthShiftBits);
    const std::uint32_t least = shift > 2 ? 1 << (shift - 2) : 1;
    return (mLength != 0 ? mLength << shift : least) << cSemicirclesShift;
}

// Whether the record passes those parts of the filter for which its link is not needed.
bool MayPass(const MDB_rte_adj_wa_type& request, const MDB_adj_node_info_type& adj) {
    const MDB_rte_adj_filter_type& filter = request.filter;
    return (filter.all_segments || adj.RecordLevel() >= filter.min_level) &&
           filter.node.value_or(adj.node) == adj.node &&
           filter.direction.value_or(adj.Direction()) == adj.Direction();
}

bool Passes(const MDB_rte_adj_wa_type& request, const MDB_adj_node_info_type& adj) {
    const MDB_rte_adj_filter_type& filter = request.filter;
    const bool isControlled = (adj.access & adj_access::gcControlledAccess) != 0;
    const bool hasNearer =
        adj.IsContinuation() && request.LastIfAlong(adj.link_id, adj.Direction());
    return (filter.all_segments || !hasNearer) &&
           filter.link_id.value_or(adj.link_id) == adj.link_id &&
           (filter.direction || filter.access_bit.value_or(isControlled) == isControlled);
}

}  // namespace

Status_t mdb_rte_get_node_adj_list_frmt1(const MDB_rte_adj_wa_type& request, FilePos_t& end) {
    if (request.node.hdr_len == 0) {
        return Status_t::Ok;
    }
    FilePos_t start = 0;
    UNT_TRY(AdjacencyListPos(request.map.nod_wa, request.node, start));
    ListReader_t list(request, start);
    while (!list.IsAtEnd()) {
        MDB_adj_node_info_type adj;
        UNT_TRY(list.Next(adj));
        if (!MayPass(request, adj)) {
            continue;
        }
        UNT_TRY(DescribeLink(request, request.block, adj.link_idx, adj));
        adj.access |= LinkType(request.block, adj.link_idx) << adj_access::gcLinkTypeAt;
        if (Passes(request, adj)) {
            UNT_TRY(request.Store(adj));
        }
    }
    end = list.Pos();
    return Status_t::Ok;
}

}  // namespace unt
