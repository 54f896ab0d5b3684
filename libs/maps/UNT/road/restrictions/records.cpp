#include "UNT/road/restrictions/records.h"

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/links/link_records.h"
#include "UNT/road/restrictions/date_time_mods.h"
#include "UNT/road/restrictions/payloads.h"

namespace unt {
namespace {

using namespace restr_type;
using Restriction_t = MDB_rte_restriction_type;

// Both forms begin with these 24 bits:
//
//     0-3   the type; 15: it is 16 + bits 4-7, and if that is 31, 32 + the six bits at `subtypeAt`
//     4-7   otherwise the low bits of the subtype
//     8     conditions of date and time follow
//     9-10  access classes 8 and 9
//     11    a byte with the classes 0 to 7 follows
//
// On links bit 12 says "both ways", bits 13-17 are the nodes less one, and the rest of the subtype
// begins at bit 18. Elsewhere it begins at bit 12.
struct Head_t {
    static constexpr std::size_t cSize = 3;
    static constexpr unsigned cSubtypeOnLinksAt = 18;
    static constexpr unsigned cSubtypeElsewhereAt = 12;

    unsigned subtypeAt;
    std::uint32_t word = 0;

    std::uint8_t Type() const {
        constexpr unsigned cEscape = 15;
        if (Bits(word, 0, 4) != cEscape) {
            return Bits(word, 0, 4);
        }
        return Bits(word, 4, 4) != cEscape ? 16 + Bits(word, 4, 4) : 32 + Bits(word, subtypeAt, 6);
    }
    std::uint16_t Subtype() const {
        return (word >> subtypeAt) << 4 | (Type() < 16 ? Bits(word, 4, 4) : 0);
    }
    bool HasConditions() const { return Bit(word, 8); }
    std::uint16_t UpperClasses() const { return Bits(word, 9, 2) << 8; }
    bool HasClassByte() const { return Bit(word, 11); }
    bool IsBothWays() const { return Bit(word, 12); }
    std::uint8_t NodeCount() const { return Bits(word, 13, 5) + 1; }
};

// A byte that only some blocks and maps store with their records.
struct FlagByte_t {
    std::uint8_t byte = 0;

    bool IsInGroup() const { return Bit(byte, 0); }
    bool CueGoesOn() const { return Bit(byte, 1); }
    std::uint16_t AccessClass12() const { return Bit(byte, 2) << 12; }
};

// Classes 4 and 8 change places in the file, so that walkers are exempt without the extra byte.
constexpr std::uint16_t gcSwappedClasses = 1 << 4 | 1 << 8;

constexpr unsigned gcHasModifiersBit = 4;  // in the subtype of an administrative speed

constexpr unsigned gcPointsHaveValueBit = 12;  // in `lnk_ext_flags`

// In `restr_w1`.
constexpr unsigned gcCueHasIdsBit = 10;
constexpr unsigned gcCueHasPositionBit = 13;

// In a stored node.
constexpr unsigned gcInSameBlockBit = 15;

// A reader stands below 2^31 as long as its reads succeed.
std::uint32_t PlaceOf(const mdb_fbuf_type& in) {
    return static_cast<std::uint32_t>(in.fbuf_pos);
}

Status_t ReadHead(mdb_fbuf_type& in, Head_t& head, Restriction_t& restriction) {
    UNT_TRY(mdb_fbuf_fetch(in, head.word, Head_t::cSize));
    restriction.restr_type = head.Type();
    restriction.restr_subtype = head.Subtype();
    return Status_t::Ok;
}

Status_t ReadAccessClasses(mdb_fbuf_type& in, Head_t head, Restriction_t& restriction) {
    std::uint8_t lower = 0;
    UNT_TRY(FetchIf(head.HasClassByte(), in, lower));
    const std::uint16_t stored = head.UpperClasses() | lower;
    restriction.restr_flags = Bit(stored, 4) != Bit(stored, 8) ? stored ^ gcSwappedClasses : stored;
    return Status_t::Ok;
}

Status_t SkipConditions(const MDB_nod_wa_type& nod, mdb_fbuf_type& in) {
    std::uint32_t pos = PlaceOf(in);
    std::array<MDB_dtm_type, 4> passed;
    std::size_t count = 0;
    Status_t status = Status_t::Full;
    while (status == Status_t::Full) {
        status = MDB_get_date_time_mods(nod, pos, passed, count);
    }
    mdb_fbuf_seek(in, pos);
    return status;
}

Status_t ReadAdminSpeed(mdb_fbuf_type& in, Restriction_t& restriction) {
    UNT_TRY(mdb_fbuf_fetch(in, restriction.restr_byte1));
    if (!Bit(restriction.restr_subtype, gcHasModifiersBit)) {
        return Status_t::Ok;
    }
    std::uint32_t pos = restriction.restr_mod_pos = PlaceOf(in);
    for (MDB_rte_trans_mod_type modifier; !modifier.IsLast();) {
        UNT_TRY(MDB_rte_get_trans_mod(pos, in.file, modifier));
    }
    mdb_fbuf_seek(in, pos);
    return Status_t::Ok;
}

// A length byte, and that many.
Status_t NotePropane(mdb_fbuf_type& in, Restriction_t& restriction) {
    const std::uint32_t start = PlaceOf(in);
    std::uint8_t length = 0;
    UNT_TRY(mdb_fbuf_fetch(in, length));
    if (!in.file.Holds(in.fbuf_pos, length)) {
        return Status_t::Failure;
    }
    restriction.restr_propane_pos = start;
    return Status_t::Ok;
}

void skip_lane_cons(mdb_fbuf_type& in, Restriction_t& restriction) {
    const LaneLayout_t layout = LaneLayoutOf(restriction);
    if (const unsigned bits = layout.count * layout.PairBits(); bits != 0) {
        restriction.restr_lane_pos = PlaceOf(in);
        mdb_fbuf_seek(in, in.fbuf_pos + (bits + 7) / 8);
    }
}

// A bit that says whether it is there, then bits 0-11, 16-31 and 15 of the value.
Status_t ReadPackedValue(mdb_fbitbuf_tag_type& bits, std::uint32_t& value) {
    std::uint32_t isThere = 0, stored = 0;
    UNT_TRY(mdb_fbitbuf_fetch(bits, isThere, 1));
    if (isThere != 0) {
        UNT_TRY(mdb_fbitbuf_fetch(bits, stored, 29));
        value = Bits(stored, 0, 12) | Bits(stored, 12, 16) << 16 | Bits(stored, 28, 1) << 15;
    }
    return Status_t::Ok;
}

// Behind the head of a record on links come its access classes, its nodes, its links, its
// conditions, and the data of its type. A block may store a flag byte among these data.
class LinkRecordReader_t {
public:
    LinkRecordReader_t(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                       MDB_rte_adj_link_cache_type* cache, Restriction_t& restriction)
        : mMap(map), mBlock(block), mCache(cache), mOut(restriction) {}

    Status_t Read(std::uint32_t offset, const MDB_rte_restr_type_mask_type& mask) {
        UNT_TRY(mdb_fbuf_init(mIn, Nod().nod_file, FilePos_t{mBlock.restr_area_pos} + offset));
        Head_t head{Head_t::cSubtypeOnLinksAt};
        UNT_TRY(ReadHead(mIn, head, mOut));
        if (!mask.Has(mOut.restr_type)) {
            return Status_t::Ok;
        }
        mOut.restr_bit1 = head.IsBothWays();
        mOut.restr_node_cnt = head.NodeCount();
        UNT_TRY(ReadAccessClasses(mIn, head, mOut));
        UNT_TRY(ReadNodes());
        UNT_TRY(ReadLinks());
        if (head.HasConditions()) {
            mOut.restr_dtm_pos = PlaceOf(mIn);
            UNT_TRY(SkipConditions(Nod(), mIn));
        }
        UNT_TRY(ReadDataBeforeFlags());
        FlagByte_t flags;
        UNT_TRY(FetchIf(mBlock.LinkRestrictionsHaveFlags(), mIn, flags.byte));
        mOut.restr_last_flag = flags.IsInGroup();
        mOut.restr_flags |= flags.AccessClass12();
        return ReadDataBehindFlags(flags);
    }

private:
    const MDB_nod_wa_type& Nod() const { return mMap.nod_wa; }

    // Each is the bytes by which it lies before the block's header, or an external node's index.
    Status_t ReadNodes() {
        for (std::uint32_t& node : std::span(mOut.restr_nodes).first(mOut.restr_node_cnt)) {
            std::uint16_t stored = 0;
            UNT_TRY(mdb_fbuf_fetch(mIn, stored));
            UNT_TRY(Bit(stored, gcInSameBlockBit)
                        ? NodeBefore(Bits(stored, 0, gcInSameBlockBit), node)
                        : mdb_get_extern_node_id_frmt2(Nod(), mBlock, Bits(stored, 0, 8), node));
        }
        return Status_t::Ok;
    }

    Status_t NodeBefore(std::uint32_t bytes, std::uint32_t& node) const {
        const FilePos_t header = FilePos_t(mBlock.blk_id) << Nod().blk_shift;
        if (bytes > header || Nod().node_shift >= 32) {
            return Status_t::Failure;
        }
        node = static_cast<std::uint32_t>((header - bytes) >> Nod().node_shift);
        return Status_t::Ok;
    }

    // Each is its index in the block.
    Status_t ReadLinks() {
        for (std::uint32_t& link : std::span(mOut.restr_links).first(mOut.restr_node_cnt - 1)) {
            MDB_rte_link_info_frmt2_type info;
            info.blk_id = mBlock.blk_id;
            UNT_TRY(mdb_fbuf_fetch(mIn, info.lnk_ndx));
            UNT_TRY(MDB_rte_get_link_info_by_index(mMap, info, &mBlock, mCache, true));
            link = info.lnk_id;
        }
        return Status_t::Ok;
    }

    Status_t ReadDataBeforeFlags() {
        switch (mOut.restr_type) {
            case gcSpeedLimit:
                mOut.restr_byte1 = Bits(mOut.restr_subtype, 4, 6);
                return Status_t::Ok;
            case gcToll:
                UNT_TRY(FetchIf(mOut.HasFeeId(), mIn, mOut.restr_val1));
                return FetchIf(mOut.HasVignetteId(), mIn, mOut.restr_val2);
            case gcLaneConnections:
                skip_lane_cons(mIn, mOut);
                return Status_t::Ok;
            case gcTransportLimit:
                return NoteTransportLimit();
            case gcAdminSpeed:
                return ReadAdminSpeed(mIn, mOut);
            case gcTrafficControl:
                return mdb_fbuf_fetch(mIn, mOut.restr_byte2);
            case gcGuidanceValue:
                return mdb_fbuf_fetch(mIn, mOut.restr_val3);
            case gcGuidanceLanes:
                UNT_TRY(mdb_fbuf_fetch(mIn, mOut.restr_lane_byte));
                skip_lane_cons(mIn, mOut);
                return Status_t::Ok;
            default:
                return Status_t::Ok;
        }
    }

    Status_t ReadDataBehindFlags(FlagByte_t flags) {
        switch (mOut.restr_type) {
            case gcGuidanceCue:
                return ReadCue(flags.CueGoesOn());
            case gcLaneMarkings:
                return NoteLaneMarkings();
            case gcPropane:
                return NotePropane(mIn, mOut);
            case gcNearbyPoint:
                return ReadNearbyPoint();
            default:
                return Status_t::Ok;
        }
    }

    // Only reading it tells where it ends.
    Status_t NoteTransportLimit() {
        mOut.restr_xport_pos = PlaceOf(mIn);
        if (mBlock.LinkRestrictionsHaveFlags()) {
            MDB_rte_transport_type passed;
            return mdb_rte_get_transport_info_with_end_location(mIn.file, mOut, passed,
                                                                mIn.fbuf_pos);
        }
        return Status_t::Ok;
    }

    Status_t NoteLaneMarkings() {
        UNT_TRY(mdb_fbuf_fetch(mIn, mOut.restr_byte4));
        mOut.restr_b29_pos = PlaceOf(mIn);
        LaneMarkingReader_t unlessEmpty;
        return mdb_init_lane_marking_read(mOut, unlessEmpty);
    }

    Status_t ReadNearbyPoint() {
        std::uint8_t category = 0;
        UNT_TRY(mdb_fbuf_fetch(mIn, category));
        mOut.restr_subtype = (mOut.restr_subtype & 0xFF00) | category;
        if (!Bit(Nod().lnk_ext_flags, gcPointsHaveValueBit)) {
            return Status_t::Ok;
        }
        mdb_fbitbuf_tag_type bits;
        UNT_TRY(mdb_fbitbuf_init(mIn.file, mIn.fbuf_pos, 0, bits));
        return ReadPackedValue(bits, mOut.restr_val4);
    }

    // Two words, and then fields whose widths less one `restr_fmt_bits` tells: in bits 0-3 that of
    // the first id, in bits 4-8 that of the second.
    Status_t ReadCue(bool goesOn) {
        UNT_TRY(mdb_fbuf_fetch(mIn, mOut.restr_w1));
        UNT_TRY(mdb_fbuf_fetch(mIn, mOut.restr_w2));
        mdb_fbitbuf_tag_type bits;
        UNT_TRY(mdb_fbitbuf_init(mIn.file, mIn.fbuf_pos, 0, bits));
        std::uint32_t first = 0;
        UNT_TRY(mdb_fbitbuf_fetch(bits, first, Bits(Nod().restr_fmt_bits, 0, 4) + 1));
        if (Bit(mOut.restr_w1, gcCueHasIdsBit)) {
            mOut.restr_w3 = static_cast<std::uint16_t>(first);
            UNT_TRY(mdb_fbitbuf_fetch(bits, mOut.restr_w4, Bits(Nod().restr_fmt_bits, 4, 5) + 1));
        }
        UNT_TRY(ReadPackedValue(bits, mOut.restr_val4));
        if (Bit(mOut.restr_w1, gcCueHasPositionBit)) {
            UNT_TRY(ReadCoordinate(bits, mBlock.posn.lat, mOut.restr_posn.lat));
            UNT_TRY(ReadCoordinate(bits, mBlock.posn.lon, mOut.restr_posn.lon));
        }
        if (goesOn) {
            mOut.restr_w5_pos =
                static_cast<std::uint32_t>((mdb_fbitbuf_tell_bit_pos(bits) + 7) / 8);
        }
        return Status_t::Ok;
    }

    // Bits 9-13 of `restr_fmt_bits` are its width less one, and bits 14-18 its resolution.
    Status_t ReadCoordinate(mdb_fbitbuf_tag_type& bits, std::int32_t base, std::int32_t& value) {
        const unsigned width = Bits(Nod().restr_fmt_bits, 9, 5) + 1;
        const unsigned shift = 32 - Bits(Nod().restr_fmt_bits, 14, 5);
        std::uint32_t stored = 0;
        UNT_TRY(mdb_fbitbuf_fetch(bits, stored, width));
        value =
            base + static_cast<std::int32_t>(std::int64_t{SignExtended(stored, width)} << shift);
        return Status_t::Ok;
    }

    const MDB_rte_nod_wa_type& mMap;
    const MDB_rte_node_block_type& mBlock;
    MDB_rte_adj_link_cache_type* mCache;
    Restriction_t& mOut;
    mdb_fbuf_type mIn;
};

}  // namespace

Status_t MDB_rte_get_restr(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                           Restriction_t& restriction, std::uint32_t offset,
                           MDB_rte_adj_link_cache_type* cache,
                           const MDB_rte_restr_type_mask_type& mask) {
    restriction = {.restr_ofs = offset};
    if (offset >= block.restr_area_len) {
        return Status_t::Failure;
    }
    return LinkRecordReader_t(map, block, cache, restriction).Read(offset, mask);
}

// Behind its head come its access classes, its conditions and the length of the rest: the data of
// an administrative speed, the flag byte, the data on propane, and what we don't know.
Status_t MDB_get_high_level_restr(const MDB_nod_wa_type& nod, mdb_fbuf_type& in, bool hasFlagByte,
                                  Restriction_t& restriction) {
    restriction = {};
    Head_t head{Head_t::cSubtypeElsewhereAt};
    UNT_TRY(ReadHead(in, head, restriction));
    UNT_TRY(ReadAccessClasses(in, head, restriction));
    if (head.HasConditions()) {
        restriction.restr_dtm_pos = PlaceOf(in);
        UNT_TRY(SkipConditions(nod, in));
    }
    std::uint32_t length = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, length));
    const FilePos_t next = in.fbuf_pos + length;

    if (restriction.restr_type == gcAdminSpeed) {
        UNT_TRY(ReadAdminSpeed(in, restriction));
    }
    FlagByte_t flags;
    UNT_TRY(FetchIf(hasFlagByte, in, flags.byte));
    restriction.restr_flags |= flags.AccessClass12();
    if (restriction.restr_type == gcPropane) {
        UNT_TRY(NotePropane(in, restriction));
    }
    mdb_fbuf_seek(in, next);
    return Status_t::Ok;
}

}  // namespace unt
