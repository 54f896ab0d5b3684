/*
 * Decodes what the routing graph stores about a link: its id, attributes, access classes, type and
 * activities. Records of format 2 have no fixed layout, so RecordReader_t takes their fields one
 * after another from a bit buffer, with widths from the block's header and the file's flags; each
 * field must be taken in order, even if its value is dropped, or the later ones shift. Searches by
 * id read only the start of each record, and a caller that needs more reads the record found once
 * again. Records of format 1 are plain bytes and fill in fewer fields of the same structure.
 */
#include "UNT/road/links/link_records.h"

#include <algorithm>
#include <bit>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/packing.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/shape_records.h"

namespace unt {
namespace {

using Block_t = MDB_rte_node_block_type;
using Record_t = MDB_rte_link_info_frmt2_type;

// Also given to links whose block or format stores no limit, so that readers need not tell the
// cases apart.
constexpr std::uint32_t cNoSpeedLimit = 7;

// For each optional bit of a group, the bit of the record in memory that it becomes.
constexpr std::uint8_t cFirstGroup[] = {12, 13, 14, 20, 21, 22, 23, 25};
constexpr std::uint8_t cSecondGroup[] = {24, 26, 29, 27, 28, 30};  // two more go to `lnk_flags2`
constexpr std::uint8_t cThirdGroup[] = {3, 2, 4};                  // of `lnk_attrs2`

// The optional bits that drawing needs.
constexpr std::uint32_t cDrawnOptions = 1u << 12 | 1u << 13 | 1u << 25 | 1u << 29;
// The low 8 bits of the head, the speed limit in bits 8 to 11, and the other 4 bits of the head
// from bit 16.
constexpr std::uint32_t cHeadAndLimit = 0x000F0FFF;

// Moves bit i of `group` to the place that `places[i]` names, and drops bits for which the table
// has no entry. With the first group, 0x30 turns into bits 21 and 22.
std::uint32_t Placed(std::uint32_t group, std::span<const std::uint8_t> places) {
    std::uint32_t bits = 0;
    for (std::size_t i = 0; i < places.size() && group >> i != 0; ++i) {
        bits |= Bits(group, i, 1) << places[i];
    }
    return bits;
}

// A record of format 2 is a string of bits. The block and the file's flags tell which fields it
// has, and how wide they are:
//
//     12    the head
//     8-    the link's id; or its distance from the block's base, and how far its first node lies
//           before the block's header
//     1-8   its entry in the block's table of access classes
//     6     two speed classes for the rush hours
//     3-4   its speed limit
//     ...   the first group of optional bits, its preferred mask's entry, the second group, its
//           vehicle modifiers' entry, 2 bits of `lnk_attrs2`, `lnk_byte`, the third group, its
//           activity markers' entry, `lnk_extra`, 3 unused bits, `popularity_no`
class RecordReader_t {
public:
    // Keeps references, so the file and the block must outlive the reader.
    RecordReader_t(const MDB_nod_wa_type& nod, const Block_t& block) : mNod(nod), mBlock(block) {}

    // Reads the head and the id, and clears the other fields.
    Status_t ReadId(Record_t& link, bool withOtherNode);
    // Goes on where ReadId() stopped, so it must follow it for the same record.
    Status_t ReadRest(Record_t& link, bool full);

private:
    // 0 after a failure, which Status() tells.
    std::uint32_t Take(unsigned width) {
        std::uint32_t value = 0;
        // A width of 0 stands for a field that the record lacks, and takes nothing from the
        // buffer.
        mHasFailed |= width != 0 && mdb_fbitbuf_fetch(mIn, value, width) != Status_t::Ok;
        return value;
    }
    // The mask tells which bits of the group are stored. They lie side by side in the record and
    // are spread to their places: with the mask 0x84, a stored 3 becomes 0x84.
    std::uint32_t TakeGroup(std::uint8_t mask) {
        return mask != 0 ? SpreadBits(Take(std::popcount(mask)), mask) : 0;
    }
    std::uint32_t TakeSpeedLimit();
    std::uint32_t TakeFirstGroup();
    void TakeLastFields(Record_t& link);
    Status_t LookUpClass(std::uint32_t entry, Record_t& link) const;
    Status_t Status() const { return mHasFailed ? Status_t::Failure : Status_t::Ok; }

    const MDB_nod_wa_type& mNod;
    const Block_t& mBlock;
    mdb_fbitbuf_tag_type mIn;
    // ReadId() does not clear this, so after one failure the reader reports Failure for any
    // further record.
    bool mHasFailed = false;
};

Status_t RecordReader_t::ReadId(Record_t& link, bool withOtherNode) {
    using namespace blk_flag;
    // Keeps only the map and the index that the caller set, so nothing of an earlier record
    // survives.
    link = {.map_id = link.map_id, .blk_id = mBlock.blk_id, .lnk_ndx = link.lnk_ndx};
    const unsigned idBits = Bits(mBlock.blk_flags, gcLinkIdWidthAt, gcLinkIdWidthBits) + 8;
    const unsigned backBits = Bits(mBlock.blk_flags, gcBackOffsetWidthAt, gcBackOffsetWidthBits);
    // The distance is cut out of the id's bits. Were it as wide as the id, the subtraction below
    // would leave no bits or wrap.
    if (link.lnk_ndx >= mBlock.lnk_info_cnt || idBits <= backBits) {
        return Status_t::Failure;
    }
    // Records are not aligned to bytes. With 50 bits each, record 3 starts at bit 150, which is
    // bit 6 of byte 18.
    const std::uint32_t firstBit = link.lnk_ndx * mBlock.lnk_info_bits;
    UNT_TRY(mdb_fbitbuf_init(mNod.nod_file, FilePos_t{mBlock.lnk_info_pos} + firstBit / 8,
                             firstBit % 8, mIn));
    link.lnk_attrs = Take(8);
    link.lnk_attrs |= Take(4) << lnk_attr::gcHeadFlagsAt;
    // Without this flag the id is stored whole, there is no distance, and `lnk_other_node` keeps
    // its default. With it, fewer bits suffice, as they count from the block's base.
    if ((link.lnk_attrs & lnk_attr::gcStartsInBlock) == 0) {
        link.lnk_id = Take(idBits);
        return Status();
    }
    link.lnk_id = mBlock.lnk_base + Take(idBits - backBits);
    const std::uint32_t back = Take(backBits);
    if (withOtherNode) {
        // The shifts are checked before use, since shifting by the width of a type or more is
        // undefined.
        if (mNod.blk_shift >= 32 || mNod.node_shift >= 32) {
            return Status_t::Failure;
        }
        const FilePos_t header = FilePos_t{static_cast<std::uint32_t>(mBlock.blk_id)}
                                 << mNod.blk_shift;
        // The first node cannot lie before the section. The difference would wrap then, so the
        // record counts as failed. Block 1 with a shift of 4 starts at 16; a distance of 6 leads
        // to 10, and a node shift of 1 makes that node 5.
        mHasFailed |= back > header;
        link.lnk_other_node = (header - back) >> mNod.node_shift;
    }
    return Status();
}

// Bit 3 of the result tells miles from kilometres. A block with a single unit leaves that bit out
// of its records, so a stored 5 in miles becomes 13. A block with both stores all 4 bits, and one
// without limits stores nothing.
std::uint32_t RecordReader_t::TakeSpeedLimit() {
    enum Form_t { None, Kilometres, Miles, Either };
    switch (Bits(mBlock.blk_flags, blk_flag::gcSpeedLimitFormAt, blk_flag::gcSpeedLimitFormBits)) {
        case Kilometres:
            return Take(3);
        case Miles:
            return Take(3) | 1 << 3;
        case Either:
            return Take(4);
        default:
            return cNoSpeedLimit;
    }
}

// Bits 4 and 5 make one number. A block that stores only its upper bit has the lower one set.
std::uint32_t RecordReader_t::TakeFirstGroup() {
    // With the mask 0x20 a stored 1 gives 0x30, and a stored 0 gives 0x10.
    const std::uint8_t mask = mBlock.lnk_opt_mask1;
    return TakeGroup(mask) | (Bit(mask, 5) && !Bit(mask, 4) ? 1 << 4 : 0);
}

void RecordReader_t::TakeLastFields(Record_t& link) {
    const unsigned extraBits = Bits(mNod.lnk_ext_flags, 4, 5);
    const unsigned unusedBits = Bit(mNod.lnk_ext_flags, 13) ? 3 : 0;
    const unsigned popularityBits = Bits(mNod.popularity_hdr[0], 0, 5) + 1;
    // Entries count from 1 and 0 means none, so n entries need as many bits as the number n
    // itself: 2 bits for 2 entries.
    link.veh_mod_ndx = Take(std::bit_width(mBlock.veh_mod.cnt));
    link.lnk_attrs2 = Take((mBlock.blk_flags3 & blk_flag3::gcLinkAttrs2) != 0 ? 2 : 0);
    link.lnk_byte = Take((mBlock.blk_flags2 & blk_flag2::gcLinkByte) != 0 ? 8 : 0);
    // The third group lands on bits 2 to 4, clear of the two bits taken above.
    link.lnk_attrs2 |= Placed(TakeGroup(mBlock.blk_attr3), cThirdGroup);
    link.act_mrk_ndx = Take(std::bit_width(mBlock.act_mrk.cnt));
    link.lnk_extra = Take(mBlock.LinksHaveExtra() ? extraBits : 0);
    // Taken only to bring the buffer to `popularity_no`.
    Take(unusedBits);
    link.popularity_no = Take(mBlock.LinksHavePopularity() ? popularityBits : 0);
}

// Entry 0 means that the link has no class of its own, and the default stays. The others count
// from 1, so entry 1 is at the start of the table.
Status_t RecordReader_t::LookUpClass(std::uint32_t entry, Record_t& link) const {
    if (entry == 0) {
        return Status_t::Ok;
    }
    if (entry > mBlock.lnk_class_cnt) {
        return Status_t::Failure;
    }
    const FilePos_t pos = mBlock.lnk_class_pos + FilePos_t{entry - 1} * sizeof link.lnk_class;
    return mdb_fread_number(mNod.nod_file, pos, link.lnk_class);
}

Status_t RecordReader_t::ReadRest(Record_t& link, bool full) {
    using namespace blk_flag2;
    const bool hasClass = (mBlock.blk_flags & blk_flag::gcLinkClasses) != 0;
    // The field is at least one bit wide, even when the table is empty.
    const std::uint32_t classEntry = Take(hasClass ? std::bit_width(mBlock.lnk_class_cnt | 1u) : 0);
    // The speed classes for the rush hours are passed over.
    Take(mNod.HasFlag(graph_flag::gcRushHours) ? 6 : 0);
    link.lnk_attrs |= TakeSpeedLimit() << lnk_attr::gcSpeedLimitAt;
    link.lnk_attrs |= Placed(TakeFirstGroup(), cFirstGroup);
    const unsigned preferredBits =
        Bits(mBlock.blk_flags2, gcPreferredIndexWidthAt, gcPreferredIndexWidthBits) + 1;
    const std::uint32_t preferredEntry =
        Take((mBlock.blk_flags2 & gcPreferredMasks) != 0 ? preferredBits : 0);
    // Drawing needs bit 29, which comes from this group, so a short read cannot stop any sooner.
    const std::uint32_t secondGroup = TakeGroup(mBlock.lnk_opt_mask2);
    link.lnk_attrs |= Placed(secondGroup, cSecondGroup);
    if (!full) {
        // Clears the options that are not meant for drawing, so that a short record never looks
        // like a full one with other values. The fields after this point keep their defaults.
        link.lnk_attrs &= cHeadAndLimit | cDrawnOptions;
        return Status();
    }
    // The first six bits have been placed above; bits 6 and 7 come down to 0 and 1. The group 0x84
    // thus gives 2.
    link.lnk_flags2 = secondGroup >> std::size(cSecondGroup);
    TakeLastFields(link);
    // A failed Take() yields 0, which would pass for "no entry", so failures are reported before
    // the tables are read.
    UNT_TRY(Status());
    link.prfrd_mask = mdb_get_node_block_prfrd_mask_from_ndx_frmt2(mNod, mBlock, preferredEntry);
    return LookUpClass(classEntry, link);
}

// A record of format 1; a short one lacks the last bytes:
//
//     u24   the link's id (22 bits), and bits 8 and 9 of its class
//     u8    its attributes
//     u8    the low bits of its class
Status_t ReadClassicRecord(const MDB_nod_wa_type& nod, Record_t& link) {
    // The records follow the header of their block at once.
    constexpr std::size_t cBlockHeaderSize = 9;
    FilePos_t header = 0;
    if (PlaceInSection(nod.nod1_ofs, nod.nod1_len, link.blk_id, nod.blk_shift, header) !=
        Status_t::Ok) {
        return Status_t::Failure;
    }
    std::array<std::uint8_t, 5> bytes{};
    // A record shorter than 5 bytes leaves the rest at 0, so one of 4 bytes has no low bits of a
    // class. Of a longer one only the first 5 are read, though the full size still sets the
    // distance to the next.
    const auto stored = std::span(bytes).first(std::min<std::size_t>(nod.lnk_rec_sz, bytes.size()));
    UNT_TRY(mdb_fread(nod.nod_file,
                      header + cBlockHeaderSize + FilePos_t{link.lnk_ndx} * nod.lnk_rec_sz,
                      stored));
    link.lnk_id = Bits(U24At(bytes, 0), 0, 22);
    link.lnk_attrs = bytes[3] | cNoSpeedLimit << lnk_attr::gcSpeedLimitAt;
    // The top two bits of the third byte are bits 8 and 9 of the class: 0x40 there and 0x05 in the
    // last byte make 0x105.
    link.lnk_class = Bits(bytes[2], 6, 2) << 8 | bytes[4];
    return Status_t::Ok;
}

Status_t ReadRecord2(const MDB_nod_wa_type& nod, const Block_t& block, Record_t& link, bool full) {
    RecordReader_t reader(nod, block);
    UNT_TRY(reader.ReadId(link, false));
    return full ? reader.ReadRest(link, true) : Status_t::Ok;
}

// An entry of the table of types begins with a u16: the type (6 bits), and in its high byte the
// first record of the run.
Status_t ReadRunStart(const MDB_nod_wa_type& nod, const Block_t& block, unsigned index,
                      std::uint16_t& entry) {
    const FilePos_t pos = block.lnk_type_pos + FilePos_t{index} * nod.lnk_type_rec_sz;
    return mdb_fread_number(nod.nod_file, pos, entry);
}

// The record with the highest id that is not above `linkId`.
Status_t FindRecord(const MDB_nod_wa_type& nod, const Block_t& block, std::uint32_t linkId,
                    Record_t& best) {
    // Looks at the records one by one, as they need not be sorted by id, and stops early at an
    // exact match. `best` must come in without an id or index; it leaves with only the fields that
    // ReadId() sets.
    RecordReader_t reader(nod, block);
    Record_t link;
    for (link.lnk_ndx = 0; link.lnk_ndx < block.lnk_info_cnt && best.lnk_id != linkId;
         ++link.lnk_ndx) {
        UNT_TRY(reader.ReadId(link, false));
        if (link.lnk_id <= linkId && (best.lnk_id == gcNone || link.lnk_id > best.lnk_id)) {
            best = link;
        }
    }
    // The index is still unset if all the ids lie above `linkId`.
    return best.lnk_ndx != gcNoLinkIndex ? Status_t::Ok : Status_t::Failure;
}

// A vehicle to which the link is closed keeps the defaults.
Status_t FillActivities(const MDB_nod_wa_type& nod, const Block_t& block, const Record_t& link,
                        MDB_rte_link_activity_info_type& activities) {
    // The kinds of all vehicles share one array, and `first` is where those of the current vehicle
    // begin.
    std::size_t first = 0;
    for (std::uint8_t vehicle = 0; vehicle < _MDB_rte_vehicle_subtype_count.size(); ++vehicle) {
        const unsigned count = _MDB_rte_vehicle_subtype_count[vehicle];
        // A set bit in the class closes the link to that vehicle. Its masks are not looked up
        // then, and the values below give "allowed" and "not marked".
        const bool isOpen = count != 0 && !Bit(link.lnk_class, vehicle);
        std::uint32_t forbidden = 0, unmarked = ~0u;
        if (isOpen && link.veh_mod_ndx != 0) {
            UNT_TRY(
                mdb_get_node_block_veh_mod_frmt2(nod, block, link.veh_mod_ndx, vehicle, forbidden));
        }
        if (isOpen && link.act_mrk_ndx != 0) {
            UNT_TRY(mdb_get_node_block_act_marker_frmt2(nod, block, link.act_mrk_ndx, vehicle,
                                                        unmarked));
        }
        for (unsigned i = 0; i < count; ++i) {
            activities.allowed[first + i] = !Bit(forbidden, i);
            activities.marked[first + i] = !Bit(unmarked, i);
        }
        // Also runs for closed vehicles; otherwise the slots of all later vehicles would shift.
        first += count;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_rte_get_link_info_by_index(const MDB_rte_nod_wa_type& map, Record_t& link,
                                        const Block_t* block, MDB_rte_adj_link_cache_type* cache,
                                        bool idOnly) {
    // Only the three parts that identify the record survive. The cache compares just these.
    link = {.map_id = map.map_id, .blk_id = link.blk_id, .lnk_ndx = link.lnk_ndx};
    if (link.lnk_ndx == gcNoLinkIndex) {
        return Status_t::Failure;
    }
    // A cache without room for records counts as none.
    const bool isCached = cache != nullptr && !cache->links.records.empty();
    const auto read = [&](Record_t& record) {
        if (!map.nod_wa.IsFormat2()) {
            return ReadClassicRecord(map.nod_wa, record);
        }
        if (block != nullptr) {
            // A record that goes into the cache is read in full even if only the id is wanted now,
            // since a later caller may need the rest.
            return ReadRecord2(map.nod_wa, *block, record, isCached || !idOnly);
        }
        Block_t header{.blk_id = record.blk_id};
        UNT_TRY(MDB_rte_get_node_block_header(map, header, cache));
        return ReadRecord2(map.nod_wa, header, record, isCached || !idOnly);
    };
    const auto matches = [&link](const Record_t& kept) {
        return kept.lnk_ndx == link.lnk_ndx && kept.blk_id == link.blk_id &&
               kept.map_id == link.map_id;
    };
    return isCached ? cache->links.Get(matches, link, read) : read(link);
}

Status_t mdb_get_link_info_frmt2(const MDB_nod_wa_type& nod, const Block_t& block, Record_t& link,
                                 bool full, bool withOtherNode) {
    RecordReader_t reader(nod, block);
    UNT_TRY(reader.ReadId(link, withOtherNode));
    return reader.ReadRest(link, full);
}

Status_t mdb_find_link_type_frmt2(const MDB_nod_wa_type& nod, const Block_t& block,
                                  std::uint8_t linkIndex, LinkTypeRun_t& run) {
    // A run covers the records from `first` up to, but not including, `end`. The block's id is
    // part of the test because indexes start anew in each block.
    const auto holdsIndex = [&](const LinkTypeRun_t& kept) {
        return kept.blk_id == block.blk_id && kept.first <= linkIndex && linkIndex < kept.end;
    };
    if (const LinkTypeRun_t* kept = nod.lnk_type_cache.Find(holdsIndex)) {
        run = *kept;
        return Status_t::Ok;
    }
    unsigned low = 0;
    // Looks for the last run that starts at or before the index. With runs starting at 0, 3 and 7
    // and the index 5, entry 1 becomes `low`, entry 2 becomes `high`, and the run from 3 to 7 is
    // left.
    for (unsigned high = block.lnk_type_cnt; high - low > 1;) {
        const unsigned middle = (low + high) / 2;
        std::uint16_t entry = 0;
        UNT_TRY(ReadRunStart(nod, block, middle, entry));
        (Bits(entry, 8, 8) <= linkIndex ? low : high) = middle;
    }
    UNT_TRY(mdb_rte_get_link_type_frmt2(nod, block, low, run));
    // The search takes for granted that entry 0 starts early enough, so the run is checked before
    // it is kept.
    if (!holdsIndex(run)) {
        return Status_t::Failure;
    }
    nod.lnk_type_cache.Add(run);
    return Status_t::Ok;
}

Status_t mdb_rte_get_link_type_frmt2(const MDB_nod_wa_type& nod, const Block_t& block,
                                     std::uint8_t index, LinkTypeRun_t& run) {
    if (index >= block.lnk_type_cnt) {
        return Status_t::Failure;
    }
    // The last run has no successor and ends with the block's records. Their number goes into the
    // high byte, where an entry has its first record.
    std::uint16_t entry = 0, next = block.lnk_info_cnt << 8;
    UNT_TRY(ReadRunStart(nod, block, index, entry));
    if (index + 1 < block.lnk_type_cnt) {
        UNT_TRY(ReadRunStart(nod, block, index + 1, next));
    }
    run.blk_id = block.blk_id;
    run.type = Bits(entry, 0, 6);
    run.first = Bits(entry, 8, 8);
    run.end = Bits(next, 8, 8);
    return Status_t::Ok;
}

Status_t mdb_get_lnk_node_info_frmt2(const MDB_work_area_type& wa, std::uint32_t linkId,
                                     std::uint32_t blockIndex, std::uint8_t& linkIndex,
                                     std::uint8_t* nodeCount) {
    Block_t block;
    UNT_TRY(mdb_get_blk_from_ndx_frmt2(wa.nod_wa, blockIndex, block));
    // If no record is found, the index is left just past the last one.
    linkIndex = block.lnk_info_cnt;
    Record_t link;
    UNT_TRY(FindRecord(wa.nod_wa, block, linkId, link));
    linkIndex = link.lnk_ndx;
    // The number of nodes is in the trailer of the shape records, which are opened only on
    // request.
    if (nodeCount != nullptr) {
        ShapeRecords_t records;
        UNT_TRY(records.Open(wa, link));
        *nodeCount = records.Trailer().count;
    }
    return Status_t::Ok;
}

Status_t MDB_rte_get_link_activities(MDB_work_area_type& wa, std::uint32_t linkId,
                                     MDB_rte_link_activity_info_type& activities) {
    const MDB_nod_wa_type& nod = wa.nod_wa;
    const bool hasActivities = Bits(nod.lnk_ext_flags, 1, 2) != 0;
    if (!nod.IsFormat2() || !hasActivities) {
        return Status_t::NotFound;
    }
    // The answer for a link without restrictions. It is set before the first read that can fail.
    activities.allowed.fill(true);
    activities.marked.fill(false);
    std::uint32_t blockIndex = 0;
    Block_t block;
    UNT_TRY(mdb_find_link_node_block_ndx(wa, linkId, blockIndex));
    UNT_TRY(mdb_get_blk_from_ndx_frmt2(nod, blockIndex, block));
    // With both tables empty no entry could change the defaults, so the link itself need not be
    // read.
    if (block.veh_mod.cnt == 0 && block.act_mrk.cnt == 0) {
        return Status_t::Ok;
    }
    MDB_ulnk_hdr_type header;
    Record_t link;
    // The header is not used any further. The read makes an id without a link fail, where
    // FindRecord() would settle for the nearest lower one.
    UNT_TRY(ReadLink(wa, linkId, header));
    UNT_TRY(FindRecord(nod, block, linkId, link));
    // FindRecord() read no more than the id, while the class and both entries come from the rest
    // of the record.
    UNT_TRY(mdb_get_link_info_frmt2(nod, block, link, true, false));
    return FillActivities(nod, block, link, activities);
}

}  // namespace unt
