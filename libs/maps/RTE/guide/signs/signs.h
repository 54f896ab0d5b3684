#pragma once

#include <span>
#include <string_view>

#include "UNT/core/work_area.h"
#include "UNT/tile/labels.h"

// The signs at junctions. A sign is recorded on the link that it points into; its texts lie with
// the link from which it is seen. Positions are segment points.
namespace unt {

struct MDB_rte_sign_loc_type {
    std::uint32_t sign_link = gcNone, text_link = gcNone;
    std::uint16_t sign_pos = 0;
    std::uint16_t text_key = 0;  // its position on the text link
    std::uint8_t text_block = 0;
};

// A walk over the signs of a link. The caller sets the first three, the bounds in either order.
struct MDB_rte_sign_sws_type {
    std::uint16_t lower = 0, upper = 0;  // the upper one is excluded
    std::uint32_t link_id = gcNone;
    MDB_rte_sign_loc_type sign{};

    std::uint16_t count = 0, next = 0;
    std::uint8_t pos_bits = 0, key_bits = 0, block_bits = 0;
    FilePos_t first_record = 0;
};

Status_t MDB_get_1st_road_sign(MDB_work_area_type& wa, MDB_rte_sign_sws_type& signs);
Status_t MDB_get_nxt_road_sign(MDB_work_area_type& wa, MDB_rte_sign_sws_type& signs);
bool MDB_is_link_road_sign_dest(MDB_work_area_type& wa, std::uint32_t link);

// A sign code stands for one text: a label, or for kind 0 an exit number in hexadecimal digits.
constexpr std::uint8_t SignKindOf(std::uint32_t code) {
    return Bits(code, 23, 3);
}
// The codes of the texts on a sign, in the user's language where a list has several. What `codes`
// has no room for is left out.
Status_t MDB_get_road_sign_text(MDB_work_area_type& wa, const MDB_rte_sign_loc_type& sign,
                                std::span<std::uint32_t> codes, std::uint8_t& count);

// As `options`. An exit number has no such text.
inline constexpr std::uint32_t gcSignPhonetic = 1 << 0;

// The text of a sign code, with `convert` in the system format. Full for an exit number that had to
// be cut.
Status_t MDB_get_road_sign_label_ex(MDB_work_area_type& wa, std::uint32_t code,
                                    std::span<char> text, bool convert, std::uint32_t options,
                                    MDB_lbl_extra_data_list_type* extraData);
inline Status_t MDB_get_road_sign_label(MDB_work_area_type& wa, std::uint32_t code,
                                        std::span<char> text, bool convert, std::uint32_t options) {
    return MDB_get_road_sign_label_ex(wa, code, text, convert, options, nullptr);
}

// The exit, the roads and the destinations, in the system format. `joiner` is in the map's code
// page; without one each has only its first text. False, with three empty texts, when one of the
// sign's is missing or empty.
bool mdb_get_road_sign_strs(MDB_work_area_type& wa, std::span<const std::uint32_t> codes,
                            std::span<char> first, std::span<char> second, std::span<char> third,
                            std::string_view joiner);

}  // namespace unt
