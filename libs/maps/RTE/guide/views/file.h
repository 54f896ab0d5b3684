#pragma once

#include <array>

#include "RTE/records/hooks.h"
#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/subfile_fields.h"

// A junction-view file (JCV) has pictures of complex junctions: for each map its links, for each
// link the paths through the junction ahead, and for each path some images.
namespace unt {

struct MDB_jcv_img_cfg_tag_struct;
// How badly a candidate fits what is wanted.
using ImageScore_t = Hook_t<std::uint32_t(const MDB_jcv_img_cfg_tag_struct& wanted,
                                          const MDB_jcv_img_cfg_tag_struct& candidate, void* user)>;

struct MDB_jcv_img_cfg_tag_struct {
    std::uint8_t day_night = 0;
    std::uint8_t language = 0;            // wanted 0: the user's
    std::uint8_t tag = 0;                 // of a candidate; without one, its path's group
    std::uint32_t width = 0, height = 0;  // 0: any
    ImageScore_t compare{};               // without one, compare_day_night_lang()
};

inline void MDB_jcv_init_img_cfg(MDB_jcv_img_cfg_tag_struct& cfg) {
    cfg = {};
}

std::uint32_t compare_day_night_lang(const MDB_jcv_img_cfg_tag_struct& wanted,
                                     const MDB_jcv_img_cfg_tag_struct& candidate, void* user);
// Scores a candidate first by how far its height is off once it is stretched to the wanted width,
// then by language and by day or night; the lowest score is the best.
// MDB_jcv_img_cfg_compare_yaxis_stretch() stretches to the wanted height.
std::uint32_t MDB_jcv_img_cfg_compare_xaxis_stretch(const MDB_jcv_img_cfg_tag_struct& wanted,
                                                    const MDB_jcv_img_cfg_tag_struct& candidate,
                                                    void* user);
std::uint32_t MDB_jcv_img_cfg_compare_yaxis_stretch(const MDB_jcv_img_cfg_tag_struct& wanted,
                                                    const MDB_jcv_img_cfg_tag_struct& candidate,
                                                    void* user);

// The caller sets the first two.
struct MDB_jcv_wa_type {
    File_t file;
    bool with_second_group = false;  // of a link's paths

    std::array<std::uint8_t, 12> part_number{};
    Table_t maps{}, links{}, paths{}, levels{}, dimensions{};
    std::uint8_t link_code_size = 0;
    std::uint32_t res_tbl_ofs = 0, res_count = 0;
    std::uint8_t res_shift = 0, res_mask = 0;
    std::uint32_t jcv_flags = 0, lvl_layout = 0;
    std::uint8_t hdr_byte80 = 0, hdr_byte81 = 0;
    std::uint32_t chosen_width = 0, chosen_height = 0;  // for which this file was the best
};

Status_t MDB_jcv_open_wa(MDB_jcv_wa_type& wa);
Status_t MDB_jcv_close_wa(MDB_jcv_wa_type& wa);

// Gives the image the width and height of that record.
Status_t ReadImageSize(const MDB_jcv_wa_type& wa, std::uint32_t index,
                       MDB_jcv_img_cfg_tag_struct& image);

struct MDB_jcv_map_wa_type {
    std::uint32_t map_id = 0, first_link = 0, link_count = 0;
    std::uint32_t delta_bits = 0, path_offset_bits = 0, link_record_bits = 0;
    std::uint64_t links_bit_pos = 0;
    FilePos_t path_base = 0;
};

// Leaves a file open that has the map: the open one, the first, or with a wanted size the one whose
// images fit that best. `wanted` may be null.
Status_t find_jcv_map_wa(std::uint32_t mapId, MDB_jcv_wa_type& wa, MDB_jcv_map_wa_type& map,
                         const JunctionViewFiles_t& files,
                         const MDB_jcv_img_cfg_tag_struct* wanted);
inline Status_t MDB_jcv_find_jcv_map_wa(std::uint32_t mapId, MDB_jcv_wa_type& wa,
                                        MDB_jcv_map_wa_type& map,
                                        const JunctionViewFiles_t& files) {
    return find_jcv_map_wa(mapId, wa, map, files, nullptr);
}

}  // namespace unt
