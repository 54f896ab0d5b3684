#include "UNT/core/lookup/sid_file.h"

#include <algorithm>
#include <string_view>

#include "UNT/core/bits/byte_reader.h"

namespace unt {

namespace {

constexpr std::string_view cSignature = "BRELKO SID";

// A length in 32 bits, and the bytes.
Status_t ReadString(const File_t& file, FilePos_t pos, std::string& text) {
    text.clear();
    std::uint32_t size = 0;
    SharedBytes_t bytes;
    UNT_TRY(mdb_fread_number(file, pos, size));
    UNT_TRY(LoadShared(file, pos + sizeof size, size, bytes));
    text.assign(bytes->begin(), std::ranges::find(*bytes, 0));
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_sid_open_wa(HostIntf_t& host, SidHandle_t handle, MDB_sid_wa_type& wa) {
    File_t file;
    UNT_TRY(mdb_sid_open(host, handle, file));
    const Status_t status = mdb_sid_open_wa(file, wa);
    if (status == Status_t::Ok) {
        wa.hndl = handle;
    } else {
        (void)mdb_sid_close(host, file);
    }
    return status;
}

Status_t MDB_sid_close_wa(HostIntf_t& host, MDB_sid_wa_type& wa) {
    const Status_t status = wa.file ? mdb_sid_close(host, wa.file) : Status_t::Ok;
    MDB_sid_init_wa(wa);
    return status;
}

Status_t mdb_sid_open_wa(const File_t& file, MDB_sid_wa_type& wa) {
    std::array<std::uint8_t, cSignature.size()> signature{};
    UNT_TRY(mdb_fread(file, 0, signature));
    if (!std::ranges::equal(signature, cSignature)) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_sid_read_packed_header(file, wa));
    wa.file = file;
    return Status_t::Ok;
}

// Behind the signature comes the header's length in 32 bits, and then
//
//      0  u16  type                    12  u8   version of the body
//      2  u32  place of description    13  u32  place of copyright
//      6  u32  place of part number    17  7    reserved
//     10  two bytes                    24  u32  place of the body's header
Status_t mdb_sid_read_packed_header(const File_t& file, mdb_sid_packed_header_type& header) {
    mdb_fbuf_type reader{file, cSignature.size()};
    std::uint32_t length = 0;
    std::array<std::uint8_t, 28> bytes{};
    UNT_TRY(mdb_fbuf_fetch(reader, length));
    UNT_TRY(mdb_fbuf_fetch(reader,
                           std::span(bytes).first(std::min<std::size_t>(length, bytes.size()))));
    header.sid_type = U16At(bytes, 0);
    header.desc_ofs = U32At(bytes, 2);
    header.part_num_ofs = U32At(bytes, 6);
    header.sid_b10 = bytes[10];
    header.sid_b11 = bytes[11];
    header.body_version = bytes[12];
    header.copyright_str_ofs = U32At(bytes, 13);
    std::copy_n(&bytes[17], header.sid_rsvd17.size(), header.sid_rsvd17.begin());
    header.body_hdr_ofs = U32At(bytes, 24);
    return Status_t::Ok;
}

Status_t MDB_sid_get_copyright_str(const MDB_sid_wa_type& wa, std::string& text) {
    return ReadString(wa.file, wa.copyright_str_ofs, text);
}

Status_t MDB_sid_get_part_number_str(const MDB_sid_wa_type& wa, std::string& text) {
    return ReadString(wa.file, wa.part_num_ofs, text);
}

Status_t MDB_sid_get_file_description_str(const MDB_sid_wa_type& wa, std::string& text) {
    return ReadString(wa.file, wa.desc_ofs, text);
}

}  // namespace unt
