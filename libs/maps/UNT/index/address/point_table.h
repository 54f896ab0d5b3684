#pragma once

#include <cstdint>

#include "UNT/core/lookup/sid_file.h"

// Large products keep the point addresses of their roads in address point tables: SID files in
// which a map's id and a link's key lead to the link's data.
namespace unt {

struct mdb_apt_wa_type : MDB_sid_wa_type {
    std::uint32_t last_map = 0;     // the highest entry of the list of maps, from 0
    std::uint32_t map_tbl_ofs = 0;  // of the list of maps
    std::uint32_t key_tbls_ofs = 0;
    std::uint32_t data_sz = 0;
    std::uint32_t data_ofs = 0;
};

// A table, opened at one map.
struct mdb_apt_adr_srch_wa_type : mdb_apt_wa_type {
    std::uint32_t map_id = 0;
    FilePos_t keys_pos = 0;
    std::uint8_t key_entry_sz = 0;
    std::uint32_t key_base = 0;

    bool IsOpen() const { return MDB_fopen_chk(file); }
};

inline void mdb_apt_init_wa(mdb_apt_wa_type& wa) {
    wa = {};
}
inline void mdb_apt_init_adr_srch_wa(mdb_apt_adr_srch_wa_type& wa) {
    wa = {};
}

// The walk over the product's tables. NotFound after the last.
inline Status_t mdb_apt_iterate_first(HostIntf_t& host, SidHandle_t& handle) {
    MDB_sid_init_hndl(handle);
    return MDB_sid_iterate_first(host, sid_type::gcAddressPoints, handle);
}
inline Status_t mdb_apt_iterate_next(HostIntf_t& host, SidHandle_t& handle) {
    return MDB_sid_iterate_next(host, sid_type::gcAddressPoints, handle);
}

// Borrows the file from the host until it is closed. Failure for another type or version.
Status_t mdb_apt_open_wa(HostIntf_t& host, SidHandle_t handle, mdb_apt_wa_type& wa);
Status_t mdb_apt_close_wa(HostIntf_t& host, mdb_apt_wa_type& wa);

// Where the keys of a map lie, counted from `key_tbls_ofs`. NotFound when the table lacks the map.
Status_t mdb_apt_get_link_offset_table_offset(const mdb_apt_wa_type& wa, std::uint32_t mapId,
                                              std::uint32_t& offset);

// Opens the first table that serves the map. NotFound, and nothing open, when none does.
Status_t mdb_apt_open_adr_srch_wa(HostIntf_t& host, std::uint32_t mapId,
                                  mdb_apt_adr_srch_wa_type& wa);
Status_t mdb_apt_close_adr_srch_wa(HostIntf_t& host, mdb_apt_adr_srch_wa_type& wa);

// Where the data of a link lie, counted from `data_ofs`. Failure when that is beyond `data_sz`.
Status_t mdb_apt_get_link_address_data_offset(const mdb_apt_adr_srch_wa_type& wa, std::uint32_t key,
                                              std::uint32_t& offset);

// The table of a map for as long as this object lives.
class AddressPointTable_t {
public:
    AddressPointTable_t(HostIntf_t* host, std::uint32_t mapId);
    ~AddressPointTable_t();
    AddressPointTable_t(const AddressPointTable_t&) = delete;
    AddressPointTable_t& operator=(const AddressPointTable_t&) = delete;

    // Null when the map has none, or none that can be read.
    const mdb_apt_adr_srch_wa_type* Get() const { return mTable.IsOpen() ? &mTable : nullptr; }

private:
    HostIntf_t* mHost;
    mdb_apt_adr_srch_wa_type mTable;
};

}  // namespace unt
