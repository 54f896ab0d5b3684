#include "UNT/tile/text_entities.h"

#include <algorithm>
#include <vector>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/huffman_tables.h"

// A block:
//
//     1 byte    bits 0-1: size of the count less one
//     1 to 4    count of entities, and for each
//     var_fld       size of the rest
//     u16           header: bits 10-12 not 0 for a Huffman code, 13-14 size of the next field less
//                   one, 15 there is a table number
//     1 to 4        with a Huffman code: size of the text
//     1             number of the Huffman table, if it is not the tile's default
//     ...           the text
namespace unt {

namespace {

bool IsHuffmanCoded(const MDB_txt_unpck_ws_type& ws) {
    return Bits(ws.ent_type, 10, 3) != 0;
}

std::span<std::uint8_t> AsBytes(std::span<char> text) {
    return {reinterpret_cast<std::uint8_t*>(text.data()), text.size()};
}

// NotFound must not come from here, since it would read as the end of the entities.
Status_t FindText(const MDB_work_area_type& wa, std::uint32_t reference, FilePos_t& pos) {
    const Status_t status =
        PlaceInSection(wa.txt_tbl.ofs, wa.txt_tbl.sz, reference, wa.txt_ofs_shift, pos);
    return status == Status_t::Ok ? status : Status_t::Failure;
}

Status_t BeginEntity(const MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws) {
    mdb_fbuf_type reader{wa.lbl_file, ws.pos};
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(reader, size));
    const FilePos_t end = reader.fbuf_pos + size;
    UNT_TRY(mdb_fbuf_fetch(reader, ws.ent_type));
    if (IsHuffmanCoded(ws)) {
        UNT_TRY(mdb_fbuf_fetch(reader, ws.unpacked_size, Bits(ws.ent_type, 13, 2) + 1));
    }
    ws.table = Bits(wa.txt_default_tbl, 0, 3);
    if (Bit(ws.ent_type, 15)) {
        UNT_TRY(mdb_fbuf_fetch(reader, ws.table));
    }
    if (reader.fbuf_pos > end || end > wa.lbl_file.Size()) {
        return Status_t::Failure;
    }
    ws.pos = reader.fbuf_pos;
    ws.ent_len = static_cast<std::uint32_t>(end - ws.pos);
    ws.delivered = 0;
    ws.unpacked.clear();
    ++ws.done;
    return Status_t::Ok;
}

// The text grows only by what the stream gives, whatever size it claims.
Status_t Unpack(MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws) {
    MDB_huffman_tbl_type table;
    if (mdb_get_huffman_tbl(wa, ws.table, table) != Status_t::Ok) {
        return Status_t::Failure;
    }
    HuffmanReader_t reader(table, {.file = wa.lbl_file, .memory = {}, .file_pos = ws.pos},
                           ws.ent_len);
    for (std::uint8_t byte = 0; ws.unpacked.size() < ws.unpacked_size;) {
        if (reader.NextByte(byte) != Status_t::Ok) {
            return Status_t::Failure;
        }
        ws.unpacked += static_cast<char>(byte);
    }
    return Status_t::Ok;
}

Status_t DeliverPiece(MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws) {
    const std::size_t room = ws.data.size() - 1;
    const std::size_t left = (IsHuffmanCoded(ws) ? ws.unpacked_size : ws.ent_len) - ws.delivered;
    std::size_t size = std::min(left, room);
    if (IsHuffmanCoded(ws)) {
        if (ws.delivered == 0) {
            UNT_TRY(Unpack(wa, ws));
        }
        const std::string_view rest = std::string_view(ws.unpacked).substr(ws.delivered);
        size = WholeCharacters(rest, room, wa.code_page).copy(ws.data.data(), room);
    } else {
        UNT_TRY(mdb_fread(wa.lbl_file, ws.pos + ws.delivered, AsBytes(ws.data.first(size))));
    }
    ws.data[size] = '\0';
    ws.delivered += size;
    ws.more = size < left;
    return ws.more && size == 0 ? Status_t::Full : Status_t::Ok;
}

}  // namespace

Status_t MDB_get_1st_txt_entity(MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws) {
    ws = {.ref = ws.ref, .data = ws.data, .unpacked = {}};
    PutText(ws.data, "");
    mdb_fbuf_type reader{wa.lbl_file};
    UNT_TRY(FindText(wa, ws.ref, reader.fbuf_pos));
    std::uint8_t countSize = 0;
    UNT_TRY(mdb_fbuf_fetch(reader, countSize));
    UNT_TRY(mdb_fbuf_fetch(reader, ws.n_entities, Bits(countSize, 0, 2) + 1));
    ws.pos = reader.fbuf_pos;
    return MDB_get_nxt_txt_entity(wa, ws);
}

Status_t MDB_get_nxt_txt_entity(MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws) {
    PutText(ws.data, "");
    if (!ws.more) {
        UNT_TRY(ws.done < ws.n_entities ? BeginEntity(wa, ws) : Status_t::NotFound);
    }
    ws.more = false;
    const Status_t status = ws.data.empty() ? Status_t::Ok : DeliverPiece(wa, ws);
    if (status != Status_t::Ok) {
        PutText(ws.data, "");
        ws.more = false;
    }
    if (!ws.more) {
        ws.pos += ws.ent_len;
    }
    return status;
}

//     var_fld   size of the rest
//     u8        count, 1 to 7
//     u16       flags; with bit 0 the entries have their last field
//     each      u8 key, u16 compressed size, u32 reference of the text, u16 extra
Status_t MDB_get_txtlist_sz(const MDB_work_area_type& wa, FilePos_t pos, std::uint8_t key,
                            TextListEntry_t& entry) {
    constexpr std::uint8_t cMostEntries = 7;
    mdb_fbuf_type reader{wa.lbl_file, pos};
    std::uint32_t size = 0;
    std::uint8_t count = 0;
    std::uint16_t flags = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(reader, size));
    UNT_TRY(mdb_fbuf_fetch(reader, count));
    UNT_TRY(mdb_fbuf_fetch(reader, flags));
    if (count == 0 || count > cMostEntries) {
        return Status_t::Failure;
    }
    for (unsigned i = 0; i < count; ++i) {
        std::uint8_t storedKey = 0;
        TextListEntry_t stored;
        UNT_TRY(mdb_fbuf_fetch(reader, storedKey));
        UNT_TRY(mdb_fbuf_fetch(reader, stored.compressed_size));
        UNT_TRY(mdb_fbuf_fetch(reader, stored.text_ref));
        if (Bit(flags, 0)) {
            UNT_TRY(mdb_fbuf_fetch(reader, stored.extra));
        }
        if (i == 0 || storedKey == key) {
            entry = stored;
        }
        if (storedKey == key) {
            break;
        }
    }
    return Status_t::Ok;
}

Status_t MDB_get_txtlist_text(MDB_work_area_type& wa, const TextListEntry_t& entry,
                              std::span<char> text) {
    if (text.empty()) {
        return Status_t::Full;
    }
    std::ranges::fill(text, '\0');
    const std::span<std::uint8_t> room = AsBytes(text.first(text.size() - 1));
    FilePos_t pos = 0;
    UNT_TRY(FindText(wa, entry.text_ref, pos));
    if (entry.compressed_size == 0) {
        std::size_t count = 0;
        return mdb_fread_window(wa.lbl_file, pos, room, count);
    }
    std::vector<std::uint8_t> compressed(entry.compressed_size);
    MDB_huffman_tbl_type table;
    Unpacked_t unpacked;
    UNT_TRY(mdb_fread(wa.lbl_file, pos, compressed));
    UNT_TRY(mdb_get_huffman_tbl(wa, 0, table));
    return mdb_unpack_huffman(room, UnpackUntil_t::Zero, table, compressed, unpacked);
}

}  // namespace unt
