#include "MIC/TRF/trimmer.h"

#include <gmock/gmock.h>

#include "FIL/error.h"
#include "MIC/TRF/error.h"
#include "MPL/family/traffic_messaging.h"
#include "support/damaged_input.h"
#include "support/full_disk.h"
#include "support/map_writer/map_writer.h"
#include "support/map_writer/recipe.h"
#include "support/test_folder.h"

namespace {

using Ids_t = std::vector<std::uint32_t>;

mic::TileIds_t TilesOf(const Ids_t& ids) {
    mic::TileIds_t tiles;
    for (const std::uint32_t id : ids) {
        tiles.push_back(mic::TileId_t{id});
    }
    return tiles;
}

std::string FileOf(const std::string& recipe) {
    return map_writer::MakeFiles("traffic A.TRF " + recipe).at("A.TRF");
}

class TrafficTrimmer : public TestFolder_t {
protected:
    static constexpr char cNoFile[] = "(missing)";

    // What the trimmer makes of a source; cNoFile when it makes nothing.
    std::string Trimmed(const std::string& source, const Ids_t& tiles) {
        Put(L"A.TRF", source);
        std::filesystem::remove(mFolder + L"B.TRF");
        const mpl::TrafficMessaging_t file(mFolder + L"A.TRF");
        trf::Trimmer_t trimmer(file.WorkArea());
        percents.clear();
        trimmer.TrimTrf(mFolder + L"B.TRF", TilesOf(tiles), [this](unsigned char percent) {
            percents.push_back(percent);
            return percent < stopAt;
        });
        EXPECT_EQ(trimmer.noOutput, Content(L"B.TRF") == cNoFile);
        return Content(L"B.TRF");
    }
    std::uint32_t Estimate(const std::string& source, const Ids_t& tiles) {
        Put(L"A.TRF", source);
        const mpl::TrafficMessaging_t file(mFolder + L"A.TRF");
        return trf::Trimmer_t(file.WorkArea()).EstimateSize(TilesOf(tiles));
    }
    std::string ErrorFor(const std::string& source, const Ids_t& tiles) {
        try {
            Trimmed(source, tiles);
        } catch (const trf::Assert_t& error) {
            return Narrow(error.Reason());
        }
        return "(no error)";
    }

    std::vector<int> percents;
    int stopAt = 101;
};

TEST_F(TrafficTrimmer, WritesTheDevicesFormat) {
    const std::string expected =
        "49004252454c4b4f205452460100e30703070e0509"  // length, signature, version, date
        "140b530000000700000049000000000000000000490000000a0000005f0000001a001a0000005a000000"
        "05000500000003000000"
        "02883117c09c07242201"                                   // location 258 lies on map 7
        "0201000ac5e100"                                         // its short record
        "0007000000"                                             // map 7
        "0100306500600600670080060000070007030007030000000000";  // the country
    EXPECT_EQ(map_writer::BytesOf(expected),
              Trimmed(FileOf("maps=7\ncountry\nspot 258 on=7:5"), {7}));
}

// Locations 101 and 102 are only referred to from map 7. All lines stand in the order in which the
// trimmer comes upon them.
constexpr char cTown[] = R"(
    country key=5
    county 301 label=DOVER parent=300
    county 300 label=KENT
    motorway 201 label=A2 list3=D list5=E,F languages=3 parent=200 back=200
    motorway 200 label=M20 label2=E15 languages=1,2 part=LONDON list2=A,B list4=C spot=100 next=201
    spot 100 on=7:1,7:2 label=EXIT languages=1 motorway=201 county=301 next=101 segments=16 box=20
    spot 103 on=7:4%1 label=EXIT label2=SORTIE languages=2,3
    spot 101 %2 label=PORT next=102 back=100
    spot 102 %3 back=101 segments=32 box=32)";

std::string Filled(std::string recipe, const std::vector<std::string>& parts) {
    for (std::size_t i = 0; i < parts.size(); ++i) {
        recipe.replace(recipe.find("%" + std::to_string(i + 1)), 2, parts[i]);
    }
    return recipe;
}

std::string Repeated(const std::string& text, int count) {
    std::string all;
    while (count-- > 0) {
        all += text;
    }
    return all;
}

// Locations of another map, so that references to information need two bytes.
std::string FarSpots() {
    std::string spots;
    for (int id = 400; id < 450; ++id) {
        spots += "\nspot " + std::to_string(id) + " on=8:9 label=FAR";
    }
    return spots;
}

TEST_F(TrafficTrimmer, GivesWhatAFileForTheseMapsAloneHolds) {
    const std::string town = Filled(cTown, {",8:5", "on=8:2", "on=11:3"}) + FarSpots();
    const std::string abroad = "\ncountry key=3\nspot 50 on=9:6\ncounty 51";
    const std::string nowhere = "\ncountry key=2\nspot 60 on=8:1 label=NOWHERE";
    const std::string keptAbroad = abroad + Filled(cTown, {"", "", ""});
    for (const std::string form : {"", " older", " shared", " options=2"}) {
        SCOPED_TRACE(form);
        const std::string source = FileOf("maps=7,8,9,10,11" + form + town + abroad + nowhere);
        const std::string newForm = form == " options=2" ? form : "";
        EXPECT_EQ(FileOf("maps=0,7,9,10" + newForm + keptAbroad),
                  Trimmed(source, {10, 9, 7, 7, 99, 0}));
        EXPECT_EQ(FileOf("maps=9" + newForm + abroad), Trimmed(source, {9}));
        // What was trimmed can be trimmed again.
        EXPECT_EQ(FileOf("maps=9" + newForm + abroad), Trimmed(Trimmed(source, {7, 9}), {9}));
    }
}

TEST_F(TrafficTrimmer, ReportsProgressAndStops) {
    const std::string source = FileOf("maps=7,8\ncountry\nspot 1 on=7:1\nspot 2 on=7:2");
    EXPECT_NE(cNoFile, Trimmed(source, {7}));
    EXPECT_THAT(percents, testing::ElementsAre(50, 100, 100));
    EXPECT_EQ(cNoFile, Trimmed(source, {8}));  // which has no location
    EXPECT_THAT(percents, testing::ElementsAre(50, 100, 100));
    EXPECT_EQ(cNoFile, Trimmed(source, {9}));  // which the file does not know
    EXPECT_THAT(percents, testing::ElementsAre(100));
    stopAt = 50;
    EXPECT_THROW(Trimmed(source, {7}), trf::Abort_t);
}

TEST_F(TrafficTrimmer, EstimatesAShareOfTheSource) {
    const std::string source = FileOf("maps=7,8,9\ncountry\nspot 1 on=7:1" + FarSpots());
    const double size = source.size();
    EXPECT_NEAR(1.1 * size, Estimate(source, {7, 8, 9}), 2);
    EXPECT_LT(Estimate(source, {7}), size / 20);
    EXPECT_EQ(0u, Estimate(source, {9}));
    EXPECT_EQ(0u, Estimate(FileOf("\ncountry"), {7}));  // a file without information
}

TEST_F(TrafficTrimmer, RefusesWhatItCannotWrite) {
    EXPECT_EQ("Unrecognized road label type",
              ErrorFor(FileOf("maps=7 options=1\ncountry\nspot 1 on=7:1 label=M20 motorway=2\n"
                              "motorway 2 label=M20 part=LONDON"),
                       {7}));
    // The source refers to its roads in one byte. The long one comes first in the new file, so that
    // the other would need two.
    EXPECT_EQ(
        "Location info offset does not fit in required byte size!",
        ErrorFor(FileOf("maps=7\ncountry\nspot 1 on=7:1 motorway=4\nspot 2 on=7:1 motorway=3\n"
                        "motorway 3 label=M20\nmotorway 4 list2=" +
                        Repeated("A,", 600)),
                 {7}));
    const std::string source = FileOf("maps=7\ncountry\nspot 1 on=7:1");
    Put(L"A.TRF", source);
    const mpl::TrafficMessaging_t file(mFolder + L"A.TRF");
    const FullDisk_t disk(source.size() / 2);
    EXPECT_THROW(trf::Trimmer_t(file.WorkArea()).TrimTrf(mFolder + L"B.TRF", TilesOf({7})),
                 trf::Assert_t);
}

// Else a small file could take all memory.
TEST_F(TrafficTrimmer, RefusesRecordsThatShareALongList) {
    constexpr int cSpots = 500;
    std::string recipe = "maps=7\ncountry\nspot 1 on=7:1" + Repeated(",7:1", 999);
    for (int id = 2; id <= cSpots; ++id) {
        recipe += "\nspot " + std::to_string(id) + " on=7:1";
    }
    std::string source = FileOf(recipe);
    EXPECT_NE(cNoFile, Trimmed(source, {7}));
    // Behind its id, each short record says where the information on it begins.
    const unt::Bytes_t bytes(reinterpret_cast<const std::uint8_t*>(source.data()), source.size());
    const std::size_t records = unt::U32At(bytes, 23);
    const std::size_t size = unt::U32At(bytes, 27) / cSpots;
    for (int i = 0; i < cSpots; ++i) {
        source.replace(records + i * size + 2, 2, 2, '\0');
    }
    EXPECT_EQ("Too many records of the TRF file share a list", ErrorFor(source, {7}));
}

TEST_F(TrafficTrimmer, SurvivesDamage) {
    int failed = 0, done = 0;
    for (const std::string form : {"", " older", " options=2"}) {
        const std::string town = Filled(cTown, {",8:5", "on=8:2", "on=9:3"});
        ForEachDamaged(FileOf("maps=7,8,9" + form + town),
                       [&](const std::string& bytes) {
                           try {
                               Estimate(bytes, {7});
                               Trimmed(bytes, {7, 9});
                               ++done;
                           } catch (const trf::Assert_t&) {
                               ++failed;
                           } catch (const fil::FileNotFound_t&) {  // the engine did not open it
                           }
                       },
                       {.cuts = 100, .mutations = 300, .places = {}});
    }
    EXPECT_GT(failed, 100);
    EXPECT_GT(done, 100);
}

}  // namespace
