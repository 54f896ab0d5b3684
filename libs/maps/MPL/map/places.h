#pragma once

#include <cstdint>
#include <string>

#include "MPL/search/name_criteria.h"
#include "UNT/index/spell/tile_places.h"

// The searches of one Map_t by name, which need no index. Options are those of unt::lbl_option.
namespace mpl {

class Map_t;

// The cities of a map that have a point.

using MdbCityCriteria_t = NameCriteria_t;

struct FoundMdbCity_t {
    std::wstring Name(const Map_t& map, std::uint32_t options) const;
    std::wstring DisplayName(const Map_t& map) const;

    std::uint32_t number = 0;
};

struct MdbCitySearch_t : unt::MDB_city_sws_type {
    const std::string& Label() const { return name; }  // of the city that it stands on

    std::string typedName;
};

// The Japanese places of a map: prefectures, their cities, and the housing areas of those.

using MdbJpnPrefectureCriteria_t = NameCriteria_t;

struct MdbJpnChildCriteria_t : NameCriteria_t {
    MdbJpnChildCriteria_t(const std::wstring& text, unsigned int encoding, std::uint32_t parent,
                          SearchType_t type)
        : NameCriteria_t(text, encoding, type), parent(parent) {}

    std::uint32_t parent;
};
using MdbJpnCityCriteria_t = MdbJpnChildCriteria_t;
using MdbJpnHousingAreaCriteria_t = MdbJpnChildCriteria_t;

struct FoundMdbJpnPlace_t {
    std::wstring Name(const Map_t& map, std::uint32_t options) const;  // the options don't count
    std::wstring DisplayName(const Map_t& map) const;

    std::uint32_t number = 0;
    std::uint32_t displayLabel = unt::gcNone;
    std::uint32_t nameLabel = unt::gcNone;  // of the name that is typed to find it
};
using FoundMdbJpnPrefecture_t = FoundMdbJpnPlace_t;
using FoundMdbJpnCity_t = FoundMdbJpnPlace_t;
using FoundMdbJpnHousingArea_t = FoundMdbJpnPlace_t;

using MdbJpnPrefectureSearch_t = unt::MDB_prefecture_sws_type;
using MdbJpnCitySearch_t = unt::MDB_prefecture_city_sws_type;
using MdbJpnHousingAreaSearch_t = unt::MDB_housing_area_sws_type;

struct FoundMdbJpnAddress_t {
    friend bool operator==(const FoundMdbJpnAddress_t&, const FoundMdbJpnAddress_t&) = default;

    std::uint32_t prefecture = 0, city = 0, housingArea = 0;
};

// A 0 stands for every place of its level, and so for all below it too.
using MdbJpnAddressCriteria_t = FoundMdbJpnAddress_t;

}  // namespace mpl
