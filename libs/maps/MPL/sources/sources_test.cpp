/*
 * Tests where map files come from: folders, disk images, the data factory, the choice of the best
 * map, and the spatial index. The folder tests write small files with Put() and read them through
 * MapsDatabase_t. Most factory tests install a MadeFamily_t, which stays in the product directory
 * until the test ends. Error texts are compared whole, so the order of their context lines is
 * checked too.
 */
#include <gmock/gmock.h>

#include "DSK/error.h"
#include "DSK/file_media.h"
#include "FIL/error.h"
#include "MPL/exception.h"
#include "MPL/sources/maps_database_bundle.h"
#include "MPL/sources/maps_database_image.h"
#include "MPL/testing.h"
#include "THR/cancel.h"
#include "WIN/error.h"
#include "support/test_folder.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::ElementsAre;

class MapsDatabase : public TestFolder_t {
protected:
    // Each call makes a new database over the folder, so it sees the files put there since the
    // last call.
    MapsDatabase_t Folder() const { return MapsDatabase_t(new MapsDatabaseBundle_t(mFolder)); }
};

TEST_F(MapsDatabase, ListsAFolderByExtension) {
    EXPECT_EQ(L"No maps found in image.\nImage: " + mFolder + L"\n",
              ReasonOf<MapException_t>([&] { Folder().FindAllMaps(); }));
    // A database over an empty folder can be made, but it counts as not open. Asking it for maps
    // is what throws.
    EXPECT_FALSE(Folder().IsOpen());
    Put(L"Z.QMP");
    // A lone QMP file is listed as a map. Once TRE files exist, as below, Z is missing from the
    // maps and remains only among the files.
    EXPECT_THAT(Folder().FindAllMaps(), ElementsAre(L"Z"));

    // B.tre is put before A.TRE, yet the lists come out sorted and take extensions in either case.
    // The last name makes a folder called sub.TRE, which must appear in no list despite its
    // extension.
    for (const wchar_t* name : {L"B.tre", L"A.TRE", L"README", L"S.SRT", L"sub.TRE/x"}) {
        Put(name);
    }
    const MapsDatabase_t database = Folder();
    EXPECT_THAT(database.FindAllMaps(), ElementsAre(L"A", L"B"));
    EXPECT_THAT(database.FindAllFiles(),
                ElementsAre(L"A.TRE", L"B.tre", L"README", L"S.SRT", L"Z.QMP"));
    EXPECT_THAT(database.FindAllSort(), ElementsAre(L"S"));
    EXPECT_TRUE(database.CompressedMaps());
    // Looking up a name respects case: the folder holds B.tre, not B.TRE.
    EXPECT_FALSE(database.FileExists(L"B.TRE"));
    EXPECT_THROW(MapsDatabaseBundle_t(mFolder + L"none/"), fil::FileNotFound_t);

    // A handle made by default has no database behind it, so the engine's open call reports a
    // failure.
    MDB_user_hndl_type_struct withoutDatabase;
    unt::File_t file;
    EXPECT_EQ(unt::Status_t::Failure, mdb_fopen(withoutDatabase, file, "A.TRE"));
}

TEST_F(MapsDatabase, FilesGoIntoAnImageAndComeOutAgain) {
    const std::string bytes(5000, 'x');
    Put(L"A.TRE", bytes);
    {
        const thr::CancelRequestedFunctor_t never;
        // The image is created, formatted, filled and committed within this block, so the disk
        // object that writes it is gone before the image is opened for reading.
        dsk::Disk_t disk(new FileMedia_t(mFolder + L"a.img", false, {}, never), 1,
                         dsk::LargestGeometryFittingIn(8 << 20), false);
        dsk::Partition_t& partition = disk.CreatePartition(
            L"Maps", dsk::PartitionParams_t(disk.UnpartitionedSectors()), true);
        partition.FormatForUserData();
        Folder().CopyFile(L"A.TRE", partition.RootDirectory());
        disk.Commit();
    }
    const MapsDatabase_t image(new MapsDatabaseImage_t(mFolder + L"a.img"));
    EXPECT_THAT(image.FindAllFiles(), ElementsAre(L"A.TRE"));
    char window[100];
    // The read asks for 100 bytes from 4990 in a file of 5000. It must return the 10 that are
    // there instead of throwing.
    EXPECT_EQ(10, image.OpenFile(L"A.TRE")->ReadAt(4990, window, sizeof window));

    image.ExtractFile(L"A.TRE", mFolder + L"out");
    EXPECT_EQ(bytes, Content(L"out"));
    Put(L"mine", "mine");
    // Images and folders alike refuse a target that exists, and its content must survive both
    // attempts.
    EXPECT_THROW(image.ExtractFile(L"A.TRE", mFolder + L"mine"), win::Error_t);
    EXPECT_THROW(Folder().ExtractFile(L"A.TRE", mFolder + L"mine"), win::Error_t);
    EXPECT_EQ("mine", Content(L"mine"));
}

// The resolution asked for is 20. In the second case both ranges hold it, and {18, 24} wins over
// the wider {16, 24}. In the seventh {24, 24} is too fine but still beats {19, 19}, which is too
// coarse. In the last {20, 20} holds 20 and so beats {21, 24}.
TEST(BestResolution, HoldingBeatsTooFineBeatsTooCoarse) {
    const struct {
        Resolution_t candidate, choice;
        bool candidateWins;
    } cases[] = {
        {{18, 22}, {16, 24}, false}, {{18, 24}, {16, 24}, true},  {{10, 12}, {14, 16}, false},
        {{10, 16}, {14, 16}, true},  {{22, 24}, {21, 23}, false}, {{21, 24}, {21, 23}, false},
        {{24, 24}, {19, 19}, true},  {{21, 24}, {20, 20}, false},
    };
    for (const auto& c : cases) {
        // The streamed pointer difference is the index of the case, which a failure then prints.
        EXPECT_EQ(c.candidateWins, FindBestResolution(20, c.candidate, c.choice) == c.candidate)
            << &c - cases;
    }
}

TEST_F(MapsDatabase, ChoosesTheBestMapOnlyFromACompleteList) {
    const std::string square = "line 6 0,0 256,256\n";
    // B, C and D cover the same square and A lies far to the east. B alone is given a level of 18
    // bits, so that the resolution can decide between maps at the same place.
    map_writer::WriteFiles("tile A\nline 6 900,900 990,990\ntile B\nlevel 0 bits=18\n" + square +
                               "tile C\n" + square + "tile D\n" + square,
                           mFolder);
    const std::string sound = Content(L"C.RGN");
    Put(L"C.RGN", "damaged");
    const MapsDatabase_t database = Folder();
    // D is sound and would hold the place, but one unreadable map must fail the whole search
    // rather than be skipped.
    EXPECT_THROW(database.FindBestMap(1, At(9, 9), unt::gcFullResolution), MdbException_t);

    Put(L"C.RGN", sound);
    EXPECT_EQ(L"D", database.FindBestMap(1, At(9, 9), unt::gcFullResolution));
    EXPECT_EQ(L"B", database.FindBestMap(1, At(9, 9), 18));
    // No map reaches -500. The first one is the answer then, although the squares of the others
    // lie nearer.
    EXPECT_EQ(L"A", database.FindBestMap(1, At(-500, 9), unt::gcFullResolution));
}

// Start() adds strategies only to the shared MapsDataFactory(). A factory made here has none,
// whether or not another test has started the library.
TEST(DataFactory, TellsThatTheLibraryWasNotStarted) {
    EXPECT_EQ(L"No strategy opens maps of this kind.\nmpl::Start() was not called.\n",
              ReasonOf<MapException_t>([] { MapsDataFactory_t().OpenTimeZoneMap({}); }));
}

TEST(DataFactory, ErrorsSayWhatWasBeingOpened) {
    const MadeFamily_t family(gcProduct);
    const std::wstring id = std::to_wstring(family.ProductId());
    const MapsDataFactory_t& factory = MapsDataFactory();
    EXPECT_EQ(L"Product 5 not found.\nRegion: 9\n",
              ReasonOf<MapException_t>([&] { factory.OpenMapsDatabase(5, gcMaps, 9, {}); }));
    EXPECT_EQ(L"Product 5 not found.\nProduct Id: 5\n",
              ReasonOf<MapException_t>([&] { factory.ProductExtents(5); }));
    // The innermost error comes first and each caller adds its lines below. The recipe has a base
    // map but no regions, so region 9 cannot be found.
    EXPECT_EQ(L"File not found looking for region 9\nProduct id: " + id + L"\nPath: " +
                  family.Product().ProductFolder() + L"\nOpening map\nMap product, leaf: " + id +
                  L", 9\n",
              ReasonOf<MapException_t>([&] { family.Open(9); }));
    EXPECT_EQ(L"Error finding MDR image file.\nFamily: " + std::to_wstring(family.id) +
                  L"\nMdr file name: \n",
              ReasonOf<fil::MediaUnavailable_t>([&] {
                  factory.OpenMdrDatabase(tdb::ProductDir().FindFamily(family.id),
                                          thr::CancelRequestedFunctor_t());
              }));

    const MapsDataFactory_t withoutStrategies;
    EXPECT_THROW(withoutStrategies.OpenBaseMapDatabase(family.Product(), {}), MapException_t);
    EXPECT_THROW(withoutStrategies.OpenTimeZoneMap({}), MapException_t);
    // The shared factory has its strategies by now, since the constructor of MadeFamily_t calls
    // Start(), yet it must still refuse a file on a device.
    EXPECT_THROW(ProductFileFactory().OpenProductFile(tdb::FileSystemType_t::Device, {}),
                 MapException_t);
}

// Claims to support every file system, so that the factory turns to it, and then fails each
// opening the way a damaged image does.
struct DamagedImages_t : OpenMapsDbStrategyIntf_t {
    MapsDatabase_t OpenMapsDatabase(const tdb::Product_t&, ContentCategory_t, std::uint32_t,
                                    const std::wstring&) const override {
        throw dsk::BadStream_t(__FILE__, __LINE__);
    }
    MapsDatabase_t OpenMdrDatabase(const tdb::Family_t&,
                                   const thr::CancelRequested_t&) const override {
        throw dsk::BadStream_t(__FILE__, __LINE__);
    }
    MapsDatabase_t OpenBaseMapDatabase(const tdb::Product_t&, const std::wstring&) const override {
        throw dsk::BadStream_t(__FILE__, __LINE__);
    }
    bool Supports(tdb::FileSystemType_t) const override { return true; }
};

TEST(DataFactory, ADamagedImageIsAnErrorOfMaps) {
    const MadeFamily_t family(gcProduct);
    MapsDataFactory_t factory;
    glo::AutoPtr<OpenMapsDbStrategyIntf_t> strategy(new DamagedImages_t);
    factory.AddOpenMapsDbStrategy(strategy);
    EXPECT_EQ(L"DSK File error when opening  " + family.Product().BaseMapName() +
                  L"\nProduct id: " + std::to_wstring(family.ProductId()) + L"\n",
              ReasonOf<MapException_t>([&] { factory.OpenBaseMapDatabase(family.Product(), {}); }));
    // An image that is missing gives fil::MediaUnavailable_t in the test above. A damaged one must
    // arrive as MapException_t, with nearly the same text behind the word DSK.
    EXPECT_EQ(L"DSK Error finding MDR image file.\nFamily: " + std::to_wstring(family.id) +
                  L"\nMdr file name: \n",
              ReasonOf<MapException_t>([&] {
                  factory.OpenMdrDatabase(tdb::ProductDir().FindFamily(family.id),
                                          thr::CancelRequestedFunctor_t());
              }));
}

TEST(DataFactory, FindsTheOutlineOfWhatAMapCoversNearAPlace) {
    const MadeFamily_t family(R"(product 1
        base
        tile A
        area 0x4B 0,0 90,0 90,90
        area 0x4A 0,0 90,0 90,90
        area 0x4A 500,0 590,0 590,90
    )");
    const MapFactory_t factory = family.Factory();
    // The west edge is enough to tell which outline was found: they begin at 0 and at 500 units.
    // The last box, from 200 to 300, lies in the gap between them and must find nothing.
    const auto westOfOutline = [&](const geo::Box_t& box) -> std::optional<std::int32_t> {
        unt::mdb_ual_type_tag outline;
        const bool isFound = MapsDataFactory().LoadMapBoundingPoly(
            family.ProductId(), factory.BaseMap(), box, 0, outline);
        return isFound ? std::optional(outline.bbox.west) : std::nullopt;
    };
    EXPECT_EQ(At(0, 0).Lon(), westOfOutline(BoxFrom(10, 10, 20, 20)));
    EXPECT_EQ(At(500, 0).Lon(), westOfOutline(BoxFrom(510, 10, 520, 20)));
    EXPECT_EQ(std::nullopt, westOfOutline(BoxFrom(200, 10, 300, 20)));
}

// The order of a search shows how the tree was split.
TEST(SpatialBoxIndex, SplitsAFullNodeInItsOwnWay) {
    // Nine equal boxes leave nothing to sort by except the splitting itself. The search box is the
    // single point 0,0, a corner of them all, so every entry is found.
    SpatialBoxIndex_t index;
    for (std::uint32_t id = 1; id <= 9; ++id) {
        index.insert({id, {10, 10, 0, 0}});
    }
    std::vector<std::uint32_t> found;
    for (const auto entry : index.find(BoxFrom(0, 0, 0, 0))) {
        found.push_back(entry->first);
    }
    EXPECT_THAT(found, ElementsAre(1, 2, 3, 4, 8, 5, 6, 7, 9));
}

}  // namespace
