/*
 * Finds a radius file for a trip and answers how large the radii are for a partition, a point or
 * an area. Opening borrows a file, checks its type and version, reads the header and loads the
 * tree. The radii themselves stay in the file, which must therefore be open for as long as they
 * are asked for. Points and areas are turned into partitions by the tree, and each partition is
 * then looked up in the cache before its bits are read.
 */
#include "RTE/partitions/radius_file.h"

#include <algorithm>
#include <array>
#include <memory>

#include "UNT/core/bits/bit_reader.h"

namespace unt {
namespace {

constexpr std::uint8_t gcOldestVersion = 2;
constexpr std::uint8_t gcVariants = 2;
constexpr unsigned gcDirections = 2;

bool IsReadable(const MDB_sid_wa_type& sid) {
    return sid.sid_type == sid_type::gcRlr && sid.body_version >= gcOldestVersion;
}

//      0  16   area                    26  u32  offset of the radii
//     16  u16  family                  30  u32  their size
//     18  u32  partitions              34  12   the tree
//     22  u32  bits 0-2: first level; 3-5: level limit; 6-8: n, for radii of 4n + 4 bits
Status_t ReadHeader(MDB_rlr_wa_type& wa) {
    std::array<std::uint8_t, 50> bytes;
    UNT_TRY(partition_file::ReadHeader(wa, bytes));
    wa.family = U16At(bytes, 16);
    // The count is needed here for the record size, and later by LoadTree and as the limit for
    // lookups.
    const std::uint32_t partitions = wa.stored_tree.partition_count = U32At(bytes, 18);
    const std::uint32_t coding = U32At(bytes, 22);
    wa.header.first_level = Bits(coding, 0, 3);
    wa.header.level_limit = Bits(coding, 3, 3);
    // n is 0 to 7, so a radius has 4 to 32 bits; n = 3 gives 16.
    wa.header.radius_bits = Bits(coding, 6, 3) * 4 + 4;
    wa.header.radii_pos = partition_file::PlaceAt(wa, bytes, 26);
    // The header has the size of all records together: 160 bytes for 4 partitions make 40 each.
    // Without partitions the division is left out, and LoadTree then refuses the file.
    wa.header.record_size = partitions != 0 ? U32At(bytes, 30) / partitions : 0;
    partition_file::NoteTree(wa, bytes, 34);
    return Status_t::Ok;
}

// An early return may leave a file borrowed, so the caller must pass the result through
// CloseUnlessOk. When the files run out, the status of the iteration is the answer.
Status_t OpenFirstThatServes(HostIntf_t& host, const Trip_t& trip, MDB_rlr_wa_type& wa) {
    SidHandle_t handle = 0;
    Status_t status = MDB_sid_iterate_first(host, sid_type::gcRlr, handle);
    for (; status == Status_t::Ok; status = MDB_sid_iterate_next(host, sid_type::gcRlr, handle)) {
        UNT_TRY(partition_file::Borrow(host, handle, wa));
        if (IsReadable(wa.sid)) {
            UNT_TRY(ReadHeader(wa));
            if (wa.Serves(trip)) {
                return partition_file::LoadTree(wa);
            }
        }
        // This also clears what the header of the unsuitable file left in the work area.
        UNT_TRY(MDB_rlr_close_work_area(wa));
    }
    return status;
}

Status_t OpenOne(HostIntf_t& host, SidHandle_t handle, MDB_rlr_wa_type& wa) {
    UNT_TRY(partition_file::Borrow(host, handle, wa));
    // The caller chose this file, so there is no other to go on to as in the search above.
    if (!IsReadable(wa.sid)) {
        return Status_t::Failure;
    }
    UNT_TRY(ReadHeader(wa));
    return partition_file::LoadTree(wa);
}

Status_t CloseUnlessOk(Status_t status, MDB_rlr_wa_type& wa) {
    if (status != Status_t::Ok) {
        (void)MDB_rlr_close_work_area(wa);
    }
    // The first failure is reported, whatever closing answers.
    return status;
}

// A partition's record has four equal parts: for each variant forward, and then backward.
FilePos_t PlaceOfRadii(const rlr_header_type& header, const RadiiKey_t& key) {
    // Variant 1 backward is part 1 * 2 + 1 = 3. With records of 40 bytes a part has 10, so for
    // partition 2 it begins 80 + 30 = 110 bytes after `radii_pos`.
    const unsigned part =
        key.variant * gcDirections + (key.direction == SearchDirection_t::Forward ? 0 : 1);
    const FilePos_t partSize = header.record_size / (gcVariants * gcDirections);
    return header.radii_pos + FilePos_t{key.partition} * header.record_size + part * partSize;
}

Status_t ReadRadii(const MDB_rlr_wa_type& wa, const RadiiKey_t& key, LevelRadii_t& radii) {
    // The header can name levels up to 7, so both ends are cut to the size of the array. With
    // first 1 and limit 3, level 0 gets 0, levels 1 and 2 are read, and the rest stay unlimited.
    const std::size_t first = std::min<std::size_t>(wa.header.first_level, gcRadiusLevels);
    const std::size_t limit = std::min<std::size_t>(wa.header.level_limit, gcRadiusLevels);
    radii = gcUnlimitedRadii;
    std::fill_n(radii.begin(), first, 0);

    mdb_fbitbuf_tag_type reader;
    if (first < limit) {
        UNT_TRY(mdb_fbitbuf_init(wa.sid.file, PlaceOfRadii(wa.header, key), 0, reader));
    }
    for (std::size_t level = first; level < limit; ++level) {
        std::uint32_t radius = 0;
        UNT_TRY(mdb_fbitbuf_fetch(reader, radius, wa.header.radius_bits));
        // A stored 0 means that there is no limit, not a radius of 0.
        radii[level] = radius != 0 ? radius : gcUnlimitedRadius;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_rlr_open_work_area(HostIntf_t& host, const Trip_t& trip, MDB_rlr_wa_type& wa) {
    // A work area that is used again gives back its old file first. If that fails, nothing new is
    // opened.
    UNT_TRY(MDB_rlr_close_work_area(wa));
    return CloseUnlessOk(OpenFirstThatServes(host, trip, wa), wa);
}

Status_t MDB_rlr_open_work_area_from_sid(HostIntf_t& host, SidHandle_t handle,
                                         MDB_rlr_wa_type& wa) {
    UNT_TRY(MDB_rlr_close_work_area(wa));
    return CloseUnlessOk(OpenOne(host, handle, wa), wa);
}

Status_t MDB_rlr_close_work_area(MDB_rlr_wa_type& wa) {
    const Status_t status = partition_file::GiveBack(wa);
    // Must follow GiveBack, which needs the host and `sid`. It runs even when that fails, so a
    // second close does nothing. The cache is dropped too and has to be created again after the
    // next opening.
    MDB_rlr_init_work_area(wa);
    return status;
}

Status_t MDB_rlr_create_cache(MDB_rlr_wa_type& wa, std::span<std::byte> memory,
                              std::uint16_t capacity, std::size_t& size) {
    using Entry_t = decltype(wa.cache)::Entry_t;
    size = capacity * sizeof(Entry_t);
    if (size > memory.size()) {
        return Status_t::Full;
    }
    auto* const entries = reinterpret_cast<Entry_t*>(memory.data());
    std::uninitialized_value_construct_n(entries, capacity);
    // Replaces the whole cache, so radii kept earlier are forgotten, while `cache_counts` runs on.
    // The entries live in the caller's memory, which must last as long as the cache is used.
    wa.cache = {{.records = {entries, capacity}}};
    return Status_t::Ok;
}

Status_t MDB_rlr_get_radii_for_partition(MDB_rlr_wa_type& wa, std::uint32_t partition,
                                         std::uint8_t variant, SearchDirection_t direction,
                                         LevelRadii_t& radii) {
    radii = gcUnlimitedRadii;
    // Variant 2 would be part 4, which is already in the record of the next partition.
    if (variant >= gcVariants) {
        return Status_t::Failure;
    }
    // gcNoPartition ends here too, so a point outside the tree gets unlimited radii without a
    // read.
    if (partition >= wa.stored_tree.partition_count) {
        return Status_t::Ok;
    }
    const RadiiKey_t key{partition, variant, direction};
    // Radii are kept only after a read that succeeded, so a failed one is tried again next time.
    return wa.cache.Get(key, radii, &wa.cache_counts,
                        [&](LevelRadii_t& read) { return ReadRadii(wa, key, read); });
}

Status_t MDB_rlr_get_radii_for_point(MDB_rlr_wa_type& wa, const scposn_type& position,
                                     std::uint8_t variant, SearchDirection_t direction,
                                     LevelRadii_t& radii) {
    const std::uint32_t partition = MDB_ntp_get_partition_from_point(wa.tree, position);
    return MDB_rlr_get_radii_for_partition(wa, partition, variant, direction, radii);
}

Status_t MDB_rlr_get_radii_for_bbox(MDB_rlr_wa_type& wa, const MDB_bbox_type& area,
                                    std::uint8_t variant, SearchDirection_t direction,
                                    LevelRadii_t& radii) {
    // Starts from 0 so that any radius can replace it. `meetsAny` is needed because these zeros
    // would otherwise be the answer for an area that meets nothing.
    LevelRadii_t largest{};
    bool meetsAny = false;
    UNT_TRY(ForEachPartitionIn(wa.tree, area, [&](std::uint32_t partition) {
        UNT_TRY(MDB_rlr_get_radii_for_partition(wa, partition, variant, direction, radii));
        std::ranges::transform(largest, radii, largest.begin(), std::ranges::max);
        meetsAny = true;
        return Status_t::Ok;
    }));
    if (!meetsAny) {
        // Gives unlimited radii, but still refuses a wrong variant, which the loop had no chance
        // to do.
        return MDB_rlr_get_radii_for_partition(wa, gcNoPartition, variant, direction, radii);
    }
    radii = largest;
    return Status_t::Ok;
}

}  // namespace unt
