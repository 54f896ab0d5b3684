#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <string>
#include <vector>

#include "MIC/tile_id.h"
#include "UNT/core/bits/bit_reader.h"
#include "UNT/side/traffic_file.h"

// Reading a file of traffic locations, beyond what the engine does. What can't be read is an
// Assert_t.
namespace trf {

inline constexpr std::size_t gcHeaderSize = 73;
using HeaderBytes_t = std::array<std::uint8_t, gcHeaderSize>;

// Flags of the header. Older files have neither of the first two.
inline constexpr std::uint32_t gcPlainRoadReferences = 1;  // older: two more than the index
inline constexpr std::uint32_t gcStatedMapInfoSizes = 2;   // older: partly left to be worked out
inline constexpr unsigned gcRoadOptionBitsAt = 2;          // how many option bits roads have
inline constexpr unsigned gcRoadOptionBitsCount = 5;

inline unsigned RoadOptionBits(const unt::TRF_wa_type& source) {
    return unt::Bits(source.trf_flags, gcRoadOptionBitsAt, gcRoadOptionBitsCount);
}

// The width of a link's id.
inline unsigned LinkBits(const unt::TRF_wa_type& source) {
    return source.trf_lbl_bits;
}

// Where a country's `info_widths` has the width of a table's references to the information table:
// in bytes, less one.
enum InfoWidth_t : unsigned { PointInfoWidth = 0, RoadInfoWidth = 2, AreaInfoWidth = 4 };
inline constexpr unsigned gcInfoWidthBits = 2;

inline unsigned InfoBytes(const unt::trf_cntry_tbl_rec_type& country, InfoWidth_t table) {
    return unt::Bits(country.info_widths, table, gcInfoWidthBits) + 1;
}

// How many bits hold the numbers up to `highest`; one at least.
constexpr unsigned GetRequiredBits(std::uint32_t highest) {
    return highest <= 1 ? 1 : std::bit_width(highest);
}

// Reads fields one after another. Each `complaint` tells what could not be read.
class TRF_Reader_t {
public:
    TRF_Reader_t(const unt::TRF_wa_type& source, unt::FilePos_t pos, const wchar_t* complaint);

    std::uint32_t Take(unsigned bits, const wchar_t* complaint);
    bool TakeBit(const wchar_t* complaint) { return Take(1, complaint) != 0; }
    void SkipToByte();
    void MoveTo(unt::FilePos_t pos, const wchar_t* complaint);
    unt::FilePos_t Position() const;  // of the byte that the next field begins in

    // A reference to one of `count` records, as it is stored.
    std::uint32_t ReadVariableLengthRecordNum(std::uint32_t count);

private:
    unt::mdb_fbitbuf_tag_type mBits;
};

// The text at `pos`, which moves behind its zero byte.
std::string ReadFileString(const unt::File_t& file, unt::FilePos_t& pos);

// The header as it is stored, filled up with zeros.
HeaderBytes_t ReadHeader(const unt::TRF_wa_type& source);

// The record of a country, whose tables count from the start of the record section.
unt::trf_cntry_tbl_rec_type ReadCountryRec(const unt::TRF_wa_type& source, std::uint16_t index);

// A tile, and where the records of its locations begin in the information table. Those of a tile
// end where those of the next one begin. Id 0 stands for locations that lie on no map.
struct MapRange_t {
    std::uint32_t infoOffset = 0;
    mic::TileId_t tile{};
};

// Throws when they are not in the order of their offsets.
std::vector<MapRange_t> ReadMapRanges(const unt::TRF_wa_type& source);

// How much of the information table belongs to these tiles, and to locations without a map.
std::uint32_t GetInfoBytesForMapId(const unt::TRF_wa_type& source, const mic::TileIds_t& tiles);

}  // namespace trf
