#pragma once

#include <array>
#include <cstdint>

#include "UNT/road/config/config.h"
#include "UNT/road/nod_work_area.h"

// How much a link is used for an activity at some time of the year. Its record has an entry for
// each activity, which names a set of seasons and holds a level for each of them.
namespace unt {

struct MDB_work_area_type;

namespace Mdb::PopularityMetric {

// Records number the activities among those that the map has. gcNoPopularityActivity beyond them.
std::uint16_t GetActivityTypeFromCondensedType(const MDB_nod_wa_type& nod, std::uint32_t condensed);
bool IsActivitySupportedInMap(const MDB_nod_wa_type& nod, std::uint16_t activity);

// `record` is its place among the records, from 1. The level is 0 for record 0, and when there is
// none for the activity or the date.
Status_t GetPopularityLevelFromRecordNumber(MDB_nod_wa_type& nod, std::uint32_t record,
                                            std::uint16_t activity, const date_type& date,
                                            std::uint32_t& level);
// For a link of an open tile.
Status_t GetPopularityLevelFromLinkId(MDB_work_area_type& wa, std::uint16_t activity,
                                      const date_type& date, std::uint32_t linkId,
                                      std::uint32_t& level);

// Both ends are included, and it may run over the end of the year.
struct Season_t {
    std::uint16_t set = 0;
    std::uint8_t start_month = 0, start_day = 0;
    std::uint8_t end_month = 0, end_day = 0;

    bool Contains(const date_type& date) const;
};

namespace SeasonFetcher {

Status_t ReadSeasonRecord(const MDB_nod_wa_type& nod, std::uint32_t index, Season_t& season);
Status_t GetSeasonCountFromSet(MDB_nod_wa_type& nod, std::uint16_t set, std::uint32_t& count);
// The first season of the set that contains the date, counted within the set. Failure when none
// does.
Status_t GetSeasonFromDate(MDB_nod_wa_type& nod, const date_type& date, std::uint16_t set,
                           std::uint32_t& index);

}  // namespace SeasonFetcher
}  // namespace Mdb::PopularityMetric

// What a link costs more, in 1/256, at some percentages of the map's top level. Straight lines join
// them.
inline constexpr std::array<std::uint32_t, 5> PopularityPercentageAnchors = {0, 25, 70, 85, 100};
inline constexpr std::array<std::uint32_t, 5> PopularityCostFactors = {640, 409, 204, 76, 0};

// What a link of `baseCost` costs more because few use it. 0 unless the configuration asks for it,
// has a date, and the map knows its activity.
Status_t rte_get_popularity_metric_cost(MDB_nod_wa_type* nod, std::uint32_t baseCost,
                                        const MDB_rte_cfg_type& cfg, std::uint32_t record,
                                        std::uint32_t& cost);

}  // namespace unt
