/*
 * Checks the split functions on lines along one meridian, where a place is a single number and the
 * expected fractions can be worked out by hand. In the first two tests each step edits the line
 * and splits that the step before left, so their order matters. The last test only reads a fixed
 * line.
 */
#include "UNT/core/math/splits.h"

#include <gtest/gtest.h>

namespace unt {
namespace {

using Line_t = std::vector<scposn_type>;

// All lines run north along a meridian.
scposn_type At(std::int32_t lat) {
    return {lat, 0};
}

TEST(Splits, AppendingSettlesAWaitingSplitAndCarriesTheLastOneAlong) {
    Line_t line{At(0), At(1000)};
    Splits_t splits{{1, 0, 5}};
    split_edge_type edge;
    lbuf_pushback(line, At(2000), splits, edge);
    EXPECT_EQ((Splits_t{{2, 0, 5}}), splits);

    // The new segment runs from 2000 to 3000, so 2200 becomes 200 * 255 / 1000 = 51. The carried
    // split settles there, and value 6 starts at the new last point.
    edge = {true, At(2200), 6};
    lbuf_pushback(line, At(3000), splits, edge);
    EXPECT_EQ((Splits_t{{2, 51, 5}, {3, 0, 6}}), splits);
    EXPECT_FALSE(edge.pending);

    // A waiting split right on the new point adds none, so value 7 does not appear.
    edge = {true, At(4000), 7};
    lbuf_pushback(line, At(4000), splits, edge);
    EXPECT_EQ((Splits_t{{2, 51, 5}, {4, 0, 6}}), splits);

    for (int i = 5; i < 400; ++i) {
        edge = {true, At(1000 * i - 500), 8};
        lbuf_pushback(line, At(1000 * i), splits, edge);
    }
    EXPECT_EQ(255u, splits.size());
    EXPECT_EQ(5, splits.front().val);
}

TEST(Splits, StayOnTheGroundWhenAPointIsInsertedOrTheStartMoves) {
    Line_t line{At(0), At(1000), At(2000)};
    Splits_t splits{{0, 64, 1}, {0, 128, 2}, {0, 255, 3}, {1, 9, 4}};
    // On the ground 64 is about 251, or 128 in the new 500-unit segment.
    lbuf_pushinsert(line, 1, At(500), splits);
    EXPECT_EQ((Line_t{At(0), At(500), At(1000), At(2000)}), line);
    EXPECT_EQ((Splits_t{{0, 128, 1}, {1, 0, 2}, {1, 255, 3}, {2, 9, 4}}), splits);

    // The split at 251 is now 751 of 1000 units from the start, which gives 192.
    lbuf_front(line, At(-500), splits);
    EXPECT_EQ((MDB_2d_split_type{0, 192, 1}), splits.front());
    lbuf_front(line, At(100), splits);
    EXPECT_EQ((MDB_2d_split_type{0, 98, 1}), splits.front());
    lbuf_front(line, At(400), splits);
    EXPECT_EQ((MDB_2d_split_type{1, 0, 2}), splits.front());
    EXPECT_EQ(At(400), line.front());
}

TEST(Splits, AroundAPointTheyComeInTheOrderOfTravel) {
    const Line_t line{At(0), At(255), At(510)};
    const Splits_t splits{{0, 100, 1}, {1, 45, 2}, {2, 0, 3}};
    const auto around = [&](std::size_t index, int from, int to) {
        const split_spec_type s = splits_special(line, index, splits, At(from), At(to));
        return std::vector<std::int64_t>{s.pos1.lat, s.val1,     s.vtx_pos.lat,
                                         s.vtx_val,  s.pos2.lat, s.val2};
    };
    using Expected_t = std::vector<std::int64_t>;
    // Segments are 255 units long, so a fraction equals a distance: {1, 45} lies at 300.
    EXPECT_EQ((Expected_t{100, 1, 255, 3, 300, 2}), around(1, 50, 400));
    EXPECT_EQ((Expected_t{300, 3, 255, 1, 100, 2}), around(1, 400, 50));
    EXPECT_EQ((Expected_t{gcUnsetLat, 0, 510, 2, 300, 3}), around(2, 500, 280));
    EXPECT_EQ((Expected_t{gcUnsetLat, 0, gcUnsetLat, 0, gcUnsetLat, 0}), around(3, 50, 400));
}

}  // namespace
}  // namespace unt
