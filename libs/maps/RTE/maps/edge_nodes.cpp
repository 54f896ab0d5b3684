#include "RTE/maps/edge_nodes.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "UNT/core/lookup/range_search.h"

namespace unt {
namespace {

constexpr std::size_t gcRecordSize = 9;
constexpr unsigned gcLatitudeBits = 23;
constexpr unsigned gcLeastExtraBits = 4;

struct EdgeNode_t {
    scposn_type position{};
    std::uint32_t node = gcNone;
};

unsigned ExtraBitsOf(const MDB_nod_wa_type& nod) {
    const unsigned stated =
        Bits(nod.nod_flags, graph_flag::gcCoordinateWidthAt, graph_flag::gcCoordinateWidthBits);
    return nod.IsFormat2() ? std::max(stated, gcLeastExtraBits) : 0;
}

//     0  u24  longitude, without its low byte
//     3  u24  latitude, likewise, in bits 0 to 22
//     6  u24  node
//     9       format 2: the next lower bits of the longitude, and then of the latitude
Status_t ReadEdgeNode(const MDB_nod_wa_type& nod, FilePos_t pos, EdgeNode_t& edge) {
    const unsigned extraBits = ExtraBitsOf(nod);
    std::array<std::uint8_t, gcRecordSize + 2> bytes{};
    UNT_TRY(mdb_fread(nod.nod_file, pos,
                      std::span(bytes).first(gcRecordSize + (2 * extraBits + 7) / 8)));
    const auto extra = [&](unsigned at) {
        return static_cast<std::int32_t>(Bits(U16At(bytes, gcRecordSize), at, extraBits)
                                         << (8 - extraBits));
    };
    edge.position.lon = Coordinate24At(bytes, 0) | extra(0);
    edge.position.lat = SignExtended(U24At(bytes, 3), gcLatitudeBits) << 8 | extra(extraBits);
    edge.node = U24At(bytes, 6);
    return Status_t::Ok;
}

// The table is sorted by longitude, and then by latitude.
mdb_bscf_rslt_type PlaceInOrder(const scposn_type& stored, const scposn_type& wanted) {
    const auto order = std::pair(stored.lon, stored.lat) <=> std::pair(wanted.lon, wanted.lat);
    return order == 0  ? mdb_bscf_rslt_type::Match
           : order < 0 ? mdb_bscf_rslt_type::Before
                       : mdb_bscf_rslt_type::After;
}

}  // namespace

Status_t RTE_find_edge_node(const MDB_rte_nod_wa_type& map, const scposn_type& position,
                            std::uint32_t& node, std::uint8_t level) {
    node = gcNone;
    const MDB_nod_wa_type& nod = map.nod_wa;
    const bool isHigh = level >= nod.edge_nodes_hl_lvl && nod.edge_nodes_hl_len != 0;
    const FilePos_t start = isHigh ? nod.edge_nodes_hl_ofs : nod.edge_nodes_ofs;
    const std::uint32_t size = isHigh ? nod.edge_nodes_hl_len : nod.edge_nodes_len;
    if (start == 0) {
        return Status_t::NotFound;
    }
    if (nod.edge_node_rec_sz == 0 || size >= gcFilePosLimit) {
        return Status_t::Failure;
    }
    Status_t status = Status_t::Ok;
    EdgeNode_t edge;
    const auto compare = [&](std::int32_t index) {
        status = ReadEdgeNode(nod, start + FilePos_t(index) * nod.edge_node_rec_sz, edge);
        return status == Status_t::Ok ? PlaceInOrder(edge.position, position)
                                      : mdb_bscf_rslt_type::Stop;
    };
    const auto count = static_cast<std::int32_t>(size / nod.edge_node_rec_sz);
    std::int32_t first = 0;
    const bool isFound = mdb_binary_search(std::cref(compare), 0, count - 1, first) != 0;
    UNT_TRY(status);
    // A search that succeeds asks last for the record that matches.
    node = isFound ? edge.node : gcNone;
    return isFound ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace unt
