/*
 * Tests directories of maps from the outside: small map families are made from text recipes,
 * searched, and then removed, damaged or deprived of files. Much of it is about lifetimes, since a
 * thread has its own directory, a running search keeps its directory alive, and a family can
 * vanish at any moment. Other tests check that results from sound maps survive a damaged neighbour
 * and that an error appears when nothing is left to find. Expected record numbers follow from the
 * sorted order of the names in a recipe, so a new place or street in a shared recipe can shift
 * them.
 */
#include <gmock/gmock.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <limits>
#include <thread>
#include <tuple>

#include "MPL/factory/map_sorting.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/search/map_directory.h"
#include "MPL/testing.h"
#include "UNT/tile/label_options.h"
#include "support/damaged_input.h"
#include "support/no_free_files.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::ElementsAre;
using unt::gcNone;

// Two maps with ids 11 and 22. The cities sort as ALBA, BARI, BERN and so get the records 1 to 3,
// and the streets as CROSS, MAIN. The text ends within the line of the index, so that a test can
// append options such as labels=tiles.
const std::string cTowns = gcProduct + R"(
    leaf 1
    tile A id=11 format=2
    nation "ITALY\x1dITA"
    state "TUSCANY\x1dTOS" nation=1
    town ALBA state=1
    town BARI state=1
    code 1000
    finder A code=1 state=1 labelled=1 5,300
    road 6 label=MAIN numbers=1-21/2-22 towns=1 codes=1 0,0 0,500 0,1000
    house 31 along=50 ahead=0 left=20
    road 6 label=CROSS towns=1 0,500 300,500
    point 42 label=INN number=12 street="HIGH ST" town=2 phone=123 30,30
    area 0x93.9 class=e20b2789420324 0,0 100,0 100,100
    feature ALBA group=1 town=1
    feature BAR group=2 subtype=4 town=1
    feature BARI group=1 town=2
    feature CAFE group=3 town=2
    prefecture NORTH search=KA
    district EAST search=B
    quarter HILL
    quarter LAKE
    district CITY search=C
    quarter PORT
    leaf 2
    tile B id=22
    point 4 5000,0
    nation AUSTRIA
    town BERN nation=1
    directory
    sort I order="0 1 2 3 Aa Bb Cc Dd Ee Ff Gg Hh Ii Jj Kk Ll Mm Nn Oo Pp Rr Ss Tt Uu Yy"
    index I )";

// Starts with a line break, so it can follow cTowns directly or after further options of the
// index.
const std::string cSurvey = R"(
    survey TUSCANY code=19 area=1
    township 81 direction=1
    range 6 half kind=2
    section 36
    tract area=1 0,0 100,100
)";

// With an empty text the nearest name is the first one, so the default arguments list all cities
// of the directory.
auto Cities(const MapDirectory_t& directory, const std::wstring& text = {},
            const CscFilterInfo_t& place = {}) {
    return directory.FindCities({text, place, directory.Encoding(), {}, gcFromNearestName, false});
}

// Puts a comma after each name, the last one too. The owner may be a directory or a map, whichever
// the items take their names from.
template <typename Items, typename Owner>
std::wstring Names(const Items& items, const Owner& owner) {
    std::wstring names;
    for (const auto& item : items) {
        names += item.DisplayName(owner) + L",";
    }
    return names;
}

TEST(MapDirectory, IsTheThreadsOwnAndOutlivesItsProductWhileASearchRuns) {
    const MadeFamily_t family(cTowns);
    // A weak pointer, so the test itself doesn't keep the directory alive and can see when it
    // goes.
    const std::weak_ptr<const MapDirectory_t> first = MapDirectory(family.id);
    const std::ptrdiff_t files = OpenFileCount();
    // Asking by product must give the same object, and the unchanged file count shows that nothing
    // was opened a second time.
    EXPECT_EQ(first.lock(), MapDirectoryOfProduct(family.ProductId()));
    EXPECT_EQ(files, OpenFileCount());
    std::thread([&] { EXPECT_NE(first.lock(), MapDirectory(family.id)); }).join();
    EXPECT_TRUE(MapSorting_t::Load(family.ProductId()).isFromMapDirectory);
    {
        // The pointer from lock() is gone after this statement; from here on the iterator has to
        // keep the directory alive.
        auto city = Cities(*first.lock()).begin();
        family.Remove();
        // The search goes on in the files it has open, although the family has been removed.
        EXPECT_EQ(2u, (++city)->number);
        // The thread's next request notices the removal and gets a directory that is not open,
        // while the old one still serves the iterator.
        EXPECT_FALSE(MapDirectory(family.id)->IsOpen());
    }
    // The iterator ended with the block, and with it the last owner of the first directory.
    EXPECT_TRUE(first.expired());
    family.Install();
    EXPECT_EQ(2u, MapDirectory(family.id)->MapCount());
}

TEST(MapDirectory, ClosesWithItsThread) {
    // With the labels in the maps, a search for names has to open map files as well as the index.
    const MadeFamily_t family(cTowns + "labels=tiles");
    const auto search = [&] {
        std::thread([&] { EXPECT_FALSE(Cities(*MapDirectory(family.id)).empty()); }).join();
    };
    // One run comes before the count, so files that are opened once and stay open are not taken
    // for a leak.
    search();
    const std::ptrdiff_t files = OpenFileCount();
    // Even one file left open by each thread would add 2000 to the count.
    for (int i = 0; i < 2000; ++i) {
        search();
    }
    EXPECT_EQ(files, OpenFileCount());
}

TEST(MapDirectory, IsSearchedWhileAnotherThreadRemovesItsProduct) {
    const MadeFamily_t family(cTowns);
    std::atomic<int> searches = 0;
    // Declared after the family and the counter: its destructor stops and joins the thread before
    // those two go.
    std::jthread searcher([&](std::stop_token stop) {
        for (; !stop.stop_requested(); ++searches) {
            // Between Remove() and Install() the directory may be closed, which is fine. If it is
            // open, however, the list must be complete.
            if (const auto directory = MapDirectory(family.id); directory->IsOpen()) {
                EXPECT_EQ(L"Alba,Bari,Bern,", Names(Cities(*directory), *directory));
            }
        }
    });
    for (int i = 0; i < 20; ++i) {
        family.Remove();
        family.Install();
        // Waits for two more rounds. The first of them may have begun before Install(), but the
        // second ran wholly after it.
        for (const int before = searches; searches < before + 2;) {
            std::this_thread::yield();
        }
    }
}

TEST(MapDirectory, IsClosedWhileItsIndexIsDamagedAndReportsAMapThatIsMissing) {
    const MadeFamily_t family(cTowns + "labels=tiles");
    const std::string index = std::to_string(family.id) + ".qmap/Directory/I.MDR";
    map_writer::WriteFiles({{index, "damaged"}}, family.folder);
    // Damage to the index doesn't change whether the product counts as searchable; only the
    // searches themselves fail.
    EXPECT_TRUE(MapDirectorySearchSupported(family.ProductId()));
    EXPECT_THROW(Cities(*MapDirectory(family.id)), SearchException_t);
    EXPECT_THROW(MapDirectory(family.id)->FindAddresses({L"1", 1, gcNone, gcNone, 0, {}}),
                 SearchException_t);

    map_writer::WriteFiles({{index, family.made.files.at(index)}}, family.folder);
    const auto directory = MapDirectory(family.id);
    const auto leaf = family.bundle / "Product1/00000002";
    // Takes away the second map, the only one with Austria and Bern, while the directory stays in
    // use.
    std::filesystem::rename(leaf, family.bundle / "away");
    const CountryCriteria_t all(L"", NameKind_t::Names, gcFromNearestName);
    // Something was found, so the missing country is left out silently and no error is thrown.
    EXPECT_EQ(L"Italy,", Names(directory->FindCountries(all), *directory));
    EXPECT_EQ(L"Alba,Bari,", Names(Cities(*directory), *directory));
    const CityCriteria_t bern(L"bern", {}, directory->Encoding(), {}, gcOnlyMatchingNames, false);
    // Here the missing name is the only match, so the search must say that a map failed instead of
    // finding nothing.
    EXPECT_THROW(directory->FindCities(bern), MapException_t);

    std::filesystem::rename(family.bundle / "away", leaf);
    // The same directory object shows Austria again, so an incomplete list must not be kept once
    // the map is back.
    EXPECT_EQ(L"Austria,Italy,", Names(directory->FindCountries(all), *directory));
}

TEST(MapDirectory, TakesTheSortFileOfItsNameOrTheOnlyOne) {
    // The index is called I. A sort file of that name wins over others, a single file is taken
    // whatever its name, and with A and B neither is taken.
    const struct { std::string sortFiles, taken; } cases[] = {{"AI", "I"}, {"A", "A"}, {"AB", ""}};
    for (const auto& [sortFiles, taken] : cases) {
        std::string recipe = gcProduct + RowOfRegions(1) + "directory\nindex I\n";
        for (const char name : sortFiles) {
            recipe += std::string("sort ") + name + " order=a\n";
        }
        const MadeFamily_t family(recipe);
        // The directory must open in each case, even where no sort file could be chosen.
        ASSERT_TRUE(MapDirectory(family.id)->IsOpen());
        EXPECT_EQ(taken, MapDirectory(family.id)->WorkArea().srt_name);
    }
}

TEST(MapDirectory, ReadsRecordsByTheirNumbers) {
    const MadeFamily_t family(cTowns + cSurvey);
    const auto directory = MapDirectory(family.id);
    // The map with id 22 comes second in the recipe, so its record number is 2.
    EXPECT_EQ(2u, directory->ConvertMapIdToRNum(22));
    EXPECT_THROW(directory->ConvertMapIdToRNum(33), MdbException_t);
    EXPECT_EQ(L"1000", directory->PostalCodeLabel(directory->GetPostalCodeInfo(1)));
    // The recipe has one postal code, so number 2 lies just behind the last record.
    EXPECT_THROW(directory->GetPostalCodeInfo(2), MdbException_t);

    const unt::MDB_mdr_ucity_type bern = directory->GetCityInfo(3);
    std::array<char, 9> name{};
    EXPECT_EQ(unt::Status_t::Ok,
              directory->GetQmapLabelString(name, bern.map_rnum, bern.lbl_ref, 0));
    EXPECT_STREQ("BERN", name.data());
    EXPECT_EQ(1u, directory->GetCityNumMatches(3));

    // The nines must be overwritten, so a value that was left alone can't pass for an answer.
    std::uint32_t city = 9, state = 9, country = 9;
    directory->GetContainerLabelIds(1, 1, city, state, country);
    // The city comes back as 0, while state and country have labels that can be read.
    EXPECT_EQ(L"0 TUSCANY ITALY", std::to_wstring(city) + L" " + directory->GetLabel(state, 0) +
                                      L" " + directory->GetLabel(country, 0));
}

// Gives the ids in ascending order so they can be compared as a list. Repeats are kept, so a map
// that answers twice is noticed.
std::vector<std::uint32_t> MapsOf(const MapDirectory_t& directory, const auto& found) {
    std::vector<std::uint32_t> maps;
    for (const auto& result : found) {
        maps.push_back(directory.ConvertMapRNumToId(result.map_rnum));
    }
    std::ranges::sort(maps);
    return maps;
}

// The list of point addresses is a side file of each family.
TEST(MapDirectory, FindsAHouseWhereItsOwnFamilyHasIt) {
    // Number 103 lies outside the ranges 1-21 and 2-22, so only the house entry can place it. The
    // position along the road tells the families apart.
    const auto recipe = [](int percent) {
        const std::string tile =
            "tile A id=11 format=2 house-table\n"
            "road 6 label=LANE numbers=1-21/2-22 0,0 0,1000\n"
            "house 103 ahead=0 left=20 along=" +
            std::to_string(percent) + "\n";
        return tile + gcProduct + "leaf 1\n" + tile + "directory\nindex I";
    };
    const MadeFamily_t near(recipe(10)), far(recipe(90));
    const auto latitudeIn = [](const MadeFamily_t& family) {
        const auto directory = MapDirectory(family.id);
        const auto found =
            directory->FindAddresses({L"103", 1, gcNone, gcNone, directory->Encoding(), {}});
        // Nothing found gives 0, which is far outside the tolerance around any expected latitude.
        return found.empty() ? 0 : found.begin()->ainfo.posn.lat;
    };
    // The road is 1000 units long, so 10 percent is latitude 100 and 90 percent is 900. The second
    // round returns to the first family after the other one has been used.
    for (int i = 0; i < 2; ++i) {
        EXPECT_NEAR(100 * 256, latitudeIn(near), 512);
        EXPECT_NEAR(900 * 256, latitudeIn(far), 512);
    }

    // So it stays for each thread while a third family comes and goes.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 10; ++round) {
                EXPECT_NEAR(100 * 256, latitudeIn(near), 512);
                EXPECT_NEAR(900 * 256, latitudeIn(far), 512);
            }
        });
    }
    // Its house is halfway along, at 500, so a list mixed up with that of another family shows at
    // once.
    const MadeFamily_t third(recipe(50));
    for (int round = 0; round < 10; ++round) {
        EXPECT_NEAR(500 * 256, latitudeIn(third), 512);
        third.Remove();
        third.Install();
    }
    // Joins the threads, which would otherwise run into the shortage of files made below.
    threads.clear();

    if (!gcCanLackFiles) {
        GTEST_SKIP();
    }
    int failed = 0;
    for (bool isFound = false; !isFound;) {
        // Installs the family afresh for each attempt, so the search can't live on files that an
        // earlier attempt opened.
        near.Remove();
        near.Install();
        // Each failure raises the number by one, so the shortage strikes at a later step each time
        // until the search gets through.
        const NoFreeFiles_t shortage(3 + failed);
        try {
            EXPECT_NEAR(100 * 256, latitudeIn(near), 512) << failed;
            isFound = true;
        } catch (const OutOfResources_t&) {
            ++failed;
        }
    }
    // More than five failures show that the shortage met the search at several different steps.
    EXPECT_GT(failed, 5);
}

TEST(MapDirectory, FindsWhatSoundMapsHaveBesideADamagedOne) {
    for (const std::string form : {"", "labels=tiles", "labels=tiles groups"}) {
        std::string recipe = gcProduct;
        for (int i = 1; i <= 3; ++i) {
            const std::string n = std::to_string(i);
            // The maps get the ids 11 to 13, each with a town of its own. The roads MAIN and SIDE
            // lie in all three and meet at a point that differs from map to map.
            recipe += "leaf " + n + "\ntile T id=1" + n + "\nnation LAND" + n + "\ntown TOWN" + n +
                      " nation=1\nroad 6 label=MAIN numbers=1-21/2-20 towns=1 0,0 " + n +
                      "000,0\nroad 6 label=SIDE towns=1 " + n + "000,0 " + n + "000,500\n";
        }
        const MadeFamily_t family(recipe + "directory\nindex I " + form);
        const auto directory = MapDirectory(family.id);
        const auto find = [&] {
            // Empties the cache of open maps, or the searches would go on with the content from
            // before the damage.
            MdrMapCacheShutdown();
            std::vector<std::vector<std::uint32_t>> found;
            const std::uint32_t main =
                directory->FindStreets({L"main", directory->Encoding(), {}, {}, 3}).begin()->number;
            found.push_back(
                MapsOf(*directory, directory->FindAddresses({L"12", main, gcNone, gcNone, 0, {}})));
            const std::uint32_t side =
                directory->FindStreets({L"side", directory->Encoding(), {}, {}, 3}).begin()->number;
            found.push_back(MapsOf(*directory, directory->FindIntersections({main, side})));
            return found;
        };
        const std::vector<std::uint32_t> all = {11, 12, 13};
        // Before any damage both searches must answer from all three maps, or the comparisons
        // below would prove nothing.
        ASSERT_THAT(find(), ElementsAre(all, all));
        const std::string leaves = std::to_string(family.id) + ".qmap/Product1/0000000";
        for (const auto& [leaf, extension] : std::vector<std::pair<std::uint32_t, std::string>>{
                 {1, "LBL"}, {2, "NET"}, {2, "RGN"}, {2, "LBL"}, {2, "TRE"}}) {
            SCOPED_TRACE(form + extension + std::to_string(leaf));
            std::vector<std::uint32_t> sound = all;
            // Leaf 2 is the map with id 12, so its damage leaves 11 and 13 as the sound ones.
            std::erase(sound, 10 + leaf);
            const std::wstring towns = leaf == 1 ? L"Town2,Town3," : L"Town1,Town3,";
            const std::string name = leaves + std::to_string(leaf) + "/T." + extension;
            const std::string bytes = family.made.files.at(name);
            // One cut takes only the last ten bytes, which a search may never need; the other
            // leaves just 30 bytes.
            for (const std::size_t size : {bytes.size() - 10, std::size_t{30}}) {
                map_writer::WriteFiles({{name, bytes.substr(0, size)}}, family.folder);
                const auto found = find();
                // The map drops out of both results if little is left of the file, and for the NET
                // file already after the small cut.
                if (size == 30 || extension == "NET") {
                    EXPECT_THAT(found, ElementsAre(sound, sound)) << size;
                } else {
                    // After a small cut the map may still answer or may drop out, but the other
                    // two must be there.
                    EXPECT_THAT(found, ::testing::Each(::testing::AnyOf(sound, all))) << size;
                }
                // Where the index has the labels itself, the towns stay complete whatever happens
                // to the map.
                EXPECT_THAT(Names(Cities(*directory), *directory),
                            ::testing::AnyOf(towns, L"Town1,Town2,Town3,"))
                    << size;
            }
            // Restores the file, so only one at a time is damaged.
            map_writer::WriteFiles({{name, bytes}}, family.folder);
        }
        for (const char leaf : {'1', '2', '3'}) {
            map_writer::WriteFiles({{leaves + leaf + "/T.NET", "damaged"}}, family.folder);
        }
        // With the same file damaged in each map there is no sound one left, and an empty result
        // would hide that.
        EXPECT_THROW(find(), MapException_t);
    }
}

// In the order of the codes, those of the first map stand together.
TEST(MapDirectory, ReadsEachNameInAMapThatIsSound) {
    // The 300 codes from 1000 to 1299 belong to the first map. The second has 0900 and 2000, so
    // its codes stand at both ends of the list.
    std::string codes;
    for (int i = 1000; i < 1300; ++i) {
        codes += "code " + std::to_string(i) + "\n";
    }
    const MadeFamily_t family(gcProduct + R"(
        leaf 1
        tile T id=11
        nation FRANCE
        nation ITALY
        state SAVOY nation=1
        town ALBA state=1
        road 6 label=MAIN numbers=1-9/none towns=1 0,0 500,0
    )" + codes + R"(
        leaf 2
        tile T id=12
        nation FRANCE
        nation SPAIN
        state SAVOY nation=1
        town ALBA state=1
        town BERN state=1
        code 0900
        code 2000
        finder A code=1 state=1 labelled=1 700,5
        road 6 label=MAIN numbers=1-9/none towns=1 codes=1 500,0 900,0
        road 6 label=SIDE towns=2 900,0 900,500
        directory
        index I labels=tiles)");
    const auto directory = MapDirectory(family.id);
    // Hides one map's folder while `look` runs. The cache is emptied after the renaming, so the
    // map can't be read from what is still open.
    const auto without = [&](const std::string& leaf, auto look) {
        const auto folder = family.bundle / "Product1" / leaf;
        std::filesystem::rename(folder, family.bundle / "away");
        MdrMapCacheShutdown();
        look();
        std::filesystem::rename(family.bundle / "away", folder);
    };
    const auto countries = [&](const std::wstring& text, SearchType_t type) {
        return Names(directory->FindCountries({text, NameKind_t::Both, type}), *directory);
    };
    // What both maps have must be found whichever of them is away: the state, the street in Alba
    // and an address in it.
    const auto lookInBoth = [&] {
        EXPECT_EQ(L"Savoy,", Names(directory->FindStates({L"", NameKind_t::Both, 0}), *directory));
        const CscFilterInfo_t alba(CscFilterInfo_t::Type_t::CityById, 1);
        const auto streets = directory->FindStreets({L"", directory->Encoding(), alba, {}, 0});
        EXPECT_EQ(L"Main,", Names(streets, *directory));
        EXPECT_FALSE(directory
                         ->FindAddresses(
                             {L"5", streets.begin()->number, 1, gcNone, directory->Encoding(), {}})
                         .empty());
    };
    without("00000001", [&] {
        lookInBoth();
        // France is in both maps and is now read from the second, while Italy is only in the
        // hidden one.
        EXPECT_EQ(L"France,Spain,", countries(L"", gcFromNearestName));
        // Asked for by its whole name, Italy is the only possible match, so the error of its map
        // comes through.
        EXPECT_THROW(countries(L"italy", gcOnlyMatchingNames), MapException_t);
        for (const std::wstring code : {L"0900", L"2000"}) {
            EXPECT_EQ(code + L",",
                      Names(directory->FindPostalCodes(
                                {code, directory->Encoding(), {}, gcOnlyMatchingNames}),
                            *directory));
        }
        // Only the second map has a finder, so this address doesn't depend on the hidden map.
        EXPECT_FALSE(directory->FindEuroAddresses({L"5", 1, directory->Encoding(), {}}).empty());
    });
    without("00000002", [&] {
        lookInBoth();
        EXPECT_EQ(L"France,Italy,", countries(L"", gcFromNearestName));
    });
}

// The other maps have point addresses, but none with that number.
TEST(MapDirectory, PutsTheExactNumberFirstAmongManyMaps) {
    // The first map alone has a range that holds 51. The other 59 maps start at 101 and have a
    // house 105 as a near but wrong answer.
    std::string recipe =
        gcProduct + "leaf 1\ntile T id=1\nroad 6 label=MAIN numbers=1-99/none 0,0 900,0\n";
    for (int i = 2; i <= 60; ++i) {
        const std::string n = std::to_string(i);
        recipe += "leaf " + n + "\ntile T format=2 id=" + n +
                  "\nroad 6 label=MAIN numbers=101-199/none 0,0 900,0\nhouse 105 along=5\n";
    }
    const MadeFamily_t family(recipe + "directory\nindex I");
    const auto directory = MapDirectory(family.id);
    const auto found =
        directory->FindAddresses({L"51", 1, gcNone, gcNone, directory->Encoding(), {}});
    ASSERT_FALSE(found.empty());
    // Only the first result is checked; inexact ones may follow it.
    EXPECT_EQ(51, found.begin()->ainfo.number);
}

TEST(MapDirectory, ASearchEndsWhenItsWatcherSaysSo) {
    const MadeFamily_t family(cTowns);
    const auto directory = MapDirectory(family.id);
    const AddressCriteria_t criteria(L"12", 2, gcNone, gcNone, directory->Encoding(), {});
    // Shows that the same criteria find something as long as nobody interferes.
    EXPECT_FALSE(directory->FindAddresses(criteria).empty());
    // The callback returns false, which ends the search with an empty result and without an
    // exception.
    directory->SetSearchProgressCallback([](std::uint8_t, std::uint8_t, void*) { return false; },
                                         nullptr);
    EXPECT_TRUE(directory->FindAddresses(criteria).empty());
}

// There are more maps than the thread keeps open, and each has a name at both ends of the list.
TEST(MapDirectory, OpensEachMapOnceForTheNamesOfItsCountries) {
    // Reading in the order of the names would go through A1, A2 and so on and come back to the
    // first map only for Z1, when it has long been pushed out of the cache.
    constexpr int cMaps = MdrMapCache_t::cCapacity + 6;
    std::string recipe = gcProduct;
    for (int i = 1; i <= cMaps; ++i) {
        const std::string n = std::to_string(i);
        recipe += "leaf " + n + "\ntile T id=" + n + "\npoint 1 0,0\nnation A" + n + "\nnation Z" +
                  n + "\n";
    }
    const MadeFamily_t family(recipe + "directory\nindex I labels=tiles");
    // Not blocking, so that reading an empty queue returns at once and ends the count below.
    const int watch = inotify_init1(IN_NONBLOCK);
    // Closing is watched too, since equal events in a row would be reported as one.
    ASSERT_GE(inotify_add_watch(watch, (family.bundle / "Product1/00000001/T.LBL").c_str(),
                                IN_OPEN | IN_CLOSE),
              0);
    const auto timesOpened = [&] {
        int count = 0;
        // The watch is on a file and not on a folder, so its events carry no name and each fits
        // into the plain struct.
        for (inotify_event event; read(watch, &event, sizeof event) > 0;) {
            count += (event.mask & IN_OPEN) != 0;
        }
        return count;
    };
    // Opening a map may open its label file more than once, so the count for a single opening is
    // measured first. Reading the events also empties the queue for the next count.
    OpenMdrMap(family.id, 1);
    const int forOneOpening = timesOpened();
    EXPECT_GT(forOneOpening, 0);

    EXPECT_EQ(1u, MapDirectory(family.id)
                      ->FindCountries({L"z1", NameKind_t::Both, gcOnlyMatchingNames})
                      .size());
    // The list of countries took in each map, yet the first was opened only as often as one
    // opening needs.
    EXPECT_EQ(forOneOpening, timesOpened());
    close(watch);
}

TEST(DirectorySearch, GoesOnByItselfInEachCopyOfAnIterator) {
    const MadeFamily_t family(cTowns);
    const auto directory = MapDirectory(family.id);
    auto ahead = directory
                     ->FindFeatures({L"b",
                                     directory->Encoding(),
                                     MdrFilter_t(1, 3),
                                     CscFilterInfo_t("ITALY"),
                                     {1},
                                     gcFromNearestName})
                     .begin();
    // From here both iterators stand at Bar, and each must keep its own place in the search.
    auto behind = ahead;
    // Two steps on from Bar are Bari and Cafe; Alba comes before the text b and is never reached.
    EXPECT_EQ(L"Cafe", (++(++ahead))->DisplayName(*directory));
    // The plus signs turn the bytes into int, so the pair has the same type as the one with 2 and
    // 4.
    EXPECT_EQ(std::pair(2, 4), std::pair(+behind->type, +behind->subtype));
    // Assigning must carry over the whole state of the search, so the next step of each copy leads
    // to Bari.
    ahead = behind;
    EXPECT_EQ(L"Bari", (++behind)->DisplayName(*directory));
    EXPECT_EQ(L"Bari", (++ahead)->DisplayName(*directory));
}

TEST(DirectorySearch, KnowsWhatCitiesLieInAndWhichHaveStreets) {
    for (const char* form : {"", "lists=blocks groups"}) {
        SCOPED_TRACE(form);
        const MadeFamily_t family(cTowns + form);
        const auto directory = MapDirectory(family.id);
        const std::uint32_t italy = directory->GetCountryLabelId(1, 1);
        EXPECT_EQ(L"Alba,Bari,",
                  Names(Cities(*directory, {}, {CscFilterInfo_t::Type_t::CountryById, italy}),
                        *directory));
        EXPECT_EQ(L"ITA", directory->CountryName(italy, 0x80));
        // The same label goes through both functions: with 0x880 StateName() leaves the capitals
        // of ITA, and CountryName() gives Ita.
        EXPECT_EQ(L"ITA", directory->StateName(italy, 0x880));
        EXPECT_EQ(L"Ita", directory->CountryName(italy, 0x880));
        // Alba has the numbered road of the recipe, while no road names Bari as its town.
        EXPECT_TRUE(Cities(*directory, L"alba").begin()->isSuitableForAddressSearch);
        EXPECT_FALSE(Cities(*directory, L"bari").begin()->isSuitableForAddressSearch);

        // The features sort as Alba, Bar, Bari and Cafe. Alba and Bari form the group of cities,
        // so its second entry, the first from b on, is feature 3.
        EXPECT_EQ(2u, directory->CityFeatureCount());
        EXPECT_EQ(2u, directory->CityGroupIndexForString(L"b"));
        EXPECT_EQ(3u, directory->CityFeatureIndex(2));
    }
}

TEST(DirectorySearch, PutsAPointAddressWhereItsHouseIs) {
    const MadeFamily_t family(cTowns);
    const auto directory = MapDirectory(family.id);
    // Street 2 is MAIN, since CROSS sorts before it. Number 31 is beyond the road's ranges, so
    // only the house entry can answer.
    const auto found =
        directory->FindAddresses({L"31", 2, gcNone, gcNone, directory->Encoding(), {}});
    ASSERT_FALSE(found.empty());
    // Half of a road of 1000 units is latitude 500, and 20 to the left of a road going north is
    // longitude -20. The tolerance of 256 is one unit of the recipe.
    EXPECT_NEAR(500 * 256, found.begin()->ainfo.posn.lat, 256);
    EXPECT_NEAR(-20 * 256, found.begin()->ainfo.posn.lon, 256);
    // Narrowed to the second map, which doesn't have the street, the search finds nothing.
    EXPECT_TRUE(
        directory->FindAddresses({L"31", 2, gcNone, gcNone, directory->Encoding(), {2}}).empty());
}

TEST(NameComparison, SeesOnlyTheFirstLevelOfTheSortFile) {
    const MadeFamily_t family(cTowns);
    const auto directory = MapDirectory(family.id);
    const unt::MDB_srt_wa_tag_type& order = directory->SortWorkArea();
    const unsigned int encoding = directory->Encoding();
    const struct {
        std::string a, b;
        bool isEqual, isPartlyEqual, isLess;
    } cases[] = {
        {"alba", "ALBA", true, true, false},  {"ALB", "alba", false, true, true},
        {"alba", "ALB", false, true, false},  {"", "ALBA", false, true, true},
        {"alba", "BARI", false, false, true}, {"B", "alba", false, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.a + " and " + c.b);
        const std::wstring a(c.a.begin(), c.a.end()), b(c.b.begin(), c.b.end());
        const std::tuple expected(c.isEqual, c.isPartlyEqual, c.isLess);
        EXPECT_EQ(expected,
                  std::tuple(NameEqual_t{order}(c.a, c.b), NamePartialEqual_t{order}(c.a, c.b),
                             NameLessThan_t{order}(c.a, c.b)));
        // The comparisons of wide strings must agree with those of the index's own encoding in
        // each case.
        EXPECT_EQ(expected, std::tuple(WNameEqual_t{order, encoding}(a, b),
                                       WNamePartialEqual_t{order, encoding}(a, b),
                                       WNameLessThan_t{order, encoding}(a, b)));
    }
}

TEST(CscFilterInfo, TellsPlacesOfOneKindApart) {
    using enum CscFilterInfo_t::Type_t;
    // The two filters of a pair are of the same kind, as Equals() demands, and differ in one field
    // only.
    const std::pair<CscFilterInfo_t, CscFilterInfo_t> different[] = {
        {{CityById, 1}, {CityById, 2}},
        {{CountryById, 1}, {CountryById, 2}},
        {{1, 7}, {2, 7}},
        {{1, 7}, {1, 8}},
        {CscFilterInfo_t("ITALY"), CscFilterInfo_t("AUSTRIA")},
        {{"ITALY", "TUSCANY"}, {"ITALY", "UMBRIA"}},
    };
    for (const auto& [one, other] : different) {
        // Compares with a copy, so equality has to come from the values and not from being the
        // same object.
        EXPECT_TRUE(one.Equals(CscFilterInfo_t(one)));
        EXPECT_FALSE(one.Equals(other));
    }
}

TEST(BesideStreet, StopsAtAPoleAndWrapsAtTheMeridian) {
    // A full circle is 2^32, so 2^30 is a quarter of it: the latitude of the pole, and as a
    // heading one quarter turn.
    constexpr std::int32_t cPole = 1 << 30, cWest = -cPole,
                           cLast = std::numeric_limits<std::int32_t>::max();
    // The point is 9 below the pole, and the way to the side leads north. A longer step must stop
    // at the pole and not run over it.
    EXPECT_EQ(cPole, BesideStreet({cPole - 9, 0}, cWest, true).lat);
    // A step of 512 east from the largest longitude passes the meridian: cLast + 512 - 2^32 equals
    // -cLast + 510.
    EXPECT_EQ(-cLast + 510, BesideStreet({0, cLast}, 0, true).lon);
}

TEST(MapPlaces, SplitTheLocationOfAPointAndListJapaneseAddresses) {
    const MadeFamily_t family(cTowns);
    const Map_t map = family.Open();
    const Point_t inn = *map.FindPoints({unt::gcFullResolution, unt::gcWorldBox}).begin();
    // The point has no postal code, so the text set here shows whether LocationInfo() leaves such
    // a field alone.
    std::wstring street, city, state, code = L"kept", country, phone;
    map.LocationInfo(map.ExtendedPoint(inn, 0), street, city, state, code, country, phone);
    EXPECT_THAT((std::vector{street, city, state, code, country, phone}),
                ElementsAre(L"12 High St", L"Bari", L"TOS", L"kept", L"ITA", L"123"));
    EXPECT_EQ(L"TOS", map.StateName(map.GetStateLabelId(1), 0x80));
    EXPECT_EQ(L"Ita", map.CountryName(map.GetCountryLabelId(1), 0x880));

    using Address_t = FoundMdbJpnAddress_t;
    // Quarters are numbered straight through the map: EAST has 1 and 2, and the quarter of CITY is
    // 3 and doesn't start again at 1.
    EXPECT_THAT(map.FindJpnAddresses({}),
                ElementsAre(Address_t{1, 1, 1}, Address_t{1, 1, 2}, Address_t{1, 2, 3}));
    EXPECT_THAT(map.FindJpnAddresses({1, 2}), ElementsAre(Address_t{1, 2, 3}));

    map.WorkArea().prefecture.flags &= ~0x78;  // as in a map without sort keys
    const FoundMdbJpnCity_t found =
        *map.FindJpnCities({L"c", map.Encoding(), 1, gcFromNearestName}).begin();
    // Name() gives the search key C, and DisplayName() gives the name City.
    EXPECT_EQ(L"C City", found.Name(map, 0) + L" " + found.DisplayName(map));
}

// Counts the searches that fail with an error of the suite, which is a proper answer to damage.
int SearchEverything(const MadeFamily_t& family) {
    int failed = 0;
    // Each step is tried by itself, so a failure doesn't keep the later ones from running. An
    // exception of another kind is not caught and ends the process, which the test of damage
    // relies on.
    const auto attempt = [&](auto step) {
        try {
            step();
        } catch (const base::except::Exception_t&) {
            ++failed;
        }
    };
    // Holds the directory for the whole run, so that the reference below stays valid.
    const auto held = MapDirectory(family.id);
    const MapDirectory_t& directory = *held;
    const unsigned int encoding = directory.Encoding();
    const CscFilterInfo_t inAlba(CscFilterInfo_t::Type_t::CityById, 1);
    // Names() walks through a whole result and asks for each name, so damage that shows only in
    // later entries or in labels is met too.
    attempt([&] { Names(directory.FindCountries({L"", NameKind_t::Both, 0}), directory); });
    attempt([&] { Names(directory.FindStates({L"tos", NameKind_t::Both, 3}), directory); });
    attempt([&] { Names(Cities(directory), directory); });
    attempt([&] { Names(directory.FindStreets({L"", encoding, inAlba, {}, 0}), directory); });
    attempt([&] { Names(directory.FindPostalCodes({L"1", encoding, {}, 3}), directory); });
    attempt([&] { Names(directory.FindEuroPostalCodes({L"1", encoding, {}, 3}), directory); });
    attempt([&] {
        Names(directory.FindFeatures({L"", encoding, {1, 3}, inAlba, {}, 0}), directory);
    });
    attempt([&] { directory.FindAddresses({L"12", 2, 1, gcNone, encoding, {}}); });
    attempt([&] { directory.FindEuroAddresses({L"12", 1, encoding, {}}); });
    attempt([&] { directory.FindIntersections({1, 2}); });
    attempt([&] {
        EuroPostalCodePosition_t position;
        directory.FindEuroPostalCodePosition(1, position);
    });
    attempt([&] {
        std::set<std::uint32_t> ids;
        directory.GetMapIds(ids);
        // Asks for the last index on purpose, where a count that is too high leads out of the
        // table.
        directory.CityFeatureIndex(directory.CityFeatureCount());
    });
    attempt([&] {
        Names(directory.FindPlsStates({}), directory);
        Names(directory.FindPlsTownships({1}), directory);
        Names(directory.FindPlsRanges({1}), directory);
        Names(directory.FindPlsSections({1}), directory);
        directory.FindPlsAreas({1});
    });
    attempt([&] {
        // Opens one map directly, to reach the searches that a map offers by itself.
        const Map_t map = OpenMdrMap(family.id, 11);
        Names(map.FindCities({L"", map.Encoding(), 0}), map);
        Names(map.FindJpnPrefectures({L"", map.Encoding(), 0}), map);
        Names(map.FindJpnHousingAreas({L"", map.Encoding(), 1, 0}), map);
        map.FindJpnAddresses({});
    });
    return failed;
}

// The parameter holds the options of the index, so the damage is tried on different ways of
// storing labels and lists.
class DamagedDirectory : public ::testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(Forms, DamagedDirectory,
                         ::testing::Values("labels=huffman omit=country-names",
                                           "labels=plain lists=blocks groups accelerator=2",
                                           "labels=tiles"));

TEST_P(DamagedDirectory, GivesErrorsOfTheSuiteAndNothingWorse) {
    const std::string form = GetParam();
    const MadeFamily_t family(cTowns + form + (form == "labels=tiles" ? "" : cSurvey));
    // Installs the family again and searches in a new thread, so nothing read before the damage is
    // still in use. The count is read only after the join.
    const auto searchAfresh = [&] {
        family.Remove();
        family.Install();
        int failed = 0;
        std::thread([&] { failed = SearchEverything(family); }).join();
        return failed;
    };
    // The search of the survey grid fails there even in sound files. This number is taken off
    // below, so that only failures from the damage count.
    const int whenSound = form == "labels=tiles" ? 1 : 0;  // that one has no survey grid
    ASSERT_EQ(whenSound, searchAfresh());

    int failed = 0;
    for (const auto& [name, sound] : family.made.files) {
        // Of the map files only the labels of the first tile are damaged; the rest are the index,
        // the sort file and the .mdx files.
        const bool isIndex = name.ends_with(".MDR");
        if (!isIndex && !name.ends_with(".SRT") && !name.ends_with(".mdx") &&
            !name.ends_with("A.LBL")) {
            continue;
        }
        SCOPED_TRACE(name);
        ForEachDamaged(sound,
                       [&, &name = name](const std::string& bytes) {
                           map_writer::WriteFiles({{name, bytes}}, family.folder);
                           // What matters is that the search comes back at all: any number of
                           // errors of the suite is accepted, while a crash would end the whole
                           // run.
                           failed += searchAfresh() - whenSound;
                       },
                       {.cuts = 8, .mutations = isIndex ? 150u : 25u, .places = {}});
        // Puts the sound bytes back, so the next file is damaged among otherwise intact ones.
        map_writer::WriteFiles({{name, sound}}, family.folder);
    }
    EXPECT_GT(failed, 100);  // or the damage never reached the searches
}

}  // namespace
