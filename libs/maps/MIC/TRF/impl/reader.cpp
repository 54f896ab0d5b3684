/*
 * Reads a traffic location file in three ways: bit fields through a bit buffer, zero-terminated
 * strings, and the header, country and map records as wholes. Results of reads go through Check,
 * so a caller gets a value or an exception. ReadMapRanges also checks the order of the maps, on
 * which GetInfoBytesForMapId relies when it takes the start of the next map as the end of the one
 * before.
 */
#include "MIC/TRF/impl/reader.h"

#include <algorithm>
#include <set>

#include "MIC/TRF/error.h"

namespace trf {
namespace {

using unt::Status_t;

constexpr std::size_t cMapIdSize = sizeof(std::uint32_t);

}  // namespace

TRF_Reader_t::TRF_Reader_t(const unt::TRF_wa_type& source, unt::FilePos_t pos,
                           const wchar_t* complaint) {
    Check(mdb_fbitbuf_init(source.file, pos, 0, mBits) == Status_t::Ok, complaint);
}

std::uint32_t TRF_Reader_t::Take(unsigned bits, const wchar_t* complaint) {
    std::uint32_t value = 0;
    Check(mdb_fbitbuf_fetch(mBits, value, bits) == Status_t::Ok, complaint);
    return value;
}

// On a byte border this takes no bits; with 13 bits left it drops 13 % 8 = 5 and leaves one whole
// byte.
void TRF_Reader_t::SkipToByte() {
    Take(mBits.bits_left % 8, L"");  // bits that are loaded, so this can't fail
}

// Positions are in bytes outside and in bits inside, hence the factor 8. Position() rounds down,
// so the two agree only on a byte border.
void TRF_Reader_t::MoveTo(unt::FilePos_t pos, const wchar_t* complaint) {
    Check(mdb_fbitbuf_seek_bit_pos(mBits, pos * 8) == Status_t::Ok, complaint);
}

unt::FilePos_t TRF_Reader_t::Position() const {
    return mdb_fbitbuf_tell_bit_pos(mBits) / 8;
}

std::uint32_t TRF_Reader_t::ReadVariableLengthRecordNum(std::uint32_t count) {
    return Take(8 * unt::BytesFor(count), L"Failed to read in variable sized index");
}

// A text may run over the end of what the buffer has ready, so pieces are joined until a zero byte
// turns up. A text of four characters at 100 leaves `pos` at 105.
std::string ReadFileString(const unt::File_t& file, unt::FilePos_t& pos) {
    std::string text;
    for (;;) {
        const unt::Bytes_t ready = mdb_get_fbuf(file, pos);
        Check(!ready.empty(), L"Can't get character for label from old trf");
        const auto end = std::ranges::find(ready, 0);
        text.append(ready.begin(), end);
        pos += end - ready.begin();
        if (end != ready.end()) {
            ++pos;
            return text;
        }
    }
}

HeaderBytes_t ReadHeader(const unt::TRF_wa_type& source) {
    std::uint16_t length = 0;
    Check(mdb_fread_number(source.file, 0, length) == Status_t::Ok,
          L"Failed to get header size from TRF file");
    HeaderBytes_t header{};
    // Starts at 0 again, since the length is itself part of the header. A length of 60 leaves the
    // last 13 bytes zero; one of 80 is cut to 73.
    Check(mdb_fread(source.file, 0,
                    std::span(header).first(std::min<std::size_t>(length, gcHeaderSize))) ==
              Status_t::Ok,
          L"Can't get TRF header from TRF file");
    return header;
}

unt::trf_cntry_tbl_rec_type ReadCountryRec(const unt::TRF_wa_type& source, std::uint16_t index) {
    unt::trf_cntry_tbl_rec_type country;
    country.cntry_idx = index;
    Check(trf_get_cntry_rec(source, country) == Status_t::Ok,
          L"Failed to get country record from TRF file");
    // OpenRecord() adds `loc_ofs` again, and WriteRecords() gives new tables in the same terms.
    country.pnt_tbl_ofs -= source.loc_ofs;
    country.road_tbl_ofs -= source.loc_ofs;
    country.area_tbl_ofs -= source.loc_ofs;
    return country;
}

std::vector<MapRange_t> ReadMapRanges(const unt::TRF_wa_type& source) {
    std::vector<MapRange_t> maps;
    if (source.map_info_cnt == 0) {
        return maps;
    }
    // Keeps the subtraction below from wrapping. Records of 7 bytes have an offset of 3 bytes
    // before the id.
    Check(source.map_info_rec_sz >= cMapIdSize, L"Error reading map id from TRF file");
    const unt::Bytes_t records(*source.map_info);
    const std::size_t offsetSize = source.map_info_rec_sz - cMapIdSize;
    for (std::size_t at = 0; maps.size() < source.map_info_cnt; at += source.map_info_rec_sz) {
        maps.push_back({unt::LittleEndian(records.subspan(at, offsetSize)),
                        mic::TileId_t{unt::U32At(records, at + offsetSize)}});
    }
    // Equal offsets pass: they are maps without records.
    Check(std::ranges::is_sorted(maps, {}, &MapRange_t::infoOffset),
          L"Maps of TRF file are out of order");
    return maps;
}

std::uint32_t GetInfoBytesForMapId(const unt::TRF_wa_type& source, const mic::TileIds_t& tiles) {
    std::set<mic::TileId_t> wanted(tiles.begin(), tiles.end());
    wanted.insert(mic::TileId_t{});
    const std::vector<MapRange_t> maps = ReadMapRanges(source);
    std::uint32_t bytes = 0;
    for (std::size_t i = 0; i < maps.size(); ++i) {
        const std::uint32_t end = i + 1 < maps.size() ? maps[i + 1].infoOffset : source.info_sz;
        // Between two maps the order is already checked, so this can fail only for the last one,
        // whose end is the size of the table.
        Check(end >= maps[i].infoOffset, L"Failed to read in info byte offset for map record.");
        bytes += wanted.contains(maps[i].tile) ? end - maps[i].infoOffset : 0;
    }
    return bytes;
}

}  // namespace trf
