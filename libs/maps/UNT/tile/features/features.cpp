/*
 * Reads the areas, lines and points of a tile, either one by its reference or many in turn. A
 * small reader per kind supplies the read, the end test and the box test, and shared templates do
 * the walking. An MDB_get_1st function goes through Begin and then takes the same step as its
 * MDB_get_nxt partner: Step puts the filter in force, FindNext advances the cursor until a feature
 * fits, and EnterSection passes over sections that a region lacks. Cursors, filters and loaded
 * sections live in the work area, so a walk continues across calls although its reader is built
 * anew.
 */
#include "UNT/tile/features/features.h"

#include <utility>

#include "UNT/road/links/link_shapes.h"
#include "UNT/tile/extended/extended_records.h"
#include "UNT/tile/features/road_refs.h"
#include "UNT/tile/features/standard_records.h"
#include "UNT/tile/features/type_lists.h"
#include "UNT/tile/regions/region.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

Status_t PrepareRead(MDB_work_area_type& wa, std::uint32_t ref, MDB_aux_info_type* aux) {
    // Standard features and roads put nothing in `aux`, so it is cleared first; otherwise the
    // caller would take the class fields of an earlier feature for those of this one.
    if (aux != nullptr) {
        *aux = {};
    }
    return LoadRegionSections(wa, RefRegion(ref), IsExtendedRef(ref));
}

// The three readers below are alike to the iteration, which passes over each section of a region
// in turn. Read() reads one feature under the filter in force, and IsLast() then tells whether its
// section holds no further one.

struct AreaReader_t {
    static constexpr bool cHasRoadRefs = false;
    // Decides what a region does to the walk when its extended part can't be loaded: for areas the
    // step ends with Failure, while lines and points pass on as if the region had no extended
    // section.
    static constexpr bool cFailsWithoutPieces = true;
    static constexpr std::uint8_t cStandardKinds = rgn_kind::gcAreas;
    static constexpr std::uint32_t cExtendedFlag = ext_flag::gcExtAreas;

    Status_t Read(std::uint32_t ref) {
        MDB_init_area(area, ref);
        UNT_TRY(PrepareRead(wa, ref, aux));
        if (IsExtendedRef(ref)) {
            return mdb_aux_get_common(wa, FeatureKind_t::Area, area, mode, aux);
        }
        return mdb_get_common(wa, area, mode, nullptr);
    }
    bool IsLast(std::uint32_t ref) const {
        return (IsExtendedRef(ref) ? wa.ext_area_sect : wa.area_sect).AtEnd();
    }
    bool HasExtended() const { return wa.cur_rgn_pieces.ext_area.sz != 0; }
    bool IsInSearchBox() const { return mdb_bbox_in_search_bbox(area.bbox, wa); }

    MDB_work_area_type& wa;
    mdb_ual_type_tag& area;
    std::uint16_t mode;
    MDB_aux_info_type* aux;
};

// Lines are the one kind with three sections, as a region may also refer to roads. Those are read
// by ReadRoad and have no section position to ask, so `roadsEnded` stands in for it.
struct LineReader_t {
    static constexpr bool cHasRoadRefs = true;
    static constexpr bool cFailsWithoutPieces = false;
    static constexpr std::uint8_t cStandardKinds = rgn_kind::gcLines;
    static constexpr std::uint32_t cExtendedFlag = ext_flag::gcExtLines;

    Status_t Read(std::uint32_t ref) {
        MDB_init_line(line, ref);
        UNT_TRY(PrepareRead(wa, ref, aux));
        if (IsRoadRef(ref)) {
            return ReadRoad(RefIndex(ref));
        }
        if (IsExtendedRef(ref)) {
            return mdb_aux_get_common(wa, FeatureKind_t::Line, line.shape, mode, aux);
        }
        return mdb_get_common(wa, line.shape, mode, &line);
    }
    Status_t ReadRoad(std::uint16_t index) {
        const Status_t found = mdb_get_road_ref(wa, index);
        // Set before UNT_TRY can return, because IsLast() is asked after a failed read too. A
        // NotFound from the geometry below doesn't count as the end: that road is passed over and
        // the next index is tried.
        roadsEnded = found == Status_t::NotFound;
        UNT_TRY(found);
        // The road is read at the level of the region. The old level comes back whatever the
        // status, since EnterSection asks for the next region by `cur_lvl` and a changed one would
        // divert the walk.
        const std::uint8_t level = std::exchange(wa.cur_lvl, wa.cur_rgn_lvl);
        const Status_t status = mdb_fetch_link_geo_feature_frmt2(wa, line, mode, info);
        wa.cur_lvl = level;
        return status;
    }
    bool IsLast(std::uint32_t ref) const {
        return IsRoadRef(ref) ? roadsEnded
                              : (IsExtendedRef(ref) ? wa.ext_line_sect : wa.line_sect).AtEnd();
    }
    bool HasExtended() const { return wa.cur_rgn_pieces.ext_line.sz != 0; }
    bool IsInSearchBox() const { return mdb_bbox_in_search_bbox(line.shape.bbox, wa); }

    MDB_work_area_type& wa;
    MDB_uline_type& line;
    std::uint16_t mode;
    MDB_aux_info_type* aux;
    // Receives something for roads only; the other lines leave it as the caller passed it.
    MDB_uline_optional_info_type* info;
    bool roadsEnded = false;
};

struct PointReader_t {
    static constexpr bool cHasRoadRefs = false;
    static constexpr bool cFailsWithoutPieces = false;
    static constexpr std::uint8_t cStandardKinds = rgn_kind::gcPoints | rgn_kind::gcIndexedPoints;
    static constexpr std::uint32_t cExtendedFlag = ext_flag::gcExtPoints;

    Status_t Read(std::uint32_t ref) {
        MDB_init_pnt(point, ref);
        UNT_TRY(PrepareRead(wa, ref, aux));
        if (!IsExtendedRef(ref)) {
            return ReadStandardPoint(wa, point);
        }
        // Unlike a missing piece in FindSection, this guards direct reads, which come here without
        // passing through EnterSection.
        return HasExtended() ? mdb_aux_get_pnt(wa, point, aux) : Status_t::NotFound;
    }
    bool IsLast(std::uint32_t ref) const {
        if (IsExtendedRef(ref)) {
            return wa.ext_pnt_sect.AtEnd();
        }
        // Indexed points have the lowest indices, and the plain section says nothing about them.
        // With 3 indexed points, indices 1 to 3 are not the last even if that section is at its
        // end; index 4 is the first that can be.
        return RefIndex(ref) > IndexedPointCount(wa) && wa.pnt_sect.AtEnd();
    }
    bool HasExtended() const { return wa.cur_rgn_pieces.ext_pnt.sz != 0; }
    bool IsInSearchBox() const {
        return MDB_pnt_in_bbx(wa.srch_bbox, point.posn) &&
               !MDB_pnt_in_bbx(wa.skip_bbox, point.posn);
    }

    MDB_work_area_type& wa;
    MDB_upnt_type& point;
    MDB_aux_info_type* aux;
};

// A cursor is the reference of the feature read last. With index 0 it stands before a section, and
// without a region before the next region.
template <typename Reader>
std::uint32_t BeforeNextSection(std::uint32_t cursor) {
    // The extended section is the last of a region. The result 0 has neither region nor index,
    // which makes EnterSection fetch the next region.
    if (IsExtendedRef(cursor)) {
        return 0;
    }
    // For lines in region 5 the cursor goes from the standard section to the roads of region 5,
    // then to its extended lines, then to 0. Areas and points leave out the roads.
    const bool roadsFollow = Reader::cHasRoadRefs && !IsRoadRef(cursor);
    return FeatureRef(RefRegion(cursor), 0, roadsFollow ? gcRefRoad : gcRefExtended);
}

// NotFound when the region has no such section.
template <typename Reader>
Status_t FindSection(const Reader& reader, std::uint32_t cursor) {
    MDB_work_area_type& wa = reader.wa;
    if (!IsExtendedRef(cursor)) {
        UNT_TRY(LoadRegion(wa, RefRegion(cursor), false));
        const std::uint8_t kinds =
            IsRoadRef(cursor) ? rgn_kind::gcRoadRefs : Reader::cStandardKinds;
        return (wa.cur_rgn_kinds & kinds) != 0 ? Status_t::Ok : Status_t::NotFound;
    }
    // Tested before loading, so that no region's extended part is loaded for a kind without its
    // flag.
    if (!wa.HasExtFlag(Reader::cExtendedFlag)) {
        return Status_t::NotFound;
    }
    if (LoadRegion(wa, RefRegion(cursor), true) != Status_t::Ok) {
        return Reader::cFailsWithoutPieces ? Status_t::Failure : Status_t::NotFound;
    }
    return reader.HasExtended() ? Status_t::Ok : Status_t::NotFound;
}

// Leaves the cursor in a section that may hold a further record.
template <typename Reader>
Status_t EnterSection(const Reader& reader, std::uint32_t& cursor) {
    while (RefIndex(cursor) == 0) {
        if (RefRegion(cursor) == 0) {
            // NotFound from here, when no region is left, is what ends the whole iteration.
            UNT_TRY(mdb_get_nxt_rgn(reader.wa, reader.wa.cur_lvl));
            cursor = FeatureRef(reader.wa.cur_rgn, 0);
        }
        // On Ok the cursor keeps index 0, and FindNext then reads index 1. Errors leave the loop
        // as well; only NotFound moves on to the next section.
        if (const Status_t status = FindSection(reader, cursor); status != Status_t::NotFound) {
            return status;
        }
        cursor = BeforeNextSection<Reader>(cursor);
    }
    return Status_t::Ok;
}

// A non-zero index means the cursor is inside a section, so EnterSection returns at once and the
// read continues behind the last feature.
template <typename Reader>
Status_t FindNext(Reader& reader, std::uint32_t& cursor) {
    while (true) {
        UNT_TRY(EnterSection(reader, cursor));
        const Status_t status = reader.Read(++cursor);
        // The cursor moves on before the status is judged, so a feature that is returned as the
        // last of its section is not read again. The test for the highest index keeps the next
        // increment from running out of the index bits of the reference.
        if (reader.IsLast(cursor) || RefIndex(cursor) == gcMaxRefIndex) {
            cursor = BeforeNextSection<Reader>(cursor);
        }
        // Features outside the box and reads with NotFound are passed over; other errors go to the
        // caller.
        if (status == Status_t::Ok ? reader.IsInSearchBox() : status != Status_t::NotFound) {
            return status;
        }
    }
}

// The filter is in force only during the step and is taken back on failure too, so that reads
// between two steps aren't filtered. The reader comes by value, but its references carry the
// results to the caller's record.
template <typename Reader>
Status_t Step(Reader reader, const mpl::Filter_t& filter, std::uint32_t& cursor) {
    reader.wa.fltr_ptr = &filter;
    const Status_t status = FindNext(reader, cursor);
    reader.wa.fltr_ptr = nullptr;
    return status;
}

template <typename Reader>
Status_t ReadDirectly(Reader reader, std::uint32_t ref) {
    reader.wa.fltr_ptr = nullptr;
    return reader.Read(ref);
}

// The tile's lists of types can spare the walk all regions, or some.
Status_t Begin(MDB_work_area_type& wa, FeatureKind_t kind, const mpl::Filter_t& filter,
               MDB_flist_cache_type& cache) {
    // NotFound here ends the iteration before a step is taken, and the caller's record stays
    // untouched.
    if (!mdb_filter_in_flist(wa, kind, filter, cache)) {
        return Status_t::NotFound;
    }
    wa.rgn_fltr_mask = mdb_bld_rgn_fltr_mask(wa, cache, filter);
    // Starting over relies on this reset, as neither Begin nor its callers set the cursor
    // themselves.
    mdb_reset_srch_wa(wa);
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_area(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::uint16_t mode,
                      MDB_aux_info_type* aux) {
    // The reference is passed by value, since the reader initialises the very record that holds
    // it.
    return ReadDirectly(AreaReader_t{wa, area, mode, aux}, area.feature_ref);
}

Status_t MDB_get_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                      MDB_aux_info_type* aux) {
    return MDB_get_line_ex(wa, line, mode, aux, nullptr);
}

Status_t MDB_get_line_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                         MDB_aux_info_type* aux, MDB_uline_optional_info_type* info) {
    return ReadDirectly(LineReader_t{wa, line, mode, aux, info}, line.shape.feature_ref);
}

Status_t MDB_get_pnt(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux) {
    return ReadDirectly(PointReader_t{wa, point, aux}, point.feature_ref);
}

Status_t MDB_get_pnt_at_offset(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux,
                               std::uint32_t offset) {
    const std::uint32_t ref = point.feature_ref;
    MDB_init_pnt(point, ref);
    UNT_TRY(PrepareRead(wa, ref, aux));
    if (!IsExtendedRef(ref)) {
        return ReadStandardPointAt(wa, point, offset);
    }
    // The cursors stand on the caller's word only for this read.
    wa.ext_pnt_sect.cur = offset;
    // The offset alone doesn't tell which record lies there. Both positions get the index of the
    // wanted point, so that the reader takes the record at `offset` for that one.
    wa.ext_pnt_sect.next_ndx = wa.ext_pnt_xres.next_ndx = RefIndex(ref);
    const Status_t status = mdb_aux_get_pnt(wa, point, aux);
    // Done before the status is returned, on failure too; a wrong offset would otherwise mislead
    // later reads that go on from these positions.
    wa.ext_pnt_sect.Rewind();
    wa.ext_pnt_xres.Rewind();
    return status;
}

Status_t MDB_get_1st_area(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::uint16_t mode,
                          MDB_aux_info_type* aux) {
    UNT_TRY(Begin(wa, FeatureKind_t::Area, wa.area_fltr, wa.area_flist));
    return MDB_get_nxt_area(wa, area, mode, aux);
}

Status_t MDB_get_nxt_area(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::uint16_t mode,
                          MDB_aux_info_type* aux) {
    // Each kind has its own filter and cursor, but the region and its section positions are
    // shared.
    return Step(AreaReader_t{wa, area, mode, aux}, wa.area_fltr, wa.area_cursor);
}

Status_t MDB_get_1st_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_aux_info_type* aux) {
    return MDB_get_1st_line_ex(wa, line, mode, aux, nullptr);
}

Status_t MDB_get_nxt_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_aux_info_type* aux) {
    return MDB_get_nxt_line_ex(wa, line, mode, aux, nullptr);
}

Status_t MDB_get_1st_line_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             MDB_aux_info_type* aux, MDB_uline_optional_info_type* info) {
    UNT_TRY(Begin(wa, FeatureKind_t::Line, wa.line_fltr, wa.line_flist));
    return MDB_get_nxt_line_ex(wa, line, mode, aux, info);
}

Status_t MDB_get_nxt_line_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             MDB_aux_info_type* aux, MDB_uline_optional_info_type* info) {
    return Step(LineReader_t{wa, line, mode, aux, info}, wa.line_fltr, wa.line_cursor);
}

Status_t MDB_get_1st_pnt(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux) {
    UNT_TRY(Begin(wa, FeatureKind_t::Point, wa.pnt_fltr, wa.pnt_flist));
    return MDB_get_nxt_pnt(wa, point, aux);
}

Status_t MDB_get_nxt_pnt(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux) {
    return Step(PointReader_t{wa, point, aux}, wa.pnt_fltr, wa.pnt_cursor);
}

}  // namespace unt
