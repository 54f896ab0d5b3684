// What all tables of a trimmed index stand on.
#include <gtest/gtest.h>

#include "MIC/MDR/accelerators.h"
#include "MIC/MDR/feature_types.h"
#include "MIC/MDR/kept_maps.h"
#include "MIC/MDR/table_writer.h"
#include "MIC/MDR/trimmer.h"
#include "UNT/index/file/records.h"
#include "UNT/index/testing.h"
#include "support/full_disk.h"
#include "support/test_folder.h"

namespace mdr {
namespace {

using unt::testing::MadeIndex_t;

// Keeps the order and any repeats, which some tests below rely on.
std::vector<mic::TileId_t> Ids(std::initializer_list<std::uint32_t> numbers) {
    std::vector<mic::TileId_t> ids;
    for (const std::uint32_t number : numbers) {
        ids.push_back(mic::TileId_t{number});
    }
    return ids;
}

// ELM lies in two maps, so dropping B takes a record from the middle of the sorted streets, and
// the id 300 needs more than one byte.
const std::string cThreeMaps = R"(
    tile A id=7
    street ASH
    street ELM
    tile B id=8
    street ELM
    street OAK
    tile C id=300
    street FIR
    index I version=1)";

TEST(KeptMaps, NumbersRecordsAnew) {
    MadeIndex_t index(cThreeMaps);
    // Asked for out of order; the ids come back rising, and the maps are numbered in that order.
    const KeptMaps_t maps(index, Ids({300, 7}));
    EXPECT_EQ((std::vector<std::uint32_t>{7, 300}), maps.Ids());
    // C moves from 3 to 2 because B is gone. Asking for B itself throws and does not answer 0.
    EXPECT_EQ(2u, maps.Renumber(3));
    EXPECT_THROW(maps.Renumber(2), Exception_t);
    EXPECT_FALSE(maps.AreAll());

    // ASH, ELM of A, ELM of B, FIR, OAK of B
    const KeptRecords_t streets = maps.fetch_rnums(index, RecordKind_t::Streets);
    EXPECT_EQ(3u, streets.size());
    EXPECT_EQ(3u, maps.CountOf(RecordKind_t::Streets));
    std::vector<std::uint32_t> kept, newNumbers, firstFrom;
    streets.ForEach([&](std::uint32_t number) { kept.push_back(number); });
    // Goes one past the five streets to show what happens beyond the end.
    for (std::uint32_t number = 1; number <= 6; ++number) {
        newNumbers.push_back(streets.find_old_rnum_idx(number));
        firstFrom.push_back(streets.FirstFrom(number));
    }
    EXPECT_EQ((std::vector<std::uint32_t>{1, 2, 4}), kept);
    // 0 stands for a dropped record as well as for one past the end.
    EXPECT_EQ((std::vector<std::uint32_t>{1, 2, 0, 3, 0, 0}), newNumbers);
    // A dropped record answers the new number of the next kept one: 3 leads to FIR, which is now
    // 3. With none left, the answer is one more than the count.
    EXPECT_EQ((std::vector<std::uint32_t>{1, 2, 3, 3, 4, 4}), firstFrom);
    EXPECT_TRUE(maps.fetch_rnums(index, RecordKind_t::Features).empty());
}

TEST(KeptMaps, RefusesIdsThatAreUnknownOrRepeated) {
    MadeIndex_t index(cThreeMaps);
    // One unknown id is enough to refuse the request, although 7 exists.
    EXPECT_THROW(KeptMaps_t(index, Ids({7, 9})), Assert_t);
    EXPECT_THROW(KeptMaps_t(index, Ids({7, 7})), Assert_t);
    // Refused even though the index has this map, because it is made without a version.
    MadeIndex_t withoutLists("tile A id=7\nindex I");
    EXPECT_THROW(KeptMaps_t(withoutLists, Ids({7})), Assert_t);
}

TEST(KeptRecords, HoldManyWords) {
    KeptRecords_t records(1000);
    // Both ends of the range, and numbers on and beside multiples of 64, so that counting has to
    // go on from one word to the next.
    for (const std::uint32_t number : {1, 63, 64, 128, 1000}) {
        records.Add(number);
    }
    EXPECT_THROW(records.Add(0), Exception_t);
    EXPECT_THROW(records.Add(1001), Exception_t);
    // Comes after the last Add and before the size and the new numbers are asked for.
    records.Count();
    EXPECT_EQ(5u, records.size());
    EXPECT_EQ(3u, records.find_old_rnum_idx(64));
    EXPECT_EQ(5u, records.find_old_rnum_idx(1000));
    // The next kept record after 65 is 128, the fourth.
    EXPECT_EQ(4u, records.FirstFrom(65));
    EXPECT_EQ(6u, records.FirstFrom(1001));
}

struct Record_t {
    std::uint32_t a = 0, b = 0, c = 0;
};

class NewFile : public TestFolder_t {
protected:
    // Closes the output first, so that bytes still in its buffer reach the file. Nothing can be
    // written afterwards, which is why tests call it last.
    std::string Stored() {
        mOut.Close();
        return Content(L"new");
    }

    // Declared before the output, which is constructed with it.
    Progress_t mProgress{{}, 1};
    Output_t mOut{mFolder + L"new", mProgress};
};

TEST_F(NewFile, HasTheFlagsAndTheSizeOfItsRecords) {
    // Each field has a width, a member and a flag. The width 0 drops b together with its flag 2,
    // so that 1 and 4 remain and the flags are 5.
    const RecordForm_t<Record_t> form(
        {{16, &Record_t::a, 1}, {0, &Record_t::b, 2}, {8, &Record_t::c, 4}});
    // Makes the table begin at 4, so that its offset can't be right by chance.
    mOut.Append("....");
    TableWriter_t table(mOut);
    // The lowest byte goes first: 0x4241 is stored as AB, and 0x43 follows as C.
    form.Write({0x4241, 0xFFFF, 0x43}, table);
    form.Write({0x4544, 0xFFFF, 0x46}, table);
    const unt::Table_t made = table.Finish(form.Bytes(), form.Flags());
    EXPECT_EQ((std::array<std::uint32_t, 5>{4, 6, 3, 2, 5}),
              (std::array{made.ofs, made.sz, made.rec_sz, made.cnt, made.flags}));

    TableWriter_t packed(mOut);
    // Bits fill a byte from its lowest: 0x0F + (0x2 << 5) = 0x4F, and the rest of the second byte
    // is 0.
    packed.Put(0x0F, 5);
    packed.Put(0x2, 5);
    const unt::Table_t bits = packed.FinishPacked(5, 0);
    // For a packed table the size and the record size count bits: two records of 5 make 10. The
    // offset is 4 + 6 bytes.
    EXPECT_EQ((std::array<std::uint32_t, 4>{10, 10, 5, 2}),
              (std::array{bits.ofs, bits.sz, bits.rec_sz, bits.cnt}));
    // 0x100 needs nine bits and the field has eight. The twelve bytes below show that nothing of
    // this record is stored.
    EXPECT_THROW(form.Write({0, 0, 0x100}, packed), Exception_t);
    EXPECT_EQ(std::string("....ABCDEF\x4F\0", 12), Stored());
}

// Before and after the bytes have left the buffer, and across its edge.
TEST_F(NewFile, CanBeChangedWhereItIsWritten) {
    constexpr std::uint32_t cSize = 100'000;
    for (std::uint32_t i = 0; i < cSize; i += 10) {
        mOut.Append("0123456789");
    }
    std::string expected;
    for (std::uint32_t i = 0; i < cSize / 10; ++i) {
        expected += "0123456789";
    }
    // The step is no multiple of 10, so the changes meet the digits at different places; the bound
    // keeps all three bytes within what is written.
    for (std::uint32_t at = 3; at < cSize - 3; at += 1021) {
        mOut.Overwrite(at, std::array<std::uint8_t, 3>{'a', 'b', 'c'});
        expected.replace(at, 3, "abc");
    }
    // Overwriting must not move the end, or the next Append would land elsewhere.
    EXPECT_EQ(cSize, mOut.Position());
    mOut.Append("end");
    EXPECT_TRUE(expected + "end" == Stored());
}

TEST(Accelerators, TellTheirLengthInItsLowBits) {
    // The number of zero bits below the lowest set one tells how many more bytes follow, up to
    // three. 128 needs two bytes: 128 * 4 + 2 = 0x0202. 16384 needs three: 16384 * 8 + 4 =
    // 0x020004. With four bytes the lowest three bits are all 0, and the length is shifted by
    // three. The cases stand on both sides of each change of size.
    const struct {
        std::uint32_t length;
        std::string stored;
    } cases[] = {{0, "\x01"},
                 {127, "\xFF"},
                 {128, "\x02\x02"},
                 {16383, "\xFE\xFF"},
                 {16384, {"\x04\x00\x02", 3}},
                 {2097151, "\xFC\xFF\xFF"},
                 {2097152, {"\x00\x00\x00\x01", 4}}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.stored, form_var_sz_fld(c.length)) << c.length;
    }
}

TEST_F(NewFile, HasAnEntryForEachNewBeginning) {
    MadeIndex_t index(unt::testing::cSortRecipe + "tile A\nindex I");
    // Keys of three bytes; 300 features need numbers of two.
    AcceleratorEntries_t entries(index, 3, 300);
    // Cut to Abe, so the ABE that follows begins alike and gets no entry of its own.
    entries.Add("Abel", 1);
    entries.Add("ABE", 2);  // sorts alike
    entries.Add("Ac", 3);
    // The last argument brings an entry although the key is the same as before.
    entries.Add("Ac", 299, true);
    Accelerators_t tables;
    // An empty table is not stored and uses up no number: the next one still gets 1.
    EXPECT_EQ(0u, tables.Add(""));
    EXPECT_EQ(1u, tables.Add(entries.Table()));
    // Three bytes before the entries and three entries of five. The first byte is the length of
    // the other 17: 17 * 2 + 1 = 0x23. Ac is filled up with a zero, and 299 is stored as 2B 01.
    EXPECT_EQ(18u, tables.pack_accel_tbls(mOut).sz);
    // Entries of five bytes, with keys of three and numbers of two.
    EXPECT_EQ(std::string("\x23\x1B\x02"
                          "Abe\x01\0"
                          "Ac\0\x03\0"
                          "Ac\0\x2B\x01",
                          18),
              Stored());
}

TEST(FeatureTypes, FollowFromGroups) {
    using enum TypeList_t;
    // All cases have subtype 5, which comes back as the type itself or as the last byte. Group 2
    // has both a plain and an extended type, 20 only an extended one and 9 only a plain one.
    const struct {
        std::uint8_t group;
        bool isExtended;
        std::optional<flist_info_type> expected;
    } cases[] = {
        {1, false, flist_info_type{Points, 5, 0}},
        {9, false, flist_info_type{Points, 5, 0}},
        {2, false, flist_info_type{Points, 0x2A, 5}},
        {8, false, flist_info_type{Points, 0x30, 5}},
        {16, false, flist_info_type{Points, 0x32, 5}},
        {65, false, flist_info_type{Areas, 5, 0}},
        {20, false, std::nullopt},
        {2, true, flist_info_type{ExtendedPoints, 0x0B, 5}},
        {20, true, flist_info_type{ExtendedPoints, 0x3E, 5}},
        {64, true, flist_info_type{ExtendedAreas, 0x0A, 5}},
        {9, true, std::nullopt},
    };
    for (const auto& c : cases) {
        // Printed as a number; a std::uint8_t would appear as a character.
        EXPECT_EQ(c.expected, set_flist_entry(c.group, 5, c.isExtended)) << int{c.group};
    }
}

class Trimming : public TestFolder_t {};

TEST_F(Trimming, KeepsTheMapsAndTellsItsProgress) {
    MadeIndex_t index(cThreeMaps);
    std::vector<int> percents;
    const auto note = [&](unsigned char percent) {
        percents.push_back(percent);
        return true;
    };
    // The callback answers true each time, which lets the trim run to its end.
    Trimmer_t(index).TrimMdr(mFolder + L"I.MDR", Ids({300, 7}), note);
    EXPECT_EQ(0, percents.front());
    EXPECT_EQ(100, percents.back());

    // Opens the written file as an index of its own, so the checks below see what a reader would.
    MadeIndex_t trimmed(FolderHost_t::Files_t{{"I.MDR", Content(L"I.MDR")}});
    std::uint32_t id = 0;
    EXPECT_EQ(2u, trimmed.maps.cnt);
    // The second map is C with the id 300, although it was asked for first.
    EXPECT_EQ(unt::Status_t::Ok, MDB_mdr_map_rnum_to_id(trimmed, 2, id));
    EXPECT_EQ(300u, id);
    EXPECT_EQ(1252, trimmed.code_page);
    EXPECT_EQ(0u, trimmed.labels.sz);
}

TEST_F(Trimming, KnowsItsSizeBeforehand) {
    // A header, two ids, and three streets of 8 bytes; and 15 percent more.
    MadeIndex_t small(cThreeMaps);
    // 804 bytes with 15 percent more are 924.6, and the fraction is dropped. The streets are 24 of
    // them.
    EXPECT_EQ(924u, Trimmer_t(small).EstimateSize(Ids({300, 7})));

    std::string recipe = unt::testing::cSortRecipe;
    // Four maps with equally many records, so that keeping two leaves about half of each kind.
    for (int map = 1; map <= 4; ++map) {
        const std::string id = std::to_string(map);
        recipe += "tile T" + id + " id=" + id + "\nnation LAND\nstate S" + id +
                  " nation=1\ntown A" + id + " state=1\ntown B" + id + " state=1\n";
        for (int i = 0; i < 500; ++i) {
            const std::string number = std::to_string(i);
            recipe += "street N" + number + " town=" + std::to_string(1 + i % 2) + "\ncode C" +
                      number + "\nfeature F" + number + " group=" + std::to_string(1 + i % 3) +
                      " town=1\n";
        }
    }
    for (const char* version : {"1", "2"}) {
        SCOPED_TRACE(version);
        MadeIndex_t index(recipe + "index I version=" + version);
        const std::uint64_t estimate = Trimmer_t(index).EstimateSize(Ids({1, 3}));
        Trimmer_t(index).TrimMdr(mFolder + L"I.MDR", Ids({1, 3}));
        // The estimate must lie above the real size, but below one and a half times that: for 1000
        // bytes, between 1001 and 1499.
        EXPECT_LT(Content(L"I.MDR").size(), estimate);
        EXPECT_GT(Content(L"I.MDR").size() * 3 / 2, estimate);
    }
}

TEST_F(Trimming, StopsWhenAsked) {
    MadeIndex_t index(cThreeMaps);
    const auto stop = [](unsigned char) { return false; };
    EXPECT_THROW(Trimmer_t(index).TrimMdr(mFolder + L"I.MDR", Ids({7}), stop), Abort_t);
    // Nothing readable is left under the name of the new file after a stop.
    EXPECT_EQ("", Content(L"I.MDR"));
}

TEST_F(Trimming, FailsWhenTheDiskIsFull) {
    MadeIndex_t index(cThreeMaps);
    // Less room than the trim needs. The failed write must surface as an exception and not leave a
    // short file that passes for a finished one.
    const FullDisk_t full(700);
    EXPECT_THROW(Trimmer_t(index).TrimMdr(mFolder + L"I.MDR", Ids({7})), Exception_t);
}

}  // namespace
}  // namespace mdr
