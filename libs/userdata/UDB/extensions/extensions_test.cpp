/*
 * Compares the stored block of extensions byte by byte with blocks put together by hand. The small
 * helpers below build counts, records and payloads; the tests then read them, ask for kinds and
 * write them again. Since asking for a kind turns raw bytes into an object, the order of the calls
 * matters in what is expected.
 */
#include "UDB/extensions/adventure_metadata.h"
#include "UDB/extensions/route_trail.h"
#include "UDB/extensions/track_movie_offset.h"
#include "UDB/testing.h"

using namespace udb;
using namespace udb::testing;

namespace {

std::string Count(std::uint64_t count) {
    return Written(count);
}

// The number comes last among the parameters because it is mostly 0, but in the bytes it stands
// before the size.
std::string Record(const std::string& guid, const std::string& payload, std::uint64_t number = 0) {
    return guid + '\0' + Count(number) + Count(payload.size()) + payload;
}

std::string Trail(const std::string& payload) {
    return Record("6C347B16-C940-47B6-B325-B29907840871", payload);
}

// A name, then the road 7 and the product 8 as 32-bit numbers with the low byte first.
const std::string cRidge = Bytes("'Höhenweg' 07000000 08000000");

}  // namespace

TEST(Extensions, StoreEachAsADocumentOfItsOwn) {
    Extensions_t extensions;
    extensions.AddOrReplaceExtension(std::make_shared<TrackMovieOffset_t>(2.5), 0);
    // The offset can't be stored, so nothing remains but a 64-bit count of zero.
    ExpectStoredAs(extensions, std::string(8, '\0'));
    EXPECT_EQ(extensions.GetExtension<TrackMovieOffset_t>(0)->seconds, 2.5);

    extensions.AddOrReplaceExtension(
        std::make_shared<AdventureMetadata_t>("id", L"Title", L"About", L"Hike", 3), 2);
    // Added last but stored first: the map sorts by GUID, and "6C..." comes before "FD...".
    extensions.AddOrReplaceExtension(std::make_shared<RouteTrail_t>(L"Höhenweg", 7, 8), 0);
    const std::string bytes =
        Count(2) + Trail(HeaderBytes() + cRidge) +
        Record("FD5F1AD9-B980-42F3-88F9-2D99AA627DE8",
               HeaderBytes() + Bytes("'id' 'About' 'Title' 'Hike' 03000000"), 2);
    ExpectStoredAs(extensions, bytes);

    const auto read = Read<Extensions_t>(bytes);
    EXPECT_EQ(read.GetExtension<AdventureMetadata_t>(2)->title, L"Title");
    // The number is part of the key; the metadata is filed under 2, not 0.
    EXPECT_FALSE(read.GetExtension<AdventureMetadata_t>(0));
    EXPECT_FALSE(read.GetExtension<TrackMovieOffset_t>(0));
}

TEST(Extensions, KeepUnknownKindsAndWriteThemLast) {
    // Both names sort before "6C...", so the raw records come out in the order in which they were
    // read.
    const std::string unknown = Record("0-unknown", "\x01\x02") + Record("1-empty", "");
    const std::string oldTrail = Trail(HeaderBytes({152, 100}) + cRidge);
    const auto extensions = Read<Extensions_t>(Count(3) + unknown + oldTrail);
    // Asking whether an extension is there doesn't convert it, so the next line still finds the
    // old header.
    EXPECT_TRUE(extensions.ContainsExtension<RouteTrail_t>(0));
    EXPECT_EQ(Written(extensions), Count(3) + unknown + oldTrail);

    const auto trail = extensions.GetExtension<RouteTrail_t>(0);
    EXPECT_TRUE(trail->equals({L"Höhenweg", 7, 8}));
    EXPECT_EQ(extensions.GetExtension<RouteTrail_t>(0), trail);
    // The trail is an object now: it moves ahead of the raw records and gets the present header.
    EXPECT_EQ(Written(extensions), Count(3) + Trail(HeaderBytes() + cRidge) + unknown);
}

TEST(Extensions, AnObjectWinsOverTheRawRecordOfItsKey) {
    auto extensions = Read<Extensions_t>(Count(1) + Trail(HeaderBytes() + cRidge));
    extensions.AddOrReplaceExtension(std::make_shared<RouteTrail_t>(L"New", 1, 1), 0);
    EXPECT_EQ(Read<Extensions_t>(Written(extensions)).GetExtension<RouteTrail_t>(0)->name, L"New");
}

TEST(Extensions, CopiesAreTheirOwn) {
    auto source = Read<Extensions_t>(Count(1) + Record("raw", "x"));
    source.AddOrReplaceExtension(std::make_shared<RouteTrail_t>(L"Old", 1, 1), 0);
    // The record "other" must vanish when the copy is assigned to.
    auto copy = Read<Extensions_t>(Count(1) + Record("other", "y"));
    copy = source;
    EXPECT_EQ(Written(copy), Written(source));
    source.GetExtension<RouteTrail_t>(0)->name = L"Changed";
    EXPECT_EQ(copy.GetExtension<RouteTrail_t>(0)->name, L"Old");
}

TEST(Extensions, DropAPayloadThatTheirKindCannotRead) {
    // Nothing at all, a payload cut short, and one whose header begins with zeros. The name takes
    // 10 bytes with its closing zero, so 12 bytes end in the middle of the first number.
    for (const std::string& payload : {std::string(), HeaderBytes() + cRidge.substr(0, 12),
                                       Bytes("00000000 6600 00000000 58 0000")}) {
        const auto extensions = Read<Extensions_t>(Count(2) + Trail(payload) + Record("z", cRidge));
        EXPECT_FALSE(extensions.GetExtension<RouteTrail_t>(0));
        // The failed request has removed the trail, so the count falls from 2 to 1.
        EXPECT_EQ(Written(extensions), Count(1) + Record("z", cRidge));
    }
}

TEST(Extensions, ReadAll64BitsOfCountAndSize) {
    // Cut to 32 bits, 2^32 + 1 would be 1, and both damaged blocks below would read without
    // complaint.
    constexpr std::uint64_t cBeyond32Bits = std::uint64_t{1} << 32;
    Extensions_t extensions;
    EXPECT_FALSE(ReadInto(extensions, Count(cBeyond32Bits + 1) + Record("a", "x")));
    EXPECT_FALSE(
        ReadInto(extensions, Count(1) + Bytes("'a'") + Count(0) + Count(cBeyond32Bits + 1) + "x"));
    EXPECT_TRUE(ReadInto(extensions, Count(1) + Record("a", "x", cBeyond32Bits + 5)));
    EXPECT_EQ(Written(extensions), Count(1) + Record("a", "x", 5));
}
