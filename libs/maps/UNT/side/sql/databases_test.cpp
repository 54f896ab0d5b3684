/*
 * Runs the lookups for trails, tolls and driven routes against small SQLite databases. The fixture
 * writes each one from SQL statements and adds it to a host under a class number, by which the
 * code under test finds it; a work area is then opened on the host and used for the searches. Some
 * tests put views in the place of tables to make a query endless or costly, and expect a Failure
 * or a cancellation instead of a hang. Others repeat the calls on damaged copies of a database,
 * where no particular result is expected.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "GLO/exception.h"
#include "UNT/road/config/config.h"
#include "UNT/side/sql/db_lookup.h"
#include "UNT/side/sql/named_trails.h"
#include "UNT/side/sql/preferred_links.h"
#include "UNT/side/sql/query.h"
#include "UNT/side/sql/testing.h"
#include "UNT/side/sql/toll_fees.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using enum Status_t;
using Ids_t = std::vector<std::uint32_t>;

class Databases : public testing::DatabaseFolder_t {
protected:
    // The bounds of all three trails default to 0 to 1000, so they all meet cBox, and only the
    // segments tell them apart: trail 7 has its segment at 5000, outside of it. The segments share
    // one link, 1 2 3 4. The name of trail 7 is 147 letters and one character of four bytes, 151
    // bytes in all.
    void AddTrails() {
        Add(13, {"CREATE TABLE trails(id, name, description, difficult, color, icon, min_lat "
                 "DEFAULT 0, min_lon DEFAULT 0, max_lat DEFAULT 1000, max_lon DEFAULT 1000)",
                 "INSERT INTO trails(id, name, icon) VALUES(5, 'Ridge', x'010203'), (6, 'Creek', "
                 "NULL), (7, '" +
                     std::string(147, 'a') + "\xF0\x9F\x8C\xB2', NULL)",
                 "CREATE TABLE trail_segs(trail_id, org_pnt_lat, org_pnt_lon, map_id DEFAULT 1, "
                 "link_id DEFAULT 2, org_node_id DEFAULT 3, dst_node_id DEFAULT 4, dst_pnt_lat, "
                 "dst_pnt_lon)",
                 "INSERT INTO trail_segs(trail_id, org_pnt_lat, org_pnt_lon) VALUES(5, 900, 900), "
                 "(6, 110, 120), (7, 5000, 5000)"});
    }

    // `keyColumns` decides which kind of link the table can hold, ssids or nodes. The trigger
    // enters each new segment into the R-tree as a box without extent. Its UPDATE has no WHERE, so
    // it sets the times of all segments to the same values, and the moment at which a test runs
    // has no influence.
    SQL_dbhndl_struct* AddRoutes(const std::string& keyColumns) {
        return Add(6, {"CREATE TABLE route(_id INTEGER PRIMARY KEY, start_tod, end_tod, start_lat, "
                       "start_lon, end_lat, end_lon, day_of_week, last_time, driven_count INTEGER)",
                       "CREATE TABLE route_segment(_id INTEGER PRIMARY KEY, route_id, "
                       "traveled_tod, traveled_time, travel_count INTEGER, posn_lat, posn_lon, " +
                           keyColumns + ")",
                       "CREATE VIRTUAL TABLE route_segment_rtree USING rtree(_id, lat_min, "
                       "lat_max, lon_min, lon_max)",
                       "CREATE TRIGGER t AFTER INSERT ON route_segment BEGIN INSERT INTO "
                       "route_segment_rtree VALUES(new._id, new.posn_lat, new.posn_lat, "
                       "new.posn_lon, new.posn_lon); UPDATE route_segment SET traveled_tod = "
                       "27000, traveled_time = 1; END"})
            ->DatabaseHandle();
    }

    // Of the one that was added first.
    void ForEachDamagedDatabase(const std::function<void(FolderHost_t&)>& use) {
        // Each damaged copy goes into the same file and gets a host that knows no other database.
        // That host ends with the call, before the next copy is written. It is opened for writing
        // because driven routes are also recorded in it.
        const auto open = [&](const std::string& bytes) {
            Put(L"damaged", bytes);
            FolderHost_t host{FolderHost_t::Files_t()};
            host.AddDatabase(Narrow(mFolder) + "damaged", sql_mode::gcReadWrite);
            use(host);
        };
        ForEachDamaged(Content(L"db1"), open, {.cuts = 20, .mutations = 300, .places = {}});
    }

    // The order is north, east, south, west.
    static constexpr MDB_bbox_type cBox{1000, 1000, 0, 0};
};

TEST_F(Databases, RegistryNumbersFilesAndLendsThem) {
    // The first file takes number 1 and is then removed. Its number is not given out again, so the
    // list below starts with 2.
    const auto first = Add(12, {});
    Add(13, {});
    Put(L"junk", std::string(2000, 'x'));
    Put(L"JUNK");
    mHost.SqlFiles().RemoveFile(first);
    // A file that is no database can still be added, but has class 0.
    EXPECT_EQ(0u, mHost.AddDatabase(Narrow(mFolder) + "junk")->DatabaseClass());
    // The two names differ only in case, and the list below has one number for both of them.
    mHost.AddDatabase(Narrow(mFolder) + "JUNK");
    Ids_t indexes;
    // The index is both input and result: 0 asks for the first number, and each call moves it on
    // to the next.
    for (std::uint32_t index = 0; SQL_get_next_db_idx(mHost, index);) {
        indexes.push_back(index);
    }
    EXPECT_EQ((Ids_t{2, 3}), indexes);
    // Filled with letters and without a terminator, so the comparison with "Ours" holds only if
    // the call wrote one. The path does not fit into six bytes, and is refused.
    std::array<char, 6> text{'x', 'x', 'x', 'x', 'x', 'x'};
    EXPECT_FALSE(SQL_get_db_file_path_utf8(mHost, 2, text));
    EXPECT_TRUE(SQL_get_db_copyright_utf8(mHost, 2, text));
    EXPECT_STREQ("Ours", text.data());
    // The pointer outlives the removal, but the file can no longer be opened, nor be added to
    // another collection.
    EXPECT_THROW(first->Open(0), glo::Exception_t);
    EXPECT_THROW(mdb::SqlFileCollection_t(6).add_file(first), glo::Exception_t);
    EXPECT_THROW(mHost.AddDatabase(Narrow(mFolder) + "missing"), glo::Exception_t);
}

TEST_F(Databases, Trails) {
    MDB_named_trail_wa_type wa;
    EXPECT_EQ(NotFound, MDB_init_named_trail(wa, mHost));
    AddTrails();
    // An empty database of the same class between two full ones. It still takes a place in the
    // numbering, so trails of the third database carry a 2 in the top byte of their id, and
    // 0x1000005 further down is looked for in the empty one.
    Add(13, {});
    AddTrails();
    ASSERT_EQ(Ok, MDB_init_named_trail(wa, mHost));
    Ids_t ids(3);
    std::size_t count = 0;
    EXPECT_EQ(Ok, MDB_find_named_trail_ids(wa, cBox, {100, 100}, ids, count));
    // The nearest come first: trail 6 starts at 110, 120 and trail 5 at 900, 900, seen from 100,
    // 100. The fourth match, trail 5 of the other database, no longer fits into the three places,
    // and the status is still Ok.
    EXPECT_EQ((Ids_t{6, 0x2000006, 5}), ids);
    EXPECT_EQ(Ok, MDB_find_trails_by_name(wa, "rid%", ids, count));
    EXPECT_EQ((Ids_t{5, 0x2000005}), Ids_t(ids.begin(), ids.begin() + count));
    // Without any room for ids the call still counts: three segments in each of two databases make
    // 6.
    EXPECT_EQ(Ok, MDB_find_trails_by_link(wa, 1, 2, 3, 4, {}, count));
    EXPECT_EQ(6u, count);
    std::array<MDB_trail_adj_type, 2> links;
    EXPECT_EQ(Ok, MDB_find_trail_adjs(wa, cBox, 6, links, count));
    EXPECT_EQ(std::pair(1ul, 4u), std::pair(count, links[0].dst_node_id));

    MDB_trail_type trail;
    EXPECT_EQ(Ok, MDB_get_trail_info(wa, 7, trail));
    // The length is that of the whole name, 151, but the text stops at 147: the last character
    // would not fit as a whole, and is not cut in half.
    EXPECT_EQ(std::pair(151u, std::string(147, 'a')),
              std::pair(trail.name_len, std::string(trail.name.data())));
    // An id without a trail is no error, while an id whose top byte names no database is a
    // Failure.
    EXPECT_EQ(Ok, MDB_get_trail_info(wa, 8, trail));
    EXPECT_EQ(Failure, MDB_get_trail_info(wa, 0xFF000005, trail));
    std::array<std::uint8_t, 3> icon{};
    std::uint32_t size = 0;
    // Two bytes of room for an icon of three give Full; the call has to be repeated with a larger
    // span.
    EXPECT_EQ(Full, MDB_get_trail_icon(wa, 5, std::span(icon).first(2), size));
    EXPECT_EQ(Ok, MDB_get_trail_icon(wa, 5, icon, size));
    EXPECT_EQ(3, icon[2]);
    EXPECT_EQ(Failure, MDB_get_trail_icon(wa, 0x1000005, icon, size));
    for (const MDB_bbox_type& box : {cBox, gcWorldBox}) {
        int visits = 0;
        EXPECT_EQ(Ok, MDB_iterate_trail_segs(
                          wa, 7, [&](const auto&) { return ++visits > 0; }, box));
        EXPECT_EQ(1, visits);
    }
    EXPECT_EQ(Ok, MDB_close_named_trail(wa));
}

// Views may stand in the place of tables.
TEST_F(Databases, AQueryWithoutEndIsDamage) {
    // Counts from 1 up to the limit. In SQLite a negative limit means none, so "-1" gives rows
    // without end.
    const auto numbers = [](const std::string& count) {
        return " AS WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n LIMIT " +
               count + ") SELECT ";
    };
    MDB_named_trail_wa_type wa;
    const auto open = [&](const std::string& count, const std::string& condition) {
        mHost.SqlFiles().RemoveAllFiles();
        Add(13, {"CREATE VIEW trails" + numbers(count) +
                     "id, 'Ridge' name, 0 min_lat, 0 min_lon, 9 max_lat, 9 max_lon FROM n WHERE " +
                     condition,
                 "CREATE VIEW trail_segs" + numbers("50000") +
                     "id trail_id, 1 org_pnt_lat, 1 org_pnt_lon FROM n"});
        // Opening succeeds even with an endless view, so it is the searches that have to notice.
        EXPECT_EQ(Ok, MDB_init_named_trail(wa, mHost));
    };
    Ids_t ids(1'000'000);
    std::size_t count = 0;
    const auto find = [&] { return MDB_find_trails_by_name(wa, "ridge", ids, count); };

    // The condition is never met, so the query would search forever inside its first step.
    // Counting the rows that come out would not stop it.
    open("-1", "id < 0");
    EXPECT_EQ(Failure, find()) << "it never has a row";
    {
        int questions = 0;
        // Applies while the object lives, so the searches after this block are not cancelled. The
        // count of 3 shows that nobody is asked again after the answer was yes.
        const SqlCancel_t cancel([&] { return ++questions == 3; });
        EXPECT_EQ(Cancelled, find());
        EXPECT_EQ(3, questions);
    }
    open("-1", "1");
    EXPECT_EQ(Failure, find()) << "there is always another row";
    open("20000", "1");
    for (int i = 0; i < 5; ++i) {  // together, they take more steps than one may
        EXPECT_EQ(Ok, find());
        EXPECT_EQ(20'000u, count);
    }
    // 20,000 trails with 50,000 segments each make 1,000,000,000 pairs, although neither view is
    // too long by itself.
    EXPECT_EQ(Failure, MDB_find_named_trail_ids(wa, cBox, {}, ids, count))
        << "all segments are looked at for each trail";
}

TEST_F(Databases, ViewsThatMultiplyEachOtherAreDamage) {
    // Each view uses the id of the one before twice. Written out in full, v40 would need v0's id
    // 2^40 times, about 10^12. As v0 has no rows, the effort lies in preparing the statement, not
    // in running it.
    std::vector<std::string> statements = {"CREATE TABLE v0 (id)"};
    for (int i = 1; i <= 40; ++i) {
        statements.push_back("CREATE VIEW v" + std::to_string(i) +
                             " AS SELECT id + id AS id FROM v" + std::to_string(i - 1));
    }
    statements.push_back("CREATE VIEW trails AS SELECT id, 'Ridge' name FROM v40");
    Add(13, statements);
    MDB_named_trail_wa_type wa;
    ASSERT_EQ(Ok, MDB_init_named_trail(wa, mHost));
    Ids_t ids(1);
    std::size_t count = 0;
    EXPECT_EQ(Failure, MDB_find_trails_by_name(wa, "ridge", ids, count));
}

// One call may take years, and nobody is asked meanwhile.
TEST_F(Databases, SlowFunctionsInViewsAreDamage) {
    // The name has only five letters, so the pattern calls would be quick here; they fail because
    // of what is called, not because of the time it takes. The form of the call matters too:
    // trim() with one argument is accepted, with two it is not.
    const struct {
        const char* call;
        Status_t status;
    } cases[] = {{"length(trim(name))", Ok},
                 {"printf('%.900000000d', 1)", Failure},
                 {"name LIKE '%a%a%a%b'", Failure},
                 {"like('%a!%b', name, '!')", Failure},
                 {"name NOT GLOB '*a*a*a*b'", Failure},
                 {"trim(name, 'ab')", Failure}};
    for (const auto& c : cases) {
        mHost.SqlFiles().RemoveAllFiles();
        Add(13, {"CREATE VIEW trails AS SELECT 1 id, name FROM (SELECT 'Ridge' name) WHERE " +
                 std::string(c.call)});
        MDB_named_trail_wa_type wa;
        ASSERT_EQ(Ok, MDB_init_named_trail(wa, mHost));
        Ids_t ids(1);
        std::size_t count = 0;
        EXPECT_EQ(c.status, MDB_find_trails_by_name(wa, "ridge", ids, count)) << c.call;
    }
}

TEST_F(Databases, CountingTheRowsOfATableCanBeCancelled) {
    // The view has a single row, whose id is the number of rows, 20000. SQLite can count a whole
    // table in one instruction, so a check between instructions would come too late to cancel it.
    Add(13, {"CREATE TABLE rows AS WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM "
             "n LIMIT 20000) SELECT id FROM n",
             "CREATE VIEW trails AS SELECT count(*) id, 'Ridge' name FROM rows"});
    MDB_named_trail_wa_type wa;
    ASSERT_EQ(Ok, MDB_init_named_trail(wa, mHost));
    Ids_t ids(1);
    std::size_t count = 0;
    const auto find = [&] { return MDB_find_trails_by_name(wa, "ridge", ids, count); };
    EXPECT_EQ(Ok, find());
    EXPECT_EQ(Ids_t{20'000}, ids);
    const SqlCancel_t cancel([] { return true; });
    EXPECT_EQ(Cancelled, find());
}

TEST_F(Databases, TrailsSurviveDamage) {
    AddTrails();
    ForEachDamagedDatabase([](FolderHost_t& host) {
        MDB_named_trail_wa_type wa;
        // Filled with 7, the id of a real trail, so the last call has something to look up even if
        // the search before it found nothing.
        Ids_t ids(3, 7);
        std::size_t count = 0;
        MDB_trail_type trail;
        // Statuses are ignored and the calls go on after a failure, so the later ones also meet a
        // work area that was not opened properly.
        std::ignore = MDB_init_named_trail(wa, host);
        std::ignore = MDB_find_named_trail_ids(wa, cBox, {}, ids, count);
        std::ignore = MDB_get_trail_info(wa, ids[2], trail);
    });
}

TEST_F(Databases, TollsSurviveDamage) {
    AddTolls("2020-2-1 0:0:0", "(1, 100, 0, 1440)");
    ForEachDamagedDatabase([](FolderHost_t& host) {
        const time_type time{8, 0, 0};
        MDB_rte_cfg_type request;
        request.depart_date = &cFriday;
        request.depart_time = &time;
        std::int32_t fee = 0;
        std::int16_t currency = 0;
        std::ignore = MDB_dtf_get_fee(host, request, 1, {1, 1}, fee, currency);
    });
}

TEST_F(Databases, DrivenRoutesSurviveDamage) {
    SQL_dbhndl_struct* db = AddRoutes("low_ssid, high_ssid_dir");
    // Used twice: to fill the sound database, and to write into each damaged copy of it.
    const auto drive = [](SQL_dbhndl_struct* in) {
        const std::uint32_t route = MDB_add_preferred_route(in, {}, {}, cFriday, {8, 0, 0}, 10);
        for (const std::uint32_t low : {1, 2, 3}) {
            std::ignore = MDB_add_preferred_ssid_segment(in, {low, 0}, {5, 5}, route);
        }
    };
    drive(db);
    ForEachDamagedDatabase([&](FolderHost_t& host) {
        MDB_pref_link_wa_type wa;
        // Room for two links where three were driven, so the search also has to choose.
        std::array<MDB_preferred_ssid_link_type, 2> links;
        const scposn_type origin{};
        std::ignore = MDB_init_preferred_link_wa(wa, host, nullptr, false, true);
        wa.filter = {.box = cBox, .origin = &origin, .end_tod = 29400, .day_of_week = 6};
        wa.first_cache.links = std::span<MDB_preferred_ssid_link_type>(links);
        std::ignore = MDB_count_preferred_links(wa.hndl, wa.filter, wa.stats, wa);
        std::ignore = MDB_find_preferred_ssid_links(wa.hndl, wa.filter, wa.first_cache, wa);
        // Spares the wait for the disk at each write, which would add up over the many copies.
        std::ignore = Query_t(wa.hndl, "PRAGMA synchronous = OFF").Run();
        drive(wa.hndl);
    });
}

TEST_F(Databases, TheNewestTollFeeCounts) {
    // The date decides, not the order of adding: the database of October is added second, and its
    // 200 counts for toll 1, not the 100 of February.
    AddTolls("2020-2-1 0:0:0", "(1, 100, 510, 511), (2, 50, 0, 1440)");
    AddTolls("2020-10-1 0:0:0", "(1, 200, 510, 511)");
    AddTolls("2020-3-1 0:0:0", "(9, 300, 0, 1440)");
    const struct {
        int toll;
        time_type time;
        Status_t status;
        // The times of a fee are minutes of the day, and the end is excluded: 8:30:15 is in minute
        // 510 and costs 200, while 8:31:00 is minute 511 and finds nothing. For toll 2 the 50 in
        // the older database is not used.
        int fee, currency;
    } cases[] = {{1, {8, 30, 15}, Ok, 200, 978},
                 {1, {8, 31, 0}, NotFound, -1, 0},
                 {2, {8, 0, 0}, NotFound, -1, 0},
                 {2, {12, 0, 30}, NotFound, 7, 7}};
    for (const auto& c : cases) {
        MDB_rte_cfg_type request;
        std::int32_t fee = 7;
        std::int16_t currency = 7;
        // Without a date and a time the call fails and leaves the results alone; the 7s that are
        // still there in the last case show this.
        EXPECT_EQ(Failure, MDB_dtf_get_fee(mHost, request, c.toll, {1, 1}, fee, currency));
        request.depart_date = &cFriday;
        request.depart_time = &c.time;
        EXPECT_EQ(c.status, MDB_dtf_get_fee(mHost, request, c.toll, {1, 1}, fee, currency));
        EXPECT_EQ(std::pair(c.fee, c.currency), std::pair(fee, +currency));
    }
}

TEST_F(Databases, TripsAreRecordedAndTheNearestLinksKept) {
    SQL_dbhndl_struct* db = AddRoutes("low_ssid, high_ssid_dir");
    // Trips at similar times become one route with averaged times. 8:00 and 8:20 average to 8:10,
    // which is 29400, and with ten minutes of driving the end is 30000. 8:41 is 31 minutes away
    // from that average, and starts route 2.
    for (const auto& [minute, id] : {std::pair{0, 1u}, {20, 1u}, {41, 2u}}) {
        EXPECT_EQ(id, MDB_add_preferred_route(db, {1, 2}, {3, 4}, cFriday,
                                              {8, static_cast<std::uint8_t>(minute), 0}, 10));
    }
    EXPECT_TRUE(
        Query_t(
            db,
            "SELECT 1 FROM route WHERE start_tod = 29400 AND end_tod = 30000 AND driven_count = 2")
            .Next());
    // Three different links, since the top bit makes 0x80000005 another link than 5. Link 6 is
    // driven three times on two routes, which gives the counts 3, 2, 3 below.
    for (const auto& [high, lat, route] :
         {std::tuple{5u, 900, 1}, {6, 300, 1}, {0x80000005, 200, 1}, {6, 300, 1}, {6, 300, 2}}) {
        EXPECT_EQ(Ok, MDB_add_preferred_ssid_segment(db, {1, high}, {lat, 0}, route));
    }
    // This table has the columns for ssids, so a node link cannot be stored.
    EXPECT_EQ(Failure, MDB_add_preferred_node_link_segment(db, 1, 2, 3, 4, {}, 1));

    MDB_pref_link_wa_type wa;
    // The last two arguments select the kind of link: false, true for ssids here, and true, false
    // for nodes in the test below. With neither, there is nothing to open.
    EXPECT_EQ(Failure, MDB_init_preferred_link_wa(wa, mHost, nullptr, false, false));
    ASSERT_EQ(Ok, MDB_init_preferred_link_wa(wa, mHost, nullptr, false, true));
    const scposn_type origin{100, 0};
    wa.filter = {
        .box = cBox, .origin = &origin, .start_tod = 28800, .end_tod = 29400, .day_of_week = 6};
    EXPECT_EQ(Ok, MDB_count_preferred_links(db, wa.filter, wa.stats, wa));
    EXPECT_EQ((Ids_t{3, 2, 3}),
              (Ids_t{wa.stats.link_cnt, wa.stats.max_route_cnt, wa.stats.max_travel_cnt}));
    // The links nearest to latitude 100 are kept, and the covered box tells how far they are
    // complete. Without room it ends at the origin, 100. With two places the links at 200 and 300
    // fit, but not the one at 900, so it ends at 300. With three nothing is left out, and it is
    // the whole box up to 1000.
    for (const auto& [room, north] : {std::pair{0u, 100}, {2u, 300}, {3u, 1000}}) {
        std::vector<MDB_preferred_ssid_link_type> links(room);
        wa.first_cache.links = std::span(links);
        EXPECT_EQ(Ok, MDB_find_preferred_ssid_links(db, wa.filter, wa.first_cache, wa));
        EXPECT_EQ(std::pair(room, north),
                  std::pair(wa.first_cache.cnt, wa.first_cache.cvrd_box.north));
        // The cache refers to this vector, so sorting it puts the cache itself in order for the
        // lookup that follows.
        std::ranges::sort(
            links, [](auto& a, auto& b) { return mdb_compare_preferred_ssid_links(a, b) < 0; });
        MDB_preferred_ssid_link_type link{1, 6};
        EXPECT_EQ(room > 0 ? Ok : NotFound, MDB_get_preferred_ssid_link(wa.first_cache, link));
        EXPECT_EQ(room > 0 ? 3u : 0u, link.travel_cnt);
    }

    // North and south are both 300, so only link 6 lies inside, right on the border. Its counts
    // are again 2 routes and 3 journeys.
    constexpr MDB_bbox_type cAroundOne{300, 9, 300, 0};
    std::array<MDB_preferred_ssid_link_type, 2> links;
    std::uint32_t count = 0;
    wa.first_cache.links = std::span<MDB_preferred_ssid_link_type>(links);
    EXPECT_EQ(Ok, MDB_count_preferred_ssid_links_wo_filter(db, cAroundOne, count));
    EXPECT_EQ(Ok, MDB_find_preferred_ssid_links_wo_filter(db, cAroundOne, wa.first_cache));
    EXPECT_EQ((Ids_t{1, 1, 6, 2, 3}), (Ids_t{count, wa.first_cache.cnt, links[0].high_ssid_dir,
                                             links[0].route_cnt, links[0].travel_cnt}));
}

TEST_F(Databases, NodeLinksByRouteAndByPlace) {
    SQL_dbhndl_struct* db = AddRoutes("map_id, node_id, from_node_id, link_id");
    // The link's number serves as its latitude too, so a box can tell 4 from 5. Link 4 is driven
    // twice.
    for (const int link : {4, 4, 5}) {
        EXPECT_EQ(Ok, MDB_add_preferred_node_link_segment(db, 1, 2, 3, link, {link, 0}, 8));
    }
    MDB_pref_link_wa_type wa;
    // The work area gets the address of the route, so the variable has to stay while the work area
    // is used.
    const std::uint32_t route = 8;
    ASSERT_EQ(Ok, MDB_init_preferred_link_wa(wa, mHost, &route, true, false));
    std::array<MDB_preferred_node_link_type, 2> links;
    wa.first_cache.links = std::span<MDB_preferred_node_link_type>(links);
    EXPECT_EQ(Ok, MDB_find_preferred_node_links(db, wa.filter, wa.first_cache, wa));
    EXPECT_EQ((Ids_t{4, 2, 1, 5}),
              (Ids_t{links[0].link_id, links[0].travel_cnt, links[0].route_cnt, links[1].link_id}));
    // The southern border of 5 belongs to the box: link 5 is found, and link 4 is left out.
    EXPECT_EQ(Ok, MDB_find_preferred_node_links_wo_filter(db, {9, 9, 5, 0}, wa.first_cache));
    EXPECT_EQ((Ids_t{1, 5}), (Ids_t{wa.first_cache.cnt, links[0].link_id}));
    std::uint32_t count = 0;
    // Asking for ssids fails on a table with node columns. Counting nodes gives 2, the different
    // links and not the three journeys.
    EXPECT_EQ(Failure, MDB_count_preferred_ssid_links_wo_filter(db, cBox, count));
    EXPECT_EQ(Ok, MDB_count_preferred_node_links_wo_filter(db, cBox, count));
    EXPECT_EQ(2u, count);
}

}  // namespace
}  // namespace unt
