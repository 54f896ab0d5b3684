/*
 * Checks the extra cost and the season lookup on a tiny map with two seasons and one record. Each
 * call of CostOn() opens a work area of its own, so no cached season passes from one case to the
 * next. Damaged variants of the file are run at the end, where only getting through counts and the
 * status is dropped.
 */
#include "RTE/rules/popularity.h"

#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using enum Status_t;
using testing::FileOf;
using testing::Hex;

constexpr date_type gcWednesday{4, 15, 2026};

// Two seasons of set 1, and a record with the levels 0 and 5 for activity 1, and 10 and 2 for 4.
const std::string gcPopularity = Hex("0100 0c01021c 0100 0301091e 1050 132a");

MDB_nod_wa_type OpenPopularity(const std::string& file) {
    MDB_nod_wa_type nod;
    nod.nod_file = FileOf(file);
    // The two season records of 6 bytes come first, so the length of their table is also where the
    // popularity records start.
    nod.season_len = nod.popularity_ofs = 12;
    nod.season_rec_sz = 6;
    return nod;
}

Status_t CostOn(const std::string& file, date_type date, std::uint16_t activity,
                std::uint32_t& cost, std::uint32_t recordsLength = 4, std::uint32_t top = 10) {
    MDB_nod_wa_type nod = OpenPopularity(file);
    nod.popularity = {0x12, top, recordsLength, 8, 3, 4, 4};
    const MDB_rte_cfg_type cfg{
        .depart_date = &date, .popularity_on = true, .popularity_activity = activity};
    // The base cost equals the scale of the factors, so the cost that comes back is the factor
    // itself.
    return rte_get_popularity_metric_cost(&nod, 256, cfg, 1, cost);
}

TEST(Popularity, CostsByActivityAndSeason) {
    const struct {
        date_type date;
        std::uint16_t activity;
        std::uint32_t cost;
    } cases[] = {{{1, 15, 2026}, 1, 640}, {{3, 1, 2026}, 1, 296},  {{12, 1, 2026}, 4, 0},
                 {{9, 30, 2026}, 4, 456}, {{10, 1, 2026}, 4, 640}, {{1, 15, 2026}, 2, 0}};
    // For activity 1, level 5 of 10 is 50 percent and costs 296. For activity 4, level 2 costs 456
    // and level 10 nothing. October 1 is in neither season and costs the full 640, while activity
    // 2 is not in the map and costs 0.
    std::uint32_t cost = 0;
    for (const auto& c : cases) {
        EXPECT_EQ(Ok, CostOn(gcPopularity, c.date, c.activity, cost));
        EXPECT_EQ(c.cost, cost);
    }
    // With only three bytes of records, the levels of the second entry lie behind the end.
    EXPECT_EQ(Failure, CostOn(gcPopularity, gcWednesday, 4, cost, 3));
    EXPECT_EQ(Ok, CostOn(gcPopularity, gcWednesday, 4, cost, 4, 0));
    EXPECT_EQ(0, cost);

    MDB_nod_wa_type nod = OpenPopularity(gcPopularity);
    std::uint32_t season = 0;
    EXPECT_EQ(
        Ok, Mdb::PopularityMetric::SeasonFetcher::GetSeasonFromDate(nod, {3, 1, 2026}, 1, season));
    EXPECT_EQ(1, season);
    EXPECT_EQ(Failure, Mdb::PopularityMetric::SeasonFetcher::GetSeasonFromDate(nod, {10, 1, 2026},
                                                                               1, season));
    ForEachDamaged(gcPopularity,
                   [&](const std::string& file) { (void)CostOn(file, gcWednesday, 4, cost); });
}

}  // namespace
}  // namespace unt
