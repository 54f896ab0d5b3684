#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/subfile_fields.h"

// A product's TYP file tells how its types and brands are drawn and named. This is its frame;
// display_types.h reads the types, images.h their pixels, and brands.h the brands.
namespace unt {

class HostIntf_t;
struct MDB_srt_wa_tag_type;

// Records of one kind. The index is sorted by key, and holds each key with its record's offset.
struct TypSection_t {
    Table_t index, data;
    unsigned key_size = 2;
};

struct MDB_typ_wa_type {
    File_t file;
    HostIntf_t* user_hndl = nullptr;
    std::uint16_t typ_cp = 0;  // of all its texts
    std::uint16_t typ_fid = 0;
    std::uint8_t typ_pid = 0;
    TypSection_t pnt, line, xline, area, brand;  // `xline`: lines with two qualifiers
    Table_t draw_ord;
    Table_t lbl, bname, bid;  // the brands' names; tables sorted by name and by id
    bool bid_absent = false;  // `bid` is the header's second table
    std::uint16_t rsrv_154 = 0;

    std::uint32_t walk_pos = 0;                // of MDB_typ_get_nxt()
    const MDB_srt_wa_tag_type* srt = nullptr;  // attached by the caller, to search brand names
};

// `name` is that of a file in the host's folder. A failure leaves the work area closed.
Status_t MDB_typ_open(MDB_typ_wa_type& wa, const std::string& name, HostIntf_t& host);
Status_t MDB_typ_close(MDB_typ_wa_type& wa);

// One layer of areas, as types with their masks of subtypes. Start with `cursor` 0; NotFound
// follows the last layer. A layer too large for the arrays goes on in the next call.
Status_t MDB_typ_read_area_lyrs(const MDB_typ_wa_type& wa, FilePos_t& cursor,
                                std::span<std::uint16_t> types, std::span<std::uint32_t> masks,
                                std::size_t& count, bool reverse);

// The name of a type, from the `lbl_pos` of its record: in the language, or else in the neutral
// one, or else the first. It is cut to fit. NotFound for a type without names.
Status_t MDB_typ_get_desc(const MDB_typ_wa_type& wa, std::uint32_t pos, std::uint8_t language,
                          std::span<char> text);

// For the readers of records. NotFound for a record that is not in its section.
Status_t mdb_typ_find_feature(const MDB_typ_wa_type& wa, const TypSection_t& section,
                              std::uint32_t key, mdb_fbuf_type& record);
Status_t ReadTypIndex(const MDB_typ_wa_type& wa, const TypSection_t& section, std::uint32_t number,
                      std::uint32_t& key, mdb_fbuf_type& record);

}  // namespace unt
