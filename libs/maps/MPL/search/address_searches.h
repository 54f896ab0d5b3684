#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "GEO/position.h"
#include "MPL/map/map.h"
#include "MPL/search/directory_search.h"
#include "UNT/index/address/product_search.h"

// The searches of a MapDirectory_t that go down into its maps. Streets, cities and postal codes are
// the numbers that searches by name have found; unt::gcNone stands for any city or code. A street
// that was found within a city must come with that city.
namespace mpl {

struct AddressCriteria_t {
    AddressCriteria_t(const std::wstring& houseNumber, std::uint32_t street, std::uint32_t city,
                      std::uint32_t postalCode, unsigned int encoding, const MapSet_t& maps);

    std::string houseNumber;  // in the index's encoding, and in the case that it was typed in
    std::uint32_t street, city, postalCode;
    MapSet_t maps;
};

// A number on the road that is nearest to a European postal code. The maps are not asked.
struct EuroAddressCriteria_t {
    EuroAddressCriteria_t(const std::wstring& houseNumber, std::uint32_t postalCode,
                          unsigned int encoding, const MapSet_t& maps);

    std::string houseNumber;
    std::uint32_t postalCode;
    MapSet_t maps;
};

struct IntersectionCriteria_t {
    std::uint32_t firstStreet = 0, secondStreet = 0;
    std::uint32_t city = unt::gcNone, postalCode = unt::gcNone;
    MapSet_t maps = {};
};

// The engine finds all results at once, best first.
template <typename Result>
struct BatchSearch_t : DirectorySearch_t {
    static constexpr std::size_t cMostResults = 50;

    bool IsAtEnd() const { return index >= results.size(); }
    const Result& Current() const { return results[index]; }
    void ClearIndex() { index = 0; }
    void Increment() { ++index; }

    std::vector<Result> results;
    std::size_t index = 0;
};
using AddressSearch_t = BatchSearch_t<unt::MDB_mdr_ainfo_type>;
using IntersectionSearch_t = BatchSearch_t<unt::MDB_mdr_iinfo_type>;

struct EuroPostalCodePosition_t {
    geo::Position_t position;
    std::wstring postalCode;
    std::wstring regionName;  // its state or country; empty when the index does not tell
    std::uint32_t productId = 0;
    Map_t map;
};

// About five metres to the side of a street whose heading counts clockwise from north. Side B is
// the right one.
scposn_type BesideStreet(const scposn_type& onStreet, std::int32_t heading, bool isSideB);

}  // namespace mpl
