#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "UNT/core/file.h"

// Decodes a raster line by line from a reduced form of JPEG-LS (ITU-T T.87), whose names are used
// here. It differs from the standard in this:
//
// - The stream is bare: no markers, and no stuffed bits.
// - Run mode begins when the samples to the left and above differ by no more than NEAR.
// - Regular mode has one context. It predicts Ra + Rb - Rc without correction, and the error has
//   the opposite sign unless Ra < Rb.
// - A MAXVAL of 1 has one bit a sample, not two.
namespace unt {

struct JlsStream_t {
    FilePos_t pos = 0;
    std::uint16_t width = 0, height = 0;
    std::uint16_t maxval = 0, near = 0;
};

// All that changes from sample to sample.
struct JlsCoding_t {
    struct Regular_t {
        std::int32_t a = 0, n = 1;
        std::int64_t b = 0;
    };
    struct Interruption_t {
        std::int32_t a = 0, n = 1, nn = 0;
    };

    FilePos_t next_byte = 0;
    std::uint64_t bits = 0;  // its highest `bit_count` bits are loaded and not yet used
    int bit_count = 0;
    Regular_t regular;
    std::array<Interruption_t, 2> interruption;  // by RItype
    int run_index = 0;
};

struct UTL_jls_expand_type {
    JlsStream_t stream;
    JlsCoding_t coding;
    std::uint32_t lines_done = 0;
    // The last line decoded and the one before it. The samples begin at index 1; index 0 holds
    // the left neighbour of the first.
    std::vector<std::uint16_t> current, above;

    bool HoldsRow(std::uint32_t row) const { return row < lines_done && row + 2 >= lines_done; }
    std::uint16_t Sample(std::uint32_t column, std::uint32_t heldRow) const {
        return (heldRow + 1 == lines_done ? current : above)[column + 1];
    }
};

inline void UTL_jls_set_stream(UTL_jls_expand_type& decoder, const JlsStream_t& stream) {
    decoder.stream = stream;
    decoder.lines_done = 0;
}

// Makes `row` the current line. Going on costs a line for each row; going back starts anew.
// NotFound for a row beyond the raster, Full for a stream that can't be right, Failure for one that
// the file ends in. After those two, no row is held.
Status_t UTL_jls_read_to_line(const File_t& file, UTL_jls_expand_type& decoder, std::uint32_t row);

}  // namespace unt
