/*
 * Builds lists of maps byte by byte and checks what becomes of them in a database and when they
 * are copied out of an image. Record puts the type and a 16-bit length before the content. The
 * fixture's Read and Receive first store the bytes in the test folder and then call the code under
 * test. Read fills the same mDatabase throughout a test, so maps of an earlier call are still
 * there at the next unless they are cleared.
 */
#include "DXH/files/kvx_file.h"

#include <gtest/gtest.h>

#include "BIN/record.h"
#include "DSK/file_media.h"
#include "DXH/exception.h"
#include "UDB/database/database.h"
#include "support/plain_image.h"
#include "support/test_folder.h"

namespace {

std::string Record(char type, const std::string& content) {
    bin::stringstream record;
    record << type << static_cast<std::uint16_t>(content.size());
    return record.str() + content;
}

// The length is given because the string would otherwise end at its first zero. The 6 bytes are
// four letters, the zero behind them and the flag of an automatic label.
const std::string cVolume = Record('V', std::string("Card\0\0", 6));
// Map 3 of product 7, three texts, the number 42 and the 0 that ends the numbers: 8 + 18 + 8 = 34
// bytes.
const std::string cMap =
    Record('L', std::string("\7\0\0\0\3\0\0\0Trails\0North\0Land\0\x2A\0\0\0\0\0\0\0", 34));

class KvxFile : public TestFolder_t {
protected:
    bool Read(const std::string& list) {
        Put(L"list", list);
        return dxh::ReadKvxFile(mFolder + L"list", mDatabase);
    }
    void Receive(const std::string& image) {
        Put(L"maps.img", image);
        const glo::SmartPtr_t<dsk::Media_t> media =
            new mpl::FileMedia_t(mFolder + L"maps.img", true, {}, thr::CancelRequestedFunctor_t());
        dxh::ReceiveKvxFile(media, mFolder + L"received");
    }

    udb::Database_t mDatabase;
};

TEST_F(KvxFile, BecomesMapsAndTheLabelOfTheVolume) {
    // It has the ids of cMap but another name, which shows whether reading overwrites it.
    mDatabase.map_insert({3, L"was here", 7, L"", L""});
    jnl::Journal_t undo;
    mDatabase.record_to(&undo);
    // Map 4 of the same product, without a list of numbers. It comes twice below but is added
    // once, which makes two maps in all.
    const std::string other = Record('L', std::string("\7\0\0\0\4\0\0\0A\0B\0C\0", 14));
    ASSERT_TRUE(Read(other + cMap + Record('?', "unknown") + other + cVolume));
    // The journal is in place again, yet has recorded nothing.
    EXPECT_EQ(&undo, mDatabase.RecordJournal());
    EXPECT_TRUE(undo.IsEmpty());
    EXPECT_EQ(L"Card", mDatabase.Volume().Label());
    ASSERT_EQ(2u, mDatabase.Maps().size());
    EXPECT_EQ(L"was here", mDatabase.Maps().begin()->Name().Str());

    mDatabase.map_clear();
    ASSERT_TRUE(Read(cMap));
    const udb::Map_t& map = *mDatabase.Maps().begin();
    EXPECT_EQ(L"Trails North Land",
              map.ProductName() + L' ' + map.Name().Str() + L' ' + map.RegionName());
    EXPECT_EQ(std::vector<std::uint32_t>{42}, map.ExtraNumbers());
}

TEST_F(KvxFile, HasNamesInWhateverCodePage) {
    const std::string ids("\7\0\0\0\3\0\0\0", 8);
    ASSERT_TRUE(Read(
        Record('V', std::string("M\xFCnchen\0\0", 9)) +
        Record('L', ids + std::string("Trails\xAE\0N\xC3\xB6rd\0\x81\x8D\x8F\x90\x9D\0", 20))));
    EXPECT_EQ(L"München", mDatabase.Volume().Label());
    const udb::Map_t& map = *mDatabase.Maps().begin();
    EXPECT_EQ(L"Trails®", map.ProductName());
    EXPECT_EQ(L"Nörd", map.Name().Str());
    EXPECT_EQ(5u, map.RegionName().size()) << "of another alphabet";
}

TEST_F(KvxFile, ChangesNothingWhenDamagedOrEmpty) {
    mDatabase.map_insert({1, L"was here", 7, L"", L""});
    EXPECT_TRUE(Read(""));
    // The first list breaks off in its second record, where 17 of the 34 announced bytes follow.
    // In the second, "short" has 5 bytes where the two ids alone take 8. The third holds neither a
    // map nor a volume.
    for (const std::string& list :
         {cMap + cMap.substr(0, 20), cMap + Record('L', "short"), Record('?', "unknown")}) {
        EXPECT_FALSE(Read(list));
    }
    EXPECT_FALSE(dxh::ReadKvxFile(mFolder + L"missing", mDatabase));
    // Not even the good first record of a damaged list was added.
    EXPECT_EQ(1u, mDatabase.Maps().size());
}

TEST_F(KvxFile, IsCopiedOutOfAnImage) {
    Receive(plain_image::Write({{{{"A.TRE", "map"}, {"KORVENDA.KVX", cMap}}}}));
    EXPECT_EQ(cMap, Content(L"received"));
    Put(L"received", "old");
    // The name in small letters isn't taken for the list, so nothing is copied and the old local
    // file isn't emptied.
    Receive(plain_image::Write({{{{"A.TRE", "map"}, {"korvenda.kvx", cMap}}}}));
    EXPECT_EQ("old", Content(L"received"));
}

TEST_F(KvxFile, IsNotCopiedOutOfADamagedImage) {
    const std::string image = plain_image::Write({{{{"KORVENDA.KVX", cMap}}}});
    constexpr std::size_t cFirstRecord = 4096 + 512;  // behind that of the root itself
    constexpr std::size_t cFileSize = 12;             // in a record
    constexpr std::size_t cEndOfRoot = 10240;
    std::string tooLong = image;
    // In little-endian order this is a size of 1 GiB, far beyond the end of the image.
    tooLong.replace(cFirstRecord + cFileSize, 4, "\0\0\0\x40", 4);
    for (const std::string& damaged :
         {std::string("no image"), image.substr(0, 4096), image.substr(0, cEndOfRoot),
          plain_image::Write({}), tooLong}) {
        SCOPED_TRACE(damaged.size());
        EXPECT_THROW(Receive(damaged), dxh::BadStream_t);
    }
    // None of the failed attempts has left a file behind.
    EXPECT_EQ("(missing)", Content(L"received"));
}

}  // namespace
