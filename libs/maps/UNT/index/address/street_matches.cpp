// From a street of the index to the maps that have it.
#include <algorithm>

#include "UNT/core/text/characters.h"
#include "UNT/index/address/product_search.h"
#include "UNT/index/file/duplicates.h"
#include "UNT/index/spell/spell_find.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// The street of a city's block is followed into the list of its state or country.
Status_t OpenListOf(Index_t& index, MDB_csc_type place, std::uint32_t& street, StreetList_t& list) {
    const bool isCity = IsGiven(place) && place.csc_kind == PlaceKind_t::City;
    // A city's block holds short numbers that lead into the list of the region above it. Both
    // `street` and `place` are therefore replaced, and the caller must go on with the new record
    // number. With a `base_rnum` of 100 and a packed value of 7, the street becomes record 107 of
    // region `csc_rnum`.
    if (isCity && HasFlag(index.city_lloc, lloc_flag::gcCityBlocks)) {
        MDB_mdr_city_lloc_blk_info_type block;
        UNT_TRY(MDB_mdr_get_city_lloc_blk_info(index, place.csc_id, block));
        // Street 0 wraps around to the largest number, so this one test refuses it along with
        // numbers past the end.
        if (street - 1 >= block.entry_cnt) {
            return Status_t::Failure;
        }
        UNT_TRY(MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(index, street, block.blk_start,
                                                      block.entry_bits, street - 1));
        street += block.base_rnum;
        place = {block.csc_rnum, KindAboveCities(index)};
    } else if (place.csc_kind == PlaceKind_t::None || (isCity && index.city_lloc.cnt == 0)) {
        place = {};
    }
    return OpenStreetList(index, place, list);
}

// The names in `within` must be sorted as the comparison sorts them, since the run is found by
// order. `hint` is a guess at where it lies, and `form` picks the part of the name that is
// compared.
Status_t FindByName(Index_t& index, const StreetList_t& list, RecordRun_t within, RecordRun_t hint,
                    std::string_view key, std::uint32_t form, RecordRun_t& found) {
    std::string name;
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(PassingOverMaps(index, ReadStreetName(index, list, number, form, name)));
        order = mdb_chr_strncmp_lvls(index.srt_wa, key, name, gcWholeTexts, 0);
        return Status_t::Ok;
    };
    return FindRun(within, hint, compare, found);
}

Status_t FindBody(Index_t& index, const StreetList_t& list, std::string_view body,
                  RecordRun_t& found) {
    // The hint starts as the whole slice, so one that can't be narrowed still covers every record.
    // The slice itself stays the bound of the search.
    RecordRun_t hint = list.slice;
    UNT_TRY(NarrowStreets(index, list, body, MDB_chr_coll_elem_cnt(index.srt_wa, body), hint));
    return FindByName(index, list, list.slice, hint, body, street_form::gcBody, found);
}

// A map's search finds all its streets of one body, so one whole name is enough.
bool IsWanted(const MDB_mdr_ustreet_type& street, const StreetMatchOptions_t& options,
              const StreetMatches_t& matches) {
    if (street.pfx_len != 0) {
        return !options.prefix_free;
    }
    // Only whole names count as duplicates. If map 3 is listed by a prefix record, its whole name
    // can still be added, but a second whole name of map 3 is dropped.
    return IsListed(options.maps, street.map_rnum) &&
           std::ranges::none_of(matches, [&](const MDB_mdr_strt_mtch_type& match) {
               return match.map_rnum == street.map_rnum && !match.has_pfx;
           });
}

}  // namespace

Status_t MDB_mdr_get_street_mtch_list(Index_t& index, std::uint32_t street,
                                      const StreetMatchOptions_t& options, std::size_t capacity,
                                      StreetMatches_t& matches) {
    matches.clear();
    StreetList_t list;
    StreetRuns_t runs;
    // This may renumber `street`, so from here on it is good only together with `list`.
    UNT_TRY(OpenListOf(index, options.place, street, list));
    UNT_TRY(mdb_mdr_find_street_matches(index, list, street, !options.prefix_free, runs));
    const auto add = [&](RecordRun_t run, bool isExact) {
        for (std::uint32_t number = run.first; number < run.End(); ++number) {
            MDB_mdr_ustreet_type record;
            UNT_TRY(MDB_mdr_get_lloc_rec(index, list, number, record));
            // The body's run can contain the exact one, and this keeps a record from being added
            // twice. With body records 10 to 14 and exact ones 12 to 13, the first pass adds 12
            // and 13, the second 10, 11 and 14.
            if (runs.exact.Contains(number) == isExact && IsWanted(record, options, matches)) {
                // Asked only once a further match is wanted, so a list that fits exactly is still
                // Ok.
                if (matches.size() == capacity) {
                    return Status_t::Full;
                }
                matches.push_back({.map_rnum = record.map_rnum,
                                   .street_lbl = TileLabel(record.lbl_ref),
                                   .exact = isExact && options.prefix_free,
                                   .has_pfx = record.pfx_len != 0});
            }
        }
        return Status_t::Ok;
    };
    // The exact run has to go first: IsWanted() keeps the first whole name of a map, which would
    // otherwise be that of another street with the same body.
    UNT_TRY(add(runs.exact, true));
    return options.exact_only ? Status_t::Ok : add(runs.body, false);
}

Status_t MDB_mdr_get_max_street_mtch_cnt(Index_t& index, std::uint32_t street,
                                         const MDB_csc_type& place, bool prefixFree,
                                         std::uint32_t& count) {
    // Whole names give at most one match per map, so the number of maps is enough for them.
    count = index.maps.cnt;
    const bool hasPrefixes =
        StreetLayout(index.streets.flags).has_prefix_length ||
        LlocLayout(index.state_lloc.flags | index.cntry_lloc.flags).has_prefix_length;
    if (prefixFree || !index.srt_wa.IsOpen() || !hasPrefixes) {
        return Status_t::Ok;
    }
    StreetList_t list;
    StreetRuns_t runs;
    if (OpenListOf(index, place, street, list) != Status_t::Ok) {
        UNT_TRY(OpenStreetList(index, {}, list));
    }
    UNT_TRY(mdb_mdr_find_street_matches(index, list, street, true, runs));
    for (std::uint32_t number = runs.body.first; number < runs.body.End(); ++number) {
        MDB_mdr_ustreet_type record;
        UNT_TRY(MDB_mdr_get_lloc_rec(index, list, number, record));
        // Records under a prefix are not reduced to one per map, so each is counted on top: 5 maps
        // and 3 such records make 8.
        count += record.pfx_len != 0 ? 1 : 0;
    }
    return Status_t::Ok;
}

Status_t mdb_mdr_find_street_matches(Index_t& index, const StreetList_t& list, std::uint32_t street,
                                     bool trimmed, StreetRuns_t& runs) {
    MDB_mdr_ustreet_type record;
    std::string body;
    UNT_TRY(MDB_mdr_get_lloc_rec(index, list, street, record));
    UNT_TRY(trimmed ? ReadName(index, TrimmedStreet_t{record}, body, street_form::gcBody)
                    : ReadName(index, record, body, street_form::gcBody));
    UNT_TRY(FindBody(index, list, body, runs.body));
    return FindStreetGroup(index, list, street, runs.exact);
}

Status_t mdb_mdr_find_street_matches(Index_t& index, const StreetList_t& list,
                                     std::string_view fullName, std::string_view body,
                                     StreetRuns_t& runs) {
    UNT_TRY(FindBody(index, list, body, runs.body));
    // Searched only among the records of the body just found, which serve as both bound and hint.
    return FindByName(index, list, runs.body, runs.body, fullName, street_form::gcFull, runs.exact);
}

}  // namespace unt
