// The features of a map by their numbers, and their local fields.

#include "MPL/exception.h"
#include "MPL/map/map.h"
#include "UNT/tile/features/features.h"

namespace mpl {
namespace {

using unt::FeatureKind_t;
using unt::gcNone;
using unt::Status_t;
using unt::shape_mode::gcAllPoints;
using Fields_t = unt::MDB_lcl_field_type;

// The kind is tested along with the position, so a position in the fields of another kind of
// feature does not count: a set hgt_depth_pos in fields of kind Line gives false when asked for an
// Area.
bool Has(const Fields_t& fields, FeatureKind_t kind, std::uint32_t Fields_t::*place) {
    return fields.kind == kind && fields.*place != gcNone;
}

bool ReadClearance(const Map_t& map, const Fields_t& fields,
                   unt::MDB_lcl_clear_info_tag_type& info) {
    // Clearances do not depend on the kind of the fields. A missing place and a failed read both
    // give false, without an exception.
    return fields.clear_pos != gcNone &&
           MDB_get_lcl_clear_info(map.WorkArea(), fields.clear_pos, info) == Status_t::Ok;
}

// Nothing here tests whether there is a value, and a failed read throws, so callers ask
// HasLocalHeightDepth() first.
unt::MDB_lcl_hgtdepth_type ReadHeightDepth(const Map_t& map, const Fields_t& fields) {
    unt::MDB_lcl_hgtdepth_type value;
    MdbCheck(MDB_get_lcl_hgtdepth(map.WorkArea(), fields.hgt_depth_pos, value), map.Id());
    return value;
}

}  // namespace

Area_t Map_t::Area(std::uint32_t number) const {
    Area_t area;
    // The number has to be put into the area before the read, which takes it from there and fills
    // in the rest. Line() and Point() go the same way.
    MDB_init_area(area, number);
    MdbCheck(MDB_get_area(WorkArea(), area, gcAllPoints, &area.aux), Id());
    return area;
}

Line_t Map_t::Line(std::uint32_t number) const {
    Line_t line;
    MDB_init_line(line, number);
    MdbCheck(MDB_get_line(WorkArea(), line, gcAllPoints, &line.aux), Id());
    return line;
}

Point_t Map_t::Point(std::uint32_t number) const {
    Point_t point;
    MDB_init_pnt(point, number);
    MdbCheck(MDB_get_pnt(WorkArea(), point, &point.aux), Id());
    return point;
}

unt::MDB_ex_rd_type Map_t::ExitRoad(std::int32_t number) const {
    // The same record carries the number in and the exit list out.
    unt::MDB_ex_rd_type road{.hwy_ndx = number};
    MdbCheck(MDB_get_road_exit_list(WorkArea(), road), Id());
    return road;
}

bool Map_t::GetLocalPointSymbol(const Point_t& point, std::uint32_t& symbol) const {
    const Fields_t& fields = point.local_fields;
    return Has(fields, FeatureKind_t::Point, &Fields_t::symbol_pos) &&
           MDB_get_lcl_pnt_symbol(WorkArea(), fields.symbol_pos, symbol) == Status_t::Ok;
}

bool Map_t::GetLocalAreaFillStyle(const Area_t& area, std::uint8_t& fill) const {
    const Fields_t& fields = area.local_fields;
    // The engine hands out three values at once; the style and the colour are dropped, and only
    // the fill reaches the caller.
    std::uint8_t style = 0, colour = 0;
    return Has(fields, FeatureKind_t::Area, &Fields_t::fill_style_pos) &&
           MDB_get_lcl_fill_style(WorkArea(), fields.fill_style_pos, fill, style, colour) ==
               Status_t::Ok;
}

bool Map_t::LineStyleOverride(Line_t& line) const {
    const std::uint32_t place = line.shape.local_fields.style_pos;
    // Callers must have made sure that the line has a local style, since a place of gcNone is not
    // an ordinary false here.
    base::Assert(place != gcNone);
    const auto* stored = std::get_if<unt::ClassColourAndStyle_t>(&line.aux.values);
    // The look starts from the line's own colour and style if aux holds that kind of values, and
    // from defaults otherwise, so a member that the read leaves alone keeps a sensible value.
    unt::ClassColourAndStyle_t look = stored != nullptr ? *stored : unt::ClassColourAndStyle_t();
    // The read goes into a copy, so a failure leaves the line as it was.
    if (MDB_get_lcl_color_style(WorkArea(), place, look.cl_colour, look.cl_style) != Status_t::Ok) {
        return false;
    }
    // The kind and the values are replaced together, so that they keep matching even if aux held
    // another kind before.
    line.aux = {unt::ClassKind_t::ColourAndStyle, look};
    return true;
}

bool Map_t::HasLocalNavaid(const Point_t& point) {
    return Has(point.local_fields, FeatureKind_t::Point, &Fields_t::navaid_pos);
}

bool Map_t::HasLocalClearance(const Area_t& area) {
    // This looks at the place only, while GetLocalAreaClearance() can still give false if the read
    // fails.
    return area.local_fields.clear_pos != gcNone;
}

bool Map_t::HasLocalClearance(const Line_t& line) {
    return line.shape.local_fields.clear_pos != gcNone;
}

bool Map_t::HasLocalClearance(const Point_t& point) {
    return point.local_fields.clear_pos != gcNone;
}

bool Map_t::GetLocalAreaClearance(const Area_t& area,
                                  unt::MDB_lcl_clear_info_tag_type& info) const {
    return ReadClearance(*this, area.local_fields, info);
}

bool Map_t::GetLocalLineClearance(const Line_t& line,
                                  unt::MDB_lcl_clear_info_tag_type& info) const {
    return ReadClearance(*this, line.shape.local_fields, info);
}

bool Map_t::GetLocalPointClearance(const Point_t& point,
                                   unt::MDB_lcl_clear_info_tag_type& info) const {
    return ReadClearance(*this, point.local_fields, info);
}

bool Map_t::HasLocalHeightDepth(const Area_t& area) {
    // Areas and lines share the field, and the kind keeps them apart.
    return Has(area.local_fields, FeatureKind_t::Area, &Fields_t::hgt_depth_pos);
}

bool Map_t::HasLocalHeightDepth(const Line_t& line) {
    return Has(line.shape.local_fields, FeatureKind_t::Line, &Fields_t::hgt_depth_pos);
}

unt::MDB_lcl_hgtdepth_type Map_t::GetLocalHeightDepth(const Area_t& area) const {
    return ReadHeightDepth(*this, area.local_fields);
}

unt::MDB_lcl_hgtdepth_type Map_t::GetLocalHeightDepth(const Line_t& line) const {
    return ReadHeightDepth(*this, line.shape.local_fields);
}

}  // namespace mpl
