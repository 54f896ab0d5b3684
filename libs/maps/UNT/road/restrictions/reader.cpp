/*
 * Walks the restrictions of a node from the nearest level to the widest: those its references
 * name, then those of its block, then those of the whole map. At each level a call for the first
 * restriction sets up a walk, and calls for the next move it on until NotFound. The calls for all
 * levels chain these and use one area walk for block and map in turn. References end with a marked
 * one, the other two levels at a position.
 */
#include "UNT/road/restrictions/reader.h"

#include "UNT/road/graph/blocks.h"
#include "UNT/road/restrictions/records.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;
using Mask_t = MDB_rte_restr_type_mask_type;

// In `nod_restr_flags`.
constexpr unsigned gcHasFlagByteBit = 0;

LinkRestrictionWalk_t WalkFrom(const MDB_rte_nod_wa_type& map, FilePos_t pos,
                               const MDB_rte_node_block_type& block,
                               MDB_rte_adj_link_cache_type* cache = nullptr) {
    // The walk keeps a pointer to the block, which must outlive it. It also expects at least one
    // reference at `pos`, as only a reference itself can tell that it is the last.
    return {RestrictionRefSize(block), {map.nod_wa.nod_file, pos}, &block, cache};
}

// The top bit of a reference marks the node's last.
Status_t ReadReference(LinkRestrictionWalk_t& walk, std::uint32_t& offset) {
    const unsigned topBit = walk.reference_size * 8 - 1;
    std::uint32_t reference = 0;
    UNT_TRY(mdb_fbuf_fetch(walk.references, reference, walk.reference_size));
    // A one-byte 0x85 gives offset 5 and ends the list. The size is 0 from then on, so callers
    // must test it before they read again.
    offset = Bits(reference, 0, topBit);
    if (Bit(reference, topBit)) {
        walk.reference_size = 0;
    }
    return Status_t::Ok;
}

Status_t ReadNextOfArea(const MDB_rte_nod_wa_type& map, AreaRestrictionWalk_t& walk,
                        RestrictionLevel_t level, Restriction_t& restriction) {
    // The position alone decides where an area ends; an empty one gives NotFound at once, and a
    // used up one on each further call.
    if (walk.records.fbuf_pos >= walk.end) {
        return Status_t::NotFound;
    }
    UNT_TRY(MDB_get_high_level_restr(map.nod_wa, walk.records, walk.has_flag_byte, restriction));
    restriction.restr_level = level;
    return Status_t::Ok;
}

// Goes on to the next level when one is used up.
Status_t ReadNextOfAnyLevel(const MDB_rte_nod_wa_type& map, RestrictionWalk_t& walk,
                            Restriction_t& restriction, const Mask_t& mask) {
    using enum RestrictionLevel_t;
    Status_t status = walk.level == Link
                          ? MDB_rte_get_next_link_level_restr(map, walk.links, restriction, mask)
                          : ReadNextOfArea(map, walk.area, walk.level, restriction);
    // The two tests follow each other without an else, so that an empty block level leads on to
    // the map within the same call. Only NotFound moves on; a failed read is returned and the
    // level stays.
    if (status == Status_t::NotFound && walk.level == Link) {
        walk.level = Block;
        status =
            MDB_rte_get_first_block_level_restr(map, *walk.links.block, walk.area, restriction);
    }
    if (status == Status_t::NotFound && walk.level == Block) {
        walk.level = Map;
        status = MDB_rte_get_first_nod_level_restr(map, walk.area, restriction);
    }
    return status;
}

}  // namespace

Status_t MDB_get_restriction_offsets(const MDB_rte_nod_wa_type& map, FilePos_t pos,
                                     const MDB_rte_node_block_type& block,
                                     std::span<std::uint32_t> offsets, std::size_t& count) {
    LinkRestrictionWalk_t walk = WalkFrom(map, pos, block);
    // Stops with Ok when the offsets are full, even if references remain, so a count equal to the
    // room may mean that there are more.
    for (count = 0; count < offsets.size() && walk.reference_size != 0;) {
        UNT_TRY(ReadReference(walk, offsets[count]));
        // An offset must lie inside the block's restriction area: with a length of 100, 99 passes
        // and 100 fails. The count then includes the bad one.
        if (offsets[count++] >= block.restr_area_len) {
            return Status_t::Failure;
        }
    }
    return Status_t::Ok;
}

Status_t mdb_move_past_restrictions(const MDB_rte_nod_wa_type& map,
                                    const MDB_rte_node_block_type& block, FilePos_t& pos) {
    LinkRestrictionWalk_t walk = WalkFrom(map, pos, block);
    // The number of references is not known beforehand, so each is read for its top bit. `pos`
    // changes only on success.
    for (std::uint32_t offset = 0; walk.reference_size != 0;) {
        UNT_TRY(ReadReference(walk, offset));
    }
    pos = walk.references.fbuf_pos;
    return Status_t::Ok;
}

Status_t MDB_rte_get_first_link_level_restr(const MDB_rte_nod_wa_type& map, FilePos_t pos,
                                            const MDB_rte_node_block_type& block,
                                            LinkRestrictionWalk_t& walk, Restriction_t& restriction,
                                            MDB_rte_adj_link_cache_type* cache,
                                            const Mask_t& mask) {
    walk = WalkFrom(map, pos, block, cache);
    return MDB_rte_get_next_link_level_restr(map, walk, restriction, mask);
}

Status_t MDB_rte_get_next_link_level_restr(const MDB_rte_nod_wa_type& map,
                                           LinkRestrictionWalk_t& walk, Restriction_t& restriction,
                                           const Mask_t& mask) {
    // Restrictions outside the mask are skipped, but they were read into `restriction`, so after
    // NotFound it may hold one of them.
    while (walk.reference_size != 0) {
        std::uint32_t offset = 0;
        UNT_TRY(ReadReference(walk, offset));
        UNT_TRY(MDB_rte_get_restr(map, *walk.block, restriction, offset, walk.cache, mask));
        if (mask.Has(restriction.restr_type)) {
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

Status_t MDB_rte_get_first_block_level_restr(const MDB_rte_nod_wa_type& map,
                                             const MDB_rte_node_block_type& block,
                                             AreaRestrictionWalk_t& walk,
                                             Restriction_t& restriction) {
    walk = {};
    // Only format 2 has a block level. NotFound rather than Failure lets a walk over all levels go
    // on to the map.
    if (!map.nod_wa.IsFormat2() || block.blk_restr_len == 0) {
        return Status_t::NotFound;
    }
    FilePos_t start = 0;
    UNT_TRY(mdb_rte_get_blk_block_restr_offset_frmt2(map.nod_wa, block, start));
    walk = {{map.nod_wa.nod_file, start}, start + block.blk_restr_len, block.blk_restr_flag};
    return MDB_rte_get_next_block_level_restr(map, walk, restriction);
}

Status_t MDB_rte_get_next_block_level_restr(const MDB_rte_nod_wa_type& map,
                                            AreaRestrictionWalk_t& walk,
                                            Restriction_t& restriction) {
    // Failure, since no walk of this level can have begun in another format.
    return map.nod_wa.IsFormat2()
               ? ReadNextOfArea(map, walk, RestrictionLevel_t::Block, restriction)
               : Status_t::Failure;
}

Status_t MDB_rte_get_first_nod_level_restr(const MDB_rte_nod_wa_type& map,
                                           AreaRestrictionWalk_t& walk,
                                           Restriction_t& restriction) {
    const MDB_nod_wa_type& nod = map.nod_wa;
    walk = {{nod.nod_file, nod.nod_restr_ofs},
            FilePos_t{nod.nod_restr_ofs} + nod.nod_restr_len,
            Bit(nod.nod_restr_flags, gcHasFlagByteBit)};
    return MDB_rte_get_next_nod_level_restr(map, walk, restriction);
}

Status_t MDB_rte_get_next_nod_level_restr(const MDB_rte_nod_wa_type& map,
                                          AreaRestrictionWalk_t& walk, Restriction_t& restriction) {
    return ReadNextOfArea(map, walk, RestrictionLevel_t::Map, restriction);
}

Status_t MDB_rte_get_first_restr_all_levels(const MDB_rte_nod_wa_type& map, FilePos_t pos,
                                            const MDB_rte_node_block_type& block,
                                            RestrictionWalk_t& walk, Restriction_t& restriction,
                                            MDB_rte_adj_link_cache_type* cache, const Mask_t& mask,
                                            bool withLinks) {
    walk = {WalkFrom(map, pos, block, cache), {}, RestrictionLevel_t::Link};
    if (!withLinks) {
        // A size of 0 makes the link level look used up, so the first call goes straight to the
        // block, which it still takes from `walk.links`.
        walk.links.reference_size = 0;
    }
    return MDB_rte_get_next_restr_all_levels(map, walk, restriction, mask);
}

Status_t MDB_rte_get_next_restr_all_levels(const MDB_rte_nod_wa_type& map, RestrictionWalk_t& walk,
                                           Restriction_t& restriction, const Mask_t& mask) {
    // Block and map restrictions come unfiltered, so the mask is applied here. The loop ends at
    // the latest with the map's NotFound.
    do {
        UNT_TRY(ReadNextOfAnyLevel(map, walk, restriction, mask));
    } while (!mask.Has(restriction.restr_type));
    return Status_t::Ok;
}

//     0  u8   kind
//     1  u16  flags
//     3       the value, in as many bytes as the flags say
Status_t MDB_rte_get_trans_mod(std::uint32_t& pos, const File_t& file,
                               MDB_rte_trans_mod_type& modifier) {
    std::array<std::uint8_t, 3> head;
    UNT_TRY(mdb_fread(file, pos, head));
    modifier = {static_cast<ModifierKind_t>(head[0]), U16At(head, 1)};

    std::array<std::uint8_t, 7> longest;
    const std::span value = std::span(longest).first(modifier.ValueSize());
    // Goes on from where the read of the head ended, so no other read of the file may come between
    // the two.
    UNT_TRY(mdb_fread_on(file, value));
    modifier.value = LittleEndian(value);
    // A two-byte value moves the place by 5; a failed read leaves it where it was.
    pos += head.size() + value.size();
    return Status_t::Ok;
}

}  // namespace unt
