#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "UNT/index/address/crossing_search.h"
#include "UNT/index/address/house_search.h"
#include "UNT/index/file/street_lists.h"

// Addresses and crossings in a whole product. The index tells which maps have a street, each of
// them is searched, and the results are ranked together:
//
//     MDB_mdr_get_street_mtch_list(index, street.rec_idx, {.place = city}, capacity, matches);
//     MDB_mdr_adr_srch(index, matches, "15", city, gcNone, results);
//
// A place is a city record or a spelling of the index, and a postal code a record of the index or
// gcNone. A map that lacks either is passed over. So is one that can't be read, if the host agrees;
// should nothing be found in the others, the answer is NotFound. After a failure or a cancel the
// results hold what was found before.
namespace unt {

// A street in one map.
struct MDB_mdr_strt_mtch_type {
    std::uint32_t map_rnum = 0;
    std::uint32_t street_lbl = 0;      // of that map
    std::uint32_t state_ndx = gcNone;  // the caller's, to keep the search to a state of that map
    bool exact = false;                // it has the very name, not just its body
    bool has_pfx = false;              // it is listed under a part of its body
};
using StreetMatches_t = std::vector<MDB_mdr_strt_mtch_type>;

struct StreetMatchOptions_t {
    MDB_csc_type place = {};                   // whose list the street is a record of
    std::span<const std::uint32_t> maps = {};  // empty: all
    bool exact_only = false;
    // Only records of whole names; otherwise the street's `pfx_len` counts.
    bool prefix_free = true;
};

// The maps that have the street, and then those that have another of its body. Full when there are
// more than `capacity`; those that fit are good.
Status_t MDB_mdr_get_street_mtch_list(MDB_mdr_work_area_type& index, std::uint32_t street,
                                      const StreetMatchOptions_t& options, std::size_t capacity,
                                      StreetMatches_t& matches);
// A capacity that is enough for MDB_mdr_get_street_mtch_list().
Status_t MDB_mdr_get_max_street_mtch_cnt(MDB_mdr_work_area_type& index, std::uint32_t street,
                                         const MDB_csc_type& place, bool prefixFree,
                                         std::uint32_t& count);

struct StreetRuns_t {
    RecordRun_t body, exact;
};
// The records of a list that have the body of record `street`, and those that have its name.
Status_t mdb_mdr_find_street_matches(MDB_mdr_work_area_type& index, const StreetList_t& list,
                                     std::uint32_t street, bool trimmed, StreetRuns_t& runs);
// The records of a list that have the body, and those that have the full name.
Status_t mdb_mdr_find_street_matches(MDB_mdr_work_area_type& index, const StreetList_t& list,
                                     std::string_view fullName, std::string_view body,
                                     StreetRuns_t& runs);

// An empty slot has map 0.
struct MDB_mdr_ainfo_type {
    std::uint32_t map_rnum = 0;
    MDB_ainfo_type ainfo = {};
};
struct MDB_mdr_iinfo_type {
    std::uint32_t map_rnum = 0;
    MDB_iinfo_type iinfo = {};
};

// What is handed on to MDB_adr_srch().
struct AddressSearchOptions_t {
    bool only_full_label = false;
    FoundPairs_t* found_pairs = nullptr;
    const AddressCacheControl_t* cache_ctl = nullptr;
};

// Of equal rank, the address of a later match goes first.
Status_t MDB_mdr_adr_srch_ex(MDB_mdr_work_area_type& index,
                             std::span<const MDB_mdr_strt_mtch_type> matches,
                             std::string_view number, const MDB_csc_type& place,
                             std::uint32_t postalCode, std::span<MDB_mdr_ainfo_type> results,
                             const AddressSearchOptions_t& options);
inline Status_t MDB_mdr_adr_srch(MDB_mdr_work_area_type& index,
                                 std::span<const MDB_mdr_strt_mtch_type> matches,
                                 std::string_view number, const MDB_csc_type& place,
                                 std::uint32_t postalCode, std::span<MDB_mdr_ainfo_type> results) {
    return MDB_mdr_adr_srch_ex(index, matches, number, place, postalCode, results, {});
}

// Of equal keys, the crossing of a later match goes behind.
Status_t MDB_mdr_intrsctn_srch(MDB_mdr_work_area_type& index,
                               std::span<const MDB_mdr_strt_mtch_type> first,
                               std::span<const MDB_mdr_strt_mtch_type> second,
                               const MDB_csc_type& place, std::uint32_t postalCode,
                               std::span<MDB_mdr_iinfo_type> results, bool betweenPoints = false,
                               std::span<CachedLink_t> linkCache = {});

// The number on the road that is nearest to a record of the postal-code finder. NotFound when no
// road with a name lies within about 150 m.
Status_t MDB_mdr_pcode_fndr_adr_srch(MDB_mdr_work_area_type& index, std::string_view number,
                                     std::uint32_t finder, std::span<MDB_mdr_ainfo_type> results);

}  // namespace unt
