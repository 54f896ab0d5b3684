/*
 * Checks the decoding of shapes and both ways of refining them against streams that are given as
 * hex or packed field by field. Packed() writes bits in the order in which the decoder takes them,
 * and Over() wraps such a stream in a request at 24 bits, where a difference of 1 is one unit of
 * At(). Expected points and boxes are worked out by hand, with stress on where a stream ends and
 * on the 180° meridian.
 */
#include "UNT/tile/shapes.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "UNT/core/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Points_t = std::vector<scposn_type>;

// In units of 256 semicircles, east first.
scposn_type At(int east, int north) {
    // The struct holds the latitude first, so the arguments change places here.
    return {north * 256, east * 256};
}

// Pairs of a value and its width, lowest bit first.
std::string Packed(std::initializer_list<std::pair<int, int>> fields) {
    // A negative value gives the low bits of its two's complement: -4 in 3 bits is 100. Bits left
    // over in the last byte stay 0, and the decoder sees them as part of the stream.
    std::string bytes;
    int at = 0;
    for (const auto& [value, width] : fields) {
        for (int i = 0; i < width; ++i, ++at) {
            bytes.resize(at / 8 + 1);
            bytes.back() |= (value >> i & 1) << at % 8;
        }
    }
    return bytes;
}

MDB_unpck_dlts_ws_type Over(const std::string& stream, scposn_type start, std::uint8_t flags = 0) {
    return {0, static_cast<std::uint32_t>(stream.size()), 24, flags, start};
}

TEST(Shapes, DecodesStoredLinesAndAreas) {
    // In the case with escapes, longitudes have 3 bits, so -4 is the escape and adds 3: twice -4
    // and then 2 make 8, while -4 and then -1 make -4. Latitudes have 5 bits and a fixed negative
    // sign, so 31 means -31. The 4 spare bits hold a longitude but no latitude, and thus add no
    // point.
    const struct {
        const char* what;
        std::string stream;
        Points_t points;
    } cases[] = {
        {"a line", Hex("46b14459f2c8c4"), {At(-200, -100), At(-50, -60), At(100, 0), At(200, -30)}},
        {"an area",
         Hex("776209 00002ca90500"),
         {At(400, 100), At(700, 100), At(700, 400), At(400, 400)}},
        {"escapes, southwards only",
         Packed({{0x30, 8},
                 {0, 1},
                 {3, 2},
                 {-4, 3},
                 {-4, 3},
                 {2, 3},
                 {1, 5},
                 {-4, 3},
                 {-1, 3},
                 {31, 5}}),
         {At(0, 0), At(8, -1), At(4, -32)}},
        {"ends behind a longitude", Packed({{0x0A, 8}, {1, 2}, {0, 1}, {7, 13}}), {At(1, 2)}},
        {"ends in its header", Hex("00"), {At(1, 2)}},
    };
    for (const auto& c : cases) {
        for (const unsigned pageSize : FickleFile_t::cPageSizes) {
            SCOPED_TRACE(c.what);
            MDB_unpck_dlts_ws_type ws = Over(c.stream, c.points.front());
            // The old point must vanish, as decoding replaces what the vector held.
            Points_t points{At(9, 9)};
            // The bytes behind the stream must not be decoded: its size sets the end, not the
            // file's.
            EXPECT_EQ(Ok, mdb_unpck_dlts(FileOf(c.stream + "more", pageSize), ws, &points));
            EXPECT_EQ(c.points, points);
        }
    }
}

TEST(Shapes, BoxCrossesThe180thMeridianAndIgnoresExtraValues) {
    const std::string stream = Packed({{0x11, 8},
                                       {0, 1},
                                       {0, 1},  // 4 bits each
                                       {1, 1},
                                       {1, 1},
                                       {1, 3},  // 2 optional bits
                                       {1, 1},
                                       {3, 2},  //
                                       {5, 4},
                                       {2, 4},
                                       {0, 1},  //
                                       {-7, 4},
                                       {1, 4},
                                       {1, 1},
                                       {2, 2}});  //
    const File_t file = FileOf(stream);
    constexpr int cEnd = (1 << 23) - 1;
    // The start is one unit short of the meridian, so 5 units east wrap to -cEnd + 3, and 7 back
    // west give cEnd - 2.
    auto ws = Over(stream, At(cEnd, 0), dlt_flag::gcKeepExtraBits | dlt_flag::gcExtraBitsDescribed);
    Points_t points;
    ASSERT_EQ(Ok, mdb_unpck_dlts(file, ws, &points));
    const std::int32_t east = At(-cEnd + 3, 0).lon;
    const std::int32_t west = At(cEnd - 2, 0).lon;
    // The extra values 3, none and 2 appear in the low bits of the latitudes 0, 512 and 768.
    EXPECT_EQ((Points_t{{3, At(cEnd, 0).lon}, {512, east}, {768 + 2, west}}), points);
    EXPECT_TRUE(ws.has_xbits);

    // Cleared, so that the pass without points has to find the box itself. Its north is 768 and
    // not 770, and its east is a lower number than its west.
    ws.bbox = {};
    ASSERT_EQ(Ok, mdb_unpck_dlts(file, ws, nullptr));
    EXPECT_EQ((MDB_bbox_type{768, east, 0, west}), ws.bbox);
    EXPECT_EQ(3u, ws.count);
}

TEST(Shapes, RefinesAsManyPointsAsTheStreamReaches) {
    const Points_t coarse{At(0, 0), At(1, 1), At(2, 2)};
    const Points_t fine{{-64, 64}, {256 + 192, 256 - 128}};
    const MDB_bbox_type box{448, 128, -64, 64};

    // Index 0 means 2 bits, and varying signs make that 3. At 26 bits a difference of 1 is 64
    // semicircles, so 1 and -1 move the first point 64 east and 64 south.
    const std::string differences = Packed({{0, 8}, {0, 2}, {1, 3}, {-1, 3}, {-2, 3}, {3, 3}});
    auto ws = Over(differences, {});
    ws.rsltn = 26;
    Points_t points = coarse;
    EXPECT_EQ(Ok, mdb_unpck_dlt_er_dlts_pl(FileOf(differences), ws, points));
    // The 2 spare bits are too few for another field, so the third point stays in the vector
    // unrefined, though it is not counted.
    EXPECT_EQ((Points_t{fine[0], fine[1], coarse[2]}), points);
    EXPECT_EQ(2u, ws.count);
    EXPECT_EQ(box, ws.bbox);

    // Two refined bits make fields of 3, again in steps of 64. The third point gets a longitude,
    // but its latitude is -4, the end mark, so it is removed and not moved halfway.
    const std::string fields = Packed({{1, 3}, {-1, 3}, {-2, 3}, {3, 3}, {1, 3}, {-4, 3}, {1, 3}});
    MDB_unpck_er_dlts_ws_type fixedWidth{0, 3, 2};
    points = coarse;
    EXPECT_EQ(Ok, mdb_unpck_nbit_er_dlts(FileOf(fields), fixedWidth, points));
    EXPECT_EQ(fine, points);
    EXPECT_EQ(box, fixedWidth.bbox);
}

TEST(Shapes, ARefinedShapeKeepsItsBoxAtThe180thMeridian) {
    constexpr int cDateLine = -(1 << 23);
    constexpr int cWestOfIt = (1 << 23) - 2;
    // Zeros are valid differences in both formats, and 4 bytes hold more pairs than there are
    // points, so decoding stops at the last point.
    const std::string noChange(4, '\0');
    const struct {
        Points_t points;
        int west, east;
    } cases[] = {
        {{At(cWestOfIt, 0), At(cDateLine + 3, 0)}, cWestOfIt, cDateLine + 3},
        {{At(cDateLine, 0), At(cWestOfIt, 0)}, cWestOfIt, cDateLine},
        {{At(cDateLine + 3, 0), At(cDateLine, 0)}, cDateLine, cDateLine + 3},
    };
    // Each case is copied because refining writes to its points.
    for (auto c : cases) {
        const MDB_bbox_type box{0, c.east * 256, 0, c.west * 256};
        auto differences = Over(noChange, {});
        EXPECT_EQ(Ok, mdb_unpck_dlt_er_dlts_pl(FileOf(noChange), differences, c.points));
        EXPECT_EQ(box, differences.bbox);
        MDB_unpck_er_dlts_ws_type fixedWidth{0, 4, 2};
        EXPECT_EQ(Ok, mdb_unpck_nbit_er_dlts(FileOf(noChange), fixedWidth, c.points));
        EXPECT_EQ(box, fixedWidth.bbox);
    }
}

TEST(Shapes, RefusesMissingBytesAndImpossibleResolutions) {
    const File_t file = FileOf(Hex("46b14459"));
    Points_t points;
    // One byte more than the file has, then resolutions just outside 1 to 32.
    for (MDB_unpck_dlts_ws_type ws : {MDB_unpck_dlts_ws_type{0, 5, 24}, {0, 4, 0}, {0, 4, 33}}) {
        EXPECT_EQ(Failure, mdb_unpck_dlts(file, ws, &points));
        // There are no points to refine here, yet the answer is Failure, since the request is
        // checked before the first point.
        EXPECT_EQ(Failure, mdb_unpck_dlt_er_dlts_pl(file, ws, points));
    }
    // Only 8 bits lie below the upper 24, so 9 cannot be refined.
    MDB_unpck_er_dlts_ws_type tooFine{0, 4, 9};
    EXPECT_EQ(Failure, mdb_unpck_nbit_er_dlts(file, tooFine, points));
}

}  // namespace
}  // namespace unt
