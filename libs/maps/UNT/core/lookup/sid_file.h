#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "UNT/core/file.h"
#include "UNT/core/host.h"

// SID files belong to a whole map product, not to a tile. They all begin alike; what follows is
// read by those who know the type, and who embed this work area in their own.
namespace unt {

namespace sid_type {
inline constexpr std::uint16_t gcAddressPoints = 1;
inline constexpr std::uint16_t gcPpd = 4;
inline constexpr std::uint16_t gcRlr = 7;
}  // namespace sid_type

// What a short header lacks is 0.
struct mdb_sid_packed_header_type {
    std::uint16_t sid_type = 0;
    std::uint32_t desc_ofs = 0;
    std::uint32_t part_num_ofs = 0;
    std::uint32_t copyright_str_ofs = 0;
    std::uint32_t body_hdr_ofs = 0;  // of a length in 32 bits and the type's own header
    std::uint8_t sid_b10 = 0;
    std::uint8_t sid_b11 = 0;
    std::uint8_t body_version = 0;
    std::array<std::uint8_t, 7> sid_rsvd17{};
};

struct MDB_sid_wa_type : mdb_sid_packed_header_type {
    File_t file;
    SidHandle_t hndl = 0;
};

inline void MDB_sid_init_wa(MDB_sid_wa_type& wa) {
    wa = {};
}

// Borrows the file from the host until MDB_sid_close_wa(). After a failure the host has it back.
Status_t MDB_sid_open_wa(HostIntf_t& host, SidHandle_t handle, MDB_sid_wa_type& wa);
Status_t MDB_sid_close_wa(HostIntf_t& host, MDB_sid_wa_type& wa);

// For a file that the caller has opened itself. A failure changes nothing.
Status_t mdb_sid_open_wa(const File_t& file, MDB_sid_wa_type& wa);
Status_t mdb_sid_read_packed_header(const File_t& file, mdb_sid_packed_header_type& header);

// A failure leaves the text empty.
Status_t MDB_sid_get_copyright_str(const MDB_sid_wa_type& wa, std::string& text);
Status_t MDB_sid_get_part_number_str(const MDB_sid_wa_type& wa, std::string& text);
Status_t MDB_sid_get_file_description_str(const MDB_sid_wa_type& wa, std::string& text);

}  // namespace unt
