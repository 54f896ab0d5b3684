// Whole journeys through an installed map product, from outside: each step begins with what the one
// before it left.
#include <gmock/gmock.h>

#include <cmath>
#include <set>
#include <sstream>

#include "GDI/images/image.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;

// In semicircles 180 degrees are 2^31, so a degree is about 11930465 of them. The shift is
// unsigned because 2^31 doesn't fit a signed int.
constexpr double cSemicirclesPerDegree = (1u << 31) / 180.0;

// A position read from a word such as "0.0037,0", north first. A word that can't be read raises no
// error: the numbers that are missing stay 0.
struct Place_t {
    explicit Place_t(const std::string& word) {
        char comma = 0;
        std::istringstream(word) >> north >> comma >> east;
    }

    double north = 0, east = 0;  // degrees
};

using Lines_t = std::vector<std::vector<std::string>>;  // of fields

// The town, hill and isle of tests/maps/coast.txt.
class MapJourneys : public TestFolder_t {
protected:
    // Puts the product below the folder that Ask hands to probe as its data home, so that the
    // later commands find it installed. The members declared further down already have their
    // values when this body runs.
    MapJourneys() {
        const Lines_t products =
            Ask({"map make " MAP_RECIPES "coast.txt " + mPath + "Brelko/Maps"});
        EXPECT_EQ(Lines_t({{mProduct}}), products);
    }

    // Each call is a program of its own.
    Lines_t Ask(const std::vector<std::string>& commands) const {
        std::istringstream answers(ProbeAnswers(commands, "XDG_DATA_HOME=" + mPath));
        Lines_t lines;
        for (std::string line; std::getline(answers, line);) {
            std::istringstream fields(line);
            lines.emplace_back();
            // Empty fields between two tabs are kept, so the columns stay in place, but one after
            // a last tab is lost. An empty line becomes a line without fields.
            for (std::string field; std::getline(fields, field, '\t');) {
                lines.back().push_back(field);
            }
        }
        return lines;
    }
    // A field of an answer that has one line.
    std::string AskForOne(const std::string& command, std::size_t field = 0) const {
        // More lines than one fail the test but let it go on; with no line at all, at() throws. On
        // an error the last field goes into the failure's message.
        const Lines_t lines = Ask({command});
        EXPECT_EQ(1, lines.size()) << command;
        EXPECT_NE("error", lines.at(0).at(0)) << command << lines.at(0).back();
        return lines.at(0).at(field);
    }

    // 12 Harbour Street in Salterwick, by the beginnings of its names.
    std::string PositionOfHouse() const {
        // The town has to be found first: its answer narrows the search for the street, and both
        // go into the search for the address, whose second field is the position.
        const std::string city = AskForOne("search name 45 city 3 salter");
        const std::string street = AskForOne("search name 45 street 3 harb city:" + city);
        return AskForOne("search address 45 " + street + " 12 " + city, 1);
    }

    const std::string mPath = Narrow(mFolder);
    const std::string mProduct = "2949121";
};

// What `data directions` tells of a route.
struct Way_t {
    // Adds up the lengths of the steps. Points whose altitude is "none" are left out of the
    // altitudes, so that list may be shorter than the texts and its indexes don't match theirs.
    explicit Way_t(const Lines_t& points) {
        enum Field_t { Text = 2, Altitude = 3, Metres = 4 };
        for (const std::vector<std::string>& point : points) {
            texts.push_back(point.at(Text));
            metres += std::stod(point.at(Metres));
            if (point.at(Altitude) != "none") {
                altitudes.push_back(std::stod(point.at(Altitude)));
            }
        }
    }

    std::vector<std::string> texts;
    std::vector<double> altitudes;
    double metres = 0;
};

// The colours around a place of a map that is drawn around 0,0.
std::set<std::uint32_t> ColorsNear(const std::wstring& path, double scale, const Place_t& place) {
    constexpr int cRadius = 8;
    const gdi::CoreGraphicsImage_t image(path, 0);
    const int width = image.Width(), height = image.Height();
    // The scale is in semicircles a pixel. At 430, 0.0037 degrees north are 44143 semicircles, so
    // 103 pixels above the middle; the rows count downwards, hence the minus for north.
    const int x = width / 2 + std::lround(place.east * cSemicirclesPerDegree / scale);
    const int y = height / 2 - std::lround(place.north * cSemicirclesPerDegree / scale);
    std::set<std::uint32_t> colors;
    for (int row = y - cRadius; row <= y + cRadius; ++row) {
        for (int column = x - cRadius; column <= x + cRadius; ++column) {
            colors.insert(image.Picture()->Pixels()[row * width + column]);
        }
    }
    return colors;
}

TEST_F(MapJourneys, FromAnAddressToAPlaceByCarAndOnFootAndOntoTheMap) {
    const std::string house = PositionOfHouse();
    const std::string tea = AskForOne("search name 45 feature 3 beacon");
    const std::string hill = AskForOne("search feature 45 " + tea, 1);

    const std::string trips = mPath + "trips";
    // These go to one run of probe, because the places and routes exist in its memory until "data
    // save" writes them.
    const std::vector<std::string> steps = {"data do insert House " + house,
                                            "data do insert Hill " + hill,
                                            "data do route Drive House Hill",
                                            "data do route Walk House Hill",
                                            "data do follow Drive " + mProduct + " 1",
                                            "data do follow Walk " + mProduct + " 3",
                                            "data do color Walk 13",
                                            "data save " + trips,
                                            "data directions Drive"};
    Lines_t calculated = Ask(steps);
    // Drops the answers of the eight commands before the last, a line each, and leaves the
    // directions.
    calculated.erase(calculated.begin(), calculated.begin() + steps.size() - 1);

    // A new run that knows the routes from the saved file alone. The first line, erased here,
    // answers "data open".
    const auto read = [&](const std::string& route) {
        Lines_t points = Ask({"data open " + trips, "data directions " + route});
        points.erase(points.begin());
        return points;
    };
    // Saving and opening again must not change the directions.
    EXPECT_EQ(calculated, read("Drive"));
    const Way_t drive(calculated), walk(read("Walk"));
    EXPECT_THAT(drive.texts, Contains("Bear right onto Hill Road"));
    EXPECT_THAT(walk.texts, Not(Contains(HasSubstr("Hill Road"))));
    // The car has to take a detour to its own bridge, while the walk has a shorter way over
    // another.
    EXPECT_GT(drive.metres, 1.5 * walk.metres);
    for (const Way_t& way : {drive, walk}) {
        // Both ways begin at the low house and end on the hill, so the first and last known
        // altitudes tell whether they run in the right direction.
        EXPECT_NEAR(7, way.altitudes.front(), 2);
        EXPECT_NEAR(155, way.altitudes.back(), 10);
    }

    constexpr std::uint32_t cMagenta = 0xFFFE01FE, cBlue = 0xFF4040FF, cTown = 0xFFEBEBEB;
    // The middle 0,0 and the scale 430 must agree with what ColorsNear assumes and is given below,
    // or it looks at the wrong pixels.
    const std::string draw = "draw map " + mProduct + " 0,0 430 960 540 " + mPath + "map.png 0 ";
    Ask({draw + trips});
    const auto colors = [&](const std::string& pos) {
        return ColorsNear(mFolder + L"map.png", 430, Place_t(pos));
    };
    EXPECT_THAT(colors(house), IsSupersetOf({cBlue, cTown}));
    EXPECT_THAT(colors("0.0037,0"), Contains(cMagenta)) << "on the bridge of the cars";
    // In the picture of 960 by 540 this is column 436, row 320: 44 pixels left of the middle and
    // 50 below it.
    EXPECT_THAT(colors("-0.0018,-0.0016"), Contains(cBlue)) << "on that of the walkers";
}

TEST_F(MapJourneys, TwoMapsGoToACardWhereTheirIndexFindsTheAddress) {
    const std::string card = mPath + "card", taken = mPath + "taken/";
    // A file in each folder makes the folder exist before probe is to write there.
    Put(L"card/.keep");
    Put(L"taken/.keep");
    // Maps 1 and 2 of the product are asked for, the town and the hill; the isle stays behind.
    const Lines_t sent = Ask({"device install " + card + " Coast " + mProduct + ":1,2"});
    EXPECT_THAT(sent.back(), ElementsAre("ok"));

    const std::string image = card + "/Brelko/qmapsupp.img";
    std::vector<std::string> commands;
    for (const std::vector<std::string>& entry : Ask({"disk list " + image})) {
        if (entry.at(0) == "file") {
            // Cuts off what stands before the first slash. Without a slash, find gives npos, and
            // adding 1 wraps to 0, so the whole name stays.
            const std::string name = entry.at(1).substr(entry.at(1).find('/') + 1);
            commands.push_back("disk get " + image + " " + entry.at(1) + " " + taken + name);
        }
    }
    Ask(commands);
    EXPECT_THAT(Names(L"taken"),
                AllOf(Contains("TOWN.TRE"), Contains("HILL.TRE"), Not(Contains("ISLE.TRE"))));

    const std::string index = taken + "00000045.MDR";
    // The name asked for isn't the one that is answered: the search goes on to the next town in
    // the card's index.
    EXPECT_EQ("SALTERWICK", AskForOne("find name " + index + " city GANNET", 1));
    const std::string onStreet = AskForOne("find address " + index + " 12 'HARBOUR STREET'", 2);
    // A degree of latitude is about 111 km, so 0.00009 of it is 10 m; this close to the equator
    // that holds for longitude too.
    constexpr double cTenMetres = 0.00009;
    // The first position comes from the files on the card, the second from the installed product,
    // so the two check each other.
    const Place_t found(onStreet), house(PositionOfHouse());
    EXPECT_NEAR(house.north, found.north, cTenMetres);
    EXPECT_NEAR(house.east, found.east, cTenMetres);
}

}  // namespace
