/*
 * Loads a region in two stages: mdb_get_rlrec turns its TRE record into centre, box and data
 * offset, and mdb_get_rrec turns the section starts in RGN into cursors. Extended offsets are read
 * when a caller wants them or extra resolution needs them. The work area holds one region at a
 * time: cur_rgn names the one whose record is loaded, sect_rgn the one whose cursors are set. Each
 * is zeroed before its own load and set at the end, so a load that fails midway is not taken for a
 * finished one.
 */
#include "UNT/tile/regions/region.h"

#include <algorithm>
#include <array>
#include <bit>

namespace unt {
namespace {

// A region's record in TRE. The first word of the next record tells where its data end.
//
//      0  u32  bits 0-27 the offset of its data; bits 28-31 the kinds of section that it has
//      4  s24  longitude of its centre
//      7  s24  latitude
//     10  u16  bits 0-14 half its width; bit 15: it is the last child of its parent
//     12  u16  bits 0-14 half its height; bit 15: it has road references
//     14  u16  its first child; not at the most detailed level
constexpr std::size_t cRecordSize = 16;
// Leaves are the regions of the most detailed level; their records lack the child word.
constexpr std::size_t cLeafRecordSize = 14;
// This word belongs to the next record, so a read takes 18 or 20 bytes and even the last region
// needs a word behind it.
constexpr std::size_t cEndWordSize = 4;

constexpr std::size_t cSectionKinds = 5;
// With one of these flags mdb_get_rrec fetches the pieces. The other refinements matter with extra
// resolution, for which mdb_get_rlrec reads the pieces of a leaf by itself.
constexpr std::uint32_t cFlagsWithPieces = ext_flag::gcExtAreas | ext_flag::gcExtLines |
                                           ext_flag::gcExtPoints | ext_flag::gcPointTypeIndex;

// gcLevelCount when no level has it.
std::size_t LevelOf(const TreFields_t& tre, std::uint16_t region) {
    // Numbers grow towards the detailed levels, so the first match from level 0 upwards is the
    // right one. With first regions 3, 2, 1 at levels 0, 1, 2, region 2 fails at level 0 and
    // matches level 1. Levels without regions hold 0 and are passed over.
    const auto isItsLevel = [region](std::uint16_t first) { return first != 0 && first <= region; };
    return std::ranges::find_if(tre.lvl_1st_subdiv, isItsLevel) - tre.lvl_1st_subdiv.begin();
}

// In semicircles. A size of 0 stands for the largest.
std::uint32_t HalfSize(std::uint16_t stored, std::uint8_t bits) {
    const std::uint32_t units = Bits(stored, 0, 15);
    // At 24 bits a unit is 1 << 8, so 3 units give 768; at 16 bits the largest size is 0x8000 <<
    // 16, half the earth. The bits must be 1 to 32 to keep the shift below 32, which mdb_get_rlrec
    // checks.
    return (units != 0 ? units : 0x8000) << (32 - bits);
}

// Longitudes are added in unsigned arithmetic and wrap, so a box across the 180th meridian has its
// east below its west. Latitudes are added in 64 bits and clamped to the 32-bit range.
MDB_bbox_type BoxAround(std::int32_t lat, std::int32_t lon, std::uint32_t halfHeight,
                        std::uint32_t halfWidth) {
    constexpr std::uint32_t cHalfTheEarth = 0x80000000;
    // Round the whole earth, the two edges must not meet; and no latitude wraps.
    const std::uint32_t toEast = halfWidth == cHalfTheEarth ? halfWidth - 1 : halfWidth;
    const auto latitude = [](std::int64_t sum) {
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(sum, INT32_MIN, INT32_MAX));
    };
    return {.north = latitude(std::int64_t{lat} + halfHeight),
            .east = static_cast<std::int32_t>(lon + toEast),
            .south = latitude(std::int64_t{lat} - halfHeight),
            .west = static_cast<std::int32_t>(lon - halfWidth)};
}

// The record must include the end word behind it, and cur_rgn_bits must be set already, as the box
// is scaled by it.
void TakeRegionRecord(RegionState_t& state, Bytes_t record, bool isLeaf) {
    const std::uint32_t first = U32At(record, 0);
    const std::uint16_t width = U16At(record, 10);
    const std::uint16_t height = U16At(record, 12);
    state.cur_rgn_ofs = Bits(first, 0, 28);
    // Both words still carry kinds in their top four bits; the low 28 bits of the difference are
    // right all the same, and ReadSectionStarts keeps 16 of them.
    state.cur_rgn_size = U32At(record, record.size() - cEndWordSize) - first;
    state.cur_rgn_kinds = Bits(first, 28, 4) | (Bit(height, 15) ? rgn_kind::gcRoadRefs : 0);
    state.cur_rgn_lon = Coordinate24At(record, 4);
    state.cur_rgn_lat = Coordinate24At(record, 7);
    state.cur_rgn_bbox =
        BoxAround(state.cur_rgn_lat, state.cur_rgn_lon, HalfSize(height, state.cur_rgn_bits),
                  HalfSize(width, state.cur_rgn_bits));
    state.cur_rgn_last = Bit(width, 15);
    // In a leaf, byte 14 is already the start of the next record.
    state.cur_rgn_child = isLeaf ? 0 : U16At(record, 14);
}

// An extended-offsets record holds those of these offsets (u32) whose flag the tile has, with the
// class mask behind the first three. A piece ends where that of the next record begins.
struct PieceField_t {
    std::uint32_t flag;
    bool isRefinement;  // only in a tile with extra resolution
    RegionPiece_t RegionPieces_t::*piece;
};
constexpr PieceField_t cFieldsBeforeMask[] = {
    {ext_flag::gcExtAreas, false, &RegionPieces_t::ext_area},
    {ext_flag::gcExtLines, false, &RegionPieces_t::ext_line},
    {ext_flag::gcExtPoints, false, &RegionPieces_t::ext_pnt},
};
constexpr PieceField_t cFieldsBehindMask[] = {
    {ext_flag::gcExtAreas, true, &RegionPieces_t::ext_area_xres},
    {ext_flag::gcExtLines, true, &RegionPieces_t::ext_line_xres},
    {ext_flag::gcExtPoints, true, &RegionPieces_t::ext_pnt_xres},
    {ext_flag::gcAreaXres, true, &RegionPieces_t::area_xres},
    {ext_flag::gcLineXres, true, &RegionPieces_t::line_xres},
    {ext_flag::gcPointXres, true, &RegionPieces_t::pnt_xres},
    {ext_flag::gcPointTypeIndex, false, &RegionPieces_t::pti},
};

Status_t ReadPieces(const TreFields_t& tre, std::span<const PieceField_t> fields, FilePos_t& pos,
                    RegionPieces_t& pieces) {
    for (const PieceField_t& field : fields) {
        // Absent fields take no room in the record, so pos stays where it is.
        if (!tre.HasExtFlag(field.flag) || (field.isRefinement && tre.ExtraResolutionBits() == 0)) {
            continue;
        }
        RegionPiece_t& piece = pieces.*field.piece;
        std::uint32_t end = 0;
        UNT_TRY(mdb_fread_number(tre.tre_file, pos, piece.ofs));
        // The same field one record further on: offsets 100 here and 140 there make a piece of 40
        // bytes.
        UNT_TRY(mdb_fread_number(tre.tre_file, pos + tre.ext_ofs_rec_sz, end));
        piece.sz = end - piece.ofs;
        pos += sizeof piece.ofs;
    }
    return Status_t::Ok;
}

Status_t ReadExtendedOffsets(const TreFields_t& tre, std::uint32_t index, RegionPieces_t& pieces) {
    // The last record only supplies ends. Of five records ext_ofs_last is 4, and indexes 0 to 3
    // are valid.
    if (index >= tre.ext_ofs_last) {
        return Status_t::Failure;
    }
    FilePos_t pos = tre.ext_ofs_tbl_ofs + FilePos_t{index} * tre.ext_ofs_rec_sz;
    UNT_TRY(ReadPieces(tre, cFieldsBeforeMask, pos, pieces));
    if (tre.HasExtFlag(ext_flag::gcRegionClasses)) {
        // Two bits of the flags give a mask of 1 to 4 bytes.
        const std::size_t maskSize = Bits(tre.ext_flags, 4, 2) + 1;
        UNT_TRY(mdb_fread_number(tre.tre_file, pos, pieces.rgn_class_mask, maskSize));
        pos += maskSize;
    }
    return ReadPieces(tre, cFieldsBehindMask, pos, pieces);
}

// Where each kind of section starts, and behind them where the last one ends.
using SectionStarts_t = std::array<std::uint16_t, cSectionKinds + 1>;

// A region's data begin with the starts (u16) of all its sections but the first.
Status_t ReadSectionStarts(const MDB_work_area_type& wa, SectionStarts_t& starts) {
    std::array<std::uint8_t, 2 * (cSectionKinds - 1)> table{};
    // Counts the sections present that the backward walk below has yet to place.
    std::size_t earlier = std::popcount(wa.cur_rgn_kinds);
    const std::size_t tableSize = earlier > 0 ? 2 * (earlier - 1) : 0;
    UNT_TRY(mdb_fread(wa.rgn_file, RegionDataPos(wa, 0), std::span(table).first(tableSize)));
    starts.back() = wa.cur_rgn_size;
    // An absent kind takes the start of the next one, so its size is 0. With kinds 2 and 3
    // present, a size of 50 and a stored start of 30, the result is 2, 2, 2, 30, 50, 50: the first
    // section present begins right behind the two-byte table.
    for (std::size_t kind = cSectionKinds; kind-- > 0;) {
        if (!Bit(wa.cur_rgn_kinds, kind)) {
            starts[kind] = starts[kind + 1];
        } else if (--earlier > 0) {
            starts[kind] = U16At(table, 2 * (earlier - 1));
        } else {
            starts[kind] = tableSize;
        }
    }
    // Unsorted starts would make a size negative or put a section beyond the region's end.
    return std::ranges::is_sorted(starts) ? Status_t::Ok : Status_t::Failure;
}

MDB_finfo_type Cursor(std::uint32_t start, std::uint32_t size) {
    return {.start = start, .cur = start, .size = static_cast<std::uint16_t>(size)};
}

void SetStandardCursors(RegionState_t& state, const SectionStarts_t& starts) {
    const auto section = [&](std::size_t kind) {
        return Cursor(starts[kind], starts[kind + 1] - starts[kind]);
    };
    state.pnt_sect = section(0);
    state.ipnt_sect = section(1);
    state.line_sect = section(2);
    state.area_sect = section(3);
    // Assigning a whole reader also resets what an earlier region left in it.
    static_cast<RoadRefReader_t&>(state) = {.rr_sect_start = starts[4],
                                            .rr_sect_size = section(4).size};
}

void SetCursorsOfPieces(RegionState_t& state) {
    const RegionPieces_t& pieces = state.cur_rgn_pieces;
    const auto refinement = [](const RegionPiece_t& piece) { return Cursor(piece.ofs, piece.sz); };
    // These three count from the start of their piece, whereas the refinement cursors begin at the
    // piece's own offset.
    state.ext_area_sect = Cursor(0, pieces.ext_area.sz);
    state.ext_line_sect = Cursor(0, pieces.ext_line.sz);
    state.ext_pnt_sect = Cursor(0, pieces.ext_pnt.sz);
    state.ext_area_xres = refinement(pieces.ext_area_xres);
    state.ext_line_xres = refinement(pieces.ext_line_xres);
    state.ext_pnt_xres = refinement(pieces.ext_pnt_xres);
    state.area_xres = refinement(pieces.area_xres);
    state.line_xres = refinement(pieces.line_xres);
    state.pnt_xres = refinement(pieces.pnt_xres);
}

}  // namespace

Status_t LoadRegionSections(MDB_work_area_type& wa, std::uint16_t region, bool wantPieces) {
    UNT_TRY(LoadRegion(wa, region, wantPieces));
    return mdb_get_rrec(wa);
}

Status_t LoadRegion(MDB_work_area_type& wa, std::uint16_t region, bool wantPieces) {
    // 0 in cur_rgn means that nothing is loaded, so region 0 must not pass as a match;
    // mdb_get_rlrec refuses it, since no level holds it.
    if (region == 0 || region != wa.cur_rgn) {
        return mdb_get_rlrec(wa, region, wantPieces);
    }
    return wantPieces && !wa.cur_rgn_ext_read ? mdb_get_aux_lctn_rec(wa, region) : Status_t::Ok;
}

Status_t MDB_get_rgn_bbox(MDB_work_area_type& wa, MDB_bbox_type& box, std::uint16_t region) {
    // This makes the region current, while the section cursors stay with the region in sect_rgn.
    UNT_TRY(LoadRegion(wa, region, false));
    box = wa.cur_rgn_bbox;
    return Status_t::Ok;
}

Status_t mdb_get_rlrec(MDB_work_area_type& wa, std::uint16_t region, bool wantPieces) {
    wa.cur_rgn = 0;
    wa.cur_rgn_ext_read = false;
    wa.cur_rgn_pieces = {};
    const std::size_t level = LevelOf(wa, region);
    // LevelOf also finds a level for numbers past the last region, hence the first test; the level
    // is checked before it serves as an index.
    if (region > wa.n_subdivs || level == gcLevelCount || wa.lvl_bits[level] < 1 ||
        wa.lvl_bits[level] > 32) {
        return Status_t::Failure;
    }
    const bool isLeaf = level == wa.min_lvl;
    wa.cur_rgn_lvl = level;
    wa.cur_rgn_bits = wa.lvl_bits[level];
    wa.xres_bits = isLeaf ? wa.ExtraResolutionBits() : 0;

    // The leaves come last, behind the longer records. If they start at region 3, region 5 has two
    // leaves before it and lies at 2 * 16 + 2 * 14 = 60.
    const std::size_t leavesBefore = isLeaf ? region - wa.lvl_1st_subdiv[level] : 0;
    const FilePos_t pos = FilePos_t{wa.subdiv_ofs} + (region - 1 - leavesBefore) * cRecordSize +
                          leavesBefore * cLeafRecordSize;
    std::array<std::uint8_t, cRecordSize + cEndWordSize> buffer{};
    const auto record =
        std::span(buffer).first((isLeaf ? cLeafRecordSize : cRecordSize) + cEndWordSize);
    UNT_TRY(mdb_fread(wa.tre_file, pos, record));
    TakeRegionRecord(wa, record, isLeaf);
    if (wantPieces || wa.xres_bits != 0) {
        UNT_TRY(mdb_get_aux_lctn_rec(wa, region));
    }
    wa.cur_rgn = region;
    return Status_t::Ok;
}

Status_t mdb_get_aux_lctn_rec(MDB_work_area_type& wa, std::uint16_t region) {
    wa.cur_rgn_ext_read = false;
    wa.cur_rgn_pieces = {};
    RegionPieces_t pieces;
    // Regions before the first one covered have no pieces, which is no failure. With ten regions
    // and ext_ofs_last 4 the first is 7, and regions 7 to 10 use indexes 0 to 3.
    if (region >= wa.ext_ofs_1st_subdiv) {
        UNT_TRY(ReadExtendedOffsets(wa, region - wa.ext_ofs_1st_subdiv, pieces));
    }
    wa.cur_rgn_pieces = pieces;
    wa.cur_rgn_ext_read = true;
    return Status_t::Ok;
}

Status_t mdb_get_rrec(MDB_work_area_type& wa) {
    if (wa.cur_rgn == 0) {
        return Status_t::Failure;
    }
    // Cursors already set for this region are kept as they stand, not rewound.
    if (wa.sect_rgn == wa.cur_rgn) {
        return Status_t::Ok;
    }
    wa.sect_rgn = 0;
    SectionStarts_t starts{};
    UNT_TRY(ReadSectionStarts(wa, starts));
    // The record is loaded, so this reads at most the pieces, which SetCursorsOfPieces needs.
    UNT_TRY(LoadRegion(wa, wa.cur_rgn, wa.HasExtFlag(cFlagsWithPieces)));
    SetStandardCursors(wa, starts);
    SetCursorsOfPieces(wa);
    wa.sect_rgn = wa.cur_rgn;
    return Status_t::Ok;
}

}  // namespace unt
