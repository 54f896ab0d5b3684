#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/box.h"
#include "UNT/core/file.h"

// A link is a road, or a part of one: a record in NET with its names and the way to its lines, its
// addresses and its routing data. Its id is the record's place in the section, shifted right, and
// is the `net_ofs` of its lines.
namespace unt {

struct MDB_uline_type;
struct MDB_work_area_type;
struct NetFields_t;

inline constexpr std::size_t gcLinkLabels = 4;
inline constexpr std::uint16_t gcLinesNotCounted = 0xFFFF;

// Bits of `net_lnk_flags`. Bits 2 to 5 number the Huffman table of the links' shapes.
namespace net_lnk_flag {
inline constexpr std::uint32_t gcKindInNodePointer = 1u << 0;
inline constexpr std::uint32_t gcHasRouteFlagB = 1u << 1;
inline constexpr std::uint32_t gcPremiumPointAddresses = 1u << 14;
inline constexpr std::uint32_t gcHasDirectionKind = 1u << 15;
}  // namespace net_lnk_flag

// Bits of `lbl_info`. The upper four tell the labels to which the house numbers belong.
namespace lbl_info_bits {
inline constexpr std::uint8_t gcKind = 0x07;
inline constexpr std::uint8_t gcHasNextLink = 0x08;  // of the road's chain
inline constexpr std::uint8_t gcAllLabelsNumbered = 0xF0;
}  // namespace lbl_info_bits

struct MDB_ulnk_hdr_type {
    struct Label_t {
        std::uint32_t lbl_ref = gcNone;
        std::uint32_t net_id = gcNone;
    };

    std::uint32_t lnk_id = gcNone;  // set by the caller
    std::array<Label_t, gcLinkLabels> lbl{};
    std::uint32_t lnk_len = 0;  // in semicircles; 0 in format 2
    bool rte_flag_a = false;    // a tunnel
    bool rte_flag_b = false;    // not known; the user's routes keep it
    bool has_adr = false;
    bool lnk_flag_c = false;  // side A begins with even house numbers, not with odd ones
    bool has_nod = false;
    std::uint8_t lnk_lvl = 0;  // the highest level on which it is drawn
    std::uint8_t lbl_info = lbl_info_bits::gcAllLabelsNumbered;

    // The walk over its lines at the level that was current when the header was read.
    bool reverse = false;
    std::uint16_t lvl_line_cnt = 0;  // format 2: gcLinesNotCounted until CountLinkLines()
    std::uint16_t cur_line = 0;      // the next to be delivered
    FilePos_t lvl_lines_pos = 0;

    FilePos_t adr_pos = 0;  // of the address data; in format 1 the pointer into NOD follows
    MDB_bbox_type lnk_bbox = gcWorldBox;
    std::array<std::uint8_t, gcLinkLabels> lbl_nibble{}, lbl_extra{};
    bool lnk_flag_d = false;  // one-way; format 2 has that in the routing graph

    // Only of format 2.
    std::uint8_t guid_kind = 0, lnk_dir_kind = 0;
    FilePos_t guid_pos = 0;
    bool lnk_flag_e = false;  // its kind, where its type tells none; what kind 1 is is not known
    std::int16_t nod_lnk_info = -1;       // its index in its node block; see LocateLinkInGraph()
    std::uint32_t nod_blk_ndx = gcNone;   // its node block in the table of locations
    std::uint32_t rel_lnk_id = gcNone;    // the next link of the road's chain
    FilePos_t sign_pos = 0, ext_pos = 0;  // of their sizes; 0 when absent

    void Rewind() { cur_line = reverse ? lvl_line_cnt - 1 : 0; }

    // The leading labels that are neither empty nor absent.
    std::size_t LabelCount() const {
        std::size_t count = 0;
        while (count < lbl.size() && lbl[count].lbl_ref != 0 && lbl[count].lbl_ref != gcNone) {
            ++count;
        }
        return count;
    }
};

// Fills the header of `link.lnk_id`. NotFound for gcNone and for an id beyond a classic section.
// With a `line` to work in and a `mode` other than 0, a classic link gets a box of its own.
Status_t MDB_get_lnk_hdr(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, bool reverse = false,
                         MDB_uline_type* line = nullptr, std::uint16_t mode = 0);

// Fills the header of the link `id`.
inline Status_t ReadLink(MDB_work_area_type& wa, std::uint32_t id, MDB_ulnk_hdr_type& link,
                         bool reverse = false) {
    link.lnk_id = id;
    return MDB_get_lnk_hdr(wa, link, reverse);
}

// Where a record of format 2 begins. Failure beyond the section.
Status_t LinkRecordPos2(const NetFields_t& net, std::uint32_t linkId, FilePos_t& pos);

// As `which`: all four labels, with gcNone behind the last.
inline constexpr std::uint8_t gcAllLinkLabels = 4;

// Label `which` of a link, or in a classic record the one with `netId` unless that is gcNone.
// `labels` has room for four if all are wanted. `kind` gets the low bits of `lbl_info`, and 8 more
// when the labels have extra values.
Status_t mdb_lnk2lbl_id(MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t netId,
                        std::uint8_t which, std::span<std::uint32_t> labels,
                        std::uint16_t* kind = nullptr);

// The net id of `label` in a classic record, or if that is gcNone of label `which`. A label without
// a net id gives 0x3FFFFF.
Status_t mdb_lnk2net_id(const MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t label,
                        std::uint8_t which, std::span<std::uint32_t> netIds);

// The first line of a classic link at its most detailed level.
Status_t mdb_lnk2line_id(const MDB_work_area_type& wa, std::uint32_t linkId,
                         std::uint32_t& featureRef);

}  // namespace unt
