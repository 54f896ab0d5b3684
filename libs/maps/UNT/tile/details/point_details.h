#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "UNT/core/work_area.h"
#include "UNT/tile/entry_points.h"
#include "UNT/tile/features/records.h"

// What a point of interest has beside its name. A standard point has it in a record of LBL, an
// extended one in its class field, and the item of a point list in its name segment.
namespace unt {

enum class PoiClass_t : std::uint8_t {
    Business = 0,  // also every extended point with details
    Exit = 1,
    Navigational = 2,  // types 0x16 to 0x1B
    Type1D = 3,
    Type12 = 4,
    Other = 5,
};

// A number that is absent is gcNone, unless it starts as 0 here. Members named by a letter or a
// number have a place in the format, and no meaning to the engine.
//
// The sizes of the texts are in bytes, so that converted ones are short: ask for raw ones.
struct MDB_upinfo_tag_type {
    std::uint32_t pinfo_ref = gcNone;
    std::uint32_t name_lbl = gcNone;
    std::uint32_t city_idx = gcNone, zip_idx = gcNone;  // from 1
    std::uint32_t street_lbl = gcNone;
    std::array<char, 152> street_txt{};  // house number, street and unit, with blanks between
    std::array<char, 104> phone_txt{};
    std::array<char, 152> phone_fmt_txt{};  // only of extended points, and always converted

    // In bytes of the raw `street_txt`. Of a standard point `unit_len` is where the unit ends.
    std::uint8_t num_len = 0, unit_len = 0, street_len = 0;
    PoiClass_t poi_class = PoiClass_t::Business;

    bool exit_flag = false;
    std::uint32_t exit_lbl = gcNone, exit_hwy = gcNone, exit_idx = gcNone;

    std::uint16_t blk6_len = 0;
    std::uint32_t blk6_pos = 0;
    std::uint32_t blk6_flags = 0;
    std::uint32_t blk6_tail = gcNone;  // not known

    std::uint32_t biz_a = gcNone, biz_b = gcNone, biz_c = 0;
    std::uint8_t biz_flags = 0, biz_d = 0, biz_e = 0;
    // The list has a u32 for each photo: the reference, without gcRefExtended, of an extended point
    // whose class field holds the index for MDB_get_photo_info().
    std::uint8_t photo_byte = 0;
    std::uint32_t photo_list_pos = 0, list2_pos = 0;  // in LBL

    // Where its entrances lie.
    std::uint8_t blk8_byte = 0;
    std::uint8_t blk8_bit = 0;  // in RGN the block may begin inside a byte: that bit, plus 8
    std::uint32_t blk8_pos = 0;

    std::uint32_t alt_lbl = gcNone;
    std::uint32_t brand_id = gcNone, landmark_id = gcNone, val24 = gcNone;

    bool has_hours = false;
    std::uint32_t hours_pos = gcNone, hours_bit = gcNone;  // of the opening times, in RGN
    std::uint32_t ext_flags = 0;
    std::uint32_t ext_flag_val = gcNone;
    std::array<std::uint32_t, 10> ext_list{gcNone, gcNone, gcNone, gcNone, gcNone,
                                           gcNone, gcNone, gcNone, gcNone, gcNone};
    std::uint32_t ext_a = gcNone, ext_b = gcNone, ext_c = gcNone;

    unsigned PhotoCount() const { return Bits(photo_byte, 0, 3); }
    std::uint32_t Categories() const { return blk6_flags; }  // a bit for each, for searches
    std::optional<EntryPointsPlace_t> Entrances() const {
        return blk8_pos != 0 ? std::optional(EntryPointsPlace_t{blk8_byte, blk8_bit, blk8_pos})
                             : std::nullopt;
    }
};

inline void mdb_init_upinfo(MDB_upinfo_tag_type& info, std::uint32_t nameLabel) {
    info = {.name_lbl = nameLabel};
}

// `options` are those of labels. NotFound for a point without details. After a failure `info` has
// what was read before it.
Status_t MDB_get_pinfo_with_opts(MDB_work_area_type& wa, MDB_upinfo_tag_type& info,
                                 const MDB_upnt_type& point, std::uint32_t options);
// Reads the details with raw texts, and shields as their icons.
Status_t MDB_get_pinfo(MDB_work_area_type& wa, MDB_upinfo_tag_type& info,
                       const MDB_upnt_type& point);

// gcNone for a point without a brand.
Status_t MDB_get_brand_id(MDB_work_area_type& wa, const MDB_upnt_type& point, std::uint32_t& brand);

// Where the bytes of a photo lie in LBL.
struct MDB_photo_info_type {
    std::uint32_t photo_pos = 0, photo_sz = 0;
    std::uint32_t part2_pos = 0, part2_sz = 0;
    std::uint32_t photo_link = 0;  // another photo, or gcNone
};

// `index` counts from 0. Failure beyond the table, and for bytes that the file does not hold.
Status_t MDB_get_photo_info(const MDB_work_area_type& wa, std::uint32_t index,
                            MDB_photo_info_type& photo);

}  // namespace unt
