/*
 * Finds, loads and parses the Huffman tables of a tile. The records have no index, so a record is
 * reached by stepping over the ones before it. Loaded bytes are shared between the work area's
 * small cache and the parsed tables; higher numbers are read from the file on each request.
 */
#include "UNT/tile/huffman_tables.h"

#include <utility>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/work_area.h"

namespace unt {

namespace {

Status_t get_huff_buff(const MDB_work_area_type& wa, std::uint32_t index, SharedBytes_t& record) {
    std::uint32_t size = 0;
    FilePos_t pos = 0;
    UNT_TRY(mdb_get_huffman_rec_info(wa, index, size, pos));
    return LoadShared(wa.rgn_file, pos, size, record);
}

}  // namespace

Status_t mdb_get_huffman_rec_info(const MDB_work_area_type& wa, std::uint32_t index,
                                  std::uint32_t& size, FilePos_t& pos) {
    const FilePos_t end = FilePos_t{wa.huff_tbl_ofs} + wa.huff_tbl_sz;
    // `index` counts down while `next` jumps from record to record, so record 2 is met after two
    // jumps. A record that reaches beyond the section ends the walk as NotFound.
    for (FilePos_t next = wa.huff_tbl_ofs; next < end; --index) {
        const FilePos_t start = next;
        std::uint32_t length = 0;
        UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, next, length));
        next += length;
        if (index == 0 && next <= end) {
            pos = start;
            size = static_cast<std::uint32_t>(next - start);
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

Status_t mdb_get_huffman_buffer(MDB_work_area_type& wa, std::uint32_t index,
                                SharedBytes_t& record) {
    if (index >= wa.huff_cache.size()) {
        return get_huff_buff(wa, index, record);
    }
    if (!wa.huff_cache[index]) {
        UNT_TRY(get_huff_buff(wa, index, wa.huff_cache[index]));
    }
    record = wa.huff_cache[index];
    return Status_t::Ok;
}

Status_t mdb_get_huffman_tbl(MDB_work_area_type& wa, std::uint32_t index,
                             MDB_huffman_tbl_type& table) {
    SharedBytes_t record;
    UNT_TRY(mdb_get_huffman_buffer(wa, index, record));
    UNT_TRY(ParseHuffmanTable(*record, table));
    // The table holds a share of its record, which keeps the bytes alive without the cache.
    // Parsing comes first because the move empties `record`.
    table.rec = std::move(record);
    return Status_t::Ok;
}

}  // namespace unt
