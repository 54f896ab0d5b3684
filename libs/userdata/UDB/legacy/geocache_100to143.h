/*
 * Holds old geocache fields as plain data until they are converted. An absent text is still
 * distinct from an empty one here, a difference that the conversion gives up.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "GEO/with_alt.h"
#include "UDB/geocaches/geocache_data.h"

namespace udb {

// Geocache data as the file versions 1.00 to 1.43 knew it. GeocacheData_t is made from it.
struct GeocacheData100to143_t {
    using Text_t = std::optional<std::wstring>;

    struct Log_t {
        Text_t date;
        Text_t type;
        std::vector<GeocacheData_t::Person_t> finders;
        std::vector<GeocacheData_t::Text_t> texts;
        // The altitudes don't survive the conversion.
        std::vector<geo::PositionWithAlt_t> positions;
        Text_t id;
    };

    struct TravelBug_t {
        Text_t name;
        std::wstring id;
        std::wstring referenceCode;
    };

    Text_t name;
    Text_t placedBy;
    std::vector<GeocacheData_t::Person_t> owners;
    Text_t type;
    Text_t container;
    // Both ratings are still text. The conversion parses them, and a missing one becomes the
    // unknown rating.
    Text_t difficulty;
    Text_t terrain;
    Text_t country;
    Text_t state;
    std::vector<GeocacheData_t::Description_t> shortDescriptions;
    std::vector<GeocacheData_t::Description_t> longDescriptions;
    Text_t hints;
    // Groups may be empty; the conversion joins them in order, and an empty one adds nothing.
    std::vector<std::vector<Log_t>> logGroups;
    std::vector<std::vector<TravelBug_t>> travelBugGroups;
    std::wstring cacheId;
    std::wstring available;
    std::wstring archived;
};

}  // namespace udb
