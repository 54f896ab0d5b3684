#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "UNT/index/address/link_places.h"

// Finds a house number on a street of one tile.
namespace unt {

namespace Mdb {
class AddressLinkCache;
}

// What a match falls short in. RankOf() tells which of two is better.
namespace adr_key {
inline constexpr std::uint32_t gcDistance = 0xFFFFFF;  // from the wanted number to the range
inline constexpr std::uint32_t gcOtherVariant = 1u << 24;
inline constexpr std::uint32_t gcOtherLabel = 1u << 25;  // or no full label was asked for
inline constexpr std::uint32_t gcOtherFormat = 1u << 26;
inline constexpr std::uint32_t gcInexact = 1u << 27;
inline constexpr std::uint32_t gcNoPlace = 1u << 28;  // none was asked for
inline constexpr std::uint32_t gcNoPostalCode = 1u << 29;
inline constexpr std::uint32_t gcNoPoint = 1u << 30;  // it is no point address

inline constexpr std::uint32_t gcNoRange = 0x4FFFFFF;  // in place of the distance
inline constexpr std::uint32_t gcNoMatch = std::numeric_limits<std::int32_t>::max();
}  // namespace adr_key

struct AddressCacheControl_t {
    Mdb::AddressLinkCache* cache = nullptr;
    bool filled = false;  // once set, links are not offered to the cache
    bool one_pass = false;
};

struct MDB_dsrd_adr_type {
    std::string nmbr_txt;
    std::uint32_t lbl_id = gcNone;             // the street: all links that have this label's body
    std::vector<std::uint32_t> lnk_list = {};  // or else these, with the label's slot in bits 29-31
    bool full_lbl = false;                     // those that have all of the label are better
    std::vector<MDB_csc_type> csc_list = {};   // it must lie in one of them
    std::uint32_t pcode_idx = gcNone;
    const AddressCacheControl_t* cache_ctl = nullptr;
};

struct MDB_ainfo_type : SidePlace_t {
    std::int32_t number = -1;  // the nearest that the road has; -1 in an empty slot
    std::uint32_t lbl_id = gcNone;
    scposn_type posn{};  // on the road; for that of a point address ask mdb_extract_adr()
    std::int32_t rng_start = 0, rng_end = 0;
    std::uint32_t lnk_ndx = gcNone;
    std::uint32_t along = 0;  // from the node's first point; of a point address, its index
    std::uint16_t node_ndx = 0;
    std::uint8_t lbl_slot = 0;
    std::uint8_t rng_ndx = 0;  // 0 for the basic range, then the extended ones
    std::uint8_t side = 0;
    Parity_t scheme = Parity_t::NoNumbers;
    std::uint8_t nmbr_fmt = 0;
    std::uint32_t skey = adr_key::gcNoMatch;

    std::uint32_t pnt_lbl_id = gcNone;  // the suffix of a point address
    std::int32_t trail_number = 0;
    std::uint8_t trail_fmt = 0;

    bool IsEmpty() const { return number < 0; }
    bool IsExact() const { return (skey & adr_key::gcInexact) == 0; }
    bool IsPointAddress() const { return (skey & adr_key::gcNoPoint) == 0; }
};

// The lower, the better: by the key, but any exact number is better than one that is not, even if
// that is a point address.
inline std::uint64_t RankOf(const MDB_ainfo_type& match) {
    return (std::uint64_t{!match.IsExact()} << 32) | match.skey;
}

// The maps and cities in which a search that asks for a place or postal code has found something.
struct FoundPairs_t {
    static constexpr std::uint32_t cInexact = 1u << 31;  // in the map's id

    std::size_t capacity = 0;
    std::set<std::pair<std::uint32_t, std::uint32_t>> pairs = {};
};

// Fills `results`, best first. A first pass takes exact numbers, and a second the nearest ones,
// unless that street has an exact one in that city. A list of links gets only the first, unless the
// cache control asks for both. With `onlyFullLabel` other links of the label's body are left out.
//
// NotFound when the tile has no street index.
Status_t MDB_adr_srch(MDB_work_area_type& wa, const MDB_dsrd_adr_type& request,
                      std::span<MDB_ainfo_type> results, bool onlyFullLabel = false,
                      FoundPairs_t* foundPairs = nullptr);

// For the ranked results of all address searches: the last one falls off.
template <typename Result>
void InsertResult(std::span<Result> results, std::size_t slot, const Result& result) {
    std::shift_right(results.begin() + slot, results.end(), 1);
    results[slot] = result;
}

}  // namespace unt
