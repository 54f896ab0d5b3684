/*
 * Prepares feature records for reading: areas and lines share one reset of the shape, done field
 * by field, while a point is replaced as a whole.
 */
#include "UNT/tile/features/records.h"

#include "GEO/box.h"
#include "UNT/core/status.h"

namespace unt {

geo::Box_t mdb_ual_type_tag::BoundingBox() const {
    return bbox;
}

void mdb_init_ual(mdb_ual_type_tag& shape, std::uint32_t ref, FeatureKind_t kind) {
    MDB_utl_assert_impl(kind == FeatureKind_t::Area || kind == FeatureKind_t::Line);
    shape.type = 0;
    shape.subtype = 0;
    shape.feature_ref = ref;
    shape.label_ref = gcNone;
    shape.bbox = gcUnsetBox;
    mdb_init_lcl_flds(shape.local_fields, kind);
    shape.extra_bits = false;
    // Unlike assigning a fresh record, clear() keeps the vector's capacity for the next read.
    shape.points.clear();
}

void MDB_init_area(mdb_ual_type_tag& area, std::uint32_t ref) {
    mdb_init_ual(area, ref, FeatureKind_t::Area);
}

void MDB_init_line(MDB_uline_type& line, std::uint32_t ref) {
    // The cast limits the assignment to the base part, so line.shape keeps its memory.
    static_cast<LineAttributes_t&>(line) = {};
    mdb_init_ual(line.shape, ref, FeatureKind_t::Line);
}

void MDB_init_pnt(MDB_upnt_type& point, std::uint32_t ref) {
    point = {};
    point.feature_ref = ref;
    mdb_init_lcl_flds(point.local_fields, FeatureKind_t::Point);
}

}  // namespace unt
