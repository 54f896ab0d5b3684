/*
 * Finds the links of a street through the tile's street index and tells in which places and postal
 * codes their numbered nodes lie. ReadNextPlaces moves the header's lists on by one node and fills
 * both sides; is_csc_in_address tests one side, mdb_match_address chooses between the two, and
 * mdb_is_csc_match walks a link's nodes with them. The lists keep their own read position, so
 * nodes are read in order and once each. NotFound means an ordinary miss, while a reference that
 * leads nowhere becomes Failure.
 */
#include "UNT/index/address/link_places.h"

#include <algorithm>
#include <utility>

namespace unt {
namespace {

constexpr unsigned cKindShift = 30;

// A tagged 406 is 101 * 4 + 2, so city 101 of kind 2, packed as 101 | 2 << 30. An untagged list
// has one kind for all its entries. Values of 0 or less mean no city.
std::uint32_t FurtherCity(const mdb_uadr_hdr_type::ExtraList_t& extra, std::int32_t stored) {
    const std::uint32_t kind = extra.tagged ? Bits(stored, 0, 2) : extra.kind;
    const std::int32_t city = extra.tagged ? stored >> 2 : stored;
    return city > 0 ? Bits(city, 0, cKindShift) | kind << cKindShift : gcNone;
}

Status_t SetCity(const MDB_work_area_type& wa, std::uint32_t city, SidePlace_t& side) {
    // State and country are kept in step with city_idx, so an unchanged city needs no lookup.
    if (std::exchange(side.city_idx, city) == city) {
        return Status_t::Ok;
    }
    side.state_idx = side.cntry_idx = 0;
    if (city == 0 || city == gcNone) {
        return Status_t::Ok;
    }
    const Status_t status = mdb_get_city_sc_info(wa, city, side.state_idx, side.cntry_idx);
    // Passed on as NotFound, this would look to mdb_is_csc_match like a node that merely does not
    // fit.
    return status == Status_t::NotFound ? Status_t::Failure : status;
}

bool LiesIn(const SidePlace_t& side, std::span<const MDB_csc_type> places) {
    return side.city_idx != gcNone && std::ranges::any_of(places, [&](const MDB_csc_type& place) {
               return place == MDB_csc_type{side.city_idx, PlaceKind_t::City} ||
                      place == MDB_csc_type{side.state_idx, PlaceKind_t::State} ||
                      place == MDB_csc_type{side.cntry_idx, PlaceKind_t::Country};
           });
}

}  // namespace

Status_t FindStreetEntries(MDB_work_area_type& wa, std::uint32_t label, bool inFull,
                           RecordRun_t& entries) {
    if (wa.lnk_loc.cnt == 0) {
        return Status_t::NotFound;
    }
    mdb_street_srch_type search{wa};
    UNT_TRY(SetStreetLabel(search, label));
    const auto compare = [&](std::uint32_t entry, int& order) {
        using enum mdb_bscf_rslt_type;
        const auto result = (inFull ? mdb_street_lbl_bscf : mdb_street_body_bscf)(search, entry);
        order = result == After ? -1 : result == Before ? 1 : 0;
        // After Stop the order means nothing, and search.status tells why the comparison ended.
        return result == Stop ? search.status : Status_t::Ok;
    };
    return FindRun({0, wa.lnk_loc.cnt}, compare, entries);
}

Status_t ReadNamedLink(MDB_work_area_type& wa, std::uint32_t entry, NamedLink_t& link) {
    // The entry has to be read first, since it holds the id of the link.
    UNT_TRY(mdb_get_lnk_loc(wa, wa.net_file2, entry, link.entry));
    const Status_t status = ReadLink(wa, link.entry.lnk_id, link);
    return status == Status_t::NotFound ? Status_t::Failure : status;
}

Status_t ReadNextPlaces(const MDB_work_area_type& wa, mdb_uadr_hdr_type& header,
                        NodePlaces_t& sides, bool& hasData) {
    auto& [a, b] = sides;
    mdb_fbuf_type in{wa.net_file};
    UNT_TRY(mdb_get_nxt_list_item(header.pcode_list, in));
    UNT_TRY(mdb_get_nxt_list_item(header.city_list, in));
    hasData = !header.pcode_list.done || !header.city_list.done;
    a.pcode_idx = header.pcode_list.val_a;
    b.pcode_idx = header.pcode_list.val_b;
    // xcsc has room for 7 cities, so xlist_cnt must not be larger.
    for (std::size_t i = 0; i < header.xlist_cnt; ++i) {
        mdb_uadr_hdr_type::ExtraList_t& extra = header.xlists[i];
        UNT_TRY(mdb_get_nxt_list_item(extra.list, in));
        hasData = hasData || !extra.list.done;
        a.xcsc[i] = FurtherCity(extra, extra.list.val_a);
        b.xcsc[i] = FurtherCity(extra, extra.list.val_b);
    }
    // The side still holds the city of the node before if the caller passes the same array again,
    // which saves lookups.
    UNT_TRY(SetCity(wa, header.city_list.val_a, a));
    return SetCity(wa, header.city_list.val_b, b);
}

Status_t is_csc_in_address(const MDB_work_area_type& wa, std::span<const MDB_csc_type> places,
                           bool orFurther, SidePlace_t& side, bool& answer) {
    answer = LiesIn(side, places);
    for (std::size_t i = 0; orFurther && !answer && !places.empty() && i < side.xcsc.size(); ++i) {
        // Works on a copy, so that a further city that does not fit leaves the side as it was.
        // Bits cuts off the kind before the lookup.
        if (SidePlace_t further = side; side.xcsc[i] != gcNone) {
            UNT_TRY(SetCity(wa, Bits(side.xcsc[i], 0, cKindShift), further));
            answer = LiesIn(further, places);
            side = answer ? further : side;
        }
    }
    return Status_t::Ok;
}

Status_t mdb_is_csc_match(MDB_work_area_type& wa, std::span<const MDB_csc_type> places,
                          std::uint32_t postalCode, const NamedLink_t& link, bool& answer) {
    answer = places.empty() && postalCode == gcNone;
    if (answer || !link.has_adr) {
        return Status_t::Ok;
    }
    mdb_uadr_hdr_type header;
    UNT_TRY(mdb_get_adr_hdr(wa, link, header, &link.entry));
    NodePlaces_t sides;
    bool hasData = true;
    // hasData is tested before the next step, so the node at which the lists run out is still
    // looked at.
    for (std::uint32_t node = 0; !answer && hasData && node < gcMostNumberedNodes; ++node) {
        UNT_TRY(ReadNextPlaces(wa, header, sides, hasData));
        SidePlace_t place;
        bool isSideB = false;
        if (const Status_t status =
                mdb_match_address(wa, sides, places, postalCode, place, isSideB);
            status != Status_t::NotFound) {
            UNT_TRY(status);
            answer = postalCode == gcNone || place.pcode_idx == postalCode;
        }
    }
    return Status_t::Ok;
}

Status_t mdb_match_address(const MDB_work_area_type& wa, const NodePlaces_t& sides,
                           std::span<const MDB_csc_type> places, std::uint32_t postalCode,
                           SidePlace_t& place, bool& isSideB) {
    // The order is A's own city, B's own city, A's further cities, B's further cities. Without
    // places, side A is taken at once.
    for (const bool orFurther : {false, true}) {
        for (const bool isB : {false, true}) {
            bool liesThere = true;
            place = sides[isB];
            UNT_TRY(places.empty() ? Status_t::Ok
                                   : is_csc_in_address(wa, places, orFurther, place, liesThere));
            if (liesThere) {
                isSideB = isB;
                // If A has postal code 7 and B has 9, asking for 9 gives 9 even when the place is
                // that of A. In the other cases the code of side A is used.
                place.pcode_idx =
                    sides[postalCode != gcNone && sides[1].pcode_idx == postalCode].pcode_idx;
                return Status_t::Ok;
            }
        }
    }
    return Status_t::NotFound;
}

}  // namespace unt
