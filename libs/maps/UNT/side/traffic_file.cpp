/*
 * Opens a traffic-location file and works out where a country's three tables lie and how many
 * records each holds. TRF_open fills the work area, which trf_get_cntry_rec needs and leaves
 * unchanged. A country's record is a bit-packed head followed by offsets in whole bytes. The
 * counts are derived: a table ends where the next one begins, so for the areas a part of the
 * following country's record is read too.
 */
#include "UNT/side/traffic_file.h"

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/host.h"
#include "UNT/core/subfile.h"

namespace unt {
namespace {

constexpr std::size_t cHeaderSize = 73;
constexpr unsigned cHeadBits = 24;

//     21  u8   bits of a country's values    41  2 × u32        information tables, size
//     22  u8   bits of a label               49  u32, u16, u32  countries, size of one, of all
//     23  2 × u32  record tables, size       59  u32, u16, u32  map records, size of one, of all
//     31  2 × u32  labels, size              69  u32            flags
//     39  u16
void TakeHeader(const Header_t& header, TRF_wa_type& wa) {
    wa.version = header.Version();
    wa.cntry_val_bits = header.U8(21);
    wa.trf_lbl_bits = header.U8(22);
    wa.loc_ofs = header.U32(23);
    wa.loc_sz = header.U32(27);
    wa.trf_lbl_ofs = header.U32(31);
    wa.trf_lbl_sz = header.U32(35);
    wa.trf_h39 = header.U16(39);
    wa.info_ofs = header.U32(41);
    wa.info_sz = header.U32(45);
    wa.cntry_ofs = header.U32(49);
    wa.cntry_rec_sz = header.U16(53);
    wa.cntry_cnt = RecordCount(header.U32(55), wa.cntry_rec_sz);
    wa.map_info_ofs = header.U32(59);
    wa.map_info_rec_sz = header.U16(63);
    wa.map_info_cnt = RecordCount(header.U32(65), wa.map_info_rec_sz);
    wa.trf_flags = header.U32(69);
}

FilePos_t CountryPos(const TRF_wa_type& wa, std::uint32_t index) {
    return wa.cntry_ofs + FilePos_t{index} * wa.cntry_rec_sz;
}

// A country's record begins with 24 bits and four values; the rest begins at a whole byte.
mdb_fbuf_type TablesOfCountry(const TRF_wa_type& wa, std::uint32_t index) {
    // With 10-bit values the head takes 24 + 40 bits, or 8 bytes; with 11-bit ones it takes 68
    // bits, and the rest begins at byte 9.
    return {wa.file, CountryPos(wa, index) + (cHeadBits + 4 * wa.cntry_val_bits + 7) / 8};
}

Status_t ReadHead(const TRF_wa_type& wa, trf_cntry_tbl_rec_type& country) {
    mdb_fbitbuf_tag_type in;
    std::uint32_t head = 0;
    UNT_TRY(mdb_fbitbuf_init(wa.file, CountryPos(wa, country.cntry_idx), 0, in));
    UNT_TRY(mdb_fbitbuf_fetch(in, head, cHeadBits));
    country.cntry_b2 = Bits(head, 0, 8);
    country.cntry_b5 = Bits(head, 8, 6);
    country.cntry_b3 = Bits(head, 14, 4);
    country.posn_bits = Bits(head, 18, 5) + 1;
    // Each value is moved to the top of its 32 bits: one of 24 bits, 0x123456, becomes 0x12345600.
    // The remainder turns the shift by 32 that a width of 0 would give, which is undefined, into
    // one by 0.
    for (std::uint32_t* value :
         {&country.cntry_v1, &country.cntry_v2, &country.cntry_v3, &country.cntry_v4}) {
        UNT_TRY(mdb_fbitbuf_fetch(in, *value, wa.cntry_val_bits));
        *value <<= (32 - wa.cntry_val_bits) % 32;
    }
    return Status_t::Ok;
}

Status_t read_table_offset(mdb_fbuf_type& in, std::uint32_t sectionSize, std::uint32_t& offset) {
    // The offset's width follows from the size of the section it points into. With the wrong
    // section's size, the fields after it would be read from the wrong place as well.
    return mdb_fbuf_fetch(in, offset, BytesFor(sectionSize));
}

Status_t read_table_offset_size(mdb_fbuf_type& in, std::uint32_t sectionSize, std::uint32_t& offset,
                                std::uint16_t& recordSize) {
    UNT_TRY(read_table_offset(in, sectionSize, offset));
    return mdb_fbuf_fetch(in, recordSize);
}

Status_t ReadTables(const TRF_wa_type& wa, trf_cntry_tbl_rec_type& country) {
    mdb_fbuf_type in = TablesOfCountry(wa, country.cntry_idx);
    UNT_TRY(read_table_offset_size(in, wa.loc_sz, country.pnt_tbl_ofs, country.pnt_rec_sz));
    UNT_TRY(read_table_offset_size(in, wa.loc_sz, country.road_tbl_ofs, country.road_rec_sz));
    UNT_TRY(read_table_offset_size(in, wa.loc_sz, country.area_tbl_ofs, country.area_rec_sz));
    UNT_TRY(mdb_fbuf_fetch(in, country.info_widths));
    UNT_TRY(read_table_offset(in, wa.info_sz, country.pnt_info_ofs));
    UNT_TRY(read_table_offset(in, wa.info_sz, country.road_info_ofs));
    return read_table_offset(in, wa.info_sz, country.area_info_ofs);
}

Status_t CountRecords(std::uint32_t begin, std::uint32_t end, std::uint16_t recordSize,
                      std::uint32_t& count) {
    if (recordSize == 0) {
        return Status_t::Ok;
    }
    // The unsigned difference would wrap round to a huge count.
    if (end < begin) {
        return Status_t::Failure;
    }
    // From 10 to 130 with records of 16 bytes there are 7; the 8 bytes left over do not count.
    count = (end - begin) / recordSize;
    return Status_t::Ok;
}

// The areas end where the next country's locations begin.
Status_t CountAreas(const TRF_wa_type& wa, trf_cntry_tbl_rec_type& country) {
    std::uint32_t end = wa.loc_sz;
    // Relies on the countries being in the order of their tables, and on the place of the
    // locations being the first that ReadTables reads. Areas of 12 bytes from 500, with the next
    // locations at 620, make 10.
    if (country.area_rec_sz != 0 && country.cntry_idx + 1 < wa.cntry_cnt) {
        mdb_fbuf_type next = TablesOfCountry(wa, country.cntry_idx + 1);
        UNT_TRY(read_table_offset(next, wa.loc_sz, end));
    }
    // CountRecords would leave an old count in place for a record size of 0.
    country.area_cnt = 0;
    return CountRecords(country.area_tbl_ofs, end, country.area_rec_sz, country.area_cnt);
}

}  // namespace

Status_t TRF_open(TRF_wa_type& wa, const std::string& name, HostIntf_t& host) {
    TRF_init_work_area(wa);
    UNT_TRY(standard_fopen(host, wa.file, name));
    Header_t header;
    UNT_TRY(header.Read(wa.file, 0, cHeaderSize));
    if (!header.HasSignature("TRF") || (header.Version() != 1 && header.Version() != 2)) {
        return Status_t::Failure;
    }
    TakeHeader(header, wa);
    if (wa.map_info_rec_sz == 0) {
        return Status_t::Ok;
    }
    // Widened first, because two u16 are multiplied as int, which 65535 × 65535 does not fit. It
    // does fit 32 unsigned bits.
    const std::uint32_t size = std::uint32_t{wa.map_info_cnt} * wa.map_info_rec_sz;
    return LoadShared(wa.file, wa.map_info_ofs, size, wa.map_info);
}

Status_t TRF_close(TRF_wa_type& wa) {
    wa.map_info = nullptr;
    return mdb_fclose(wa.file);
}

Status_t trf_get_cntry_rec(const TRF_wa_type& wa, trf_cntry_tbl_rec_type& country) {
    if (country.cntry_idx >= wa.cntry_cnt) {
        return Status_t::NotFound;
    }
    UNT_TRY(ReadHead(wa, country));
    UNT_TRY(ReadTables(wa, country));
    UNT_TRY(CountRecords(country.pnt_tbl_ofs, country.road_tbl_ofs, country.pnt_rec_sz,
                         country.pnt_cnt));
    UNT_TRY(CountRecords(country.road_tbl_ofs, country.area_tbl_ofs, country.road_rec_sz,
                         country.road_cnt));
    UNT_TRY(CountAreas(wa, country));
    // Has to come after the counts, which compare offsets and a size that count from the start of
    // the section. The limit is checked before each sum is stored in 32 bits.
    for (std::uint32_t* offset :
         {&country.pnt_tbl_ofs, &country.road_tbl_ofs, &country.area_tbl_ofs}) {
        if (FilePos_t{*offset} + wa.loc_ofs >= gcFilePosLimit) {
            return Status_t::Failure;
        }
        *offset += wa.loc_ofs;
    }
    return Status_t::Ok;
}

}  // namespace unt
