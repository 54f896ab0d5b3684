#pragma once

#include <cstdint>

#include "UNT/core/bits/byte_reader.h"

// House numbers: a stream of commands that gives each numbered node of a link a range of numbers
// on each side. The extended form may give a node several ranges, and gives them formats.
namespace unt {

struct NetFields_t;

enum class Parity_t : std::uint8_t { NoNumbers = 0, Even = 1, Odd = 2, All = 3 };

// A field descriptor has the width in its low six bits, and these above.
namespace number_field {
inline constexpr std::uint8_t gcNegative = 0x40;  // the field holds the magnitude
inline constexpr std::uint8_t gcTwosComplement = 0x80;
}  // namespace number_field

struct mdb_strm_state_type {
    static constexpr std::uint8_t cAllLabels = 0xFF;

    std::int32_t cur_a = 0, cur_b = 0;  // from which the next skip counts

    // The range that was read last, with both ends. It may run downwards.
    std::int32_t start_a = 0, start_b = 0, end_a = 0, end_b = 0;

    std::int32_t delta_a = 0, delta_b = 0;     // the range's stored length
    std::uint8_t delta_fmt = 0, skip_fmt = 0;  // descriptors
    // The parity of the range on each side.
    Parity_t rng_scheme_a = Parity_t::NoNumbers, rng_scheme_b = Parity_t::NoNumbers;
    Parity_t scheme_a = Parity_t::Odd, scheme_b = Parity_t::Even;  // of the ranges to come

    std::uint32_t bit_reservoir = 0;
    FilePos_t data_ofs = 0;
    std::uint32_t data_left = 0;
    std::uint16_t skip_nodes = 0;  // still to come without numbers
    std::uint8_t bits_left = 0;
    bool begun = false;  // the stream's header has been read

    std::uint8_t fmt_a = 0, fmt_b = 0;  // how the numbers are written; 0: plainly
    bool node_done = false;             // the next call is about the next node
    bool ended = false;
    std::uint8_t lbl_width = 0;
    std::uint8_t lbl_mask = cAllLabels;  // the link's labels to which the range belongs

    std::uint32_t pnt_first = 0, pnt_cnt_a = 0, pnt_cnt_b = 0;  // kept by readers of points

    bool HasData() const { return data_left != 0 || bits_left != 0; }
};

// Reads the next range. A node without numbers has the schemes NoNumbers, and so have all nodes
// once the stream has `ended`. `in` only names the file.
Status_t mdb_get_nxt_anum_rng(const NetFields_t& net, mdb_strm_state_type& stream,
                              mdb_fbuf_type& in, bool extended);

// Bits beyond the end of the stream read as 0. Failure for more than 32.
Status_t get_sbits(mdb_strm_state_type& stream, mdb_fbuf_type& in, std::uint32_t& value,
                   unsigned width);
Status_t get_sw_field(mdb_strm_state_type& stream, mdb_fbuf_type& in, std::uint8_t descriptor,
                      std::int32_t& value);

// A stored range lacks its end, and its bounds need not have the parity.
void make_ends_inclusive(Parity_t scheme, std::int32_t& start, std::int32_t& end);

}  // namespace unt
