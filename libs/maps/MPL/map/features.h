#pragma once

#include <cstdint>
#include <string>

#include "GEO/box.h"
#include "UNT/core/filter.h"
#include "UNT/tile/entry_points.h"
#include "UNT/tile/extended/class_fields.h"
#include "UNT/tile/features/records.h"

// What a map is asked with, and what it answers. All are plain values.
namespace mpl {

// The engine's record of a feature, and its class field.
struct Area_t : unt::mdb_ual_type_tag {
    unt::MDB_aux_info_type aux;
};
struct Line_t : unt::MDB_uline_type {
    unt::MDB_aux_info_type aux;
};
struct Point_t : unt::MDB_upnt_type {
    unt::MDB_aux_info_type aux;
};

// Whether the point is an isolated danger whose class field tells how high, or how deep, it is.
bool IsIsoDangerHeight(const Point_t& point);
bool IsIsoDangerDepth(const Point_t& point);

struct Criteria_t {
    std::uint8_t resolution = 0;
    geo::Box_t box;
    Filter_t filter{};
};

struct NrstCriteria_t : Criteria_t {
    geo::Position_t position;
};

// An entrance of a point of interest. Its values are the engine's.
struct EntryPoint_t {
    geo::Position_t position;
    std::uint32_t reference = 0;
    bool flag = false;
    std::uint8_t kind = 0;  // of the reference
};

// A text that is too long for a label, in the map's code page.
class TextEntity_t {
public:
    static constexpr unsigned cHighestType = 4;

    std::uint8_t Type() const { return mType; }
    void Type(unsigned type) { mType = type <= cHighestType ? type : 0; }

    std::string text;

private:
    std::uint8_t mType = 0;
};

// The numbers of an exit's services that are still to come.
struct ServiceSearch_t {
    std::uint32_t current = 0;
    std::uint32_t end = 0;
};

// A box of the engine. One from a damaged map is cut at the poles; the invalid box is empty.
geo::Box_t ToBox(const unt::MDB_bbox_type& box);
unt::MDB_bbox_type ToEngineBox(const geo::Box_t& box);

geo::Position_t ToPosition(const scposn_type& position);  // cut at the poles

}  // namespace mpl
