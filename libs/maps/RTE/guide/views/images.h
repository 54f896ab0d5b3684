#pragma once

#include <span>
#include <vector>

#include "RTE/guide/views/paths.h"
#include "UNT/core/host.h"

namespace unt {

struct MDB_jcv_img_info_type {
    MDB_jcv_img_cfg_tag_struct config;
    FilePos_t data_pos = 0;
    std::uint32_t data_size = 0;    // the file holds that many
    FilePos_t levels_pos = gcNone;  // gcNone if it has none
    std::uint32_t level_count = 0;
};

// The first of a path's images that fits best; NotFound when it has none. The host knows the user's
// language.
Status_t mdb_jcv_get_first_img_lvl_info(const MDB_jcv_wa_type& wa, HostIntf_t& host,
                                        const MDB_jcv_path_type& path,
                                        MDB_jcv_img_cfg_tag_struct wanted,
                                        MDB_jcv_img_info_type& image);
// The same image again: a path has only one that fits best.
inline constexpr auto& mdb_jcv_get_next_img_lvl_info = mdb_jcv_get_first_img_lvl_info;

struct ImageLevel_t {
    std::uint16_t first = 0, second = 0;
    bool flag = false;
};

// Full when there is too little room. NotFound, with the data read, when the image has levels and
// `levels` is empty.
Status_t mdb_jcv_get_img_lvl(const MDB_jcv_wa_type& wa, const MDB_jcv_img_info_type& image,
                             std::span<std::uint8_t> data, std::span<ImageLevel_t> levels);

// What an image refers to. A failure leaves `data` empty.
Status_t MDB_jcv_get_svg_external_resource_data(const MDB_jcv_wa_type& wa, std::uint32_t index,
                                                std::vector<std::uint8_t>& data);

}  // namespace unt
