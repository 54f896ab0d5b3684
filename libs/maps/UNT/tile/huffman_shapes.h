#pragma once

#include <cstdint>

#include "UNT/core/bits/huffman.h"
#include "UNT/tile/features/geometry.h"

// Shapes whose differences are Huffman symbols: those of extended features and of lists of points
// in RGN. The shapes of links (road/links) are made of the same differences.
namespace unt {

// Where the signs of a coordinate's differences vary, a bit follows each that is not 0.
enum class Signs_t : std::uint8_t { Varying, Positive, Negative };

struct DifferenceSigns_t {
    Signs_t lon = Signs_t::Varying, lat = Signs_t::Varying;
};

// For the longitude and then the latitude: a bit for a fixed sign, and then that (1: negative).
// `nextBits` is called as Status_t(std::uint32_t& value, unsigned width).
Status_t ReadSigns(auto nextBits, DifferenceSigns_t& signs) {
    for (Signs_t* coordinate : {&signs.lon, &signs.lat}) {
        std::uint32_t isFixed = 0, isNegative = 0;
        UNT_TRY(nextBits(isFixed, 1));
        UNT_TRY(nextBits(isNegative, isFixed));
        *coordinate = !isFixed     ? Signs_t::Varying
                      : isNegative ? Signs_t::Negative
                                   : Signs_t::Positive;
    }
    return Status_t::Ok;
}

// A pair of differences, the longitude first, for coordinates of `bits` bits; in semicircles.
// NotFound when the stream ends.
Status_t ReadDifferences(HuffmanReader_t& in, DifferenceSigns_t signs, unsigned bits,
                         scposn_type& step);

// Whether the extended shapes are Huffman coded. GetAuxHuffmanTable() gets their table.
constexpr bool HasHuffmanShapes(const RgnFields_t& rgn) {
    return Bits(rgn.rgn_flags, 1, 4) != 0;
}
Status_t GetAuxHuffmanTable(MDB_work_area_type& wa, MDB_huffman_tbl_type& table);

// What the header of a shape's stream says, and where the stream has got to.
struct AuxShapeCoding_t {
    static constexpr std::uint8_t cHuffmanCoded = 8;

    bool is_read = false;
    DifferenceSigns_t signs;
    std::uint8_t extra_bits = 0;  // of the value behind each point; 0: there is none
    bool first_has_extra = false;
    scposn_type position{};  // of the last point, without its extra value
};

// The shape of an extended area or line of the current region. A `coding` that has been filled by
// an earlier call makes this a stream without header, which adds to the points of `shape`.
Status_t mdb_fetch_aux_huff_geo_frmt2(MDB_work_area_type& wa, const scposn_type& first,
                                      const Stream_t& differences, std::uint16_t mode,
                                      mdb_ual_type_tag& shape, AuxShapeCoding_t* coding = nullptr);

// Moves `position` on to the next point of a list in the current region.
Status_t mdb_fetch_aux_pnt_huff_frmt2(const MDB_work_area_type& wa, HuffmanReader_t& in,
                                      DifferenceSigns_t signs, scposn_type& position);

}  // namespace unt
