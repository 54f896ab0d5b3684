#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <variant>
#include <vector>

#include "MIC/TRF/impl/records.h"

namespace trf {

// The names of all kept records, each once.
struct Label_t {
    bool isRoadMain = false;  // where roads have options, stored as two texts
    bool isTwoPart = false;   // of which the second is empty without this
    std::uint32_t newOffset = 0;
};
using LabelSet_t = std::map<LabelLang_t, Label_t>;

// The kept records of a country, by location id.
struct Country_t {
    unt::trf_cntry_tbl_rec_type record;
    std::map<std::uint16_t, LocationRecord_t> points{};
    std::map<std::uint16_t, RoadRecord_t> roads{};
    std::map<std::uint16_t, AreaRecord_t> areas{};
    // In the order in which they were found, which is that of the information table.
    std::vector<RoadRecord_t*> roadInfos{};
    std::vector<AreaRecord_t*> areaInfos{};
};

// Finds the records that a file for some tiles needs, and holds them.
class NeededRecords_t {
public:
    // A location together with its country.
    struct PointInfo_t {
        Country_t* country;
        LocationRecord_t* point;
    };

    // The tiles are ascending, and all known to the source.
    NeededRecords_t(const unt::TRF_wa_type& source, const mic::TileIds_t& tiles);

    // Calls `step` after each location of the source.
    void GetAllNeededRecords(const std::function<void()>& step);

    // In the order of their keys.
    std::list<Country_t>& Countries() { return mCountries; }
    LabelSet_t& Labels() { return mLabels; }
    // The locations of each map; in front those that lie on none of the kept maps, but are referred
    // to.
    const std::vector<std::vector<PointInfo_t>>& PointInfos() const { return mPointInfos; }

private:
    // A reference whose record is still to be fetched.
    using Pending_t = std::variant<Reference_t<LocationRecord_t>*, Reference_t<RoadRecord_t>*,
                                   Reference_t<AreaRecord_t>*>;

    bool NeedLocation(const LocationRecord_t& point) const;
    void StripUnneededMapLocs(LocationRecord_t& point) const;
    void AddLabels(const LabelList_t& list, bool isRoadMain = false);
    void AddRoadLabels(const RoadRecord_t& road);
    template <typename Record>
    void Push(Reference_t<Record>& reference);
    void FetchPending();

    const LocationRecord_t* Keep(LocationRecord_t&& read);
    const RoadRecord_t* Keep(RoadRecord_t&& read);
    const AreaRecord_t* Keep(AreaRecord_t&& read);
    void KeepAllAreas();

    const unt::TRF_wa_type& mSource;
    RecordReader_t mReader;
    std::vector<std::uint32_t> mNewMaps;  // of each map of the source; gcNone for those not kept
    std::list<Country_t> mCountries;
    Country_t* mCountry = nullptr;  // the one being gone through
    LabelSet_t mLabels;
    std::vector<std::vector<PointInfo_t>> mPointInfos;
    std::vector<Pending_t> mPending;
};

}  // namespace trf
