/*
 * Checks the trip metadata of routes from the travel days to the written GPX file. Three routes
 * cover the cases: A is in two days, B in one, and C in none.
 */
#include "LBF/trip_extensions.h"

#include <gtest/gtest.h>

#include "GPXEX/testing.h"
#include "LBF/database.h"

namespace {

using testing::HasSubstr;
using TripExtensions = GpxTest_t;

TEST_F(TripExtensions, TellTheFirstDayThatHoldsARoute) {
    lbf::Database_t library;
    const std::string point = R"(<rtept lat="1" lon="2"/>)";
    ReadInto(library.UserData(), "<rte><name>A</name>" + point + "</rte><rte><name>B</name>" +
                                     point + "</rte><rte><name>C</name>" + point + "</rte>");
    // Day 9 is added before day 2, so A shows that the identifier decides and not the order of
    // insertion. The key "b" has to find route B, and "Gone" names no route.
    library.TravelDays()[9] = {L"", 4, {}, {RouteKey(L"A"), RouteKey(L"b"), RouteKey(L"Gone")}};
    library.TravelDays()[2] = {L"Alps", 3, glo::Time_t(2012, 6, 1, 0, 0, 0), {RouteKey(L"A")}};

    gpxex::RouteExtensions_t table;
    lbf::GetTripExtensions(library, table);
    // Only A and B get an entry.
    EXPECT_EQ(2, table.size());
    gpxex::WriteDocument(mFolder + L"out.gpx", library.UserData(), mCancelled, {}, std::move(table),
                         {}, gpxex::WriteExtensionMode_t::Both, true, true);
    const std::string written = Squeezed(Content(L"out.gpx"));
    EXPECT_THAT(
        Between(written, "<name>A<", "</rte>"),
        HasSubstr("</gpxx:RouteExtension><tmd:TripMetaData><tmd:TripName>Alps</tmd:TripName>"
                  "<tmd:Date>2012-06-01T00:00:00Z</tmd:Date>"
                  "<tmd:DayNumber>3</tmd:DayNumber></tmd:TripMetaData></extensions>"));
    // An empty trip name is still written as an empty element, while a missing date leaves out its
    // element.
    EXPECT_THAT(Between(written, "<name>B<", "</rte>"),
                HasSubstr("<tmd:TripName/><tmd:DayNumber>4</tmd:DayNumber></tmd:TripMetaData>"));
    EXPECT_THAT(Between(written, "<name>C<", "</rte>"), Not(HasSubstr("tmd:")));
}

}  // namespace
