/*
 * Searches a product of many maps by lending them one after another and merging what each finds
 * into one list, sorted by rank or key. A search by street matches looks up the place and postal
 * code in the index once, turns them into a request for each map and passes over maps that lack
 * either. The search from a postal code finder first reads street names and a code from one map,
 * then finds these in the index and runs the address search for each name. The caller's results
 * are emptied first, because merging needs the unused slots to lie behind the filled ones.
 */
#include "UNT/index/address/product_search.h"

#include <algorithm>
#include <optional>

#include "UNT/core/text/characters.h"
#include "UNT/index/file/duplicates.h"
#include "UNT/index/places/postal_finder.h"
#include "UNT/index/spell/postal_codes.h"
#include "UNT/index/tile_names.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/restored.h"
#include "UNT/nearest/road_types.h"
#include "UNT/tile/names/road_names.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Match_t = MDB_mdr_strt_mtch_type;
using Address_t = MDB_mdr_ainfo_type;
using Crossing_t = MDB_mdr_iinfo_type;

// Adding `all` before dividing by twice `all` rounds to the nearest percent: 1 of 8 gives (200 +
// 8) / 16 = 13, and 2 of 3 gives 403 / 6 = 67. `all` must not be 0, which holds as the callers
// report only from inside their loops.
Status_t ReportShare(const Index_t& index, std::uint64_t done, std::uint64_t all) {
    constexpr std::uint8_t cPhaseOfMaps = 1;
    return ReportProgress(index, cPhaseOfMaps, (200 * done + all) / (2 * all));
}

// Turns a place and a postal code of the index into those of each map.
class Bounds_t {
public:
    // Runs once, before the first Apply. The kind of place decides whether mCountries or mRecords
    // is filled, and the other stays empty. Without a postal code mCodes stays empty too, which
    // Apply takes as no bound.
    Status_t Open(Index_t& index, const MDB_csc_type& place, std::uint32_t postalCode) {
        mKind = IsGiven(place) ? place.csc_kind : PlaceKind_t::None;
        if (postalCode != gcNone) {
            UNT_TRY(mdb_mdr_find_exact_pcode_matches(index, postalCode, mCodes));
        }
        switch (mKind) {
            case PlaceKind_t::Country:
                return mdb_mdr_get_cntry_alpha_range(index, place.csc_id, mCountries);
            case PlaceKind_t::State:
                return mdb_mdr_get_state_spell_range(index, place.csc_id, mRecords);
            case PlaceKind_t::City:
                return MDB_mdr_find_exact_city_matches(index, place.csc_id, mRecords);
            default:
                return Status_t::Ok;
        }
    }

    // Fills in a request for the map, unless that lacks one of the two.
    template <typename Request>
    Status_t Apply(const Index_t& index, std::uint32_t map, Request& request, bool& isThere) const {
        // Places are appended to the request's list, so each map needs a new request.
        PlaceInMap_t code;
        std::uint32_t codeOfCity = gcNone;
        UNT_TRY(mdb_mdr_get_qmap_id_for_map(index, map, MapTable_t::PostalCodes, mCodes, code));
        UNT_TRY(AddPlaces(index, map, request.csc_list, codeOfCity));
        // The request has room for one postal code. A city that the map keeps as a postal code
        // takes that room, ahead of the code that was asked for.
        request.pcode_idx = codeOfCity != gcNone ? codeOfCity : code.id;
        // Both bounds must hold, each only if it was given. With a city and a code, a map that has
        // the city but not the code is passed over, even where the city's own code has gone into
        // the request.
        isThere = (mCodes.IsEmpty() || code.id != gcNone) &&
                  (mKind == PlaceKind_t::None || !request.csc_list.empty() || codeOfCity != gcNone);
        return Status_t::Ok;
    }

private:
    // Appends what the map calls the place, or sets `codeOfCity` instead when the map knows the
    // city by a postal code. If it does neither, Apply takes the place as missing from the map.
    Status_t AddPlaces(const Index_t& index, std::uint32_t map, std::vector<MDB_csc_type>& places,
                       std::uint32_t& codeOfCity) const {
        // Empty unless a country was asked for, so the loop adds nothing for other kinds.
        for (const auto& country : mdb_mdr_get_qmap_cntry_ids_for_maps(mCountries, map)) {
            places.push_back({country.cntry_id, PlaceKind_t::Country});
        }
        const bool isCity = mKind == PlaceKind_t::City;
        PlaceInMap_t found;
        UNT_TRY(mdb_mdr_get_qmap_id_for_map(
            index, map, isCity ? MapTable_t::Cities : MapTable_t::StateAlphas, mRecords, found));
        // With the flag set, the id is an index of postal codes, not of cities, and must not go
        // into the list of places.
        if (found.ndx_flag) {
            codeOfCity = found.id;
        } else if (isCity) {
            // Several records of the index may be cities of this map, and every one of them is
            // allowed. A flagged record has no city index to give, so gcNone goes in its place;
            // the list is then still not empty, and the map is searched.
            for (std::uint32_t number = found.records.first; number < found.records.End();
                 ++number) {
                MDB_mdr_ucity_type city;
                UNT_TRY(MDB_mdr_get_city(index, city, number));
                places.push_back({city.ndx_flag ? gcNone : city.city_ndx, PlaceKind_t::City});
            }
        } else if (found.id != gcNone) {
            places.push_back({found.id, PlaceKind_t::State});
        }
        return Status_t::Ok;
    }

    PlaceKind_t mKind = PlaceKind_t::None;
    std::vector<MDB_mdr_ucntry_alpha_type> mCountries;
    // mRecords holds states or cities, depending on mKind, so the two must be read together.
    RecordRun_t mRecords, mCodes;
};

// The outcome of a search over several maps, of which some may be damaged.
class Outcome_t {
public:
    explicit Outcome_t(Index_t& index) : mIndex(index) {}

    // Takes the status of one map's search, and ends the whole one unless this answers Ok. Of a
    // damaged map nothing counts, since its results may lack their positions.
    template <typename Found>
    Status_t Add(Status_t ofMap, std::vector<Found>& found) {
        // NotFound stands for a map to pass over. Any other status goes back unchanged and leaves
        // `found` as it is.
        const Status_t status = PassingOverMaps(mIndex, ofMap);
        if (status != Status_t::NotFound) {
            return status;
        }
        mIsWhole = false;
        // The callers merge `found` right after this, so emptying it is what keeps the damaged
        // map's results out.
        found.clear();
        return Status_t::Ok;
    }

    // NotFound when what was searched for may lie where nobody could look.
    template <typename Result>
    Status_t Of(std::span<Result> results) const {
        // Results fill up from the front and an unused one has map 0, so the first slot tells
        // whether there are any.
        const bool hasFound = !results.empty() && results.front().map_rnum != 0;
        return mIsWhole || hasFound ? Status_t::Ok : Status_t::NotFound;
    }

private:
    Index_t& mIndex;
    // Once false it stays so, however many maps are read well afterwards.
    bool mIsWhole = true;
};

// The index has found the street in this map, so one without streets is damaged.
Status_t RequireStreets(const MDB_work_area_type& tile) {
    return tile.lnk_loc.cnt != 0 ? Status_t::Ok : Status_t::Failure;
}

// `slot` stays behind the address, so that those of one search keep their order.
void MergeAddress(const Address_t& address, std::span<Address_t> results, std::size_t& slot) {
    // Takes results sorted by rank, and unused slots must not rank below an address, or the walk
    // would run past them. With ranks 1, 3 in the results and 3, 3 found, the walk stops at slot
    // 1; the two new ones go to slots 1 and 2, ahead of the older 3. An address that finds no slot
    // left is dropped.
    while (slot < results.size() && RankOf(results[slot].ainfo) < RankOf(address.ainfo)) {
        ++slot;
    }
    if (!address.ainfo.IsEmpty() && slot < results.size()) {
        InsertResult(results, slot++, address);
    }
}

// The two streets may come in either order: labels 5 and 9 match 9 and 5 at the same position.
bool do_iinfos_match(const MDB_iinfo_type& a, const MDB_iinfo_type& b) {
    return a.posn == b.posn &&
           std::minmax(a.lbl_id1, a.lbl_id2) == std::minmax(b.lbl_id1, b.lbl_id2);
}

// Two maps, or two names of a street, may give the same crossing.
void MergeCrossings(std::uint32_t map, std::span<const MDB_iinfo_type> found,
                    std::span<Crossing_t> results) {
    const auto keyOf = [](const Crossing_t& result) { return result.iinfo.skey; };
    for (const MDB_iinfo_type& crossing : found) {
        // The results are sorted by `skey`, so only those with an equal key need comparing. A new
        // crossing goes behind them: with keys 10, 20, 20, 30, another 20 is compared with slots 1
        // and 2 and put into slot 3. If no key is greater, `alike` ends where the results end, and
        // there is no room.
        const auto alike = std::ranges::equal_range(results, crossing.skey, {}, keyOf);
        const bool isKnown = std::ranges::any_of(alike, [&](const Crossing_t& result) {
            return do_iinfos_match(result.iinfo, crossing);
        });
        if (!crossing.IsEmpty() && !isKnown && alike.end() != results.end()) {
            InsertResult(results, alike.end() - results.begin(), {map, crossing});
        }
    }
}

// Lends the map, which reports to the index's callback meanwhile.
template <typename Use>
Status_t WithWatchedMap(Index_t& index, std::uint32_t map, Use use) {
    return WithMap(index, map, [&](MDB_work_area_type& tile) {
        // The map is only lent, so its own callback has to be back in place when the lambda
        // returns. This must therefore stand before the callback is set.
        const Restored_t restored(tile.prg_cb, tile.prg_data);
        MDB_set_srch_prg_cb(tile, index.srch_prg_cb, index.srch_prg_data);
        return use(tile);
    });
}

// Answers with the link of the road closest to the position, looking at the map's lowest level.
// The search settings belong to the lent map, so they are saved before the first is changed.
Status_t FindNearestLink(MDB_work_area_type& tile, const scposn_type& position,
                         MDB_ulnk_hdr_type& link) {
    constexpr std::uint32_t cReach = 16076;
    const Restored_t restored(tile.cur_lvl, tile.srch_bbox, tile.skip_bbox, tile.line_fltr);
    tile.cur_lvl = tile.min_lvl;
    MDB_set_srch_bbox(tile, position, cReach, 0);
    tile.line_fltr = RoadFilter();
    tile.line_fltr.erase(line_type::gcParkingEntrance);
    MDB_uline_type line;
    MDB_nrst_linfo_type nearest;
    // There is room for one result, so only the nearest line comes back. If that line has a label
    // of its own, no link is read, and the answer is NotFound rather than the next line.
    UNT_TRY(MDB_get_nrst_lines(tile, position, line, shape_mode::gcAllPoints, {&nearest, 1}));
    return nearest.label_ref == gcNone ? ReadLink(tile, nearest.net_ofs, link) : Status_t::NotFound;
}

// What a map says of the surroundings of one of its finder's entries.
struct Surroundings_t {
    struct Street_t {
        std::string full, body;
    };

    // Goes from the finder's entry to its position, from there to the nearest link and on to the
    // names of that link. All is copied into strings, as the map is gone when the later searches
    // run. `code` stays empty if the entry has no label, and the search then has no postal bound.
    Status_t Read(MDB_work_area_type& tile, const MDB_mdr_upcode_fndr_type& finder) {
        FinderEntry_t entry;
        MDB_ulnk_hdr_type link;
        UNT_TRY(MDB_get_pcode_fndr_info(tile, finder.fndr_id, finder.sub_val, entry));
        UNT_TRY(FindNearestLink(tile, entry.posn, link));
        UNT_TRY(ReadStreets(tile, link));
        if (!entry.has_label) {
            return Status_t::Ok;
        }
        std::uint32_t label = 0;
        UNT_TRY(mdb_pcode2lbl_id(tile, entry.pcode_ndx, label));
        return ReadTileName(tile, label, code.emplace());
    }

    // Collects the names of the link and of those chained to it, each in both forms: the index
    // search needs the two, while namesakes are told apart by the full one.
    Status_t ReadStreets(MDB_work_area_type& tile, MDB_ulnk_hdr_type& link) {
        constexpr std::size_t cMostNames = 24;
        LinkChain_t chain;
        Status_t status = Status_t::Ok;
        while (status == Status_t::Ok) {
            for (const auto& label : std::span(link.lbl).first(link.LabelCount())) {
                Street_t& street = streets.emplace_back();
                UNT_TRY(ReadTileName(tile, label.lbl_ref, street.full, street_form::gcFull));
                UNT_TRY(ReadTileName(tile, label.lbl_ref, street.body, street_form::gcBody));
            }
            // Only a link with all its label places taken can have more names in the next. The
            // limit is tested between links, so a link once begun is read to its end; it also
            // stops a chain that runs in a circle.
            const bool mayGoOn = link.LabelCount() == gcLinkLabels && streets.size() < cMostNames;
            status = mayGoOn ? chain.Next(tile, link) : Status_t::NotFound;
        }
        // NotFound is the normal end of the chain, and an error only if no name was read.
        return status == Status_t::NotFound && !streets.empty() ? Status_t::Ok : status;
    }

    std::vector<Street_t> streets;
    std::optional<std::string> code;  // that the roads there carry
};

// The index answers with the nearest code, which may be a different one. Comparing the names turns
// that into Failure, so that the streets aren't searched under a wrong code.
Status_t FindPostalCode(Index_t& index, const std::string& name, std::uint32_t& record) {
    MDB_mdr_pcode_sws_type search;
    search.txt_elem_cnt = MDB_chr_coll_elem_cnt(index.srt_wa, name);
    UNT_TRY(MDB_mdr_splfnd_nrst_pcode(index, name, search));
    record = search.rec_idx;
    return AreAlike(index, name, search.name) ? Status_t::Ok : Status_t::Failure;
}

// Of streets that sort alike, the one with this very name, or else the first that can be read.
Status_t FindNamesake(Index_t& index, const StreetList_t& list, RecordRun_t alike,
                      const std::string& fullName, std::uint32_t& street) {
    std::string name;
    street = 0;
    // Record 0 stands for none. If record 5 can't be read, 6 only sorts alike and 7 has the very
    // name, `street` goes from 0 to 6 to 7 and the loop ends; without such a 7 it stays 6.
    for (std::uint32_t number = alike.first; number < alike.End() && name != fullName; ++number) {
        const Status_t status =
            PassingOverMaps(index, ReadStreetName(index, list, number, street_form::gcFull, name));
        if (status == Status_t::Ok && (street == 0 || name == fullName)) {
            street = number;
        }
        // A name in a damaged map is skipped, while any other error ends the search.
        UNT_TRY(status == Status_t::NotFound ? Status_t::Ok : status);
    }
    return Status_t::Ok;
}

// The maps that have this very street in the region.
Status_t FindStreetByName(Index_t& index, const Surroundings_t::Street_t& street,
                          const MDB_csc_type& region, StreetMatches_t& matches) {
    StreetList_t list;
    StreetRuns_t runs;
    UNT_TRY(OpenStreetList(index, region, list));
    UNT_TRY(mdb_mdr_find_street_matches(index, list, street.full, street.body, runs));
    std::uint32_t record = 0;
    UNT_TRY(FindNamesake(index, list, runs.exact, street.full, record));
    // A street that the index lacks in this region is no error: `matches` stays as it came, empty,
    // and the address search then has nothing to do.
    return record == 0
               ? Status_t::Ok
               : MDB_mdr_get_street_mtch_list(index, record, {.place = region, .exact_only = true},
                                              index.maps.cnt, matches);
}

}  // namespace

Status_t MDB_mdr_adr_srch_ex(Index_t& index, std::span<const Match_t> matches,
                             std::string_view number, const MDB_csc_type& place,
                             std::uint32_t postalCode, std::span<Address_t> results,
                             const AddressSearchOptions_t& options) {
    std::ranges::fill(results, Address_t());
    Bounds_t bounds;
    Outcome_t outcome(index);
    UNT_TRY(bounds.Open(index, place, postalCode));
    for (std::size_t done = 0; const Match_t& match : matches) {
        MDB_dsrd_adr_type request{.nmbr_txt = std::string(number),
                                  .lbl_id = match.street_lbl,
                                  .full_lbl = match.exact,
                                  .cache_ctl = options.cache_ctl};
        bool isThere = false;
        UNT_TRY(bounds.Apply(index, match.map_rnum, request, isThere));
        // The match's own state replaces the places from the bounds. This comes after Apply, so a
        // map without the place asked for is still passed over.
        if (match.state_ndx != gcNone) {
            request.csc_list = {{match.state_ndx, PlaceKind_t::State}};
        }
        // One map may supply all the results, so each gets as much room as the caller gave. For a
        // map that is passed over the list is empty, and the merging below does nothing.
        std::vector<MDB_ainfo_type> found(isThere ? results.size() : 0);
        const auto search = [&](MDB_work_area_type& tile) {
            UNT_TRY(RequireStreets(tile));
            return MDB_adr_srch(tile, request, found, match.has_pfx || options.only_full_label,
                                options.found_pairs);
        };
        UNT_TRY(isThere ? outcome.Add(WithMap(index, match.map_rnum, search), found)
                        : Status_t::Ok);
        // Maps passed over count as well, so the share reaches 100 with the last match.
        UNT_TRY(ReportShare(index, ++done, matches.size()));
        for (std::size_t slot = 0; const MDB_ainfo_type& address : found) {
            MergeAddress({match.map_rnum, address}, results, slot);
        }
    }
    return outcome.Of(results);
}

Status_t MDB_mdr_intrsctn_srch(Index_t& index, std::span<const Match_t> first,
                               std::span<const Match_t> second, const MDB_csc_type& place,
                               std::uint32_t postalCode, std::span<Crossing_t> results,
                               bool betweenPoints, std::span<CachedLink_t> linkCache) {
    std::ranges::fill(results, Crossing_t());
    Bounds_t bounds;
    Outcome_t outcome(index);
    UNT_TRY(bounds.Open(index, place, postalCode));
    // One counter runs over all pairs: with 3 matches in `second`, pair 4 is first[1] with
    // second[1]. If either list is empty there are no pairs, and the division by the size is never
    // reached.
    const std::uint64_t pairs = first.size() * second.size();
    for (std::uint64_t pair = 0; pair < pairs; ++pair) {
        const Match_t& one = first[pair / second.size()];
        const Match_t& two = second[pair % second.size()];
        // Labels have a meaning only within their own map, so both streets must come from the same
        // one.
        if (one.map_rnum != two.map_rnum) {
            continue;
        }
        MDB_dsrd_int_type request{.lbl_id1 = one.street_lbl,
                                  .lbl_id2 = two.street_lbl,
                                  .exact1 = one.exact,
                                  .exact2 = two.exact,
                                  .between_points = betweenPoints};
        bool isThere = false;
        UNT_TRY(bounds.Apply(index, one.map_rnum, request, isThere));
        std::vector<MDB_iinfo_type> found(isThere ? results.size() : 0);
        const auto search = [&](MDB_work_area_type& tile) {
            UNT_TRY(RequireStreets(tile));
            return MDB_intrsctn_srch(tile, request, found, linkCache);
        };
        UNT_TRY(isThere ? outcome.Add(WithWatchedMap(index, one.map_rnum, search), found)
                        : Status_t::Ok);
        UNT_TRY(ReportShare(index, pair + 1, pairs));
        MergeCrossings(one.map_rnum, found, results);
    }
    return outcome.Of(results);
}

Status_t MDB_mdr_pcode_fndr_adr_srch(Index_t& index, std::string_view number,
                                     std::uint32_t finderRecord, std::span<Address_t> results) {
    std::ranges::fill(results, Address_t());
    MDB_mdr_upcode_fndr_type finder;
    Surroundings_t around;
    std::uint32_t postalCode = gcNone;
    Outcome_t outcome(index);
    UNT_TRY(MDB_mdr_get_pcode_fndr(index, finder, finderRecord));
    // Everything else depends on this one map, so if it can't be read the search ends here instead
    // of going on with the rest.
    UNT_TRY(PassingOverMaps(index,
                            WithWatchedMap(index, finder.map_rnum, [&](MDB_work_area_type& tile) {
                                return around.Read(tile, finder);
                            })));
    UNT_TRY(around.code ? FindPostalCode(index, *around.code, postalCode) : Status_t::Ok);

    // The finder's record number counts countries or states, depending on the index. The kind must
    // fit, since it decides which list of the index the number is looked up in.
    const MDB_csc_type region{
        finder.spl_rnum, FindersLieInCountries(index) ? PlaceKind_t::Country : PlaceKind_t::State};
    for (std::size_t done = 0; const Surroundings_t::Street_t& street : around.streets) {
        StreetMatches_t matches;
        std::vector<Address_t> found(results.size());
        UNT_TRY(FindStreetByName(index, street, region, matches));
        // The inner search covers all maps that have the street. When it comes back NotFound over
        // a damaged map, the outcome notes the gap and the next name is tried.
        UNT_TRY(outcome.Add(MDB_mdr_adr_srch_ex(index, matches, number, region, postalCode, found,
                                                {.only_full_label = true}),
                            found));
        for (std::size_t slot = 0; const Address_t& address : found) {
            MergeAddress(address, results, slot);
        }
        UNT_TRY(ReportShare(index, ++done, around.streets.size()));
    }
    return outcome.Of(results);
}

}  // namespace unt
