/*
 * Sorts positions into regions by fixed boxes, and gives the row of the tuning tables for a
 * region. The lookup by position tries the regions in turn, with the same test that callers can
 * use for a single one. A position in none of the boxes belongs to Anywhere, which is tuned by the
 * row Other.
 */
#include "RTE/tuning/regions.h"

#include "UNT/core/box.h"
#include "UNT/core/status.h"

namespace unt {
namespace {

using enum SearchRegion_t;

// The edges stand in the order north, east, south, west.
constexpr MDB_bbox_type gcNorthAmerica{gcNorthPole, -500000000, 150000000, gcWestmost};
constexpr MDB_bbox_type gcEurope{gcNorthPole, 530000000, 400000000, -400000000};
constexpr MDB_bbox_type gcAustralasia{-100000000, gcEastmost, -570000000, 1300000000};
// Two boxes follow the shape of the country more closely than one; they meet at longitude
// 152032620.
constexpr MDB_bbox_type gcWesternAustria{569623140, 152032620, 556288853, 113649213};
constexpr MDB_bbox_type gcEasternAustria{585049779, 204845041, 553129105, 152032620};

}  // namespace

SearchRegion_t rte_region_for_position(const scposn_type& position) {
    // Austria has to come before Europe, whose box covers both of its boxes, or it would never be
    // found. The other boxes do not overlap, so their order is free. Between Europe and North
    // America, at longitude -450000000 for example, none matches.
    for (const SearchRegion_t region : {Austria, Australasia, Europe, NorthAmerica}) {
        if (rte_is_position_in_region(position, region)) {
            return region;
        }
    }
    return Anywhere;
}

bool rte_is_position_in_region(const scposn_type& position, SearchRegion_t region) {
    switch (region) {
        case NorthAmerica:
            return gcNorthAmerica.Contains(position);
        case Europe:
            return gcEurope.Contains(position);
        case Australasia:
            return gcAustralasia.Contains(position);
        case Austria:
            return gcWesternAustria.Contains(position) || gcEasternAustria.Contains(position);
        default:
            MDB_utl_assert_impl(region == Anywhere);
            return true;
    }
}

TuningRegion_t rte_region_to_rpo_region(SearchRegion_t region) {
    // A cast would not do: NorthAmerica is 0 as a region but 1 as a row, and Austria has no row of
    // its own.
    switch (region) {
        case NorthAmerica:
            return TuningRegion_t::NorthAmerica;
        case Europe:
        case Austria:
            return TuningRegion_t::Europe;
        case Australasia:
            return TuningRegion_t::Australasia;
        default:
            MDB_utl_assert_impl(region == Anywhere);
            return TuningRegion_t::Other;
    }
}

}  // namespace unt
