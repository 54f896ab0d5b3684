/*
 * Finds the block that a node of the graph belongs to, reads the header of that block in either
 * format, and fetches single values from the tables behind it. The caller puts the id into
 * `blk_id`, and reading the header fills in the rest: counts, flags and the places of the tables.
 * The getters further down rely on a block that was filled this way. In format 2 the id comes from
 * a table of locations that is sorted by id. Locations and headers are kept in caches of the map's
 * section, or in one that the caller brings along.
 */
#include "UNT/road/graph/blocks.h"

#include <algorithm>
#include <bit>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/subfile.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/graph/packing.h"

namespace unt {
namespace {

using Block_t = MDB_rte_node_block_type;

constexpr std::size_t cNodeIdSize = 3;
// One slot for each bit of `mask`, which is stored in two bytes.
constexpr unsigned cSlotCount = 16;

// Goes through a header part by part. After a failure every number reads as 0, so it is enough to
// ask for the status at the end.
class HeaderReader_t {
public:
    // The reader keeps a reference, so the file has to outlive it.
    HeaderReader_t(const File_t& file, FilePos_t pos) : mFile(file), mPos(pos) {}

    std::uint32_t Number(std::size_t size) {
        std::uint32_t value = 0;
        // Once `mIsGood` is false nothing more is read. The position moves on all the same, which
        // does no harm, because Status() can no longer become Ok.
        mIsGood = mIsGood && mdb_fread_number(mFile, mPos, value, size) == Status_t::Ok;
        mPos += size;
        return value;
    }
    // A part that is not there takes up no bytes, so the position stays, and the number is 0.
    std::uint32_t NumberIf(bool isThere, std::size_t size) { return isThere ? Number(size) : 0; }

    // These pass over a part, and tell where it lies.
    std::uint32_t Skip(std::uint64_t size) {
        // The whole part has to lie within the file, though none of it is read here. A wrong count
        // is thus noticed while the header is read.
        mIsGood = mIsGood && mFile.Holds(mPos, size);
        mPos += size;
        return static_cast<std::uint32_t>(mPos - size);
    }
    // Tables of bits are filled up to a whole byte: two records of 21 bits are 42 bits, and (42 +
    // 7) / 8 = 6 bytes.
    std::uint32_t SkipBits(std::uint64_t bits) { return Skip((bits + 7) / 8); }

    // A group of bytes of which only the first has a meaning so far.
    std::uint8_t FirstOf(std::size_t size) {
        // A group of 3 bytes reads one and passes over two. An empty group gives 0 and takes
        // nothing; without the test below, its size less one would wrap to a huge number.
        const std::uint8_t first = NumberIf(size != 0, 1);
        Skip(size != 0 ? size - 1 : 0);
        return first;
    }

    // The low two bits of `flags` tell how many bytes the area's length takes.
    void SkipArea(std::uint32_t flags, std::uint32_t& pos, std::uint32_t& length) {
        // If the two bits are 2, the length is a number of two bytes. If they are 0, there is no
        // length, and the area is empty.
        length = NumberIf(Bits(flags, 0, 2) != 0, Bits(flags, 0, 2));
        pos = Skip(length);
    }

    Status_t Status() const { return mIsGood ? Status_t::Ok : Status_t::Failure; }

private:
    const File_t& mFile;
    FilePos_t mPos;
    bool mIsGood = true;
};

// Clears the block but for its keys, and finds its header.
Status_t BeginHeader(const MDB_nod_wa_type& nod, std::uint32_t sectionPos,
                     std::uint32_t sectionSize, Block_t& block, FilePos_t& pos) {
    // Everything but `blk_id` goes back to its default, so that parts which this header lacks do
    // not keep values of an earlier block. That includes `map_id` and `blk_ndx`, which is why
    // callers set them after the reading.
    block = {.blk_id = block.blk_id};
    const Status_t status =
        PlaceInSection(sectionPos, sectionSize, block.blk_id, nod.blk_shift, pos);
    // Whatever keeps the block from being placed counts as a plain failure from here on.
    return status == Status_t::Ok ? status : Status_t::Failure;
}

//      u8  flags
//     u24  longitude, u24 latitude: their upper bits
//      u8  count of link records, u8 of external nodes
//          the link records, and the external nodes (u24)
//          by bits 0-1 of the flags: the restrictions, behind their length
//      u8  each by its flag: the low bytes of longitude and latitude, and `frmt1_attr`
Status_t ReadFormat1(const MDB_nod_wa_type& nod, Block_t& block) {
    constexpr unsigned cLowLonBit = 2, cLowLatBit = 3, cAttrBit = 4;
    constexpr unsigned cLatBits = 23;

    FilePos_t pos = 0;
    UNT_TRY(BeginHeader(nod, nod.nod1_ofs, nod.nod1_len, block, pos));
    HeaderReader_t in(nod.nod_file, pos);
    const std::uint32_t flags = in.Number(1);
    // The 24 bits of the longitude move to the top of the number, where their highest bit becomes
    // the sign: 0xffff9c gives -25600. The latitude has 23 bits, as it reaches only a quarter turn
    // either way, so its sign has to be extended before the shift.
    block.posn.lon = static_cast<std::int32_t>(in.Number(3) << 8);
    block.posn.lat = SignExtended(in.Number(3), cLatBits) << 8;
    block.lnk_info_cnt = in.Number(1);
    block.ext_node_cnt = in.Number(1);
    // Just the places of the records are noted. They must be passed over in the order in which
    // they are stored, since each begins where the one before it ends.
    block.lnk_info_pos = in.Skip(block.lnk_info_cnt * nod.lnk_rec_sz);
    block.ext_node_pos = in.Skip(block.ext_node_cnt * cNodeIdSize);
    in.SkipArea(flags, block.restr_area_pos, block.restr_area_len);
    // The low bytes come last in the header. The shifts above left the lowest eight bits at 0, so
    // they can simply be added.
    block.posn.lon |= in.NumberIf(Bit(flags, cLowLonBit), 1);
    block.posn.lat |= in.NumberIf(Bit(flags, cLowLatBit), 1);
    block.frmt1_attr = in.NumberIf(Bit(flags, cAttrBit), 1);
    return in.Status();
}

// Count (u8), bits of a value (u8), slots (u16), and the values.
SlotTable_t ReadSlotTable(HeaderReader_t& in) {
    SlotTable_t table;
    table.cnt = in.Number(1);
    table.bits = in.Number(1);
    table.mask = in.Number(2);
    // Each entry has a value for every set bit of `mask`, and none for the others. Two entries of
    // 5 bits with three slots take 2 * 5 * 3 = 30 bits, or 4 bytes.
    table.pos = in.SkipBits(table.cnt * table.bits * std::popcount(table.mask));
    return table;
}

// A byte with the sizes of two groups in its halves, the groups, and the activity markers.
void ReadTail(HeaderReader_t& in, Block_t& block) {
    const std::uint32_t sizes = in.Number(1);
    // Both groups have to be taken before the table, which lies behind them, even though the first
    // already tells whether there is one. If the first group is empty, all its flags are off.
    const std::uint8_t flags = in.FirstOf(Bits(sizes, 0, 4));
    block.blk_attr3 = Bits(in.FirstOf(Bits(sizes, 4, 4)), 0, 3);
    if (Bit(flags, 0)) {
        block.act_mrk = ReadSlotTable(in);
    }
    block.blk_bool1 = Bit(flags, 1);
    block.blk_bool2 = Bit(flags, 2);
    block.blk_restr_flag = Bit(flags, 3);
    block.blk_bool4 = Bit(flags, 4);
}

// `blk_flags3`, and what it announces.
void ReadThirdPart(HeaderReader_t& in, Block_t& block) {
    const std::uint8_t flags = block.blk_flags3 = in.Number(1);
    // The order of these steps is the order in the file. A part whose flag is off takes no bytes,
    // so a part that was tested too early or too late would shift all that follow.
    in.SkipArea(flags, block.blk_restr_pos, block.blk_restr_len);
    if ((flags & blk_flag3::gcVehicleModifiers) != 0) {
        block.veh_mod = ReadSlotTable(in);
    }
    if ((flags & blk_flag3::gcElevation0) != 0) {
        // The casts bring back the sign that Number() does not know of. The middle base has one
        // byte and the others two, so 0xfe becomes -2 there.
        block.elev_base[0] = static_cast<std::int16_t>(in.Number(2));
    }
    if ((flags & blk_flag3::gcElevation1) != 0) {
        block.elev_base[1] = static_cast<std::int8_t>(in.Number(1));
    }
    if ((flags & blk_flag3::gcElevation2) != 0) {
        block.elev_base[2] = static_cast<std::int16_t>(in.Number(2));
    }
    if ((flags & blk_flag3::gcTail) != 0) {
        ReadTail(in, block);
    }
}

// `blk_flags2`, and what it announces.
void ReadSecondPart(HeaderReader_t& in, Block_t& block) {
    const std::uint8_t flags = block.blk_flags2 = in.Number(1);
    if ((flags & blk_flag2::gcPreferredMasks) != 0) {
        // The count and the width are stored as one less than they are: a width byte of 31 stands
        // for 32 bits.
        block.prfrd_cnt = in.Number(1) + 1;
        block.prfrd_bits = in.Number(1) + 1;
        block.prfrd_present_mask = in.Number(4);
        block.prfrd_pos = in.SkipBits(block.prfrd_cnt * block.prfrd_bits);
    }
    block.lnk_opt_mask2 = in.NumberIf((flags & blk_flag2::gcOptionMask2) != 0, 1);
    if ((flags & blk_flag2::gcFlags3) != 0) {
        ReadThirdPart(in, block);
    }
}

Status_t ReadHeader(const MDB_rte_nod_wa_type& map, Block_t& block) {
    const Status_t status = map.nod_wa.IsFormat2()
                                ? mdb_get_node_block_header_frmt2(map.nod_wa, block)
                                : ReadFormat1(map.nod_wa, block);
    // This has to follow the reading, which clears the field. Without it, a header kept in a
    // shared cache could not be told from one of another map.
    block.map_id = map.map_id;
    return status;
}

// `width` bits, `bit` bits behind `pos`.
Status_t ReadBits(const MDB_nod_wa_type& nod, FilePos_t pos, std::uint32_t bit, unsigned width,
                  std::uint32_t& value) {
    mdb_fbitbuf_tag_type reader;
    // Bit 45 is bit 5 of the sixth byte: 45 / 8 = 5 bytes further on, and 45 % 8 = 5.
    UNT_TRY(mdb_fbitbuf_init(nod.nod_file, pos + bit / 8, bit % 8, reader));
    return mdb_fbitbuf_fetch(reader, value, width);
}

Status_t ReadSlot(const MDB_nod_wa_type& nod, const SlotTable_t& table, std::uint8_t entry,
                  std::uint8_t slot, std::uint32_t& value) {
    // Entries count from 1. One beyond the table is an error, unless the block has no such table
    // at all.
    if (table.cnt != 0 && entry > table.cnt) {
        return Status_t::Failure;
    }
    // Entry 0 means that there is nothing to look up. Here and for a slot that the table lacks,
    // the answer is Ok and `value` stays as it was, so the caller has to set it beforehand.
    if (table.cnt == 0 || entry == 0 || slot >= cSlotCount || !Bit(table.mask, slot)) {
        return Status_t::Ok;
    }
    // Values lie close together, without gaps for missing slots. With the mask 0b100101, entry 2
    // and slot 5 there are 3 values of entry 1 and 2 of lower slots before it; at 4 bits each the
    // value begins at bit 20.
    const unsigned valuesBefore =
        (entry - 1) * std::popcount(table.mask) + std::popcount(Bits(table.mask, 0, slot));
    return ReadBits(nod, table.pos, valuesBefore * table.bits, table.bits, value);
}

// An entry of the location table begins with its block's id.
Status_t ReadBlockId(const MDB_nod_wa_type& nod, std::uint32_t index, std::uint32_t& id) {
    // Shifts of 32 and more are refused here, before anyone shifts an id that this gives.
    if (index >= RecordCount(nod.blk_lctn_len, nod.blk_lctn_rec_sz) || nod.blk_shift >= 32) {
        return Status_t::Failure;
    }
    // The lowest two bits of the flags hold the width of an id less one, so it has 1 to 4 bytes.
    // What else an entry holds is left alone.
    return mdb_fread_number(nod.nod_file, nod.blk_lctn_ofs + FilePos_t{index} * nod.blk_lctn_rec_sz,
                            id, Bits(nod.blk_lctn_flags, 0, 2) + 1);
}

// The index of the first block whose header does not lie before `offset`.
Status_t SearchLocations(const MDB_nod_wa_type& nod, FilePos_t offset, std::uint32_t count,
                         std::uint32_t& index) {
    // This halves the range, and so needs ids in ascending order. With the ids 1 and 4 and a shift
    // of 5 the headers are at 32 and 128: offset 96 gives index 1, offset 32 gives 0, and offset
    // 129 gives 2, which is `count` and means that there is none.
    index = 0;
    for (std::uint32_t end = count; index < end;) {
        const std::uint32_t middle = index + (end - index) / 2;
        std::uint32_t id = 0;
        UNT_TRY(ReadBlockId(nod, middle, id));
        if (FilePos_t{id} << nod.blk_shift < offset) {
            index = middle + 1;
        } else {
            end = middle;
        }
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_rte_get_node_block_header(const MDB_rte_nod_wa_type& map, Block_t& block,
                                       MDB_rte_adj_link_cache_type* cache) {
    if (cache == nullptr) {
        return ReadHeader(map, block);
    }
    // The id is copied, because `block` is also what the result goes into. The map has to match as
    // well, as one cache may serve several maps whose block ids are the same.
    const auto isWanted = [id = block.blk_id, &map](const Block_t& kept) {
        return kept.blk_id == id && kept.map_id == map.map_id;
    };
    return cache->blocks.Get(isWanted, block, [&](Block_t& read) { return ReadHeader(map, read); });
}

// Gives the block whose header lies behind the node. Format 2 searches for it, and makes no use of
// `firstByte`.
std::int32_t MDB_rte_get_node_blk_id(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                     std::uint8_t firstByte) {
    const MDB_nod_wa_type& nod = map.nod_wa;
    const FilePos_t offset = NodeOffset(nod, node);
    if (nod.IsFormat2()) {
        return mdb_get_offset_blk_id_frmt2(nod, offset);
    }
    if (offset >= nod.nod1_len || nod.blk_shift >= 32) {
        return gcNoBlock;
    }
    // The first byte of the node tells how many blocks are left out before its header. With a
    // shift of 6, offset 0 and byte 0 give block 1, whose header is at 64.
    return static_cast<std::int32_t>((offset >> nod.blk_shift) + firstByte + 1);
}

Status_t MDB_rte_get_external_node_id(const MDB_rte_nod_wa_type& map, Block_t& block,
                                      std::uint8_t index, std::uint32_t& node,
                                      MDB_rte_adj_link_cache_type* cache) {
    // The caller sees gcNone even if the header cannot be read.
    node = gcNone;
    UNT_TRY(MDB_rte_get_node_block_header(map, block, cache));
    // Both formats store these ids alike, in three bytes, so the reader for format 2 serves format
    // 1 too.
    return mdb_get_extern_node_id_frmt2(map.nod_wa, block, index, node);
}

Status_t mdb_get_extern_node_id_frmt2(const MDB_nod_wa_type& nod, const Block_t& block,
                                      std::uint8_t index, std::uint32_t& node) {
    node = gcNone;
    // Without this test an index past the end would read the bytes of whatever part comes next as
    // a node.
    if (index >= block.ext_node_cnt) {
        return Status_t::Failure;
    }
    return mdb_fread_number(nod.nod_file, block.ext_node_pos + index * cNodeIdSize, node,
                            cNodeIdSize);
}

Status_t mdb_get_rushhour_cats(const MDB_nod_wa_type& nod, const Block_t& block,
                               std::uint8_t linkIndex, std::uint8_t& first, std::uint8_t& second) {
    constexpr unsigned cClassBits = 3;
    constexpr unsigned cFormat1BytesBefore = 4;  // and one for the access classes
    constexpr unsigned cFormat2BitsBefore = 20;  // and the rest of the id, and the class index

    if (linkIndex >= block.lnk_info_cnt) {
        return Status_t::Failure;
    }
    std::uint32_t bit = 0;
    if (nod.IsFormat2()) {
        // In format 2 records are counted in bits, and the width of the link id differs from block
        // to block, so the place of the classes has to be worked out for each.
        bit = linkIndex * block.lnk_info_bits + cFormat2BitsBefore +
              Bits(block.blk_flags, blk_flag::gcLinkIdWidthAt, blk_flag::gcLinkIdWidthBits);
        if ((block.blk_flags & blk_flag::gcLinkClasses) != 0) {
            // The index of a class takes as many bits as the count itself: 3 for 4 classes. The
            // lowest bit is set so that it takes one bit even when the count is 0.
            bit += std::bit_width(block.lnk_class_cnt | 1u);
        }
    } else {
        // Format 1 has records of whole bytes. With 5 bytes to a record and no access classes,
        // link 1 has its classes at bit 8 * (5 + 4) = 72.
        bit = 8 * (linkIndex * nod.lnk_rec_sz + cFormat1BytesBefore +
                   (nod.HasFlag(graph_flag::gcLinkClasses) ? 1 : 0));
    }
    std::uint32_t classes = 0;
    // Both classes are fetched at once, the first in the lower bits: 0b011001 holds 1 and then 3.
    UNT_TRY(ReadBits(nod, block.lnk_info_pos, bit, 2 * cClassBits, classes));
    first = Bits(classes, 0, cClassBits);
    second = Bits(classes, cClassBits, cClassBits);
    return Status_t::Ok;
}

Status_t mdb_get_blk_lctn_type_frmt2(const MDB_nod_wa_type& nod, BlockLocation_t& location,
                                     std::uint32_t index) {
    std::uint32_t id = 0, idBefore = 0;
    UNT_TRY(ReadBlockId(nod, index, id));
    // A block reaches from behind the header before it up to its own. The first has no header
    // before it, and begins at 0.
    if (index > 0) {
        UNT_TRY(ReadBlockId(nod, index - 1, idBefore));
    }
    location = {.first = FilePos_t{idBefore} << nod.blk_shift,
                .last = FilePos_t{id} << nod.blk_shift,
                .ndx = index,
                .blk_id = static_cast<std::int32_t>(id)};
    return Status_t::Ok;
}

Status_t mdb_find_blk_lctn_type_frmt2(const MDB_nod_wa_type& nod, FilePos_t offset,
                                      BlockLocation_t& location) {
    // The place of a header is within reach of two blocks. It always goes to the earlier.
    const auto covers = [offset](const BlockLocation_t& kept) {
        // The first block also takes offset 0, which does not lie behind its `first`.
        return (kept.first < offset || kept.ndx == 0) && offset <= kept.last;
    };
    if (const BlockLocation_t* kept = nod.blk_lctn_cache.Find(covers)) {
        location = *kept;
        return Status_t::Ok;
    }
    // Behind the last header there is no block. The status is still Ok then, `location` keeps its
    // defaults, and nothing goes into the cache.
    location = {};
    const std::uint32_t count = RecordCount(nod.blk_lctn_len, nod.blk_lctn_rec_sz);
    std::uint32_t index = 0;
    UNT_TRY(SearchLocations(nod, offset, count, index));
    if (index < count) {
        UNT_TRY(mdb_get_blk_lctn_type_frmt2(nod, location, index));
        nod.blk_lctn_cache.Add(location);
    }
    return Status_t::Ok;
}

std::int32_t mdb_get_offset_blk_id_frmt2(const MDB_nod_wa_type& nod, FilePos_t offset) {
    BlockLocation_t location;
    const Status_t status = mdb_find_blk_lctn_type_frmt2(nod, offset, location);
    return status == Status_t::Ok ? location.blk_id : gcNoBlock;
}

//     u16  flags
//     u32  longitude, latitude, base of link ids
//     u16  bits of a link record
//      u8  count of link records, of external nodes, of link types and, by its flag, of classes
//          those four tables
//          by bits 0-1 of the flags: the restrictions, behind their length
//      u8  by its flag: `lnk_opt_mask1`
//          by its flag: the second part
Status_t mdb_get_node_block_header_frmt2(const MDB_nod_wa_type& nod, Block_t& block) {
    FilePos_t pos = 0;
    UNT_TRY(BeginHeader(nod, nod.nod2_ofs, nod.nod2_len, block, pos));
    HeaderReader_t in(nod.nod_file, pos);
    const std::uint16_t flags = block.blk_flags = in.Number(2);
    // Unlike format 1, this one stores both coordinates in full, so no low bytes follow later.
    block.posn.lon = static_cast<std::int32_t>(in.Number(4));
    block.posn.lat = static_cast<std::int32_t>(in.Number(4));
    block.lnk_base = in.Number(4);
    block.lnk_info_bits = in.Number(2);
    block.lnk_info_cnt = in.Number(1);
    block.ext_node_cnt = in.Number(1);
    block.lnk_type_cnt = in.Number(1);
    block.lnk_class_cnt = in.NumberIf((flags & blk_flag::gcLinkClasses) != 0, 1);
    block.lnk_info_pos = in.SkipBits(block.lnk_info_cnt * block.lnk_info_bits);
    block.ext_node_pos = in.Skip(block.ext_node_cnt * cNodeIdSize);
    block.lnk_type_pos = in.Skip(block.lnk_type_cnt * nod.lnk_type_rec_sz);
    block.lnk_class_pos = in.Skip(block.lnk_class_cnt * sizeof(std::uint16_t));
    in.SkipArea(flags, block.restr_area_pos, block.restr_area_len);
    block.lnk_opt_mask1 = in.NumberIf((flags & blk_flag::gcOptionMask1) != 0, 1);
    // Later parts hang on a chain: these flags announce the second part, its flags the third, and
    // those the tail. Where the chain ends, the remaining fields keep the defaults from
    // BeginHeader().
    if ((flags & blk_flag::gcFlags2) != 0) {
        ReadSecondPart(in, block);
    }
    return in.Status();
}

Status_t mdb_get_node_block_header_cached_frmt2(const MDB_nod_wa_type& nod, Block_t& block) {
    // The id is enough here, since the cache belongs to this one section. `map_id` is not set on
    // this way.
    const auto isWanted = [id = block.blk_id](const Block_t& kept) { return kept.blk_id == id; };
    if (const Block_t* kept = nod.blk_hdr_cache.Find(isWanted)) {
        block = *kept;
        return Status_t::Ok;
    }
    UNT_TRY(mdb_get_node_block_header_frmt2(nod, block));
    // This is reached after a good reading only, so a broken header is tried anew each time.
    nod.blk_hdr_cache.Add(block);
    return Status_t::Ok;
}

Status_t mdb_get_blk_from_ndx_frmt2(const MDB_nod_wa_type& nod, std::uint32_t index,
                                    Block_t& block) {
    const auto isWanted = [index](const Block_t& kept) { return kept.blk_ndx == index; };
    // gcNone is no index, so it is not looked for among the kept headers. ReadBlockId() then
    // refuses it as lying beyond the table.
    if (const Block_t* kept = index != gcNone ? nod.blk_hdr_cache.Find(isWanted) : nullptr) {
        block = *kept;
        return Status_t::Ok;
    }
    std::uint32_t id = 0;
    UNT_TRY(ReadBlockId(nod, index, id));
    block.blk_id = static_cast<std::int32_t>(id);
    UNT_TRY(mdb_get_node_block_header_cached_frmt2(nod, block));
    // The call above has left its header at the front of the cache, found or newly added. The
    // index is noted there as well, so that the next request by index finds it. Nothing else may
    // use the cache in between.
    nod.blk_hdr_cache.records.front().blk_ndx = block.blk_ndx = index;
    return Status_t::Ok;
}

std::uint32_t mdb_get_node_block_prfrd_mask_from_ndx_frmt2(const MDB_nod_wa_type& nod,
                                                           const Block_t& block,
                                                           std::uint32_t entry) {
    std::uint32_t stored = 0;
    // Entries count from 1 here too. Entry 0, one that the block lacks and a failed reading all
    // give an empty mask, which the caller cannot tell apart.
    if (entry == 0 || entry > block.prfrd_cnt ||
        ReadBits(nod, block.prfrd_pos, (entry - 1) * block.prfrd_bits, block.prfrd_bits, stored) !=
            Status_t::Ok) {
        return 0;
    }
    return SpreadBits(stored, block.prfrd_present_mask);
}

Status_t mdb_get_node_block_veh_mod_frmt2(const MDB_nod_wa_type& nod, const Block_t& block,
                                          std::uint8_t entry, std::uint8_t slot,
                                          std::uint32_t& value) {
    // For an entry of 0, or a slot without a value, `value` keeps what the caller put there.
    return ReadSlot(nod, block.veh_mod, entry, slot, value);
}

Status_t mdb_get_node_block_act_marker_frmt2(const MDB_nod_wa_type& nod, const Block_t& block,
                                             std::uint8_t entry, std::uint8_t slot,
                                             std::uint32_t& value) {
    return ReadSlot(nod, block.act_mrk, entry, slot, value);
}

Status_t mdb_rte_get_blk_block_restr_offset_frmt2(const MDB_nod_wa_type& nod, const Block_t& block,
                                                  FilePos_t& pos) {
    // The place was filled in only if the header had a third part. Even then the area may be
    // empty, which `blk_restr_len` tells.
    if (!nod.IsFormat2() || (block.blk_flags2 & blk_flag2::gcFlags3) == 0) {
        return Status_t::Failure;
    }
    pos = block.blk_restr_pos;
    return Status_t::Ok;
}

}  // namespace unt
