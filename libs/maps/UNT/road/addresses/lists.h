#pragma once

#include <cstdint>

#include "UNT/core/bits/byte_reader.h"

// Values that change along a link, stored as runs. A link has the sides A and B, and its numbered
// nodes are its segments. `in` only names the file; each state knows its place.
namespace unt {

// Postal codes, cities or other places for the two sides.
struct mdb_list_state_type {
    static constexpr std::int32_t cNone = -1;
    static constexpr std::int32_t cForAllNodes = -1;

    bool done = false;
    std::int32_t val_b = cNone, val_a = cNone;
    std::int32_t repeat = 0;  // further nodes that have these values
    FilePos_t data_ofs = 0;
    std::uint32_t data_left = 0;
    std::uint16_t item_width = 0;  // in bytes
};

// Gives the list the values of the next node, the first one included. Behind its end it is `done`.
Status_t mdb_get_nxt_list_item(mdb_list_state_type& list, mdb_fbuf_type& in);

// In format 2 the first run of a list refers to the value that the street index has for the link.
// Reads that run at `data_ofs`.
Status_t get_defaulted_first_list_item(mdb_list_state_type& list, mdb_fbuf_type& in,
                                       std::int32_t defaultValue);

// To which of the link's labels each range of house numbers belongs.
struct mdb_lbl_mask_state_type {
    FilePos_t lbl_mask_ofs = 0;
    std::uint32_t lbl_mask_len = 0;
    std::uint32_t lbl_mask = 0;  // its low four bits stand for the labels
    std::uint8_t lbl_mask_repeat = 0;
};

// Reads the next mask. Call it once for each range of the basic stream.
Status_t mdb_get_nxt_lbl_mask(mdb_lbl_mask_state_type& masks, mdb_fbuf_type& in,
                              unsigned labelCount);

}  // namespace unt
