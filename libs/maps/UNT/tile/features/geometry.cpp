/*
 * Turns the stored coordinates of areas, lines and points into positions. DecodeShape builds a
 * shape from its first point and its differences. Where there are extra bits, NextRefinement
 * locates the shape's further stream and RefineShape applies it to the shape. Points need no
 * cursor, as RefinePoint computes the place from the number. Resolution and offsets come from the
 * work area, so the region concerned must be the current one.
 */
#include "UNT/tile/features/geometry.h"

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/tile/shapes.h"

namespace unt {
namespace {

// Values of `xres_coding`.
constexpr std::uint8_t cRefinedByDifferences = 0;
constexpr std::uint8_t cRefinedByFixedFields = 1;

Status_t RefineByDifferences(const MDB_work_area_type& wa, Stream_t stream,
                             mdb_ual_type_tag& shape) {
    MDB_unpck_dlts_ws_type ws{.stream_pos = stream.pos,
                              .stream_size = stream.size,
                              .rsltn = static_cast<std::uint8_t>(wa.cur_rgn_bits + wa.xres_bits)};
    UNT_TRY(mdb_unpck_dlt_er_dlts_pl(wa.rgn_file, ws, shape.points));
    if (ws.count == 0) {
        return Status_t::Full;
    }
    if (ws.count + 1 == shape.points.size()) {  // the last was made of spare bits
        shape.points.pop_back();
    }
    // The refined points have moved, so the box is replaced along with them.
    shape.bbox = ws.bbox;
    return Status_t::Ok;
}

Status_t RefineByFixedFields(const MDB_work_area_type& wa, Stream_t stream,
                             mdb_ual_type_tag& shape) {
    MDB_unpck_er_dlts_ws_type ws{
        .stream_pos = stream.pos, .stream_size = stream.size, .er_bits = wa.xres_bits};
    UNT_TRY(mdb_unpck_nbit_er_dlts(wa.rgn_file, ws, shape.points));
    if (shape.points.empty()) {
        return Status_t::Full;
    }
    shape.bbox = ws.bbox;
    return Status_t::Ok;
}

}  // namespace

Status_t DecodeShape(const MDB_work_area_type& wa, const scposn_type& first, Stream_t differences,
                     std::uint8_t dltFlags, std::uint16_t mode, mdb_ual_type_tag& shape) {
    const std::uint16_t wanted = shape_mode::PointsWanted(mode);
    if (wanted == shape_mode::gcNoPoints) {
        return Status_t::Ok;
    }
    if (wanted == shape_mode::gcFirstPoint) {
        // Assigning drops the points of a shape that was decoded before. The file is not read, and
        // the box shrinks to the one position.
        shape.points.assign(1, first);
        shape.bbox = {first.lat, first.lon, first.lat, first.lon};
        return Status_t::Ok;
    }
    MDB_unpck_dlts_ws_type ws{.stream_pos = differences.pos,
                              .stream_size = differences.size,
                              .rsltn = wa.cur_rgn_bits,
                              .dlt_flags = dltFlags,
                              .start = first};
    UNT_TRY(mdb_unpck_dlts(wa.rgn_file, ws, &shape.points));
    shape.bbox = ws.bbox;
    shape.extra_bits = ws.has_xbits;
    return ws.count > 0 ? Status_t::Ok : Status_t::Full;
}

Status_t NextRefinement(const MDB_work_area_type& wa, MDB_finfo_type& cursor,
                        Stream_t& refinement) {
    refinement.pos = FilePos_t{wa.xres_ofs} + cursor.cur;
    UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, refinement.pos, refinement.size));
    // The cursor counts from xres_ofs and goes to the end of this stream, where the next one
    // starts. After a failed read it stays where it was.
    cursor.cur = refinement.pos + refinement.size - wa.xres_ofs;
    ++cursor.next_ndx;
    return Status_t::Ok;
}

Status_t RefineShape(const MDB_work_area_type& wa, Stream_t refinement, mdb_ual_type_tag& shape) {
    switch (wa.xres_coding) {
        case cRefinedByDifferences:
            return RefineByDifferences(wa, refinement, shape);
        case cRefinedByFixedFields:
            return RefineByFixedFields(wa, refinement, shape);
        default:
            return Status_t::Failure;
    }
}

// Longitude, then latitude: each is signed, and fills the bits below the upper 24.
Status_t RefinePoint(const MDB_work_area_type& wa, const MDB_finfo_type& refinements,
                     std::uint32_t number, scposn_type& position) {
    const unsigned width = wa.xres_bits + 1;
    // With 2 extra bits each field has 3, one of them for the sign, so point 2 starts at bit 6.
    // The product is made in 64 bits because it could exceed 32. A number of 0 would wrap, so
    // callers must start at 1.
    const std::uint64_t firstBit = std::uint64_t{number - 1} * 2 * width;
    mdb_fbitbuf_tag_type reader;
    UNT_TRY(mdb_fbitbuf_init(wa.rgn_file, FilePos_t{wa.xres_ofs} + refinements.start + firstBit / 8,
                             firstBit % 8, reader));
    // With 2 extra bits a field of 7 means -1, and the shift by 8 - 2 makes it -64, while a field
    // of 1 adds 64.
    for (std::int32_t* coordinate : {&position.lon, &position.lat}) {
        std::uint32_t field = 0;
        UNT_TRY(mdb_fbitbuf_fetch(reader, field, width));
        *coordinate += SignExtended(field, width) << (8 - wa.xres_bits);
    }
    return Status_t::Ok;
}

}  // namespace unt
