#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "UNT/core/bits/huffman.h"
#include "UNT/core/file.h"
#include "UNT/core/math/dates.h"
#include "UNT/road/graph/records.h"

namespace unt {

class HostIntf_t;

// In `nod_flags`, of a map's graph: single bits as masks, fields by their first bit.
namespace graph_flag {
inline constexpr std::uint32_t gcLinkClasses = 1 << 2;  // format 1: in a link's fifth byte
inline constexpr std::uint32_t gcDrivesOnLeft = 1 << 8;
inline constexpr std::uint32_t gcNoExtraPrecision = 1 << 12;
inline constexpr std::uint32_t gcFineLengths = 1 << 13;  // the length shift counts downwards
inline constexpr std::uint32_t gcRushHours = 1 << 14;
inline constexpr std::uint32_t gcKnowsControlledAccess = 1 << 16;  // else level 4 stands for it
inline constexpr std::uint32_t gcNoThroughZones = 1 << 22;

inline constexpr unsigned gcOptionalDataAt = 3;
inline constexpr unsigned gcOptionalDataBits = 2;
inline constexpr unsigned gcLengthShiftAt = 5;
inline constexpr unsigned gcLengthShiftBits = 3;
inline constexpr unsigned gcCoordinateWidthAt = 10;  // less 24
inline constexpr unsigned gcCoordinateWidthBits = 3;
inline constexpr unsigned gcElevationsAt = 25;  // a bit for each kind
}  // namespace graph_flag

// How the popularity records are packed. Where a header holds these is not known, so they stay 0
// when a map is opened, and such a map has no popularity.
struct PopularityLayout_t {
    std::uint8_t activity_mask = 0;  // a bit for each of seven activities
    std::uint32_t max_level = 0;
    std::uint32_t records_len = 0;
    std::uint16_t fixed_bits = 0;  // of an entry, before its levels
    std::uint8_t activity_bits = 0, set_bits = 0, level_bits = 0;
};

// What was last found out about the sets of seasons.
struct SeasonCache_t {
    struct Count_t {
        std::uint16_t set = 0;
        std::uint32_t seasons = 0;
    };
    struct Lookup_t {
        date_type date;
        std::uint16_t set = 0;
        std::uint32_t season = 0;
    };

    std::array<std::optional<Count_t>, 8> counts;  // the newest first
    std::optional<Lookup_t> last_lookup;
};

// The routing graph of a tile, its NOD subfile. What a short header lacks is 0.
struct MDB_nod_wa_type {
    static constexpr std::uint16_t cDefaultAccessMask = 0x3FF;

    template <typename Record>
    using Cache_t = RecentRecords_t<std::array<Record, 4>>;

    File_t nod_file, nod_file2;  // two handles of one open file
    std::int32_t subfile_ofs = 0;
    std::uint32_t nod_flags = 0;
    std::uint32_t lnk_ext_flags = 0;

    // The nodes and their blocks, in format 2 if that section has a length. Ids are places in the
    // section, shifted right.
    std::uint32_t nod1_ofs = 0, nod1_len = 0;
    std::uint32_t nod2_ofs = 0, nod2_len = 0;
    std::uint8_t blk_shift = 0, node_shift = 0;
    std::uint16_t lnk_rec_sz = 0;       // format 1
    std::uint16_t lnk_type_rec_sz = 0;  // format 2

    // The table that tells where each node block lies.
    std::uint32_t blk_lctn_ofs = 0, blk_lctn_len = 0;
    std::uint16_t blk_lctn_rec_sz = 0;
    std::uint32_t blk_lctn_flags = 0;

    // The nodes along each link.
    std::uint32_t lnk_nodes_ofs = 0, lnk_nodes_len = 0;

    // The nodes on the tile's border: all, and those from a routing level upwards.
    std::uint32_t edge_nodes_ofs = 0, edge_nodes_len = 0;
    std::uint32_t edge_nodes_hl_ofs = 0, edge_nodes_hl_len = 0;
    std::uint16_t edge_node_rec_sz = 0;
    std::uint8_t edge_nodes_hl_lvl = 0;

    // Entrances.
    std::uint32_t access_ofs = 0, access_len = 0;
    std::uint16_t access_rec_sz = 0;
    std::uint32_t access_flags = 0;

    // The access classes that links state, and those that restrictions state.
    std::uint16_t access_mask = cDefaultAccessMask;
    std::uint16_t restr_access_mask = cDefaultAccessMask;

    std::uint32_t nod_restr_ofs = 0, nod_restr_len = 0, nod_restr_flags = 0;
    std::uint32_t restr_fmt_bits = 0;

    std::array<std::uint32_t, 4> popularity_hdr{};
    std::uint32_t popularity_ofs = 0;
    std::uint16_t popularity_rec_sz = 0;
    PopularityLayout_t popularity;

    std::uint32_t season_ofs = 0, season_len = 0;
    std::uint16_t season_rec_sz = 0;
    SeasonCache_t season_cache;

    // Format 2. They fill as the graph is read, which changes no answer.
    mutable Cache_t<BlockLocation_t> blk_lctn_cache;
    mutable Cache_t<LinkTypeRun_t> lnk_type_cache;
    mutable Cache_t<MDB_rte_node_block_type> blk_hdr_cache;
    std::optional<MDB_huffman_tbl_type> lnk_shape_tbl;  // loaded with the first shape that needs it

    bool IsFormat2() const { return nod2_len != 0; }
    bool HasFlag(std::uint32_t anyOf) const { return (nod_flags & anyOf) != 0; }
};

// Opens the NOD subfile of the tile `name`. A failure leaves nothing open.
Status_t MDB_open_nod_file(MDB_nod_wa_type& nod, const std::string& name, HostIntf_t& host);

inline void MDB_init_node_work_area(MDB_nod_wa_type& nod) {
    nod = {};
}

// Makes `to` a copy of `from`; the two share their files.
inline void MDB_copy_node_work_area(MDB_nod_wa_type& to, const MDB_nod_wa_type& from) {
    to = from;
}

}  // namespace unt
