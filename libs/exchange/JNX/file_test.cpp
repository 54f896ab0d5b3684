#include "JNX/file.h"

#include <gmock/gmock.h>

#include <fstream>

#include "FIL/error.h"
#include "JNX/clip_image.h"
#include "JNX/paints.h"
#include "JNX/testing.h"
#include "support/damaged_input.h"
#include "support/full_disk.h"
#include "support/test_folder.h"

namespace jnx {
namespace {

using namespace jnx::testing;
using ::testing::ElementsAre;
using ::testing::EndsWith;

const std::string cNone;

class JnxFile : public TestFolder_t {
protected:
    File_t& Read(const std::string& bytes) {
        Put(L"a.jnx", bytes);
        return Reread();
    }
    File_t& Reread() {
        mFile.Read(mPath);
        return mFile;
    }
    std::string Bytes() const { return Content(L"a.jnx"); }

    std::string Data(std::uint32_t id) {
        std::vector<char> jpeg;
        mFile.ReadImageData(*mFile.GetTile(id), jpeg);
        return {jpeg.begin(), jpeg.end()};
    }
    std::string States() {
        std::string states;
        for (const TilePtr_t& tile : Reread().AllTiles()) {
            states += std::to_string(static_cast<int>(tile->info->state));
        }
        return states;
    }
    void Complete(std::uint32_t id, const std::string& image) {
        Put(L"download", image);
        mFile.DownloadCompleted(id, mFolder + L"download");
    }

    // Tiles 0 to 2 on level 5, and 3 on level 2.
    void WriteSkeleton(std::uint32_t version = 4) {
        File_t file = EmptyFile(version);
        for (std::uint32_t id = 0; id < 4; ++id) {
            AddPendingTile(file, id, id < 3 ? 5 : 2);
        }
        file.WriteSkeleton(mPath);
        Reread();
    }

    // As a device reads a file of version 4: by header and layer table alone.
    std::vector<std::string> SeenByADevice() const {
        const std::string bytes = Bytes();
        const auto number = [&](std::size_t at) {
            std::uint32_t value = 0;
            bytes.copy(reinterpret_cast<char*>(&value), 4, at);
            return value;
        };
        std::vector<std::string> data;
        for (std::size_t level = 0, record = 52; level < number(24); ++level, record += 17) {
            for (std::size_t tile = 0, entry = number(record + 4); tile < number(record);
                 ++tile, entry += 28) {
                data.push_back(bytes.substr(number(entry + 24), number(entry + 20)));
            }
        }
        return data;
    }

    const std::wstring mPath = mFolder + L"a.jnx";
    File_t mFile;
};

// Version 3 with one level and one tile of "old", and a block of that version without downloads.
std::string OldFile(int blockVersion, bool hasReservedArea = false) {
    Bytes_t block;
    block.Raw(std::string(hasReservedArea ? 788 : 0, 'r'))
        .Add(blockVersion, std::string("Old"), cNone, cNone, short{6});
    if (blockVersion >= 2) {
        block.Add(std::string("fourth"));
    }
    block.Add(1, cNone, std::string("second"), cNone, 7);
    const int table = 60 + static_cast<int>(block.Str().size());
    return Bytes_t()
        .Add(3, 77, 1000, 1000, 0, 0, 1, 0, 12345, 0, 0, hasReservedArea ? 60 : 0)
        .Add(1, table, 2388)
        .Raw(block.Str())
        .Add(1000, 1000, 0, 0, short{1}, short{1}, 3, table + 28)
        .Raw("oldSkyquilt")
        .Str();
}

TEST_F(JnxFile, ReadsAndRewritesLiteralBytes) {
    ASSERT_EQ(355u, SmallFile().size());
    Read(SmallFile());
    EXPECT_EQ(25u, mFile.Header().drawOrder);
    EXPECT_NEAR(256, mFile.Layers().at(7).CalculateSemisPerPixel(), 0.1);
    EXPECT_EQ("\xff\xd8" + std::string(200, 'd'), Data(0));
    EXPECT_FALSE(mFile.GetTile(1));
    EXPECT_THROW(mFile.ReadTileImage(*mFile.GetTile(0)), InvalidFileException_t);
    EXPECT_THROW(Complete(0, "\xff\xd8x"), InvalidFileException_t);

    mFile.DownloadStarted(0);
    mFile.AllDownloadsCompleted();
    EXPECT_EQ(SmallFile(), Bytes());
}

TEST_F(JnxFile, TellsWhatIsWrong) {
    const auto errorWith = [&](std::size_t at, char byte) -> std::string {
        std::string bytes = SmallFile();
        bytes[at] = byte;
        try {
            Read(bytes);
            return Data(0).substr(0, 0);
        } catch (const FileException_t& error) {
            EXPECT_EQ(mPath, error.Path());
            return error.ExceptionName() + " " + Narrow(error.Reason());
        }
    };
    EXPECT_EQ("jnx::InvalidFileException_t Missing End of File", errorWith(354, 'x'));
    EXPECT_EQ("jnx::FutureFileException_t ", errorWith(0, 5));
    EXPECT_EQ("jnx::FutureFileException_t Unknown supplemental info version", errorWith(69, 10));
    for (const std::size_t highByte : {11, 27, 47, 55, 59, 122, 142, 146}) {
        EXPECT_EQ("jnx::InvalidFileException_t ", errorWith(highByte, 0x7f)) << highByte;
    }
    EXPECT_EQ("jnx::InvalidFileException_t ", errorWith(69, 0));
    EXPECT_EQ("jnx::InvalidFileException_t ", errorWith(56, 0));  // its table over the header
    EXPECT_THROW(mFile.Read(mFolder + L"none"), FileOpenException_t);
}

TEST_F(JnxFile, KeepsTheDataOfOlderFilesWhenTheirTablesGrow) {
    for (const std::string& bytes : {OldFile(1), OldFile(7), OldFile(2, true)}) {
        Read(bytes).DrawOrder(50);
        EXPECT_EQ(bytes, Bytes());
        mFile.ReadHeader(mPath, false);
        mFile.AllDownloadsCompleted();
        Reread();
        EXPECT_EQ("\xff\xd8old", Data(0));
        EXPECT_EQ(L"second", mFile.SupplementalInfo().providerLayers.at(7).texts[1]);
        EXPECT_EQ(77u, mFile.Header().reservedWord);
        EXPECT_EQ(0u, mFile.Header().providerId);
    }
}

TEST_F(JnxFile, FillsTileByTileAndThenShowsDevicesWhatIsComplete) {
    WriteSkeleton();
    const std::size_t skeletonSize = Bytes().size();
    Complete(2, "\xff\xd8two");
    EXPECT_EQ(skeletonSize + 3, Bytes().size());
    Complete(3, "\xff\xd8three");
    Complete(9, "\xff\xd8nobody's");
    mFile.DownloadStarted(0);
    Complete(1, "\xff\xd8");
    EXPECT_THROW(mFile.DownloadCompleted(0, mFolder + L"none"), fil::FilePermissionError_t);
    EXPECT_EQ("4134", States());
    EXPECT_THAT(SeenByADevice(), ElementsAre());

    mFile.HideFailedDownloads();
    EXPECT_THAT(SeenByADevice(), ElementsAre("three", "two"));
    EXPECT_TRUE(mFile.QueueFailedDownloads());
    EXPECT_FALSE(mFile.QueueFailedDownloads());
    Complete(0, "\xff\xd8zero");
    EXPECT_EQ("4404", States());
    EXPECT_TRUE(mFile.HasIncompleteDownloads());

    mFile.AllDownloadsCompleted();
    EXPECT_THAT(SeenByADevice(), ElementsAre("three", "zero", "two"));
    EXPECT_EQ(skeletonSize + 12, Bytes().size());

    mFile.DrawOrder(44);
    mFile.ReadLayer(mPath, 5);
    EXPECT_EQ(44u, mFile.Header().drawOrder);
    EXPECT_FALSE(mFile.GetTile(0));
    EXPECT_EQ("\xff\xd8two", Data(2));
}

TEST_F(JnxFile, OfVersion2HasNoMarkerBehindItsData) {
    WriteSkeleton(2);
    Complete(0, "\xff\xd8zero");
    EXPECT_THAT(Bytes(), EndsWith("zero"));
    EXPECT_EQ("0400", States());
}

TEST_F(JnxFile, ChangesOnlyTheStateOfAnEntryWithAltitudes) {
    const auto info = [](int id) {
        return Bytes_t().Add(id, 0, cNone, false, 9, 9, true, 1.5, 0, 0, true, 2.5, true).Str();
    };
    const std::string entry = Bytes_t().Add(9, 9, 0, 0, 0, 0, 0).Str();
    const std::string bytes =
        Bytes_t()
            .Add(2, 0, 9, 9, 0, 0, 1, 0, 0, 0, 0, 0, 0, 195, 1)
            .Add(8, cNone, cNone, cNone, short{0}, cNone, 1, cNone, cNone, cNone, 7)
            .Add(2, 1, 2, 195, 1, 2)
            .Raw(info(0) + info(1) + entry + entry)
            .Str();
    Read(bytes).DownloadCancelled(0);
    std::string expected = bytes;
    expected.at(109) = 2;
    EXPECT_EQ(expected, Bytes());
}

TEST_F(JnxFile, StaysReadableWhenTheDiskFillsUp) {
    WriteSkeleton();
    const std::string image = "\xff\xd8" + std::string(100, 'x');
    Put(L"download", image);
    const std::string before = Bytes();
    for (const int room : {0, 50, 95}) {
        const FullDisk_t full(before.size() + room);
        EXPECT_THROW(mFile.DownloadCompleted(0, mFolder + L"download"), FileWriteException_t);
        EXPECT_EQ(before, Bytes());
    }
    Complete(0, image);
    EXPECT_EQ(image, Data(0));
}

TEST_F(JnxFile, CutsADownloadToItsClipBox) {
    File_t file = EmptyFile();
    AddPendingTile(file, 0, 1, Box(1000, 59, 0, -941));
    AddPendingTile(file, 1, 1, Box(1000, 1999, 0, 999));
    AddPendingTile(file, 2, 1, Box(1500, 1000, 500, 0));
    AddPendingTile(file, 3, 1);
    file.GetTile(3)->info->clipBox = {};
    file.WriteSkeleton(mPath);
    Reread();
    Complete(0, Jpeg(250, 10));
    Complete(1, Jpeg(250, 10));
    Complete(2, "\xff\xd8 but no image");
    Complete(3, "\xff\xd8whole");
    EXPECT_EQ("4434", States());
    EXPECT_EQ("\xff\xd8whole", Data(3));

    Tile_t& east = *mFile.GetTile(0);
    mFile.ReadTileImage(east);
    EXPECT_EQ(15, east.entry.width);
    EXPECT_EQ(gdi::Size_t(15, 10), east.image->Size());
    EXPECT_LT(0xf0u, *east.image->NativeBitmap()->At(0, 0) & 0xff);
    EXPECT_EQ(1, mFile.GetTile(1)->entry.width);

    bin::stringstream out;
    std::uint16_t width = 0;
    std::uint16_t height = 0;
    Put(L"a.jpg", Jpeg(100, 50));
    ClipImage(mFolder + L"a.jpg", out, Box(1000, 1000, 0, 0), Box(500, 500, 0, 0), width, height);
    EXPECT_EQ(25, height);
    EXPECT_THROW(ClipImage(mFolder + L"a.jpg", out, Box(1000, 1000, 0, 0), Box(500, 500, 0, -1),
                           width, height),
                 Exception_t);
}

TEST_F(JnxFile, SurvivesDamage) {
    WriteSkeleton();
    Complete(1, Jpeg(8, 8));
    ForEachDamagedFile({{"own", Bytes()}, {"old", OldFile(7)}},
                       [&](const NamedFiles_t& files) {
                           for (const auto& [name, bytes] : files) {
                               std::ofstream(Narrow(mPath)) << bytes;
                               try {
                                   mFile.ReadLayer(mPath, 5);
                                   for (const TilePtr_t& tile : Reread().AllTiles()) {
                                       mFile.ReadTileImage(*tile);
                                   }
                                   mFile.DownloadCompleted(0, mFolder + L"download");
                                   mFile.AllDownloadsCompleted();
                                   EXPECT_TRUE(mFile.TryRead(mPath));
                               } catch (const InvalidFileException_t&) {
                               } catch (const base::except::OutOfRange_t&) {
                               }
                           }
                       },
                       {.cuts = 40,
                        .mutations = 300,
                        .places = {},
                        .largestAllocation = 513 << 20});  // an image may announce a large picture
}

TEST(JnxPaints, HaveTheirIcon) {
    EXPECT_NE(0u, *SkyquiltIcon()->NativeBitmap()->At(8, 8));
}

}  // namespace
}  // namespace jnx
