#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "UNT/core/lookup/perfect_hash.h"

// Roads are numbered anew in every release of a map. Stable segment ids (SSIDs) are not, and a G2S
// file tells which of them cover an adjacency of the routing graph, or a road's line.
namespace unt {

inline constexpr std::size_t gcMaxSsids = 50;  // a longer list is a Failure
inline constexpr std::uint64_t gcSsidDirection = std::uint64_t{1} << 63;

struct SsidList_t {
    std::array<std::uint64_t, gcMaxSsids> ssids{};   // each with its direction bit
    std::array<std::uint32_t, gcMaxSsids> extras{};  // gcNone in a file without them
    std::uint8_t count = 0;
};

struct MDB_adjacency_ssids_type : SsidList_t {
    std::array<std::uint16_t, gcMaxSsids> shares{};  // of the stretch; together 0xFFFF
};

struct LineSsids_t : SsidList_t {
    std::array<std::uint16_t, gcMaxSsids> start{}, len{};  // all ones for the last
    std::uint16_t end = 0;
};

struct MDB_line_ssids_type {
    LineSsids_t along, against;
};

// How the lists of one node block or region are found and coded. The record keeps its file, also
// when the work area goes on to another.
struct G2sLists_t {
    File_t file;
    std::uint32_t map_id = 0;
    std::uint32_t number = 0;  // of the node block or the region
    FilePos_t rec_tbl_pos = 0, list_pos = 0;
    unsigned rec_bits = 0, pos_bits = 0;
    unsigned ssid_bits = 0, share_bits = 0, extra_bits = 0, extra_val_bits = 0;
    std::uint64_t ssid_base = 0;
    std::uint32_t extra_base = 0;
};

struct G2sNodeBlock_t : G2sLists_t {
    MDB_mph_wa_type adj_mph;
};

struct G2sRegion_t : G2sLists_t {
    unsigned len_bits = 0;
    std::uint32_t first_line = 0;
};

struct G2sMap_t {
    File_t file;
    std::uint32_t map_id = 0;
    FilePos_t directory_pos = 0;  // of the map's regions
};

// The open file, and its header.
struct G2sFile_t {
    File_t file;
    std::uint64_t g2s_id = 0;
    std::uint32_t g2s_w29 = 0;
    std::uint8_t g2s_b33 = 0, g2s_b34 = 0;
    unsigned nb_rec_bits = 0, map_id_bits = 0, nb_pos_bits = 0, map_info_bits = 0;
    unsigned map_rec_bits = 0, map_pos_bits = 0;
    std::uint16_t nb_hdr_sz = 0, mph_version = 0, mph_hdr_len = 0, htf_rec_sz = 0, htf_cnt = 0;
    std::uint32_t map_id_base = 0, nb_tbl_ofs = 0, htf_tbl_ofs = 0;
    std::uint32_t map_info_ofs = 0, map_cnt = 0, map_mph_ofs = 0, map_tbl_ofs = 0;
    MDB_mph_wa_type nb_mph;
};

struct MDB_g2s_wa_type : G2sFile_t {
    // Each cache holds up to 32 entries, the one used last in front.
    std::vector<G2sNodeBlock_t> nb_cache;
    std::vector<G2sMap_t> map_cache;
    std::vector<G2sRegion_t> rgn_cache;
};

enum class G2sRequest_t : std::uint8_t {
    First = 0,
    Retry = 1,  // the file before did not have the map either
    Close = 2,  // from the route search, at its end
};

// Called when no file is open, or the open one lacks what is wanted. It opens another with
// MDB_g2s_open_wa(), or answers that none is left, which becomes the look-up's status.
struct G2sProvider_t {
    Status_t (*provide)(MDB_g2s_wa_type& wa, G2sRequest_t request, void* data) = nullptr;
    void* data = nullptr;
};

inline void MDB_g2s_init_wa(MDB_g2s_wa_type& wa) {
    wa = {};
}
// What is cached of other files stays. A failure changes nothing.
Status_t MDB_g2s_open_wa(const File_t& file, MDB_g2s_wa_type& wa);
inline Status_t MDB_g2s_close_wa(MDB_g2s_wa_type& wa) {
    MDB_g2s_init_wa(wa);
    return Status_t::Ok;
}

// Reads the entry of a node block or region unless it is cached, and brings it to the front of its
// cache.
Status_t MDB_g2s_find_wa_for_map_node_block(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                            std::uint32_t mapId, std::uint32_t nodeBlock);
Status_t MDB_g2s_find_wa_for_map_region(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                        std::uint32_t mapId, std::uint16_t region);

// `linkDirection`: the link runs from `node` to `neighbour`. When `wantedDirection` differs from
// it, the answer is the file's second list, or else the first one turned round.
Status_t MDB_g2s_get_ssids_for_adjacency(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                         std::uint32_t mapId, std::uint32_t linkId,
                                         bool linkDirection, bool wantedDirection,
                                         std::uint32_t node, std::uint32_t neighbour,
                                         std::uint32_t nodeBlock, MDB_adjacency_ssids_type& result);

// NotFound unless the feature is a road reference. Without a second list in the file, `against`
// has the order of `along` and the other direction bits; with `oneDirection` it stays empty.
Status_t MDB_g2s_get_ssids_for_line(MDB_g2s_wa_type& wa, const G2sProvider_t& provider,
                                    std::uint32_t mapId, std::uint32_t featureRef,
                                    bool oneDirection, MDB_line_ssids_type& result);

// The historical-traffic products and the maps that the open file is for. NotFound at the end.
using HtfPartNumber_t = std::array<char, 13>;  // with its zero
Status_t MDB_g2s_htf_part_number_get_first(const MDB_g2s_wa_type& wa, HtfPartNumber_t& text,
                                           std::uint16_t& cursor);
Status_t MDB_g2s_htf_part_number_get_next(const MDB_g2s_wa_type& wa, HtfPartNumber_t& text,
                                          std::uint16_t& cursor);
Status_t MDB_g2s_map_info_get_first(const MDB_g2s_wa_type& wa, std::uint32_t& mapId,
                                    std::uint32_t& cursor);
Status_t MDB_g2s_map_info_get_next(const MDB_g2s_wa_type& wa, std::uint32_t& mapId,
                                   std::uint32_t& cursor);

}  // namespace unt
