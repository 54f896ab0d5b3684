/*
 * Tests two kinds of rule that depend on the date: lists of times at which something is in force,
 * and the cost of a road by its popularity in a season. Both are read from small files that are
 * written here as hex digits, so each case shows its input beside the answer it expects. Each half
 * ends by reading damaged forms of its data.
 */
#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/route/rules/date_time_mods.h"
#include "UNT/route/rules/popularity.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using enum Status_t;
using testing::FileOf;
using testing::Hex;

constexpr date_type gcWednesday{4, 15, 2026};  // day 105, in the third of April's five weeks

TEST(TimedRules, AreInForceAsTheirListsSay) {
    const time_type six{6, 0}, eight{8, 0}, noon{12, 0};
    // None of these holds in April, so in the cases that start with them the thirteenth modifier
    // decides. An exception there does not put the list in force, though one that stands alone
    // does.
    std::string twelveJanuaries;
    for (int i = 0; i < 12; ++i) {
        twelveJanuaries += "000101";
    }
    const struct {
        const char* what;
        std::string list;
        const time_type* time;
        Status_t status;
    } cases[] = {
        {"always", "0080", &noon, Ok},
        {"14 to 16 April, the last without year", "2082 0ea47e 100000", &noon, Ok},
        {"day 105", "4080 6900", &noon, Ok},
        {"16th day from the end", "60a0 10", &noon, Ok},
        {"Wednesday of week 3", "8080 43", &noon, Ok},
        {"Thursday of week 3", "8080 53", &noon, NotFound},
        {"Wednesday of week 16", "a080 1004", &noon, Ok},
        {"months don't wrap", "0083 0b05", &noon, NotFound},
        {"months from the end", "00a3 0a08", &noon, Ok},
        {"those are not swapped", "00a3 080a", &noon, NotFound},
        {"20 March to 10 May, each apart", "2083 4301 a500", &noon, NotFound},
        {"Thursdays", "4081 04", &noon, NotFound},
        {"Thursdays, without a time", "4081 04", nullptr, Ok},
        {"hours don't wrap", "008c 16 0d", &noon, NotFound},
        {"between the events", "0084 25", &noon, NotFound},
        {"outside the events", "0084 45", &noon, Ok},
        {"except January", "0091 01", &noon, Ok},
        {"always, except April", "0000 0091 04", &noon, NotFound},
        {"April behind an extension", "0501 01 01aabbccdd 0081 04", &noon, Ok},
        {"April as the thirteenth", twelveJanuaries + "0081 04", &noon, Ok},
        {"an exception as the thirteenth", twelveJanuaries + "0091 01", &noon, NotFound},
        {"no such kind", "6081 00", &noon, Failure},
        {"no last modifier", twelveJanuaries, &noon, Failure},
    };
    for (const auto& c : cases) {
        // The answer must not depend on how the list is cut into pages, so each case also runs
        // with very small ones.
        for (const unsigned page : {1, 3, 4096}) {
            // The events are at 6:00 and 8:00, so noon lies outside them. The case without a time
            // is Ok for Thursdays although the date is a Wednesday.
            const DtmQuery_t query{&gcWednesday, c.time, nullptr, &six, &eight};
            EXPECT_EQ(c.status, mdb_read_time_in_dtm_range(query, FileOf(Hex(c.list), page), 0))
                << c.what;
        }
    }
    // A damaged list may give any status except Full.
    ForEachDamaged(Hex("2502 0ea47e 100000 0faabbccdd 408d3e07891e"), [&](const std::string& list) {
        EXPECT_NE(Full, mdb_read_time_in_dtm_range({&gcWednesday, &noon}, FileOf(list), 0));
    });
}

// Two seasons of set 1, and a record with the levels 0 and 5 for activity 1, and 10 and 2 for 4.
const std::string gcPopularity = Hex("0100 0c01021c 0100 0301091e 1050 132a");

// The two seasons of 6 bytes fill the first 12, and the popularity data follow straight after
// them.
MDB_nod_wa_type OpenPopularity(const std::string& file) {
    MDB_nod_wa_type nod;
    nod.nod_file = FileOf(file);
    nod.season_len = nod.popularity_ofs = 12;
    nod.season_rec_sz = 6;
    return nod;
}

// The defaults describe gcPopularity as it is; the last two parameters let a test shorten the
// records or change the top level.
Status_t CostOn(const std::string& file, date_type date, std::uint16_t activity,
                std::uint32_t& cost, std::uint32_t recordsLength = 4, std::uint32_t top = 10) {
    MDB_nod_wa_type nod = OpenPopularity(file);
    nod.popularity = {0x12, top, recordsLength, 8, 3, 4, 4};
    // Points to the parameter `date`, which lives until the call below has returned.
    const MDB_rte_cfg_type cfg{
        .depart_date = &date, .popularity_on = true, .popularity_activity = activity};
    return rte_get_popularity_metric_cost(&nod, 256, cfg, 1, cost);
}

TEST(Popularity, CostsByActivityAndSeason) {
    // The cost falls as the level rises: level 0 costs 640, 2 costs 456, 5 costs 296 and 10
    // nothing. 15 January and 1 December use the first season's level, 1 March and 30 September
    // the second's. 1 October is in neither season and costs as much as level 0, while activity 2,
    // which has no record, costs nothing.
    const struct {
        date_type date;
        std::uint16_t activity;
        std::uint32_t cost;
    } cases[] = {{{1, 15, 2026}, 1, 640}, {{3, 1, 2026}, 1, 296},  {{12, 1, 2026}, 4, 0},
                 {{9, 30, 2026}, 4, 456}, {{10, 1, 2026}, 4, 640}, {{1, 15, 2026}, 2, 0}};
    std::uint32_t cost = 0;
    for (const auto& c : cases) {
        EXPECT_EQ(Ok, CostOn(gcPopularity, c.date, c.activity, cost));
        EXPECT_EQ(c.cost, cost);
    }
    // The record takes 4 bytes, so a length of 3 cuts it off and is a failure.
    EXPECT_EQ(Failure, CostOn(gcPopularity, gcWednesday, 4, cost, 3));
    // A top level of 0 is no failure, and gives no cost.
    EXPECT_EQ(Ok, CostOn(gcPopularity, gcWednesday, 4, cost, 4, 0));
    EXPECT_EQ(0, cost);

    MDB_nod_wa_type nod = OpenPopularity(gcPopularity);
    std::uint32_t season = 0;
    // Seasons are counted from 0, so 1 March is in the second.
    EXPECT_EQ(
        Ok, Mdb::PopularityMetric::SeasonFetcher::GetSeasonFromDate(nod, {3, 1, 2026}, 1, season));
    EXPECT_EQ(1, season);
    // Asked directly, a date outside the seasons is a failure, whereas the cost above turns the
    // same date into 640.
    EXPECT_EQ(Failure, Mdb::PopularityMetric::SeasonFetcher::GetSeasonFromDate(nod, {10, 1, 2026},
                                                                               1, season));
    // The status is ignored, as damage may still leave a file that can be read; each call only has
    // to return.
    ForEachDamaged(gcPopularity,
                   [&](const std::string& file) { (void)CostOn(file, gcWednesday, 4, cost); });
}

}  // namespace
}  // namespace unt
