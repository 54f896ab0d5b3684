/*
 * Writes the tables of map ids and of feature types, and the sparse accelerators, to the end of
 * the trimmed file. The first two store their new descriptions in trim.index, while an
 * accelerator's is returned for the caller to place. An accelerator needs its kept records counted
 * beforehand, since its entries lead to their new numbers.
 */
#include "MIC/MDR/shared_tables.h"

#include "UNT/index/record_reader.h"

namespace mdr {

void pack_map_id_tbl(Trim_t& trim) {
    struct Id_t {
        std::uint32_t id;
    };
    const RecordForm_t<Id_t> form({{32, &Id_t::id}});
    TableWriter_t table(trim.out);
    for (const std::uint32_t id : trim.maps.Ids()) {
        form.Write({id}, table);
    }
    // The kind of packing stays; lists of each map's records are only for those who trim.
    trim.index.maps = table.Finish(form.Bytes(), trim.source.maps.flags & ~gcMapsHaveLists);
}

void pack_feat_list_tbls(Trim_t& trim) {
    const auto pack = [&](TypeList_t list) {
        return pack_feat_list_tbl(trim.source, list, trim.feature_types, trim.out);
    };
    trim.index.other_types = pack(TypeList_t::Other);
    trim.index.area_types = pack(TypeList_t::Areas);
    trim.index.pnt_types = pack(TypeList_t::Points);
    trim.index.ext_pnt_types = pack(TypeList_t::ExtendedPoints);
    trim.index.ext_area_types = pack(TypeList_t::ExtendedAreas);
}

unt::Table_t pack_sparse_ndx(Trim_t& trim, const unt::Table_t& old, const KeptRecords_t& records) {
    const unsigned keySize = SparseLayout(old).key_size;
    // New keys may come a little closer to each other.
    const std::uint32_t interval = SparseLayout(old).interval * 9 / 10;
    const unsigned numberSize = unt::BytesFor(records.size());
    TableWriter_t table(trim.out);
    const auto copyKey = [&](std::uint32_t entry, std::uint32_t record) {
        unt::RecordReader_t in(trim.source.mdr_file, old, entry);
        for (unsigned i = 0; i < keySize; ++i) {
            table.Put(in.Take(1), 8);
        }
        Check(in.Status());
        table.Put(record, 8 * numberSize);
    };
    std::uint32_t last = 1;
    for (std::uint32_t entry = 2; entry <= old.cnt; ++entry) {
        unt::RecordReader_t in(trim.source.mdr_file, old, entry);
        in.Skip(keySize);
        const std::uint32_t first = records.FirstFrom(in.Take(old.rec_sz - keySize));
        Check(in.Status());
        // No kept record follows this key, and later keys lead still further on.
        if (first > records.size()) {
            break;
        }
        // Measured in new numbers, from the last key written: an old interval of 2048 gives 1843,
        // so a gap of 1844 gets a key.
        if (first > last && first - last > interval) {
            // The key for record 1 waits until a second one is due, so a short table gets no keys.
            if (table.BitCount() == 0) {
                copyKey(1, 1);
            }
            copyKey(entry, first);
            last = first;
        }
    }
    return table.Finish(keySize + numberSize, old.flags);
}

}  // namespace mdr
