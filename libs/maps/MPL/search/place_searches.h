#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "MPL/search/directory_search.h"
#include "MPL/search/mdr_filter.h"
#include "MPL/search/name_criteria.h"
#include "UNT/index/spell/cities.h"
#include "UNT/index/spell/features.h"
#include "UNT/index/spell/postal_codes.h"
#include "UNT/index/spell/streets.h"

// The searches of a MapDirectory_t by name. Options are those of unt::lbl_option; a display name is
// the name as a list shows it.
namespace mpl {

// Where the results must lie. Names are in the index's encoding, and label ids are those that
// MapDirectory_t::GetContainerLabelIds() gives.
class CscFilterInfo_t : public unt::PlaceFilter_t {
public:
    using Type_t = unt::PlaceFilterKind_t;

    CscFilterInfo_t() = default;
    // CityById with the city's record number, or CountryById with the country's label id.
    CscFilterInfo_t(Type_t type, std::uint32_t number);
    CscFilterInfo_t(std::uint32_t stateLabelId, std::uint32_t countryLabelId);
    explicit CscFilterInfo_t(const std::string& country);
    CscFilterInfo_t(const std::string& country, const std::string& state);

    Type_t Type() const { return csc_fltr_type; }
    // `other` must be of the same type, which is not None.
    bool Equals(const CscFilterInfo_t& other) const;
};

// Cities. A filter that names a city does not narrow them.

class CityCriteria_t : public NameCriteria_t {
public:
    CityCriteria_t(const std::wstring& text, const CscFilterInfo_t& place, unsigned int encoding,
                   const MapSet_t& maps, SearchType_t type, bool onlyWithStreets)
        : NameCriteria_t(text, encoding, type),
          place(place),
          maps(maps),
          onlyWithStreets(onlyWithStreets) {}

    CscFilterInfo_t place;
    MapSet_t maps;
    bool onlyWithStreets;
};

struct FoundCity_t {
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t options) const;
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::uint32_t number = unt::gcNone;
    std::uint32_t baseNumber = unt::gcNone;  // the record of its main name, which has its streets
    bool isSuitableForAddressSearch = false;
};

struct CitySearch_t : unt::MDB_mdr_city_sws_type, DirectorySearch_t {
    void AcceptCriteria(const CityCriteria_t& criteria, const unt::MDB_srt_wa_tag_type& order);
    FoundCity_t ProduceResult(const MapDirectory_t& directory) const;
};

// Streets. Of the filter only a city counts, and within a city the maps don't.

class StreetCriteria_t : public NameCriteria_t {
public:
    StreetCriteria_t(const std::wstring& text, unsigned int encoding, const CscFilterInfo_t& place,
                     const MapSet_t& maps, SearchType_t type)
        : NameCriteria_t(text, encoding, type), place(place), maps(maps) {}
    StreetCriteria_t(const std::wstring& text, unsigned int encoding, const MapSet_t& maps,
                     SearchType_t type)
        : StreetCriteria_t(text, encoding, {}, maps, type) {}

    CscFilterInfo_t place;
    MapSet_t maps;
};

struct FoundStreet_t {
    // In an index with labels, the street's body without prefix and suffix.
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t options) const;
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::uint32_t number = unt::gcNone;  // in `list`, so an address search needs the same city
    unt::MDB_mdr_ustreet_type street;
    unt::StreetList_t list;
};

struct StreetSearch_t : unt::MDB_mdr_street_sws_type, DirectorySearch_t {
    void AcceptCriteria(const StreetCriteria_t& criteria, const unt::MDB_srt_wa_tag_type& order);
    FoundStreet_t ProduceResult(const MapDirectory_t& directory) const;
};

// The postal codes that roads carry.

class PostalCodeCriteria_t : public NameCriteria_t {
public:
    PostalCodeCriteria_t(const std::wstring& text, unsigned int encoding, const MapSet_t& maps,
                         SearchType_t type)
        : NameCriteria_t(text, encoding, type), maps(maps) {}

    MapSet_t maps;
};

struct FoundPostalCode_t {
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t /*options*/) const {
        return DisplayName(directory);
    }
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::uint32_t matchCount = 0;  // records of this code
    std::uint32_t number = unt::gcNone;
    unt::MDB_mdr_upcode_type code;
};

struct PostalCodeSearch_t : unt::MDB_mdr_pcode_sws_type, DirectorySearch_t {
    void AcceptCriteria(const PostalCodeCriteria_t& criteria,
                        const unt::MDB_srt_wa_tag_type& order);
    FoundPostalCode_t ProduceResult(const MapDirectory_t& /*directory*/) const {
        return {dup_cnt, rec_idx, pcode};
    }
};

// The "European" postal codes, each of which has a position of its own. The engine takes those of
// all maps.

using EuroPostalCodeCriteria_t = PostalCodeCriteria_t;

struct FoundEuroPostalCode_t {
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t /*options*/) const {
        return DisplayName(directory);
    }
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::uint32_t number = 0;
    std::uint32_t matchCount = unt::gcNone;  // codes that begin with the text
    unt::MDB_mdr_upcode_fndr_type finder;
};

struct EuroPostalCodeSearch_t : unt::MDB_mdr_pcode_fndr_sws_type, DirectorySearch_t {
    void AcceptCriteria(const EuroPostalCodeCriteria_t& criteria,
                        const unt::MDB_srt_wa_tag_type& order) {
        criteria.PutInto(*this, order);
    }
    FoundEuroPostalCode_t ProduceResult(const MapDirectory_t& /*directory*/) const {
        return {rec_idx, match_cnt, pcf};
    }
};

// Points of interest. An empty filter of types stands for all.

class FeatureCriteria_t : public NameCriteria_t {
public:
    FeatureCriteria_t(const std::wstring& text, unsigned int encoding, const MdrFilter_t& types,
                      const CscFilterInfo_t& place, const MapSet_t& maps, SearchType_t type)
        : NameCriteria_t(text, encoding, type), types(types), place(place), maps(maps) {}

    void MapSet(const MapSet_t& others) { maps = others; }

    MdrFilter_t types;
    CscFilterInfo_t place;
    MapSet_t maps;
};

struct FoundFeature_t {
    // Empty in an index without labels.
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t options) const;
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::uint32_t number = 0;
    std::uint8_t type = 0, subtype = 0;  // both 0 from a search without types
    unt::MDB_mdr_ufeat_type feature = {};
};

struct FeatureSearch_t : unt::MDB_mdr_feat_sws_type, DirectorySearch_t {
    void AcceptCriteria(const FeatureCriteria_t& criteria, const unt::MDB_srt_wa_tag_type& order);
    FoundFeature_t ProduceResult(const MapDirectory_t& directory) const;
};

}  // namespace mpl
