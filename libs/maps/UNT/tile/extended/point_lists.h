#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

// The businesses along one road may be stored as one extended record, a point list. Each of its
// items counts as a point of the region, with a reference of its own.
namespace unt {

inline constexpr std::uint16_t gcPointListType = 0x10A;

// What all items of a list have in common, and each has as its `ext_val`.
struct ListState_t {
    std::uint32_t bits = 0;

    bool IsSet() const { return Bits(bits, 0, 17) != 0; }
    // Among the road references of the region.
    std::uint16_t RoadIndex() const { return RefIndex(bits); }
    unsigned ValueWidth() const { return 4 + 2 * Bits(bits, 17, 2); }
    std::uint32_t NameSlot() const { return Bits(bits, 19, 2); }  // of the road's name
    bool ItemsHaveNameSlots() const { return NameSlot() == 3; }
    bool ItemsHaveHops() const { return Bit(bits, 21); }
    bool ItemsHaveSecondLabels() const { return Bit(bits, 22); }
};

inline bool IsListItem(const MDB_upnt_type& point) {
    return ListState_t{point.ext_val}.IsSet();
}

// The beginning of an item's name segment, which goes on with its details.
struct NameSegment_t {
    std::uint32_t label = gcNone;
    std::uint16_t value = 0xFFFF;  // without meaning to the engine
    std::uint32_t spare = 0;       // bits that were read already, and are the first of the details
    unsigned spare_bits = 0;
    FilePos_t rest = 0;  // of the details; 0 when the label's text hides their place
    FilePos_t end = 0;
};

Status_t get_aseg_lbl_and_skip(MDB_work_area_type& wa, FilePos_t pos, ListState_t state,
                               NameSegment_t& segment);

// The record of a list.
struct PointList_t {
    FilePos_t body = 0;  // its class field
    std::uint8_t subtype = 0;
    scposn_type first{};
};

// Tells how many items the list has. If `item`, from 0, is among them, gives it its type, position,
// label and details in `point`. Items that are asked for in their order are each read once.
Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type& wa, const PointList_t& list,
                                        std::uint32_t item, MDB_upnt_type& point,
                                        std::uint32_t& count);

}  // namespace unt
