/*
 * Finds house addresses and street crossings through the directory of a map family, and the
 * position of a European postal code. The searches hand out a range with a first and a next step.
 * The first step blanks a batch of results and has the engine fill it in one go, after matching
 * street numbers to maps where streets are given; the next steps just take items from that batch,
 * so a search yields no more than one batch. Addresses are also moved from the street's line to
 * the building or the right side of the road before the first is handed out.
 */
#include "MPL/search/address_searches.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "FIL/error.h"
#include "GLO/text.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/impl/steps.h"
#include "MPL/search/map_directory.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/nearest_address.h"
#include "WIN/debug_server.h"

namespace mpl {
namespace {

using unt::Status_t;
using Address_t = unt::MDB_mdr_ainfo_type;
using Crossing_t = unt::MDB_mdr_iinfo_type;

// gcNone means that the search isn't tied to a city, which the engine is told by the kind None.
unt::MDB_csc_type PlaceOf(std::uint32_t city) {
    return {city, city != unt::gcNone ? unt::PlaceKind_t::City : unt::PlaceKind_t::None};
}

// A blank slot marks the end of the results, as the batch is made at full size before the engine
// fills it.
bool IsUnused(const Address_t& address) {
    return address.ainfo.IsEmpty();
}

bool IsUnused(const Crossing_t& crossing) {
    return crossing.map_rnum == 0 || crossing.iinfo.IsEmpty();
}

template <typename Result>
void TakeNext(glo::AutoPtr<Result>& item, BatchSearch_t<Result>& search) {
    // If three slots of the batch are filled, the fourth call finds a blank one and resets the
    // item, which ends the range.
    if (search.IsAtEnd() || IsUnused(search.Current())) {
        return item.Reset();
    }
    impl::Refill(item, search.Current());
    search.Increment();
}

// `fill` answers whether the results are good. A medium that has gone ends the search quietly.
template <typename Result, typename Fill>
glo::AutoPtr<Result> TakeFirst(BatchSearch_t<Result>& search, Fill fill) {
    // The blanks have to be in place before `fill` runs: they give the engine its slots, and the
    // ones left over are where TakeNext stops. Results of an earlier search go at the same time.
    search.results.assign(search.cMostResults, {});
    search.ClearIndex();
    glo::AutoPtr<Result> item;
    try {
        if (fill()) {
            TakeNext(item, search);
        }
    } catch (const fil::MediaUnavailable_t&) {
        return {};
    }
    return item;
}

// The engine gives a point on the street. Users expect the building, or else the side of the road.
Status_t MoveToHouse(unt::MDB_work_area_type& tile, unt::MDB_ainfo_type& house) {
    // A point address has a position of its own, while other numbers are only placed along the
    // street.
    const bool isPoint = unt::KindOfNumber(house.nmbr_fmt) == unt::NumberKind_t::Point;
    if (isPoint) {
        win::DebugServer().PrintLine(house.number, " is a Point Address");
    }
    // For a point address `along` serves as the index of the point, so it is passed in both
    // fields; otherwise gcNone says that there is none.
    const unt::mdb_extract_adr_type request{.lnk_ndx = house.lnk_ndx,
                                            .along = house.along,
                                            .node_ndx = house.node_ndx,
                                            .lbl_slot = house.lbl_slot,
                                            .rng_ndx = house.rng_ndx,
                                            .pnt_ndx = isPoint ? house.along : unt::gcNone};
    unt::MDB_uline_type line;
    unt::MDB_nrst_adrs_type address;
    // The address is read again from the tile for the heading of the street and the position of
    // the point. Whatever the reason, a miss is answered as Failure.
    if (mdb_extract_adr(tile, line, unt::shape_mode::gcAllPoints, unt::AddressMode_t::Match,
                        request, address) != Status_t::Ok) {
        return Status_t::Failure;
    }
    const bool isSideB = house.side != 0;
    house.posn = isPoint ? address.side[isSideB].pnt_posn
                         : BesideStreet(house.posn, address.heading, isSideB);
    return Status_t::Ok;
}

}  // namespace

// The house number is converted here, once, so the search steps can pass it to the engine as it
// is.
AddressCriteria_t::AddressCriteria_t(const std::wstring& houseNumber, std::uint32_t street,
                                     std::uint32_t city, std::uint32_t postalCode,
                                     unsigned int encoding, const MapSet_t& maps)
    : houseNumber(glo::string(houseNumber, encoding)),
      street(street),
      city(city),
      postalCode(postalCode),
      maps(maps) {}

EuroAddressCriteria_t::EuroAddressCriteria_t(const std::wstring& houseNumber,
                                             std::uint32_t postalCode, unsigned int encoding,
                                             const MapSet_t& maps)
    : houseNumber(glo::string(houseNumber, encoding)), postalCode(postalCode), maps(maps) {}

// Goes 512 semicircles at right angles to the heading, to the right for side B and to the left
// otherwise. With a heading of 0, which is north, side B gives an angle of 90 degrees and so an
// offset of 0 north and 512 east.
scposn_type BesideStreet(const scposn_type& onStreet, std::int32_t heading, bool isSideB) {
    constexpr double cSemicirclesPerRadian = 683565275.5764323;
    constexpr double cDistance = 512;  // semicircles
    // 180 degrees are 2^31 semicircles, so 2^30 is the latitude of a pole.
    constexpr std::int64_t cPole = 1 << 30;
    const double angle =
        heading / cSemicirclesPerRadian + (isSideB ? 1 : -1) * std::numbers::pi / 2;
    const auto north = static_cast<std::int64_t>(std::cos(angle) * cDistance);
    const auto east = static_cast<std::int64_t>(std::sin(angle) * cDistance);
    // The sums are made in 64 bits and so can't overflow. Latitude stops at the pole, while a
    // longitude of 2147483647 moved 512 east becomes -2147483137.
    return {static_cast<std::int32_t>(std::clamp(onStreet.lat + north, -cPole, cPole)),
            static_cast<std::int32_t>(onStreet.lon + east)};  // wraps at the meridian
}

auto MapDirectory_t::FindAddresses(const AddressCriteria_t& criteria) const
    -> Found_t<Address_t, AddressSearch_t, AddressCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstAddress, &MapDirectory_t::FindNextAddress};
}

auto MapDirectory_t::FindAddresses(const std::wstring& houseNumber, const FoundStreet_t& street,
                                   const FoundCity_t& city) const
    -> Found_t<Address_t, AddressSearch_t, AddressCriteria_t> {
    // The street has already been chosen from the directory, so neither a postal code nor a list
    // of maps is given.
    return FindAddresses({houseNumber, street.number, city.baseNumber, unt::gcNone, mEncoding, {}});
}

auto MapDirectory_t::FindEuroAddresses(const EuroAddressCriteria_t& criteria) const
    -> Found_t<Address_t, AddressSearch_t, EuroAddressCriteria_t> {
    // Shares the next step with the other address search, since both leave their results in the
    // same kind of batch.
    return {*this, criteria, &MapDirectory_t::FindFirstEuroAddress,
            &MapDirectory_t::FindNextAddress};
}

auto MapDirectory_t::FindIntersections(const IntersectionCriteria_t& criteria) const
    -> Found_t<Crossing_t, IntersectionSearch_t, IntersectionCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstIntersection,
            &MapDirectory_t::FindNextIntersection};
}

bool MapDirectory_t::FindEuroPostalCodePosition(std::uint32_t number,
                                                EuroPostalCodePosition_t& found) const {
    RequireOpen(std::to_string(number));
    unt::MDB_mdr_upcode_fndr_type finder;
    if (!GetEuroPostalCodeInfo(number, finder)) {
        return false;
    }
    // The directory refers to maps by a number of its own, which has to be turned into the map's
    // id before the map can be opened or its product looked up.
    const std::uint32_t mapId = ConvertMapRNumToId(finder.map_rnum);
    found.map = OpenMdrMap(FamilyId(), mapId);
    found.postalCode = found.map.EuroPostalCode(finder.fndr_id, finder.sub_val, &found.position);
    // `found` already holds the map at this point, so after a false answer its contents mean
    // nothing to the caller.
    if (found.postalCode.empty()) {
        return false;
    }
    found.productId = FindMapInFamily(FamilyId(), mapId).productId;

    // The same number stands for a country in some directories and for a state in others, so the
    // list has to be chosen first or the name of an unrelated region would be found.
    const std::vector<FoundRegion_t>& regions =
        (FindersLieInCountries(mIndex) ? Countries() : States()).names;
    const auto region = std::ranges::find(regions, finder.spl_rnum, &FoundRegion_t::number);
    // A number of 0, or one that isn't in the list, leaves the name empty but doesn't make the
    // search fail.
    found.regionName = finder.spl_rnum != 0 && region != regions.end() ? region->name : L"";
    return true;
}

glo::AutoPtr<Address_t> MapDirectory_t::FindFirstAddress(AddressSearch_t& search,
                                                         const AddressCriteria_t& criteria) const {
    Begin(search, criteria.houseNumber);
    return TakeFirst(search, [&] {
        const std::vector maps(criteria.maps.begin(), criteria.maps.end());
        const unt::StreetMatches_t streets =
            MatchStreet(criteria.street, criteria.city, maps, MapCount());
        // The order matters: without a matching street the engine isn't asked, and houses are
        // moved only if its search succeeded. If any part is false, the range is empty.
        return !streets.empty() &&
               Succeeded(MDB_mdr_adr_srch(mIndex, streets, criteria.houseNumber,
                                          PlaceOf(criteria.city), criteria.postalCode,
                                          search.results)) &&
               ProcessAddressResults(search);
    });
}

glo::AutoPtr<Address_t> MapDirectory_t::FindFirstEuroAddress(
    AddressSearch_t& search, const EuroAddressCriteria_t& criteria) const {
    Begin(search, criteria.houseNumber);
    // No street is matched here, as the engine searches by house number and postal code alone.
    return TakeFirst(search, [&] {
        return Succeeded(MDB_mdr_pcode_fndr_adr_srch(mIndex, criteria.houseNumber,
                                                     criteria.postalCode, search.results)) &&
               ProcessAddressResults(search);
    });
}

void MapDirectory_t::FindNextAddress(glo::AutoPtr<Address_t>& item, AddressSearch_t& search) const {
    TakeNext(item, search);
}

// The search has just been in these maps, so they are still in the thread's cache.
bool MapDirectory_t::ProcessAddressResults(AddressSearch_t& search) const {
    Status_t status = Status_t::Ok;
    // Also removes the blank slots. A Failure drops that address and those after it without
    // opening their maps; another status that isn't Ok drops just the one address.
    std::erase_if(search.results, [&](Address_t& address) {
        if (status == Status_t::Failure || IsUnused(address)) {
            return true;
        }
        const auto move = [&](unt::MDB_work_area_type& tile) {
            return MoveToHouse(tile, address.ainfo);
        };
        status = PassingOverMaps(mIndex, WithMap(mIndex, address.map_rnum, move));
        return status != Status_t::Ok;
    });
    // `status` belongs to the last address tried, which may have been passed over. If the third of
    // three results is dropped, the other two still make the search good. A Failure is never
    // hidden in this way, even if earlier addresses were kept.
    const bool isGood = status != Status_t::Failure && !search.results.empty();
    return Succeeded(isGood ? Status_t::Ok : status);
}

glo::AutoPtr<Crossing_t> MapDirectory_t::FindFirstIntersection(
    IntersectionSearch_t& search, const IntersectionCriteria_t& criteria) const {
    constexpr std::size_t cCachedLinks = 6400;
    Begin(search, {});
    return TakeFirst(search, [&] {
        std::vector maps(criteria.maps.begin(), criteria.maps.end());
        const unt::StreetMatches_t first =
            MatchStreet(criteria.firstStreet, criteria.city, maps, MapCount());
        if (first.empty()) {
            return false;
        }
        // A crossing needs both streets in one map, so the second is looked for only where the
        // first was found. If the first is in maps 3 and 8, just those two are asked, and the
        // limit is 2.
        maps.clear();
        std::ranges::transform(first, std::back_inserter(maps),
                               &unt::MDB_mdr_strt_mtch_type::map_rnum);
        const unt::StreetMatches_t second =
            MatchStreet(criteria.secondStreet, criteria.city, maps, first.size());
        // Working space for the engine, which lasts for this one search.
        std::vector<unt::CachedLink_t> links(cCachedLinks);
        return Succeeded(MDB_mdr_intrsctn_srch(mIndex, first, second, PlaceOf(criteria.city),
                                               criteria.postalCode, search.results, false, links));
    });
}

void MapDirectory_t::FindNextIntersection(glo::AutoPtr<Crossing_t>& item,
                                          IntersectionSearch_t& search) const {
    TakeNext(item, search);
}

unt::StreetMatches_t MapDirectory_t::MatchStreet(std::uint32_t street, std::uint32_t city,
                                                 std::span<const std::uint32_t> maps,
                                                 std::size_t most) const {
    unt::StreetMatches_t matches;
    const Status_t status = Passed(MDB_mdr_get_street_mtch_list(
        mIndex, street, {.place = PlaceOf(city), .maps = maps}, most, matches));
    // Full means that there were more matches than `most`, and those that fitted are still used.
    // After any other status the list is given up, so that callers see no partial one.
    return status == Status_t::Ok || status == Status_t::Full ? matches : unt::StreetMatches_t();
}

}  // namespace mpl
