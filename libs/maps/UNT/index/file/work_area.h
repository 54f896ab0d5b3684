#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "UNT/core/bits/huffman.h"
#include "UNT/core/host.h"
#include "UNT/core/work_area.h"
#include "UNT/index/record_run.h"

// The search index of a map product (MDR): sorted tables of the places of all its maps. Records
// count from 1, and 0 refers to none.
namespace unt {

// A table that the file lacks is empty. A "lloc" table lists the streets of each city, state or
// country, sorted by name within it.
struct IndexTables_t {
    Table_t maps;    // their ids, rising. The index names a map by its record here
    Table_t labels;  // the flags are their coding
    Table_t huffman;
    Table_t accelerators;

    Table_t countries, states;         // of each map, by map and number
    Table_t cntry_spl, state_spl;      // a "spelling" for each name
    Table_t cntry_alpha, state_alpha;  // for each spelling, the maps that have it
    Table_t cntry_zones;               // the members of spellings that stand for several
    Table_t cntry_states, cntry_cities, state_cities;  // lists of record numbers
    Table_t cities;
    Table_t addr_formats;

    Table_t streets, street_ndx;
    Table_t city_lloc, state_lloc, cntry_lloc;
    std::uint32_t zone_lloc_end = 0;  // the last record of `cntry_lloc` that belongs to a zone

    Table_t pcodes;
    Table_t pcode_fndrs, pcode_fndr_blks, cntry_fndrs, state_fndrs;  // record sizes count bits

    Table_t features, feat_ext, feat_ndx;
    Table_t feat_hdrs, feat_grps;          // the features by group
    Table_t feat_type_ndx, feat_rec_list;  // and by type

    Table_t pls_states, pls_townships, pls_ranges, pls_sections, pls_objs;  // sizes count bits
    Table_t japan_levels, japan_pois;
    Table_t japan_langs;  // the flags hold the default record

    // From here on the engine's searches read none of the tables.
    Table_t area_types, pnt_types, ext_area_types, ext_pnt_types, other_types;
    Table_t prefix_tokens, suffix_tokens;
    std::array<std::uint32_t, 2> prefix_token_values{}, suffix_token_values{};
    Table_t phones0, phones1, phones0_part2, phones1_part2, phone_area_codes;
    std::uint32_t phone_widths = 0;
    Table_t bloom1, bloom2, bloom3;
};

// The records that begin with a text, kept from one keystroke to the next.
struct PrefixCache_t {
    std::string text;
    std::size_t length = 0;  // in collation elements; 0 while nothing is kept
    RecordRun_t run;
};

// The records of a class of features that begin with the text of a PrefixCache_t, kept as long.
struct ClassCache_t {
    std::optional<std::uint16_t> key;  // the group, or the code of the type
    RecordRun_t features;
    RecordRun_t members;
};

// An open index. The caller owns it and hands it to every call; one thread at a time may use it.
struct MDB_mdr_work_area_type : IndexTables_t {
    std::string mdr_name;
    std::string srt_name;  // empty: no sort file
    HostIntf_t* usr_hndl = nullptr;
    File_t mdr_file;

    std::uint16_t code_page = 0;
    std::uint16_t sort_id = 0;
    std::uint16_t sort_vrsn = 0;
    MDB_srt_wa_tag_type srt_wa;

    std::uint8_t map_rnum_sz = 0;  // in bytes: a reference to a map, and one to a label
    std::uint8_t lbl_ofs_sz = 0;
    std::uint32_t delims_ofs = 0;
    std::string hdr_text;
    std::optional<MDB_huffman_tbl_type> huff_tbl;

    MDB_work_area_type* usr_map_wa = nullptr;  // the host's, while a map is current
    std::uint32_t failed_map = 0;              // that of the last call to WithMap(), if it failed

    // Long searches tell their phase and how many percent are done.
    SearchProgress_t srch_prg_cb = nullptr;
    void* srch_prg_data = nullptr;

    PrefixCache_t city_cache, feat_cache;
    ClassCache_t group_cache, type_cache;

    bool IsOpen() const { return MDB_fopen_chk(mdr_file); }
};

// Opens the index `name` in place of what the work area held, with the sort file `sortName` unless
// that is empty. Both are without extension, and only their first ten characters count. A failure
// leaves the work area closed.
Status_t MDB_mdr_open(MDB_mdr_work_area_type& index, std::string_view name,
                      std::string_view sortName, HostIntf_t& host);

inline void MDB_init_mdr_work_area(MDB_mdr_work_area_type& index) {
    index = {};
}
inline void MDB_mdr_close(MDB_mdr_work_area_type& index) {
    MDB_init_mdr_work_area(index);
}

// Loads the table that names are coded with, as opening does. Failure when it is not all in the
// file; one that makes no sense fails only the reading of names.
Status_t MDB_mdr_init_huff_tbl(MDB_mdr_work_area_type& index);

inline void MDB_mdr_set_srch_prg_cb(MDB_mdr_work_area_type& index, SearchProgress_t callback,
                                    void* data) {
    index.srch_prg_cb = callback;
    index.srch_prg_data = data;
}

// Cancelled when the callback says so.
inline Status_t ReportProgress(const MDB_mdr_work_area_type& index, std::uint8_t phase = 0,
                               std::uint8_t percent = 0) {
    return !index.srch_prg_cb || index.srch_prg_cb(phase, percent, index.srch_prg_data)
               ? Status_t::Ok
               : Status_t::Cancelled;
}

// How many whole bytes a reference into a table of `count` records takes.
constexpr unsigned mdb_mdr_get_rnum_fld_sz(std::uint32_t count) {
    return BytesFor(count);
}
// How many bits a reference takes that counts from 1.
constexpr unsigned RecordNumberBits(std::uint32_t count) {
    return count < 2 ? 1 : std::bit_width(count);
}
// How many bits a reference takes that counts from 0.
constexpr unsigned mdb_mdr_get_offset_bit_sz(std::uint32_t count) {
    return count < 2 ? count : std::bit_width(count - 1);
}

// Calls `use` with the tile of a map, which the host lends for that long. Calls don't nest.
template <typename Use>
Status_t WithMap(MDB_mdr_work_area_type& index, std::uint32_t map, Use use) {
    Status_t status = MDB_mdr_load_usr_data(index, map);
    if (status == Status_t::Ok) {
        status = use(*index.usr_map_wa);
        const Status_t released = MDB_mdr_rel_usr_data(index);
        status = status != Status_t::Ok ? status : released;
    }
    index.failed_map = status == Status_t::Failure || status == Status_t::Full ? map : 0;
    return status;
}

}  // namespace unt
