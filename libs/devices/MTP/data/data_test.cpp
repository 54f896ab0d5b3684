/*
 * Checks the byte forms of strings, arrays, dates and data sets against fixed examples. The last
 * test feeds damaged bytes to the readers and accepts a result within the data or an Exception_t.
 */
#include <gmock/gmock.h>

#include "MTP/data/data_sets.h"
#include "MTP/data/data_stream.h"
#include "MTP/data/date.h"
#include "MTP/exception.h"
#include "support/damaged_input.h"

namespace {

using Bytes_t = std::vector<std::uint8_t>;

Bytes_t Encoded(const std::wstring& text) {
    mtp::DataStream_t out;
    out << text;
    return out.Bytes();
}

std::wstring Decoded(const Bytes_t& bytes) {
    std::wstring text = L"(unchanged)";
    mtp::DataStream_t(bytes) >> text;
    return text;
}

// A file "a" of 0x01020304 bytes in folder 7 of storage 0x10001.
Bytes_t FileInfo() {
    Bytes_t bytes = {1, 0, 1, 0, 0x00, 0x30, 0, 0, 4, 3, 2, 1};
    // Zeros up to offset 38, where the parent begins; the next resize fills the rest of it and the
    // fields up to the file name at 52.
    bytes.resize(38);
    bytes.push_back(7);
    bytes.resize(52);
    // Two units for the name, the letter and the zero, then a 0 byte each for the two dates and
    // the keywords.
    bytes.insert(bytes.end(), {2, 'a', 0, 0, 0, 0, 0, 0});
    return bytes;
}

TEST(MtpData, Strings) {
    const std::pair<std::wstring, Bytes_t> cases[] = {
        {L"", {0}},
        {L"abc", {4, 'a', 0, 'b', 0, 'c', 0, 0, 0}},
        {L"\U0001F600", {3, 0x3D, 0xD8, 0x00, 0xDE, 0, 0}},
    };
    for (const auto& [text, bytes] : cases) {
        EXPECT_EQ(bytes, Encoded(text));
        EXPECT_EQ(text, Decoded(bytes));
    }
    // One count byte and 255 units of 2 bytes, the zero among them.
    EXPECT_EQ(511u, Encoded(std::wstring(300, L'x')).size());
    const std::wstring nearlyFull(253, L'x');
    // The emoji would take the 254th and 255th unit, so it is dropped whole.
    EXPECT_EQ(nearlyFull, Decoded(Encoded(nearlyFull + L"\U0001F600")));
    EXPECT_EQ(L"a", Decoded({1, 'a', 0}));
    // Two units need 4 bytes, but 3 follow the count.
    EXPECT_EQ(L"(unchanged)", Decoded({2, 'a', 0, 0}));
}

TEST(MtpData, AnArrayEndsWithItsData) {
    std::vector<std::uint32_t> numbers = {9};
    // The count promises far more than there is: after 4 bytes of count and one element a single
    // byte is left, which is not used.
    EXPECT_EQ(8u, mtp::ReadMtpArray(Bytes_t{0xFF, 0xFF, 0xFF, 0xFF, 1, 2, 0, 0, 3}, numbers));
    EXPECT_THAT(numbers, testing::ElementsAre(9, 0x201));
}

TEST(MtpData, Dates) {
    EXPECT_EQ(L"19700101T000000Z", mtp::MtpDateString(glo::Time_t(0)));
    // Two hours ahead of UTC gives 7200 seconds less, half an hour behind gives 1800 more; "+02"
    // is too short for a zone and is ignored.
    const std::pair<const wchar_t*, long> cases[] = {
        {L"20240131T235959", 1706745599},      {L"20240131T235959.0Z", 1706745599},
        {L"20240131T235959+0200", 1706738399}, {L"20240131T235959.5-0030", 1706747399},
        {L"20240131T235959+02", 1706745599},
    };
    for (const auto& [text, seconds] : cases) {
        EXPECT_EQ(seconds, mtp::TimeFromMtpDateString(text).GetValue().Seconds()) << text;
    }
    EXPECT_FALSE(mtp::TimeFromMtpDateString(L"20240131T23595").IsKnown());
}

TEST(MtpData, DataSets) {
    Bytes_t bytes = FileInfo();
    const mtp::ObjectInfo_t info(bytes);
    EXPECT_EQ(0x01020304u, info.objectCompressedSize);
    EXPECT_EQ(7u, info.parentObject);
    EXPECT_EQ(L"a", info.fileName);
    info.GetData(bytes);
    EXPECT_EQ(FileInfo(), bytes);
    // Takes away the count byte of the empty keywords, the last field.
    bytes.pop_back();
    EXPECT_THROW(mtp::ObjectInfo_t{bytes}, mtp::Exception_t);

    // The capacity is complete, with its fifth byte set, which makes 2^32; the lone 5 is too
    // little for the free space.
    const mtp::StorageInfo_t cutShort(Bytes_t{3, 0, 2, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 5});
    EXPECT_EQ(std::uint64_t{1} << 32, cutShort.maxCapacity);
    EXPECT_EQ(0u, cutShort.freeSpaceInBytes);
}

TEST(MtpData, SurvivesDamage) {
    mtp::ObjectInfo_t info(FileInfo());
    info.dateModified = L"20240131T235959.5+0200";
    Bytes_t sound;
    info.GetData(sound);
    ForEachDamaged({sound.begin(), sound.end()}, [](const std::string& damaged) {
        const Bytes_t bytes(damaged.begin(), damaged.end());
        std::vector<std::uint32_t> numbers;
        EXPECT_LE(mtp::ReadMtpArray(bytes, numbers), bytes.size());
        mtp::StorageInfo_t{bytes};
        try {
            mtp::TimeFromMtpDateString(mtp::ObjectInfo_t(bytes).dateModified);
        } catch (const mtp::Exception_t&) {
        }
    });
}

}  // namespace
