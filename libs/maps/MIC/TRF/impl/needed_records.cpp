/*
 * Gathers, country by country, the locations on kept maps and the roads, areas and further
 * locations that they lead to. Keep() stores a record when its id first appears, notes its labels
 * and queues its references, which FetchPending() follows until none is left. Records then point
 * straight at each other, which works because std::map and std::list do not move their elements.
 * The remaining areas of the kept countries are added at the end.
 */
#include "MIC/TRF/impl/needed_records.h"

#include <algorithm>
#include <tuple>

#include "MIC/TRF/error.h"

namespace trf {
namespace {

bool CountryLessThan(const Country_t& a, const Country_t& b) {
    const auto key = [](const Country_t& country) {
        return std::tuple(country.record.cntry_b3, country.record.cntry_b5,
                          country.record.cntry_b2);
    };
    return key(a) < key(b);
}

}  // namespace

// Gives each map of the source its place among the kept tiles: for tiles 5 and 9, source maps 5, 7
// and 9 become 0, gcNone and 1. The binary search needs ascending tiles.
NeededRecords_t::NeededRecords_t(const unt::TRF_wa_type& source, const mic::TileIds_t& tiles)
    : mSource(source), mReader(source), mPointInfos(tiles.size() + 1) {
    for (const MapRange_t& map : mReader.Maps()) {
        const auto kept = std::ranges::lower_bound(tiles, map.tile);
        mNewMaps.push_back(kept != tiles.end() && *kept == map.tile ? kept - tiles.begin()
                                                                    : unt::gcNone);
    }
}

void NeededRecords_t::GetAllNeededRecords(const std::function<void()>& step) {
    for (std::uint16_t i = 0; i < mSource.cntry_cnt; ++i) {
        mCountry = &mCountries.emplace_back(Country_t{ReadCountryRec(mSource, i)});
        for (std::uint32_t point = 0; point < mCountry->record.pnt_cnt; ++point) {
            LocationRecord_t read = mReader.ReadLocation(mCountry->record, point);
            if (NeedLocation(read)) {
                Keep(std::move(read));
                FetchPending();
            }
            step();
        }
        // Roads and areas are so far reached only through a location, so a country without
        // locations holds nothing else and no pointer leads to it.
        if (mCountry->points.empty()) {
            mCountries.pop_back();
        }
    }
    // Sorting a list relinks its nodes, so the pointers to countries in mPointInfos stay valid.
    mCountries.sort(CountryLessThan);
    KeepAllAreas();
}

bool NeededRecords_t::NeedLocation(const LocationRecord_t& point) const {
    return std::ranges::any_of(point.mapInfos, [this](const MapInfo_t& info) {
        return info.map < mNewMaps.size() && mNewMaps[info.map] != unt::gcNone;
    });
}

void NeededRecords_t::StripUnneededMapLocs(LocationRecord_t& point) const {
    for (MapInfo_t& info : point.mapInfos) {
        info.map = info.map < mNewMaps.size() ? mNewMaps[info.map] : unt::gcNone;
    }
    std::erase_if(point.mapInfos, [](const MapInfo_t& info) { return info.map == unt::gcNone; });
    if (point.mapInfos.empty()) {
        point.flags &= ~LocationRecord_t::cMapInfos;
    }
    const auto isOnFirstMap = [&](const MapInfo_t& info) {
        return info.map == point.mapInfos.front().map;
    };
    // For an empty list all_of() is true without calling the test, so front() is not touched and
    // the map counts as implied.
    if (std::ranges::all_of(point.mapInfos, isOnFirstMap)) {
        point.mapInfoWord.ImplyMap();
    }
}

void NeededRecords_t::AddLabels(const LabelList_t& list, bool isRoadMain) {
    for (const LabelLang_t& label : list.labels) {
        // A label that is already there keeps its form, so the order in which records are kept
        // matters.
        mLabels.try_emplace(label, Label_t{isRoadMain});
    }
}

void NeededRecords_t::AddRoadLabels(const RoadRecord_t& road) {
    AddLabels(road.mainLabels, true);
    for (const LabelList_t* list :
         {&road.secondLabels, &road.thirdLabels, &road.fourthLabels, &road.fifthLabels}) {
        AddLabels(*list);
    }
    if (road.HasTwoPartLabels()) {
        // AddLabels() has just entered these labels, so at() finds each of them.
        for (const LabelLang_t& key : road.mainLabels.labels) {
            Label_t& label = mLabels.at(key);
            Check(label.isRoadMain, L"Unrecognized road label type");  // a location had it first
            label.isTwoPart = true;
        }
    }
}

template <typename Record>
void NeededRecords_t::Push(Reference_t<Record>& reference) {
    if (reference.isSet) {
        mPending.push_back(&reference);
    }
}

// Last in, first out: the order decides where records lie in the new file.
void NeededRecords_t::FetchPending() {
    const auto& country = mCountry->record;
    const auto read = [&]<typename Record>(const Reference_t<Record>& reference) {
        if constexpr (std::is_same_v<Record, LocationRecord_t>) {
            return mReader.ReadLocation(country, reference.index);
        } else if constexpr (std::is_same_v<Record, RoadRecord_t>) {
            return mReader.ReadRoad(country, reference.index);
        } else {
            return mReader.ReadArea(country, reference.index);
        }
    };
    // The reference is taken off before its record is kept, because Keep() may push more. A
    // location pushes its area, road, positive and negative, so the negative neighbour and all
    // that it leads to come first. A record met again pushes nothing, which ends circles of
    // references.
    while (!mPending.empty()) {
        const Pending_t pending = mPending.back();
        mPending.pop_back();
        std::visit([&](auto* reference) { reference->record = Keep(read(*reference)); }, pending);
    }
}

// Of several records with one location id, the first counts.
const LocationRecord_t* NeededRecords_t::Keep(LocationRecord_t&& read) {
    const auto [entry, isNew] = mCountry->points.try_emplace(read.id, std::move(read));
    LocationRecord_t& point = entry->second;
    if (isNew) {
        AddLabels(point.labels);
        StripUnneededMapLocs(point);
        // Group 0 is for locations on no kept map; otherwise the lowest new map number plus 1
        // counts, so one on the maps 1 and 3 goes into group 2. StripUnneededMapLocs() must have
        // renumbered the maps before.
        std::size_t group = 0;
        if (!point.mapInfos.empty()) {
            group = std::ranges::min(point.mapInfos, {}, &MapInfo_t::map).map + 1;
        }
        mPointInfos[group].push_back({mCountry, &point});
        Push(point.area);
        Push(point.road);
        Push(point.positive);
        Push(point.negative);
    }
    return &point;
}

const RoadRecord_t* NeededRecords_t::Keep(RoadRecord_t&& read) {
    const auto [entry, isNew] = mCountry->roads.try_emplace(read.id, std::move(read));
    RoadRecord_t& road = entry->second;
    if (isNew) {
        AddRoadLabels(road);
        mCountry->roadInfos.push_back(&road);
        Push(road.positive);
        Push(road.negative);
        Push(road.location);
        Push(road.parent);
    }
    return &road;
}

const AreaRecord_t* NeededRecords_t::Keep(AreaRecord_t&& read) {
    const auto [entry, isNew] = mCountry->areas.try_emplace(read.id, std::move(read));
    AreaRecord_t& area = entry->second;
    if (isNew) {
        AddLabels(area.labels);
        mCountry->areaInfos.push_back(&area);
    }
    return &area;
}

// Areas name their parents by index, so none of a country may be missing. This comes last, since
// the first to have a label decides about its form.
void NeededRecords_t::KeepAllAreas() {
    // Keep() stores into mCountry, so it has to be set for each country. Areas push no references,
    // so nothing is left to fetch afterwards.
    for (Country_t& country : mCountries) {
        mCountry = &country;
        for (std::uint32_t i = 0; i < country.record.area_cnt; ++i) {
            Keep(mReader.ReadArea(country.record, i));
        }
    }
}

}  // namespace trf
