// The NOD header. A group of fields counts only in a header of the length in the second column.
//
//      21   49  nodes of format 1: offset, size; flags; shifts of blocks and nodes (u8 each);
//               size of a link record (u16)
//      37   49  nodes along links: offset, size
//      47   49  length of the extension (u16)
//      49   63  edge nodes: offset, size, record size (u16)
//      59   71  level from which the second table of edge nodes serves (u8); at 63 its offset, size
//     103  104  nodes of format 2: offset, size; size of a link-type record (u16)
//     113  104  block locations: offset, size, record size (u16), flags
//
// The extension lies at 127, however long the header is. It likewise:
//
//       0    1  entrances: offset, size, record size (u16), flags
//      14    1  restrictions of the whole map: offset, size, flags
//      26   27  access classes of links (u16)
//      30   31  widths of the fields of restrictions
//      34   35  options of link records
//      38   39  access classes of restrictions (u16)
//      40   41  popularity: four words, offset, record size (u16)
//      62   41  seasons: offset, size, record size (u16)
#include "UNT/road/nod_work_area.h"

#include <algorithm>
#include <utility>

#include "UNT/core/subfile.h"

namespace unt {
namespace {

constexpr std::size_t cKnownLength = 127;
constexpr std::size_t cKnownExtensionLength = 72;

void TakeFirstFormat(MDB_nod_wa_type& nod, const Header_t& header) {
    if (header.Reaches(49)) {
        nod.nod1_ofs = header.U32(21);
        nod.nod1_len = header.U32(25);
        nod.nod_flags = header.U32(29);
        nod.blk_shift = header.U8(33);
        nod.node_shift = header.U8(34);
        nod.lnk_rec_sz = header.U16(35);
        nod.lnk_nodes_ofs = header.U32(37);
        nod.lnk_nodes_len = header.U32(41);
    }
    if (header.Reaches(63)) {
        nod.edge_nodes_ofs = header.U32(49);
        nod.edge_nodes_len = header.U32(53);
        nod.edge_node_rec_sz = header.U16(57);
    }
    if (header.Reaches(71)) {
        nod.edge_nodes_hl_lvl = Bits(header.U8(59), 0, 3);
        nod.edge_nodes_hl_ofs = header.U32(63);
        nod.edge_nodes_hl_len = header.U32(67);
    }
}

void TakeSecondFormat(MDB_nod_wa_type& nod, const Header_t& header) {
    nod.nod2_ofs = header.U32(103);
    nod.nod2_len = header.U32(107);
    nod.lnk_type_rec_sz = header.U16(111);
    nod.blk_lctn_ofs = header.U32(113);
    nod.blk_lctn_len = header.U32(117);
    nod.blk_lctn_rec_sz = header.U16(121);
    nod.blk_lctn_flags = header.U32(123);
}

// What a short extension lacks reads as 0, which suits all fields but the two masks.
Status_t ReadExtension(MDB_nod_wa_type& nod, std::size_t length) {
    std::array<std::uint8_t, cKnownExtensionLength> bytes{};
    UNT_TRY(mdb_fread(nod.nod_file, FilePos_t{cKnownLength} + nod.subfile_ofs,
                      std::span(bytes).first(std::min(length, bytes.size()))));
    nod.access_ofs = U32At(bytes, 0);
    nod.access_len = U32At(bytes, 4);
    nod.access_rec_sz = U16At(bytes, 8);
    nod.access_flags = U32At(bytes, 10);
    nod.nod_restr_ofs = U32At(bytes, 14);
    nod.nod_restr_len = U32At(bytes, 18);
    nod.nod_restr_flags = U32At(bytes, 22);
    nod.access_mask = length > 26 ? U16At(bytes, 26) : MDB_nod_wa_type::cDefaultAccessMask;
    nod.restr_fmt_bits = U32At(bytes, 30);
    nod.lnk_ext_flags = U32At(bytes, 34);
    nod.restr_access_mask = length > 38 ? U16At(bytes, 38) : nod.access_mask;
    nod.popularity_hdr = {U32At(bytes, 40), U32At(bytes, 44), U32At(bytes, 48), U32At(bytes, 52)};
    nod.popularity_ofs = U32At(bytes, 56);
    nod.popularity_rec_sz = U16At(bytes, 60);
    nod.season_ofs = U32At(bytes, 62);
    nod.season_len = U32At(bytes, 66);
    nod.season_rec_sz = U16At(bytes, 70);
    return Status_t::Ok;
}

Status_t ReadHeader(MDB_nod_wa_type& nod) {
    Header_t header;
    UNT_TRY(header.Read(nod.nod_file, nod.subfile_ofs, cKnownLength));
    if (!header.HasSignature("NOD") || header.Version() != 1) {
        return Status_t::Failure;
    }
    TakeFirstFormat(nod, header);
    if (!header.Reaches(104)) {
        nod.access_mask = nod.restr_access_mask = 0;  // such old maps state no classes
        return Status_t::Ok;
    }
    TakeSecondFormat(nod, header);
    return ReadExtension(nod, header.U16(47));
}

}  // namespace

Status_t MDB_open_nod_file(MDB_nod_wa_type& nod, const std::string& name, HostIntf_t& host) {
    MDB_init_node_work_area(nod);
    MDB_nod_wa_type opened;
    std::uint32_t base = 0;
    UNT_TRY(mdb_open_db_file(host, name, ".NOD", opened.nod_file, base));
    opened.nod_file2 = opened.nod_file;
    if (base >= gcFilePosLimit) {
        return Status_t::Failure;
    }
    opened.subfile_ofs = static_cast<std::int32_t>(base);
    UNT_TRY(ReadHeader(opened));
    nod = std::move(opened);
    return Status_t::Ok;
}

}  // namespace unt
