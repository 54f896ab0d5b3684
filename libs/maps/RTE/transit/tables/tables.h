#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "UNT/core/file.h"
#include "UNT/core/subfile_fields.h"

// A transit file: the stops, stations, lines and timetables of the routing maps that it covers.
//
// What it holds is named by offsets from the start of its table, except stops and accesses, which
// are numbered; see stops.h. All readers only read the work area, and it serves one thread at a
// time. Where a table or a record ends too early they answer Failure.
namespace unt {

// One of the maps. Its stops, and its accesses, lie together in their tables.
struct _MDB_multi_map_table_type {
    std::uint32_t map_id = 0;
    std::uint32_t stop_start = 0, stop_span = 0;  // in bytes
    std::uint32_t access_start = 0, access_span = 0;

    bool HoldsStop(std::uint32_t offset) const { return offset - stop_start < stop_span; }
    bool HoldsAccess(std::uint32_t offset) const { return offset - access_start < access_span; }
};

// The width in bytes that a layout word states in two bits, from bit `at` up.
constexpr unsigned WidthAt(std::uint16_t layout, unsigned at) {
    return Bits(layout, at, 2) + 1;
}

struct _MDB_multi_nod_wa_type {
    File_t file;  // set by the caller, before the tables are opened

    std::uint8_t lbl_mask = 0;
    std::array<std::int32_t, 4> bounds{};

    // What a file lacks is empty. Only maps, stops and accesses have records of a fixed size.
    Table_t map_tbl{}, stop_tbl{}, access_tbl{};
    Table_t line_tbl{}, strand_tbl{}, company_tbl{}, system_tbl{}, lbl_tbl{};
    Table_t fwd_seg_tbl{}, rev_seg_tbl{}, sched_tbl{};
    std::uint16_t fwd_seg_unit = 0, rev_seg_unit = 0;  // bytes that a stop's references count in

    // How wide the fields of the records are.
    std::uint16_t stop_layout = 0, access_layout = 0, strand_layout = 0, seg_layout = 0;
    std::uint16_t lbl_layout = 0, company_layout = 0, system_layout = 0;

    // Nobody knows what these are for.
    std::uint32_t extra36 = 0;
    std::uint16_t extra64 = 0, extra140 = 0, extra150 = 0;

    std::array<_MDB_multi_map_table_type, 4> first_maps{};

    bool IsOpen() const { return MDB_fopen_chk(file); }
    bool HasSchedules() const { return sched_tbl.sz != 0; }
    // Without reverse segments nobody can be routed to arrive by a given time.
    bool HasReverseSegments() const { return rev_seg_tbl.sz != 0; }
};

// Reads the header of `wa.file`. A failure leaves nothing open.
Status_t MDB_open_multimodal_wa(_MDB_multi_nod_wa_type& wa);

// Closes the file, if there is one, and clears the work area.
Status_t MDB_close_multimodal_wa(_MDB_multi_nod_wa_type& wa);

// What identifies a transit file.
struct MDB_multimodal_part_num_type {
    std::string signature;
    std::uint16_t version = 0;
    std::uint16_t stamp_word = 0;
    std::array<std::uint8_t, 5> stamp_bytes{};
    std::string part_number;
    std::uint8_t hdr_byte33 = 0, hdr_byte34 = 0;
};
Status_t MDB_get_multimodal_part_num(const File_t& file, MDB_multimodal_part_num_type& part);

// The map at an index; NotFound behind the last.
Status_t MDB_get_multimodal_map_info(const _MDB_multi_nod_wa_type& wa,
                                     _MDB_multi_map_table_type& map, std::uint32_t index);

// The first map that is `wanted`, or NotFound.
Status_t FindTransitMap(const _MDB_multi_nod_wa_type& wa, const auto& wanted,
                        _MDB_multi_map_table_type& map) {
    for (std::uint32_t index = 0;; ++index) {
        UNT_TRY(MDB_get_multimodal_map_info(wa, map, index));
        if (wanted(map)) {
            return Status_t::Ok;
        }
    }
}

// Whether the file covers that routing map. NotFound when it doesn't.
Status_t MDB_is_multi_rte_map(const _MDB_multi_nod_wa_type& wa, std::uint32_t mapId, bool& covers);

}  // namespace unt
