/*
 * Reads link records of NET in two layouts and answers short questions about their labels, net ids
 * and first line. The size of the section `lnk2` decides the layout. A classic record goes through
 * `ClassicRecord_t`, which loads one window and takes fields from it strictly in order: labels,
 * flags, then length and counts; the parts before the record can be read once the flags are known.
 * A record of format 2 is read field by field through a buffer whose position is the cursor, so no
 * part can be skipped without moving it. The lookups at the end stop as soon as they have what
 * they need.
 */
#include "UNT/road/links/link_header.h"

#include <algorithm>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/math/geometry.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/features/features.h"

namespace unt {
namespace {

// A label entry has 24 bits: the reference, a flag, and a bit that marks the last entry.
constexpr unsigned cReferenceBits = 22;
// The entry 0xC00005, for example, is reference 5 with both bits set. The flag's meaning depends
// on the layout: a net id follows in a classic record, while format 2 derives the labels' kind
// from it.
constexpr unsigned cEntryFlagBit = 22, cLastEntryBit = 23;

// Lies just above the three bits of `gcKind`. In `lbl_info` the same bit means `gcHasNextLink`, so
// the kind must be masked before this is added.
constexpr std::uint16_t cKindHasExtras = 8;

// Gives each label a value of `width` bits, lowest bit first. `pos` moves behind their bytes.
Status_t ReadPerLabel(const File_t& file, FilePos_t& pos, std::size_t labels, unsigned width,
                      std::array<std::uint8_t, gcLinkLabels>& values) {
    // Rounds up to whole bytes: 3 labels of 4 bits are 12 bits, hence 2 bytes. The widest case, 4
    // labels of 6 bits, takes 3 bytes and fits into `packed`. With a width of 0 the size is 0 and
    // `pos` stays.
    const std::size_t size = (labels * width + 7) / 8;
    std::uint32_t packed = 0;
    UNT_TRY(mdb_fread_number(file, pos, packed, size));
    pos += size;
    for (unsigned i = 0; i < labels; ++i) {
        values[i] = Bits(packed, i * width, width);
    }
    return Status_t::Ok;
}

// A classic record:
//
//     3 or 6 each   1 to 4 label entries; with its flag an entry is followed by a net id
//     u8            flags
//     u24           the length, in units of 256 semicircles
//     1 or 2 each   the number of lines on each level, the most detailed first; the highest bit
//                   marks the last
//     3 each        the references of all those lines
//     ...           address data, and the pointer into NOD
//
// Before it may lie, going backwards: `lbl_info`, a byte of further flags, a nibble for each label,
// and an extra value for each label.
class ClassicRecord_t {
public:
    // The enumerators are bit numbers in the flags byte, from `WideCounts` at bit 0 to
    // `FurtherFlags` at bit 7, so their order is part of the format.
    enum Flag_t : unsigned {
        WideCounts,
        FlagD,
        NoLabelInfo,
        RouteFlagB,
        Addresses,
        FlagC,
        Routing,
        FurtherFlags,
    };

    // Reads as far as the labels go.
    Status_t Open(const NetFields_t& net, std::uint32_t id);
    // Must come directly after `Open`, as the byte lies behind the last label. Until then `Has`
    // answers false for every flag.
    Status_t ReadFlags() { return Take(mFlags, 1); }
    Status_t ReadPreamble(const File_t& file, MDB_ulnk_hdr_type& link, unsigned& extraBits) const;
    Status_t ReadLengthAndCounts();

    bool Has(Flag_t flag) const { return Bit(mFlags, flag); }
    // Of the first line of the level with that rank; behind all lines for a rank that it lacks.
    FilePos_t LinesPos(std::size_t rank) const;

    std::array<MDB_ulnk_hdr_type::Label_t, gcLinkLabels> labels{};
    std::uint32_t length = 0;
    // Indexed by rank, not by level number: 0 is the most detailed level that the record has.
    PerLevel_t<std::uint16_t> lineCounts{};
    std::size_t levels = 0;

private:
    Status_t Take(std::uint32_t& value, std::size_t size);

    FilePos_t mPos = 0;
    // Four labels with net ids take 24 bytes, the flags 1 and the length 3; the other 18 hold nine
    // counts of two bytes.
    std::array<std::uint8_t, 46> mWindow{};  // holds the longest record up to its lines
    std::size_t mSize = 0, mTaken = 0;
    std::uint32_t mFlags = 0;
};

Status_t ClassicRecord_t::Take(std::uint32_t& value, std::size_t size) {
    // `mTaken` never exceeds `mSize`, so the subtraction can't wrap. A record that is cut short
    // ends here, with `value` and the position unchanged.
    if (size > mSize - mTaken) {
        return Status_t::Failure;
    }
    value = LittleEndian(Bytes_t(mWindow).subspan(mTaken, size));
    mTaken += size;
    return Status_t::Ok;
}

Status_t ClassicRecord_t::Open(const NetFields_t& net, std::uint32_t id) {
    UNT_TRY(PlaceInSection(net.lnk_ofs, net.lnk_sz, id, net.lnk_shift, mPos));
    // The window ends with the section. For a record that starts 10 bytes before the end, an 11th
    // byte can't be taken, even if the file goes on.
    const FilePos_t left = FilePos_t{net.lnk_ofs} + net.lnk_sz - mPos;
    const auto window = std::span(mWindow).first(std::min<FilePos_t>(mWindow.size(), left));
    UNT_TRY(mdb_fread_window(net.net_file, mPos, window, mSize));
    // Ends at the entry marked as last, or after four without a mark. Labels that aren't reached
    // keep gcNone, which is how later code finds the end.
    for (MDB_ulnk_hdr_type::Label_t& label : labels) {
        std::uint32_t entry = 0;
        UNT_TRY(Take(entry, 3));
        label.lbl_ref = Bits(entry, 0, cReferenceBits);
        if (Bit(entry, cEntryFlagBit)) {
            UNT_TRY(Take(label.net_id, 3));
        }
        if (Bit(entry, cLastEntryBit)) {
            break;
        }
    }
    return Status_t::Ok;
}

// Reads from the file and not from the window, since these parts lie before `mPos`. Each one
// present moves `pos` further back. With all of them, two labels and extra values of 2 bits,
// `lbl_info` is at `mPos` - 1, the further flags at - 2, the nibbles at - 3 and the extra values
// at - 4.
Status_t ClassicRecord_t::ReadPreamble(const File_t& file, MDB_ulnk_hdr_type& link,
                                       unsigned& extraBits) const {
    FilePos_t pos = mPos;
    // Without the byte `lbl_info` keeps the value that the caller's header has.
    if (!Has(NoLabelInfo)) {
        UNT_TRY(mdb_fread_number(file, --pos, link.lbl_info));
    }
    std::uint8_t further = 0;
    if (Has(FurtherFlags)) {
        UNT_TRY(mdb_fread_number(file, --pos, further));
    }
    const bool hasNibbles = Bit(further, 0);
    link.rte_flag_a = Bit(further, 1);
    // The two bits give a width of 0, 2, 4 or 6.
    extraBits = 2 * Bits(further, 2, 2);

    const auto readBefore = [&](std::size_t count, unsigned width, auto& values) {
        // `pos` stays at the start of this part, where the next one ends. `ReadPerLabel` moves the
        // position it gets forwards, so it works on the copy `start`.
        FilePos_t start = pos -= (count * width + 7) / 8;
        return ReadPerLabel(file, start, count, width, values);
    };
    if (hasNibbles) {
        // Nibbles come in pairs to fill their bytes: 2 for up to two labels, otherwise 4. The
        // count is taken from `link.lbl`, which must be filled before.
        UNT_TRY(readBefore(link.LabelCount() < 3 ? 2 : 4, 4, link.lbl_nibble));
    }
    return extraBits != 0 ? readBefore(link.LabelCount(), extraBits, link.lbl_extra) : Status_t::Ok;
}

Status_t ClassicRecord_t::ReadLengthAndCounts() {
    UNT_TRY(Take(length, 3));
    const unsigned size = Has(WideCounts) ? 2 : 1;
    // The mark is bit 7 or bit 15. The bytes 0x02 0x81 mean two lines on the most detailed level,
    // one on the next, and no further level.
    const unsigned lastBit = 8 * size - 1;
    for (std::uint16_t& count : lineCounts) {
        std::uint32_t entry = 0;
        UNT_TRY(Take(entry, size));
        count = Bits(entry, 0, lastBit);
        ++levels;
        if (Bit(entry, lastBit)) {
            return Status_t::Ok;
        }
    }
    // No count was marked as last, so the place where the lines begin isn't known. Success
    // therefore means at least one level.
    return Status_t::Failure;
}

FilePos_t ClassicRecord_t::LinesPos(std::size_t rank) const {
    // Right only after `ReadLengthAndCounts`, when `mTaken` stands behind the counts. With counts
    // 2 and 1, rank 1 begins two references further on, and rank 2 or higher three.
    FilePos_t pos = mPos + mTaken;
    for (std::size_t i = 0; i < std::min(rank, levels); ++i) {
        pos += gcLineRefSize * lineCounts[i];
    }
    return pos;
}

// Goes up from the lowest level and counts only levels that the tile has, which are those with
// bits. If these are 0, 2 and 3, one step leads to 2. Too many steps end at the highest.
std::uint8_t LevelAbove(const TreFields_t& tre, std::size_t steps) {
    std::uint8_t reached = tre.min_lvl;
    for (std::size_t level = reached + 1; level < gcLevelCount && steps > 0; ++level) {
        if (tre.lvl_bits[level] != 0) {
            reached = level;
            --steps;
        }
    }
    return reached;
}

Status_t ReadLineAt(MDB_work_area_type& wa, FilePos_t pos, MDB_uline_type& line,
                    std::uint16_t mode) {
    UNT_TRY(ReadLineRef(wa, pos, line.shape.feature_ref));
    UNT_TRY(MDB_get_line(wa, line, mode));
    // `FindBox` takes the first and last point without asking, so a line without points has to
    // fail here.
    return line.shape.points.empty() ? Status_t::Failure : Status_t::Ok;
}

MDB_bbox_type WidenedToGrid(const MDB_bbox_type& box, unsigned bits) {
    // With 24 bits the unit is 256. A north edge at 1000 moves to 1024 and a south edge at 1000 to
    // 512; an edge already on the grid moves by a whole unit. The remainder keeps the shift below
    // 32 when `bits` is 0.
    const auto unit = static_cast<std::int32_t>(1u << ((32 - bits) % 32));
    return {(box.north + unit) & -unit, (box.east + unit) & -unit, (box.south - unit) & -unit,
            (box.west - unit) & -unit};
}

// Only the first and the last line are read; the link's length bounds what lies between.
Status_t FindBox(MDB_work_area_type& wa, const ClassicRecord_t& record, MDB_uline_type& line,
                 std::uint16_t mode, MDB_ulnk_hdr_type& link) {
    // Always the most detailed level, whichever is current; only the grid below depends on the
    // current one.
    const std::uint16_t count = record.lineCounts[0];
    if (count == 0) {
        return Status_t::Failure;
    }
    UNT_TRY(ReadLineAt(wa, record.LinesPos(0), line, count == 1 ? mode : shape_mode::gcFirstPoint));
    MDB_bbox_type box = line.shape.bbox;
    if (count > 1) {
        // Copied, because the next read replaces the points of `line`.
        const scposn_type first = line.shape.points.front();
        // Rank 1 begins right behind the lines of rank 0, so one reference before it is the last
        // of these. This holds for a record with a single level too.
        UNT_TRY(ReadLineAt(wa, record.LinesPos(1) - gcLineRefSize, line, mode));
        box = MDB_calc_rough_bbox(first, line.shape.points.back(), link.lnk_len);
    }
    link.lnk_bbox = WidenedToGrid(box, wa.lvl_bits[wa.cur_lvl]);
    return Status_t::Ok;
}

Status_t ReadClassicHeader(const MDB_work_area_type& wa, ClassicRecord_t& record,
                           MDB_ulnk_hdr_type& link) {
    using enum ClassicRecord_t::Flag_t;
    UNT_TRY(record.Open(wa, link.lnk_id));
    // Has to precede `ReadPreamble`, which sizes its parts by the number of labels.
    link.lbl = record.labels;
    UNT_TRY(record.ReadFlags());
    link.lnk_flag_d = record.Has(FlagD);
    // The record's bit counts only if the section declares it. Addresses likewise need a tile that
    // has bits for house numbers.
    link.rte_flag_b = record.Has(RouteFlagB) && (wa.net_lnk_flags & net_lnk_flag::gcHasRouteFlagB);
    link.has_adr = record.Has(Addresses) && wa.net_anum_bits != 0;
    link.lnk_flag_c = record.Has(FlagC);
    link.has_nod = record.Has(Routing);
    unsigned extraBits = 0;
    UNT_TRY(record.ReadPreamble(wa.net_file, link, extraBits));
    UNT_TRY(record.ReadLengthAndCounts());

    const std::size_t rank = wa.net_lvl_rank[wa.cur_lvl];
    // From units of 256 to semicircles: 3 becomes 768. The 24 bits just fit after the shift.
    link.lnk_len = record.length << 8;
    link.lnk_lvl = LevelAbove(wa, record.levels - 1);
    // A level that the record lacks has no lines, and its position is then behind all lines.
    link.lvl_line_cnt = rank < record.levels ? record.lineCounts[rank] : 0;
    link.lvl_lines_pos = record.LinesPos(rank);
    link.adr_pos = record.LinesPos(record.levels);
    // Needs `lvl_line_cnt`, since a reversed walk starts at the last line.
    link.Rewind();
    return Status_t::Ok;
}

// A record of format 2. Each part is there only if a flag says so:
//
//     u8         flags
//     3 each     1 to 4 label entries; the leading flagged ones tell the labels' kind
//     var_fld    address data
//     u8         further flags
//     bits       a nibble for each label, then an extra value for each; both fill whole bytes
//     u24        the next link of the chain
//     var_fld    signs
//     var_fld    extra data
//     ...        guidance data
//
// Its shapes lie before it.
enum Flag2_t : unsigned {
    // Bit numbers again, in the first byte of the record.
    Labels2,
    Addresses2,
    FlagE2,
    RouteFlagA2,
    FlagC2,
    FurtherFlags2,
    FirstDirectionKind2,
};

Status_t ReadLabels2(mdb_fbuf_type& in, MDB_ulnk_hdr_type& link, std::size_t& count) {
    std::size_t flagged = 0;
    std::uint32_t entry = 0;
    // `entry` starts as 0 so that the first label is always read; after that the mark in the
    // previous entry ends the loop.
    for (count = 0; count < gcLinkLabels && !Bit(entry, cLastEntryBit); ++count) {
        UNT_TRY(mdb_fbuf_fetch(in, entry, 3));
        link.lbl[count].lbl_ref = Bits(entry, 0, cReferenceBits);
        // Counts only the unbroken run from the first label. Flags on labels 0, 1 and 3 give 2,
        // and the kind becomes 3. Without a flag on label 0 the kind is 0, so 1 never occurs.
        flagged += flagged == count && Bit(entry, cEntryFlagBit);
    }
    link.lbl_info |= flagged != 0 ? flagged + 1 : 0;
    return Status_t::Ok;
}

Status_t NoteFieldIf(bool isThere, mdb_fbuf_type& in, FilePos_t& pos) {
    std::uint32_t size = 0;
    if (isThere) {
        // Noted before the size is fetched, so that a later reader starts at the size. The content
        // is only stepped over.
        pos = in.fbuf_pos;
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
        in.fbuf_pos += size;
    }
    return Status_t::Ok;
}

Status_t ReadFurtherParts2(mdb_fbuf_type& in, std::size_t labels, MDB_ulnk_hdr_type& link) {
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    const unsigned nibbleBits = Bit(flags, 0) ? 4 : 0, extraBits = 2 * Bits(flags, 1, 2);
    const bool hasNextLink = Bit(flags, 3), hasSigns = Bit(flags, 4), hasExtraData = Bit(flags, 5);
    // Unlike in a classic record these parts lie forwards, and both calls move the buffer's own
    // position. An absent part has width 0 and moves nothing.
    UNT_TRY(ReadPerLabel(in.file, in.fbuf_pos, labels, nibbleBits, link.lbl_nibble));
    UNT_TRY(ReadPerLabel(in.file, in.fbuf_pos, labels, extraBits, link.lbl_extra));
    UNT_TRY(FetchIf(hasNextLink, in, link.rel_lnk_id, 3));
    link.lbl_info |= hasNextLink ? lbl_info_bits::gcHasNextLink : 0;
    UNT_TRY(NoteFieldIf(hasSigns, in, link.sign_pos));
    UNT_TRY(NoteFieldIf(hasExtraData, in, link.ext_pos));
    link.guid_kind = Bits(flags, 6, 2);
    // Guidance data has no size here; it begins where all other parts have ended, so this must
    // stay last.
    link.guid_pos = link.guid_kind != 0 ? in.fbuf_pos : 0;
    return Status_t::Ok;
}

Status_t ReadHeader2(const MDB_work_area_type& wa, MDB_ulnk_hdr_type& link) {
    link.lvl_line_cnt = gcLinesNotCounted;
    link.has_nod = true;
    link.lnk_bbox = wa.map_bbox;
    mdb_fbuf_type in{wa.net_file};
    UNT_TRY(LinkRecordPos2(wa, link.lnk_id, in.fbuf_pos));
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    link.has_adr = Bit(flags, Addresses2);
    link.lnk_flag_e = Bit(flags, FlagE2);
    link.rte_flag_a = Bit(flags, RouteFlagA2);
    link.lnk_flag_c = Bit(flags, FlagC2);
    if ((wa.net_lnk_flags & net_lnk_flag::gcHasDirectionKind) != 0) {
        link.lnk_dir_kind = Bit(flags, FirstDirectionKind2) ? 1 : 2;
    }
    // Without label entries the link counts as having one empty label, which still takes room
    // among the nibbles and extra values. Its reference is 0 and not gcNone, so `Pick` finds it.
    std::size_t labels = 1;
    link.lbl[0].lbl_ref = 0;
    if (Bit(flags, Labels2)) {
        UNT_TRY(ReadLabels2(in, link, labels));
    }
    UNT_TRY(NoteFieldIf(link.has_adr, in, link.adr_pos));
    return Bit(flags, FurtherFlags2) ? ReadFurtherParts2(in, labels, link) : Status_t::Ok;
}

using Label_t = MDB_ulnk_hdr_type::Label_t;
using Labels_t = std::array<Label_t, gcLinkLabels>;

// Hands out `wanted` of the entry whose `key` is `keyValue`, or without that of entry `which`, or
// of all entries. Only the bits of a reference count.
Status_t Pick(const Labels_t& labels, std::uint32_t Label_t::*key, std::uint32_t keyValue,
              std::uint8_t which, std::uint32_t Label_t::*wanted, std::span<std::uint32_t> out) {
    // A key takes precedence over `which`. For references 5 and 9 without a key, `which` 1 gives
    // 9, and `which` 4 gives 5, 9 and twice gcNone.
    const bool wantsAll = keyValue == gcNone && which >= gcAllLinkLabels;
    if (out.size() < (wantsAll ? gcLinkLabels : 1)) {
        return Status_t::Failure;
    }
    std::ranges::fill(out, gcNone);
    for (std::size_t i = 0; i < labels.size() && labels[i].lbl_ref != gcNone; ++i) {
        // A missing net id is gcNone, of which the mask leaves 0x3FFFFF. Absent labels differ from
        // that, as their places keep the full gcNone.
        const std::uint32_t value = Bits(labels[i].*wanted, 0, cReferenceBits);
        if (wantsAll) {
            out[i] = value;
        } else if (keyValue != gcNone ? Bits(labels[i].*key, 0, cReferenceBits) == keyValue
                                      : i == which) {
            out[0] = value;
            return Status_t::Ok;
        }
    }
    return wantsAll ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace

Status_t MDB_get_lnk_hdr(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, bool reverse,
                         MDB_uline_type* line, std::uint16_t mode) {
    // Clears whatever an earlier link left in the header; only the id survives.
    link = {.lnk_id = link.lnk_id, .lnk_lvl = wa.min_lvl, .reverse = reverse};
    if (link.lnk_id == gcNone) {
        return Status_t::NotFound;
    }
    if (wa.lnk2_sz != 0) {
        return ReadHeader2(wa, link);
    }
    ClassicRecord_t record;
    UNT_TRY(ReadClassicHeader(wa, record, link));
    const bool wantsBox = line != nullptr && shape_mode::PointsWanted(mode) != 0;
    return wantsBox ? FindBox(wa, record, *line, mode, link) : Status_t::Ok;
}

Status_t LinkRecordPos2(const NetFields_t& net, std::uint32_t linkId, FilePos_t& pos) {
    const Status_t status = PlaceInSection(net.lnk2_ofs, net.lnk2_sz, linkId, net.lnk2_shift, pos);
    // Turns NotFound into Failure too, whereas the classic path passes the status of
    // `PlaceInSection` on.
    return status == Status_t::Ok ? Status_t::Ok : Status_t::Failure;
}

Status_t mdb_lnk2lbl_id(MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t netId,
                        std::uint8_t which, std::span<std::uint32_t> labels, std::uint16_t* kind) {
    std::uint16_t unwanted = 0;
    std::uint16_t& labelKind = kind != nullptr ? *kind : unwanted;
    labelKind = 0;
    MDB_ulnk_hdr_type link;
    if (wa.lnk2_sz != 0) {
        UNT_TRY(ReadLink(wa, linkId, link));
        UNT_TRY(Pick(link.lbl, &Label_t::net_id, gcNone, which, &Label_t::lbl_ref, labels));
        // Here extra values count only if one of them isn't 0. The classic branch goes by their
        // width, so there zeros count as well.
        const bool hasExtras = link.lbl_extra != decltype(link.lbl_extra){};
        labelKind = (link.lbl_info & lbl_info_bits::gcKind) | (hasExtras ? cKindHasExtras : 0);
        return Status_t::Ok;
    }
    ClassicRecord_t record;
    UNT_TRY(record.Open(wa, linkId));
    UNT_TRY(Pick(record.labels, &Label_t::net_id, netId, which, &Label_t::lbl_ref, labels));
    if (kind != nullptr) {
        UNT_TRY(record.ReadFlags());
        unsigned extraBits = 0;
        // `link` has no labels at this point, which is enough: neither `lbl_info` nor `extraBits`
        // depends on them.
        UNT_TRY(record.ReadPreamble(wa.net_file, link, extraBits));
        labelKind = (link.lbl_info & lbl_info_bits::gcKind) | (extraBits != 0 ? cKindHasExtras : 0);
    }
    return Status_t::Ok;
}

Status_t mdb_lnk2net_id(const MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t label,
                        std::uint8_t which, std::span<std::uint32_t> netIds) {
    ClassicRecord_t record;
    UNT_TRY(record.Open(wa, linkId));
    return Pick(record.labels, &Label_t::lbl_ref, label, which, &Label_t::net_id, netIds);
}

Status_t mdb_lnk2line_id(const MDB_work_area_type& wa, std::uint32_t linkId,
                         std::uint32_t& featureRef) {
    featureRef = gcNone;
    ClassicRecord_t record;
    UNT_TRY(record.Open(wa, linkId));
    UNT_TRY(record.ReadFlags());
    // The length isn't used, but taking it and the counts brings the position to the first line
    // reference.
    UNT_TRY(record.ReadLengthAndCounts());
    return ReadLineRef(wa, record.LinesPos(0), featureRef);
}

}  // namespace unt
