// What the README shows of calling the suite from C++. Each example stands there as it does here,
// between its two marks.
#include <gmock/gmock.h>

#include <fstream>
#include <iterator>

#include "ART/routers/auto_router.h"
#include "GPXEX/gpx_file.h"
#include "MPL/search/map_directory.h"
#include "MPL/start.h"
#include "PRO/profile_manager.h"
#include "THR/cancel.h"
#include "UDB/database/database_file.h"
#include "UDB/database/route_profiles.h"
#include "support/map_writer/products.h"
#include "support/test_folder.h"

namespace {

using testing::Contains;
using testing::HasSubstr;

// [example]
// Keeps the waypoints, routes and tracks of a GPX file as a database. Tells how long the tracks
// are.
double GpxToDatabase(const std::wstring& gpxPath, const std::wstring& databasePath) {
    // Lives in memory only; what is to last has to be saved before the function returns.
    udb::Database_t database;
    gpxex::ReadDatabaseFromDocument(gpxPath, thr::CancelRequestedFunctor_t(), database);
    udb::UpdateRoutesToDesiredCalculationMode(database);  // each keeps its way of travelling
    udb::SaveDatabase(database, databasePath);

    // Stays 0 when the file has no tracks.
    double metres = 0;
    for (const auto& [name, track] : database.Tracks()) {
        metres += track.Distance();
    }
    return metres;
}
// [end]

// [example]
// Finds a house by the beginnings of its names: FindHouse(productId, L"Salter", L"Harb", L"12").
std::vector<geo::Position_t> FindHouse(std::uint32_t productId, const std::wstring& cityName,
                                       const std::wstring& streetName, const std::wstring& number) {
    std::vector<geo::Position_t> positions;
    const auto directory = mpl::MapDirectoryOfProduct(productId);
    // Each search is bounded by the result of the one around it, so a street is looked for only in
    // a city that was found. Several matches give several positions, and no match at any level
    // gives an empty list.
    for (const mpl::FoundCity_t& city : directory->FindCities(cityName)) {
        for (const mpl::FoundStreet_t& street : directory->FindStreets(streetName, city)) {
            for (const auto& house : directory->FindAddresses(number, street, city)) {
                positions.push_back(mpl::ToPosition(house.ainfo.posn));
            }
        }
    }
    return positions;
}
// [end]

// [example]
// Tells how to drive from one place to another: "Turn left onto Market Street" and so on.
std::vector<std::wstring> Directions(std::uint32_t productId, const geo::Position_t& from,
                                     const geo::Position_t& to) {
    // The router works on this route and this database: waypoints are put into the database after
    // the router is made, and the directions are read from the route. Both are therefore declared
    // first, so that they outlive it.
    udb::Database_t database;
    udb::Route_t route;
    art::AutoRouter_t router(route, mpl::MapFactory(productId, from), database);
    // The order is that of travel. Both names decay to pointers in their pairs, which gives the
    // pairs one type although the literals differ in length.
    for (const auto& [name, position] : {std::pair(L"Start", from), std::pair(L"Goal", to)}) {
        const udb::WaypointId_t key(udb::Name_t(name), udb::WaypointType_t::User);
        // Has to come before the push_back, which is given only the key and not the position.
        database.wpt_insert(key, udb::Waypoint_t(position));
        router.push_back(key);  // and calculates the way there
    }
    std::vector<std::wstring> directions;
    // Gives one entry per point of the route, in the order of the route.
    for (const udb::RoutePointIntf_t& point : route) {
        directions.push_back(point.TurnDirections());
    }
    return directions;
}
// [end]

std::string FileContent(const char* path) {
    // A file that cannot be opened gives an empty string, not an error.
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

class Examples : public TestFolder_t {
protected:
    // The fixture is made anew for each test, so this runs before the body of each one.
    Examples() { pro::UseManagerForRoutes(); }

    // The town of tests/maps/coast.txt, as an installed product.
    static std::uint32_t InstalledTown() {
        // PROJECT is a string literal, joined to the path by the compiler.
        const map_writer::Products_t made =
            map_writer::MakeProducts(FileContent(PROJECT "tests/maps/coast.txt"));
        // The files are put in place before mpl::Start is called.
        map_writer::WriteFiles(made.files,
                               plat::fs::Folder(plat::fs::Place::Data) + "/Brelko/Maps");
        mpl::Start();
        // Throws if no product was made, which fails the test at once.
        return made.ids.at(0);
    }
};

TEST_F(Examples, KeepAGpxFileAsADatabase) {
    Put(L"trip.gpx", R"(<gpx version="1.1" creator="me" xmlns="http://www.topografix.com/GPX/1/1"
            xmlns:trp="http://schemas.brelko.example/xmlschemas/TripExtensions/v1">
        <wpt lat="47.5" lon="8.25"><name>Camp</name></wpt>
        <rte>
            <extensions>
                <trp:Trip><trp:TransportationMode>Automotive</trp:TransportationMode></trp:Trip>
            </extensions>
            <rtept lat="47.5" lon="8.25"><name>Camp</name><extensions>
                <trp:ViaPoint><trp:CalculationMode>ShorterDistance</trp:CalculationMode></trp:ViaPoint>
            </extensions></rtept>
            <rtept lat="47.6" lon="8.25"><name>House</name></rtept>
        </rte>
        <trk><trkseg><trkpt lat="0" lon="0"/><trkpt lat="0" lon="1"/></trkseg></trk></gpx>)");
    // In metres, along the equator: 6378137 * pi / 180 is about 111319.5. The track runs from
    // longitude 0 to 1 at latitude 0, so this is its whole length.
    constexpr double cOneDegree = 111319.5;
    EXPECT_NEAR(cOneDegree, GpxToDatabase(mFolder + L"trip.gpx", mFolder + L"trip"), 1);
    // Opened again from disk, so that the checks below cover the saving too.
    const auto stored = udb::OpenDatabase(mFolder + L"trip");
    EXPECT_EQ(1, stored->Tracks().size());
    // Asserted, not expected, because the next line dereferences begin().
    ASSERT_EQ(1, stored->Routes().size());
    // A route holds only the number of its profile; the manager turns that into preferences.
    const int profile = stored->Routes().begin()->second.ProfileId();
    EXPECT_EQ(udb::RoutePreferencesIntf_t::CalcType_t::ShorterDistance,
              pro::ProfileManager().Preferences(profile).CalcType());
    // The file names three places, but Camp is both a waypoint and a route point at the same
    // position, so it is kept once: Camp and House.
    ASSERT_EQ(2, stored->Waypoints().size());
    EXPECT_EQ(L"Camp", stored->Waypoints().begin()->first.Name().Str());
}

TEST_F(Examples, FindAHouseAndTheWayFromThere) {
    const std::uint32_t town = InstalledTown();
    const std::vector<geo::Position_t> houses = FindHouse(town, L"Salter", L"Harb", L"12");
    // Stops here unless there is exactly one house, as houses[0] is used below.
    ASSERT_EQ(1, houses.size());
    const geo::Position_t hill = geo::Position_t::FromDegrees(0.0005, 0.0082);
    // Only this one direction has to be present; the others are not checked.
    EXPECT_THAT(Directions(town, houses[0], hill), Contains(L"Bear right onto Hill Road"));
}

TEST(Readme, ShowsTheExamplesAsTheyAreTested) {
    const std::string source = FileContent(PROJECT "tests/examples_test.cpp");
    const std::string readme = FileContent(PROJECT "README.md");
    // The newline in front lets a mark count only at the start of a line. This line does not match
    // itself, because in the source its newlines are written as a backslash and an n.
    const std::string begin = "\n// [example]\n", end = "// [end]\n", fence = "```cpp\n";
    int count = 0;
    // Each search goes on from behind the mark found last, and the loop ends when there is no
    // further one.
    for (std::size_t at = 0; (at = source.find(begin, at)) != source.npos; ++count) {
        at += begin.size();
        // Compares the text literally, with its comments and spaces, so a change between the marks
        // has to be made in the README as well. The newline before the end mark belongs to the
        // example and puts the closing fence on its own line.
        EXPECT_THAT(readme,
                    HasSubstr(fence + source.substr(at, source.find(end, at) - at) + "```\n"));
    }
    // Without this the test would pass if no mark were found.
    EXPECT_EQ(3, count);
}

}  // namespace
