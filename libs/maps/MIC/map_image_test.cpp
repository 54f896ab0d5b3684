/*
 * Builds map images from small families that a recipe text describes, then opens the result as a
 * disk and compares its files with the installed ones. A test makes a family, fills a
 * udb::Database_t with the chosen maps and calls Build(), which runs CreateMapImage() and turns
 * its outcome into one word. The fixture doubles as message box and phase listener, so the
 * questions asked and the phases entered are at hand after a build. Each build writes to the same
 * path, and Files() reads whatever image stands there at that moment.
 */
#include "MIC/map_image.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "GLO/exception.h"
#include "MIC/build_folder.h"
#include "MIC/family_files.h"
#include "MIC/image_databases.h"
#include "MPL/testing.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "TUI/message_box.h"
#include "WIN/files/folders.h"
#include "support/full_disk.h"
#include "support/map_writer/bytes.h"
#include "support/map_writer/recipe.h"
#include "support/test_folder.h"

namespace {

using namespace mic;
using map_writer::BytesOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Answers yes from the poll on that is given.
class CancelAtPoll_t : public thr::CancelRequested_t {
public:
    // With 2, the polls leave 1, 0 and -1: two answer no, the third and those after it yes. With 0
    // the first poll already cancels.
    explicit CancelAtPoll_t(int polls) : mLeft(std::make_shared<int>(polls)) {}

    bool operator()() const override { return --*mLeft < 0; }
    void Clear() override {}
    void Set() override {}
    // The copy shares mLeft, so polls of a clone and of the original use up one count. With
    // separate counts, a build that polls through several clones would be cancelled later than the
    // test asked.
    glo::AutoPtr<CancelRequested_t> Clone() override {
        return std::make_unique<CancelAtPoll_t>(*this);
    }
    glo::AutoPtr<CancelRequested_t> Clone() const override {
        return std::make_unique<CancelAtPoll_t>(*this);
    }
    // Returns at once and takes nothing from the count, so code that waits between polls isn't
    // slowed down.
    WaitResult_t Wait(win::Duration_t /*duration*/) const override {
        return {thr::WaitReason_t::TimePassed, 0};
    }
    WaitResult_t Wait(const std::vector<int>& /*handles*/,
                      win::Duration_t duration) const override {
        return Wait(duration);
    }

private:
    std::shared_ptr<int> mLeft;
};

constexpr int cNever = 1 << 30;

// Region 1 has the tile TOWN, region 2 the tiles B and A; the traffic data name 11 and 22 but not
// 23. Several tests search this text for "MY TYPES.TYP", "reminder=9", "area 133" or "directory"
// and replace a fixed number of characters or cut there, so a change of these words has to be made
// in those tests too.
constexpr char cFamily[] = R"(
    types "MY TYPES.TYP"
    style area 133 370100000200000d0261000462000a090000
    traffic A.TRF maps=11,22
    country
    spot 1 on=11:1 label=EXIT
    spot 2 on=22:2 label=JUNCTION
    product 1 reminder=9
    base
    tile BASE
    point 1 0,0
    leaf 1
    tile TOWN id=11
    road 6 label="MAIN ST" 0,0 100,9 200,0
    elevation 0 0,100 step=100
    samples 1 2
    samples 3 4
    leaf 2
    tile B id=22
    point 42 label=INN 900,900
    tile A id=23
    point 42 label=PUB 930,900
    directory
    index I version=1
    sort I order="Aa Bb Ee Ii Mm Nn Pp Ss Tt Uu"
)";

class MapImage : public TestFolder_t,
                 public tui::MessageBoxIntf_t,
                 public MapImagePhaseChangeIntf_t {
protected:
    MapImage() { tdb::ProductDir_t::AllowMapInstallation(true); }

    int Ask(const std::wstring& question, std::uint32_t flags) override {
        EXPECT_EQ(tui::gcWarning, flags);
        messages.push_back(Narrow(question));
        return tui::Ok;
    }
    void BuildingMdr() override { phases += "index "; }
    void BuildingTrf() override { phases += "traffic "; }
    void BuildingImg() override { phases += "image "; }

    // How it ends: "ok", or what was thrown.
    std::string Build(const udb::Database_t& maps, const ImageOptions_t& options = {},
                      int polls = cNever) {
        messages.clear();
        phases.clear();
        thr::Progress_t progress;
        try {
            CreateMapImage(*this, progress, CancelAtPoll_t(polls), *this, mImage, maps, L"Device",
                           options);
            // Checked on success alone: an exception leaves the progress wherever it stood.
            EXPECT_EQ(progress.Total(), progress.Completed());
            return "ok";
        } catch (const glo::ExitThread_t&) {
            // The builds refused in these tests end this way after one message. A cancelled wait
            // comes to the branch below, as "glo::Terminate_t".
            return "exit";
        } catch (const base::except::Exception_t& error) {
            return error.ExceptionName();
        }
    }

    // The image's files in their order.
    std::map<std::string, std::string> Files() const {
        const dsk::Disk_t disk(
            new mpl::FileMedia_t(mImage, true, {}, thr::CancelRequestedFunctor_t()), 1);
        std::map<std::string, std::string> files;
        for (dsk::File_t& file : disk.GetPartition(0).RootDirectory()) {
            if (!file.IsDirectory()) {
                file.Open(dsk::File_t::ReadMode);
                std::string& content = files[Narrow(file.Name())];
                content.resize(file.Size());
                file.Read(content.data(), content.size());
            }
        }
        return files;
    }

    static std::vector<std::string> TemporaryFiles() {
        std::vector<std::string> files;
        for (const auto& entry :
             std::filesystem::recursive_directory_iterator(win::AppTempPath())) {
            if (!entry.is_directory()) {
                files.push_back(entry.path());
            }
        }
        return files;
    }

    const std::wstring mImage = mFolder + L"maps.img";
    std::vector<std::string> messages;
    std::string phases;
};

TEST_F(MapImage, HoldsTheChosenMapsAndWhatBelongsToThem) {
    const mpl::testing::MadeFamily_t family(cFamily);
    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    // An image from before and, in the next statement, a file left behind by an earlier build. The
    // new build has to replace the one and clear away the other, though it made neither.
    Put(L"maps.img", std::string(100'000, 'x'));
    std::ofstream(std::filesystem::path(win::AppTempPath()) / "00000001.TRF")
        << "of a build that was killed";
    ASSERT_EQ("ok", Build(maps)) << testing::PrintToString(messages);
    EXPECT_EQ("index traffic image ", phases);
    EXPECT_THAT(TemporaryFiles(), IsEmpty());

    std::map<std::string, std::string> files = Files();
    const std::string number = std::to_string(family.id);
    const std::string base = "00000" + number + ".";
    std::set<std::string> names;
    for (const auto& [path, installed] : family.made.files) {
        if (path.find("/0000000") != path.npos) {
            const std::string name = path.substr(path.rfind('/') + 1);
            EXPECT_EQ(installed, files[name]) << name;
            names.insert(name);
        }
    }
    EXPECT_TRUE(names.contains("TOWN.DEM"));
    EXPECT_EQ(family.made.files.at(number + ".qmap/MY TYPES.TYP"), files["MY_TYPES.TYP"]);
    EXPECT_THAT(files[base + "TRF"], HasSubstr("EXIT"));
    names.insert({"MY_TYPES.TYP", "KORVENDA.KVX"});
    for (const std::string extension : {"MDR", "SRT", "MD2", "TRF"}) {
        names.insert(base + extension);
    }
    // The comparisons above find what is altered; the count shows a file that nobody expects.
    EXPECT_EQ(names.size(), files.size());
    EXPECT_NE('x', Content(L"maps.img").back());  // an older image
}

TEST_F(MapImage, ListsItsMapsForTheDevice) {
    const mpl::testing::MadeFamily_t family(cFamily);
    const std::string product = map_writer::Number(family.ProductId(), 4);
    udb::Database_t maps;
    // These names differ from the recipe's, so the list must take them from the database. The
    // product's code page has no Ł and no ź: they come out as question marks, 3f, while ó is f3.
    maps.map_insert({1, L"Łódź", family.ProductId(), L"P", L""});
    maps.map_insert({2, L"B", family.ProductId(), L"P", L"Up"});
    maps.vol_update(udb::Volume_t(L"V"));
    ASSERT_EQ("ok", Build(maps));
    // The maps stand in the order of their first files, A and TOWN.
    const std::string second =
        "4c1b00"
        "%"
        "02000000"
        "5000"
        "4200"
        "557000"
        "17000000"
        "16000000"
        "00000000";
    // An L record of 0x18 = 24 bytes: 4 for the product, 4 for region 1, 2 for "P", 5 for the
    // name, 1 for the empty name above it, 4 for tile 0x0b = 11 and 4 for the closing 0. The
    // percent sign marks the place of the product's id, which is known only once the family is
    // made.
    const std::string first =
        "4c1800"
        "%"
        "01000000"
        "5000"
        "3ff3643f00"
        "00"
        "0b000000"
        "00000000";
    // P has 4 + 2 + 4 = 10 bytes: the product, the reminder group 9 of the recipe, and 1 because
    // regions 1 and 2 are the whole family. V has its label and a 0, as the label was given and
    // not made up. F closes with the series name.
    const std::string rest =
        "500a00"
        "%"
        "0900"
        "01000000"
        "560300"
        "560000"
        "460b00"
        "%"
        "53657269657300";
    std::string expected;
    for (const std::string& record : {second, first, rest}) {
        // Each round decodes the digits up to the next percent sign and adds the product there.
        // For the last piece find() gives npos, min() turns it into the record's size, and no
        // product is added.
        for (std::size_t at = 0; at < record.size();) {
            const std::size_t next = std::min(record.find('%', at), record.size());
            expected +=
                BytesOf(record.substr(at, next - at)) + (next < record.size() ? product : "");
            at = next + 1;
        }
    }
    EXPECT_EQ(expected, Files()["KORVENDA.KVX"]);

    maps.map_erase({2, L"", family.ProductId(), L"", L""});  // no longer the whole family
    ASSERT_EQ("ok", Build(maps));
    EXPECT_THAT(Files()["KORVENDA.KVX"], HasSubstr(product + BytesOf("090000000000")));
}

TEST_F(MapImage, LeavesOutWhatTheDeviceOrTheProductDoesNotWant) {
    const mpl::testing::MadeFamily_t family(cFamily);
    udb::Database_t maps;
    AddMapsInPartialProductToDb(family.Product(), {1, 7}, maps);
    const auto has = [this](const std::string& name) { return Files().contains(name); };
    ASSERT_EQ("ok", Build(maps, {{.withElevation = false, .withoutRouting = true}}));
    EXPECT_FALSE(has("TOWN.DEM") || has("TOWN.NOD"));
    EXPECT_TRUE(has("TOWN.NET"));

    std::string recipe = cFamily;
    const mpl::testing::MadeFamily_t unrouted(
        recipe.replace(recipe.find("reminder=9"), 10, "no-routing"));
    udb::Database_t unroutedMaps;
    AddMapsInProductToDb(unrouted.Product(), unroutedMaps);
    ASSERT_EQ("ok", Build(unroutedMaps));
    EXPECT_TRUE(has("TOWN.DEM"));
    EXPECT_FALSE(has("TOWN.NOD"));
}

TEST_F(MapImage, RefusesTilesThatWouldOverwriteEachOther) {
    // Tiles that a second product adds beside TOWN with id 11. The same name with another id would
    // give two tiles one set of file names. TOWNHALLS has nine letters, where a name in the image
    // has room for eight. In the first case TOWN counts once, so 11, 22 and 23 make three maps.
    constexpr struct {
        const char* tile;
        const char* answer;
    } cCases[] = {
        {"TOWN id=11", "ok"},  // one tile in two regions
        {"TOWN id=12", "exit"},
        {"TOWNHALLS id=12", "exit"},  // which an image can't hold
    };
    const std::string indexed = cFamily;
    for (const auto& [tile, answer] : cCases) {
        SCOPED_TRACE(tile);
        const mpl::testing::MadeFamily_t family(
            indexed.substr(0, indexed.find("directory")) +
            "product 2\nbase\ntile BASE\npoint 1 0,0\nleaf 3\ntile " + tile + "\npoint 1 0,0\n");
        // Files that belong to no tile may be missing.
        std::ofstream(family.bundle / "Product2/00000003/Notes on it.txt") << "-";
        udb::Database_t maps;
        for (const std::uint32_t productId : family.made.ids) {
            AddMapsInProductToDb(tdb::ProductDir().FindProduct(productId), maps);
        }
        EXPECT_EQ(answer, Build(maps));
        if (answer == std::string("ok")) {
            EXPECT_EQ(3u, FamilyMaps_t(maps, CancelAtPoll_t(cNever)).at(family.id).size());
        } else {
            EXPECT_THAT(messages, ElementsAre(HasSubstr("Product 2")));
        }
    }
}

TEST_F(MapImage, HoldsOneEditionOfAMap) {
    const auto recipe = [](const std::string& product, const std::string& tile) {
        return "product 1 name=" + product + "\nbase\ntile BASE\npoint 1 0,0\nleaf 1\ntile TOWN " +
               tile + "\nroad 6 label=LANE 0,0 9,0\n";
    };
    const mpl::testing::MadeFamily_t first(recipe("Topo", "id=11"));
    udb::Database_t maps;
    AddMapsInProductToDb(first.Product(), maps);
    ASSERT_EQ("ok", Build(maps));
    const std::string image = Content(L"maps.img");
    const std::size_t fileCount = Files().size();

    // The first two agree with the installed TOWN in name and id, and the image keeps a single
    // copy even if one product has no routing. The third has a further point in the tile and the
    // last another id, so neither can pass for the first edition.
    const struct {
        std::string recipe;
        const char* answer;
    } cases[] = {
        {recipe("Hiking", "id=11"), "ok"},  // the same tile
        {recipe("Hiking no-routing", "id=11"), "ok"},
        {recipe("Hiking", "id=11") + "point 4 label=LYON 9,9", "exit"},
        {recipe("Hiking", "id=12"), "exit"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.recipe);
        // Put back for each case, so that a refused build can be seen to leave the old image as it
        // was, byte for byte.
        Put(L"maps.img", image);
        const mpl::testing::MadeFamily_t second(c.recipe);
        udb::Database_t both = maps;
        AddMapsInProductToDb(second.Product(), both);
        EXPECT_EQ(c.answer, Build(both));
        if (c.answer == std::string("ok")) {
            EXPECT_EQ(fileCount, Files().size());
        } else {
            EXPECT_THAT(messages, ElementsAre(HasSubstr("Topo and Hiking can't be in one image")));
            EXPECT_EQ(image, Content(L"maps.img"));
        }
    }
}

// Products name them freely; an image has short names, and each but once.
TEST_F(MapImage, HoldsTheDrawTypesOfEachFamily) {
    // With MAP.TYP the first family takes the name and the second falls back to its number: family
    // 123 would have 00000123.TYP. "Hiking Map.TYP" is too long for the image, so both go by their
    // numbers.
    constexpr struct {
        const char* installed;
        const char* first;   // its name in the image; N is the family
        const char* second;  // that of the other family's
    } cCases[] = {
        {"MAP.TYP", "MAP.TYP", "N.TYP"},
        {"Hiking Map.TYP", "N.TYP", "N.TYP"},
    };
    for (const auto& c : cCases) {
        SCOPED_TRACE(c.installed);
        std::string recipe = cFamily;
        recipe.replace(recipe.find("MY TYPES.TYP"), 12, c.installed);
        const mpl::testing::MadeFamily_t first(recipe);
        // The first family is made already, so the recipe can be changed in place. The other style
        // gives the two files different bytes; with equal ones a mix-up would pass unnoticed.
        const mpl::testing::MadeFamily_t second(
            recipe.replace(recipe.find("area 133"), 8, "area 134"));
        udb::Database_t maps;
        // Region 1 of one family and region 2 of the other have no tile in common, so the build
        // isn't refused for two editions of a tile.
        AddMapsInPartialProductToDb(first.Product(), {1}, maps);
        AddMapsInPartialProductToDb(second.Product(), {2}, maps);
        ASSERT_EQ("ok", Build(maps));
        std::map<std::string, std::string> files = Files();
        for (const auto& [family, name] : {std::pair(&first, c.first), {&second, c.second}}) {
            const std::string number = std::to_string(family->id);
            EXPECT_EQ(family->made.files.at(number + ".qmap/" + c.installed),
                      files[name == std::string("N.TYP") ? "00000" + number + ".TYP" : name]);
        }
    }
}

// Users keep maps on another disk by links. A stranger's could stand for any file.
TEST_F(MapImage, LinksBringNothingInButPartsOfMaps) {
    namespace fs = std::filesystem;
    const mpl::testing::MadeFamily_t family(cFamily);
    const fs::path bundle = family.bundle, first = bundle / "Product1/00000001",
                   second = bundle / "Product1/00000002", other = Narrow(mFolder) + "other";
    fs::create_directory(other);
    fs::rename(first / "TOWN.DEM", other / "my.dem");
    fs::create_symlink(other / "my.dem", first / "TOWN.DEM");
    fs::rename(second, other / "2");
    fs::create_directory_symlink(other / "2", second);
    // Has to follow the move above, which creates the folder 2. The note in it is reached through
    // a folder link that is itself wanted.
    for (const char* secret : {"id_rsa", "key.pem", "2/NOTES.TXT"}) {
        std::ofstream(other / secret) << "s3cret";
    }
    fs::remove(first / "TOWN.NOD");
    // TOWN.NOD and, below, MY TYPES.TYP are names of map files, yet these links lead to a file
    // that is none, so the name alone must not let them in. The old files go first, since a link
    // can't be made over an existing name.
    fs::create_symlink(other / "id_rsa", first / "TOWN.NOD");
    fs::create_symlink(other / "key.pem", first / "KEY.PEM");
    fs::remove(bundle / "MY TYPES.TYP");
    fs::create_symlink(other / "id_rsa", bundle / "MY TYPES.TYP");

    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    ASSERT_EQ("ok", Build(maps)) << testing::PrintToString(messages);
    std::map<std::string, std::string> files = Files();
    const std::string number = std::to_string(family.id);
    EXPECT_EQ(family.made.files.at(number + ".qmap/Product1/00000001/TOWN.DEM"), files["TOWN.DEM"]);
    EXPECT_EQ(family.made.files.at(number + ".qmap/Product1/00000002/B.TRE"), files["B.TRE"]);
    for (const auto& [name, content] : files) {
        EXPECT_EQ(std::string::npos, content.find("s3cret")) << name;
    }
}

TEST_F(MapImage, HasRoomForFilesThatTheProductDoesNotList) {
    const mpl::testing::MadeFamily_t family(cFamily);
    std::ofstream(family.bundle / "Product1/00000001/NOTES.TXT") << std::string(100'000, 'x');
    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    EXPECT_EQ("ok", Build(maps));
}

TEST_F(MapImage, HasRoomForTheListOfManyTiles) {
    std::string recipe = mpl::testing::gcProduct + "leaf 1\n";
    // 300 tiles in one region take 4 bytes each in its record of the product list, 1200 bytes
    // besides the closing 0.
    for (int i = 100; i < 400; ++i) {
        recipe += "tile T" + std::to_string(i) + " id=" + std::to_string(i) + "\npoint 1 0,0\n";
    }
    const mpl::testing::MadeFamily_t family(recipe);
    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    EXPECT_EQ("ok", Build(maps));
}

TEST_F(MapImage, WaitsForTheBuildOfAnotherProgram) {
    const udb::Database_t maps;
    // Stands in for another program that holds the lock. The third poll ends the build, and as
    // "index " is the last phase entered, the lock is awaited before the traffic and the image are
    // begun.
    const BuildLock_t other(CancelAtPoll_t{cNever});
    EXPECT_EQ("glo::Terminate_t", Build(maps, {}, 2));
    EXPECT_EQ("index ", phases);
}

TEST_F(MapImage, ChecksTheRoomBeforeItBegins) {
    const mpl::testing::MadeFamily_t family(cFamily);
    udb::Database_t maps;
    EXPECT_EQ(5632u, GetMapsSize(maps, {}));
    EXPECT_EQ(5632u, GetSizeEstimate(maps, {}));
    ASSERT_EQ("ok", Build(maps));
    EXPECT_EQ(1u, Files().size());

    AddMapsInProductToDb(family.Product(), maps);
    const std::uint64_t size = GetMapsSize(maps, {});
    EXPECT_LT(size, GetSizeEstimate(maps, {}));
    ImageOptions_t options;
    options.sizeLimit = size - 1;
    EXPECT_EQ("exit", Build(maps, options));
    EXPECT_EQ("", phases);
    EXPECT_THAT(messages, ElementsAre("There isn't enough room on the device: 23 KB are needed, "
                                      "20 KB are free."));
    // The maps fit, but not what goes with them.
    options.sizeLimit = size;
    // Passes the check in front, since the limit equals the size of the maps, and fails once
    // index, traffic and list are added: the three phases were entered, and neither a second
    // message nor a temporary file may remain.
    EXPECT_EQ("exit", Build(maps, options));
    EXPECT_EQ("index traffic image ", phases);
    EXPECT_EQ(1u, messages.size());
    EXPECT_THAT(TemporaryFiles(), IsEmpty());

    ImageOptions_t wholeDisk;
    wholeDisk.isWholeDisk = true;
    wholeDisk.sizeLimit = 1 << 20;
    wholeDisk.partNumber.emplace(L"010-D0001-00");
    EXPECT_EQ("ok", Build(maps, wholeDisk));
}

TEST_F(MapImage, UsesTheRoomToTheLastByte) {
    const mpl::testing::MadeFamily_t family(cFamily);
    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    ASSERT_EQ("ok", Build(maps));
    const std::string unlimited = Content(L"maps.img");
    ImageOptions_t options;
    // The size of an unlimited build is the exact bound: with it the image comes out as large as
    // before, with one byte less it is refused.
    options.sizeLimit = unlimited.size();
    EXPECT_EQ("ok", Build(maps, options));
    EXPECT_EQ(unlimited.size(), Content(L"maps.img").size());
    --*options.sizeLimit;
    EXPECT_EQ("exit", Build(maps, options));
    EXPECT_THAT(messages, ElementsAre(HasSubstr("enough room on the device")));
}

// Whatever the limit is, the maps and not the device are at fault.
TEST_F(MapImage, TellsWhenFilesFitNoImage) {
    const mpl::testing::MadeFamily_t family(cFamily);
    const std::filesystem::path notes = family.bundle / "Product1/00000001/NOTES.TXT";
    std::ofstream(notes) << '-';
    // Extends the one byte to 5 GiB without writing them, which takes hardly any room on file
    // systems with sparse files. The 16 GiB allowed below would hold the file, so the answer can't
    // depend on the limit.
    std::filesystem::resize_file(notes, std::uint64_t{5} << 30);
    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    ImageOptions_t large;
    large.sizeLimit = std::uint64_t{16} << 30;
    for (const ImageOptions_t& options : {ImageOptions_t(), large}) {
        EXPECT_EQ("exit", Build(maps, options));
        EXPECT_THAT(messages, ElementsAre(HasSubstr("Choose fewer")));
    }
}

TEST_F(MapImage, NeverReportsSuccessWhenCancelledOrOnAFullDisk) {
    const mpl::testing::MadeFamily_t family(cFamily);
    udb::Database_t maps;
    AddMapsInProductToDb(family.Product(), maps);
    // Cancels at the first poll, then at the second and so on, until a build needs no more polls
    // than it is allowed. Thus the places where the build polls are tried in turn, and none may
    // leave temporary files.
    int polls = 0;
    while (Build(maps, {}, polls) != "ok") {
        ASSERT_THAT(TemporaryFiles(), IsEmpty()) << polls;
        ++polls;
    }
    EXPECT_GT(polls, 20);
    const std::string whole = Content(L"maps.img");
    // The room stays below the size of the image, so none of these builds can succeed. An image of
    // 23,500 bytes would be tried with 0, 1000 and so on up to 23,000.
    for (std::size_t room = 0; room < whole.size(); room += 1000) {
        std::string answer;
        {
            const FullDisk_t disk(room);
            answer = Build(maps);
        }
        ASSERT_NE("ok", answer) << room;
        ASSERT_THAT(TemporaryFiles(), IsEmpty()) << room;
    }
}

}  // namespace
