#include "RTE/partitions/cost_file.h"

#include <array>
#include <cstdlib>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/config/config.h"

namespace unt {
namespace {

//      0  16   area                    28  u32  offset of the matrix
//     16  u32  partitions              36  u32  size of a block
//     20  u32  side of a block         40  12   the tree
//     24  u32  bits 0-3: bits of a cost, less 8; bits 4-5: bytes of a base, less 1
//     56  u16  family
Status_t ReadHeader(MDB_ppd_wa_type& wa) {
    std::array<std::uint8_t, 60> bytes;
    UNT_TRY(partition_file::ReadHeader(wa, bytes));
    wa.stored_tree.partition_count = U32At(bytes, 16);
    wa.header.block_side = U32At(bytes, 20);
    wa.header.cost_bits = Bits(U32At(bytes, 24), 0, 4) + 8;
    wa.header.base_bytes = Bits(U32At(bytes, 24), 4, 2) + 1;
    wa.header.matrix_pos = partition_file::PlaceAt(wa, bytes, 28);
    wa.header.block_size = U32At(bytes, 36);
    partition_file::NoteTree(wa, bytes, 40);
    wa.family = U16At(bytes, 56);
    return Status_t::Ok;
}

std::uint64_t AreaOf(const MDB_ppd_wa_type& wa) {
    const MDB_bbox_type& box = wa.stored_tree.area;
    const std::uint64_t height = std::abs(std::int64_t{box.north} - box.south);
    return height * box.Width();
}

Status_t ChooseFile(HostIntf_t& host, const Trip_t& trip, MDB_ppd_wa_type& best) {
    SidHandle_t handle = 0;
    Status_t status = MDB_sid_iterate_first(host, sid_type::gcPpd, handle);
    for (; status == Status_t::Ok; status = MDB_sid_iterate_next(host, sid_type::gcPpd, handle)) {
        MDB_ppd_wa_type other;
        if (MDB_read_ppd_header(host, handle, other) == Status_t::Ok && other.Serves(trip) &&
            (!best.sid.file || AreaOf(other) < AreaOf(best))) {
            std::swap(best, other);
        }
        UNT_TRY(MDB_close_ppd_wa(other));
    }
    return status == Status_t::NotFound && best.sid.file ? Status_t::Ok : status;
}

Status_t Open(HostIntf_t& host, const Trip_t& trip, MDB_ppd_wa_type& wa) {
    UNT_TRY(ChooseFile(host, trip, wa));
    if (wa.header.block_side == 0) {
        return Status_t::Failure;
    }
    UNT_TRY(partition_file::LoadTree(wa));
    wa.start_partition = MDB_ppd_find_partition(wa, trip.start);
    wa.goal_partition = trip.goal ? MDB_ppd_find_partition(wa, *trip.goal) : gcNoPartition;
    return Status_t::Ok;
}

// The only number of the file whose highest byte comes first.
Status_t ReadBase(const MDB_ppd_wa_type& wa, FilePos_t block, std::uint32_t& base) {
    mdb_fbitbuf_tag_type reader;
    UNT_TRY(mdb_fbitbuf_init(wa.sid.file, block, 0, reader));
    UNT_TRY(mdb_fbitbuf_turn_highest_first(reader));
    return mdb_fbitbuf_fetch_rev(reader, base, wa.header.base_bytes * 8);
}

Status_t ReadCost(const MDB_ppd_wa_type& wa, std::uint32_t from, std::uint32_t to,
                  std::uint32_t& cost) {
    const MDB_ppd_header_type& header = wa.header;
    const std::uint64_t side = header.block_side;
    const std::uint64_t block = wa.stored_tree.partition_count / side * (from / side) + to / side;
    const std::uint64_t entry = side * (from % side) + to % side;
    // Each takes a byte at least. This also keeps the products below within 64 bits.
    if (block >= gcFilePosLimit || entry >= gcFilePosLimit) {
        return Status_t::Failure;
    }
    const FilePos_t blockPos = header.matrix_pos + block * header.block_size;
    std::uint32_t base = 0;
    UNT_TRY(ReadBase(wa, blockPos, base));

    const std::uint64_t bit = entry * header.cost_bits;
    mdb_fbitbuf_tag_type reader;
    std::uint32_t more = 0;
    UNT_TRY(mdb_fbitbuf_init(wa.sid.file, blockPos + header.base_bytes + bit / 8, bit % 8, reader));
    UNT_TRY(mdb_fbitbuf_fetch(reader, more, header.cost_bits));
    const bool isAllOnes = more == Bits(gcNone, 0, header.cost_bits);
    cost = isAllOnes ? gcNoConnection : LimitedCost(std::uint64_t{base} + more);
    return Status_t::Ok;
}

bool AreStored(const MDB_ppd_wa_type& wa, std::uint32_t from, std::uint32_t to) {
    return wa.is_open && std::max(from, to) < wa.stored_tree.partition_count;
}

}  // namespace

Status_t MDB_ppd_open_work_area(HostIntf_t& host, const Trip_t& trip, MDB_ppd_wa_type& wa) {
    UNT_TRY(MDB_close_ppd_wa(wa));
    const Status_t status = Open(host, trip, wa);
    if (status != Status_t::Ok) {
        (void)MDB_close_ppd_wa(wa);
    }
    return status;
}

Status_t MDB_close_ppd_wa(MDB_ppd_wa_type& wa) {
    const Status_t status = partition_file::GiveBack(wa);
    MDB_init_ppd_wa(wa);
    return status;
}

Status_t MDB_read_ppd_header(HostIntf_t& host, SidHandle_t handle, MDB_ppd_wa_type& wa) {
    UNT_TRY(partition_file::Borrow(host, handle, wa));
    const Status_t status = ReadHeader(wa);
    if (status != Status_t::Ok) {
        (void)MDB_close_ppd_wa(wa);
    }
    return status;
}

Status_t MDB_ppd_get_cost(const MDB_ppd_wa_type& wa, std::uint32_t from, std::uint32_t to,
                          std::uint32_t& cost) {
    cost = 0;
    return from != to && AreStored(wa, from, to) ? ReadCost(wa, from, to, cost) : Status_t::Ok;
}

Status_t MDB_ppd_get_cost_from_cache(MDB_ppd_wa_type& wa, std::uint32_t from, std::uint32_t to,
                                     CacheCounts_t* counts, std::uint32_t& cost) {
    cost = 0;
    if (!AreStored(wa, from, to)) {
        return Status_t::Ok;
    }
    if (from == to) {
        if (counts != nullptr) {
            ++counts->hits;
        }
        return Status_t::Ok;
    }
    return wa.cache.Get({from, to}, cost, counts,
                        [&](std::uint32_t& read) { return ReadCost(wa, from, to, read); });
}

Status_t MDB_ppd_get_cost_to_goal(MDB_ppd_wa_type& wa, const scposn_type& position,
                                  SearchDirection_t direction, CacheCounts_t* counts,
                                  std::uint32_t& cost) {
    const std::uint32_t here = MDB_ppd_find_partition(wa, position);
    return direction == SearchDirection_t::Forward
               ? MDB_ppd_get_cost_from_cache(wa, here, wa.goal_partition, counts, cost)
               : MDB_ppd_get_cost_from_cache(wa, wa.start_partition, here, counts, cost);
}

}  // namespace unt
