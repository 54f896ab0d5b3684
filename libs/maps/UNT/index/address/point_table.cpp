#include "UNT/index/address/point_table.h"

#include "UNT/core/lookup/record_search.h"

namespace unt {
namespace {

constexpr std::uint8_t cVersion = 1;
constexpr std::size_t cLengthSize = 4;

// Both headers of the file follow a length that does not count itself. What a short one lacks is 0.
template <std::size_t known>
Status_t ReadHeader(const File_t& file, FilePos_t pos, std::array<std::uint8_t, known>& header,
                    std::uint32_t& length) {
    header = {};
    UNT_TRY(mdb_fread_number(file, pos, length));
    return mdb_fread(file, pos + cLengthSize,
                     std::span(header).first(std::min<std::size_t>(length, known)));
}

//      4  the highest entry of the list of maps    24  the size of the links' data
//     12  the place of that list                   28  their place
//     20  the place of the maps' keys
Status_t mdb_apt_read_packed_header(mdb_apt_wa_type& wa) {
    if (wa.sid_type != sid_type::gcAddressPoints || wa.body_version != cVersion) {
        return Status_t::Failure;
    }
    std::array<std::uint8_t, 32> header;
    std::uint32_t length = 0;
    UNT_TRY(ReadHeader(wa.file, wa.body_hdr_ofs, header, length));
    wa.last_map = U32At(header, 4);
    wa.map_tbl_ofs = U32At(header, 12);
    wa.key_tbls_ofs = U32At(header, 20);
    wa.data_sz = U32At(header, 24);
    wa.data_ofs = U32At(header, 28);
    return Status_t::Ok;
}

//      0  flags: bit 0 the keys can be used, bits 1-3 the size of an entry
//      8  what is added to every entry
Status_t FindKeys(mdb_apt_adr_srch_wa_type& wa, std::uint32_t mapId) {
    std::uint32_t offset = 0;
    UNT_TRY(mdb_apt_get_link_offset_table_offset(wa, mapId, offset));
    const FilePos_t pos = FilePos_t{wa.key_tbls_ofs} + offset;
    std::array<std::uint8_t, 12> header;
    std::uint32_t length = 0;
    UNT_TRY(ReadHeader(wa.file, pos, header, length));
    wa.map_id = mapId;
    wa.keys_pos = pos + cLengthSize + length;
    wa.key_entry_sz = Bits(header[0], 1, 3);
    wa.key_base = U32At(header, 8);
    return Bit(header[0], 0) ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace

Status_t mdb_apt_open_wa(HostIntf_t& host, SidHandle_t handle, mdb_apt_wa_type& wa) {
    UNT_TRY(MDB_sid_open_wa(host, handle, wa));
    const Status_t status = mdb_apt_read_packed_header(wa);
    if (status != Status_t::Ok) {
        (void)mdb_apt_close_wa(host, wa);
    }
    return status;
}

Status_t mdb_apt_close_wa(HostIntf_t& host, mdb_apt_wa_type& wa) {
    const Status_t status = MDB_sid_close_wa(host, wa);
    mdb_apt_init_wa(wa);
    return status;
}

// An entry of the list is a map's id, the place of its keys, and four bytes more.
Status_t mdb_apt_get_link_offset_table_offset(const mdb_apt_wa_type& wa, std::uint32_t mapId,
                                              std::uint32_t& offset) {
    const Table_t maps{.ofs = wa.map_tbl_ofs, .rec_sz = 12, .cnt = wa.last_map + 1};
    RecordRange_t found;
    UNT_TRY(FindRecordsByKey(wa.file, maps, sizeof mapId, mapId, found));
    return mdb_fread_number(wa.file, maps.RecordPos(found.first) + sizeof mapId, offset);
}

Status_t mdb_apt_open_adr_srch_wa(HostIntf_t& host, std::uint32_t mapId,
                                  mdb_apt_adr_srch_wa_type& wa) {
    mdb_apt_init_adr_srch_wa(wa);
    SidHandle_t handle = 0;
    for (Status_t walk = mdb_apt_iterate_first(host, handle); walk == Status_t::Ok;
         walk = mdb_apt_iterate_next(host, handle)) {
        if (mdb_apt_open_wa(host, handle, wa) == Status_t::Ok &&
            FindKeys(wa, mapId) == Status_t::Ok) {
            return Status_t::Ok;
        }
        (void)mdb_apt_close_adr_srch_wa(host, wa);
    }
    return Status_t::NotFound;
}

Status_t mdb_apt_close_adr_srch_wa(HostIntf_t& host, mdb_apt_adr_srch_wa_type& wa) {
    const Status_t status = mdb_apt_close_wa(host, wa);
    mdb_apt_init_adr_srch_wa(wa);
    return status;
}

Status_t mdb_apt_get_link_address_data_offset(const mdb_apt_adr_srch_wa_type& wa, std::uint32_t key,
                                              std::uint32_t& offset) {
    std::uint32_t entry = 0;
    UNT_TRY(mdb_fread_number(wa.file, wa.keys_pos + FilePos_t{key} * wa.key_entry_sz, entry,
                             wa.key_entry_sz));
    if (std::uint64_t{entry} + wa.key_base >= wa.data_sz) {
        return Status_t::Failure;
    }
    offset = entry + wa.key_base;
    return Status_t::Ok;
}

AddressPointTable_t::AddressPointTable_t(HostIntf_t* host, std::uint32_t mapId) : mHost(host) {
    if (mHost) {
        (void)mdb_apt_open_adr_srch_wa(*mHost, mapId, mTable);
    }
}

AddressPointTable_t::~AddressPointTable_t() {
    if (mTable.IsOpen()) {
        (void)mdb_apt_close_adr_srch_wa(*mHost, mTable);
    }
}

}  // namespace unt
