/*
 * Checks decoding and evaluation of timed restrictions together, by asking whether lists written
 * in hex are in force on one fixed day, at noon or without a time. A table pairs each list with
 * the status it must give; damaged lists follow, for which only one answer is ruled out.
 */
#include "UNT/road/restrictions/date_time_mods.h"

#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using enum Status_t;
using testing::FileOf;
using testing::Hex;

constexpr date_type gcWednesday{4, 15, 2026};  // day 105, in the third of April's five weeks

TEST(TimedRules, AreInForceAsTheirListsSay) {
    // Noon lies outside the events at 6:00 and 8:00, so 25 is not in force and 45, with the events
    // in reverse, is.
    const time_type six{6, 0}, eight{8, 0}, noon{12, 0};
    std::string twelveJanuaries;
    // None of the twelve has bit 7 of its second byte set, the mark of a list's last modifier, so
    // the bare twelve fail.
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
        // Pages of one and three bytes split values such as the three-byte dates, which must not
        // change the status.
        for (const unsigned page : {1, 3, 4096}) {
            const DtmQuery_t query{&gcWednesday, c.time, nullptr, &six, &eight};
            EXPECT_EQ(c.status, mdb_read_time_in_dtm_range(query, FileOf(Hex(c.list), page), 0))
                << c.what;
        }
    }
    // Full would mean a buffer too short for the list, which the reader has to deal with by
    // itself.
    ForEachDamaged(Hex("2502 0ea47e 100000 0faabbccdd 408d3e07891e"), [&](const std::string& list) {
        EXPECT_NE(Full, mdb_read_time_in_dtm_range({&gcWednesday, &noon}, FileOf(list), 0));
    });
}

}  // namespace
}  // namespace unt
