// An extended record:
//
//     0  u8   type, less the first extended type of its kind
//     1  u8   bits 0-4 subtype; bit 5: it has a label; bit 6: local fields; bit 7: a class field
//     2  s16  the first position: east of the region's centre
//     4  s16  and north of it
//     6       of an area or line: the size of its differences (var_fld), and those
//             its label (24 bits), class field, local fields and global fields
#include "UNT/tile/extended/extended_records.h"

#include <algorithm>
#include <array>
#include <utility>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/capabilities.h"
#include "UNT/tile/extended/field_values.h"
#include "UNT/tile/extended/point_fields.h"
#include "UNT/tile/extended/point_lists.h"
#include "UNT/tile/features/geometry.h"
#include "UNT/tile/features/type_rules.h"
#include "UNT/tile/huffman_shapes.h"

namespace unt {
namespace {

constexpr std::uint16_t cTypeWithOtherDetails = 0x144;
// Points whose class field holds their details.
constexpr std::uint16_t cTypesWithDetails[] = {0x10B, 0x10C, 0x10D, 0x10E, 0x10F, 0x110, 0x111,
                                               0x114, 0x135, 0x136, 0x137, 0x139, 0x13A, 0x13E,
                                               0x13F, 0x140, 0x141, 0x142, 0x143};
// In the order of their bits in `map_func_flags`.
constexpr std::uint16_t cSwitchedTypes[] = {0x139, 0x13A, 0x140, 0x13D};

// Kinds of external record.
constexpr std::uint8_t cFurtherSubtypes = 3;
constexpr std::uint8_t cConfidence = 15;

// All that belongs to one kind of feature in the current region.
struct Section_t {
    FeatureKind_t kind;
    std::uint16_t firstType;
    const MDB_aux_table_type& table;
    const RegionPiece_t& piece;
    MDB_finfo_type& records;
    MDB_finfo_type& refinements;
};

Section_t SectionOf(MDB_work_area_type& wa, FeatureKind_t kind) {
    const RegionPieces_t& pieces = wa.cur_rgn_pieces;
    if (kind == FeatureKind_t::Area) {
        return {kind,
                gcFirstExtAreaType,
                wa.rgn_ext_area,
                pieces.ext_area,
                wa.ext_area_sect,
                wa.ext_area_xres};
    }
    if (kind == FeatureKind_t::Line) {
        return {kind,
                gcFirstExtLineType,
                wa.rgn_ext_line,
                pieces.ext_line,
                wa.ext_line_sect,
                wa.ext_line_xres};
    }
    return {kind,           gcFirstExtPointType, wa.rgn_ext_pnt,
            pieces.ext_pnt, wa.ext_pnt_sect,     wa.ext_pnt_xres};
}

// A record with its parts found; 0 is the place of one that it lacks.
struct Record_t {
    std::uint16_t type = 0;
    std::uint8_t subtype = 0;
    scposn_type position{};
    Stream_t differences, refinement;
    FilePos_t labelPos = 0, classPos = 0, localPos = 0;
};

Status_t CrossRecord(const MDB_work_area_type& wa, const Section_t& section, FilePos_t& pos,
                     Record_t& record) {
    std::array<std::uint8_t, 6> head{};
    UNT_TRY(mdb_fread(wa.rgn_file, pos, head));
    pos += head.size();
    record = {};
    record.type = section.firstType + head[0];
    record.subtype = Bits(head[1], 0, 5);
    record.position = wa.FromCentre(S16At(head, 2), S16At(head, 4));
    if (section.kind != FeatureKind_t::Point) {
        UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, pos, record.differences.size));
        record.differences.pos = std::exchange(pos, pos + record.differences.size);
    }
    if (Bit(head[1], 5)) {
        record.labelPos = std::exchange(pos, pos + 3);
    }
    if (Bit(head[1], 7)) {
        record.classPos = pos;
        UNT_TRY(mdb_get_class_flds(wa, section.kind, record.type, record.subtype, pos, nullptr));
    }
    if (Bit(head[1], 6)) {
        record.localPos = pos;
        UNT_TRY(mdb_get_lcl_flds(wa, section.table, pos, nullptr));
    }
    pos += mdb_get_gbl_flds(section.table.gbl_flds);
    return Status_t::Ok;
}

// Finds the parts of the record at the cursor, and where the cursor would stand behind it.
Status_t PeekRecord(const MDB_work_area_type& wa, const Section_t& section, Record_t& record,
                    std::uint32_t& after) {
    const FilePos_t origin = FilePos_t{section.table.sect_ofs} + section.piece.ofs;
    FilePos_t pos = origin + section.records.cur;
    UNT_TRY(CrossRecord(wa, section, pos, record));
    after = pos - origin;
    return pos - origin <= section.piece.sz ? Status_t::Ok : Status_t::Failure;
}

// Of an area or line. Moves both cursors, or neither.
Status_t NextRecord(const MDB_work_area_type& wa, const Section_t& section, Record_t& record) {
    std::uint32_t after = 0;
    UNT_TRY(PeekRecord(wa, section, record, after));
    if (wa.xres_bits != 0 && !HasHuffmanShapes(wa)) {
        UNT_TRY(NextRefinement(wa, section.refinements, record.refinement));
    }
    section.records.cur = after;
    ++section.records.next_ndx;
    return Status_t::Ok;
}

void RewindUnlessBefore(const Section_t& section, std::uint16_t index) {
    if (index < section.records.next_ndx) {
        section.records.Rewind();
        section.refinements.Rewind();
    }
}

Status_t FindRecord(const MDB_work_area_type& wa, const Section_t& section, std::uint32_t ref,
                    Record_t& record) {
    RewindUnlessBefore(section, RefIndex(ref));
    return ScanTo(RefIndex(ref), section.records, [&] { return NextRecord(wa, section, record); });
}

// The record of a point; of a list also the item, in `point`. A list takes an index for each item,
// but one refinement, and the cursors stay before it until its last item is read.
Status_t FindPointRecord(MDB_work_area_type& wa, const Section_t& section, Record_t& record,
                         MDB_upnt_type& point) {
    const std::uint16_t index = RefIndex(point.feature_ref);
    RewindUnlessBefore(section, index);
    while (index != 0 && !section.records.AtEnd()) {
        const std::uint32_t item = index - section.records.next_ndx;
        std::uint32_t after = 0, count = 1;
        UNT_TRY(PeekRecord(wa, section, record, after));
        const bool isList = record.type == gcPointListType;
        if (wa.xres_bits != 0 && (item == 0 || isList)) {
            UNT_TRY(RefinePoint(wa, section.refinements, section.refinements.next_ndx,
                                record.position));
        }
        if (isList) {
            const PointList_t list{record.classPos, record.subtype, record.position};
            UNT_TRY(mdb_init_or_skip_lpl_traversal(wa, list, item, point, count));
        }
        if (item + 1 >= count) {
            section.records.cur = after;
            section.records.next_ndx += count;
            ++section.refinements.next_ndx;
        }
        if (item < count) {
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// A label with one of its top two bits set is none.
Status_t ReadLabel(const MDB_work_area_type& wa, const Record_t& record, std::uint32_t& label) {
    UNT_TRY(mdb_fread_number(wa.rgn_file, record.labelPos, label, record.labelPos != 0 ? 3 : 0));
    label = Bits(label, 22, 2) == 0 ? label : 0;
    return Status_t::Ok;
}

Status_t ReadClassField(const MDB_work_area_type& wa, FeatureKind_t kind, Record_t record,
                        MDB_aux_info_type* aux) {
    if (record.classPos == 0 || aux == nullptr) {
        return Status_t::Ok;
    }
    return mdb_get_class_flds(wa, kind, record.type, record.subtype, record.classPos, aux);
}

Status_t ReadLocalFields(const MDB_work_area_type& wa, const Section_t& section, FilePos_t pos,
                         MDB_lcl_field_type& fields) {
    return pos != 0 ? mdb_get_lcl_flds(wa, section.table, pos, &fields) : Status_t::Ok;
}

Status_t ReadGeometry(MDB_work_area_type& wa, const Record_t& record, std::uint16_t mode,
                      mdb_ual_type_tag& shape) {
    const std::uint16_t wanted = shape_mode::PointsWanted(mode);
    if (wanted == shape_mode::gcNoPoints) {
        return Status_t::Ok;
    }
    // A Huffman-coded shape holds its own refinement, also that of its first point.
    if (HasHuffmanShapes(wa) && (wanted != shape_mode::gcFirstPoint || wa.xres_bits != 0)) {
        return mdb_fetch_aux_huff_geo_frmt2(wa, record.position, record.differences, mode, shape);
    }
    UNT_TRY(DecodeShape(wa, record.position, record.differences, 0, mode, shape));
    return wa.xres_bits != 0 ? RefineShape(wa, record.refinement, shape) : Status_t::Ok;
}

void SettleType(const RgnFields_t& rgn, MDB_upnt_type& point) {
    const std::uint16_t code = point.local_fields.type_override;
    if (code != 0 && code != gcUnknownTypeOverride) {
        point.ext_type_orig = std::exchange(point.type, gcFirstExtPointType + Bits(code, 0, 8));
        point.ext_subtype_orig = std::exchange(point.subtype, Bits(code, 8, 5));
    }
    mdb_rgn_alias(rgn, FeatureKind_t::Point, point.type, point.subtype);
}

Status_t IsPointWanted(const MDB_work_area_type& wa, const Record_t& record,
                       const MDB_upnt_type& point, bool& wanted) {
    wanted = mdb_rgn_feature_filter(wa, FeatureKind_t::Point, point.type, point.subtype) &&
             mdb_map_func_is_pnt_enabled(wa, point.type) &&
             !(MDB_sql_poi_is_enabled() && MDB_sql_is_poi_closed());
    // A stadium without any local fields may stand for anything.
    if (!wanted || (record.localPos == 0 && mdb_pnt_needs_external_info_check(wa, point))) {
        return Status_t::Ok;
    }
    return mdb_pnt_is_in_filter_with_external_info(wa, wa.fltr_ptr, point, wanted);
}

void NoteDetails(const Record_t& record, const MDB_aux_info_type* aux, MDB_upnt_type& point) {
    if (record.classPos == 0) {
        return;
    }
    if (record.type == cTypeWithOtherDetails) {
        point.ext_poi_ref = record.classPos;
    } else if (std::ranges::binary_search(cTypesWithDetails, record.type)) {
        const auto* const label = aux ? std::get_if<ClassLabel_t>(&aux->values) : nullptr;
        point.poi_ref = record.classPos;
        point.label_ref = label ? label->label_ref : gcNone;
    }
}

// The value of the first record of the kind; 0 with NotFound.
Status_t FindExternalValue(const MDB_work_area_type& wa, const MDB_upnt_type& point,
                           std::uint8_t kind, std::uint32_t& value) {
    value = 0;
    if (point.local_fields.ext_info_pos == gcNone) {
        return Status_t::NotFound;
    }
    MDB_external_info_sws_type state;
    UNT_TRY(MDB_get_lcl_pnt_extrnal_info(wa, point.local_fields.ext_info_pos, state.info));
    UNT_TRY(MDB_get_1st_external_record(wa, state));
    while (state.rec_kind != kind) {
        UNT_TRY(MDB_get_nxt_external_record(wa, state));
    }
    value = state.rec_value;
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_aux_get_common(MDB_work_area_type& wa, FeatureKind_t kind, mdb_ual_type_tag& shape,
                            std::uint16_t mode, MDB_aux_info_type* aux) {
    const Section_t section = SectionOf(wa, kind);
    Record_t record;
    UNT_TRY(FindRecord(wa, section, shape.feature_ref, record));
    mdb_rgn_alias(wa, kind, record.type, record.subtype);
    shape.type = record.type;
    shape.subtype = record.subtype;
    if (!IsTypeWanted(wa, kind, shape.type, shape.subtype)) {
        return Status_t::NotFound;
    }
    UNT_TRY(ReadLabel(wa, record, shape.label_ref));
    UNT_TRY(ReadClassField(wa, kind, record, aux));
    UNT_TRY(ReadLocalFields(wa, section, record.localPos, shape.local_fields));
    bool visible = true;
    if (kind == FeatureKind_t::Area) {
        UNT_TRY(mdb_filter_building_by_height(wa, shape, visible));
    }
    return visible ? ReadGeometry(wa, record, mode, shape) : Status_t::NotFound;
}

Status_t mdb_aux_get_pnt(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux) {
    const Section_t section = SectionOf(wa, FeatureKind_t::Point);
    Record_t record;
    UNT_TRY(FindPointRecord(wa, section, record, point));
    if (record.type == gcPointListType) {
        SettleType(wa, point);
        return IsTypeWanted(wa, FeatureKind_t::Point, point.type, point.subtype) &&
                       mdb_map_func_is_pnt_enabled(wa, point.type)
                   ? Status_t::Ok
                   : Status_t::NotFound;
    }
    point.type = record.type;
    point.subtype = record.subtype;
    point.posn = record.position;
    UNT_TRY(ReadLabel(wa, record, point.label_ref));
    UNT_TRY(ReadLocalFields(wa, section, record.localPos, point.local_fields));
    SettleType(wa, point);
    bool wanted = false;
    UNT_TRY(IsPointWanted(wa, record, point, wanted));
    if (!wanted) {
        return Status_t::NotFound;
    }
    UNT_TRY(ReadClassField(wa, FeatureKind_t::Point, record, aux));
    NoteDetails(record, aux, point);
    return Status_t::Ok;
}

Status_t mdb_filter_building_by_height(const MDB_work_area_type& wa, const mdb_ual_type_tag& area,
                                       bool& visible) {
    constexpr std::uint32_t cSemicirclesPerUnit[] = {33, 3, 107, 11};
    visible = true;
    if (!wa.bldg_hgt_fltr_on || area.local_fields.sect_ref != gcNone) {
        return Status_t::Ok;
    }
    MDB_lcl_hgtdepth_type height;
    if (MDB_get_lcl_hgtdepth(wa, area.local_fields.hgt_depth_pos, height) == Status_t::Ok &&
        height.IsGiven()) {
        visible = height.value * cSemicirclesPerUnit[height.Unit()] >= wa.bldg_hgt_min;
    }
    return Status_t::Ok;
}

bool mdb_map_func_is_pnt_enabled(const MDB_work_area_type& wa, std::uint16_t type) {
    const auto* const found = std::ranges::find(cSwitchedTypes, type);
    return found == std::end(cSwitchedTypes) || Bit(wa.map_func_flags, found - cSwitchedTypes);
}

std::uint32_t StadiumSubtypes(std::uint32_t bits) {
    std::uint32_t subtypes = 0;
    for (const std::uint8_t subtype : mdb_stadium_poi_flags_type_mappings) {
        subtypes |= Bit(bits, 0) ? mpl::FilterElement_t::BitOf(subtype) : 0;
        bits >>= 1;
    }
    return subtypes;
}

bool mdb_pnt_needs_external_info_check(const MDB_work_area_type& wa, const MDB_upnt_type& point) {
    return IsStadium(point.type, point.subtype) && StadiumSubtypes(wa.ext_info_mode) != 0;
}

Status_t mdb_pnt_is_in_filter_with_external_info(const MDB_work_area_type& wa,
                                                 const mpl::Filter_t* filter,
                                                 const MDB_upnt_type& point, bool& visible) {
    visible = filter == nullptr || filter->has(point.type, point.subtype);
    if (visible || !mdb_pnt_needs_external_info_check(wa, point)) {
        return Status_t::Ok;
    }
    std::uint32_t bits = 0;
    const Status_t status = FindExternalValue(wa, point, cFurtherSubtypes, bits);
    visible = std::ranges::any_of(mdb_stadium_poi_flags_type_mappings, [&](std::uint8_t subtype) {
        return Bit(StadiumSubtypes(bits), subtype) && filter->has(point.type, subtype);
    });
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t mdb_pnt_get_confidence(const MDB_work_area_type& wa, const MDB_upnt_type& point,
                                std::uint32_t& confidence) {
    UNT_TRY(FindExternalValue(wa, point, cConfidence, confidence));
    confidence = Bits(confidence, 0, 8);
    return Status_t::Ok;
}

}  // namespace unt
