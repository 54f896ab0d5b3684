/*
 * Reads areas, lines and points from a region's standard sections. Records of varying length are
 * found by walking a section from a cursor kept in the work area, so reading in ascending order is
 * cheap, while indexed points have a fixed size and are addressed directly. For shapes a second
 * cursor, for the refinements, moves in step with the first. The head of a found record gives type
 * and label, an alias may change the type, and the type filter then decides; a shape's differences
 * are decoded only after that.
 */
#include "UNT/tile/features/standard_records.h"

#include <array>

#include "UNT/tile/features/geometry.h"
#include "UNT/tile/features/type_rules.h"
#include "UNT/tile/regions/region.h"
#include "UNT/tile/shapes.h"

namespace unt {
namespace {

// All standard records begin alike:
//
//     0  u8   type
//     1  u24  bits 0-21 the label, or what a flag makes of it; bits 22 and 23 flags
//     4  s16  the first position: east of the region's centre
//     6  s16  and north of it
//
// An area or line goes on with the size of its differences less 1, and with those. The size has
// two bytes when bit 7 of the type is set. A point may go on with a subtype.
class Head_t {
public:
    static constexpr std::uint32_t gcSize = 8;

    Status_t Read(const MDB_work_area_type& wa, std::uint32_t offset) {
        return mdb_fread(wa.rgn_file, RegionDataPos(wa, offset), mBytes);
    }

    std::uint8_t TypeByte() const { return mBytes[0]; }
    std::uint32_t Label() const { return Bits(U24At(mBytes, 1), 0, 22); }
    scposn_type Position(const RegionState_t& region) const {
        return region.FromCentre(S16At(mBytes, 4), S16At(mBytes, 6));
    }

    std::uint32_t SizeOfLength() const { return Bit(TypeByte(), 7) ? 2 : 1; }
    std::uint8_t AreaType() const { return Bits(TypeByte(), 0, 7); }

    // Six bits, because bit 6 is the one-way mark: 0x45 is type 5 with one way in a line, but type
    // 0x45 in an area.
    std::uint8_t LineType() const { return Bits(TypeByte(), 0, 6); }
    bool IsOneWay() const { return Bit(TypeByte(), 6); }
    bool LabelIsLink() const { return Flag(23); }
    bool HasExtraBits() const { return Flag(23) && Flag(22); }

    // Bits 22 and 23 mean something else here than in a line. The head doesn't know its kind, so
    // the caller must pick the accessors that fit.
    bool LabelIsPoi() const { return Flag(22); }
    bool HasSubtype() const { return Flag(23); }

private:
    bool Flag(unsigned bit) const { return Bit(U24At(mBytes, 1), bit); }

    std::array<std::uint8_t, gcSize> mBytes{};
};

struct ShapeRecord_t {
    Head_t head;
    Stream_t differences;
    Stream_t refinement;
};

// A record that runs out of its section is damage.
Status_t Advance(MDB_finfo_type& section, std::uint32_t recordSize) {
    // Checked before anything moves, so a Failure leaves the section as it was. A record may end
    // exactly at the section's end: with 20 of 30 bytes passed, one of 10 bytes fits and one of 11
    // fails.
    if (section.Passed() + recordSize > section.size) {
        return Status_t::Failure;
    }
    section.cur += recordSize;
    ++section.next_ndx;
    return Status_t::Ok;
}

// Moves both cursors, or neither.
Status_t NextShapeRecord(const MDB_work_area_type& wa, MDB_finfo_type& section,
                         MDB_finfo_type& refinements, ShapeRecord_t& record) {
    UNT_TRY(record.head.Read(wa, section.cur));
    const FilePos_t lengthPos = RegionDataPos(wa, section.cur) + Head_t::gcSize;
    const std::uint32_t sizeOfLength = record.head.SizeOfLength();
    std::uint32_t length = 0;
    UNT_TRY(mdb_fread_number(wa.rgn_file, lengthPos, length, sizeOfLength));
    // A stored 0 means one byte of differences, and they follow the length directly.
    record.differences = {lengthPos + sizeOfLength, length + 1};

    // The step is made in a copy because reading the refinement can still fail. Otherwise section
    // would then be one record ahead of refinements.
    MDB_finfo_type advanced = section;
    UNT_TRY(Advance(advanced, Head_t::gcSize + sizeOfLength + record.differences.size));
    if (wa.xres_bits != 0) {
        UNT_TRY(NextRefinement(wa, refinements, record.refinement));
    }
    section = advanced;
    return Status_t::Ok;
}

Status_t FindShapeRecord(const MDB_work_area_type& wa, std::uint16_t index, MDB_finfo_type& section,
                         MDB_finfo_type& refinements, ShapeRecord_t& record) {
    // Records can only be walked forwards, as each length stands in the record itself. With
    // next_ndx at 6, a request for 5 starts over and one for 9 goes on. Both cursors rewind
    // together, since only their order pairs a refinement with its record.
    if (index < section.next_ndx) {
        section.Rewind();
        refinements.Rewind();
    }
    return ScanTo(index, section,
                  [&] { return NextShapeRecord(wa, section, refinements, record); });
}

// The label goes to one of two fields. The other keeps the gcNone of the emptied record, which
// tells a caller where the labels are.
void TakeLineHead(const Head_t& head, mdb_ual_type_tag& shape, LineAttributes_t& line) {
    shape.type = head.LineType();
    line.one_way = head.IsOneWay();
    (head.LabelIsLink() ? line.net_ofs : shape.label_ref) = head.Label();
}

std::uint8_t LineShapeFlags(const Head_t& head, std::uint16_t mode) {
    if (!head.HasExtraBits()) {
        // Without stored extra bits a request to keep them has no effect.
        return 0;
    }
    const bool keep = (mode & shape_mode::gcKeepExtraBits) != 0;
    return dlt_flag::gcOneExtraBit | (keep ? dlt_flag::gcKeepExtraBits : 0);
}

// The record of an indexed point has no flags.
Status_t ReadPointRecord(const MDB_work_area_type& wa, std::uint32_t offset, MDB_upnt_type& point) {
    const std::uint16_t index = RefIndex(point.feature_ref);
    const bool hasFlags = index > IndexedPointCount(wa);
    Head_t head;
    UNT_TRY(head.Read(wa, offset));
    point.type = head.TypeByte();
    (hasFlags && head.LabelIsPoi() ? point.poi_ref : point.label_ref) = head.Label();
    point.posn = head.Position(wa);
    if (hasFlags && head.HasSubtype()) {
        UNT_TRY(mdb_fread_number(wa.rgn_file, RegionDataPos(wa, offset) + Head_t::gcSize,
                                 point.subtype));
        // The subtype is the low six bits of the byte after the head. Without that byte it stays 0
        // from the emptied record.
        point.subtype = Bits(point.subtype, 0, 6);
    }
    if (wa.xres_bits != 0) {
        UNT_TRY(RefinePoint(wa, wa.pnt_xres, index, point.posn));
    }
    // The filter must see the type that the alias leaves, not the stored one.
    mdb_rgn_alias(wa, FeatureKind_t::Point, point.type, point.subtype);
    return IsTypeWanted(wa, FeatureKind_t::Point, point.type, point.subtype) ? Status_t::Ok
                                                                             : Status_t::NotFound;
}

Status_t FindVariablePoint(MDB_work_area_type& wa, std::uint16_t index, std::uint32_t& offset) {
    if (index < wa.pnt_sect.next_ndx) {
        wa.pnt_sect.Rewind();
    }
    return ScanTo(index, wa.pnt_sect, [&] {
        // Taken before Advance() moves the cursor, so that it is the start of the record and not
        // its end.
        offset = wa.pnt_sect.cur;
        Head_t head;
        UNT_TRY(head.Read(wa, offset));
        return Advance(wa.pnt_sect, Head_t::gcSize + (head.HasSubtype() ? 1 : 0));
    });
}

}  // namespace

Status_t mdb_get_common(MDB_work_area_type& wa, mdb_ual_type_tag& shape, std::uint16_t mode,
                        LineAttributes_t* line) {
    ShapeRecord_t record;
    UNT_TRY(FindShapeRecord(wa, RefIndex(shape.feature_ref), line ? wa.line_sect : wa.area_sect,
                            line ? wa.line_xres : wa.area_xres, record));
    if (line) {
        TakeLineHead(record.head, shape, *line);
    } else {
        shape.type = record.head.AreaType();
        shape.label_ref = record.head.Label();
    }
    const FeatureKind_t kind = line ? FeatureKind_t::Line : FeatureKind_t::Area;
    mdb_rgn_alias(wa, kind, shape.type, shape.subtype);
    // The cursors have already passed the record, so a reader that goes on in order loses nothing
    // by this early return.
    if (!IsTypeWanted(wa, kind, shape.type, shape.subtype)) {
        return Status_t::NotFound;
    }
    UNT_TRY(DecodeShape(wa, record.head.Position(wa), record.differences,
                        line ? LineShapeFlags(record.head, mode) : 0, mode, shape));
    // Without decoded points no refinement is applied, though its cursor has moved on with the
    // record.
    const bool isRefined = wa.xres_bits != 0 && !shape.points.empty();
    return isRefined ? RefineShape(wa, record.refinement, shape) : Status_t::Ok;
}

Status_t ReadStandardPoint(MDB_work_area_type& wa, MDB_upnt_type& point) {
    const std::uint16_t index = RefIndex(point.feature_ref);
    const std::uint16_t indexed = IndexedPointCount(wa);
    if (index == 0) {
        return Status_t::NotFound;
    }
    // Index 0 is turned away first because counting starts at 1: point 3 begins 16 bytes into the
    // section.
    std::uint32_t offset = wa.ipnt_sect.start + (index - 1) * Head_t::gcSize;
    // With 10 indexed points, index 12 is the second record of the variable section, and the
    // offset worked out above is replaced.
    if (index > indexed) {
        UNT_TRY(FindVariablePoint(wa, index - indexed, offset));
    }
    return ReadPointRecord(wa, offset, point);
}

Status_t ReadStandardPointAt(MDB_work_area_type& wa, MDB_upnt_type& point, std::uint32_t offset) {
    const std::uint16_t index = RefIndex(point.feature_ref);
    // The index decides which section the offset must lie in. No walk is needed, and the section's
    // cursor stays where it was.
    const MDB_finfo_type& section = index > IndexedPointCount(wa) ? wa.pnt_sect : wa.ipnt_sect;
    if (index == 0 || offset - section.start >= section.size) {
        return Status_t::NotFound;
    }
    return ReadPointRecord(wa, offset, point);
}

std::uint16_t IndexedPointCount(const RegionState_t& region) {
    return region.ipnt_sect.size / Head_t::gcSize;
}

}  // namespace unt
