#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/road/addresses/address_header.h"
#include "UNT/road/links/link_header.h"

namespace unt {

// House numbers on one side of a road.
struct NumberRange_t {
    std::int32_t start = 0, end = 0;
    Parity_t scheme = Parity_t::NoNumbers;
    std::uint8_t format = 0;
    std::uint8_t labels = 0;  // a bit for each of the link's labels that they belong to

    bool IsEmpty() const { return scheme == Parity_t::NoNumbers; }
    bool BelongsTo(std::size_t slot) const { return slot < gcLinkLabels && Bit(labels, slot); }
};

// The ranges that a stream has read last, for sides A and B.
std::array<NumberRange_t, 2> RangesOf(const mdb_strm_state_type& stream);

// Moves the basic stream and the label masks on to the next node.
Status_t ReadNextBasicRange(const MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                            mdb_uadr_hdr_type& header);

// What a link states for one side of a numbered node.
struct NodeSide_t {
    std::uint32_t city = gcNone, postalCode = gcNone;
    NumberRange_t basic;
    std::vector<NumberRange_t> extended;

    // The first extended range from `index` on that has numbers.
    NumberRange_t ExtendedFrom(std::size_t index) const;
    // The basic range, unless that is empty, or only the first extended one belongs to the label.
    NumberRange_t RangeFor(std::size_t slot) const;
};

// Uses up `header`, which must stand before the first node. The cities are those of the extra list
// of that index, if the link has it.
Status_t ReadNodeSides(const MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                       mdb_uadr_hdr_type& header, std::uint16_t node, std::uint32_t extraList,
                       std::array<NodeSide_t, 2>& sides);

}  // namespace unt
