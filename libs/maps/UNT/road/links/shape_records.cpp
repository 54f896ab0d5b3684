/*
 * Reads the points between the nodes of a format-2 link, moving from its NET record towards lower
 * file positions. After Open() has read the trailer, either GoUp() and NextStretch() or
 * FindSplits() continue from mPos, which moves past one field after another. The detailed level
 * takes its number of records from the trailer and the link's attributes, the levels above it from
 * end bits in the field ids. A record can stay open in mPoints over several stretches, so they
 * must be read in order.
 */
#include "UNT/road/links/shape_records.h"

#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/link_records.h"
#include "UNT/tile/huffman_tables.h"

namespace unt {
namespace {

// Bits of a field's id.
constexpr unsigned cLastOfLevelBit = 0, cLastLevelBit = 1, cFlagBits = 2;
constexpr unsigned cWideSplitsBit = 0;

constexpr unsigned cMostRecordsInALevel = 255;

Status_t LoadTable(MDB_work_area_type& wa) {
    // A failed load stores nothing, so the next record with points tries again.
    if (!wa.nod_wa.lnk_shape_tbl) {
        MDB_huffman_tbl_type table;
        if (mdb_get_huffman_tbl(wa, Bits(wa.net_lnk_flags, 2, 4), table) != Status_t::Ok) {
            return Status_t::Failure;
        }
        wa.nod_wa.lnk_shape_tbl = table;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_rte_get_adj_cnts(mdb_fbitbuf_tag_type& in, LinkTrailer_t& trailer) {
    constexpr std::uint32_t cFewestNodes = 2, cCountFollows = 5;
    std::uint32_t count = 0, widthCode = 0;
    UNT_TRY(mdb_fbitbuf_rev_fetch(in, count, 2));
    UNT_TRY(mdb_fbitbuf_rev_fetch(in, widthCode, 2));
    // Two bits give 2 to 5 nodes, and 5 means that the count follows in eight bits. With count
    // bits 1 and width code 1 there are 3 nodes and two values of 6 bits: a 5-bit index below the
    // bit that HasOwnRecord() tests.
    count += cFewestNodes;
    if (count == cCountFollows) {
        UNT_TRY(mdb_fbitbuf_rev_fetch(in, count, 8));
    }
    trailer.count = count;
    trailer.index_bits = 2 * widthCode + 3;
    for (std::uint32_t i = 0; i + 1 < count; ++i) {
        std::uint32_t value = 0;
        UNT_TRY(mdb_fbitbuf_rev_fetch(in, value, trailer.index_bits + 1));
        trailer.values[i] = value;
    }
    return Status_t::Ok;
}

Status_t ShapeRecords_t::Open(const NetFields_t& net, const MDB_rte_link_info_frmt2_type& link) {
    mFile = net.net_file;
    mAttributes = link.lnk_attrs;
    UNT_TRY(LinkRecordPos2(net, link.lnk_id, mPos));
    --mPos;
    const bool hasTrailer = (mAttributes & lnk_attr::gcSingleStretch) == 0;
    // With neither trailer nor levels no size is stored, so mPos already stands on the first
    // field, and the default trailer gives one stretch.
    if (!hasTrailer && (mAttributes & lnk_attr::gcHasLevels) == 0) {
        return Status_t::Ok;
    }
    mdb_fbitbuf_tag_type in;
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbitbuf_rev_init(mFile, mPos, 0, in));
    UNT_TRY(mdb_fbitbuf_rev_get_var_sz(in, size));
    if (hasTrailer) {
        UNT_TRY(mdb_rte_get_adj_cnts(in, mTrailer));
    }
    mPos = mdb_fbitbuf_rev_tell(in);
    return Status_t::Ok;
}

Status_t ShapeRecords_t::GoUp(unsigned levels) {
    if (levels == 0) {
        return Status_t::Ok;
    }
    // Set before NotFound can be returned, so that NextStretch() then begins no record and the
    // stretches come out straight.
    mIsDetailed = false;
    mLevelHasEnded = true;
    if ((mAttributes & lnk_attr::gcHasLevels) == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(SkipDetailedLevel());
    for (bool wasLast = false; --levels > 0;) {
        UNT_TRY(SkipLevel(wasLast));
        if (wasLast) {
            return Status_t::NotFound;
        }
    }
    mLevelHasEnded = false;
    return Status_t::Ok;
}

Status_t ShapeRecords_t::NextStretch(MDB_work_area_type& wa, unsigned bits, scposn_type from,
                                     std::vector<scposn_type>& points) {
    // Two records may begin at stretch 0 of the detailed level; BeginRecord() drops the earlier,
    // and the points come from the later. With 0, a record left open goes on.
    const unsigned records = mIsDetailed ? RecordsAtStartOf(mStretch) : mLevelHasEnded ? 0 : 1;
    ++mStretch;
    for (unsigned i = 0; i < records; ++i) {
        UNT_TRY(BeginRecord(wa));
    }
    const Status_t status = mPoints ? ReadPoints(bits, from, points) : Status_t::Ok;
    // The end of a record is no error: what was read stays in `points`, and later stretches are
    // straight until another record begins.
    if (status == Status_t::NotFound) {
        mPoints.reset();
        return Status_t::Ok;
    }
    return status;
}

Status_t ShapeRecords_t::FindSplits(std::size_t stretch, FilePos_t& pos, bool& isWide) {
    if ((mAttributes & lnk_attr::gcHasSplits) == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(SkipDetailedLevel());
    bool wasLast = (mAttributes & lnk_attr::gcHasLevels) == 0;
    for (unsigned level = 1; level < gcLevelCount && !wasLast; ++level) {
        UNT_TRY(SkipLevel(wasLast));
    }
    Field_t field;
    // Stretches without splits have a field too, of size 0, so stretch 2 takes three reads.
    for (std::size_t i = 0; i <= stretch; ++i) {
        UNT_TRY(NextField(field));
    }
    pos = field.pos;
    isWide = Bit(field.id, cWideSplitsBit);
    return field.size != 0 ? Status_t::Ok : Status_t::NotFound;
}

bool ShapeRecords_t::Field_t::EndsLevel() const {
    return Bit(id, cLastOfLevelBit) || Bit(id, cLastLevelBit);
}

Status_t ShapeRecords_t::NextField(Field_t& field) {
    mdb_fbitbuf_tag_type in;
    UNT_TRY(mdb_fbitbuf_rev_init(mFile, mPos, 0, in));
    UNT_TRY(mdb_fbitbuf_rev_get_sm_var_sz(in, field));
    field.pos = mdb_fbitbuf_rev_tell(in);
    mPos = field.pos - field.size;
    // The bytes run downwards from field.pos: 10 bytes at position 9 reach position 0 and fit, 11
    // do not.
    return field.size <= field.pos + 1 ? Status_t::Ok : Status_t::Failure;
}

Status_t ShapeRecords_t::SkipDetailedLevel() {
    Field_t field;
    for (std::size_t stretch = 0; stretch < mTrailer.Stretches(); ++stretch) {
        for (unsigned i = RecordsAtStartOf(stretch); i > 0; --i) {
            UNT_TRY(NextField(field));
        }
    }
    return Status_t::Ok;
}

// A level that does not end counts as the last.
Status_t ShapeRecords_t::SkipLevel(bool& wasLast) {
    Field_t field;
    for (unsigned i = 0; i < cMostRecordsInALevel && !field.EndsLevel(); ++i) {
        UNT_TRY(NextField(field));
    }
    wasLast = Bit(field.id, cLastLevelBit) || !field.EndsLevel();
    return Status_t::Ok;
}

unsigned ShapeRecords_t::RecordsAtStartOf(std::size_t stretch) const {
    const bool isAnnounced = stretch == 0 && (mAttributes & lnk_attr::gcFirstStretchBends) != 0;
    return isAnnounced + mTrailer.HasOwnRecord(stretch);
}

Status_t ShapeRecords_t::BeginRecord(MDB_work_area_type& wa) {
    mPoints.reset();
    Field_t field;
    UNT_TRY(NextField(field));
    mLevelHasEnded = field.EndsLevel();
    if (field.size == 0) {
        return Status_t::Ok;
    }
    std::uint8_t byte = 0;
    UNT_TRY(mdb_fread_number(mFile, field.pos, byte));
    // The id's bits above the two flags go before the first byte. An id of 5 bits gives 3 + 8 = 11
    // bits, taken from bit 10 downwards: marks, points, node bits, then the signs.
    const std::uint32_t header = field.id >> cFlagBits << 8 | byte;
    unsigned unread = field.id_bits - cFlagBits + 8;
    const auto nextBits = [&](std::uint32_t& value, unsigned width) {
        value = Bits(header, unread -= width, width);
        return Status_t::Ok;
    };
    mHasMarks = Bit(header, --unread);
    const bool hasPoints = Bit(header, --unread);
    mHasNodeBits = Bit(header, --unread);
    UNT_TRY(ReadSigns(nextBits, mSigns));
    if (hasPoints) {
        UNT_TRY(LoadTable(wa));
        mPoints.emplace(
            *wa.nod_wa.lnk_shape_tbl,
            mdb_fbitbuf_tag_type{.file = mFile, .memory = {}, .file_pos = field.pos - 1},
            field.size - 1, HuffmanReader_t::Backwards);
    }
    return Status_t::Ok;
}

// Reads up to the next node. NotFound when the record ends before.
Status_t ShapeRecords_t::ReadPoints(unsigned bits, scposn_type position,
                                    std::vector<scposn_type>& points) {
    HuffmanReader_t& in = *mPoints;
    std::uint32_t left = gcNone;
    // With node bits the node itself ends the stretch, so no count limits it; otherwise a count
    // precedes each stretch.
    if (!mHasNodeBits) {
        UNT_TRY(in.NextSymbol(left));
    }
    if (left == 0) {
        return Status_t::NotFound;
    }
    for (; left > 0; --left) {
        scposn_type step;
        std::uint32_t isMarked = 0, isNode = 0;
        UNT_TRY(ReadDifferences(in, mSigns, bits, step));
        UNT_TRY(in.NextBits(isMarked, mHasMarks));
        // Tested before the node bit is read, as the end of a record has none. A marked zero step
        // is still a point.
        if (step.lat == 0 && step.lon == 0 && !isMarked) {
            return Status_t::NotFound;
        }
        UNT_TRY(in.NextBits(isNode, mHasNodeBits));
        if (isNode) {
            break;
        }
        position = {position.lat + step.lat, position.lon + step.lon};
        // The mark goes into the stored copy alone; in `position` it would shift the points that
        // follow.
        points.push_back(
            {(position.lat & ~gcSegmentMark) | (isMarked ? gcSegmentMark : 0), position.lon});
    }
    return Status_t::Ok;
}

}  // namespace unt
