#pragma once

#include <array>
#include <cstdint>
#include <variant>

#include "UNT/core/feature_ref.h"
#include "UNT/core/work_area.h"
#include "UNT/side/marine/class_values.h"

// An extended feature may carry a class field: a few values whose meaning follows from its type.
namespace unt {

enum class ClassKind_t : std::uint8_t {
    None = 0,
    Unusable = 1,  // the type has no class field that we know, or not one of this size
    Depth = 2,
    Height = 3,
    ColourAndStyle = 4,
    Nibble = 5,
    RecommendedRoute = 6,
    Light = 7,
    Buoy = 8,
    IsolatedDanger = 9,
    NumberLowBitsFirst = 10,
    ChartId = 11,
    Number = 12,
    Range = 13,  // of depths or heights
    BusinessLabel = 14,
    PointPhoto = 15,
    AreaPhoto = 16,
    MarineRoute = 17,
    Country = 18,
    Region = 19,
    ShortNumber = 20,
    Opaque = 21,
    Flags = 22,
    LineLabel = 23,
};

// The value of a Nibble or Country field, and of the three kinds of number.
struct ClassNumber_t {
    std::uint32_t value = 0;
};

struct ClassLabel_t {
    std::uint32_t label_ref = 0;
    std::uint32_t lead_pos = 0;  // only of LineLabel: where the field begins
};

struct ClassPointPhoto_t {
    bool bit0 = false, bit1 = false;
    std::uint32_t photo_ndx = 0;
    std::uint32_t high_byte = 0;  // in bits 24-31
    std::uint8_t next_byte = 0;
    std::uint32_t end_pos = 0;
};

struct ClassAreaPhoto_t {
    std::uint8_t code1 = 0, code2 = 0;
    std::uint32_t photo_ndx = 0;
    std::array<std::uint32_t, 5> words{};  // the last is optional
};

// `a` is an index into the table of regions.
struct ClassRegion_t {
    std::uint32_t a = 0, b = 0, c1 = 0, d1 = 0, e1 = 0, c2 = 0, d2 = 0, e2 = 0, f = 0, g = 0;
};

struct ClassFlags_t {
    std::uint8_t low_bits = 0;
    bool bit2 = false, bit3 = false;
};

struct MDB_aux_info_type {
    ClassKind_t cls_kind = ClassKind_t::None;
    std::variant<std::monostate, ClassNumber_t, ClassLabel_t, ClassPointPhoto_t, ClassAreaPhoto_t,
                 ClassRegion_t, ClassFlags_t, ClassDepth_t, ClassColourAndStyle_t, ClassDanger_t,
                 ClassChartId_t, ClassMarineRoute_t, ClassRecommendedRoute_t, ClassBuoy_t,
                 ClassLight_t>
        values;
};

// A field as it lies in RGN: a lead byte, and a payload whose size the lead's top three bits tell.
//
//     0..  none          100, 101, 110  one, two, three bytes          111  its length follows
struct ClassField_t {
    FilePos_t lead_pos = 0;
    std::uint8_t lead = 0;
    FilePos_t pos = 0;  // of the payload
    std::uint32_t size = 0;

    bool HasVariableForm() const { return lead >> 5 == 0b111; }
};

// Crosses the class field at `pos`, and decodes it into `aux` when that is given.
Status_t mdb_get_class_flds(const MDB_work_area_type& wa, FeatureKind_t kind, std::uint16_t type,
                            std::uint8_t subtype, FilePos_t& pos, MDB_aux_info_type* aux);

// The payload is the label's text when bit 0 of the lead is set, and otherwise refers to it.
Status_t get_embedded_business_info_class_field_label_id(const MDB_work_area_type& wa,
                                                         FilePos_t payload, std::uint8_t lead,
                                                         std::uint32_t& label);

// The bytes of an index, from 0, into a table of so many records.
unsigned mdb_get_ndx_fld_sz(std::uint32_t count);

}  // namespace unt
