// An entry is a header and those of these fields that the header announces, packed bit by bit:
//
//     8       link index
//     8 or 4  heading
//     1       compact, in the first entry along a link: its flag
//     4 + n   length
//     9 + n   target
//     8 or 16 compact: curve
//             optional data
#include "UNT/road/graph/entry_reader.h"

#include <bit>

#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

// Bits of a header. A short one has only the upper four, and the level of the one before.
constexpr unsigned cLevelBits = 3;
constexpr unsigned cHalfHeadingsBit = 5;  // in the first header; it holds for the whole list
constexpr unsigned cLastBit = 7;
constexpr unsigned cShortWidth = 4;
// Relative.
constexpr unsigned cShortHeadersBit = 3;  // from the next on
constexpr unsigned cCodeAt = 4, cCodeBits = 3;
// Compact.
constexpr unsigned cCurvedBit = 3, cNowhereBit = 4, cNewLinkBit = 5, cAlongBit = 6;

}  // namespace

EntryReader_t::EntryReader_t(const MDB_nod_wa_type& nod, const MDB_rte_node_block_type& block,
                             const MDB_rte_node_info_type& node)
    : mNod(nod), mBlock(block), mNode(node), mLinkIndex(block.lnk_info_cnt) {}

Status_t EntryReader_t::Next(ListEntry_t& entry) {
    if (mCount == 0) {
        UNT_TRY(Open());
    } else if (mCount == gcLongestAdjacencyList) {
        return Status_t::Failure;
    }
    Layout_t layout;
    UNT_TRY(ReadHeader(layout));
    ++mCount;
    entry = {};
    entry.direction = mDirection = layout.direction;
    entry.level = mLevel;
    UNT_TRY(ReadLink(layout, entry));
    if (layout.has_length) {
        UNT_TRY(ReadLength(entry));
    }
    if (entry.HasTarget()) {
        UNT_TRY(ReadTarget(entry));
    }
    const auto nextByte = [this](std::uint8_t& byte) { return FetchByte(byte); };
    if (layout.has_curve) {
        UNT_TRY(ReadCurve(nextByte, entry.curve.emplace()));
    }
    return read_opt_adj_data(mNod, nextByte);
}

Status_t EntryReader_t::Open() {
    FilePos_t pos = 0;
    if (!mNod.IsFormat2()) {
        return Status_t::Failure;
    }
    UNT_TRY(AdjacencyListPos(mNod, mNode, pos));
    // Nothing is kept of the file's buffer, so the handle that has just read the node will do.
    return mdb_fbitbuf_init(mNod.nod_file, pos, 0, mBits);
}

Status_t EntryReader_t::ReadHeader(Layout_t& layout) {
    using enum EntryDirection_t;
    static constexpr Layout_t cByCode[] = {
        // link, heading, length
        {Against, false, true, false},  {Nowhere, false, true, false},
        {Against, false, false, false}, {Nowhere, false, false, false},
        {Along, false, false, false},   {Along, false, false, true},
        {Along, true, false, false},    {Along, true, true, true},
    };

    std::uint8_t header = 0;
    UNT_TRY(FetchByte(header, mHeaderWidth));
    if (mHeaderWidth != cShortWidth) {
        mLevel = Bits(header, 0, cLevelBits);
        mHeaderWidth = IsRelative() && Bit(header, cShortHeadersBit) ? cShortWidth : mHeaderWidth;
    }
    if (mCount == 0) {
        // A first entry has nothing to take over, which frees the bit that would say so.
        mHeadingWidth = Bit(header, cHalfHeadingsBit) ? cShortWidth : mHeadingWidth;
        const bool meant = !IsRelative() || Bit(header, cAlongBit);
        header = (header & ~(1 << cHalfHeadingsBit)) | meant << cHalfHeadingsBit;
    }
    mIsAtEnd = Bit(header, cLastBit);
    layout = IsRelative() ? cByCode[Bits(header, cCodeAt, cCodeBits)] : CompactLayout(header);
    return Status_t::Ok;
}

EntryReader_t::Layout_t EntryReader_t::CompactLayout(std::uint32_t header) const {
    using enum EntryDirection_t;
    const bool hasTarget = !Bit(header, cNowhereBit);
    const EntryDirection_t direction = !hasTarget               ? Nowhere
                                       : Bit(header, cAlongBit) ? Along
                                                                : Against;
    return {.direction = direction,
            .has_link = hasTarget && Bit(header, cNewLinkBit),
            .has_heading = !hasTarget || direction != mDirection || Bit(header, cNewLinkBit),
            .has_length = hasTarget,
            .has_curve = Bit(header, cCurvedBit)};
}

// The link's index, its heading and its flag.
Status_t EntryReader_t::ReadLink(const Layout_t& layout, ListEntry_t& entry) {
    if (layout.has_link) {
        UNT_TRY(FetchByte(mLinkIndex));
        mIsInRun = false;
    }
    entry.link_idx = mLinkIndex;
    if (layout.has_heading) {
        UNT_TRY(FetchByte(entry.heading.emplace(), mHeadingWidth));
        mLength = 0;
    }
    if (entry.IsAlong() && !mIsInRun) {
        entry.begins_run = mIsInRun = true;
        std::uint32_t flag = 1;
        if (!IsRelative()) {
            UNT_TRY(mdb_fbitbuf_fetch(mBits, flag, 1));
        }
        entry.run_flag = flag != 0;
    }
    return Status_t::Ok;
}

// Four bits tell by their lowest ones how many groups of four follow beyond the first. What is left
// of them behind the closing zero is the number's low end.
Status_t EntryReader_t::ReadLength(ListEntry_t& entry) {
    std::uint32_t prefix = 0, value = 0;
    UNT_TRY(mdb_fbitbuf_fetch(mBits, prefix, 4));
    const unsigned ones = std::countr_one(prefix);
    UNT_TRY(mdb_fbitbuf_fetch(mBits, value, 4 * ones + 4));
    const unsigned lowBits = ones < 3 ? 3 - ones : 0;
    const std::uint32_t length = (value << lowBits | prefix >> (ones + 1))
                                 << LengthShiftOfFormat2(mNod.nod_flags);
    // A compact continuation states only its last stretch.
    entry.length = mLength = length + (IsRelative() ? 0 : mLength);
    return Status_t::Ok;
}

//     1  only with wide targets: the other eight bits are the index of an external node
//     3  the width of the distance from this node, less 7
//        that distance
Status_t EntryReader_t::ReadTarget(ListEntry_t& entry) {
    constexpr unsigned cLeastWidth = 7;

    std::uint32_t isExternal = 0, width = 0, distance = 0;
    if (mNode.Has(node_flag::gcWideTargets)) {
        UNT_TRY(mdb_fbitbuf_fetch(mBits, isExternal, 1));
    }
    entry.is_external = isExternal != 0;
    if (entry.is_external) {
        std::uint8_t index = 0;
        UNT_TRY(FetchByte(index));
        return mdb_get_extern_node_id_frmt2(mNod, mBlock, index, entry.target);
    }
    UNT_TRY(mdb_fbitbuf_fetch(mBits, width, 3));
    UNT_TRY(mdb_fbitbuf_fetch(mBits, distance, width + cLeastWidth));
    entry.target = mNode.node_id + SignExtended(distance, width + cLeastWidth);
    return Status_t::Ok;
}

// Fewer than eight bits are the byte's upper ones.
Status_t EntryReader_t::FetchByte(std::uint8_t& byte, unsigned width) {
    std::uint32_t value = 0;
    UNT_TRY(mdb_fbitbuf_fetch(mBits, value, width));
    byte = static_cast<std::uint8_t>(value << (8 - width));
    return Status_t::Ok;
}

}  // namespace unt
